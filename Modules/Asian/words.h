// Words of Japanese, Chinese and Korean lines: what stands close together, and is read at once.
#pragma once

#include <tesseract/resultiterator.h>
#include <vector>

#include "page.h"
#include "pix.h"
#include "read_piece.h"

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

// Of a layout, in boxes of its picture.
std::vector<Word> find_words(tesseract::ResultIterator &found, bool runsDown);
// The picture in greys.
std::vector<SeenSign> read_word(Pix *grey, const Word &word, const reading::Model &model);

} // namespace asian
