// Chooses the colours that stand for those of an image, and finds the nearest one for each pixel.
//
// Colours are counted in cells of 8 x 4 x 8 values. The space is cut into boxes, in the middle of the longest side:
// first those with the most cells, in the second half those that reach farthest; each box gives the mean of its pixels.
// The answers for pixels are worked out when they are first asked for, 128 neighbouring cells at a time.

#include <algorithm>
#include <cstring>
#include <vector>

#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

constexpr int CELLS = 32 * 64 * 32; // red, green, blue
constexpr int MOST_COLORS = 256;

struct Axis {
    int cells, step, half, weight, stride;
};
constexpr Axis AXES[3] = {{32, 8, 4, 2, 2048}, {64, 4, 2, 3, 32}, {32, 8, 4, 1, 1}};

int cell_of(const uint8_t *pixel) { return (pixel[0] >> 3) << 11 | (pixel[1] >> 2) << 5 | pixel[2] >> 3; }

// What MapColorsToPalette needs beside the cells, kept behind them in the same block.
struct Chosen {
    uint8_t colors[3 * MOST_COLORS];
    int32_t count;
};

struct Box {
    int from[3] = {0, 0, 0}, to[3] = {31, 63, 31};
    int64_t volume = 0;
    int cells = 0;

    int length(int axis) const { return (to[axis] - from[axis]) * AXES[axis].step * AXES[axis].weight; }
};

template <class Visit>
void for_each_cell(const Box &box, const Visit &visit)
{
    for (int r = box.from[0]; r <= box.to[0]; ++r)
        for (int g = box.from[1]; g <= box.to[1]; ++g)
            for (int b = box.from[2]; b <= box.to[2]; ++b)
                visit(r, g, b);
}

// Pulls the sides in until each touches a cell that was counted.
void shrink(Box &box, const uint16_t *counts)
{
    Box tight = box;
    std::copy(box.to, box.to + 3, tight.from);
    std::copy(box.from, box.from + 3, tight.to);
    tight.cells = 0;
    for_each_cell(box, [&](int r, int g, int b) {
        if (!counts[r * 2048 + g * 32 + b])
            return;
        ++tight.cells;
        const int at[3] = {r, g, b};
        for (int axis = 0; axis < 3; ++axis) {
            tight.from[axis] = std::min(tight.from[axis], at[axis]);
            tight.to[axis] = std::max(tight.to[axis], at[axis]);
        }
    });
    if (tight.cells)
        box = tight;
    box.volume = 0;
    for (int axis = 0; axis < 3; ++axis)
        box.volume += int64_t(box.length(axis)) * box.length(axis);
}

std::vector<Box> cut_boxes(const uint16_t *counts, int wanted)
{
    std::vector<Box> boxes(1);
    shrink(boxes[0], counts);
    while (int(boxes.size()) < wanted) {
        const bool byCells = 2 * int(boxes.size()) <= wanted;
        Box *largest = nullptr;
        for (Box &box : boxes)
            if (box.volume > 0 && (!largest || (byCells ? box.cells > largest->cells : box.volume > largest->volume)))
                largest = &box;
        if (!largest)
            break;
        int axis = 1;
        for (const int other : {0, 2})
            if (largest->length(other) > largest->length(axis))
                axis = other;
        Box upper = *largest;
        largest->to[axis] = (largest->from[axis] + largest->to[axis]) / 2;
        upper.from[axis] = largest->to[axis] + 1;
        shrink(*largest, counts);
        shrink(upper, counts);
        boxes.push_back(upper);
    }
    return boxes;
}

void mean_color(const Box &box, const uint16_t *counts, uint8_t *color)
{
    uint64_t total = 0, sums[3] = {};
    for_each_cell(box, [&](int r, int g, int b) {
        const uint64_t count = counts[r * 2048 + g * 32 + b];
        const int at[3] = {r, g, b};
        total += count;
        for (int axis = 0; axis < 3; ++axis)
            sums[axis] += count * uint64_t(at[axis] * AXES[axis].step + AXES[axis].half);
    });
    for (int axis = 0; axis < 3; ++axis)
        color[axis] = total ? uint8_t((sums[axis] + total / 2) / total) : 0;
}

int square(int value) { return value * value; }

// Answers for the group of 4 x 8 x 4 cells around one. Only colours that can be nearest somewhere in it are compared.
void fill_group(uint16_t *map, const Chosen &chosen, int cell)
{
    const int first[3] = {cell >> 11 & ~3, cell >> 5 & 63 & ~7, cell & 31 & ~3};
    const int size[3] = {4, 8, 4};
    int nearest[MOST_COLORS], leastFarthest = INT32_MAX;
    for (int i = 0; i < chosen.count; ++i) {
        int farthest = 0;
        nearest[i] = 0;
        for (int axis = 0; axis < 3; ++axis) {
            const Axis &a = AXES[axis];
            const int low = first[axis] * a.step + a.half, high = low + (size[axis] - 1) * a.step;
            const int value = chosen.colors[3 * i + axis];
            nearest[i] += square(a.weight * (value - std::clamp(value, low, high)));
            farthest += square(a.weight * std::max(std::abs(value - low), std::abs(value - high)));
        }
        leastFarthest = std::min(leastFarthest, farthest);
    }
    Box group;
    for (int axis = 0; axis < 3; ++axis) {
        group.from[axis] = first[axis];
        group.to[axis] = first[axis] + size[axis] - 1;
    }
    for_each_cell(group, [&](int r, int g, int b) {
        int best = INT32_MAX, index = 0;
        for (int i = 0; i < chosen.count; ++i) {
            if (nearest[i] > leastFarthest)
                continue;
            const uint8_t *color = chosen.colors + 3 * i;
            const int distance =
                square(2 * (8 * r + 4 - color[0])) + square(3 * (4 * g + 2 - color[1])) + square(8 * b + 4 - color[2]);
            if (distance < best) {
                best = distance;
                index = i;
            }
        }
        map[r * 2048 + g * 32 + b] = uint16_t(index + 1);
    });
}

} // namespace

uint16_t *QuantizeColors(const uint8_t *bits, int32_t bytesPerLine, int32_t width, int32_t height, uint8_t *red,
                         uint8_t *green, uint8_t *blue, int32_t colors, uint8_t *palette)
{
    auto *map = static_cast<uint16_t *>(ZovMemAlloc(ZOV_MEM_ZERO, CELLS * sizeof(uint16_t) + sizeof(Chosen)));
    if (!map)
        return nullptr;
    for (int32_t y = 0; y < height; ++y) {
        const uint8_t *pixel = bits + ptrdiff_t(y) * bytesPerLine;
        for (int32_t x = 0; x < width; ++x, pixel += 3)
            if (uint16_t &count = map[cell_of(pixel)]; count != UINT16_MAX)
                ++count;
    }
    auto &chosen = *reinterpret_cast<Chosen *>(map + CELLS);
    try {
        for (const Box &box : cut_boxes(map, std::clamp(colors, 1, MOST_COLORS)))
            mean_color(box, map, chosen.colors + 3 * chosen.count++);
    } catch (const std::bad_alloc &) {
        ZovMemFree(map);
        return nullptr;
    }
    for (int32_t i = 0; i < chosen.count; ++i) {
        red[i] = chosen.colors[3 * i];
        green[i] = chosen.colors[3 * i + 1];
        blue[i] = chosen.colors[3 * i + 2];
    }
    std::memcpy(palette, chosen.colors, size_t(3 * chosen.count));
    return map;
}

int32_t MapColorsToPalette(const uint8_t *line, int32_t, int32_t width, uint8_t *indices, int32_t, uint16_t *map)
{
    const auto &chosen = *reinterpret_cast<const Chosen *>(map + CELLS);
    for (int32_t x = 0; x < width; ++x, line += 3) {
        const int cell = cell_of(line);
        if (!map[cell])
            fill_group(map, chosen, cell);
        indices[x] = uint8_t(map[cell] - 1);
    }
    return 0;
}
