// What the print of a letter says against the signs that look like it.
//
// A small network tells most of them by their shape. But without serifs an I and an l differ in nothing but their heights: one is as high
// as a capital, the other as an h. A zero is narrower than an O, but may look like that of another typeface, and an l with a tail is
// narrower than an L. Whether it is so in a typeface tells the page itself, by letters nearby that nobody takes for others. Where it is
// not, the print says nothing.
#pragma once

#include <map>

#include "letters/letter_network.h"

namespace reading {

class LetterPrints {
public:
    explicit LetterPrints(const PageToRead &page) : page_(page) {}

    void add(const ReadLine &line); // stays where it is
    // How much the print speaks against a sign, one of LOOKALIKES or an L.
    float doubt(const ReadLine &line, size_t at, char16_t sign);

private:
    enum Kind { CAPITALS, TALL, FIGURES, LOW, KINDS }; // letters of one height, flat above and below
    struct Print {
        const ReadLine *line;
        size_t at;
        const ReadLetter &letter() const { return (*line)[at]; }
    };
    using Prints = std::vector<Print>;

    static Kind kind_of(const ReadLine &line, size_t at);
    static bool is_sure(const ReadLine &line, size_t at);
    void add_ratios(const ReadLine &line);
    float capital_height(const Print &print); // near it, in pixels
    float height(const Print &print);         // in capitals
    static std::vector<const Print *> others_near(const Prints &others, const Print &print, size_t most);
    const std::vector<float> &look_at(const Print &print);
    float doubt_of_height(const Print &print, char16_t sign);
    float doubt_of_look(const Print &print, char16_t sign);
    float doubt_beside_letters(const Print &print, char16_t figure);
    float doubt_of_shape(const Print &print, char16_t sign);
    float doubt_beside(const Prints &others, const Print &print, bool isLow);
    struct Width;
    static const Width *width_of(char16_t sign);
    float usual_width(const Print &print, const Width &width) const;
    float doubt_of_width(const Print &print, char16_t sign);

    const PageToRead &page_;
    std::array<std::vector<float>, KINDS> ratios_; // of heights to those of capitals, line by line
    std::map<const ReadLetter *, float> heights_;
    std::map<const ReadLetter *, std::vector<float>> looks_; // how likely each of LOOKALIKES is
    std::map<const ReadLine *, LineMeasures> lines_;
    Prints capitals_, tall_;
    std::map<uint16_t, Prints> sure_; // by their codes
};

} // namespace reading
