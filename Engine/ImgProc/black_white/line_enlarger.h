// Raises the resolution of a grey page by half or to the double while its lines stream through.
//
// New pixels and lines are estimated from the four nearest old ones, so that thin strokes of coarse scans keep
// their form. Lines come out up to two lines late.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

enum class Enlargement { None, ByHalf, Double };

// Width, height or resolution after the enlargement.
inline int enlarged(int value, Enlargement enlargement)
{
    if (enlargement == Enlargement::Double)
        return 2 * value;
    return enlargement == Enlargement::ByHalf ? value + value / 2 : value;
}

class LineEnlarger {
public:
    using Sink = std::function<void(const uint8_t *line)>;

    // `width` is that of the lines taken.
    LineEnlarger(int width, Enlargement enlargement, Sink sink);

    void take(const uint8_t *line);
    void finish();

private:
    const uint8_t *row(int line) const { return rows_.data() + size_t(line & 3) * newWidth_; }
    void widen(const uint8_t *line, uint8_t *out) const;
    bool waits(int line) const;
    void between(int line); // the new line after this one
    void mean_after(int line);

    const int width_, newWidth_;
    const bool double_;
    const Sink sink_;
    int taken_ = 0;
    std::vector<uint8_t> rows_; // the last four lines, widened
    std::vector<uint8_t> middle_;
};
