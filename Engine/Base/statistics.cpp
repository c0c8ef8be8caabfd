// Trimmed means, the running line fit and the small histogram.
//
// A trimmed mean keeps its 64 outer samples sorted. Once they are full, a new sample either pushes an outer
// one towards the middle, where it joins the folded sum, or is folded itself.

#include <algorithm>
#include <cmath>
#include <iterator>

#include "qvkit/stats.h"

template <class Sample>
void TrimmedMean<Sample>::Init()
{
    count_ = 0;
    foldedSum_ = 0;
    foldedCount_ = 0;
}

template <class Sample>
void TrimmedMean<Sample>::Add(Sample sample)
{
    Sample *const end = samples_ + kept();
    if (count_ < Kept) {
        Sample *place = std::upper_bound(samples_, end, sample);
        std::copy_backward(place, end, end + 1);
        *place = sample;
        ++count_;
        return;
    }

    Sample *const low = samples_ + Half - 1, *const high = samples_ + Half;
    Sample folded = sample;
    if (sample < *low) {
        folded = *low;
        Sample *place = std::upper_bound(samples_, low, sample);
        std::copy_backward(place, low, low + 1);
        *place = sample;
    } else if (sample > *high) {
        folded = *high;
        Sample *place = std::lower_bound(high, end, sample) - 1;
        std::copy(high + 1, place + 1, high);
        *place = sample;
    }
    foldedSum_ += folded;
    ++foldedCount_;
    ++count_;
}

template <class Sample>
auto TrimmedMean<Sample>::window(int percent, int minimum) const -> Window
{
    int trim = std::max(count_ * percent / 100, minimum);
    if (2 * trim >= count_)
        trim = (count_ - 1) / 2;
    trim = std::min(trim, Half);
    return {trim, kept() - trim};
}

template <class Sample>
auto TrimmedMean<Sample>::window(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const -> Window
{
    int low = std::max(count_ * percentLow / 100, minimumLow);
    int high = std::max(count_ * percentHigh / 100, minimumHigh);
    if (const int both = low + high; both > 0 && both >= count_) {
        low = (count_ - 1) * low / both;
        high = (count_ - 1) * high / both;
    }
    return {std::min(low, Half), kept() - std::min(high, Half)};
}

template <class Sample>
Sample TrimmedMean<Sample>::mean(Window window) const
{
    Sample sum = foldedSum_;
    int count = foldedCount_;
    for (int i = window.first; i < window.end; ++i, ++count)
        sum += samples_[i];
    return count ? sum / Sample(count) : Sample(0);
}

template <class Sample>
Sample TrimmedMean<Sample>::Get(int percent, int minimum) const
{
    return count_ ? mean(window(percent, minimum)) : Sample(0);
}

template <class Sample>
Sample TrimmedMean<Sample>::Get(int percentLow, int minimumLow, int percentHigh, int minimumHigh) const
{
    return count_ ? mean(window(percentLow, minimumLow, percentHigh, minimumHigh)) : Sample(0);
}

template class TrimmedMean<int32_t>;
template class TrimmedMean<double>;

int CMean::GetDisp(int percent, int minimum, int &dispersion, int &count) const
{
    return deviation(window(percent, minimum), dispersion, count);
}

int CMean::GetDisp(int percentLow, int minimumLow, int percentHigh, int minimumHigh, int &dispersion, int &count) const
{
    return deviation(window(percentLow, minimumLow, percentHigh, minimumHigh), dispersion, count);
}

// The folded samples count only through their sum: what each of them was is no longer known.
int CMean::deviation(Window window, int &dispersion, int &count) const
{
    dispersion = count = 0;
    if (count_ == 0)
        return 0;
    count = foldedCount_ + std::max(0, window.end - window.first);
    if (count == 0)
        return 0;
    const int middle = mean(window);
    int sum = std::abs(foldedSum_ - middle * foldedCount_);
    for (int i = window.first; i < window.end; ++i)
        sum += std::abs(samples_[i] - middle);
    dispersion = sum / count;
    return middle;
}

CMean &CMean::operator+=(const CMean &other)
{
    const CMean source = other; // a mean may be added to itself
    foldedSum_ += source.foldedSum_;
    foldedCount_ += source.foldedCount_;
    for (int i = 0; i < source.kept(); ++i)
        Add(source.samples_[i]);
    return *this;
}

void CLMS::Init()
{
    xx_ = x_ = xy_ = y_ = 0;
    count_ = band_ = 0;
}

void CLMS::Init(double slope, double intercept, double tolerance)
{
    Init();
    bandSlope_ = slope;
    bandIntercept_ = intercept;
    bandTolerance_ = tolerance;
    band_ = 1;
}

int CLMS::weigh(double x, double y, int sign)
{
    const double off = x * bandSlope_ + bandIntercept_ - y;
    if (band_ && !(std::abs(off) <= bandTolerance_))
        return 0;
    xx_ += sign * x * x;
    x_ += sign * x;
    xy_ += sign * x * y;
    y_ += sign * y;
    count_ += sign;
    return 1;
}

int CLMS::Add(double x, double y) { return weigh(x, y, 1); }
int CLMS::Sub(double x, double y) { return weigh(x, y, -1); }

int CLMS::Calc(double &slope, double &intercept) const
{
    constexpr double DEGENERATE = 0.001;
    slope = intercept = 0;
    const double determinant = count_ * xx_ - x_ * x_;
    if (std::abs(determinant) < DEGENERATE)
        return 0;
    slope = (count_ * xy_ - y_ * x_) / determinant;
    intercept = (y_ * xx_ - xy_ * x_) / determinant;
    return 1;
}

void CHist::Init()
{
    std::fill(std::begin(bins_), std::end(bins_), 0);
    total_ = 0;
}

void CHist::Add(int value, int weight)
{
    if (weight <= 0)
        return;
    bins_[std::clamp(value, 0, Bins - 1)] += weight;
    total_ += weight;
}

int CHist::GetMin(int &bin) const
{
    bin = 0;
    if (total_ == 0)
        return -1;
    const auto least = std::min_element(std::begin(bins_), std::end(bins_));
    bin = int(least - bins_);
    return *least;
}

int CHist::GetMax(int &bin) const
{
    bin = 0;
    if (total_ == 0)
        return 0;
    const auto most = std::max_element(std::begin(bins_), std::end(bins_));
    bin = int(most - bins_);
    return *most;
}
