// Letters, words, rows and columns of lines as they are measured. Nothing is decided here, and no page is known.
//
// FindWords and FindSingleWords make words of the letters in a rectangle. PageWords (page_words.h) knows those of a page and their
// neighbours, PageRows (rows.h) the rows that they stand in, Column (column.h) the lines of some of them.
#pragma once

#include <vector>

#include "DECOMP/words/column_pair.h"
#include "DECOMP/words/page_words.h"
#include "decomp.h"

class CImage;

namespace decomp {

// Letters that stand side by side on one text line. What is called a word here may be a run of words with ordinary spaces
// between them; a wider gap always ends it.
struct WordsFound {
    std::vector<DECOMPSEGM> words; // by bottom edge
    bool fixedPitch = false;       // typewriter text
    int pictureLikeness = 0;       // above 5 the area is rather a picture
};

// The area is clipped to the image. Without judgePicture the likeness stays 0 and the call is faster.
WordsFound FindWords(CImage &image, const RECT &area, bool judgePicture);

// Words between two spaces, each as high as the line around it. FindWords takes a whole line for one where the area
// does not look typewritten, which another scan of the page may.
std::vector<RECT> FindSingleWords(CImage &image, const RECT &area);

} // namespace decomp
