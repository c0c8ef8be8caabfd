// The words of a page, their neighbours on the line and their rows, found once, before anything is joined.
//
// Blocks come and go with every round of smearing, and with every scan of the same sheet. Where a word stands and what
// stands beside it hardly changes, so what is to be steady is decided here.
#pragma once

#include <vector>

#include "DECOMP/words/rows.h"
#include "rects.h"

namespace decomp {

struct PageWord {
    RECT rect{};
    int before = -1, behind = -1; // the nearest words on the same line
};

class PageWords {
public:
    PageWords() = default;
    explicit PageWords(std::vector<RECT> words);
    // Single ones of which some were joined, but none across gutters.
    PageWords(std::vector<RECT> words, const PageWords &single, std::vector<RECT> gutters);

    bool empty() const { return words_.empty(); }
    int count() const { return int(words_.size()); }
    const PageWord &operator[](int i) const { return words_[size_t(i)]; } // by top
    auto begin() const { return words_.begin(); }
    auto end() const { return words_.end(); }
    int height() const { return height_; } // of a usual word
    const RECT &area() const { return area_; }
    int space() const { return space_; }  // between the words of a text; typewriters leave more than a letter is high
    bool typed() const { return typed_; } // with spaces as wide as letters
    int least_gutter() const { return typed_ ? wide() : 0; } // elsewhere gutters may be as narrow as a space
    // White that is no space.
    int wide() const
    {
        constexpr int OF_HEIGHT = 3, OF_SPACE = 11; // halves of a usual word's height, fifths of the usual space
        return std::max(OF_HEIGHT * height_ / 2, OF_SPACE * space_ / 5);
    }
    // White that may part two columns of a table where all its rows leave it free.
    int between_columns() const { return std::max(height_ / 2, 3 * space_ / 2); }
    int step() const { return step_; } // from a word to the one below, in hundredths of its height; 0 for none

    // Calls visit(word) for the words that have a row in common with top..bottom, until it answers false.
    template <class Visit>
    void each_between(int top, int bottom, Visit visit) const
    {
        const auto from = std::lower_bound(words_.begin(), words_.end(), top - tallest_,
                                           [](const PageWord &word, int y) { return word.rect.top < y; });
        for (auto word = from; word != words_.end() && word->rect.top < bottom; ++word)
            if (word->rect.bottom > top && !visit(*word))
                return;
    }
    bool any_in(const RECT &) const;
    std::vector<RECT> in(const RECT &) const;      // all that lie between its sides, and at least half in its rows
    const PageRows &rows() const { return rows_; } // of the whole page
    const std::vector<RECT> &gutters() const { return gutters_; } // alleys_in_indexes.cpp
    // White as wide as a word is high parts two fields.
    PageRows rows_of(Words some) const { return {std::move(some), std::max(height_, least_gutter())}; }

    // From a word on to the left or to the right, as far as the spaces of a text go, and not past a word that ends its
    // line.
    struct Line {
        RECT rect{};
        int beyond = -1; // the word on the other side of the gap that ends it; -1 for none
    };
    Line line_before(int word, const std::vector<bool> &ends) const { return line(word, &PageWord::before, ends); }
    Line line_behind(int word, const std::vector<bool> &ends) const { return line(word, &PageWord::behind, ends); }

private:
    void join_neighbours();
    int usual_space() const;
    int usual_step() const;
    Line line(int word, int PageWord::*next, const std::vector<bool> &ends) const;

    std::vector<PageWord> words_;
    int height_ = 0, tallest_ = 0, space_ = 0, step_ = 0;
    bool typed_ = false;
    RECT area_{};
    PageRows rows_;
    std::vector<RECT> gutters_;
};

} // namespace decomp
