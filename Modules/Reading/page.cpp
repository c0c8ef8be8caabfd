// Each zone is cut into bands of a few text lines; the bands of all zones are read side by side, the longest
// first. A band's task also gives the letters their ink, so that little is left to do afterwards.
#include "page.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numeric>

#include "around_text/around_text.h"
#include "chr.h"
#include "corrections.h"
#include "lines/broken_letters.h"
#include "lines/faint.h"
#include "lines/lines.h"
#include "lines/print_sizes.h"
#include "medians.h"
#include "print/feet.h"
#include "print/slant.h"
#include "readers/known_letters.h"
#include "readers/languages.h"
#include "readers/second_look.h"
#include "signs/signs.h"

namespace reading {
namespace {

// A screen or noise is a crowd of specks: no text is in it, and the engine would look for it for minutes.
constexpr int SPECK = 2; // pixels
constexpr size_t CROWD = 100;
constexpr float UNREADABLE = 6; // pixels of a capital

// A dotted underline has as many, but the letters above it hold most of the ink.
bool is_crowd_of_specks(const Ink &ink, std::span<const uint32_t> blobs)
{
    int specks = 0, all = 0; // pixels
    for (const uint32_t i : blobs) {
        const Blob &blob = ink.blobs[i];
        specks += blob.box.height() <= SPECK ? blob.area : 0;
        all += blob.area;
    }
    return blobs.size() >= CROWD && 2 * specks > all;
}

// Horizontal runs across a stroke are about as long as it is wide; those along a bar are longer and left out.
float stroke_width(const PlacedLetter &letter)
{
    std::vector<int> lengths;
    for (const Run &run : letter.ink)
        lengths.push_back(run.right - run.left);
    const int usual = median(lengths), limit = usual + std::max(1, usual / 2);
    float sum = 0;
    int count = 0;
    for (int length : lengths)
        if (length <= limit) {
            sum += float(length);
            ++count;
        }
    return sum / float(count);
}

uint16_t internal_code(char32_t unicode)
{
    uint16_t code = 0;
    if (unicode > 0xFFFF || ChrConvFromUnicode(char16_t(unicode), &code) != ZOV_OK || !code)
        return CHR_REJECTED;
    return code;
}

// A rule close to the feet of a letter.
bool is_underlined(const Box &letter, const std::vector<Box> &rules)
{
    const int x = (letter.left + letter.right) / 2, reach = std::max(3, letter.height() / 3);
    return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
        return x >= rule.left && x < rule.right && rule.top > letter.bottom - reach &&
               rule.top <= letter.bottom + reach;
    });
}

std::array<uint16_t, 2> others_of(const Character &character)
{
    std::array<uint16_t, 2> codes{};
    size_t count = 0;
    for (char32_t other : character.others)
        if (const uint16_t code = other ? internal_code(other) : uint16_t(CHR_REJECTED);
            code != CHR_REJECTED && other != character.code)
            codes[count++] = code;
    return codes;
}

ReadLetter finish(const PlacedLetter &letter, const std::vector<Box> &rules)
{
    return {internal_code(letter.character.code),
            letter.box,
            letter.character.confidence,
            stroke_width(letter),
            letter.character.startsWord,
            is_underlined(letter.box, rules),
            0,
            others_of(letter.character),
            letter.character.known,
            measure_foot(letter)};
}

void measure_words(const std::vector<PlacedLetter> &letters, ReadLine &line)
{
    for (size_t first = 0; first < line.size();) {
        size_t last = first + 1;
        while (last < line.size() && !line[last].startsWord)
            ++last;
        const float slant = measure_slant({letters.data() + first, last - first});
        for (; first < last; ++first)
            line[first].slant = slant;
    }
}

// Distance of a point from a box, in squares of pixels.
int64_t distance(const Box &box, int x, int y)
{
    const int64_t dx = std::max({0, box.left - x, x - box.right}), dy = std::max({0, box.top - y, y - box.bottom});
    return dx * dx + dy * dy;
}

size_t nearest_line(const std::vector<CharacterLine> &lines, const Box &box)
{
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    size_t nearest = 0;
    int64_t least = INT64_MAX;
    for (size_t i = 0; i < lines.size(); ++i)
        for (const Character &character : lines[i])
            if (const int64_t d = distance(character.rough, x, y); d < least) {
                least = d;
                nearest = i;
            }
    return nearest;
}

// Whether ink lies between the characters of a line, or as near to them as their tails and accents.
bool belongs_to(const CharacterLine &line, const Box &box)
{
    constexpr float ABOVE = 0.4f, BESIDE = 1.2f; // in heights of a character
    return std::any_of(line.begin(), line.end(), [&](const Character &character) {
        const Box &rough = character.rough;
        const float height = float(rough.height());
        return float(overlap(rough.left, rough.right, box.left, box.right)) > -BESIDE * height &&
               float(overlap(rough.top, rough.bottom, box.top, box.bottom)) > -ABOVE * height;
    });
}

// The blobs of each line that was read. A text line found before goes to it as a whole when most of its blobs do;
// so a comma stays on its line even when the rough boxes of the next one reach higher. Ink far from all that was read
// is nobody's.
std::vector<std::vector<uint32_t>> share_blobs(const std::vector<CharacterLine> &lines, const Ink &ink,
                                               std::span<const TextLine> found)
{
    std::vector<std::vector<uint32_t>> shares(lines.size());
    for (const TextLine &line : found) {
        std::vector<size_t> homes, votes(lines.size());
        for (uint32_t blob : line.blobs) {
            homes.push_back(nearest_line(lines, ink.blobs[blob].box));
            ++votes[homes.back()];
        }
        const size_t winner = std::max_element(votes.begin(), votes.end()) - votes.begin();
        const bool clear = votes[winner] * 4 > line.blobs.size() * 3;
        for (size_t i = 0; i < line.blobs.size(); ++i) {
            const Box &box = ink.blobs[line.blobs[i]].box;
            if (clear && belongs_to(lines[winner], box))
                shares[winner].push_back(line.blobs[i]);
            else if (belongs_to(lines[homes[i]], box))
                shares[homes[i]].push_back(line.blobs[i]);
        }
    }
    return shares;
}

// What a limited zone passes over belongs to none of its letters.
void drop_unread_ink(const CharacterLine &line, const Ink &ink, std::vector<uint32_t> &blobs)
{
    std::erase_if(blobs, [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        return std::none_of(line.begin(), line.end(), [&](const Character &character) {
            const Box &rough = character.rough;
            return 2 * overlap(rough.left, rough.right, box.left, box.right) >= std::min(rough.width(), box.width());
        });
    });
}

// A zone, or a column of a table.
struct Text {
    size_t job;
    bool isTable;
    const Bitmap *page; // with all that was taken out of the ink
    const Shades *shades;
    Ink ink;
    std::vector<Box> rules, removed; // underlines; they, the sides of cells and the dots of leaders
    std::vector<TextLine> lines;
    std::vector<Band> bands;
    std::vector<std::vector<ReadLine>> read; // for each band
};

Picture draw(const Text &text, std::span<const uint32_t> blobs)
{
    if (!text.shades->empty())
        return Picture(draw_shaded(*text.shades, text.ink, blobs, text.removed), text.shades->enlarged());
    Box area;
    for (uint32_t blob : blobs)
        area.add(text.ink.blobs[blob].box);
    return Picture(area, text.ink, blobs);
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
            capitals.push_back(finish(letter, zone.rules));
        home->insert(home->begin(), capitals.begin(), capitals.end());
    }
}

// Most of the line's letters lie beside characters that were read.
bool was_read(const TextLine &line, const Ink &ink, const std::vector<CharacterLine> &lines)
{
    int missed = 0, all = 0;
    for (uint32_t blob : line.blobs) {
        const Box &box = ink.blobs[blob].box;
        const int reach = box.height();
        const bool found = std::any_of(lines.begin(), lines.end(), [&](const CharacterLine &read) {
            return std::any_of(read.begin(), read.end(), [&](const Character &character) {
                const Box &rough = character.rough;
                return overlap(rough.left - reach, rough.right + reach, box.left, box.right) > 0 &&
                       2 * overlap(rough.top, rough.bottom, box.top, box.bottom) > box.height();
            });
        });
        all += box.width();
        missed += found ? 0 : box.width();
    }
    return 2 * missed < all;
}

// The library sometimes passes over a line of a block; by itself it is read. Drawings are passed over rightly: they
// have few blobs on a line, or give several lines or doubtful letters.
void read_overlooked(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                     const StopTest &stop, std::vector<CharacterLine> &lines)
{
    constexpr size_t ENOUGH_TO_TELL = 6;
    constexpr float SURE = 95;
    const auto middle = [](const Box &box) { return box.top + box.bottom; };
    for (const TextLine &line : found) {
        if (line.blobs.size() < ENOUGH_TO_TELL || was_read(line, zone.ink, lines))
            continue;
        std::vector<CharacterLine> read = reader.read(draw(zone, line.blobs), mode, stop);
        if (read.size() != 1 || read.front().size() < ENOUGH_TO_TELL)
            continue;
        float confidence = 0;
        for (const Character &character : read.front())
            confidence += character.confidence / float(read.front().size());
        if (confidence < SURE)
            continue;
        const auto below = std::find_if(lines.begin(), lines.end(), [&](const CharacterLine &other) {
            return middle(other.front().rough) > middle(line.box);
        });
        lines.insert(below, std::move(read.front()));
    }
}

float mean_confidence(const CharacterLine &line)
{
    float sum = 0;
    for (const Character &character : line)
        sum += character.confidence;
    return sum / float(line.size());
}

// On 1,300 lines of pale print and of 100 dpi the least sure one had 95.6 per cent; noise reaches 93, scraps of a picture
// that look like a letter or two 94.8. But in a cell, or below other lines of a text, a few figures are a number: a
// quantity of 15 vanished with 92.9, and "[[1]]" with 93.1.
bool is_drawing(const CharacterLine &line, bool inText)
{
    constexpr size_t FEW = 3;
    const bool isNumber = inText && std::ranges::any_of(line, [](const Character &character) {
                              return character.code >= U'0' && character.code <= U'9';
                          });
    return mean_confidence(line) < (isNumber ? 90.0f : line.size() <= FEW ? 95.0f : 94.0f);
}

// So low, the specks of a photograph pass for a word, too. The small print of a screen is longer.
bool is_speckled(const CharacterLine &line, const LineShape &shape)
{
    constexpr float LOW = 7; // pixels of a capital
    constexpr size_t FEW = 8;
    return shape.capital < LOW && line.size() < FEW;
}

// Lines of a text begin below each other, scraps of a picture anywhere.
bool stand_in_one_text(const Box &a, const Box &b)
{
    const int height = std::min(a.height(), b.height()), step = std::abs(a.top - b.top);
    return 2 * std::abs(a.left - b.left) < height && 2 * step > height && step < 3 * height;
}

// What was read of a band, and the blobs of each line.
struct BandText {
    std::vector<CharacterLine> lines;
    std::vector<std::vector<uint32_t>> shares;
};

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
        size_t line;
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
        drawn.push_back({lineOf[i], std::unique_ptr<Picture>(new Picture(draw(zone, parts[i].blobs)))});
        drawn.back().picture->set_line(shapes[i]);
        pictures.push_back(drawn.back().picture.get());
        heights.push_back(height);
    }
    std::vector<std::vector<CharacterLine>> read = reader.read_all(pictures, mode, stop);
    look_again(reader, pictures, heights, mode, stop, read);
    for (size_t i = 0; i < drawn.size(); ++i)
        drawn[i].isSure = !read[i].empty() && mean_confidence(read[i].front()) > SURE;
    size_t last = SIZE_MAX; // of which something was read
    for (size_t i = 0; i < drawn.size(); ++i) {
        const bool inText =
            zone.isTable || std::ranges::any_of(drawn, [&](const Drawn &other) {
                return other.isSure && stand_in_one_text(found[drawn[i].line].box, found[other.line].box);
            });
        bool goesOn = drawn[i].line == last;
        for (CharacterLine &line : read[i]) {
            if (!is_limited(mode.allowed) && (is_drawing(line, inText) || is_speckled(line, pictures[i]->line())))
                continue;
            if (goesOn) {
                text.lines.back().insert(text.lines.back().end(), line.begin(), line.end());
            } else {
                text.lines.push_back(std::move(line));
                text.shares.push_back(found[drawn[i].line].blobs);
            }
            goesOn = false;
            last = drawn[i].line;
        }
    }
    return text;
}

BandText read_block(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop)
{
    std::vector<uint32_t> blobs;
    for (const TextLine &line : found)
        blobs.insert(blobs.end(), line.blobs.begin(), line.blobs.end());
    if (is_crowd_of_specks(zone.ink, blobs))
        return {};
    std::vector<CharacterLine> lines = reader.read(draw(zone, blobs), mode, stop);
    read_overlooked(reader, zone, found, mode, stop, lines);
    auto shares = lines.empty() ? std::vector<std::vector<uint32_t>>() : share_blobs(lines, zone.ink, found);
    return {std::move(lines), std::move(shares)};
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

std::vector<ReadLine> read_band(Reader &reader, const Text &zone, const Band &band, const ReadingMode &mode,
                                const Manner &manner, const StopTest &stop)
{
    const std::span<const TextLine> found(zone.lines.data() + band.first, band.last - band.first);
    auto [lines, shares] =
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
        ReadingMode figures = mode;
        figures.allowed = "0123456789";
        LineRead read{letters,
                      zone.ink,
                      shares[i],
                      *zone.page,
                      !zone.shades->empty(),
                      mode.languages,
                      mode.allowed,
                      [&](const Box &box) { return read_whole(reader, zone, box, figures, stop); },
                      [&](const Box &box) { return read_part(reader, zone, box, figures, stop); },
                      [&](const Box &box) { return read_whole(reader, zone, box, mode, stop); }};
        correct_line(read);
        ReadLine line;
        for (const PlacedLetter &letter : letters)
            line.push_back(finish(letter, zone.rules));
        measure_words(letters, line);
        if (!line.empty())
            result.push_back(std::move(line));
    }
    read_drop_capitals(reader, zone, found, mode, stop, result);
    return result;
}

constexpr int THIN = 6; // times as high as wide

// The upright sides of a frame, thin strokes from one rule to another, are no letters of the field inside. Where the zone ends
// at the letters, they run through it.
void drop_sides(const Bitmap &page, const Box &area, const std::vector<Box> &rules, Text &text)
{
    const int near = std::max(4, typical_height(text.ink) / 7); // the rules took their frayed edges along
    const auto meets = [&](int x, int y) {
        return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
            return x >= rule.left - near && x < rule.right + near && y >= rule.top - near && y <= rule.bottom + near;
        });
    };
    const auto leaves = [&](int x, int last, int next) {
        return (last == area.top || last == area.bottom - 1) && next >= 0 && next < page.height() &&
               page.is_black(x, next);
    };
    for (TextLine &line : text.lines)
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = text.ink.blobs[blob].box;
            const int middle = (box.left + box.right) / 2;
            return box.height() >= THIN * box.width() &&
                   (meets(middle, box.top) || leaves(middle, box.top, box.top - 1)) &&
                   (meets(middle, box.bottom) || leaves(middle, box.bottom - 1, box.bottom));
        });
    std::erase_if(text.lines, [](const TextLine &line) { return line.blobs.empty(); });
}

// Where a zone reaches a pixel or two into the letters beside it, their edges were read as signs before and behind its lines. Most
// of such a letter lies outside; a stop or an I of its own that the zone cuts is as narrow there.
void drop_edges_of_others(const Bitmap &page, const Box &zone, Ink &ink)
{
    constexpr int THIN = 5, LETTER = 3; // parts of a letter's height: what is inside at most, and the whole at least
    const Box area = common(zone, {0, 0, page.width(), page.height()});
    const int height = typical_height(ink), thin = std::max(1, height / THIN);
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const Box &box = blob.box;
        if (box.width() > thin || (box.left != area.left && box.right != area.right))
            return false;
        const Ink around = find_ink(page, {box.left - height, box.top, box.right + height, box.bottom});
        return std::ranges::any_of(around.blobs, [&](const Blob &whole) {
            return common(whole.box, box) == box && LETTER * whole.box.width() > height;
        });
    });
}

// A browser draws a frame around each cell: the pieces of a faint one came out as "[8338" or "16448". They are higher than all
// letters, or thinner. What stands on the line, next to a letter, may be the I of "Invoice", beside which all are low.
void drop_pieces_of_sides(const Ink &ink, const std::vector<TableCell> &cells, int resolution,
                          std::vector<TextLine> &lines)
{
    constexpr float HIGHER = 1.12f, CAPITAL = 1.5f, HAIRLINE = 0.07f; // heights of the line's tallest letter
    const int near = resolution / 12, level = std::max(1, resolution / 150);
    const auto is_stroke = [](const Box &box) { return box.height() >= THIN * box.width(); };
    const auto is_at_side = [&](const Box &box) {
        const int x = (box.left + box.right) / 2;
        return std::ranges::any_of(cells, [=](const TableCell &cell) {
            return std::abs(x - cell.box.left) <= near || std::abs(x - cell.box.right) <= near;
        });
    };
    for (TextLine &line : lines) {
        Box tallest;
        for (uint32_t blob : line.blobs)
            if (const Box &box = ink.blobs[blob].box; !is_stroke(box) && box.height() > tallest.height())
                tallest = box;
        const float height = float(tallest.height());
        const auto has_neighbour = [&, all = line.blobs](const Box &box) {
            return std::ranges::any_of(all, [&](uint32_t other) {
                const int gap = ink.blobs[other].box.left - box.right;
                return gap > 0 && 3 * gap < tallest.height();
            });
        };
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const bool onLine = std::abs(box.bottom - tallest.bottom) <= level;
            const float highest = onLine && has_neighbour(box) ? CAPITAL : HIGHER;
            return height > 0 && is_stroke(box) && is_at_side(box) &&
                   (float(box.height()) > highest * height || float(box.width()) < HAIRLINE * height);
        });
    }
}

// What is no letter, and is taken out of a zone before it is read.
struct Others {
    std::vector<Leader> leaders;
    std::vector<TickBox> boxes;
};

bool has_upright_rules(const ZoneJob &job)
{
    return std::ranges::any_of(job.cells, [](const TableCell &cell) { return cell.leftRule || cell.rightRule; });
}

// The lower side of a frame: from one of its ends at least an upright one rises past the line. Faint ones may be missing.
bool is_of_frame(const Bitmap &page, const Box &rule, const Box &line)
{
    constexpr int ABOVE = 3, BESIDE = 3; // pixels
    const auto has_ink = [&](int x, int y) {
        return !find_ink(page, {x - BESIDE, y, x + BESIDE + 1, y + 1}).blobs.empty();
    };
    const auto rises_at = [&](int x) { return has_ink(x, rule.top - ABOVE) && has_ink(x, line.top - ABOVE); };
    return rises_at(rule.left) || rises_at(rule.right - 1);
}

// A zone ends above a rule that is as long as its last line: the layout took it for one between two texts.
void find_underline_below(const Bitmap &page, const Box &area, Text &text)
{
    constexpr int BESIDE = 5; // a frame leaves more than a fifth of a letter's height beside the text
    if (text.isTable || text.lines.empty())
        return;
    const int height = typical_height(text.ink);
    Ink below = find_ink(page, {area.left - height, area.bottom, area.right + height, area.bottom + height});
    for (const Box &rule : remove_rules(below, 3 * height, std::max(4, height / 4)))
        if (std::ranges::any_of(text.lines, [&](const TextLine &line) {
                return BESIDE * std::abs(rule.left - line.box.left) < height &&
                       BESIDE * std::abs(rule.right - line.box.right) < height && rule.top - line.box.bottom < height &&
                       !is_of_frame(page, rule, line.box);
            }))
            text.rules.push_back(rule);
}

std::vector<Text> texts_of(const PageToRead &whole, const Manner &manner, std::vector<Others> &others)
{
    Bitmap page = whole.bits;
    const std::vector<ZoneJob> &jobs = whole.jobs;
    const int resolution = whole.mode.resolution;
    std::vector<Text> texts;
    std::vector<TickBox> boxes; // of the zones so far
    for (size_t i = 0; i < jobs.size(); ++i) {
        std::vector<Box> removed = clean_cells(page, jobs[i].cells, resolution);
        Ink ink = find_ink(page, jobs[i].area);
        drop_edges_of_others(page, jobs[i].area, ink);
        others.emplace_back();
        if (allows_signs(jobs[i].allowed))
            others.back().boxes = take_out_tick_boxes(ink, boxes);
        boxes.insert(boxes.end(), others.back().boxes.begin(), others.back().boxes.end());
        const std::vector<Box> frames = take_out_frames(ink);
        removed.insert(removed.end(), frames.begin(), frames.end());
        const std::vector<Box> dashes = take_out_dashed_sides(ink);
        removed.insert(removed.end(), dashes.begin(), dashes.end());
        const std::vector<Box> typed = take_out_typed_rules(ink, jobs[i].cells);
        removed.insert(removed.end(), typed.begin(), typed.end());
        others.back().leaders = take_out_leaders(ink);
        const std::vector<Box> rules = take_out_rules(ink);
        removed.insert(removed.end(), rules.begin(), rules.end());
        for (const Leader &leader :
             others.back().leaders) // the first dot is near enough to a word to show in its shades
            removed.insert(removed.end(), leader.begin(), leader.end());
        join_broken_letters(ink);
        std::vector<Ink> columns;
        if (jobs[i].cells.empty())
            columns.push_back(std::move(ink));
        else
            columns = share_ink(ink, jobs[i].cells, resolution);
        for (Ink &column : columns) {
            std::vector<ReadLine> signs;
            if (!jobs[i].cells.empty())
                for (const std::vector<PlacedLetter> &letters :
                     take_out_cell_signs(column, has_upright_rules(jobs[i]), jobs[i].allowed, resolution)) {
                    signs.emplace_back();
                    for (const PlacedLetter &letter : letters)
                        signs.back().push_back(finish(letter, rules));
                }
            texts.push_back(
                {i, !jobs[i].cells.empty(), &whole.bits, &whole.shades, std::move(column), rules, removed, {}, {}, {}});
            Text &text = texts.back();
            text.lines = find_lines(text.ink, text.isTable);
            find_underline_below(page, jobs[i].area, text);
            drop_sides(page, jobs[i].area, rules, text);
            drop_pieces_of_sides(text.ink, jobs[i].cells, resolution, text.lines);
            if (manner.linesAlone)
                sort_out(text.ink, text.lines);
            find_small_stops(text.ink, text.lines);
            if (whole.shades.empty()) {
                find_faint_tails(text.ink, text.lines);
            } else {
                find_faint_dots(whole.shades, removed, text.ink, text.lines);
                find_faint_dashes(whole.shades, removed, text.ink, text.lines);
            }
            text.bands = cut_bands(text.lines, manner.linesPerBand);
            text.read.resize(text.bands.size());
            text.read.push_back(std::move(signs));
        }
    }
    return texts;
}

// Per cent, the mean over all letters. A language reads its own texts with a third less doubt than another one does.
float doubt(const std::vector<ReadLine> &lines)
{
    float sum = 0, count = 0;
    for (const ReadLine &line : lines)
        for (const ReadLetter &letter : line) {
            sum += 100 - letter.confidence;
            ++count;
        }
    return count > 0 ? sum / count : 100;
}

size_t count_blobs(const Text &text, const Band &band)
{
    size_t count = 0;
    for (size_t line = band.first; line < band.last; ++line)
        count += text.lines[line].blobs.size();
    return count;
}

// The languages, that of the page first: the one that reads its largest piece with the least doubt.
std::string with_home_first(const std::vector<Text> &texts, const ReadingMode &mode, ReaderPool &readers,
                            const StopTest &stop)
{
    const std::vector<std::string> languages = single_models(mode.languages);
    const Text *text = nullptr;
    Band largest{};
    for (const Text &other : texts)
        for (const Band &band : other.bands)
            if (!text || count_blobs(other, band) > count_blobs(*text, largest)) {
                text = &other;
                largest = band;
            }
    if (languages.size() < 2 || !text)
        return mode.languages;
    std::vector<std::pair<float, size_t>> doubts(languages.size());
    std::vector<ReaderPool::Task> tasks;
    for (size_t i = 0; i < languages.size(); ++i)
        tasks.push_back([&, i](Reader &reader) {
            reader.start(mode.languages); // it keeps them all
            ReadingMode alone = mode;
            alone.languages = languages[i];
            doubts[i] = {doubt(read_band(reader, *text, largest, alone, readers.manner(), stop)), i};
        });
    readers.run(std::move(tasks), [](double) { return true; });
    const size_t home = std::min_element(doubts.begin(), doubts.end())->second;
    std::string ordered = languages[home];
    for (size_t i = 0; i < languages.size(); ++i)
        if (i != home)
            ordered += '+' + languages[i];
    return ordered;
}

} // namespace

struct PageReading::Work {
    const std::vector<ZoneJob> &jobs;
    ReadingMode mode;
    std::vector<Others> others; // of each zone
    std::vector<Text> texts;
    std::atomic<bool> stopped{false};
    const StopTest stop = [this] { return stopped.load(); };
    std::shared_ptr<ReaderPool::Batch> bands;

    std::vector<ReaderPool::Task> tasks(const Manner &manner);
    std::vector<ReadZone> result(const Bitmap &page);
};

std::vector<ReaderPool::Task> PageReading::Work::tasks(const Manner &manner)
{
    std::vector<std::pair<size_t, ReaderPool::Task>> sized; // with the number of blobs
    for (Text &text : texts)
        for (size_t b = 0; b < text.bands.size(); ++b)
            sized.emplace_back(count_blobs(text, text.bands[b]), [this, &text, b, &manner](Reader &reader) {
                ReadingMode own = mode;
                own.allowed = jobs[text.job].allowed;
                text.read[b] = read_band(reader, text, text.bands[b], own, manner, stop);
            });
    std::stable_sort(sized.begin(), sized.end(), [](const auto &a, const auto &b) { return a.first > b.first; });
    std::vector<ReaderPool::Task> ordered;
    for (auto &[blobs, task] : sized)
        ordered.push_back(std::move(task));
    return ordered;
}

std::vector<ReadZone> PageReading::Work::result(const Bitmap &page)
{
    std::vector<ReadZone> result;
    for (const ZoneJob &job : jobs)
        result.push_back({job.index, {}});
    for (Text &text : texts)
        for (std::vector<ReadLine> &band : text.read)
            std::move(band.begin(), band.end(), std::back_inserter(result[text.job].lines));
    drop_drawings(page, jobs, result);
    for (size_t i = 0; i < jobs.size(); ++i) {
        if (!jobs[i].cells.empty())
            result[i].lines = join_columns(std::move(result[i].lines));
        put_back_leaders(others[i].leaders, result[i].lines);
        put_back_tick_boxes(others[i].boxes, result[i].lines);
    }
    return result;
}

PageReading::PageReading(PageToRead page, std::shared_ptr<ReaderPool> readers, bool ahead)
    : page_(std::move(page)), readers_(std::move(readers)), work_(new Work{page_.jobs, page_.mode})
{
    work_->texts = texts_of(page_, readers_->manner(), work_->others);
    work_->mode.languages = with_home_first(work_->texts, page_.mode, *readers_, work_->stop);
    work_->bands = readers_->begin(work_->tasks(readers_->manner()), ahead);
}

PageReading::~PageReading()
{
    work_->stopped = true;
    readers_->withdraw(work_->bands);
}

std::vector<ReadZone> PageReading::finish(const std::function<bool(double done)> &watch)
{
    readers_->finish(work_->bands, [&](double done) {
        if (!watch(done))
            work_->stopped = true;
        return !work_->stopped;
    });
    std::vector<ReadZone> result = work_->result(page_.bits);
    correct_page(page_, result);
    return result;
}

} // namespace reading
