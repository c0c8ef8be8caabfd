// Print that shows through is mirrored, and its letters tell. Where they do not, a few of the lines are read from both sides.

#include "ImgProc/turning/other_side.h"

#include <algorithm>
#include <cmath>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "IMG/pixel_rows.h"
#include "ImgProc/turning/letter_boxes.h"
#include "ImgProc/turning/letter_ways.h"
#include "ImgProc/turning/single_lines.h"

namespace {

constexpr size_t FEWEST_LETTERS = 10; // on a page

std::vector<Glyph> pale_letters(CImage &print, CImage &ink, SIZE resolution)
{
    std::vector<Glyph> letters = letter_boxes(print, resolution);
    const LockedPixels dark(&ink);
    std::erase_if(letters, [&](const Glyph &letter) { return black_pixels(dark, letter.box()) > 0; });
    for (size_t i = 0; i < letters.size(); ++i)
        letters[i].id = int(i);
    return letters;
}

// Parts of letters, and several that touch, tell nothing.
bool is_single(const Glyph &letter)
{
    return 10 * letter.width >= 3 * letter.height && 5 * letter.width <= 7 * letter.height;
}

std::vector<LetterWays> ways_of_all(CImage &print, const std::vector<Glyph> &letters)
{
    const LockedPixels page(&print);
    std::vector<LetterWays> ways(letters.size());
    for (size_t i = 0; i < letters.size(); ++i)
        if (is_single(letters[i]))
            ways[i] = ways_of(page, letters[i].box());
    return ways;
}

LetterWays sum_of(const std::vector<LetterWays> &letters)
{
    LetterWays sum;
    for (const LetterWays &letter : letters)
        sum += letter;
    return sum;
}

LetterWays ways_of_line(const std::vector<LetterWays> &letters, const LinedGlyphs &text, const TextLine &line)
{
    LetterWays ways;
    for (int i = line.first; i >= 0; i = text.glyphs()[size_t(i)].next)
        ways += letters[size_t(text.glyphs()[size_t(i)].id)];
    return ways;
}

enum class Side { Unknown, Own, Other };

int doubt(const SingleLines &lines, const TextLine &line, bool mirrored)
{
    constexpr int UNREAD = 100, FEWEST = 5;
    BothWays ways;
    if (!lines.read(line, 0, ways, mirrored))
        return UNREAD;
    const auto of = [](const Reading &way) { return way.letters < FEWEST ? UNREAD : way.per_letter(); };
    return std::min(of(ways.upright), of(ways.turned));
}

// Unknown, too, in languages that are not set: there neither side is legible.
Side read_side(const SingleLines &lines, const TextLine &line)
{
    constexpr int LEGIBLE = 40, SURE = 10; // doubts of a letter
    stop_point();
    const int behind = doubt(lines, line, true), ahead = behind <= SURE ? 2 * SURE + 1 : doubt(lines, line, false);
    if (std::min(ahead, behind) > LEGIBLE || 2 * std::min(ahead, behind) >= std::max(ahead, behind))
        return Side::Unknown;
    return ahead < behind ? Side::Own : Side::Other;
}

constexpr float CLEAR = 5; // 150 to 1

struct Look {
    float own; // below 0 when it looks mirrored
    const TextLine *line;
};

// Most of the pale print of a page is on one side, and all its letters together tell which, unless they are too soft or noisy.
// `all` is their look.
Side side_by_letters(float all, int letters)
{
    constexpr float SURE = 20, OF_EACH = 0.12f;
    if (std::abs(all) < std::max(SURE, OF_EACH * float(letters)))
        return Side::Unknown;
    return all > 0 ? Side::Own : Side::Other;
}

// The most mirrored lines come first.
Side side_by_reading(const std::vector<Look> &looks, const SingleLines &lines, float all)
{
    constexpr size_t MOST_READ = 8, ENOUGH = 2;
    size_t mirrored = 0, upright = 0;
    for (size_t i = 0; i < std::min(looks.size(), MOST_READ) && looks[i].own < 0 && mirrored < ENOUGH; ++i) {
        const Side side = read_side(lines, *looks[i].line);
        mirrored += side == Side::Other;
        upright += side == Side::Own;
    }
    return mirrored > upright && (mirrored == ENOUGH || all < -CLEAR) ? Side::Other : Side::Unknown;
}

bool is_other(const Look &look, float mirrored, const SingleLines &lines)
{
    constexpr float BEYOND_DOUBT = 30; // no single word reaches it by chance: from behind, WARNING looks Russian
    return look.own < mirrored ||
           (look.own > CLEAR && look.own < BEYOND_DOUBT && read_side(lines, *look.line) == Side::Other);
}

} // namespace

bool may_show_other_side(CImage &page, CImage &ink)
{
    const std::vector<Glyph> letters = pale_letters(page, ink, resolution_of_letters(page));
    if (letters.size() < FEWEST_LETTERS)
        return false;
    const LetterWays ways = sum_of(ways_of_all(page, letters));
    return side_by_letters(ways.own_side(ways.level() < 0), ways.letters) != Side::Own;
}

PrintOfSides print_of_sides(CImage &print, CImage &ink, const std::function<std::unique_ptr<CImage>()> &make_legible)
{
    const SIZE resolution = resolution_of_letters(print);
    const TextScale scale(resolution.cx, resolution.cy);
    const std::vector<Glyph> letters = pale_letters(print, ink, resolution);
    if (letters.size() < FEWEST_LETTERS)
        return {};
    const std::vector<LetterWays> ways = ways_of_all(print, letters);
    const bool lying = sum_of(ways).level() < 0;
    LinedGlyphs text(lying ? exchanged(letters) : letters, lying ? scale.exchanged() : scale);
    int slope = 0;
    text.link(slope);
    text.estimate_slope(slope, true);
    text.level(slope);
    UpDownVote vote = vote_up_down(text);
    std::vector<Look> looks;
    LetterWays ofAll;
    for (const TextLine &line : vote.lines) {
        const LetterWays ofLine = ways_of_line(ways, text, line);
        looks.push_back({ofLine.own_side(lying), &line});
        ofAll += ofLine;
    }
    std::ranges::stable_sort(looks, {}, &Look::own);
    const float all = ofAll.own_side(lying);
    const Side side = side_by_letters(all, ofAll.letters);
    if (looks.empty() || side == Side::Own)
        return {};

    const std::unique_ptr<CImage> legible = make_legible();
    const SingleLines lines(*legible, text, vote, lying ? -slope : slope, lying);
    if (side == Side::Unknown && side_by_reading(looks, lines, all) != Side::Other)
        return {};
    PrintOfSides found;
    size_t ownLetters = 0;
    const float mirrored = looks.front().own < -CLEAR ? -CLEAR : 0; // where print is soft, no line is clear
    for (const Look &look : looks)
        if (is_other(look, mirrored, lines))
            for (int i = look.line->first; i >= 0; i = text.glyphs()[size_t(i)].next)
                found.otherLetters.push_back(letters[size_t(text.glyphs()[size_t(i)].id)].box());
        else if (look.own > CLEAR) {
            found.ownLines.push_back(lines.place(*look.line));
            ownLetters += size_t(text.glyphs()[size_t(look.line->first)].length);
        }
    // The page's own print is pale, too: most of its lines are neither surely, and would vanish.
    return 2 * ownLetters > found.otherLetters.size() ? PrintOfSides{} : found;
}
