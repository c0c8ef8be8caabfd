// Mends characters that a shear cut.
//
// Every small component that a step crosses is found from its run on the step's line and traced. Its part below the
// step then moves back by one pixel, line by line; a component that several steps cross is mended once for each.

#include "kernels.h"
#include "ImgProc/shear.h"

#include <algorithm>

namespace {

constexpr int LargestCharacter = 41;

class StepMender {
public:
    StepMender(const BitmapView &sheared, const BitmapView &mended, const ShearSteps &steps, int toward, int budget)
        : m_sheared(sheared), m_mended(mended), m_steps(steps), m_toward(toward), m_budget(budget)
    {
    }

    void mend()
    {
        std::vector<RUN> runs(size_t(m_sheared.width) / 2 + 3);
        for (size_t i = m_steps.front() == 0; i < m_steps.size(); ++i) {
            const int step = m_steps[i];
            if (step < 0 || step >= m_sheared.height)
                continue;
            const int count = GetLineRuns(m_sheared.line(step), runs.data(), int(runs.size()), 0, m_sheared.width);
            for (int r = 0; r < count; ++r)
                mend_component(int(i), runs[size_t(r)].start);
        }
    }

private:
    int step(int index) const { return m_steps[size_t(index)]; }

    void mend_component(int index, int x)
    {
        const int line = step(index), last = int(m_steps.size()) - 1;
        // A component that reaches the edge of this window is too large, so nothing beyond has to be traced.
        const int left = std::max(x - LargestCharacter, 0), right = std::min(x + LargestCharacter + 1, m_sheared.width);
        const int top = std::max(line - LargestCharacter, 0);
        const int bottom = std::min(line + LargestCharacter + 1, m_sheared.height);
        RECT box{};
        const int area = ConturArea(x, line, &box, left, top, right, bottom, int(m_sheared.stride), m_sheared.bits,
                                    index >= 3 ? step(index - 3) : -1, m_budget);
        if (area <= 0 || box.right - box.left >= LargestCharacter || box.bottom - box.top >= LargestCharacter
            || box.bottom <= line || box.top == line)
            return;

        // The steps around the component; it must not reach beyond the next one.
        const auto from = m_steps.begin() + std::max(index - 3, 0), end = m_steps.begin() + std::min(index + 4, last) + 1;
        const int above = int(std::upper_bound(from, end, box.top) - m_steps.begin()) - 1;
        if (above < 0 || above + 2 > last || step(std::min(above + 4, last)) < box.bottom || step(above + 1) >= box.bottom)
            return;
        trace_extents(x, line, box);
        const int moved = (index - above - 1) * m_toward; // by the steps that were mended before
        for (int y = line; y < box.bottom; ++y) {
            const RUN &extent = m_extents[size_t(y - line)];
            move_span(m_mended.line(y), extent.start + moved, extent.end + moved);
        }
    }

    // The outermost pixels of the component on every line from `line` on.
    void trace_extents(int x, int line, const RECT &box)
    {
        m_first_line = line;
        m_extents.assign(size_t(box.bottom - line), {m_sheared.width, 0});
        KonturWalk(
            x, line, box.left, box.top, box.right, box.bottom, int(m_sheared.stride), m_sheared.bits,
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
        const int index = y - m_first_line;
        if (index < 0 || index >= int(m_extents.size()))
            return;
        RUN &extent = m_extents[size_t(index)];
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
        const int width = m_mended.width;
        if (m_toward > 0) {
            for (int x = std::min(end, width - 1); x >= std::max(start, 0); --x)
                set(line, x, x > 0 && black(line, x - 1));
        } else {
            for (int x = std::max(start, 1) - 1; x < std::min(end, width); ++x)
                set(line, x, x + 1 < width && black(line, x + 1));
        }
    }

    const BitmapView &m_sheared, &m_mended;
    const ShearSteps &m_steps;
    int m_toward, m_budget;
    int m_first_line = 0;
    std::vector<RUN> m_extents;
};

} // namespace

void mend_steps(const BitmapView &sheared, const BitmapView &mended, const ShearSteps &steps, int toward, int budget)
{
    StepMender(sheared, mended, steps, toward, budget).mend();
}
