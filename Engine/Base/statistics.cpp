// Trimmed means, the running line fit and the small histogram.
//
// A trimmed mean keeps its 64 outer samples sorted. Once they are full, a new sample either pushes an outer
// one towards the middle, where it joins the folded sum, or is folded itself.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "stats.h"

template <class Sample>
void TrimmedMean<Sample>::Init()
{
    m_count = 0;
    m_foldedSum = 0;
    m_foldedCount = 0;
}

template <class Sample>
void TrimmedMean<Sample>::Add(Sample sample)
{
    Sample *const end = m_samples + kept();
    if (m_count < Kept) {
        Sample *place = std::upper_bound(m_samples, end, sample);
        std::copy_backward(place, end, end + 1);
        *place = sample;
        ++m_count;
        return;
    }

    Sample *const low = m_samples + Half - 1, *const high = m_samples + Half;
    Sample folded = sample;
    if (sample < *low) {
        folded = *low;
        Sample *place = std::upper_bound(m_samples, low, sample);
        std::copy_backward(place, low, low + 1);
        *place = sample;
    } else if (sample > *high) {
        folded = *high;
        Sample *place = std::lower_bound(high, end, sample) - 1;
        std::copy(high + 1, place + 1, high);
        *place = sample;
    }
    m_foldedSum += folded;
    ++m_foldedCount;
    ++m_count;
}

template <class Sample>
auto TrimmedMean<Sample>::window(int percent, int minimum) const -> Window
{
    int trim = std::max(m_count * percent / 100, minimum);
    if (2 * trim >= m_count)
        trim = (m_count - 1) / 2;
    trim = std::min(trim, Half);
    return {trim, kept() - trim};
}

template <class Sample>
auto TrimmedMean<Sample>::window(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const -> Window
{
    int low = std::max(m_count * percentLow / 100, minimumLow);
    int high = std::max(m_count * percentHigh / 100, minimumHigh);
    if (const int both = low + high; both >= m_count) {
        low = (m_count - 1) * low / both;
        high = (m_count - 1) * high / both;
    }
    return {std::min(low, Half), kept() - std::min(high, Half)};
}

template <class Sample>
Sample TrimmedMean<Sample>::mean(Window window) const
{
    Sample sum = m_foldedSum;
    int count = m_foldedCount;
    for (int i = window.first; i < window.end; ++i, ++count)
        sum += m_samples[i];
    return count ? sum / Sample(count) : Sample(0);
}

template <class Sample>
Sample TrimmedMean<Sample>::Get(int percent, int minimum) const
{
    return m_count ? mean(window(percent, minimum)) : Sample(0);
}

template <class Sample>
Sample TrimmedMean<Sample>::Get(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const
{
    return m_count ? mean(window(percentLow, minimumLow, percentHigh, minimumHigh)) : Sample(0);
}

template class TrimmedMean<int32_t>;
template class TrimmedMean<double>;

int CMean::GetDisp(int percent, int minimum, int &dispersion, int &count) const
{
    return deviation(window(percent, minimum), dispersion, count);
}

int CMean::GetDisp(int percentLow, int minimumLow, int percentHigh, int minimumHigh, int &dispersion,
                   int &count) const
{
    return deviation(window(percentLow, minimumLow, percentHigh, minimumHigh), dispersion, count);
}

// The folded samples count only through their sum: what each of them was is no longer known.
int CMean::deviation(Window window, int &dispersion, int &count) const
{
    dispersion = count = 0;
    if (m_count == 0)
        return 0;
    count = m_foldedCount + std::max(0, window.end - window.first);
    if (count == 0)
        return 0;
    const int middle = mean(window);
    int sum = std::abs(m_foldedSum - middle * m_foldedCount);
    for (int i = window.first; i < window.end; ++i)
        sum += std::abs(m_samples[i] - middle);
    dispersion = sum / count;
    return middle;
}

CMean &CMean::operator+=(const CMean &other)
{
    const CMean source = other; // a mean may be added to itself
    m_foldedSum += source.m_foldedSum;
    m_foldedCount += source.m_foldedCount;
    for (int i = 0; i < source.kept(); ++i)
        Add(source.m_samples[i]);
    return *this;
}

void CLMS::Init()
{
    m_xx = m_x = m_xy = m_y = 0;
    m_count = m_band = 0;
}

void CLMS::Init(double slope, double intercept, double tolerance)
{
    Init();
    m_bandSlope = slope;
    m_bandIntercept = intercept;
    m_bandTolerance = tolerance;
    m_band = 1;
}

int CLMS::weigh(double x, double y, int sign)
{
    const double off = x * m_bandSlope + m_bandIntercept - y;
    if (m_band && !(std::abs(off) <= m_bandTolerance))
        return 0;
    m_xx += sign * x * x;
    m_x += sign * x;
    m_xy += sign * x * y;
    m_y += sign * y;
    m_count += sign;
    return 1;
}

int CLMS::Add(double x, double y) { return weigh(x, y, 1); }
int CLMS::Sub(double x, double y) { return weigh(x, y, -1); }

int CLMS::Calc(double &slope, double &intercept) const
{
    constexpr double Degenerate = 0.001;
    slope = intercept = 0;
    const double determinant = m_count * m_xx - m_x * m_x;
    if (std::abs(determinant) < Degenerate)
        return 0;
    slope = (m_count * m_xy - m_y * m_x) / determinant;
    intercept = (m_y * m_xx - m_xy * m_x) / determinant;
    return 1;
}

void CHist::Init()
{
    std::fill(std::begin(m_bins), std::end(m_bins), 0);
    m_total = 0;
}

void CHist::Add(int value, int weight)
{
    if (weight <= 0)
        return;
    m_bins[std::clamp(value, 0, Bins - 1)] += weight;
    m_total += weight;
}

int CHist::GetMin(int &bin) const
{
    bin = 0;
    if (m_total == 0)
        return -1;
    const auto least = std::min_element(std::begin(m_bins), std::end(m_bins));
    bin = int(least - m_bins);
    return *least;
}

int CHist::GetMax(int &bin) const
{
    bin = 0;
    if (m_total == 0)
        return 0;
    const auto most = std::max_element(std::begin(m_bins), std::end(m_bins));
    bin = int(most - m_bins);
    return *most;
}
