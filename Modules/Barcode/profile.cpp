#include "profile.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>

#include "medians.h"

namespace {

constexpr int STEPS = 4; // of a pixel

// The strip as ink from 0 white to 255, with its bars upright.
struct Ink {
    int width = 0, height = 0;
    std::vector<uint8_t> pixels;
    const uint8_t *line(int y) const { return &pixels[size_t(y) * size_t(width)]; }
};

// With white margins in front of and behind the bars.
Ink read_ink(CImage &page, const RECT &rect, bool upright, int margin)
{
    CImage grey;
    Ink ink;
    if (!grey.ConvertImageArea(&page, 8, &rect))
        return ink;
    const BitmapLock lock(&grey);
    if (!lock)
        return ink;
    ink.width = (upright ? grey.Width() : grey.Height()) + 2 * margin;
    ink.height = upright ? grey.Height() : grey.Width();
    ink.pixels.resize(size_t(ink.width) * size_t(ink.height));
    for (int y = 0; y < grey.Height(); ++y) {
        const uint8_t *from = grey.GetLineAddress(y);
        uint8_t *to = &ink.pixels[size_t(margin) + size_t(y) * (upright ? size_t(ink.width) : 1)];
        const ptrdiff_t step = upright ? 1 : ink.width;
        for (int x = 0; x < grey.Width(); ++x)
            to[x * step] = uint8_t(255 - from[x]);
    }
    return ink;
}

// How sharp the bars stand when the lines are shifted by the slope: their sums differ most.
double sharpness(const Ink &ink, int top, int bottom, double slope, std::vector<uint32_t> &sums)
{
    constexpr int LINES = 24;
    const int lines = std::min(LINES, bottom - top), middle = (top + bottom) / 2;
    const int reach = int(std::ceil(std::abs(slope) * (bottom - top) / 2)) + 1;
    if (ink.width <= 2 * reach)
        return 0;
    sums.assign(size_t(ink.width - 2 * reach), 0);
    for (int i = 0; i < lines; ++i) {
        const int y = top + (2 * i + 1) * (bottom - top) / (2 * lines);
        const uint8_t *from = ink.line(y) + reach + std::lround(slope * (y - middle));
        for (size_t x = 0; x < sums.size(); ++x)
            sums[x] += from[x];
    }
    double sharp = 0;
    for (size_t x = 1; x < sums.size(); ++x) {
        const double step = double(sums[x]) - double(sums[x - 1]);
        sharp += step * step;
    }
    return sharp / double(sums.size()) / lines / lines;
}

// Pixels to the right for each line down. First roughly in the middle, where a small step moves nothing, then finely.
double find_slope(const Ink &ink)
{
    constexpr double STEEPEST = 0.18;
    std::vector<uint32_t> sums;
    double best = 0;
    for (int part : {3, 1}) {
        const int height = std::min(ink.height, std::max(4, ink.height / part)), top = (ink.height - height) / 2;
        const double step = 1.0 / height, from = part == 1 ? best - 4 * step : -STEEPEST,
                     to = part == 1 ? best + 4 * step : STEEPEST;
        double sharpest = -1, found = best;
        for (double slope = from; slope <= to; slope += step)
            if (const double sharp = sharpness(ink, top, top + height, slope, sums); sharp > sharpest) {
                sharpest = sharp;
                found = slope;
            }
        best = found;
    }
    return best;
}

// Mean ink along the bars, in steps of a part of a pixel.
std::vector<float> add_up(const Ink &ink, int top, int bottom, double slope)
{
    // Lines that are shifted by the same part of a pixel share a sum.
    std::vector<uint32_t> sums[STEPS];
    const double middle = ink.height / 2.0;
    for (auto &part : sums)
        part.assign(size_t(ink.width) + 1, 0);
    for (int y = top; y < bottom; ++y) {
        const int shift = int(std::lround(slope * (y - middle) * STEPS)); // the line's bars lie so far to the right
        const int whole = shift >= 0 ? shift / STEPS : -((STEPS - 1 - shift) / STEPS), part = shift - whole * STEPS;
        const int from = std::max(0, whole), to = std::min(ink.width, ink.width + whole);
        const uint8_t *line = ink.line(y);
        uint32_t *sum = sums[part].data() - whole;
        for (int x = from; x < to; ++x)
            sum[x] += line[x];
    }
    std::vector<float> profile(size_t(ink.width) * STEPS);
    for (int part = 0; part < STEPS; ++part)
        for (int i = 0; i < int(profile.size()); ++i)
            if (const int at = i + part; at / STEPS < ink.width)
                profile[size_t(i)] += float(sums[part][size_t(at / STEPS)]) / float(bottom - top);
    // A pixel's ink lies anywhere in it.
    std::vector<float> smooth(profile.size());
    for (size_t i = STEPS / 2; i + STEPS / 2 < profile.size(); ++i)
        smooth[i] = (profile[i - 2] / 2 + profile[i - 1] + profile[i] + profile[i + 1] + profile[i + 2] / 2) / STEPS;
    return smooth;
}

float rank(const std::vector<float> &values, size_t percent) { return value_at(values, values.size() * percent / 100); }

// Narrow bars become as dark as wide ones again. Wide ones would get rims that are darker than their middle: these are cut.
std::vector<float> sharpen(const std::vector<float> &profile)
{
    constexpr float STRENGTH = 1; // noise grows, too: 2 is too much
    const float white = rank(profile, 5), black = rank(profile, 95);
    std::vector<float> sharp(profile.size());
    for (size_t i = STEPS; i + STEPS < profile.size(); ++i)
        sharp[i] = std::clamp(profile[i] + STRENGTH * (profile[i] - (profile[i - STEPS] + profile[i + STEPS]) / 2),
                              white, black);
    return sharp;
}

// An edge lies half-way between the darkest and the lightest place beside it. Narrow bars are paler than wide ones, so each
// edge has a level of its own.
std::vector<float> find_edges(const std::vector<float> &profile)
{
    constexpr float LEAST = 0.2f; // of the strip's contrast
    std::vector<float> edges;
    if (profile.empty())
        return edges;
    const float step = LEAST * rank(profile, 90);
    if (step < 8)
        return edges;
    const auto cross = [&](size_t from, size_t to) {
        const float level = (profile[from] + profile[to]) / 2;
        for (size_t i = from; i < to; ++i)
            if ((profile[i] < level) != (profile[i + 1] < level))
                return float(i) + (level - profile[i]) / (profile[i + 1] - profile[i]);
        return float(from + to) / 2;
    };
    std::vector<size_t> extremes{0}; // white and black in turn
    size_t extreme = 0;
    bool dark = true; // what is looked for
    for (size_t i = 1; i < profile.size(); ++i) {
        const float beyond = dark ? profile[i] - profile[extreme] : profile[extreme] - profile[i];
        if (beyond < -step) {
            extremes.push_back(extreme);
            dark = !dark;
        }
        if (beyond < -step || beyond >= 0)
            extreme = i;
    }
    if (!dark)
        extremes.push_back(extreme);
    for (size_t i = 1; i < extremes.size(); ++i)
        edges.push_back(cross(extremes[i - 1], extremes[i]));
    if (edges.size() % 2)
        edges.pop_back();
    return edges;
}

RECT scaled(const RECT &rect, float factor)
{
    return {int(rect.left * factor), int(rect.top * factor), int(rect.right * factor), int(rect.bottom * factor)};
}

} // namespace

std::vector<Widths> measure_bars(CImage &page, float factor, const Strip &strip, const RECT &zone)
{
    constexpr double MARGIN = 0.4;  // inches that a short end or a supplement may lie outside the strip
    constexpr double OUTSIDE = 0.1; // inches: a zone may have lost the first bar, which stands alone
    constexpr double QUIET = 0.2;   // inches of white that a code needs around it, whatever else lies there
    constexpr int FEWEST = 3, MOST = 7;
    RECT rect = scaled(strip.rect, 1 / factor);
    const RECT limits = scaled(zone, 1 / factor);
    const int margin = int(MARGIN * page.XRes()), outside = int(OUTSIDE * page.XRes());
    const int quiet = int(QUIET * page.XRes());
    if (strip.upright) {
        rect.left = std::max({0, limits.left - outside, rect.left - margin});
        rect.right = std::min({page.Width(), limits.right + outside, rect.right + margin});
    } else {
        rect.top = std::max({0, limits.top - outside, rect.top - margin});
        rect.bottom = std::min({page.Height(), limits.bottom + outside, rect.bottom + margin});
    }
    std::vector<Widths> bands;
    const Ink ink = read_ink(page, rect, strip.upright, quiet);
    if (ink.width < 2 * STEPS || ink.height < FEWEST)
        return bands;
    const double slope = find_slope(ink);
    const int count = std::clamp(10 * ink.height / page.XRes(), FEWEST, MOST);
    for (int band = 0; band < count; ++band) {
        const int top = band * ink.height / count, bottom = (band + 1) * ink.height / count;
        const std::vector<float> edges = find_edges(sharpen(add_up(ink, top, bottom, slope)));
        if (edges.empty())
            continue;
        Widths widths{{}, rect, strip.upright, float((strip.upright ? rect.left : rect.top) - quiet)};
        float last = 0;
        for (float edge : edges) {
            widths.runs.push_back((edge - last) / STEPS);
            last = edge;
        }
        widths.runs.push_back(float(ink.width) - last / STEPS);
        (strip.upright ? widths.band.top : widths.band.left) += top;
        (strip.upright ? widths.band.bottom : widths.band.right) = (strip.upright ? rect.top : rect.left) + bottom;
        bands.push_back(std::move(widths));
    }
    return bands;
}
