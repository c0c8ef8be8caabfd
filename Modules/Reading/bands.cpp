#include "bands.h"

#include <algorithm>
#include <numeric>

#include "band_text.h"
#include "corrections.h"
#include "print/measures.h"
#include "readers/known_letters.h"

namespace reading {
namespace {

// What a limited zone passes over belongs to none of its letters. Their places are rough, so each keeps the ink that lies most in its
// own.
void drop_unread_ink(const CharacterLine &line, const Ink &ink, std::vector<uint32_t> &blobs)
{
    const auto common = [&](const Character &character, uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        return overlap(character.rough.left, character.rough.right, box.left, box.right);
    };
    std::vector<uint32_t> own;
    for (const Character &character : line)
        if (!blobs.empty())
            own.push_back(*std::ranges::max_element(blobs, {}, [&](uint32_t blob) { return common(character, blob); }));
    std::erase_if(blobs, [&](uint32_t blob) {
        const int width = ink.blobs[blob].box.width();
        return std::ranges::find(own, blob) == own.end() && std::ranges::none_of(line, [&](const Character &character) {
                   return 2 * common(character, blob) >= std::min(character.rough.width(), width);
               });
    });
}

// Large letters and numbers at the start of a text are read by themselves, and go before the line at their top.
void read_drop_capitals(Reader &reader, const Text &zone, std::span<const TextLine> found, ReadingMode mode,
                        const StopTest &stop, std::vector<ReadLine> &lines)
{
    constexpr size_t FIRST = 4; // letters of a line
    mode.singleLetter = true;
    for (const TextLine &text : found) {
        if (text.dropCapital.empty())
            continue;
        Box box;
        for (uint32_t blob : text.dropCapital)
            box.add(zone.ink.blobs[blob].box);
        Picture picture = draw(zone, text.dropCapital);
        picture.set_line(measure_capital(box));
        std::vector<CharacterLine> read = reader.read(picture, mode, stop);
        const int middle = (text.box.top + text.box.bottom) / 2;
        const auto home =
            std::find_if(lines.begin(), lines.end(), [&](const ReadLine &line) { // it may begin with a quotation mark
                return std::any_of(
                    line.begin(), line.begin() + long(std::min(FIRST, line.size())),
                    [&](const ReadLetter &letter) { return letter.box.top <= middle && letter.box.bottom >= middle; });
            });
        if (read.empty() || read.front().empty() || home == lines.end())
            continue;
        if (text.dropCapital.size() == 1)
            read.front().resize(1);
        ReadLetter &next = home->front();
        next.startsWord = next.box.left - box.right > next.box.height();
        ReadLine capitals;
        for (const PlacedLetter &letter : place_letters(read.front(), zone.ink, text.dropCapital, {}))
            capitals.push_back(measure_letter(letter, zone.rules));
        home->insert(home->begin(), capitals.begin(), capitals.end());
    }
}

std::vector<PlacedLetter> read_alone(Reader &reader, const Picture &picture, const Ink &ink,
                                     const std::vector<uint32_t> &blobs, ReadingMode mode, const StopTest &stop)
{
    mode.singleLetter = true;
    const std::vector<CharacterLine> lines = reader.read(picture, mode, stop);
    return lines.size() == 1 ? place_letters(lines.front(), ink, blobs, {}) : std::vector<PlacedLetter>();
}

// What stands in a box, by itself.
std::vector<PlacedLetter> read_whole(Reader &reader, const Text &zone, const Box &box, const ReadingMode &mode,
                                     const StopTest &stop)
{
    std::vector<uint32_t> blobs;
    for (uint32_t i = 0; i < zone.ink.blobs.size(); ++i)
        if (const Box &own = zone.ink.blobs[i].box;
            own.left >= box.left && own.right <= box.right && own.top >= box.top && own.bottom <= box.bottom)
            blobs.push_back(i);
    if (blobs.empty()) // it touches its neighbour
        return {};
    Picture picture = draw(zone, blobs);
    picture.set_line(measure_capital(box));
    return read_alone(reader, picture, zone.ink, blobs, mode, stop);
}

// Or what it cuts out of the ink where nothing else stands in it.
std::vector<PlacedLetter> read_part(Reader &reader, const Text &zone, const Box &box, const ReadingMode &mode,
                                    const StopTest &stop)
{
    if (std::vector<PlacedLetter> whole = read_whole(reader, zone, box, mode, stop); !whole.empty())
        return whole;
    std::vector<Run> runs;
    for (const Blob &blob : zone.ink.blobs)
        if (!common(blob.box, box).empty())
            for (const Run &run : zone.ink.runs_of(blob))
                if (const int left = std::max(run.left, box.left), right = std::min(run.right, box.right);
                    run.y >= box.top && run.y < box.bottom && left < right)
                    runs.push_back({run.y, left, right});
    Ink part;
    add_blobs(part, std::move(runs));
    if (part.blobs.empty())
        return {};
    std::vector<uint32_t> blobs(part.blobs.size());
    std::iota(blobs.begin(), blobs.end(), 0u);
    Picture picture(box, part, blobs);
    picture.set_line(measure_capital(box));
    return read_alone(reader, picture, part, blobs, mode, stop);
}

// A line without some of its ink. The lines around it tell how high its capitals are.
std::vector<PlacedLetter> read_rest(Reader &reader, const Text &zone, std::span<const TextLine> found,
                                    const std::vector<uint32_t> &blobs, const LetterWidths &widths,
                                    const ReadingMode &mode, const StopTest &stop)
{
    std::vector<TextLine> lines(found.begin(), found.end());
    lines.push_back({blobs, {}, {}});
    Picture picture = draw(zone, blobs);
    picture.set_line(measure_lines(zone.ink, lines).back());
    std::vector<CharacterLine> read = reader.read(picture, mode, stop);
    if (read.size() != 1)
        return {};
    use_known_letters(read.front(), mode.languages);
    return place_letters(read.front(), zone.ink, blobs, widths);
}

} // namespace

std::vector<ReadLine> read_band(Reader &reader, const Text &zone, const Band &band, const ReadingMode &mode,
                                const Manner &manner, const StopTest &stop)
{
    const std::span<const TextLine> found(zone.lines.data() + band.first, band.last - band.first);
    auto [lines, shares, goOn] =
        manner.linesAlone ? read_lines(reader, zone, found, mode, stop) : read_block(reader, zone, found, mode, stop);
    for (CharacterLine &line : lines)
        use_known_letters(line, mode.languages);
    if (lines.empty())
        return {};
    if (is_limited(mode.allowed))
        for (size_t i = 0; i < lines.size(); ++i)
            drop_unread_ink(lines[i], zone.ink, shares[i]);
    std::vector<std::vector<PlacedLetter>> placed(lines.size());
    LetterWidths widths;
    for (int pass = 0; pass < 2; ++pass) { // the second one knows the font
        if (pass > 0)
            widths.learn(placed);
        for (size_t i = 0; i < lines.size(); ++i)
            placed[i] = place_letters(lines[i], zone.ink, shares[i], widths);
    }
    std::vector<ReadLine> result;
    for (size_t i = 0; i < lines.size(); ++i) {
        std::vector<PlacedLetter> &letters = placed[i];
        std::vector<uint32_t> &blobs = shares[i];
        const bool hasOneSize = i + 1 == lines.size() || !goOn[i + 1];
        for (; i + 1 < lines.size() && goOn[i + 1]; ++i) { // each size was placed by itself
            std::ranges::move(placed[i + 1], std::back_inserter(letters));
            blobs.insert(blobs.end(), shares[i + 1].begin(), shares[i + 1].end());
        }
        ReadingMode figures = mode;
        figures.allowed = "0123456789";
        LineRead read{letters,
                      zone.ink,
                      blobs,
                      *zone.page,
                      *zone.shades,
                      mode.languages,
                      mode.allowed,
                      [&](const Box &box) { return read_whole(reader, zone, box, figures, stop); },
                      [&](const Box &box) { return read_part(reader, zone, box, figures, stop); },
                      [&](const Box &box) { return read_whole(reader, zone, box, mode, stop); },
                      [&](char32_t character) { return reader.knows(character); },
                      {}};
        if (manner.linesAlone && hasOneSize)
            read.read_rest = [&](const std::vector<uint32_t> &rest) {
                return read_rest(reader, zone, found, rest, widths, mode, stop);
            };
        correct_line(read);
        ReadLine line;
        for (const PlacedLetter &letter : letters)
            line.push_back(measure_letter(letter, zone.rules));
        measure_words(letters, line);
        if (!line.empty())
            result.push_back(std::move(line));
    }
    read_drop_capitals(reader, zone, found, mode, stop, result);
    return result;
}

} // namespace reading
