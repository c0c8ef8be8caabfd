// Where a part of the page fits between the print to its left and right.
#pragma once

#include <vector>

#include "ImgProc/form_zones/zone_places.h"

// Moved by dx to dx + slack, both side edges of the part lie in white columns.
struct SideGap {
    int part, dx, slack;
    int print; // how much lies between the two edges
};

// The side edges of the print around one part.
class SideEdges {
public:
    SideEdges(CImage &page, const ZoneParts &parts, int index);

    // The gaps for a part moved down by dy, and right by dx to dx + slack.
    void find_gaps(int dx, int slack, int dy, std::vector<SideGap> &gaps) const;

private:
    struct Edge {
        int x, top, bottom;
        int weight; // 1 where print begins, -1 where it ends, 0 at the sides
    };
    struct Stretch {
        int start, end;
        bool white;
        int edges;
    };

    static int32_t component(const RECT *box, int32_t x, int32_t y, void *user);
    std::vector<Stretch> stretches(int from, int to, int top) const;

    const ZonePart part_;
    const int index_;
    const int widestGapInPrint_;
    std::vector<Edge> edges_; // by x
};
