// All outlines of a rectangle, single or nested.
//
// One pass numbers the objects and the gaps between them; a gap that reaches the rectangle's border is ground, any
// other is a hole. An object or hole knows the component above its first pixel, which is the one around it. Each then
// costs one walk for its chain, and only when it is handed over.
//
// Outlines close where their last line ends, so they are handed over by that line and from the left.
#include "kernels.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <numeric>
#include <tuple>
#include <vector>

#include "IMG/Kernels/component_list.h"
#include "IMG/Kernels/outline_paths.h"
#include "imgapi.h"

namespace {

// White objects, joined like black ones.
struct WhiteObject {
    static constexpr bool OverCorners = true;
    static bool holds(const uint8_t *line, int32_t x) { return !bits::is_black(line, x); }
};

constexpr int32_t Ground = 0;

struct Outline : Contour {
    bool hole;
    RUN last;           // its run or gap on the lowest line
    Outline *lastChild;
    size_t codes, end;  // its chain in the buffer
};

// The objects and holes of a rectangle.
class Nesting {
public:
    Nesting(const uint8_t *bits, int32_t stride, const RECT &rect, bool white) : m_rect(rect)
    {
        const int32_t room = (rect.right - rect.left + 1) / 2 + 2;
        std::vector<RUN> runs(4 * size_t(room));
        std::vector<int32_t> numbers(runs.size());
        auto part = [&](int i) { return NumberedRuns{&runs[size_t(i) * room], &numbers[size_t(i) * room]}; };
        Line above{part(0), part(1)}, present{part(2), part(3)};

        components.begin({rect.left - 1, rect.right + 1}, rect.top - 1); // the ground
        m_hole.push_back(true);
        fill_gaps(above, 0);
        above.gaps.numbers[0] = Ground;
        for (int32_t y = rect.top; y <= rect.bottom; y++) { // the line below the last one closes all
            int32_t count = 0;
            if (y < rect.bottom)
                count = (white ? GetWhiteLineRuns : GetLineRuns)(bits::line_at(bits, y, stride), present.objects.runs,
                                                                 room, rect.left, rect.right);
            number(above, present, count, y);
            std::swap(above, present);
        }
    }

    bool is_hole(int32_t number) const { return m_hole[number]; }

    ComponentList components;

private:
    struct Line {
        NumberedRuns objects, gaps; // gap i lies before object i
    };

    // Gaps reach one pixel over the sides, where all of them are ground.
    void fill_gaps(Line &line, int32_t count) const
    {
        RUN *const objects = line.objects.runs, *const gaps = line.gaps.runs;
        gaps[0].start = m_rect.left - 1;
        for (int32_t i = 0; i < count; i++) {
            gaps[i].end = objects[i].start;
            gaps[i + 1].start = objects[i].end;
        }
        gaps[count].end = m_rect.right + 1;
        gaps[count + 1] = objects[count] = NumberedRuns::End;
    }

    void number(const Line &above, Line &present, int32_t count, int32_t y)
    {
        fill_gaps(present, count);
        number_runs<1>(components, above.objects, present.objects, count, y, [&](const RUN &run, int32_t next) {
            m_hole.push_back(false);
            return components.begin(run, y, above.gaps.numbers[next]);
        });
        number_runs<0>(components, above.gaps, present.gaps, count + 1, y, [&](const RUN &run, int32_t next) {
            m_hole.push_back(true);
            return components.begin(run, y, above.objects.numbers[next - 1]);
        });
    }

    const RECT m_rect;
    std::vector<bool> m_hole;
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
    Outlines(const uint8_t *bits, int32_t stride, const RECT &rect, bool white) : m_walk(bits, stride, rect)
    {
        Nesting nesting(bits, stride, rect, white);
        ComponentList &components = nesting.components;
        std::vector<int32_t> places(components.size(), -1); // by component number
        for (int32_t i = Ground + 1; i < components.size(); i++)
            if (components.stays(i)) {
                places[i] = int32_t(m_all.size());
                m_all.push_back(outline_of(components[i], nesting.is_hole(i)));
                m_around.push_back(components.find(components[i].around));
            }
        for (int32_t &around : m_around)
            around = places[around];
        m_order.resize(m_all.size());
        std::iota(m_order.begin(), m_order.end(), 0);
        std::sort(m_order.begin(), m_order.end(), [&](int32_t a, int32_t b) {
            return std::tie(m_all[a].bottom, m_all[a].x) < std::tie(m_all[b].bottom, m_all[b].x);
        });
    }

    // Both answer the number of outlines closed when the callback stopped them, or all.
    int32_t hand_over_each(ContourCallback callback, void *user)
    {
        for (size_t i = 0; i < m_order.size(); i++) {
            m_codes.clear();
            Outline &outline = m_all[m_order[i]];
            walk(outline);
            point_to_codes(outline);
            if (callback(&outline, user))
                return int32_t(i + 1);
        }
        return int32_t(m_order.size());
    }

    int32_t hand_over_trees(ContourCallback callback, void *user)
    {
        for (int32_t i : m_order)
            if (m_around[i] >= 0)
                append_child(m_all[m_around[i]], m_all[i]);
        std::vector<Outline *> tree;
        for (size_t i = 0; i < m_order.size(); i++) {
            if (m_around[m_order[i]] >= 0)
                continue;
            m_codes.clear();
            tree.assign(1, &m_all[m_order[i]]);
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
        return int32_t(m_order.size());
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
        outline.codes = m_codes.size();
        ClosedChain chain{m_codes};
        chain.add(outline.hole ? KONTUR_RIGHT : KONTUR_LEFT, edge);
        chain.add(KONTUR_UP, 1);
        m_walk.run(x, outline.bottom - 1, chain);
        m_codes.resize(m_codes.size() - size_t(edge) - 1);
        outline.end = m_codes.size();
        outline.area = int32_t(std::abs(chain.area));
    }

    void point_to_codes(Outline &outline)
    {
        outline.firstCode = m_codes.data() + outline.codes;
        outline.lastCode = m_codes.data() + outline.end - 1;
    }

    RegionWalk<Object> m_walk;
    std::vector<Outline> m_all;
    std::vector<int32_t> m_around; // the outline around each, -1 none
    std::vector<int32_t> m_order;  // as they close
    std::vector<uint8_t> m_codes;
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
