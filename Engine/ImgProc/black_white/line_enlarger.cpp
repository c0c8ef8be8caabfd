// Which lines get a new one after them: every line when doubling, else the first of every pair. A new line needs
// the line after next, so everything behind it waits; next to the page's first and last line the mean of two
// lines has to do.

#include "ImgProc/black_white/line_enlarger.h"

#include "qvkit/kernels.h"

LineEnlarger::LineEnlarger(int width, Enlargement enlargement, Sink sink)
    : width_(width), newWidth_(enlarged(width, enlargement)), double_(enlargement == Enlargement::Double),
      sink_(std::move(sink)), rows_(size_t(newWidth_) * 4), middle_(newWidth_)
{
}

void LineEnlarger::widen(const uint8_t *line, uint8_t *out) const
{
    const bool narrow = width_ < 3; // too few pixels for the estimate
    if (double_)
        (narrow ? DoubleLine8 : DoubleLine8Interp)(out, line, width_);
    else
        (narrow ? Scale3To2Line8Linear : Scale3To2Line8)(out, line, width_);
}

void LineEnlarger::between(int line)
{
    InterpLine8(row(line - 1), row(line), middle_.data(), row(line + 1), row(line + 2), newWidth_);
    sink_(middle_.data());
}

void LineEnlarger::mean_after(int line)
{
    AverageLine8(row(line), middle_.data(), row(line + 1), newWidth_);
    sink_(middle_.data());
}

// A line whose new neighbour above can only be made when the next line is there.
bool LineEnlarger::waits(int line) const { return double_ ? line >= 2 : line >= 3 && line % 2 == 1; }

void LineEnlarger::take(const uint8_t *line)
{
    const int n = taken_++;
    widen(line, rows_.data() + size_t(n & 3) * newWidth_);
    if (n == 1)
        mean_after(0);
    if (waits(n - 1)) {
        between(n - 2);
        sink_(row(n - 1));
    }
    if (!waits(n))
        sink_(row(n));
}

void LineEnlarger::finish()
{
    const int last = taken_ - 1;
    if (last < 0)
        return;
    if (waits(last)) {
        mean_after(last - 1);
        sink_(row(last));
    }
    if (double_)
        sink_(row(last));
}
