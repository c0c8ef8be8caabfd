// Which way letters stand. Those of nearly all scripts look different on their head, lying, and from behind: most have their
// stem on the left, their bowls open to the right, their weight below.
#pragma once

#include <array>

#include "IMG/image_calls.h"

// How likely each way is, as natural logarithms: upright, and after one to three quarter turns; then the same from behind.
// Those of letters that stand alike are added.
struct LetterWays {
    std::array<float, 8> logs{};

    LetterWays &operator+=(const LetterWays &other);
    // Above 0 when text runs along the lines of the page, rather than across them.
    float level() const;
    // Above 0 for print of this side, below for what is seen from behind. The axis of the text is known.
    float own_side(bool lying) const;
};

LetterWays ways_of(const BitmapView &page, const RECT &letter);
