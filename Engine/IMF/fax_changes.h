// The pixels at which the colour of a 1-bit line turns: to black at even places, back to white at odd ones.
//
// Behind the last change stands the width of the line, as often as coders look ahead; before the first stands -1.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

struct FaxChanges {
    explicit FaxChanges(int32_t width) : store_(size_t(width) + BEFORE + BEHIND, -1), at(store_.data() + BEFORE)
    {
        close(width);
    }
    FaxChanges(FaxChanges &&) = default; // and no copy, whose `at` would point into the other's memory
    FaxChanges &operator=(FaxChanges &&) = default;

    // The colour turns at x; a run without length disappears.
    void add(int32_t x)
    {
        if (count && at[count - 1] == x)
            --count;
        else
            at[count++] = x;
    }
    void close(int32_t width)
    {
        while (count && at[count - 1] >= width)
            --count;
        std::fill_n(at + count, 4, width);
    }

private:
    static constexpr int BEFORE = 2, BEHIND = 12; // lists are copied in groups of four
    std::vector<int32_t> store_;

public:
    int32_t *at;
    int32_t count = 0;
};
