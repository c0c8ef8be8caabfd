// The frames that forms print around a mark or a written character.
#pragma once

#include <cmath>

#include "zone_reader.h"

namespace zones {

struct Frame {
    Place outer;
    Place inner; // without the lines
};

enum class FrameShape { SQUARE, ANY };

// Upright boxes of four straight lines, as lines in reading order. Neighbours may share a side; what is written into
// them, or across them, does no harm. A box that is divided into boxes does not count itself; where squares are wanted,
// they go before others.
std::vector<std::vector<Frame>> find_frames(const Zone &zone, FrameShape wanted);

// How far lines sink, from things of one size side by side.
float slope_of(std::vector<Place> places);

// What a form prints in lines, though it may lie askew.
template <class Item, class PlaceOf>
std::vector<std::vector<Item>> in_rows(std::vector<Item> items, PlaceOf &&placeOf)
{
    std::vector<Place> places;
    for (const Item &item : items)
        places.push_back(placeOf(item));
    return in_lines(std::move(items), [&, slope = slope_of(std::move(places))](const Item &item) {
        Place place = placeOf(item);
        place.top -= int(std::lround(slope * float(place.left)));
        return place;
    });
}

} // namespace zones
