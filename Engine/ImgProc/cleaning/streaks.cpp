// Dust before the sensors of a feeder draws a thin line down every sheet, and layout takes it for a rule between columns.
//
// A streak runs through letters, or to the sheet's very edge, where no printer prints. What does neither is a streak when the
// print slopes and the line does not. Paper with lines of its own has many of them.
#include <algorithm>
#include <array>
#include <cstdlib>
#include <iterator>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "IMG/shared_bitmap.h"
#include "IMG/slope.h"
#include "ImgProc/cleaning/line_strip.h"
#include "ImgProc/cleaning/streak_mending.h"
#include "medians.h"

namespace {

using Lines = std::vector<ScanLine>;

constexpr int SHORTEST_SHEET = 2; // inches; no feeder takes smaller cards

Sheet sheet_of(const CImage &image, const BitmapView &pixels)
{
    return {pixels, image.BitsPerPixel(), {plausible_resolution(image.XRes()), plausible_resolution(image.YRes())}};
}

// Ink on both sides at once, in places no higher than letters: a dark bar is higher, and a ruling line that crosses goes on to the
// sides.
int letters_cut(const LineStrip &strip, const ScanLine &line)
{
    constexpr int PAPER = 128, HIGHEST = 6, NEXT = 20; // level; parts of an inch
    const int left = strip.left(), right = strip.right(), reach = strip.reach();
    int letters = 0, last = -strip.length(), height = 0;
    for (int y = line.from; y < line.to; ++y) {
        const uint8_t *const at = strip[y];
        const int paper = std::max(*std::max_element(at + left - reach, at + left + 1),
                                   *std::max_element(at + right, at + right + reach + 1));
        if (paper >= PAPER && 4 * std::max(at[left], at[right]) < 3 * paper) {
            ++height;
            continue;
        }
        if (height > 1 && HIGHEST * height < strip.dpi() && NEXT * (y - last) > strip.dpi()) {
            ++letters;
            last = y;
        }
        height = 0;
    }
    return letters;
}

// Whether it is dark wherever it lies on paper, and that is much of its length.
bool is_line(const LineStrip &strip, const ScanLine &line)
{
    int onPaper = 0, dark = 0;
    for (int y = line.from; y < line.to; ++y)
        if (strip.on_paper(y)) {
            ++onPaper;
            dark += strip.is_dark(y);
        }
    return (line.lying ? 4 : 2) * onPaper > line.length() && 10 * dark > 9 * onPaper;
}

// What went through a scanner is nowhere quite even. A drawn page is, and may have lines to its edges.
bool was_scanned(const LineStrip &strip, const ScanLine &line)
{
    const int evenness = strip.is_grey() ? 2 : 50;
    for (int x = strip.left() + 1; x < strip.right(); ++x) {
        std::array<int, 256> count{};
        int all = 0;
        for (int y = line.from; y < line.to; ++y)
            if (strip.on_paper(y)) {
                ++count[strip[y][x]];
                ++all;
            }
        if (evenness * (all - *std::max_element(count.begin(), count.end())) > all)
            return true;
    }
    return false;
}

// How far the middle of a line moves to the side over two thirds of its length, in pixels.
double lean_of(const LineStrip &strip, const ScanLine &line)
{
    const int first = strip.left() - strip.reach(), last = strip.right() + strip.reach();
    const auto middle = [&](int from, int to) {
        std::vector<double> middles;
        for (int y = from; y < to; ++y) {
            const uint8_t *const at = strip[y];
            const int paper = std::min(at[first], at[last]);
            double dark = 0, moment = 0;
            for (int x = first; x <= last; ++x) {
                const int darker = std::max(0, 15 * paper / 16 - at[x]);
                dark += darker, moment += double(darker) * x;
            }
            if (dark > 0)
                middles.push_back(moment / dark);
        }
        return median(middles);
    };
    const int third = line.length() / 3;
    return std::abs(middle(line.from, line.from + third) - middle(line.to - third, line.to));
}

// The lines in one direction.
struct Verdict {
    Lines cutting;  // letters
    Lines within;   // cut letters, too, but begin and end on the sheet
    Lines reaching; // both edges of the sheet
    Lines maybe;    // reach an edge, as those of a table do that was cut off, or are lines of a drawn page
    Lines others;

    void judge(const Sheet &sheet, const ScanLine &line)
    {
        constexpr double LEAN = 2; // pixels; dust draws straight lines
        const bool atStart = line.from == 0, atEnd = line.to == sheet.length(line.lying), atEdge = atStart || atEnd;
        if (!LineStrip::fits(sheet, line) || (line.lying && !atEdge))
            return;
        const LineStrip strip(sheet, line, sheet.depth == 24 ? 1 : 0);
        if (!is_line(strip, line))
            return;
        const bool isAcross = atStart && atEnd, isLikely = isAcross || (atEdge && !line.lying);
        if (lean_of(strip, line) > LEAN)
            others.push_back(line);
        else if (letters_cut(strip, line) >= (isLikely ? 2 : 4))
            (atEdge ? cutting : within).push_back(line);
        else if (atEdge)
            (isAcross && was_scanned(strip, line) ? reaching : maybe).push_back(line);
        else
            others.push_back(line);
    }

    size_t streaks() const { return cutting.size() + within.size() + reaching.size(); }
};

void append(Lines &lines, const Lines &more) { lines.insert(lines.end(), more.begin(), more.end()); }

Lines find_streaks(const Sheet &sheet, Lines &doubtful)
{
    constexpr size_t FEW = 3, MANY = 8;
    std::array<Verdict, 2> verdicts;
    for (const bool lying : {false, true})
        if (sheet.length(lying) >= SHORTEST_SHEET * sheet.dpi_along(lying))
            for (const ScanLine &line : find_scan_lines(sheet, lying))
                verdicts[lying].judge(sheet, line);
    if (verdicts[0].streaks() + verdicts[1].streaks() > MANY)
        return {};
    const bool isGrid = !verdicts[0].reaching.empty() && !verdicts[1].reaching.empty();
    Lines streaks;
    for (const bool lying : {false, true}) {
        const Verdict &lines = verdicts[lying];
        Lines sure = lines.cutting;
        // All dust of a feeder draws its lines the same way.
        if (!isGrid && (!lines.cutting.empty() || verdicts[!lying].cutting.empty()))
            append(lines.reaching.size() > FEW ? doubtful : sure, lines.reaching);
        append(streaks, sure);
        append(sure.empty() || lines.maybe.size() > FEW ? doubtful : streaks, lines.maybe);
        append(lines.others.empty() ? streaks : doubtful, lines.within); // a table, a chart or a score has several
        append(doubtful, lines.others);
    }
    return streaks;
}

void take_out(CImage &image, const Lines &streaks)
{
    CImage *const twin = image.GetBin();
    if (streaks.empty() || (twin && twin->GetLockCounter() > 0))
        return;
    if (twin)
        image.AttachBin(nullptr, 0, 0); // it has the streaks, too
    check(own_pixels(image));
    const LockedPixels pixels(&image);
    const Sheet sheet = sheet_of(image, pixels);
    for (const ScanLine &streak : streaks)
        for (int colour = 0; colour < std::max(1, sheet.depth / 8); ++colour) {
            LineStrip strip(sheet, streak, colour);
            mend_streak(strip, streak);
        }
}

} // namespace

ZOVERR ClearStreaks(CImage *image, Lines &doubtful)
{
    return status_of([&] {
        doubtful.clear();
        if (image->BitsPerPixel() == 4 || image->IsPalette())
            return;
        Lines streaks;
        {
            const LockedPixels pixels(image);
            streaks = find_streaks(sheet_of(*image, pixels), doubtful);
        }
        take_out(*image, streaks);
    });
}

ZOVERR ClearLevelStreaks(CImage *image, const POINT &slope, const Lines &doubtful)
{
    constexpr int UNSURE = 6; // per mille, by which rules of old sheets slope otherwise than their print
    constexpr int LEAST = 4;  // pixels by which a printed line moves to the side
    return status_of([&] {
        const int surely = std::abs(split_slope(slope).per_mille()) - UNSURE;
        Lines streaks;
        if (!doubtful.empty() && surely > 0) {
            const LockedPixels pixels(image);
            const Sheet sheet = sheet_of(*image, pixels);
            std::copy_if(doubtful.begin(), doubtful.end(), std::back_inserter(streaks), [&](const ScanLine &line) {
                const double printed = surely * line.length() / 1000.0;
                return printed > LEAST && 3 * lean_of({sheet, line, sheet.depth == 24 ? 1 : 0}, line) < printed;
            });
        }
        take_out(*image, streaks);
    });
}
