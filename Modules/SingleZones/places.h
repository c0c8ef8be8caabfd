// Rectangles of a zone, and their order of reading.
#pragma once

#include <algorithm>
#include <vector>

namespace zones {

struct Place {
    int left = 0, top = 0, width = 0, height = 0;

    int right() const { return left + width; }
    int bottom() const { return top + height; }
};

// Sorts what has a place into lines, from left to right. Places of one line share half of their height.
template <class Item, class PlaceOf>
std::vector<std::vector<Item>> in_lines(std::vector<Item> items, PlaceOf &&placeOf)
{
    std::sort(items.begin(), items.end(),
              [&](const Item &a, const Item &b) { return placeOf(a).top < placeOf(b).top; });
    std::vector<std::vector<Item>> lines;
    std::vector<Place> reach;
    for (Item &item : items) {
        const Place place = placeOf(item);
        size_t line = 0;
        const auto fits = [&](const Place &other) {
            const int shared = std::min(place.bottom(), other.bottom()) - std::max(place.top, other.top);
            return 2 * shared > std::min(place.height, other.height);
        };
        while (line < lines.size() && !fits(reach[line]))
            ++line;
        if (line == lines.size()) {
            lines.emplace_back();
            reach.push_back(place);
        }
        lines[line].push_back(std::move(item));
    }
    for (std::vector<Item> &line : lines)
        std::sort(line.begin(), line.end(),
                  [&](const Item &a, const Item &b) { return placeOf(a).left < placeOf(b).left; });
    return lines;
}

} // namespace zones
