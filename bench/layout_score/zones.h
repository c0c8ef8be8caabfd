// The zones of a page: ours, and those of the peer.
#pragma once

#include <filesystem>
#include <leptonica/allheaders.h>
#include <vector>

#include "img.h"

struct Point {
    double x, y;
    bool operator==(const Point &) const = default;
};

struct Zone {
    char type = '1'; // '1' text, 't' table, 'g' picture
    std::vector<Point> outline;
    std::vector<RECT> cells = {}; // of our tables

    bool holds(Point p) const
    {
        bool inside = false;
        for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
            const Point a = outline[i], b = outline[j];
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
                inside = !inside;
        }
        return inside;
    }
    bool operator==(const Zone &o) const { return type == o.type && outline == o.outline; }
};
using Zones = std::vector<Zone>;

Zones our_zones(PIX *page);
Zones peer_zones(PIX *page);
Zones kept_peer_zones(PIX *page, const std::filesystem::path &file); // as the file has them, or into it
