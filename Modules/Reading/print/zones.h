// The zones of a page that are to be read, and the letters that were read in them.
#pragma once

#include <string_view>

#include "chr.h"
#include "lines/shades.h"
#include "readers/reader.h"

namespace reading {

struct TableCell {
    Box box;
    bool leftRule, topRule, rightRule, bottomRule;
    bool operator==(const TableCell &) const = default;
};

struct ZoneJob {
    int index; // in the image
    Box area;
    std::string allowed; // characters in UTF-8, empty: all
    std::vector<TableCell> cells;
    bool operator==(const ZoneJob &) const = default;
};

inline constexpr std::string_view LETTERS_AND_DIGITS = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
// Whether a zone that takes these characters passes over any of those.
bool lacks_any_of(const std::string &allowed, std::string_view characters);
// Whether it passes over letters, digits, or the points and commas among them.
bool is_limited(const std::string &allowed);
// Whether it takes bullets. Boxes to tick count as such: they are beside the characters that a
// zone's set names.
bool allows_signs(const std::string &allowed);

struct ReadLetter {
    uint16_t code; // internal
    Box box;
    float confidence; // 0 to 100
    float stroke;     // width of the strokes in pixels, 0 unknown
    bool startsWord;
    bool underlined;
    float slant;                      // of its word, as measure_slant() tells it
    std::array<uint16_t, 2> others{}; // what else it may be; 0 nothing
    bool known = true;                // its word, or number, is in a list, as far as there is one
    float foot = 0;                   // as measure_foot() tells it
};

inline bool is_figure(const ReadLetter &letter) { return ChrIsDigit(letter.code); }

using ReadLine = std::vector<ReadLetter>;

struct ReadZone {
    int index;
    std::vector<ReadLine> lines;
};

// All that decides what is read of a page.
struct PageToRead {
    Bitmap bits;
    Shades shades;
    std::vector<ZoneJob> jobs;
    ReadingMode mode;
    bool operator==(const PageToRead &) const = default;
};

} // namespace reading
