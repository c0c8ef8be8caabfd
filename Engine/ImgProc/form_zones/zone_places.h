// The parts of a page that are to be moved together, and where each of them would lie in white space.
#pragma once

#include <vector>

#include "img.h"

struct ZonePart : RECT {
    enum Kind : uint8_t { ZONE, ROW, COLUMN }; // a zone without a table, or a band of a table
    Kind kind;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

constexpr int FARTHEST_SHIFT = 100; // pixels in any direction

struct ZoneParts {
    // Throws the status of a table that cannot be walked.
    explicit ZoneParts(CImage &page);

    bool has_rows() const { return upright < int(parts.size()); }
    // All that the part can reach.
    RECT reach(const ZonePart &part) const;

    std::vector<ZonePart> parts;
    int upright = 0; // parts that are no rows
    SIZE page;
    RECT margins{}; // how far the page may move to each side
};

// Moved by dx to dx + slackX and dy to dy + slackY, the part lies in white space.
struct ZonePlace {
    int part, dx, dy, slackX, slackY;
};

std::vector<ZonePlace> find_places(CImage &page, const ZoneParts &parts);
