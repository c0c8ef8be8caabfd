// Words of Japanese, Chinese and Korean lines: what stands close together, and is read at once.
#pragma once

#include <tesseract/resultiterator.h>
#include <vector>

#include "pix.h"
#include "readers/read_piece.h"

namespace asian {

struct Word {
    reading::Box ink;
    reading::Box line;
    bool startsParagraph, startsLine;
    bool runsDown;
    float slope; // positive where the line sinks
    int middle;  // of its signs, across the line
    int height;  // of a full sign
};

struct SeenSign {
    char32_t code;
    reading::Box box; // across the line, with some paper
    int confidence;   // per cent
    bool startsWord;
};

struct Models {
    const reading::Model &own;
    const reading::Model *english; // for Latin letters where `own` knows none, else null
};

// Of a layout, in boxes of its picture, which is given in greys.
std::vector<Word> find_words(tesseract::ResultIterator &found, bool runsDown, Pix *grey);
std::vector<SeenSign> read_word(Pix *grey, const Word &word, const Models &models);

} // namespace asian
