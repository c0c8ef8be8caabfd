// A count for each whole number of a range, and what it says about the values.
#include <algorithm>
#include <cmath>
#include <new>

#include "qvkit/baselib.h"
#include "qvkit/params.h"
#include "qvkit/values.h"

namespace {

// How much lower than the highest peak one may be that modian() takes.
FLOAT_THRESHOLD peakTolerance(nullptr, 0.1f, "share of the highest peak");

} // namespace

void HISTOGRAM::set_min_max(int32_t lowest, int32_t highest)
{
    highest = std::max(lowest, highest);
    const int64_t bins = int64_t(highest) - lowest + 1;
    try {
        if (bins > INT32_MAX)
            throw std::bad_alloc();
        counts_.resize(size_t(bins));
    } catch (const std::bad_alloc &) {
        global_log.logger("No memory for histogram of size %lld", static_cast<long long>(bins));
        global_log.log_action(999, LOG_ERROR, __FILE__, __LINE__);
    }
    min_ = lowest;
    max_ = highest;
    clear();
}

void HISTOGRAM::clear()
{
    std::fill(counts_.begin(), counts_.end(), 0);
    total_ = 0;
}

size_t HISTOGRAM::bin(int32_t value) const { return size_t(int64_t(std::clamp(value, min_, max_)) - min_); }

void HISTOGRAM::add(int32_t value, int32_t count)
{
    counts_[bin(value)] += count;
    total_ += count;
}

int32_t HISTOGRAM::count(int32_t value) const { return counts_[bin(value)]; }

float HISTOGRAM::mean() const
{
    if (total_ < 1)
        return 0;
    double sum = 0;
    for (size_t i = 0; i < counts_.size(); ++i)
        sum += double(counts_[i]) * (min_ + double(i));
    return float(sum / double(total_));
}

float HISTOGRAM::sd() const
{
    if (total_ < 2)
        return 0;
    double sum = 0, squares = 0; // from the lowest value, so that they stay small beside their difference
    for (size_t i = 0; i < counts_.size(); ++i) {
        sum += counts_[i] * double(i);
        squares += counts_[i] * double(i) * double(i);
    }
    const double total = double(total_);
    return float(std::sqrt(std::max(squares - sum * sum / total, 0.0) / total));
}

int32_t HISTOGRAM::mode() const
{
    if (total_ < 1)
        return NO_VALUE;
    return int32_t(min_ + (std::max_element(counts_.begin(), counts_.end()) - counts_.begin()));
}

int32_t HISTOGRAM::next_mode(int32_t value) const
{
    if (total_ < 1)
        return NO_VALUE;
    if (value < min_ || value > max_)
        return mode();
    const size_t from = bin(value);
    size_t best = 0; // none: the lowest value of the range is never an answer
    for (size_t i = 1; i < counts_.size(); ++i) {
        const bool comesLater = counts_[i] < counts_[from] || (counts_[i] == counts_[from] && i > from);
        if (comesLater && (!best || counts_[i] > counts_[best]))
            best = i;
    }
    return best ? int32_t(min_ + int64_t(best)) : NO_VALUE;
}

int32_t HISTOGRAM::modian() const
{
    if (total_ < 1)
        return NO_VALUE;
    const auto size = int64_t(counts_.size()), median = int64_t(item(double(total_ - 1) * 0.5)) - min_;
    const auto at = [&](int64_t i) { return counts_[size_t(i)]; };
    const int32_t least = std::max(int32_t(float(count(mode())) * (1 - peakTolerance)), 1);
    const auto isHigh = [&](int64_t i) { return i >= 0 && i < size && at(i) >= least; };
    int64_t distance = 0;
    while (!isHigh(median + distance) && !isHigh(median - distance))
        ++distance;
    const int step = isHigh(median + distance) ? 1 : -1;
    int64_t best = median + step * distance, last = best;
    while (last + step >= 0 && last + step < size && at(last + step) >= at(best)) {
        last += step;
        if (at(last) > at(best))
            best = last;
    }
    return int32_t(min_ + (best + last) / 2);
}

double HISTOGRAM::item(double position) const
{
    if (total_ < 1)
        return 0;
    const double whole = std::floor(position);
    if (whole < 0)
        return min_;
    if (whole >= double(total_))
        return max_;
    int64_t rest = int64_t(whole); // items before the one that is wanted
    size_t i = 0;
    while (counts_[i] <= rest)
        rest -= counts_[i++];
    size_t next = i;
    if (counts_[i] == rest + 1) // the last one of its value
        for (next = i + 1; next < counts_.size() && counts_[next] < 1;)
            ++next;
    if (next == counts_.size())
        next = i;
    return min_ + double(i) + (position - whole) * double(next - i);
}

float HISTOGRAM::nth_item(float position) const { return float(item(position)); }
float HISTOGRAM::fractile(float fraction) const { return float(item(double(total_ - 1) * double(fraction))); }
