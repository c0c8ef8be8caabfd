// Four sums run side by side, because a multiplication takes the processor longer than fetching eight pixels: a page costs
// no more than reading it once.
#include "IMG/pixel_sum.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "IMG/grey.h"
#include "IMG/shared_bitmap.h"

namespace {

constexpr uint64_t FACTOR = 0x9E3779B97F4A7C15; // odd, with bits all over

class Sum {
public:
    void add(const uint8_t *bytes, size_t count)
    {
        for (; count >= sizeof sums_; count -= sizeof sums_, bytes += sizeof sums_)
            add_block(bytes);
        if (count > 0) {
            uint8_t rest[sizeof sums_] = {};
            std::memcpy(rest, bytes, count);
            add_block(rest);
        }
    }

    uint64_t result() const
    {
        uint64_t all = 0;
        for (const uint64_t sum : sums_)
            all = (all ^ sum ^ sum >> 32) * FACTOR;
        return std::max<uint64_t>(all, 1);
    }

private:
    void add_block(const uint8_t *bytes)
    {
        std::array<uint64_t, 4> words;
        std::memcpy(words.data(), bytes, sizeof words);
        for (size_t i = 0; i < words.size(); ++i)
            sums_[i] = ((sums_[i] ^ words[i]) + (sums_[i] >> 29)) * FACTOR;
    }

    std::array<uint64_t, 4> sums_{};
};

uint64_t sum_up(CImage &image)
{
    const BitmapLock lock(&image);
    if (!lock)
        return 0;
    const int32_t shape[] = {image.Width(), image.Height(), image.BitsPerPixel()};
    Sum sum;
    sum.add(reinterpret_cast<const uint8_t *>(shape), sizeof shape);
    if (image.IsPalette())
        sum.add(image.GetPaletteAddress(), PALETTE_BYTES);
    const int64_t bits = int64_t(image.Width()) * image.BitsPerPixel();
    const uint8_t lastBits = uint8_t(0xFF00 >> (bits % 8)); // of a line's last byte, where it is not full
    for (int32_t y = 0; y < image.Height(); ++y) {
        const uint8_t *line = image.GetLineAddress(y);
        sum.add(line, size_t(bits / 8));
        if (bits % 8) {
            const uint8_t last = line[bits / 8] & lastBits;
            sum.add(&last, 1);
        }
    }
    return sum.result();
}

} // namespace

uint64_t pixel_sum(CImage &image)
{
    std::atomic<uint64_t> *const kept = kept_sum(image);
    if (!kept)
        return sum_up(image);
    if (!*kept)
        *kept = sum_up(image);
    return *kept;
}
