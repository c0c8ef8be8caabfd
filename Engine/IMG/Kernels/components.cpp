// Connected components of a plain bitmap.
#include <new>
#include <vector>

#include "IMG/Kernels/component_list.h"
#include "IMG/Kernels/outline_paths.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

// Holds just two lines at a time: runs is split into two halves of pairs entries, so the caller
// must bring room for twice pairs, and END takes a place in its half too. The list returned still
// contains numbers that were joined to others; stays() tells them apart.
template <class Region>
ComponentList find_components(const uint8_t *bits, int32_t stride, RUN *runs, int32_t pairs, const RECT &rect)
{
    ComponentList components;
    std::vector<int32_t> numbers(2 * size_t(pairs));
    NumberedRuns above{runs, numbers.data()}, present{runs + pairs, numbers.data() + pairs};
    // Stands for an empty line above the rectangle: END starts behind everything, so the runs of
    // the top line touch nothing and begin components.
    above.runs[0] = NumberedRuns::END;
    for (int32_t y = rect.top; y < rect.bottom; y++) {
        // One flag picks both the colour and the reach. With a run [2, 4) above and [4, 6) below,
        // black gives one component and white two.
        auto list = Region::OVER_CORNERS ? GetLineRuns : GetWhiteLineRuns;
        // A negative answer counts as an empty line, so that END still lands inside the half.
        const int32_t count =
            std::max(list(bits::line_at(bits, y, stride), present.runs, pairs, rect.left, rect.right), 0);
        present.runs[count] = NumberedRuns::END;
        number_runs<Region::OVER_CORNERS>(components, above, present, count, y,
                                          [&](const RUN &run, int32_t) { return components.begin(run, y); });
        std::swap(above, present);
    }
    return components;
}

// Counts the edges of an outline.
struct Perimeter {
    // A single pixel comes to 4, a block of 3 by 2 to 10.
    int32_t steps = 0;

    bool up(int32_t, int32_t) { return add(1); }
    bool down(int32_t, int32_t) { return add(1); }
    bool right(int32_t from, int32_t to, int32_t) { return add(to - from); }
    bool left(int32_t from, int32_t to, int32_t) { return add(from - to); }

private:
    bool add(int32_t count)
    {
        steps += count;
        return true;
    }
};

// report(component) answers 0 to stop.
template <class Region, class Report>
int32_t segment(const uint8_t *bits, int32_t stride, RUN *runs, int32_t pairs, const RECT *rect, Report report)
{
    try {
        // Nothing is reported before the last line is numbered, as a later run can still join two
        // components and widen a box. In a U with arms of equal height the right arm begins as 1
        // and falls to 0 at the bottom, which leaves one report.
        const ComponentList components = find_components<Region>(bits, stride, runs, pairs, *rect);
        for (int32_t i = 0; i < components.size(); i++)
            if (components.stays(i) && !report(components[i]))
                return 0;
        return 1;
    } catch (const std::bad_alloc &) {
        return SetImgErrorCode(ZOV_NO_MEMORY);
    }
}

template <class Region>
int32_t segment(const uint8_t *bits, int32_t stride, RUN *runs, int32_t pairs, const RECT *rect,
                SegmentCallback callback, void *user)
{
    return segment<Region>(bits, stride, runs, pairs, rect, [=](const Component &component) {
        return callback(&component.box, component.x, component.box.top, user);
    });
}

template <class Region>
int32_t segment(const uint8_t *bits, int32_t stride, RUN *runs, int32_t pairs, const RECT *rect,
                SegmentCountCallback callback, void *user)
{
    const RegionWalk<Region> walk(bits, stride, *rect);
    return segment<Region>(bits, stride, runs, pairs, rect, [&](const Component &component) {
        Perimeter perimeter;
        // Starts at the leftmost pixel of the top line. It lies on the outer outline, so the edges
        // of holes inside are not counted.
        walk.run(component.x, component.box.top, perimeter);
        return callback(&component.box, component.x, component.box.top, perimeter.steps, user);
    });
}

} // namespace

int32_t SegmentRuns(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                    SegmentCallback callback, void *user)
{
    return segment<BlackRegion>(bits, bytesPerLine, runs, pairs, rect, callback, user);
}

int32_t SegmentRunsCount(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                         SegmentCountCallback callback, void *user)
{
    return segment<BlackRegion>(bits, bytesPerLine, runs, pairs, rect, callback, user);
}

int32_t SegmentWhiteRuns(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                         SegmentCallback callback, void *user)
{
    return segment<WhiteRegion>(bits, bytesPerLine, runs, pairs, rect, callback, user);
}

int32_t SegmentWhiteRunsCount(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                              SegmentCountCallback callback, void *user)
{
    return segment<WhiteRegion>(bits, bytesPerLine, runs, pairs, rect, callback, user);
}

int32_t SegmentRunsStep(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                        SegmentCallback callback, int32_t lineStep, int32_t maxSteps, void *user)
{
    // A step of 0 would hold the loop on one line for ever.
    lineStep = std::max(lineStep, 1);
    for (int32_t y = rect->top; y < rect->bottom; y += lineStep) {
        const int32_t count = GetLineRuns(bits::line_at(bits, y, bytesPerLine), runs, pairs, rect->left, rect->right);
        for (int32_t i = 0; i < count; i++) {
            RECT box;
            const int32_t area = ConturArea(runs[i].start, y, &box, rect->left, rect->top, rect->right, rect->bottom,
                                            bytesPerLine, bits, y - lineStep, maxSteps);
            if (area > 0 && !callback(&box, runs[i].start, y, user))
                return 0;
        }
    }
    return 1;
}
