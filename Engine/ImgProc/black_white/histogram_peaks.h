// The highest places of a histogram, for judgements about the kind of print.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

struct HistogramPeaks {
    struct Peak {
        int bin = 0, count = 0;
        int around = 0; // with the two bins on each side
    };

    int filled = 0; // bins that hold anything
    std::array<Peak, 3> highest;

    int around_main() const { return highest[0].around; }
    int main() const { return highest[0].bin; }
    // How many lie around those peaks that are higher than `least`.
    int around_above(int least) const
    {
        int sum = 0;
        for (const Peak &peak : highest)
            sum += peak.count > least ? peak.around : 0;
        return sum;
    }
};

// Each peak is looked for outside the five bins of those before it.
inline HistogramPeaks peaks_of(std::vector<int32_t> histogram)
{
    HistogramPeaks peaks;
    peaks.filled = int(std::count_if(histogram.begin(), histogram.end(), [](int32_t n) { return n != 0; }));
    for (HistogramPeaks::Peak &peak : peaks.highest) {
        const auto top = std::max_element(histogram.begin(), histogram.end());
        if (top == histogram.end())
            break;
        peak.bin = int(top - histogram.begin());
        peak.count = *top;
        for (int i = std::max(peak.bin - 2, 0); i <= std::min(peak.bin + 2, int(histogram.size()) - 1); ++i) {
            peak.around += histogram[size_t(i)];
            histogram[size_t(i)] = 0;
        }
    }
    return peaks;
}
