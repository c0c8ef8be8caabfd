#include "ImgProc/cleaning/line_strip.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int SOFT = 3; // places beside a line that it may darken a little

int reach_of(const Sheet &sheet, const ScanLine &line) { return std::max(4, sheet.dpi_across(line.lying) / 40); }

} // namespace

bool LineStrip::fits(const Sheet &sheet, const ScanLine &line)
{
    const int margin = reach_of(sheet, line) + SOFT;
    return line.first >= margin && line.end + margin <= sheet.width(line.lying);
}

LineStrip::LineStrip(const Sheet &sheet, const ScanLine &line, int colour)
    : sheet_(sheet), lying_(line.lying), colour_(colour), reach_(reach_of(sheet, line)),
      first_(line.first - reach_ - SOFT), width_(line.end + reach_ + SOFT - first_), length_(sheet.length(lying_)),
      dpi_(sheet.dpi_along(lying_)), levels_(size_t(width_) * size_t(length_))
{
    uint8_t *level = levels_.data();
    for (int y = 0; y < length_; ++y)
        for (int x = 0; x < width_; ++x) {
            const uint8_t pixel = *byte(y, x + first_);
            *level++ = is_grey() ? pixel : pixel & bit(y, x + first_) ? 0 : 255;
        }
}

bool LineStrip::on_paper(int y) const
{
    constexpr int PAPER = 64;
    const uint8_t a = (*this)[y][left()], b = (*this)[y][right()];
    return std::min(a, b) >= PAPER && 8 * std::abs(a - b) <= std::max(a, b);
}

bool LineStrip::is_dark(int y) const
{
    const uint8_t *const line = (*this)[y];
    const uint8_t darkest =
        *std::min_element(line + left() + SOFT, line + right() - SOFT + 1); // a thin one lies in between
    return 16 * darkest < 15 * std::min(line[left()], line[right()]);
}

void LineStrip::write(int from, int to) const
{
    for (int y = from; y < to; ++y)
        for (int x = left() + 1; x < right(); ++x) {
            const uint8_t level = (*this)[y][x], mask = bit(y, x + first_);
            uint8_t &pixel = *byte(y, x + first_);
            pixel = is_grey() ? level : uint8_t(level < 128 ? pixel | mask : pixel & ~mask);
        }
}

uint8_t *LineStrip::byte(int y, int x) const
{
    const int column = lying_ ? y : x, row = lying_ ? x : y;
    return sheet_.pixels.line(row) + (is_grey() ? column * (sheet_.depth / 8) + colour_ : column / 8);
}
