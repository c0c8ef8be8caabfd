// Two texts laid beside each other by their characters.
#pragma once

#include <cstdint>
#include <string>

namespace voting {

// One mark for each character: '.' the same in both, 's' something else, 'i' in this text only. The n-th '.' of one text
// stands beside the n-th of the other.
struct TextMarks {
    std::string a, b;
};

TextMarks align_texts(const uint16_t *a, uint32_t lengthA, const uint16_t *b, uint32_t lengthB);

} // namespace voting
