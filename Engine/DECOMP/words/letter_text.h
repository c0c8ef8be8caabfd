// The letters of a rectangle and the words that they make while FindWords works.
//
// Both tables are sorted by bottom edge, so a search for what shares rows with a rectangle stops at the first record
// beyond it. Joining two words keeps that order: the one that reaches lower takes the other.
#pragma once

#include <vector>

#include "rects.h"

namespace decomp {

enum LetterState : uint8_t { FREE, AT_BORDER, IN_WORD }; // AT_BORDER: large and at the edge of the page

struct Letter { // a connected component
    RECT rect{};
    LetterState state = FREE;
};

struct Word {
    RECT rect{};
    std::vector<int> letters; // by left edge
    bool active = true;
    int count() const { return int(letters.size()); }
};

struct LetterText {
    int pageWidth = 0, pageHeight = 0;
    int xres = 300, yres = 300;
    std::vector<Letter> letters; // by bottom, then top
    std::vector<Word> words;
    std::vector<RECT> specks; // too small for letters, by bottom

    // Adds a letter to a word, whose rectangle is left to the caller.
    void insert(Word &, int letter);
    // The number of active words that overlap a rectangle.
    int words_over(const RECT &) const;
};

// Distances between the middles of neighbouring letters.
class LetterPitch {
public:
    void add_chain(const std::vector<int> &distances);
    // The distance that most letters keep, 0 when they keep none.
    int find(int xres) const;

private:
    int histogram_[128] = {};
    int count_ = 0;
    int chains_ = 0, sum_ = 0;
};

// Makes words of all letters. With a pitch, narrow letters further apart than one and a half of it are not neighbours.
void ChainLetters(LetterText &, int pitch, LetterPitch *);

// Joins words with what belongs to them: accents, hyphens, letters that were left over.
void JoinWords(LetterText &);

} // namespace decomp
