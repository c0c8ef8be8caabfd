// How a page prints letters and figures that look alike.
//
// An I is as high as a capital and an l as an h, an O is as broad as a G, and a 1 is broader than an I without serifs. Whether it is so in
// a typeface tells the page itself, by letters nearby that nobody takes for others. Where it is not, the print says nothing.
#pragma once

#include <map>

#include "print/zones.h"

namespace reading {

class LetterPrints {
public:
    void add(const ReadLine &line); // stays where it is
    // How much the print speaks against a sign, one of 0, O, 1, I and l.
    float doubt(const ReadLine &line, size_t at, char16_t sign);
    // Whether it speaks for that sign, and against the one that was read.
    bool may_be(const ReadLine &line, size_t at, char16_t sign);

private:
    enum Kind { CAPITALS, TALL, FIGURES, LOW, KINDS }; // letters of one height, flat above and below
    struct Print {
        const ReadLine *line;
        size_t at;
        const ReadLetter &letter() const { return (*line)[at]; }
    };
    using Prints = std::vector<Print>;
    using Measure = float (LetterPrints::*)(const Print &);

    static Kind kind_of(const ReadLine &line, size_t at);
    void add_ratios(const ReadLine &line);
    float capital_height(const Print &print); // near it, in pixels
    float height(const Print &print);         // in capitals
    float width(const Print &print);          // in heights
    std::vector<float> values_near(const Prints &others, const Print &print, Measure measure);
    float width_near(const Prints &others, const Print &print, float part);
    float doubt_of_height(const Print &print, char16_t sign);
    float doubt_of_width(const Print &print, char16_t sign);
    float doubt_beside(const Prints &others, const Print &print, bool isLow);

    std::array<std::vector<float>, KINDS> ratios_; // of heights to those of capitals, line by line
    std::map<const ReadLetter *, float> heights_;
    Prints capitals_, tall_, ones_, smallLs_, capitalIs_, zeros_, broad_;
};

} // namespace reading
