// The page as a transform shows it: every pixel of the destination is looked up in the source, between its nearest
// pixels.
//
// Places in the source (places.h) are made whole numbers of 1/4096 pixel. Along a row they move steadily one way: where
// both ends of a stretch lie inside the source, all of it does.

#include <cmath>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include "Geometry/angles.h"
#include "Geometry/ink_between.h"
#include "Geometry/places.h"
#include "IMG/answers.h"
#include "geometry.h"
#include "qvkit/kernels.h"

namespace {

constexpr int FRACTION = 12, ONE = 1 << FRACTION;

struct Pixels {
    const uint8_t *first; // of line 0
    std::ptrdiff_t stride;
    int width, height;

    Pixels(CImage &image, int channels)
        : first(image.GetLineAddress(0)), stride(image.Height() > 1 ? image.GetLineAddress(1) - first : 0),
          width(image.Width()), height(image.Height()), channels(channels)
    {
    }
    int channels;
};

// Two grey values side by side in a word, the upper line's and the lower line's, so that one product serves both.
inline uint8_t between(const uint8_t *upper, const uint8_t *lower, int step, uint32_t fx, uint32_t fy)
{
    const uint64_t left = upper[0] | uint64_t(lower[0]) << 32, right = upper[step] | uint64_t(lower[step]) << 32;
    const uint64_t mixed = (left << FRACTION) + (right - left) * fx;
    const uint32_t top = uint32_t(mixed), bottom = uint32_t(mixed >> 32);
    return uint8_t(((top << FRACTION) + (bottom - top) * fy) >> 2 * FRACTION);
}

#ifdef __SSE2__

// Between an upper and a lower line of values, four at once; down is the way from the upper one.
inline __m128i between_lines(__m128i upper, __m128i lower, __m128i down)
{
    const __m128i way = _mm_sub_epi32(lower, upper);
    const __m128i even = _mm_mul_epu32(way, down), odd = _mm_mul_epu32(_mm_srli_si128(way, 4), _mm_srli_si128(down, 4));
    const __m128i part = _mm_unpacklo_epi32(_mm_shuffle_epi32(even, 8), _mm_shuffle_epi32(odd, 8));
    return _mm_srli_epi32(_mm_add_epi32(_mm_slli_epi32(upper, FRACTION), part), 2 * FRACTION);
}

inline int four_bytes(__m128i values)
{
    values = _mm_packs_epi32(values, values);
    return _mm_cvtsi128_si32(_mm_packus_epi16(values, values));
}

// Shares of a left pixel and the one beside it, as pairs.
inline __m128i shares(__m128i right)
{
    return _mm_or_si128(_mm_slli_epi32(right, 16), _mm_sub_epi32(_mm_set1_epi32(ONE), right));
}

// Four grey pixels with places of their own.
inline void between_four(const uint8_t *const *upper, std::ptrdiff_t below, const int32_t *u, const int32_t *v,
                         uint8_t *out)
{
    auto square = [&](int i) {
        uint16_t top, bottom;
        std::memcpy(&top, upper[i], 2), std::memcpy(&bottom, upper[i] + below, 2);
        return int(top | uint32_t(bottom) << 16);
    };
    const __m128i zero = _mm_setzero_si128(), fraction = _mm_set1_epi32(ONE - 1);
    const __m128i across = shares(_mm_and_si128(_mm_loadu_si128(reinterpret_cast<const __m128i *>(u)), fraction));
    const __m128i down = _mm_and_si128(_mm_loadu_si128(reinterpret_cast<const __m128i *>(v)), fraction);
    const __m128i squares = _mm_set_epi32(square(3), square(2), square(1), square(0));
    const __m128 first =
        _mm_castsi128_ps(_mm_madd_epi16(_mm_unpacklo_epi8(squares, zero), _mm_unpacklo_epi32(across, across)));
    const __m128 second =
        _mm_castsi128_ps(_mm_madd_epi16(_mm_unpackhi_epi8(squares, zero), _mm_unpackhi_epi32(across, across)));
    const __m128i top = _mm_castps_si128(_mm_shuffle_ps(first, second, 0x88));
    const __m128i bottom = _mm_castps_si128(_mm_shuffle_ps(first, second, 0xDD));
    const int four = four_bytes(between_lines(top, bottom, down));
    std::memcpy(out, &four, 4);
}

#endif

// The three values of a colour at once. Reads a byte more than the pixels have.
inline void between_colours(const uint8_t *upper, const uint8_t *lower, uint32_t fx, uint32_t fy, uint8_t *out)
{
#ifdef __SSE2__
    const __m128i across = shares(_mm_set1_epi32(int(fx)));
    auto mixed = [&](const uint8_t *line) {
        int left, right;
        std::memcpy(&left, line, sizeof left), std::memcpy(&right, line + 3, sizeof right);
        const __m128i pairs = _mm_unpacklo_epi8(_mm_cvtsi32_si128(left), _mm_cvtsi32_si128(right));
        return _mm_madd_epi16(_mm_unpacklo_epi8(pairs, _mm_setzero_si128()), across);
    };
    const int colour = four_bytes(between_lines(mixed(upper), mixed(lower), _mm_set1_epi32(int(fy))));
    std::memcpy(out, &colour, 3);
#else
    for (int c = 0; c < 3; ++c)
        out[c] = between(upper + c, lower + c, 3, fx, fy);
#endif
}

// Whole numbers of 1/4096, rounded to the nearest, halves to the even one.
inline void to_fixed(const double *places, int n, int32_t *fixed)
{
    int i = 0;
#ifdef __SSE2__
    const __m128d one = _mm_set1_pd(ONE);
    for (; i + 2 <= n; i += 2)
        _mm_storel_epi64(reinterpret_cast<__m128i *>(fixed + i),
                         _mm_cvtpd_epi32(_mm_mul_pd(_mm_loadu_pd(places + i), one)));
#endif
    for (; i < n; ++i)
        fixed[i] = int32_t(std::lrint(places[i] * ONE));
}

// A stretch of a row of the destination, in shades or colours.
class Row {
public:
    Row(const Pixels &source, const Places &places) : source_(source), u_(places.u), v_(places.v) {}

    // Writes what lies inside the source.
    void copy(int n, uint8_t *out)
    {
        if (inside(0) && inside(n - 1))
            return copy_inside(n, out);
        for (int i = 0; i < n; ++i)
            copy_at_edge(i, out);
    }

private:
    // Far enough from the last pixel for its right and lower neighbours, and for a byte behind those.
    bool inside(int i) const
    {
        constexpr double MARGIN = 1.0 / ONE, LARGEST = double(INT32_MAX / ONE - 1);
        return u_[i] >= 0 && u_[i] < std::min(source_.width - 2 - MARGIN, LARGEST) && v_[i] >= 0 &&
               v_[i] < std::min(source_.height - 1 - MARGIN, LARGEST);
    }

    const uint8_t *pixel(int i) const
    {
        return source_.first + (fixedV_[i] >> FRACTION) * source_.stride +
               std::ptrdiff_t(fixedU_[i] >> FRACTION) * source_.channels;
    }

    void copy_inside(int n, uint8_t *out)
    {
        to_fixed(u_, n, fixedU_);
        to_fixed(v_, n, fixedV_);
        const std::ptrdiff_t below = source_.stride;
        int i = 0;
        if (source_.channels == 3) {
            for (; i < n; ++i)
                between_colours(pixel(i), pixel(i) + below, fixedU_[i] % ONE, fixedV_[i] % ONE, out + i * 3);
            return;
        }
#ifdef __SSE2__
        for (; i + 4 <= n; i += 4) {
            const uint8_t *const upper[4] = {pixel(i), pixel(i + 1), pixel(i + 2), pixel(i + 3)};
            between_four(upper, below, fixedU_ + i, fixedV_ + i, out + i);
        }
#endif
        for (; i < n; ++i)
            out[i] = between(pixel(i), pixel(i) + below, 1, fixedU_[i] % ONE, fixedV_[i] % ONE);
    }

    void copy_at_edge(int i, uint8_t *out) const
    {
        const double u = u_[i], v = v_[i];
        if (!(u >= 0 && u < source_.width - 1 && v >= 0 && v < source_.height - 1))
            return;
        const int x = int(std::lrint(u - 0.5)), y = int(std::lrint(v - 0.5)), channels = source_.channels;
        const uint32_t fx = uint32_t(std::lrint((u - x) * ONE)), fy = uint32_t(std::lrint((v - y) * ONE));
        const uint8_t *upper = source_.first + y * source_.stride + std::ptrdiff_t(x) * channels;
        for (int c = 0; c < channels; ++c)
            out[i * channels + c] = between(upper + c, upper + source_.stride + c, channels, fx, fy);
    }

    const Pixels &source_;
    const double *u_, *v_;
    int32_t fixedU_[STRETCH], fixedV_[STRETCH];
};

// draw(places, n, x, line) fills n pixels of a line from x on.
template <class Draw>
void for_each_stretch(CImage &out, const RECT &area, POINT origin, const CTransform &t, Draw draw)
{
    for (int32_t y = area.top; y < area.bottom; ++y) {
        if (y % 64 == 0)
            stop_point();
        Places places(t, double(y) - origin.y);
        const int64_t end = std::min<int64_t>(area.right, int64_t(places.xmax) + origin.x);
        for (int64_t x = std::max<int64_t>(area.left, int64_t(places.xmin) + origin.x); x < end; x += STRETCH) {
            const int n = int(std::min<int64_t>(STRETCH, end - x));
            places.locate(int(x - origin.x), n);
            draw(places, n, int(x), out.GetLineAddress(y));
        }
    }
}

ZOVERR show_page(CImage &source, CImage &out, const RECT *area, POINT origin, const CTransform &t)
{
    const uint16_t depth = source.BitsPerPixel();
    if (depth != out.BitsPerPixel() || (depth != 1 && depth != 8 && depth != 24) || source.IsPalette())
        return RetImgErrorCode(ZOV_IMG_DEPTH);
    RECT part = out.Bounds();
    if (area && !RIntersectRect(&part, area, &part))
        return ZOV_OK;
    if (const ZOVERR code = drop_bin(out))
        return code;
    const BitmapLock destination(&out), lock(&source);
    if (!destination || !lock)
        return failure();
    if (depth == 1) {
        const InkBetween ink(source);
        for_each_stretch(out, part, origin, t, [&](const Places &places, int n, int x, uint8_t *line) {
            ink.draw(places.u, places.v, n, line, x);
        });
        return ZOV_OK;
    }
    const Pixels pixels(source, depth / 8);
    for_each_stretch(out, part, origin, t, [&](const Places &places, int n, int x, uint8_t *line) {
        Row(pixels, places).copy(n, line + std::ptrdiff_t(x) * pixels.channels);
    });
    return ZOV_OK;
}

} // namespace

int32_t CTransform::LineTransform(double y, int32_t &isProjective, double &p0, double &p1, double &q0, double &q1,
                                  double &w0, int32_t &xmin, int32_t &xmax) const
{
    const CTMap &f = forward;
    const double atZero = f.c2 * y + 1;
    const double scale = f.c1 == 0 ? atZero : f.c1;
    isProjective = f.c1 != 0;
    p0 = (f.a2 * y + f.a0) / scale, p1 = f.a1 / scale;
    q0 = (f.b2 * y + f.b0) / scale, q1 = f.b1 / scale;
    w0 = isProjective ? atZero / scale : 0;
    xmin = INT32_MIN, xmax = INT32_MAX;
    if (!projective)
        return 1;
    constexpr double ASIDE = 1000; // a test point so far right of the horizon tells which side is seen
    const double d = isProjective ? ASIDE - w0 : 0, w = isProjective ? d + w0 : 1;
    const CTPoint test = {0, (d * p1 + p0) / w, (d * q1 + q0) / w};
    const bool seen = uvSide * Distance(test, uvHorizon) > 0;
    if (isProjective)
        (seen ? xmin : xmax) = whole(-w0);
    else if (!seen) // the whole row lies beyond the horizon
        xmin = INT32_MAX, xmax = INT32_MIN;
    return 1;
}

int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, tagPOINT origin, const CTransform *t)
{
    if (!t)
        return SetImgErrorCode(ZOV_NULL_POINTER);
    const ZOVERR code = with_image(src, PageUse::READS, [&](CImage &source) {
        return with_image(dst, PageUse::CHANGES, [&](CImage &out) { return show_page(source, out, area, origin, *t); });
    });
    return code == ZOV_OK;
}

int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, const CTransform *t)
{
    return Image3DTransform(src, dst, area, area ? POINT{area->left, area->top} : POINT{0, 0}, t);
}

int32_t Image3DTransform(HIMG src, HIMG dst, const RECT *area, int32_t n, const tagPOINT *xy, const tagPOINT *uv)
{
    CTransform t;
    return t.SetAnchorCoords(n, xy, uv) && Image3DTransform(src, dst, area, &t);
}
