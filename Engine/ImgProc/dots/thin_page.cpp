#include "ImgProc/dots/thin_page.h"

#include <bit>
#include <cmath>
#include <complex>
#include <numbers>
#include <utility>

#include "IMG/image_calls.h"

namespace {

// Of the page: as high as a letter, and 64 pixels wide.
class Part {
public:
    void add(int dots, int row, std::complex<float> phase)
    {
        dots_ += dots;
        rows_ |= 1u << row;
        phases_ += float(dots) * phase;
    }

    int dots_of_needles() const
    {
        constexpr int MANY = 8, ROWS = 3;
        constexpr float SAME = 0.7f; // 1: every row is a whole number of pins from the others
        return dots_ >= MANY && std::popcount(rows_) >= ROWS && std::abs(phases_) > SAME * float(dots_) ? dots_ : 0;
    }

private:
    int dots_ = 0;
    uint32_t rows_ = 0; // a bit for each that has dots
    std::complex<float> phases_{};
};

int count_bits(uint64_t word) { return int(bits_in_bytes(word) * 0x0101010101010101 >> 56); }

// Each bit twice.
uint64_t doubled(uint32_t half)
{
    uint64_t bits = half;
    bits = (bits | bits << 16) & 0x0000FFFF0000FFFF;
    bits = (bits | bits << 8) & 0x00FF00FF00FF00FF;
    bits = (bits | bits << 4) & 0x0F0F0F0F0F0F0F0F;
    bits = (bits | bits << 2) & 0x3333333333333333;
    bits = (bits | bits << 1) & 0x5555555555555555;
    return bits | bits << 1;
}

} // namespace

ThinPage::ThinPage(CImage *page, int enlarged)
    : width_(page->Width() * enlarged), height_(page->Height() * enlarged), resolution_(page->YRes() * enlarged),
      words_((width_ + 63) / 64), pitch_(words_ + 2), pixels_(size_t(pitch_) * size_t(height_))
{
    const LockedPixels from(page);
    PixelRows row(from.width);
    for (int y = 0; y < height_; ++y) {
        if (y % enlarged) {
            std::copy_n(line(y - 1), words_, line(y));
            continue;
        }
        row.load(0, from.line(y / enlarged));
        for (int i = 0; i < words_; ++i)
            line(y)[i] = enlarged == 1 ? row[0][i] : doubled(uint32_t(row[0][i / 2] >> (i % 2 ? 0 : 32)));
    }
}

void ThinPage::thin()
{
    const std::vector<uint64_t> white(size_t(pitch_), 0);
    std::vector<uint64_t> above(white), here(white); // as they were
    for (int y = 0; y < height_; ++y, above.swap(here)) {
        uint64_t *const thinner = line(y);
        std::copy_n(thinner - 1, pitch_, here.begin());
        const uint64_t *const own = here.data() + 1;
        const uint64_t *const below = y + 1 < height_ ? line(y + 1) : white.data() + 1;
        for (int i = 0; i < words_; ++i)
            if (own[i])
                thinner[i] &= left_of(own, i) & right_of(own, i) & above[size_t(i) + 1] & below[i];
    }
}

// A dot has white around it, and the next one a pin below.
int ThinPage::count_dots(double pin) const
{
    constexpr int LETTER = 7; // pins
    const int beside = std::max(1, int(std::lround(pin / 2))), near = int(pin), far = int(std::ceil(pin));
    std::vector<Part> parts;
    parts.resize(size_t(words_));
    int sum = 0;
    for (int y = beside, first = y; y + far < height_; ++y) {
        const uint64_t *const own = line(y), *const above = line(y - beside), *const below = line(y + beside),
                              *const next = line(y + near), *const last = line(y + far);
        const double pins = (y - first) / pin;
        std::complex<float> phase{};
        for (int i = 0; i < words_; ++i) {
            if (!own[i])
                continue;
            uint64_t dots = own[i] & ~(above[i] | below[i]) & (next[i] | last[i]);
            if (!dots || !(dots &= ~(left_of(own, i, beside) | right_of(own, i, beside))))
                continue;
            if (phase == std::complex<float>()) // few rows have any
                phase = std::polar(1., 2 * std::numbers::pi * pins);
            parts[size_t(i)].add(count_bits(dots), int(std::lround(pins)), phase);
        }
        if (pins >= LETTER || y + far + 1 == height_) {
            first = y + 1;
            for (Part &part : parts)
                sum += std::exchange(part, Part()).dots_of_needles();
        }
    }
    return sum;
}

std::unique_ptr<CImage> ThinPage::image() const
{
    auto made = std::make_unique<CImage>();
    check(made->Create({width_, height_}, {resolution_, resolution_}, 1));
    const LockedPixels to(made.get());
    PixelRows row(width_);
    for (int y = 0; y < height_; ++y) {
        std::copy_n(line(y), words_, row[0]);
        row.store(0, to.line(y));
    }
    return made;
}
