// 8-bit lines in one and a half times and twice their size.
//
// Source pixels stay; a new one between two others comes from the two (the mean) or from four (a cubic through
// them), which keeps edges sharper.
#include <algorithm>

#include "qvkit/kernels.h"

namespace {

uint8_t clamp_to_byte(int32_t value) { return uint8_t(std::clamp(value, 0, 255)); }

// The weights -1, 9, 9, -1 add up to 16, and 8 rounds. The outer pixels can push the result out of
// range: 0, 255, 255, 0 gives 287, which is clamped to 255.
uint8_t cubic(const uint8_t *p) { return clamp_to_byte((9 * (p[1] + p[2]) - p[0] - p[3] + 8) / 16); }

uint8_t rounded_mean(uint8_t a, uint8_t b) { return uint8_t((a + b + 1) >> 1); }
uint8_t mean(uint8_t a, uint8_t b) { return uint8_t((a + b) >> 1); }

} // namespace

void DoubleLine8(uint8_t *dst, const uint8_t *src, int32_t n)
{
    if (n < 1)
        return;
    for (int32_t i = 0; i < n - 1; i++) {
        *dst++ = src[i];
        *dst++ = mean(src[i], src[i + 1]);
    }
    // The last pixel has no right neighbour and is repeated, which fills dst to 2 * n bytes.
    dst[0] = dst[1] = src[n - 1];
}

// Needs n of at least 3, as the first pair and the last two are written apart from the loop.
void DoubleLine8Interp(uint8_t *dst, const uint8_t *src, int32_t n)
{
    *dst++ = src[0];
    *dst++ = rounded_mean(src[0], src[1]);
    // cubic() reads from i - 1 to i + 2, so the last i is n - 3.
    for (int32_t i = 1; i < n - 2; i++) {
        *dst++ = src[i];
        *dst++ = cubic(src + i - 1);
    }
    dst[0] = src[n - 2];
    dst[1] = rounded_mean(src[n - 2], src[n - 1]);
    dst[2] = dst[3] = src[n - 1];
}

void Scale3To2Line8Linear(uint8_t *dst, const uint8_t *src, int32_t n)
{
    // No pixel is made between one pair and the next: 5 pixels give 3 + 3 + 1 = 7.
    for (; n >= 2; n -= 2, src += 2) {
        *dst++ = src[0];
        *dst++ = mean(src[0], src[1]);
        *dst++ = src[1];
    }
    if (n == 1)
        *dst = *src;
}

// Needs n of at least 3 as well.
void Scale3To2Line8(uint8_t *dst, const uint8_t *src, int32_t n)
{
    *dst++ = src[0];
    *dst++ = rounded_mean(src[0], src[1]);
    *dst++ = src[1];
    for (int32_t i = 2; i < n - 2; i += 2) {
        *dst++ = src[i];
        *dst++ = cubic(src + i - 1);
        *dst++ = src[i + 1];
    }
    // An even n leaves a last pair without a right neighbour for the cubic; an odd one leaves a
    // single pixel.
    if (n % 2 == 0) {
        *dst++ = src[n - 2];
        *dst++ = rounded_mean(src[n - 2], src[n - 1]);
    }
    *dst = src[n - 1];
}

void InterpLine8(const uint8_t *l0, const uint8_t *l1, uint8_t *dst, const uint8_t *l2, const uint8_t *l3, int32_t n)
{
    // Without the rounding 8 of cubic(), 0, 0, 255, 255 gives 127 here and 128 there.
    for (int32_t i = 0; i < n; i++)
        dst[i] = clamp_to_byte((9 * (l1[i] + l2[i]) - l0[i] - l3[i]) / 16);
}

void AverageLine8(const uint8_t *l0, uint8_t *dst, const uint8_t *l1, int32_t n)
{
    for (int32_t i = 0; i < n; i++)
        dst[i] = mean(l0[i], l1[i]);
}
