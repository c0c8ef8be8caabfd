// How many lines a paragraph takes in a document.
#pragma once

#include <vector>

#include "document.h"

class LineBreaks {
public:
    // `size` in points, 0 for its own.
    explicit LineBreaks(const TextParagraph &paragraph, int size = 0);

    // Within a column of that width, the first line further in, with letters of some per cent of their width; twips.
    int lines(int width, int firstIndent, int letterWidth) const;

    int widest_word() const;  // twips
    int longest_line() const; // where none is broken

    // The width of letters, near the given one, with which the text takes as many lines as wanted.
    int fitting_width(int lines, int width, int firstIndent, int letterWidth) const;

private:
    struct Word {
        int64_t width, space, hyphen; // thousandths of a twip; the latter when the line ends there
        bool endsLine;
    };
    std::vector<Word> words_; // or parts of them that a line may end behind
};
