// Rectangles of a zone, and their order of reading.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <vector>

namespace zones {

struct Place {
    int left = 0, top = 0, width = 0, height = 0;

    int right() const { return left + width; }
    int bottom() const { return top + height; }
};

inline Place united(const Place &a, const Place &b)
{
    const int left = std::min(a.left, b.left), top = std::min(a.top, b.top);
    return {left, top, std::max(a.right(), b.right()) - left, std::max(a.bottom(), b.bottom()) - top};
}

inline bool overlap(const Place &a, const Place &b)
{
    return std::min(a.right(), b.right()) > std::max(a.left, b.left) &&
           std::min(a.bottom(), b.bottom()) > std::max(a.top, b.top);
}

// In size.
inline bool is_alike(const Place &a, const Place &b)
{
    constexpr float LIKE = 0.15f;
    return float(std::abs(a.width - b.width)) <= LIKE * float(b.width) &&
           float(std::abs(a.height - b.height)) <= LIKE * float(b.height);
}

// Sorts what has a place into lines, from left to right. Things of one line share half of the lower one's height with
// the highest; low ones just above or below a line, such as accents and commas, belong to it, too.
template <class Item, class PlaceOf>
std::vector<std::vector<Item>> in_lines(std::vector<Item> items, PlaceOf &&placeOf)
{
    std::stable_sort(items.begin(), items.end(),
                     [&](const Item &a, const Item &b) { return placeOf(a).height > placeOf(b).height; });
    struct Row {
        Place highest;
        std::vector<Item> items;
    };
    std::vector<Row> rows;
    for (Item &item : items) {
        const Place place = placeOf(item);
        const auto home = std::find_if(rows.begin(), rows.end(), [&](const Row &row) {
            const Place &other = row.highest;
            const int shared = std::min(place.bottom(), other.bottom()) - std::max(place.top, other.top);
            return 2 * shared > place.height || (5 * place.height < 3 * other.height && -5 * shared < other.height);
        });
        Row &row = home != rows.end() ? *home : rows.emplace_back(Row{place, {}});
        row.items.push_back(std::move(item));
    }
    std::stable_sort(rows.begin(), rows.end(),
                     [](const Row &a, const Row &b) { return a.highest.top < b.highest.top; });
    std::vector<std::vector<Item>> lines;
    for (Row &row : rows) {
        std::stable_sort(row.items.begin(), row.items.end(),
                         [&](const Item &a, const Item &b) { return placeOf(a).left < placeOf(b).left; });
        lines.push_back(std::move(row.items));
    }
    return lines;
}

} // namespace zones
