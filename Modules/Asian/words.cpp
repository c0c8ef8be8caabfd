// The network was taught lines with paper above and below, and all signs of these scripts are as high. But some have little
// ink, such as the figures from one to three: how high a full one is, its neighbours tell, on a short line those of the page.
#include "words.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "medians.h"

namespace asian {
namespace {

constexpr int BESIDE = 4; // pixels, before the first sign and behind the last

// Of its ink.
int height_of(const Word &word, float slope)
{
    return word.runsDown ? word.ink.width() : word.ink.height() - int(std::abs(slope) * float(word.ink.width()));
}

float slope_of(const std::vector<Word> &words)
{
    constexpr int LONG = 6; // heights
    constexpr float LEVEL = 0.002f;
    std::vector<float> slopes;
    for (const Word &word : words)
        if (word.ink.width() > LONG * word.ink.height())
            slopes.push_back(word.slope);
    const float slope = median(std::move(slopes));
    return std::abs(slope) < LEVEL ? 0 : slope;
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

PixPtr cut_out(Pix *grey, const reading::Box &part)
{
    PixPtr cut = made(pixCreate(part.width(), part.height(), 8));
    pixSetAll(cut.get());
    pixRasterop(cut.get(), 0, 0, part.width(), part.height(), PIX_SRC, grey, part.left, part.top);
    return cut;
}

// Signs of a line that runs down are read as if they ran to the right, lying on their backs. `around`: the paper above and
// below, in heights.
std::vector<SeenSign> look(Pix *grey, const Word &word, float around, const reading::Model &model)
{
    const int half = word.height / 2 + std::max(4, int(around * float(word.height)));
    const reading::Box &ink = word.ink;
    PixPtr line;
    int beyond = 0;
    if (word.runsDown) {
        line = made(pixRotate90(
            cut_out(grey, {word.middle - half, ink.top - BESIDE, word.middle + half, ink.bottom + BESIDE}).get(), -1));
    } else {
        beyond = int(std::ceil(std::abs(word.slope) * float(ink.width() + 2 * BESIDE) / 2));
        line = cut_out(
            grey, {ink.left - BESIDE, word.middle - half - beyond, ink.right + BESIDE, word.middle + half + beyond});
        if (word.slope != 0)
            line = made(
                pixVShear(nullptr, line.get(), pixGetWidth(line.get()) / 2, -std::atan(word.slope), L_BRING_IN_WHITE));
    }
    const int length = pixGetWidth(line.get());
    const reading::SeenLine seen =
        reading::see_part(line.get(), {0, beyond, length, beyond + 2 * half}, model.network->height());
    std::vector<SeenSign> signs;
    for (const reading::Character &character :
         reading::read_piece(seen, model.network->run(seen.pixels.copy()), model, {})) {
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

float confidence_of(const std::vector<SeenSign> &signs)
{
    const int sum = std::accumulate(signs.begin(), signs.end(), 0,
                                    [](int all, const SeenSign &sign) { return all + sign.confidence; });
    return signs.empty() ? 0 : float(sum) / float(signs.size());
}

} // namespace

std::vector<Word> find_words(tesseract::ResultIterator &found, bool runsDown)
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

    const float slope = runsDown ? 0 : slope_of(words);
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

std::vector<SeenSign> read_word(Pix *grey, const Word &word, const reading::Model &model)
{
    constexpr float SURE = 97; // per cent
    std::vector<SeenSign> signs = look(grey, word, word.runsDown ? 0.2f : 0.33f, model);
    if (confidence_of(signs) < SURE)
        for (const float around : {0.2f, 0.5f})
            if (std::vector<SeenSign> others = look(grey, word, around, model);
                confidence_of(others) > confidence_of(signs))
                signs = std::move(others);
    return signs;
}

} // namespace asian
