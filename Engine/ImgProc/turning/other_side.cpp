// Lines that show through are mirrored. So the longest pale lines are read from both sides: of print in the page's language, one
// side is read well and the other is not; of other languages neither is, and nothing is left out.

#include "ImgProc/turning/other_side.h"

#include <algorithm>
#include <climits>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "IMG/pixel_rows.h"
#include "ImgProc/turning/letter_boxes.h"
#include "ImgProc/turning/single_lines.h"

namespace {

constexpr size_t FEWEST_LETTERS = 10; // on a page, and in a line that tells

std::vector<Glyph> pale_letters(CImage &print, CImage &ink, SIZE resolution)
{
    std::vector<Glyph> letters = letter_boxes(print, resolution);
    const LockedPixels dark(&ink);
    std::erase_if(letters, [&](const Glyph &letter) { return black_pixels(dark, letter.box()) > 0; });
    for (size_t i = 0; i < letters.size(); ++i)
        letters[i].id = int(i);
    return letters;
}

int doubt(const Reading &reading)
{
    constexpr int UNREAD = 100;
    return size_t(reading.letters) < FEWEST_LETTERS ? UNREAD : reading.per_letter();
}

enum class Side { Unknown, Own, Other };

// Tells on which side of the sheet a line was printed. It is looked at as the last clear one stood, first.
class SideTest {
public:
    explicit SideTest(const SingleLines &lines) : lines_(lines) {}

    Side side_of(const TextLine &line, int attempt)
    {
        constexpr int SURE = 15, LEGIBLE = 40; // doubts of a letter; from the wrong side no line reads that well
        stop_point();
        CImage level;
        if (!lines_.cut(line, attempt, level))
            return Side::Unknown;
        int own = INT_MAX, other = INT_MAX, stands = 0;
        for (const int way : {usual_, usual_ ^ TURNED, usual_ ^ MIRRORED, usual_ ^ MIRRORED ^ TURNED}) {
            Reading reading;
            if (!turn(level, stands ^ way) || !read_level_line(level, reading))
                return Side::Unknown;
            stands = way;
            int &least = way & MIRRORED ? other : own;
            least = std::min(least, doubt(reading));
            if (least <= SURE) {
                usual_ = way;
                return side(way);
            }
        }
        if (std::min(own, other) > LEGIBLE || 2 * std::min(own, other) >= std::max(own, other))
            return Side::Unknown;
        return own < other ? Side::Own : Side::Other;
    }

private:
    static constexpr int TURNED = 1, MIRRORED = 2;

    static Side side(int way) { return way & MIRRORED ? Side::Other : Side::Own; }

    static bool turn(CImage &line, int change)
    {
        return (!(change & TURNED) || ImageRotate(&line, IMG_ROTATE_DOWN)) &&
               (!(change & MIRRORED) || line.FlipHorizontal());
    }

    const SingleLines &lines_;
    int usual_ = 0;
};

LinesOfSides sorted_lines(CImage &print, LinedGlyphs text, bool vertical)
{
    constexpr size_t FIRST_LOOK = 8, CLEAR = 2, ALL_OWN = 4; // lines
    int slope = 0;
    text.link(slope);
    text.estimate_slope(slope, true);
    text.level(slope);
    UpDownVote vote = vote_up_down(text);
    SingleLines lines(print, text, vote, vertical ? -slope : slope, vertical);

    SideTest test(lines);
    LinesOfSides found;
    size_t attempt = 0;
    while (const TextLine *line = lines.next()) {
        const Side side = test.side_of(*line, int(attempt++));
        if (side != Side::Unknown)
            (side == Side::Own ? found.own : found.other).push_back(lines.place(*line));
        const bool allOwn = found.other.empty() && found.own.size() == ALL_OWN;
        if (found.other.size() < CLEAR && (attempt == FIRST_LOOK || allOwn)) {
            found.other.clear();
            break;
        }
    }
    return found;
}

} // namespace

LinesOfSides lines_of_sides(CImage &print, CImage &ink)
{
    const SIZE resolution = resolution_of_letters(print);
    const TextScale scale(resolution.cx, resolution.cy);
    const std::vector<Glyph> letters = pale_letters(print, ink, resolution);
    if (letters.size() < FEWEST_LETTERS)
        return {};
    const LinesOfSides lines = sorted_lines(print, LinedGlyphs(letters, scale), false);
    if (!lines.own.empty() || !lines.other.empty())
        return lines;
    return sorted_lines(print, LinedGlyphs(exchanged(letters), scale.exchanged()),
                        true); // the sheet was fed on its side
}
