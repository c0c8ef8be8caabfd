// The steps that put a text layer in order, as join.cpp calls them.
//
// A text layer comes in the order in which the page was drawn, with words and letters in any order, glyphs that are drawn
// twice, and text outside the page's zones. LETTER::alt2 is equal for glyphs that may be drawings of one another, and bit 0
// of LETTER::marks is set on the first letter of a run that shares one box.
#pragma once

#include <algorithm>

#include "Vote/voting.h"
#include "img.h"

namespace voting {

constexpr uint16_t FULL_STOP = 0x202E, LOW_LINE = 0x205F;
constexpr uint16_t DROPPED = 0xFFFF; // a letter's zone: it goes
constexpr uint8_t RUN_HEAD = 0x01;   // LETTER::marks
constexpr uint8_t ENDS = LETTER_END_LINE | LETTER_END_WORD;

inline int32_t right_of(const LETTER &letter) { return letter.left + letter.width; }
inline int32_t bottom_of(const LETTER &letter) { return letter.top + letter.height; }
inline int32_t baseline_of(const LETTER &letter) { return std::max(0, letter.top + letter.baseline); }
inline bool ends_line(const LETTER &letter) { return letter.ends & LETTER_END_LINE; }
inline void ensure_space(LETTER &letter) { letter.spaces = std::max<uint8_t>(letter.spaces, 1); }

inline int64_t box_area(const LETTER &letter) { return int64_t(letter.width) * letter.height; }
inline int64_t shared_area(const LETTER &a, const LETTER &b)
{
    int64_t width = std::min(right_of(a), right_of(b)) - std::max(a.left, b.left);
    int64_t height = std::min(bottom_of(a), bottom_of(b)) - std::max(a.top, b.top);
    return width > 0 && height > 0 ? width * height : 0;
}

// Widths and heights differ by less than a tenth.
inline bool same_size(const LETTER &a, const LETTER &b)
{
    const auto near = [](int32_t x, int32_t y) { return std::min(x, y) * 100 > std::max(x, y) * 90; };
    return near(a.width, b.width) && near(a.height, b.height);
}

// Calls with the bounds of every line.
template <class Call>
void for_each_line(Letters &letters, Call &&call)
{
    for (size_t start = 0; start < letters.size();) {
        size_t end = start;
        while (end + 1 < letters.size() && !ends_line(letters[end]))
            ++end;
        call(start, ++end);
        start = end;
    }
}

// words.cpp: words and letters of every line from left to right.
Letters order_words(const Letters &layer, int32_t resolution);

// zones.cpp
void assign_letter_zones(Letters &letters, const CImage &image);
void drop_underlines(Letters &letters, const RECT *places, int32_t count);
void grow_zones(CImage &image, const Letters &letters);
void assign_line_zones(Letters &letters, const CImage &image);

// lines.cpp: lines found again and ordered, zone by zone. Letters in no zone are left out.
Letters build_lines(const Letters &letters, const CImage &image);

// duplicates.cpp
void remove_duplicates(Letters &letters);

} // namespace voting
