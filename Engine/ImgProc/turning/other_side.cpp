// Lines that show through are mirrored, and their letters tell. A few of the lines are read from both sides to be sure.

#include "ImgProc/turning/other_side.h"

#include <algorithm>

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

class Sides {
public:
    Sides(CImage &print, const std::vector<Glyph> &letters) : ways_(letters.size())
    {
        const LockedPixels page(&print);
        for (size_t i = 0; i < letters.size(); ++i)
            if (is_single(letters[i])) {
                ways_[i] = ways_of(page, letters[i].box());
                level_ += ways_[i].level();
            }
    }

    bool lying() const { return level_ < 0; }

    float own_side(const LinedGlyphs &text, const TextLine &line) const
    {
        LetterWays all;
        for (int i = line.first; i >= 0; i = text.glyphs()[size_t(i)].next)
            all += ways_[size_t(text.glyphs()[size_t(i)].id)];
        return all.own_side(lying());
    }

private:
    std::vector<LetterWays> ways_;
    float level_ = 0;
};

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

// Faint print in a script that the network never saw, or by hand, may look mirrored. So some lines have to read better from
// behind; where nothing is legible, nearly all letters have to look so. The most mirrored lines come first.
bool shows_other(const std::vector<Look> &looks, const SingleLines &lines, size_t letters)
{
    constexpr size_t MOST_READ = 8, ENOUGH = 2;
    constexpr float MIRRORED = -0.75; // looks of a letter; Khmer ones, which it never saw, come to -0.7
    const auto clear = size_t(std::ranges::count_if(looks, [](const Look &look) { return look.own < -CLEAR; }));
    size_t mirrored = 0, upright = 0;
    for (size_t i = 0; i < std::min(looks.size(), MOST_READ) && looks[i].own < 0; ++i) {
        const Side side = read_side(lines, *looks[i].line);
        mirrored += side == Side::Other;
        upright += side == Side::Own;
        if (mirrored == std::min(clear, ENOUGH))
            return true;
    }
    float all = 0;
    for (const Look &look : looks)
        all += look.own;
    return upright == 0 && clear > ENOUGH && all < MIRRORED * float(letters);
}

bool is_other(const Look &look, const SingleLines &lines)
{
    constexpr float BEYOND_DOUBT = 30; // no single word reaches it by chance: from behind, WARNING looks Russian
    return look.own < -CLEAR ||
           (look.own > CLEAR && look.own < BEYOND_DOUBT && read_side(lines, *look.line) == Side::Other);
}

} // namespace

PrintOfSides print_of_sides(CImage &print, CImage &ink, const std::function<std::unique_ptr<CImage>()> &make_legible)
{
    const SIZE resolution = resolution_of_letters(print);
    const TextScale scale(resolution.cx, resolution.cy);
    const std::vector<Glyph> letters = pale_letters(print, ink, resolution);
    if (letters.size() < FEWEST_LETTERS)
        return {};
    const Sides sides(print, letters);
    const bool lying = sides.lying();
    LinedGlyphs text(lying ? exchanged(letters) : letters, lying ? scale.exchanged() : scale);
    int slope = 0;
    text.link(slope);
    text.estimate_slope(slope, true);
    text.level(slope);
    UpDownVote vote = vote_up_down(text);
    std::vector<Look> looks;
    for (const TextLine &line : vote.lines)
        looks.push_back({sides.own_side(text, line), &line});
    std::ranges::stable_sort(looks, {}, &Look::own);
    if (looks.empty() || looks.front().own >= -CLEAR)
        return {};

    const std::unique_ptr<CImage> legible = make_legible();
    const SingleLines lines(*legible, text, vote, lying ? -slope : slope, lying);
    if (!shows_other(looks, lines, letters.size()))
        return {};
    PrintOfSides found;
    for (const Look &look : looks)
        if (is_other(look, lines))
            for (int i = look.line->first; i >= 0; i = text.glyphs()[size_t(i)].next)
                found.otherLetters.push_back(letters[size_t(text.glyphs()[size_t(i)].id)].box());
        else if (look.own > CLEAR)
            found.ownLines.push_back(lines.place(*look.line));
    return found;
}
