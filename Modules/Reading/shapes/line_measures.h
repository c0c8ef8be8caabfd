// How high the capitals of a line are, and where it runs, as its letters tell.
#pragma once

#include <span>
#include <vector>

#include "lines/ink.h"

namespace reading {

struct LetterInLine {
    char32_t code;
    Box box;
};

class LineMeasures {
public:
    explicit LineMeasures(std::span<const LetterInLine> line);

    float capital() const { return capital_; } // 0: nothing tells
    // From the letters beside it, as a line may slant.
    float baseline_at(const Box &ink) const;

private:
    std::vector<Box> standing_;
    float capital_;
};

} // namespace reading
