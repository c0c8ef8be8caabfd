// From the zones of a page to their letters.
//
// The road goes through four rooms, each of which decides one thing:
//
//   lines        Which ink makes a line of text, how the line runs, and how large its letters are.
//   readers      What stands in the picture of a line: the networks and other readers, the languages, and who drives them.
//   print        Which ink belongs to which letter, and how it is printed: its size, weight and slant, with serifs or without.
//   around_text  What is no letter: the cells of tables, frames, boxes to tick, leaders, drawings. It is taken out of a zone
//                before its lines are found, and put back when they are read.
//
// Five more correct what was read, each one kind of mistake; corrections.h is their guide.
#pragma once

#include "chr.h"
#include "lines/shades.h"
#include "print/place.h"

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

// Whether a zone that takes these characters passes over letters or digits.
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

// The reading of a page. It begins at once, while the caller goes on; `ahead`: but other pages go first.
class PageReading {
public:
    PageReading(PageToRead page, std::shared_ptr<ReaderPool> readers, bool ahead);
    ~PageReading(); // waits for what is just being read
    PageReading(const PageReading &) = delete;
    PageReading &operator=(const PageReading &) = delete;

    const PageToRead &page() const { return page_; }
    // The zones in the order of the jobs. watch() is called on the calling thread while the page is read; when it
    // answers false the reading ends and the result is not complete.
    std::vector<ReadZone> finish(const std::function<bool(double done)> &watch);

private:
    struct Work;
    const PageToRead page_;
    const std::shared_ptr<ReaderPool> readers_;
    const std::unique_ptr<Work> work_;
};

} // namespace reading
