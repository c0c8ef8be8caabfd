// The network was taught lines with paper above and below, and all signs of these scripts are as high. But some have little
// ink, such as the figures from one to three: how high a full one is, its neighbours tell, on a short line those of the page.
#include "words.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <span>

#include "latin.h"
#include "medians.h"

namespace asian {
namespace {

constexpr int BESIDE = 4; // pixels, before the first sign and behind the last

// Of its ink.
int height_of(const Word &word, float slope)
{
    return word.runsDown ? word.ink.width() : word.ink.height() - int(std::abs(slope) * float(word.ink.width()));
}

PixPtr cut_out(Pix *grey, const reading::Box &part)
{
    PixPtr cut = made(pixCreate(part.width(), part.height(), 8));
    pixSetAll(cut.get());
    pixRasterop(cut.get(), 0, 0, part.width(), part.height(), PIX_SRC, grey, part.left, part.top);
    return cut;
}

// How much the rows of the ink differ: most when its lines are level.
float levelness(Pix *ink, float slope)
{
    const PixPtr level = made(pixVShear(nullptr, ink, pixGetWidth(ink) / 2, -std::atan(slope), L_BRING_IN_WHITE));
    float difference = 0;
    pixFindDifferentialSquareSum(level.get(), &difference);
    return difference;
}

// The layout may take a level line for one that rises, where letters of several scripts have their feet at several heights.
float slope_of(const std::vector<Word> &words, Pix *grey)
{
    constexpr int LONG = 6; // heights
    constexpr float LEVEL = 0.002f;
    std::vector<float> slopes;
    const Word *longest = nullptr;
    for (const Word &word : words)
        if (word.ink.width() > LONG * word.ink.height()) {
            slopes.push_back(word.slope);
            if (!longest || word.ink.width() > longest->ink.width())
                longest = &word;
        }
    const float slope = median(std::move(slopes));
    if (std::abs(slope) < LEVEL)
        return 0;
    const int beyond = longest->ink.height() / 2;
    const PixPtr ink = made(pixConvertTo1(
        cut_out(grey, {longest->ink.left, longest->ink.top - beyond, longest->ink.right, longest->ink.bottom + beyond})
            .get(),
        128));
    return levelness(ink.get(), slope) > levelness(ink.get(), 0) ? slope : 0;
}

void measure_line(Word *first, Word *last, float slope, int usual)
{
    constexpr int FEW = 4; // signs
    constexpr float FULL = 0.8f;
    int height = 0, length = 0;
    for (const Word *word = first; word != last; ++word) {
        height = std::max(height, height_of(*word, slope));
        length += word->runsDown ? word->ink.height() : word->ink.width();
    }
    if (length < FEW * usual)
        height = std::max(height, usual);
    for (Word *word = first; word != last; ++word) {
        const bool isFull = float(height_of(*word, slope)) > FULL * float(height);
        if (word->runsDown)
            word->middle = (word->ink.left + word->ink.right) / 2;
        else if (isFull)
            word->middle = (word->ink.top + word->ink.bottom) / 2;
        else
            word->middle -= height / 2; // of a foot
        word->slope = word->runsDown ? 0 : slope;
        word->height = height;
    }
}

int half_height(const Word &word, float around)
{
    return word.height / 2 + std::max(4, int(around * float(word.height)));
}

// Level, and with so much paper above and below, in heights of a full sign. A line that runs down is read as if it ran to the
// right, its signs lying on their backs.
PixPtr picture_of(Pix *grey, const Word &word, float around)
{
    const int half = half_height(word, around);
    const reading::Box &ink = word.ink;
    if (word.runsDown)
        return made(pixRotate90(
            cut_out(grey, {word.middle - half, ink.top - BESIDE, word.middle + half, ink.bottom + BESIDE}).get(), -1));
    const int beyond = int(std::ceil(std::abs(word.slope) * float(ink.width() + 2 * BESIDE) / 2));
    PixPtr line = cut_out(
        grey, {ink.left - BESIDE, word.middle - half - beyond, ink.right + BESIDE, word.middle + half + beyond});
    if (word.slope == 0)
        return line;
    const int length = pixGetWidth(line.get());
    line = made(pixVShear(nullptr, line.get(), length / 2, -std::atan(word.slope), L_BRING_IN_WHITE));
    return cut_out(line.get(), {0, beyond, length, beyond + 2 * half});
}

reading::CharacterLine read_between(Pix *line, int from, int to, const reading::Model &model)
{
    if (from >= to)
        return {};
    const reading::SeenLine seen = reading::see_part(line, {from, 0, to, pixGetHeight(line)}, model.network->height());
    return reading::read_piece(seen, model.network->run(seen.pixels.copy()), model, {});
}

float confidence_of(const reading::CharacterLine &line)
{
    const float sum = std::accumulate(line.begin(), line.end(), 0.0f,
                                      [](float all, const reading::Character &sign) { return all + sign.confidence; });
    return line.empty() ? 0 : sum / float(line.size());
}

// The first frame will do when what is read in it is sure.
reading::CharacterLine read_in_frames(std::initializer_list<float> frames, float sure,
                                      const std::function<reading::CharacterLine(float around)> &read)
{
    reading::CharacterLine best = read(*frames.begin());
    if (confidence_of(best) < sure)
        for (const float around : std::span(frames.begin(), frames.end()).subspan(1))
            if (reading::CharacterLine other = read(around); confidence_of(other) > confidence_of(best))
                best = std::move(other);
    return best;
}

void put_in_latin(Pix *grey, const Word &word, const reading::Model &english, reading::CharacterLine &line)
{
    constexpr float SURE = 98; // per cent
    std::map<float, PixPtr> pictures;
    const auto picture = [&](float around) {
        PixPtr &made = pictures[around];
        if (!made)
            made = picture_of(grey, word, around);
        return made.get();
    };
    constexpr float USUAL = 0.25f, WIDER = 0.4f;
    const SignPlaces places(line, picture(USUAL), word.height);
    put_in_latin(line, places, [&](int from, int to) {
        return read_in_frames({USUAL, WIDER}, SURE,
                              [&](float around) { return read_between(picture(around), from, to, english); });
    });
    places.put_right(line);
}

std::vector<SeenSign> signs_on_page(const reading::CharacterLine &line, const Word &word)
{
    constexpr float AROUND = 0.33f;
    const reading::Box &ink = word.ink;
    const int half = half_height(word, AROUND), length = (word.runsDown ? ink.height() : ink.width()) + 2 * BESIDE;
    std::vector<SeenSign> signs;
    for (const reading::Character &character : line) {
        const int from = character.rough.left, to = std::max(from + 1, character.rough.right),
                  middle = word.middle + int(word.slope * float(from + to - length) / 2);
        const reading::Box box =
            word.runsDown
                ? reading::Box{middle - half, ink.top - BESIDE + from, middle + half, ink.top - BESIDE + to}
                : reading::Box{ink.left - BESIDE + from, middle - half, ink.left - BESIDE + to, middle + half};
        signs.push_back({character.code, box, int(character.confidence), character.startsWord});
    }
    return signs;
}

} // namespace

std::vector<Word> find_words(tesseract::ResultIterator &found, bool runsDown, Pix *grey)
{
    std::vector<Word> words;
    do {
        if (found.Empty(tesseract::RIL_WORD) || !tesseract::PTIsTextType(found.BlockType())) // ruling lines
            continue;
        Word &word = words.emplace_back();
        word.runsDown = runsDown;
        word.startsParagraph = words.size() == 1 || found.IsAtBeginningOf(tesseract::RIL_PARA);
        word.startsLine = words.size() == 1 || found.IsAtBeginningOf(tesseract::RIL_TEXTLINE);
        found.BoundingBox(tesseract::RIL_TEXTLINE, &word.line.left, &word.line.top, &word.line.right,
                          &word.line.bottom);
        found.BoundingBox(tesseract::RIL_WORD, &word.ink.left, &word.ink.top, &word.ink.right, &word.ink.bottom);
        word.middle = word.ink.bottom;
        int x1, y1, x2, y2;
        if (!runsDown && found.Baseline(tesseract::RIL_WORD, &x1, &y1, &x2, &y2) && x2 > x1) {
            word.middle = (y1 + y2) / 2;
            word.slope = float(y2 - y1) / float(x2 - x1);
        }
    } while (found.Next(tesseract::RIL_WORD));

    const float slope = runsDown ? 0 : slope_of(words, grey);
    std::vector<int> heights;
    for (const Word &word : words)
        heights.push_back(height_of(word, slope));
    const int usual = median(std::move(heights));
    for (size_t first = 0, last; first < words.size(); first = last) {
        last = first + 1;
        while (last < words.size() && !words[last].startsLine)
            ++last;
        measure_line(&words[first], words.data() + last, slope, usual);
    }
    return words;
}

std::vector<SeenSign> read_word(Pix *grey, const Word &word, const Models &models)
{
    constexpr float SURE = 97; // per cent
    reading::CharacterLine line = read_in_frames({word.runsDown ? 0.2f : 0.33f, 0.2f, 0.5f}, SURE, [&](float around) {
        const PixPtr picture = picture_of(grey, word, around);
        return read_between(picture.get(), 0, pixGetWidth(picture.get()), models.own);
    });
    if (models.english)
        put_in_latin(grey, word, *models.english, line);
    return signs_on_page(line, word);
}

} // namespace asian
