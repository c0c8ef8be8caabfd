#include "ATMTXT/wanted_ink.h"

#include <algorithm>

#include "ATMTXT/unread_print.h"
#include "medians.h"
#include "rects.h"

namespace atm {

namespace {

// The words of a line hang together.
Cells with_words_joined(Cells &ink, int space)
{
    Cells lines = ink;
    each_cell(ink.all(), [&](int x, int y) {
        const int end = ink.at(x, y) == Ink::NONE ? x : std::min(x + space, ink.all().right);
        for (int next = x; next < end; ++next)
            lines.at(next, y) = Ink::FREE;
    });
    return lines;
}

// From each line of print to the next, in a strip of the page beside the zones: their rows have much ink.
std::vector<int> distances_of_lines(const Pixels &black, const RECT &strip, const std::vector<RECT> &zones, int inch)
{
    constexpr int LOWEST_SHARE = 40; // of an inch
    std::vector<int> ink, distances;
    for (int y = strip.top; y < strip.bottom; ++y) {
        const bool isInZone = std::ranges::any_of(zones, [&](const RECT &zone) {
            return Overlap(zone, {strip.left, y, strip.right, y + 1});
        });
        ink.push_back(0);
        for (int x = strip.left; !isInZone && x < strip.right; ++x)
            ink.back() += black.grey(x, y) == 0;
    }
    const int usual = mean(ink);
    int before = -1, first = 0; // rows at which lines begin
    for (int row = 0; row < int(ink.size()); ++row) {
        if (ink[size_t(row)] > usual)
            continue;
        if (LOWEST_SHARE * (row - first) >= inch) {
            if (before >= 0)
                distances.push_back(first - before);
            before = first;
        }
        first = row + 1;
    }
    return distances;
}

// Pixels along the lines of a column where letters touch those of the next line. Drawings have no lines at even distances.
int print_in_column(const Pixels &black, const RECT &column, const std::vector<RECT> &zones, int inch)
{
    constexpr int SAME_SHARE = 6, FARTHEST_SHARE = 3; // of a distance; of an inch
    int print = 0;
    for (RECT strip = column; strip.left + inch <= column.right; strip.left += inch) {
        strip.right = strip.left + inch;
        const std::vector<int> distances = distances_of_lines(black, strip, zones, inch);
        const int usual = median(distances);
        const auto even = std::ranges::count_if(
            distances, [=](int distance) { return SAME_SHARE * std::abs(distance - usual) <= usual; });
        if (4 * even >= 3 * int(distances.size()) && FARTHEST_SHARE * usual <= inch && even > 1)
            print += int(even + 1) * inch;
    }
    return print;
}

// The layout leaves out next to nothing but white print that it could not read.
bool is_much_left_out(Cells ink, CImage &image, CImage &bits, const Page &page)
{
    constexpr int AROUND_SHARE = 50, SPACE_SHARE = 8, HIGHEST_SHARE = 3; // of an inch
    constexpr int LEAST_SHARE = 50;                                      // of the lines that were read
    std::vector<RECT> zones;                                             // on the black-and-white page
    for (const Zone &zone : page.zones) {
        const RECT &rect = zone.rect;
        zones.push_back(
            {image.Or2Bn(rect.left), image.Or2Bn(rect.top), image.Or2Bn(rect.right), image.Or2Bn(rect.bottom)});
        ink.mark(Widened(rect, page.resolution / AROUND_SHARE), Ink::NONE);
    }
    for (const RECT &rule : page.rules)
        ink.mark(Widened(rule, page.resolution / AROUND_SHARE), Ink::NONE);
    const Pixels black(bits);
    if (!black)
        return false;
    const int inch = image.Or2Bn(page.resolution);
    int64_t read = 0, leftOut = 0; // pixels along the lines
    for (const Line &line : page.lines)
        read += image.Or2Bn(Width(page.box_of(line)));
    Cells lines = with_words_joined(ink, inch / SPACE_SHARE / Cells::SIZE);
    for (const Stroke &stroke : take_strokes(lines, lines.all())) {
        const RECT line = pixels_of(stroke.rect, bits);
        if (HIGHEST_SHARE * Height(line) >= inch)
            leftOut += print_in_column(black, line, zones, inch);
        else if (holds_print(black, line, inch))
            leftOut += Width(line);
    }
    return 2 * leftOut >= inch && LEAST_SHARE * leftOut >= read;
}

} // namespace

WantedInk wanted_ink(CImage &image, CImage &bits, const Page &page)
{
    WantedInk wanted{Cells(image, bits)};
    if (!is_much_left_out(wanted.ink, image, bits, page))
        return wanted;
    for (const Zone &zone : page.zones)
        wanted.fields.push_back(wanted.ink.of_page(zone.rect));
    Cells left = wanted.ink;
    each_cell(left.all(), [&](int x, int y) {
        if (left.at(x, y) == Ink::NONE)
            return;
        const std::vector<POINT> stroke = joined_cells(
            left.all(), {x, y}, [&](int u, int v) { return std::exchange(left.at(u, v), Ink::NONE) != Ink::NONE; });
        if (!wanted.holds(bounds_of(stroke)))
            for (const auto &[u, v] : stroke)
                wanted.ink.at(u, v) = Ink::NONE;
    });
    return wanted;
}

bool WantedInk::holds(const RECT &stroke) const
{
    return fields.empty() || std::ranges::any_of(fields, [&](const RECT &field) { return Contains(field, stroke); });
}

} // namespace atm
