// Whole lines of equal cells.

#include "IMG/equal_cells.h"

namespace {

// The mean of the `Width` columns that begin at each column. Only every Width-th is needed, but this way the compiler
// works on many at once.
template <int Width>
void running_means(uint8_t *means, const uint16_t *columns, size_t count, size_t channels, uint32_t inverse)
{
    for (size_t i = 0; i < count; ++i) {
        uint16_t sum = 0;
        for (int k = 0; k < Width; ++k)
            sum += columns[i + k * channels];
        means[i] = uint8_t(sum * inverse >> 16);
    }
}

template <int Width>
void pick(uint8_t *out, const uint8_t *means, int32_t cells)
{
    for (int32_t i = 0; i < cells; ++i)
        out[i] = means[i * Width];
}

} // namespace

void EqualMeans::emit(uint8_t *out, const std::vector<uint16_t> &columns, uint16_t inverse)
{
    const size_t count = columns.size() - size_t(m_width - 1) * m_channels;
    auto run = m_width == 2 ? running_means<2> : m_width == 3 ? running_means<3> : running_means<4>;
    run(m_means.data(), columns.data(), count, m_channels, inverse);

    const uint8_t *mean = m_means.data();
    if (m_channels == 1) {
        (m_width == 2 ? pick<2> : m_width == 3 ? pick<3> : pick<4>)(out, mean, m_cells);
        return;
    }
    for (int32_t i = 0; i < m_cells; ++i, mean += 3 * m_width, out += 3) {
        out[0] = mean[m_reverse ? 2 : 0];
        out[1] = mean[1];
        out[2] = mean[m_reverse ? 0 : 2];
    }
}
