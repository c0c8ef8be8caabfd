// Which lines get a new one after them: every line when doubling, else the first of every pair. A new line needs
// the line after next, so everything behind it waits; next to the page's first and last line the mean of two
// lines has to do.

#include "ImgProc/line_enlarger.h"

#include "kernels.h"

LineEnlarger::LineEnlarger(int width, Enlargement enlargement, Sink sink)
    : m_width(width), m_newWidth(enlarged(width, enlargement)), m_double(enlargement == Enlargement::Double),
      m_sink(std::move(sink)), m_rows(size_t(m_newWidth) * 4), m_middle(m_newWidth)
{
}

void LineEnlarger::widen(const uint8_t *line, uint8_t *out) const
{
    const bool narrow = m_width < 3; // too few pixels for the estimate
    if (m_double)
        (narrow ? DoubleLine8 : DoubleLine8Interp)(out, line, m_width);
    else
        (narrow ? Scale3To2Line8Linear : Scale3To2Line8)(out, line, m_width);
}

void LineEnlarger::between(int line)
{
    InterpLine8(row(line - 1), row(line), m_middle.data(), row(line + 1), row(line + 2), m_newWidth);
    m_sink(m_middle.data());
}

void LineEnlarger::meanAfter(int line)
{
    AverageLine8(row(line), m_middle.data(), row(line + 1), m_newWidth);
    m_sink(m_middle.data());
}

// A line whose new neighbour above can only be made when the next line is there.
bool LineEnlarger::waits(int line) const { return m_double ? line >= 2 : line >= 3 && line % 2 == 1; }

void LineEnlarger::take(const uint8_t *line)
{
    const int n = m_taken++;
    widen(line, m_rows.data() + size_t(n & 3) * m_newWidth);
    if (n == 1)
        meanAfter(0);
    if (waits(n - 1)) {
        between(n - 2);
        m_sink(row(n - 1));
    }
    if (!waits(n))
        m_sink(row(n));
}

void LineEnlarger::finish()
{
    const int last = m_taken - 1;
    if (last < 0)
        return;
    if (waits(last)) {
        meanAfter(last - 1);
        m_sink(row(last));
    }
    if (m_double)
        m_sink(row(last));
}
