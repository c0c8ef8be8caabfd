// Evens out what the engines say of each letter's size and weight.

#include <algorithm>
#include <array>

#include "output.h"

namespace {

using Histogram = std::array<int, 256>;

int fullest(const Histogram &bins) { return int(std::max_element(bins.begin(), bins.end()) - bins.begin()); }

constexpr int CLEARLY_APART = 2; // steps of the weight scale

// The weight between the two largest groups of a zone; 0 when there is only one.
int weight_between_groups(Histogram all)
{
    const int heaviest = 255;
    const int first = fullest(all);
    int low = first, high = first;
    while (low > 1 && all[size_t(low) - 1] <= all[size_t(low)])
        --low;
    while (high < heaviest && all[size_t(high) + 1] <= all[size_t(high)])
        ++high;
    std::fill(all.begin() + low, all.begin() + high + 1, 0);
    const int second = fullest(all);
    return second && std::abs(second - first) >= CLEARLY_APART ? (first + second) / 2 : 0;
}

// The weight above which the letters of a zone are bold; 0 to leave them as they are.
int bold_threshold(const LETTER *letters, int count)
{
    Histogram all{}, bold{}, regular{};
    for (const LETTER *letter = letters; letter != letters + count; ++letter) {
        all[letter->weight] += letter->weight != 0;
        (letter->style & LETTER_STYLE_BOLD ? bold : regular)[letter->weight] += letter->weight ? 2 : 1;
    }
    const int boldPeak = fullest(bold), regularPeak = fullest(regular);
    if (boldPeak && regularPeak && std::abs(boldPeak - regularPeak) >= CLEARLY_APART)
        return (boldPeak + regularPeak) / 2;
    return weight_between_groups(all);
}

} // namespace

void BoldIgazit(LETTER *letters, int32_t count)
{
    for (int start = 0, end = 0; start < count; start = end) {
        do
            ++end;
        while (end < count && !(letters[end - 1].ends & LETTER_END_ZONE));
        const int threshold = bold_threshold(letters + start, end - start);
        for (LETTER *letter = letters + start; threshold && letter != letters + end; ++letter) {
            letter->style &= uint8_t(~LETTER_STYLE_BOLD);
            if (letter->weight > threshold)
                letter->style |= LETTER_STYLE_BOLD;
        }
    }
}

void CharSimit(LETTER *letters, int32_t count, int32_t resolution)
{
    constexpr int UNKNOWN = 255;
    const int window = resolution == 400 ? 3 : 2;
    Histogram sizes{};
    for (int i = 0; i < count; ++i)
        sizes[letters[i].size] += letters[i].size != UNKNOWN;

    std::array<int, 256> becomes;
    for (int size = 0; size < 256; ++size)
        becomes[size_t(size)] = size;
    for (int peak = fullest(sizes); sizes[size_t(peak)]; peak = fullest(sizes)) {
        for (int size = std::max(peak - window, 0); size <= std::min(peak + window, UNKNOWN - 1); ++size) {
            if (sizes[size_t(size)])
                becomes[size_t(size)] = peak;
            sizes[size_t(size)] = 0;
        }
    }
    for (int i = 0; i < count; ++i)
        letters[i].size = uint8_t(becomes[letters[i].size]);
}
