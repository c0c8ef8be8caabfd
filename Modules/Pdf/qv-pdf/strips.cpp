// SPDX-License-Identifier: GPL-2.0-or-later
// This file is part of qv-pdf, which may be passed on and changed under the GNU General Public License, version 2 or any
// later one. It comes without any warranty.

#include "strips.h"

#include <cstddef>
#include <cstdint>

poppler::image without_stretch(const poppler::image &drawn, bool lies)
{
    const size_t samples = drawn.format() == poppler::image::format_gray8 ? 1 : 3;
    const size_t stride = size_t(drawn.bytes_per_row());
    const size_t across = lies ? STRETCH * samples : samples, down = lies ? stride : STRETCH * stride;
    const size_t next = lies ? samples : stride; // from one of the two in the middle to the other
    poppler::image page(drawn.width() / (lies ? STRETCH : 1), drawn.height() / (lies ? 1 : STRETCH), drawn.format());
    for (int y = 0; y < page.height(); ++y) {
        const auto *from = reinterpret_cast<const uint8_t *>(drawn.const_data()) + size_t(y) * down + next;
        auto *to = reinterpret_cast<uint8_t *>(page.data()) + size_t(y) * size_t(page.bytes_per_row());
        for (int x = 0; x < page.width(); ++x, from += across, to += samples) {
            for (size_t sample = 0; sample < samples; ++sample)
                to[sample] = uint8_t((from[sample] + from[sample + next]) / 2);
        }
    }
    return page;
}
