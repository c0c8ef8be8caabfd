// Regions of one pixel value in an 8-bit image, as a tree: a region's holes below it, what lies in a hole below that.
//
// One pass over the lines. Equal pixels side by side are a run; runs that touch in a column are one region. Each run
// also knows the borders that pass its left and its right end. A border goes on downwards along the ends of the runs
// below, turns where a run ends or a gap opens, and comes back to itself in the end, so borders that meet are joined as
// regions are. A region has one outer border, the one at its first pixel; every other one closes a hole.
//
// What stands to the left of a region's first pixel tells where the region lies: its neighbour there either surrounds
// it, when a hole's border passes between the two, or lies beside it in the same place. Neighbours begin earlier, so
// places are known in the order of first pixels.
#include <algorithm>
#include <vector>

#include "Ground/guard.h"
#include "img.h"
#include "imgapi.h"
#include "joined_numbers.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr uint32_t NONE = JoinedNumbers::NONE;

struct Run {
    int32_t start, end;
    uint32_t region, leftBorder, rightBorder;
    uint8_t value;
};

struct Region {
    int32_t x, y; // first pixel
    RECT box;
    uint8_t value;
    uint32_t outerBorder;
    uint32_t neighbour = NONE, between = NONE; // the region left of the first pixel, and the border that parts the two
};

struct Node {
    int32_t x, y;
    RECT box;
    int16_t value; // -1: a hole
    uint32_t parent = NONE, firstChild = NONE, lastChild = NONE, next = NONE;
};

class RegionSearch {
public:
    RegionSearch(const tagIMAGE &image, const RECT &area) : image_(image), area_(area) {}

    void run()
    {
        for (int32_t y = area_.top; y < area_.bottom; ++y) {
            stop_point();
            std::swap(above_, runs_);
            cut_line(y);
            join_lines(y);
        }
        for (const Run &run : runs_)
            borders_.join(run.leftBorder, run.rightBorder);
    }

    // The root comes first; its children are the regions that lie in no other.
    std::vector<Node> tree();

private:
    void cut_line(int32_t y)
    {
        const uint8_t *line = image_.bits + ptrdiff_t(y) * image_.bytesPerLine;
        runs_.clear();
        for (int32_t x = area_.left; x < area_.right;) {
            const int32_t start = x;
            const uint8_t value = line[x];
            while (++x < area_.right && line[x] == value)
                ;
            runs_.push_back({start, x, NONE, NONE, NONE, value});
        }
    }

    void join_lines(int32_t y)
    {
        lastBelow_.assign(above_.size(), nullptr);
        opened_.clear();
        size_t first = 0; // of the runs above that reach as far as the run at hand
        for (Run &run : runs_) {
            while (first < above_.size() && above_[first].end <= run.start)
                ++first;
            const Run *before = nullptr;
            for (size_t i = first; i < above_.size() && above_[i].start < run.end; ++i) {
                const Run &upper = above_[i];
                if (upper.value != run.value)
                    continue;
                if (before) { // the gap between the two ends here
                    borders_.join(before->rightBorder, upper.leftBorder);
                    join_regions(run.region, upper.region);
                } else {
                    go_on_under(upper, lastBelow_[i], run);
                }
                before = &upper;
                lastBelow_[i] = &run;
            }
            if (before)
                run.rightBorder = before->rightBorder; // unless another run follows under the same one
            else
                open_region(run, y);
        }
        for (size_t i = 0; i < above_.size(); ++i)
            if (!lastBelow_[i])
                borders_.join(above_[i].leftBorder, above_[i].rightBorder);
        for (const Run &run : runs_) {
            RECT &box = regions_[numbers_.find(run.region)].box;
            box = Bounds(box, {run.start, y, run.end, y + 1});
        }
        for (const Run *run : opened_) // the borders of this line are settled now
            if (run != runs_.data()) {
                regions_[run->region].neighbour = run[-1].region;
                regions_[run->region].between = run[-1].rightBorder;
            }
    }

    void go_on_under(const Run &upper, Run *left, Run &run)
    {
        run.region = upper.region;
        if (left) // a gap opens between two runs under one
            left->rightBorder = run.leftBorder = borders_.add();
        else
            run.leftBorder = upper.leftBorder;
    }

    void open_region(Run &run, int32_t y)
    {
        run.region = numbers_.add();
        run.leftBorder = run.rightBorder = borders_.add();
        regions_.push_back({run.start, y, {run.start, y, run.end, y + 1}, run.value, run.leftBorder});
        opened_.push_back(&run);
    }

    void join_regions(uint32_t a, uint32_t b)
    {
        const uint32_t gone = numbers_.join(a, b); // the earlier one stays: it has the first pixel
        if (gone != NONE) {
            RECT &box = regions_[numbers_.find(gone)].box;
            box = Bounds(box, regions_[gone].box);
        }
    }

    const tagIMAGE &image_;
    const RECT area_;
    std::vector<Run> above_, runs_;
    std::vector<Run *> lastBelow_; // for each run above, the last one under it that belongs to its region
    std::vector<Run *> opened_;    // runs of this line that touch nothing above

    JoinedNumbers numbers_, borders_;
    std::vector<Region> regions_;
};

uint32_t add_child(std::vector<Node> &nodes, uint32_t parent, Node node)
{
    const uint32_t added = uint32_t(nodes.size());
    node.parent = parent;
    nodes.push_back(node);
    Node &above = nodes[parent];
    (above.lastChild == NONE ? above.firstChild : nodes[above.lastChild].next) = added;
    above.lastChild = added;
    return added;
}

std::vector<Node> RegionSearch::tree()
{
    constexpr uint32_t ROOT = 0;
    std::vector<Node> nodes = {{area_.left, area_.top, area_, 0}};
    std::vector<uint32_t> nodeOf(regions_.size(), NONE);
    std::vector<uint32_t> holeOf(borders_.count(), NONE);
    for (uint32_t i = 0; i < regions_.size(); ++i) {
        if (numbers_.find(i) != i)
            continue;
        const Region &region = regions_[i];
        uint32_t parent = ROOT;
        if (region.neighbour != NONE) {
            const uint32_t neighbour = numbers_.find(region.neighbour), border = borders_.find(region.between);
            if (border == borders_.find(regions_[neighbour].outerBorder)) {
                parent = nodes[nodeOf[neighbour]].parent;
            } else {
                if (holeOf[border] == NONE)
                    holeOf[border] = add_child(nodes, nodeOf[neighbour], {region.x, region.y, region.box, -1});
                parent = holeOf[border];
            }
        }
        if (parent != ROOT)
            nodes[parent].box = Bounds(nodes[parent].box, region.box);
        nodeOf[i] = add_child(nodes, parent, {region.x, region.y, region.box, region.value});
    }
    return nodes;
}

// Each node before its children, and these before its next sibling. False when the callback wants no more.
bool deliver(const std::vector<Node> &nodes, void *root, ColorCallback callback, void *user)
{
    std::vector<void *> handles(nodes.size());
    handles[0] = root;
    for (uint32_t i = nodes[0].firstChild; i != NONE;) {
        const Node &node = nodes[i];
        handles[i] = callback(&node.box, node.x, node.y, node.value, handles[node.parent], user);
        if (!handles[i])
            return false;
        if (node.firstChild != NONE) {
            i = node.firstChild;
            continue;
        }
        while (i != NONE && nodes[i].next == NONE)
            i = nodes[i].parent;
        i = i == NONE ? NONE : nodes[i].next;
    }
    return true;
}

} // namespace

int32_t ImageSegmentColor(const tagIMAGE *image, const RECT *rect, void *root, ColorCallback callback, void *user)
{
    if (image->bitsPerPixel != 8)
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    int32_t complete = 0;
    const ZOVERR code = guarded([&] {
        RegionSearch search(*image, *rect);
        search.run();
        complete = deliver(search.tree(), root, callback, user);
        return ZOV_OK;
    });
    return code ? SetImgErrorCode(code) : complete;
}

int32_t ImageSegmentColor(CImage *image, const RECT *rect, void *root, ColorCallback callback, void *user)
{
    const BitmapLock lock(image);
    if (!lock)
        return 0;
    const bool bottomUp = image->GetFormat() & IMG_FORMAT_BOTTOMUP;
    const int32_t stride = bottomUp ? -image->BytesPerLine() : image->BytesPerLine();
    const tagIMAGE bitmap = {
        image->GetLineAddress(0), image->Width(), image->Height(), stride, image->XRes(), image->YRes(),
        image->BitsPerPixel()};
    return ImageSegmentColor(&bitmap, rect, root, callback, user);
}
