// Which way letters stand. Those of nearly all scripts look different on their head, lying, and from behind: most have their
// stem on the left, their bowls open to the right, their weight below.
#pragma once

#include <array>
#include <initializer_list>

#include "IMG/image_calls.h"

// How likely each way is, as natural logarithms: upright, and after one to three quarter turns; then the same from behind.
// A mirrored letter may be another one elsewhere, as N is in Russia: there is an answer for each kind of letters. Those of
// letters that stand alike and are of one script are added.
struct LetterWays {
    static constexpr size_t KINDS = 4;
    std::array<std::array<float, KINDS>, 8> logs{};
    int letters = 0;

    LetterWays &operator+=(const LetterWays &other);
    // Above 0 when text runs along the lines of the page, rather than across them.
    float level() const;
    // Above 0 when its head is up, for text of this side; on the left for text that runs down the page. The axis is known.
    float upright(bool lying) const;
    // Above 0 for print of this side, below for what is seen from behind. The axis of the text is known.
    float own_side(bool lying) const;

private:
    float any_of(std::initializer_list<size_t> ways) const;
};

LetterWays ways_of(const BitmapView &page, const RECT &letter);
