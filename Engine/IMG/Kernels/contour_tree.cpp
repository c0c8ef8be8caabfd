// All outlines of a rectangle, single or nested.
//
// One pass numbers the objects and the gaps between them; a gap that reaches the rectangle's border is ground, any
// other is a hole. An object or hole knows the component above its first pixel, which is the one around it. Each then
// costs one walk for its chain, and only when it is handed over.
//
// Outlines close where their last line ends, so they are handed over by that line and from the left.
#include <algorithm>
#include <cstdlib>
#include <new>
#include <numeric>
#include <tuple>
#include <vector>

#include "IMG/Kernels/component_list.h"
#include "IMG/Kernels/outline_paths.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

// White objects, joined like black ones.
struct WhiteObject {
    static constexpr bool OVER_CORNERS = true;
    static bool holds(const uint8_t *line, int32_t x) { return !bits::is_black(line, x); }
};

constexpr int32_t GROUND = 0;

struct Outline : Contour {
    bool hole;
    RUN last; // its run or gap on the lowest line
    Outline *lastChild;
    size_t codes, end; // its chain in the buffer
};

// The objects and holes of a rectangle.
class Nesting {
public:
    Nesting(const uint8_t *bits, int32_t stride, const RECT &rect, bool white) : rect_(rect)
    {
        const int32_t room = (rect.right - rect.left + 1) / 2 + 2;
        std::vector<RUN> runs(4 * size_t(room));
        std::vector<int32_t> numbers(runs.size());
        auto part = [&](int i) { return NumberedRuns{&runs[size_t(i) * room], &numbers[size_t(i) * room]}; };
        Line above{part(0), part(1)}, present{part(2), part(3)};

        components.begin({rect.left - 1, rect.right + 1}, rect.top - 1); // the ground
        hole_.push_back(true);
        fill_gaps(above, 0);
        above.gaps.numbers[0] = GROUND;
        for (int32_t y = rect.top; y <= rect.bottom; y++) { // the line below the last one closes all
            int32_t count = 0;
            if (y < rect.bottom)
                count = (white ? GetWhiteLineRuns : GetLineRuns)(bits::line_at(bits, y, stride), present.objects.runs,
                                                                 room, rect.left, rect.right);
            number(above, present, count, y);
            std::swap(above, present);
        }
    }

    bool is_hole(int32_t number) const { return hole_[number]; }

    ComponentList components;

private:
    struct Line {
        NumberedRuns objects, gaps; // gap i lies before object i
    };

    // Gaps reach one pixel over the sides, where all of them are ground.
    void fill_gaps(Line &line, int32_t count) const
    {
        RUN *const objects = line.objects.runs, *const gaps = line.gaps.runs;
        gaps[0].start = rect_.left - 1;
        for (int32_t i = 0; i < count; i++) {
            gaps[i].end = objects[i].start;
            gaps[i + 1].start = objects[i].end;
        }
        gaps[count].end = rect_.right + 1;
        gaps[count + 1] = objects[count] = NumberedRuns::END;
    }

    void number(const Line &above, Line &present, int32_t count, int32_t y)
    {
        fill_gaps(present, count);
        number_runs<1>(components, above.objects, present.objects, count, y, [&](const RUN &run, int32_t next) {
            hole_.push_back(false);
            return components.begin(run, y, above.gaps.numbers[next]);
        });
        number_runs<0>(components, above.gaps, present.gaps, count + 1, y, [&](const RUN &run, int32_t next) {
            hole_.push_back(true);
            return components.begin(run, y, above.objects.numbers[next - 1]);
        });
    }

    const RECT rect_;
    std::vector<bool> hole_;
};

// The chain from one point of the lowest line on, and the area inside.
struct ClosedChain {
    std::vector<uint8_t> &codes;
    int64_t area = 0;

    bool up(int32_t x, int32_t) { return area -= x, add(KONTUR_UP, 1); }
    bool down(int32_t x, int32_t) { return area += x, add(KONTUR_DOWN, 1); }
    bool right(int32_t from, int32_t to, int32_t) { return add(KONTUR_RIGHT, to - from); }
    bool left(int32_t from, int32_t to, int32_t) { return add(KONTUR_LEFT, from - to); }

    bool add(uint8_t direction, int32_t steps)
    {
        codes.insert(codes.end(), size_t(steps), direction);
        return true;
    }
};

// All outlines, how they lie in each other, and their chains as they are needed.
template <class Object>
class Outlines {
public:
    Outlines(const uint8_t *bits, int32_t stride, const RECT &rect, bool white) : walk_(bits, stride, rect)
    {
        Nesting nesting(bits, stride, rect, white);
        ComponentList &components = nesting.components;
        std::vector<int32_t> places(components.size(), -1); // by component number
        for (int32_t i = GROUND + 1; i < components.size(); i++)
            if (components.stays(i)) {
                places[i] = int32_t(all_.size());
                all_.push_back(outline_of(components[i], nesting.is_hole(i)));
                around_.push_back(components.find(components[i].around));
            }
        for (int32_t &around : around_)
            around = places[around];
        order_.resize(all_.size());
        std::iota(order_.begin(), order_.end(), 0);
        std::sort(order_.begin(), order_.end(), [&](int32_t a, int32_t b) {
            return std::tie(all_[a].bottom, all_[a].x) < std::tie(all_[b].bottom, all_[b].x);
        });
    }

    // Both answer the number of outlines closed when the callback stopped them, or all.
    int32_t hand_over_each(ContourCallback callback, void *user)
    {
        for (size_t i = 0; i < order_.size(); i++) {
            codes_.clear();
            Outline &outline = all_[order_[i]];
            walk(outline);
            point_to_codes(outline);
            if (callback(&outline, user))
                return int32_t(i + 1);
        }
        return int32_t(order_.size());
    }

    int32_t hand_over_trees(ContourCallback callback, void *user)
    {
        for (int32_t i : order_)
            if (around_[i] >= 0)
                append_child(all_[around_[i]], all_[i]);
        std::vector<Outline *> tree;
        for (size_t i = 0; i < order_.size(); i++) {
            if (around_[order_[i]] >= 0)
                continue;
            codes_.clear();
            tree.assign(1, &all_[order_[i]]);
            for (size_t next = 0; next < tree.size(); next++) {
                walk(*tree[next]);
                for (Contour *child = tree[next]->firstChild; child; child = child->nextSibling)
                    tree.push_back(static_cast<Outline *>(child));
            }
            for (Outline *outline : tree)
                point_to_codes(*outline);
            if (callback(tree[0], user))
                return int32_t(i + 1);
        }
        return int32_t(order_.size());
    }

private:
    static Outline outline_of(const Component &component, bool hole)
    {
        Outline outline{};
        outline.x = hole ? component.last.start : component.last.end;
        outline.left = component.box.left;
        outline.top = component.box.top;
        outline.right = component.box.right;
        outline.bottom = component.box.bottom;
        outline.hole = hole;
        outline.last = component.last;
        return outline;
    }

    static void append_child(Outline &parent, Outline &child)
    {
        (parent.lastChild ? parent.lastChild->nextSibling : parent.firstChild) = &child;
        parent.lastChild = &child;
    }

    // A walk passes the left edge of an object's pixel last: here that of its lowest run, or of the pixel behind the
    // lowest gap of a hole. The edge below that run or gap comes just before, and is where the chain has to begin.
    void walk(Outline &outline)
    {
        const int32_t edge = outline.last.end - outline.last.start;
        const int32_t x = outline.hole ? outline.last.end : outline.last.start;
        outline.codes = codes_.size();
        ClosedChain chain{codes_};
        chain.add(outline.hole ? KONTUR_RIGHT : KONTUR_LEFT, edge);
        chain.add(KONTUR_UP, 1);
        walk_.run(x, outline.bottom - 1, chain);
        codes_.resize(codes_.size() - size_t(edge) - 1);
        outline.end = codes_.size();
        outline.area = int32_t(std::abs(chain.area));
    }

    void point_to_codes(Outline &outline)
    {
        outline.firstCode = codes_.data() + outline.codes;
        outline.lastCode = codes_.data() + outline.end - 1;
    }

    RegionWalk<Object> walk_;
    std::vector<Outline> all_;
    std::vector<int32_t> around_; // the outline around each, -1 none
    std::vector<int32_t> order_;  // as they close
    std::vector<uint8_t> codes_;
};

template <class Object>
int32_t hand_over(const uint8_t *bits, int32_t stride, const RECT &rect, bool white, int32_t mode,
                  ContourCallback callback, void *user)
{
    Outlines<Object> outlines(bits, stride, rect, white);
    return mode == 1 ? outlines.hand_over_trees(callback, user) : outlines.hand_over_each(callback, user);
}

} // namespace

int32_t ImageSegmentContour(const tagIMAGE *image, int32_t colour, const RECT *rect, int32_t mode,
                            ContourCallback callback, void *user)
{
    const RECT all{0, 0, image->width, image->height};
    if (!rect)
        rect = &all;
    if (image->bitsPerPixel != 1 || !image->bits || RIsRectEmpty(rect) || !RContainsRect(&all, rect))
        return 0;
    try {
        auto work = colour ? hand_over<BlackRegion> : hand_over<WhiteObject>;
        return work(image->bits, image->bytesPerLine, *rect, !colour, mode, callback, user);
    } catch (const std::bad_alloc &) {
        return SetImgErrorCode(ZOV_NO_MEMORY);
    }
}
