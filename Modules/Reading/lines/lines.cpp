// Letters are taken from left to right; each goes on the line whose last letters it stands beside, or
// starts a new one. So a line may slope or bend. Dots, accents and strokes then go to the nearest line.
#include "lines/lines.h"

#include <algorithm>

#include "lines/growing_lines.h"

namespace reading {
namespace {

// A letter at the start of a line that is as high as two lines and more.
std::vector<uint32_t> take_drop_capital(const Ink &ink, std::vector<uint32_t> &blobs, float lineHeight)
{
    std::vector<uint32_t> large;
    if (blobs.size() < 4)
        return large;
    const auto first = std::min_element(blobs.begin(), blobs.end(), [&](uint32_t a, uint32_t b) {
        return ink.blobs[a].box.left < ink.blobs[b].box.left;
    });
    const Box box = ink.blobs[*first].box;
    if (float(box.height()) < OTHER_SIZE * lineHeight || box.width() > 3 * box.height() ||
        box.height() > 5 * box.width())
        return large;
    large.push_back(*first);
    blobs.erase(first);
    return large;
}

// Mean slope of the lines, so that short ones sort rightly among long slanted ones.
double common_slope(const std::vector<Growing> &lines)
{
    double rise = 0, length = 0;
    for (const Growing &line : lines) {
        if (line.course.size() < 8)
            continue;
        const auto &first = line.course[3], &last = line.course.back();
        rise += last.bottom - first.bottom;
        length += last.x - first.x;
    }
    return length > 0 ? rise / length : 0;
}

} // namespace

std::vector<TextLine> find_lines(Ink &ink, bool inCells)
{
    constexpr float TITLE = 2; // times the height of most letters
    const int typical = typical_height(ink);
    auto [letters, marks, specks] = sort_blobs(ink, typical);
    std::vector<Growing> typedRules = take_typed_rules(ink, typical, letters, marks);
    const int capital = high_letter(ink, letters);
    std::vector<std::vector<uint32_t>> initials; // in a cell they are a price beside its small print
    if (!inCells)
        initials = take_initials(ink, std::max(capital, typical), letters, marks);
    std::vector<std::vector<uint32_t>> numbers = take_numbers_beside(ink, std::max(capital, typical), letters);
    std::vector<Growing> lines = grow_lines(ink, letters);
    // The accents of a title are as high as small print, and no line that touches it.
    release_marks(ink, typical, lines, marks, TITLE * float(typical));
    part_touching_lines(ink, typical, lines);
    add_small_print(ink, lines, marks, specks);
    release_marks(ink, typical, lines, marks);
    place_marks(ink, typical, capital, lines, marks, inCells);

    std::ranges::move(typedRules, std::back_inserter(lines));
    for (Growing &line : lines)
        drop_frame_strokes(ink, std::max(capital, high_letter(ink, line.blobs)), line.blobs);
    std::erase_if(lines, [](const Growing &line) { return line.blobs.empty(); });

    const double slope = common_slope(lines);
    std::vector<std::pair<double, size_t>> order;
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto &p = lines[i].course[lines[i].course.size() / 2];
        order.emplace_back((p.top + p.bottom) / 2 - slope * p.x, i);
    }
    std::sort(order.begin(), order.end());
    std::vector<TextLine> result;
    for (auto [position, i] : order) {
        const auto &p = lines[i].course[lines[i].course.size() / 2];
        TextLine line{std::move(lines[i].blobs), {}, {}};
        line.dropCapital = take_drop_capital(ink, line.blobs, p.bottom - p.top);
        for (uint32_t blob : line.blobs)
            line.box.add(ink.blobs[blob].box);
        result.push_back(std::move(line));
    }
    const auto beside = std::ranges::stable_partition(
        initials, [&](const std::vector<uint32_t> &initial) { return !stands_in_middle(ink, initial, result); });
    std::ranges::move(beside, std::back_inserter(numbers));
    initials.erase(beside.begin(), beside.end());
    give_initials(ink, std::move(initials), result);
    give_numbers_beside(ink, std::move(numbers), result);
    return result;
}

std::vector<Band> cut_bands(const std::vector<TextLine> &lines, int linesPerBand)
{
    std::vector<Band> bands;
    const size_t count = (lines.size() + linesPerBand - 1) / linesPerBand;
    for (size_t i = 0; i < count; ++i)
        bands.push_back({lines.size() * i / count, lines.size() * (i + 1) / count});
    return bands;
}

} // namespace reading
