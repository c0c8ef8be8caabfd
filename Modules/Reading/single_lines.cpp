// The lines of a band are drawn one by one and read together. Noise and scraps of pictures look like letters to the networks, but
// hardly ever like letters that they are sure of.
#include <algorithm>
#include <numeric>
#include <utility>

#include "band_text.h"
#include "lines/lines.h"
#include "medians.h"
#include "readers/second_look.h"

namespace reading {
namespace {

constexpr float UNREADABLE = 6; // pixels of a capital

float mean_confidence(const CharacterLine &line)
{
    if (line.empty())
        return 0;
    float sum = 0;
    for (const Character &character : line)
        sum += character.confidence;
    return sum / float(line.size());
}

// Where a sign stands that its zone passes over, something else is read with much doubt. Most other letters are as sure as ever, and a
// little surer than the mean of a whole line.
float sureness(const CharacterLine &line, const std::string &allowed)
{
    constexpr float SURER = 1;
    constexpr std::string_view SIGNS = "!\"#$%&'()*+,-./:;<=>?@[]_";
    if (!lacks_any_of(allowed, SIGNS))
        return mean_confidence(line);
    std::vector<float> all;
    for (const Character &character : line)
        all.push_back(character.confidence);
    return median(std::move(all)) - SURER;
}

// In pale print and at 100 dpi the least sure line of text has 95.6 per cent; noise reaches 93, scraps of a picture that look like
// a letter or two 94.8. But in a cell, or below other lines of a text, a few figures are a number: some have 92.9. So have the
// numerals of a column that tells groups, I and II, which look like bars.
bool is_drawing(const CharacterLine &line, const std::string &allowed, bool inText)
{
    constexpr size_t FEW = 3;
    const auto is_stroke = [](const Character &character) { return character.code == U'I' || character.code == U'|'; };
    const auto is_figure = [](const Character &character) {
        return is_digit(character.code) || character.code == U'i'; // "K 11" comes out as "Ki"
    };
    const bool isNumber = inText && (std::ranges::any_of(line, is_figure) || std::ranges::all_of(line, is_stroke));
    return sureness(line, allowed) < (isNumber ? 90.0f : line.size() <= FEW ? 95.0f : 94.0f);
}

// So low, the specks of a photograph pass for a word, too. The small print of a screen is longer.
bool is_speckled(const CharacterLine &line, const LineShape &shape)
{
    constexpr float LOW = 7; // pixels of a capital
    constexpr size_t FEW = 8;
    return shape.capital < LOW && line.size() < FEW;
}

// Tills print a total in letters twice as high and no wider than the others.
bool is_narrow(const Ink &ink, std::span<const uint32_t> blobs, float capital)
{
    constexpr float HIGH = 0.8f, NARROW = 0.42f; // heights of a capital
    constexpr size_t FEWEST = 3;
    std::vector<int> widths;
    for (const uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; float(box.height()) > HIGH * capital)
            widths.push_back(box.width());
    return widths.size() >= FEWEST && float(value_at(widths, widths.size() * 3 / 4)) < NARROW * capital;
}

// The networks know no such type. Reads the letters as wide as they are in common print; the surer reading counts.
void read_wider(Reader &reader, const Ink &ink, std::span<const uint32_t> blobs, const LineShape &shape,
                const ReadingMode &mode, const StopTest &stop, CharacterLine &read)
{
    constexpr float WIDER = 1.5f, SURER = 1; // times; per cent
    Ink wide;
    std::vector<Run> runs;
    for (const uint32_t blob : blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            runs.push_back({run.y, int(WIDER * float(run.left)), int(WIDER * float(run.right))});
    add_blobs(wide, std::move(runs));
    std::vector<uint32_t> all(wide.blobs.size());
    std::iota(all.begin(), all.end(), 0u);
    Box area;
    for (const Blob &blob : wide.blobs)
        area.add(blob.box);
    Picture picture(area, wide, all);
    LineShape wideShape = shape;
    wideShape.slope /= WIDER;
    picture.set_line(wideShape);
    std::vector<CharacterLine> again = reader.read(picture, mode, stop);
    if (again.size() != 1 || mean_confidence(again.front()) < mean_confidence(read) + SURER)
        return;
    for (Character &character : again.front()) {
        character.rough.left = int(float(character.rough.left) / WIDER);
        character.rough.right = int(float(character.rough.right) / WIDER);
    }
    read = std::move(again.front());
}

// Lines of a text begin below each other, scraps of a picture anywhere.
bool stand_in_one_text(const Box &a, const Box &b)
{
    const int height = std::min(a.height(), b.height()), step = std::abs(a.top - b.top);
    return 2 * std::abs(a.left - b.left) < height && 2 * step > height && step < 3 * height;
}

// In shades, the soft edge of a small letter close before large ones passes for a mark.
void drop_edge_of_last(CharacterLine &line, const Box &ink)
{
    const Character &first = line.front();
    if (line.size() > 1 && first.rough.left + first.rough.right < 2 * ink.left && !is_digit(first.code) &&
        !is_small(first.code)) {
        line.erase(line.begin());
        line.front().startsWord = true;
    }
}

} // namespace

BandText read_lines(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop)
{
    constexpr float SURE = 97; // lines of text
    BandText text;
    std::vector<TextLine> parts;
    std::vector<size_t> lineOf; // of a part
    for (size_t i = 0; i < found.size(); ++i)
        for (TextLine &part : pieces_of_one_size(zone.ink, found[i])) {
            parts.push_back(std::move(part));
            lineOf.push_back(i);
        }
    const std::vector<LineShape> shapes = measure_lines(zone.ink, parts);
    struct Drawn {
        size_t line, part;
        std::unique_ptr<Picture> picture;
        bool isSure = false;
    };
    std::vector<Drawn> drawn;
    std::vector<const Picture *> pictures;
    std::vector<int> heights; // of their letters
    for (size_t i = 0; i < parts.size(); ++i) {
        const int height = median_height(zone.ink, parts[i].blobs);
        if (is_crowd_of_specks(zone.ink, parts[i].blobs) || shapes[i].capital < UNREADABLE)
            continue;
        drawn.push_back({lineOf[i], i, std::unique_ptr<Picture>(new Picture(draw(zone, parts[i].blobs)))});
        drawn.back().picture->set_line(shapes[i]);
        pictures.push_back(drawn.back().picture.get());
        heights.push_back(height);
    }
    std::vector<std::vector<CharacterLine>> read = reader.read_all(pictures, mode, stop);
    look_again(reader, pictures, heights, mode, stop, read);
    for (size_t i = 0; i < drawn.size(); ++i)
        if (read[i].size() == 1 && mean_confidence(read[i].front()) < SURE &&
            is_narrow(zone.ink, parts[drawn[i].part].blobs, pictures[i]->line().capital))
            read_wider(reader, zone.ink, parts[drawn[i].part].blobs, pictures[i]->line(), mode, stop, read[i].front());
    std::vector<LineText> lines;
    for (size_t i = 0; i < drawn.size(); ++i)
        lines.push_back({parts[drawn[i].part].blobs, &read[i]});
    read_lone_signs(zone.ink, lines, mode.allowed);
    for (size_t i = 0; i < drawn.size(); ++i)
        drawn[i].isSure = !read[i].empty() && mean_confidence(read[i].front()) > SURE;
    constexpr size_t NONE = SIZE_MAX;
    std::vector<size_t> lastOf(found.size(), NONE); // what was read last of each line
    std::vector<bool> isRead(parts.size());
    for (size_t i = 0; i < drawn.size(); ++i) {
        const bool inText =
            zone.isTable || std::ranges::any_of(drawn, [&](const Drawn &other) {
                return other.isSure && stand_in_one_text(found[drawn[i].line].box, found[other.line].box);
            });
        size_t &last = lastOf[drawn[i].line];
        bool goesOn = last != NONE;
        for (CharacterLine &line : read[i]) {
            if (!lacks_any_of(mode.allowed, LETTERS_AND_DIGITS) &&
                (is_drawing(line, mode.allowed, inText) || is_speckled(line, pictures[i]->line())))
                continue;
            if (goesOn)
                drop_edge_of_last(line, parts[drawn[i].part].box);
            last = text.lines.size();
            isRead[drawn[i].part] = true;
            text.lines.push_back(std::move(line));
            text.shares.push_back(parts[drawn[i].part].blobs);
            text.goOn.push_back(std::exchange(goesOn, false));
        }
    }
    for (size_t i = 0; i < parts.size(); ++i) // raised cents may stand there
        if (const size_t last = lastOf[lineOf[i]]; !isRead[i] && last != NONE)
            text.shares[last].insert(text.shares[last].end(), parts[i].blobs.begin(), parts[i].blobs.end());
    return text;
}

} // namespace reading
