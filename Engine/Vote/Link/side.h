// One engine's side of a stretch that two engines read in different orders.
//
// Its objects are cut into fragments, runs that surely belong together. An ordering moves whole fragments; the lines are
// those that the present order makes.
#pragma once

#include <vector>

#include "qvkit/voteexperts.h"

namespace voting::link {

constexpr uint8_t ENDS = VOTE_WORD_END | VOTE_LINE_END;

// A rectangle that may also be empty or turned inside out.
struct Box {
    int32_t left = 0, top = 0, right = 0, bottom = 0;

    Box() = default;
    Box(int32_t left, int32_t top, int32_t right, int32_t bottom) : left(left), top(top), right(right), bottom(bottom)
    {
    }
    Box(const CVRect &rect) : Box(int32_t(rect.left), int32_t(rect.top), int32_t(rect.right), int32_t(rect.bottom)) {}
    Box(const CVoteObj &object) : Box(CVRect(object)) {}

    int32_t width() const { return right - left; }
    int32_t height() const { return bottom - top; }
    int64_t area() const { return empty() ? 0 : int64_t(width()) * height(); }
    bool empty() const { return left >= right || top >= bottom; }
    Box shared(const Box &other) const;
    Box united(const Box &other) const;      // an empty one adds nothing
    int32_t overlap(const Box &other) const; // in height, negative when apart
};

} // namespace voting::link

class CFragment {
public:
    enum Status : uint8_t {
        OPEN,
        LINKED,   // settled with its partners
        CHECKED,  // stays where it is
        DOUBTFUL, // stays, but is no partner for others
        DELETED,
        INSERTED // stands for objects of the other side
    };

    bool gone() const { return status == DOUBTFUL || status == DELETED; }
    bool present() const { return status != DELETED && status != INSERTED; }
    uint32_t end() const { return first + count; }

    voting::link::Box box;
    uint32_t first = 0, count = 0;
    uint32_t sourceFirst = 0, sourceCount = 0; // of an inserted one
    uint8_t before = 0, after = 0;             // word and line ends on both sides
    bool setBefore = false, setAfter = false;  // they come from the other side
    differin_t difference = 0;
    Status status = OPEN;
};

namespace voting::link {

// Places in a side's list of fragments.
using Group = std::vector<uint32_t>;

class Side {
public:
    Side(const CGetVSync &view, uint32_t part, const CVoteRes &result);

    // ---- objects ----
    const CVoteRes &result() const { return *result_; }
    const CVSyncArray &links() const { return *links_; }
    uint32_t first() const { return first_; } // the objects of the stretch
    uint32_t end() const { return end_; }
    bool has_partner(uint32_t object) const { return links_->GetSyncNum(object); }
    uint32_t first_partner(uint32_t object) const { return *links_->GetFirstItem(object); }
    uint32_t last_partner(uint32_t object) const { return links_->items[links_->ranges[object + 1].first - 1]; }
    // The nearest object before this one that has partners, or VOTE_NONE.
    uint32_t anchor(uint32_t object) const;
    CVStrI text(const CFragment &fragment) const { return result_->GetStringIndex(fragment.first, fragment.count); }
    const uint16_t *codes(const CVStrI &text) const { return result_->GetString(text); }
    uint16_t code(uint32_t object) const { return result_->GetVoteString()[(*result_)[object].start]; }
    uint32_t length(uint32_t object) const { return (*result_)[object + 1].start - (*result_)[object].start; }
    bool is_reject(const CFragment &fragment) const;
    bool is_good_word(uint32_t object) const; // the word that holds it: known, or read by both

    // ---- fragments ----
    std::vector<CFragment> fragments;
    // Where the fragment with an object is, or VOTE_NONE.
    uint32_t holder(uint32_t object) const;
    // Adds the fragments that a fragment of the other side is linked with, the last one first; false when the group stays
    // empty.
    bool connect(const Side &other, const CFragment &fragment, Group &group) const;
    Box box_of(const Group &group) const;
    uint32_t largest(const Group &group) const;                // the first one of equal ones
    void settle(const Group &group, CFragment::Status status); // those that are open

    // ---- lines ----
    // The lines that the present order forms, in the numbers of the page's lines.
    void findLines();
    uint32_t firstLine() const { return firstLine_; }
    uint32_t lastLine() const { return lastLine_; } // before any change
    uint32_t lineIndex(uint32_t fragment) const;
    bool lineBox(int64_t line, Box &box) const; // false: there is none
    // Whether a fragment lies clearly on its own line, apart from the lines around it.
    bool isSureOfLine(uint32_t fragment) const;
    // Whether it reaches from its own line into one of the neighbours.
    bool straddles(uint32_t fragment) const;
    // Lines of the page as the engine read them.
    uint32_t pageLine(uint32_t object) const; // from the stretch's first line on
    uint32_t pageLines() const { return uint32_t(lineStarts_->size()); }
    uint32_t pageLineStart(uint32_t line) const { return (*lineStarts_)[line]; }
    Box pageLineBox(uint32_t line) const { return (*lineRects_)[line]; }

    // Line ends between fragments where the next one lies further left, word ends where a gap is wide.
    void correctLineEnds();
    void correctWordEnds();

private:
    // The mean upper and lower edge of a line's letters.
    struct Band {
        int32_t top, bottom;
        int32_t height() const { return bottom - top; }
    };

    void collect();
    bool continues(const CFragment &fragment, uint32_t last, uint32_t next) const;
    Band bandOf(const std::vector<uint32_t> &objects) const;
    int64_t lineOfObject(uint32_t object) const;
    bool lines_cover(uint32_t a, uint32_t b) const;
    void addObjects(std::vector<uint32_t> &objects, uint32_t first, uint32_t end) const;

    const CVoteSync *sync_;
    const CVoteRes *result_;
    const CVSyncArray *links_;
    const std::vector<uint32_t> *lineStarts_;
    const std::vector<CVRect> *lineRects_;
    uint32_t first_ = 0, end_ = 0;
    uint32_t firstLine_ = 0, lastLine_ = 0;
    uint32_t linesStart_ = 0, linesEnd_ = 0; // objects of the lines that the stretch touches
    std::vector<Box> lines_;
    std::vector<Band> bands_; // of the line before, of these lines, and of the line behind them
};

// ---- characters ----

bool is_mark(const uint16_t *codes, uint32_t length); // nothing but small punctuation and rejected letters
bool is_quote(uint16_t code);
bool is_tall(uint16_t code); // reaches over its neighbours
bool follows_initial(uint16_t code);
bool is_ligature(const uint16_t *codes, uint32_t length);
bool may_lose_accent(uint16_t code, uint8_t language); // its dot or accent may be read as a sign of its own

} // namespace voting::link
