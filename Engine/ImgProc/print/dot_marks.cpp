// Components of a zone by size, and clusters of dots among them.

#include "ImgProc/print/dot_marks.h"

#include "IMG/image_calls.h"
#include "qvkit/kernels.h"

// Sorts the connected components of a zone by size and can later join them into clusters.
// ImageSegmentation hands each box to the callback, which finds its object through the user
// pointer and files the box in one of three lists. Dots, branches, rows and columns are then
// counted over the main list. The cluster test reads the same lists, so measure has to run before
// it.
int32_t DotZone::component(const RECT *box, int32_t, int32_t, void *user)
{
    return static_cast<DotZone *>(user)->sort(*box);
}

// False when enough has been measured.
bool DotZone::sort(const RECT &box)
{
    if (int(shapes_.size()) >= room_)
        return false;
    const int w = box.right - box.left, h = box.bottom - box.top, speck = sizes_.speck, large = sizes_.xres / 3;
    // Wide boxes are passed over without being counted anywhere. At xres 300 a box 20 high is
    // dropped when it is wider than 50.
    if (w > std::max(sizes_.xres / 6, 3 * h / 2))
        return true;
    if ((w >= speck || h >= speck) && (w <= large || h <= large) && w >= 2 && h >= 2) {
        shapes_.push_back(box);
        // Greater heights go into the last bin, so the histogram must have at least one.
        ++(*heights_)[std::min(size_t(h), heights_->size() - 1)];
        return true;
    }
    ++counts_->others;
    // With speck 3, a box of 2 by 2 is a square and a smaller one a speck. The second test shuts
    // out the square size, so squares beyond the limit do not spill into specks_.
    if (w == speck - 1 && h == speck - 1 && squares_.size() < MOST_DOT_SHAPES)
        squares_.push_back(box);
    else if (w <= speck - 1 && h <= speck - 1 && (w < speck - 1 || h < speck - 1) && specks_.size() < MOST_DOT_SHAPES)
        specks_.push_back(box);
    return true;
}

int DotZone::measure(DotCounts &counts, std::vector<int32_t> &heights)
{
    counts_ = &counts;
    heights_ = &heights;
    // The room shrinks by what earlier zones gave, so the limit holds for all zones together.
    room_ = MOST_DOT_SHAPES - counts.shapes;
    ImageSegmentation(&zone_, nullptr, component, this);
    const int found = int(shapes_.size());
    if (found == 0)
        return 0;
    DotCounts smallShapes;
    {
        const LockedPixels pixels(&zone_);
        for (const RECT &box : shapes_) {
            if (sizes_.is_dot(box))
                ++counts.dots;
            else
                count_branches(pixels, box, sizes_, counts, smallShapes);
        }
    }
    const int wideBefore = counts.wide;
    count_dot_rows(shapes_, squares_, sizes_, zone_.Size(), counts);
    count_dot_columns(shapes_, sizes_, zone_.Size(), counts);
    const int wide = counts.wide - wideBefore;
    // With 30 shapes of which 12 are wide, 12 > 10 gives 18, and the marks of small shapes are
    // dropped.
    if (wide > found / 3)
        return found - wide; // rows of dashes say nothing about letters
    counts.paired += smallShapes.paired;
    counts.single += smallShapes.single;
    return found;
}

namespace {

struct Cluster {
    RECT box;
    int dots = 0;
};

// Everything that lies close to a dot, or close to what does.
Cluster grow(std::vector<RECT> &left, RECT seed, const DotSizes &sizes, const RECT &bounds)
{
    Cluster cluster{seed};
    // Each pass tests against the window from its start, so boxes that join widen the search only
    // in the next pass. A box that joins leaves the list and can belong to no other cluster.
    for (bool grown = true; grown;) {
        grown = false;
        const RECT near = {cluster.box.left - sizes.xres / 60 - 1, cluster.box.top - sizes.yres / 60 - 1,
                           cluster.box.right + sizes.xres / 60 + 1, cluster.box.bottom + sizes.yres / 60 + 1};
        RECT window;
        RIntersectRect(&window, &near, &bounds);
        std::erase_if(left, [&](const RECT &box) {
            if (!ROverlapRect(&window, &box))
                return false;
            const RECT before = cluster.box;
            RUnionRect(&cluster.box, &before, &box);
            cluster.dots += sizes.is_dot(box);
            return grown = true;
        });
    }
    return cluster;
}

bool is_picture(const Cluster &cluster, const DotSizes &sizes)
{
    const int w = cluster.box.right - cluster.box.left, h = cluster.box.bottom - cluster.box.top;
    const int large = sizes.xres / 6;
    return cluster.dots > 200 || (std::min(w, h) >= large && cluster.dots > 150 && std::max(w, h) >= 2 * large);
}

} // namespace

bool DotZone::has_letters_of_dots() const
{
    std::vector<RECT> left = shapes_;
    left.insert(left.end(), squares_.begin(), squares_.end());
    left.insert(left.end(), specks_.begin(), specks_.end());
    const RECT bounds = zone_.Bounds();
    int clusters = 0, alone = 0;
    for (;;) {
        const auto dot = std::find_if(left.begin(), left.end(), [&](const RECT &box) { return sizes_.is_dot(box); });
        if (dot == left.end())
            break;
        const RECT seed = *dot;
        left.erase(dot);
        const Cluster cluster = grow(left, seed, sizes_, bounds);
        if (is_picture(cluster, sizes_))
            return false;
        ++clusters;
        // A cluster still no larger than a dot stands alone. Of 5 clusters 2 may do so, but not 3;
        // no clusters at all give true.
        alone += sizes_.is_dot(cluster.box);
    }
    return alone <= clusters / 2;
}
