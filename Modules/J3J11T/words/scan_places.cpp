/*
 * Undoes the preparation of a page for boxes on it: first the slope, then the rotation, then the
 * doubled fax lines. The constructor works out the scan's size, which limits each point, and the
 * call operator encloses the four mapped corners.
 */
#include "scan_places.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

ScanPlaces::ScanPlaces(const AtmPage &page)
    : page_{page.width, page.height}, size_(page_), rotation_(page.rotation), fax_(page.fax),
      tangent_(page.slope * 0.001)
{
    if (rotation_ == IMG_ROTATE_RIGHT || rotation_ == IMG_ROTATE_LEFT)
        std::swap(size_.cx, size_.cy);
    // Only after the swap, since it is the scan's own height that halves: a fax page 2200 wide,
    // turned right, gives 1100.
    if (fax_) // its lines were doubled
        size_.cy /= 2;
}

// Straightening is the last step of the preparation, so it is the first to go.
POINT ScanPlaces::point(double x, double y) const
{
    // The next line needs the x moved here; with this order and divisor the axes stay at right
    // angles. At a tangent of 0.01, a point 500 right of the centre sinks by 5.
    x -= (y - page_.cy * 0.5) * tangent_ / (1 + tangent_ * tangent_);
    y += (x - page_.cx * 0.5) * tangent_;
    switch (rotation_) {
    // The pair copies both values before either is overwritten.
    case IMG_ROTATE_RIGHT: std::tie(x, y) = std::pair(y, page_.cx - x); break;
    case IMG_ROTATE_DOWN: std::tie(x, y) = std::pair(page_.cx - x, page_.cy - y); break;
    case IMG_ROTATE_LEFT: std::tie(x, y) = std::pair(page_.cy - y, x); break;
    }
    if (fax_)
        y /= 2;
    return {std::clamp(int(std::lround(x)), 0, size_.cx), std::clamp(int(std::lround(y)), 0, size_.cy)};
}

RECT ScanPlaces::operator()(const RECT &place) const
{
    if (rotation_ == IMG_ROTATE_NO && !fax_ && tangent_ == 0)
        return place;
    const auto [left, right] = std::minmax({point(place.left, place.top).x, point(place.right, place.top).x,
                                            point(place.left, place.bottom).x, point(place.right, place.bottom).x});
    const auto [top, bottom] = std::minmax({point(place.left, place.top).y, point(place.right, place.top).y,
                                            point(place.left, place.bottom).y, point(place.right, place.bottom).y});
    return {left, top, right, bottom};
}
