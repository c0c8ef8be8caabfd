// Mends characters that a shear cut.
//
// Every small component that a step crosses is found from its run on the step's line and traced. Its part below the
// step then moves back by one pixel, line by line; a component that several steps cross is mended once for each.

#include <algorithm>

#include "ImgProc/turning/shear.h"
#include "qvkit/kernels.h"

namespace {

constexpr int LARGEST_CHARACTER = 41;

class StepMender {
public:
    StepMender(const BitmapView &sheared, const BitmapView &mended, const ShearSteps &steps, int toward, int budget)
        : sheared_(sheared), mended_(mended), steps_(steps), toward_(toward), budget_(budget)
    {
    }

    void mend()
    {
        std::vector<RUN> runs(size_t(sheared_.width) / 2 + 3);
        for (size_t i = steps_.front() == 0; i < steps_.size(); ++i) {
            const int step = steps_[i];
            if (step < 0 || step >= sheared_.height)
                continue;
            const int count = GetLineRuns(sheared_.line(step), runs.data(), int(runs.size()), 0, sheared_.width);
            for (int r = 0; r < count; ++r)
                mend_component(int(i), runs[size_t(r)].start);
        }
    }

private:
    int step(int index) const { return steps_[size_t(index)]; }

    void mend_component(int index, int x)
    {
        const int line = step(index), last = int(steps_.size()) - 1;
        // A component that reaches the edge of this window is too large, so nothing beyond has to be traced.
        const int left = std::max(x - LARGEST_CHARACTER, 0),
                  right = std::min(x + LARGEST_CHARACTER + 1, sheared_.width);
        const int top = std::max(line - LARGEST_CHARACTER, 0);
        const int bottom = std::min(line + LARGEST_CHARACTER + 1, sheared_.height);
        RECT box{};
        const int area = ConturArea(x, line, &box, left, top, right, bottom, int(sheared_.stride), sheared_.bits,
                                    index >= 3 ? step(index - 3) : -1, budget_);
        if (area <= 0 || box.right - box.left >= LARGEST_CHARACTER || box.bottom - box.top >= LARGEST_CHARACTER ||
            box.bottom <= line || box.top == line)
            return;

        // The steps around the component; it must not reach beyond the next one.
        const auto from = steps_.begin() + std::max(index - 3, 0), end = steps_.begin() + std::min(index + 4, last) + 1;
        const int above = int(std::upper_bound(from, end, box.top) - steps_.begin()) - 1;
        if (above < 0 || above + 2 > last || step(std::min(above + 4, last)) < box.bottom ||
            step(above + 1) >= box.bottom)
            return;
        trace_extents(x, line, box);
        const int moved = (index - above - 1) * toward_; // by the steps that were mended before
        for (int y = line; y < box.bottom; ++y) {
            const RUN &extent = extents_[size_t(y - line)];
            move_span(mended_.line(y), extent.start + moved, extent.end + moved);
        }
    }

    // The outermost pixels of the component on every line from `line` on.
    void trace_extents(int x, int line, const RECT &box)
    {
        firstLine_ = line;
        extents_.assign(size_t(box.bottom - line), {sheared_.width, 0});
        KonturWalk(
            x, line, box.left, box.top, box.right, box.bottom, int(sheared_.stride), sheared_.bits,
            [](int32_t px, int32_t py, uint8_t *, uint8_t, int32_t direction, int32_t, void *self) {
                auto &mender = *static_cast<StepMender *>(self);
                if (direction == KONTUR_UP)
                    mender.widen(py, px);
                if (direction == KONTUR_DOWN)
                    mender.widen(py - 1, px);
                return 0;
            },
            this);
    }

    void widen(int y, int x)
    {
        const int index = y - firstLine_;
        if (index < 0 || index >= int(extents_.size()))
            return;
        RUN &extent = extents_[size_t(index)];
        extent.start = std::min(extent.start, x);
        extent.end = std::max(extent.end, x);
    }

    static bool black(const uint8_t *line, int x) { return line[x / 8] & 0x80 >> x % 8; }

    static void set(uint8_t *line, int x, bool value)
    {
        const auto mask = uint8_t(0x80 >> x % 8);
        line[x / 8] = uint8_t(value ? line[x / 8] | mask : line[x / 8] & ~mask);
    }

    // Moves the pixels start to end - 1 of a line by one; the pixel left behind becomes white.
    void move_span(uint8_t *line, int start, int end) const
    {
        const int width = mended_.width;
        if (toward_ > 0) {
            for (int x = std::min(end, width - 1); x >= std::max(start, 0); --x)
                set(line, x, x > 0 && black(line, x - 1));
        } else {
            for (int x = std::max(start, 1) - 1; x < std::min(end, width); ++x)
                set(line, x, x + 1 < width && black(line, x + 1));
        }
    }

    const BitmapView &sheared_, &mended_;
    const ShearSteps &steps_;
    int toward_, budget_;
    int firstLine_ = 0;
    std::vector<RUN> extents_;
};

} // namespace

void mend_steps(const BitmapView &sheared, const BitmapView &mended, const ShearSteps &steps, int toward, int budget)
{
    StepMender(sheared, mended, steps, toward, budget).mend();
}
