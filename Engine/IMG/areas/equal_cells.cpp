// Whole lines of equal cells.

#include "IMG/areas/equal_cells.h"

#include <cstring>

#include "qvkit/kernels.h"

namespace {

// The mean of the `Width` columns that begin at each column. Only every Width-th is needed, but this way the compiler
// works on many at once.
template <int Width>
void running_means(uint8_t *means, const uint16_t *columns, size_t count, size_t channels, uint16_t inverse)
{
    for (size_t i = 0; i < count; ++i) {
        uint16_t sum = 0;
        for (int k = 0; k < Width; ++k)
            sum += columns[i + k * channels];
        means[i] = uint8_t(uint32_t(sum) * inverse >> 16);
    }
}

template <int Width>
void pick(uint8_t *out, const uint8_t *means, int32_t cells)
{
    for (int32_t i = 0; i < cells; ++i)
        out[i] = means[i * Width];
}

// Whole words are copied; the byte too much is overwritten by the next colour.
template <int Width>
void pick_colors(uint8_t *out, const uint8_t *means, int32_t cells)
{
    for (; cells > 1; --cells, out += 3, means += 3 * Width)
        std::memcpy(out, means, 4);
    std::memcpy(out, means, 3);
}

} // namespace

void EqualMeans::emit(uint8_t *out, const std::vector<uint16_t> &columns, uint16_t inverse)
{
    const size_t count = columns.size() - size_t(width_ - 1) * channels_;
    auto run = width_ == 2 ? running_means<2> : width_ == 3 ? running_means<3> : running_means<4>;
    run(means_.data(), columns.data(), count, channels_, inverse);

    if (channels_ == 1) {
        (width_ == 2 ? pick<2> : width_ == 3 ? pick<3> : pick<4>)(out, means_.data(), cells_);
        return;
    }
    (width_ == 2 ? pick_colors<2> : width_ == 3 ? pick_colors<3> : pick_colors<4>)(out, means_.data(), cells_);
    if (reverse_)
        SwapRgbLine(out, out, cells_);
}
