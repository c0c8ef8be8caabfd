#include "ATMTXT/drawings/picture_lists.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/labels.h"
#include "rects.h"

namespace atm {

namespace {

// Next to each other in a column.
bool are_neighbours(const RECT &upper, const RECT &lower, const Page &page)
{
    constexpr int TOUCHING_SHARE = 25; // of an inch: text beside a picture may begin a little above it
    const auto alike = [](int a, int b) { return 2 * std::abs(a - b) < std::max(a, b); };
    const int width = std::min(Width(upper), Width(lower)), height = std::min(Height(upper), Height(lower));
    const RECT between{std::min(upper.left, lower.left), upper.bottom, std::max(upper.right, lower.right), lower.top};
    return alike(Width(upper), Width(lower)) && alike(Height(upper), Height(lower)) &&
           std::abs(upper.left + upper.right - lower.left - lower.right) < width / 2 && Height(between) >= 0 &&
           Height(between) < 2 * height && std::none_of(page.lines.begin(), page.lines.end(), [&](const Line &line) {
               return Overlap(page.box_of(line), Widened(between, 0, -page.resolution / TOUCHING_SHARE));
           });
}

} // namespace

std::vector<RECT> pictures_of(const Page &page)
{
    std::vector<RECT> pictures;
    for (const Zone &zone : page.zones) {
        if (zone.graphic())
            pictures.push_back(zone.rect);
    }
    return pictures;
}

bool is_of_list(const RECT &picture, const std::vector<RECT> &pictures, const Page &page)
{
    constexpr size_t FEWEST = 3, FEWEST_LARGE = 2; // parts of a small drawing may look like two pictures
    constexpr int WIDEST = 3;                      // inches: charts and staves of music fill the page
    if (Width(picture) > WIDEST * page.resolution)
        return false;
    std::vector<RECT> column{picture};
    for (size_t i = 0; i < column.size(); ++i) {
        for (const RECT &other : pictures) {
            const bool isNew =
                std::none_of(column.begin(), column.end(), [&](const RECT &own) { return Overlap(own, other); });
            if (isNew && (are_neighbours(column[i], other, page) || are_neighbours(other, column[i], page)))
                column.push_back(other);
        }
    }
    const bool isLarge = 2 * std::min(Width(picture), Height(picture)) > page.resolution;
    return column.size() >= (isLarge ? FEWEST_LARGE : FEWEST);
}

bool holds_list(const RECT &place, int fewest, const Page &page)
{
    constexpr int FEWEST = 12; // letters: strokes of an engraving may be read as some
    const RECT reach = Widened(place, page.resolution / 100);
    const std::vector<RECT> pictures = pictures_of(page);
    if (std::count_if(pictures.begin(), pictures.end(), [&](const RECT &picture) { return Contains(reach, picture); }) <
        fewest)
        return false;
    int read = 0;
    for (const Line &line : page.lines) {
        if (line.firstLetter >= 0 && Contains(place, page.box_of(line)))
            read += line.lastLetter + 1 - line.firstLetter - count_unsure(line, page);
    }
    return read >= FEWEST;
}

} // namespace atm
