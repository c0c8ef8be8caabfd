#include "ImgProc/form_zones/zone_gaps.h"

#include <algorithm>

#include "IMG/image_calls.h"
#include "qvkit/kernels.h"
#include "rects.h"

int32_t SideEdges::component(const RECT *box, int32_t, int32_t, void *user)
{
    constexpr int NARROWEST = 3, WIDEST = 200, LOWEST = 6, HIGHEST = 100, SLENDEREST = 5;
    const int w = box->right - box->left, h = box->bottom - box->top;
    if (w >= NARROWEST && w <= WIDEST && h >= LOWEST && h <= HIGHEST && SLENDEREST * w >= h && w <= SLENDEREST * h) {
        auto &edges = static_cast<SideEdges *>(user)->edges_;
        edges.push_back({box->left, box->top, box->bottom, 1});
        edges.push_back({box->right, box->top, box->bottom, -1});
    }
    return 1;
}

SideEdges::SideEdges(CImage &page, const ZoneParts &parts, int index)
    : part_(parts.parts[size_t(index)]), index_(index), widestGapInPrint_(parts.has_rows() ? 0 : 5)
{
    const RECT reach = parts.reach(part_);
    edges_.push_back({reach.left, reach.top, reach.bottom, 0});
    edges_.push_back({reach.right, reach.top, reach.bottom, 0});
    const auto search = [&](int left, int right) {
        const RECT area = {std::max(left, reach.left), reach.top, std::min(right, reach.right - 1), reach.bottom};
        if (!Empty(area))
            ImageSegmentationStep(&page, &area, component, 2, 0, this);
    };
    if (part_.width() >= 2 * FARTHEST_SHIFT && part_.height() >= 2 * FARTHEST_SHIFT) {
        search(reach.left, part_.left + FARTHEST_SHIFT); // what lies in the middle meets neither side
        search(part_.right - FARTHEST_SHIFT, reach.right);
    } else {
        search(reach.left, reach.right);
    }
    std::stable_sort(edges_.begin(), edges_.end(), [](const Edge &a, const Edge &b) { return a.x < b.x; });
}

// White and print from the last edge at or before `from` to the first one behind `to`. Narrow gaps are print.
std::vector<SideEdges::Stretch> SideEdges::stretches(int from, int to, int top) const
{
    std::vector<Stretch> found;
    int cover = 0, before = edges_.front().x;
    for (const Edge &edge : edges_) {
        if (edge.bottom <= top || edge.top >= top + part_.height())
            continue;
        if (edge.x <= from) {
            cover += edge.weight;
            before = edge.x;
            continue;
        }
        const bool white = cover == 0;
        if (edge.x > before || found.empty()) {
            if (white && edge.x - before <= widestGapInPrint_ && (found.empty() || !found.back().white)) {
                if (found.empty())
                    found.push_back({before, edge.x, false, 0});
                found.back().end = edge.x;
            } else if (!found.empty() && found.back().white == white) {
                found.back().end = edge.x;
            } else {
                found.push_back({before, edge.x, white, 1});
            }
        }
        found.back().edges += 1;
        cover += edge.weight;
        before = edge.x;
        if (edge.x > to)
            break;
    }
    return found;
}

void SideEdges::find_gaps(int dx, int slack, int dy, std::vector<SideGap> &gaps) const
{
    const int width = part_.width(), from = part_.left + dx, to = from + width + slack;
    const std::vector<Stretch> all = stretches(from, to, part_.top + dy);
    for (size_t i = 0; i < all.size(); ++i) {
        const Stretch &left = all[i];
        if (!left.white || left.start > to - width)
            continue;
        int print = 0;
        for (size_t j = i; j < all.size(); ++j) {
            const Stretch &right = all[j];
            if (!right.white) {
                print += right.edges;
                continue;
            }
            if (right.end <= left.start + width || left.end + width <= right.start)
                continue;
            const int a = std::max(left.start, from), b = std::min(left.end, to);
            const int c = std::max(right.start, from), d = std::min(right.end, to);
            if (a + width < d && b + width > c && a != b && c != d) {
                const int first = std::max(a, c - width);
                gaps.push_back({index_, first - part_.left, std::min(b, d - width) - first, print});
            }
        }
    }
}
