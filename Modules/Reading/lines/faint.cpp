// Where a line has a gap, or ends, the shades are looked through with a lower threshold than that of the page: half of
// the dashes of a light font fade in it. Only flat blobs are taken, so that noise stays out.
#include <algorithm>
#include <cmath>

#include "lines/lines.h"
#include "lines/shades.h"
#include "medians.h"

namespace reading {
namespace {

constexpr int SOFT = 2; // pixels around a letter that belong to its edge

uint8_t ink_shade(const Shades &shades, const Ink &ink, const Blob &blob)
{
    const float by = shades.enlarged();
    int64_t sum = 0, count = 0;
    for (const Run &run : ink.runs_of(blob)) {
        const int x = std::min(int(float(run.left + run.right) / 2 / by), shades.page().right - 1);
        sum += shades.line(std::min(int(float(run.y) / by), shades.page().bottom - 1))[x];
        ++count;
    }
    return uint8_t(sum / std::max<int64_t>(1, count));
}

// The black-and-white page's pixels of an area, as a lower threshold sees them.
Bitmap look_closely(const Shades &shades, const Box &area, int ink)
{
    constexpr float FAINT = 0.35f; // of the way from paper to ink
    const float by = shades.enlarged();
    const auto line = [&](int y) { return shades.line(std::min(int(float(y) / by), shades.page().bottom - 1)); };
    std::vector<int> columns;
    for (int x = area.left; x < area.right; ++x)
        columns.push_back(std::min(int(float(x) / by), shades.page().right - 1));
    std::vector<uint8_t> all;
    for (int y = area.top; y < area.bottom; ++y)
        all.insert(all.end(), line(y) + columns.front(), line(y) + columns.back() + 1);
    const int paper = median(std::move(all)), threshold = paper - int(FAINT * float(paper - ink));
    Bitmap result(area.width(), area.height());
    for (int y = 0; y < area.height(); ++y) {
        const uint8_t *const from = line(area.top + y);
        for (size_t x = 0; x < columns.size(); ++x)
            if (from[columns[x]] < threshold)
                result.line(y)[x / 64] |= uint64_t{1} << (63 - x % 64);
    }
    return result;
}

Box on_page(const Box &box, const Box &area)
{
    return {box.left + area.left, box.top + area.top, box.right + area.left, box.bottom + area.top};
}

bool is_faint_dash(const Blob &blob, int letterHeight)
{
    constexpr float SHORTEST = 0.25f, THICKEST = 0.2f; // of a letter's height
    return float(blob.box.width()) >= SHORTEST * float(letterHeight) &&
           float(blob.box.height()) <= THICKEST * float(letterHeight) && blob.is_flat_bar();
}

// A blob that was found in an area of its own, as one of the page.
uint32_t add_blob(const Ink &found, Blob blob, const Box &area, Ink &ink)
{
    const uint32_t first = uint32_t(ink.runs.size());
    for (const Run &run : found.runs_of(blob))
        ink.runs.push_back({run.y + area.top, run.left + area.left, run.right + area.left});
    blob.firstRun = first;
    blob.box = on_page(blob.box, area);
    ink.blobs.push_back(blob);
    return uint32_t(ink.blobs.size() - 1);
}

bool is_on_rule(const std::vector<Box> &rules, const Box &box)
{
    return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) { return !common(rule, box).empty(); });
}

// Adds what lies in the area; answers the new blobs.
std::vector<uint32_t> add_dashes(const Shades &shades, const std::vector<Box> &rules, const Box &area, int inkShade,
                                 int letterHeight, Ink &ink)
{
    std::vector<uint32_t> added;
    const Bitmap close = look_closely(shades, area, inkShade);
    const Ink found = find_ink(close, {0, 0, close.width(), close.height()});
    for (const Blob &blob : found.blobs)
        if (!is_on_rule(rules, on_page(blob.box, area)) && is_faint_dash(blob, letterHeight))
            added.push_back(add_blob(found, blob, area, ink));
    return added;
}

// White behind a letter of a line.
struct Gap {
    uint32_t letter;
    Box area;
    int foot, height; // of the letters beside it
    bool isLast;
};

// From left to right.
std::vector<Gap> gaps_of(const Ink &ink, const std::vector<uint32_t> &line, const Box &page)
{
    constexpr float NARROWEST = 0.2f, WIDEST = 6, BELOW = 0.2f, BEHIND = 1; // heights of the letter
    const int usual = median_height(ink, line);
    const auto box_of = [&](uint32_t blob) -> const Box & { return ink.blobs[blob].box; };
    std::vector<uint32_t> letters;
    std::ranges::copy_if(line, std::back_inserter(letters),
                         [&](uint32_t blob) { return 2 * box_of(blob).height() >= usual; });
    std::ranges::sort(letters, {}, [&](uint32_t blob) { return box_of(blob).left; });
    std::vector<Gap> gaps;
    int end = 0; // of the letters so far
    for (size_t i = 0; i < letters.size(); ++i) {
        const Box &letter = box_of(letters[i]);
        const float height = float(letter.height());
        const bool isLast = i + 1 == letters.size();
        end = std::max(end, letter.right);
        const int next = isLast ? end + int(BEHIND * height) : box_of(letters[i + 1]).left;
        const int foot = std::max(letter.bottom, isLast ? 0 : box_of(letters[i + 1]).bottom);
        const Box area = common({end - 1, letter.top, next + 1, foot + int(BELOW * height)}, page);
        if (float(area.width()) >= NARROWEST * height && float(area.width()) <= WIDEST * height && !area.empty())
            gaps.push_back({letters[i], area, foot, letter.height(), isLast});
    }
    return gaps;
}

// The dots of a full stop or a colon, when nothing else is in the gap. A single one behind the last letter may be dust.
std::vector<Blob> find_dots(const Ink &found, const Gap &gap)
{
    constexpr float SMALLEST = 0.07f, LARGEST = 0.3f, ON_LINE = 0.12f, CLOSE = 0.7f; // heights of the letter
    constexpr float LOWEST = 0.3f, HIGHEST = 0.8f;                                   // of a colon
    const float height = float(gap.height);
    const int foot = gap.foot - gap.area.top;
    std::vector<Blob> dots;
    for (const Blob &blob : found.blobs) {
        const Box &box = blob.box;
        const auto [least, most] = std::minmax({box.width(), box.height()});
        const bool isEdge = box.left == 0 || box.right == gap.area.width(); // of a letter
        if (isEdge || box.top >= foot || float(most) < SMALLEST * height)
            continue;
        if (float(most) > LARGEST * height || most > 2 * least || 2 * blob.area < box.width() * box.height())
            return {};
        dots.push_back(blob);
    }
    std::ranges::sort(dots, std::greater(), [](const Blob &dot) { return dot.box.bottom; });
    const auto is_colon = [&] {
        const Box &lower = dots[0].box, &upper = dots[1].box;
        const float apart = float(lower.bottom - upper.bottom);
        return apart >= LOWEST * height && apart <= HIGHEST * height &&
               overlap(upper.left, upper.right, lower.left, lower.right) > 0;
    };
    const bool isStop = dots.size() == 1 && !gap.isLast && float(dots[0].box.left) <= CLOSE * height;
    if ((isStop || (dots.size() == 2 && is_colon())) && float(std::abs(dots[0].box.bottom - foot)) <= ON_LINE * height)
        return dots;
    return {};
}

} // namespace

void find_faint_dashes(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float NARROWEST = 0.4f, WIDEST = 3; // gaps, in heights of a letter
    if (shades.empty())
        return;
    const int edge = int(float(shades.page().right) * shades.enlarged()); // nothing is seen beyond it
    for (TextLine &line : lines) {
        const int height = median_height(ink, line.blobs);
        std::vector<uint32_t> blobs = line.blobs;
        std::sort(blobs.begin(), blobs.end(),
                  [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
        int right = 0;
        for (size_t i = 0; i < blobs.size(); ++i) {
            const Box letter = ink.blobs[blobs[i]].box;
            right = std::max(right, letter.right);
            const bool last = i + 1 == blobs.size();
            const int next = last ? right + height + 2 * SOFT : ink.blobs[blobs[i + 1]].box.left;
            const Box gap = {right + SOFT, letter.top, std::min(next - SOFT, edge), letter.bottom};
            if (2 * letter.height() < height || float(gap.width()) < NARROWEST * float(height) ||
                float(gap.width()) > WIDEST * float(height))
                continue;
            const int shade = ink_shade(shades, ink, ink.blobs[blobs[i]]);
            for (uint32_t dash : add_dashes(shades, rules, gap, shade, height, ink))
                line.blobs.insert(std::find(line.blobs.begin(), line.blobs.end(), blobs[i]) + 1, dash);
        }
    }
}

void find_faint_dots(const Shades &shades, const std::vector<Box> &rules, Ink &ink, std::vector<TextLine> &lines)
{
    if (shades.empty())
        return;
    const Box page = {0, 0, int(float(shades.page().right) * shades.enlarged()), // nothing is seen beyond it
                      int(float(shades.page().bottom) * shades.enlarged())};
    for (TextLine &line : lines)
        for (const Gap &gap : gaps_of(ink, line.blobs, page)) {
            const Bitmap close = look_closely(shades, gap.area, ink_shade(shades, ink, ink.blobs[gap.letter]));
            const Ink found = find_ink(close, {0, 0, close.width(), close.height()});
            for (const Blob &dot : find_dots(found, gap)) {
                const Box box = on_page(dot.box, gap.area);
                const bool isKnown = std::ranges::any_of(
                    line.blobs, [&](uint32_t blob) { return !common(ink.blobs[blob].box, box).empty(); });
                if (!isKnown && !is_on_rule(rules, box))
                    line.blobs.push_back(add_blob(found, dot, gap.area, ink));
            }
        }
}

} // namespace reading
