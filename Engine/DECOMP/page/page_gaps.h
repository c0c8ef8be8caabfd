// The white between words that are neighbours on a line, found once for a page (Context::gaps).
//
// Gaps below each other that share a strip of white make a run: columns stand beside it, or the fields of a table. Which, the
// searches tell that ask for runs: alleys.cpp knows prose, column_pairs.cpp asks the rule for all others.
#pragma once

#include <vector>

#include "DECOMP/words/words.h"
#include "Ground/stop_point.h"

namespace decomp {

struct Context;

constexpr int FARTHEST_LINE = 3; // heights of a letter from one line of a column to the next

// As high as both together.
inline RECT GapBetween(const RECT &left, const RECT &right)
{
    return {left.right, std::min(left.top, right.top), right.left, std::max(left.bottom, right.bottom)};
}

struct WordGap {
    RECT white{};
    int before, behind; // the words
};

struct GapRun {
    std::vector<size_t> gaps; // from top to bottom
    RECT strip{};             // the white that they share
};

struct RunLimits {
    int narrowest; // strip
    int farthest;  // white between two gaps
    const std::vector<bool> *ends =
        nullptr; // of lines, by word: where they are known, lines may lead farther down to a gap
};

class PageGaps {
public:
    PageGaps() = default;
    explicit PageGaps(const Context &); // between Context::words
    // Also between words of lines that do not stand level, as in columns whose headings and paragraphs have other room.
    static PageGaps OfUnevenLines(const Context &);

    int least() const { return least_; } // the width of a gap: gutters may be as narrow as a space
    size_t count() const { return gaps_.size(); }
    const WordGap &operator[](size_t gap) const { return gaps_[gap]; } // by top

    // Runs of gaps that are not taken yet. What is accepted takes its gaps.
    template <class Accept>
    std::vector<GapRun> runs(std::vector<bool> &taken, const RunLimits &limits, Accept accept) const
    {
        std::vector<GapRun> found;
        for (size_t first = 0; first < count(); ++first) {
            stop_point();
            if (taken[first])
                continue;
            GapRun run = run_from(first, taken, limits);
            if (!accept(run))
                continue;
            for (const size_t gap : run.gaps)
                taken[gap] = true;
            found.push_back(std::move(run));
        }
        return found;
    }

private:
    PageGaps(const Context &, bool uneven);
    GapRun run_from(size_t first, const std::vector<bool> &taken, const RunLimits &) const;
    bool goes_on(const GapRun &, const WordGap &next, const RunLimits &) const;
    bool lines_lead(int from, const RECT &to) const;

    const PageWords *words_ = nullptr;
    int height_ = 1; // of a usual word
    int least_ = 1;
    std::vector<WordGap> gaps_;
};

} // namespace decomp
