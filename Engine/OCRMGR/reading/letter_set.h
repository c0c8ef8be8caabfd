// Letters of one engine while several read the same zones.
//
//   std::vector<LETTER> letters;
//   LetterSet set(letters);                       // for this thread, as long as it lives
//   engine.Recognize(image, &statistics, GCollectLettersVote);
//
// They stay as the engine gave them, in pixels of the recognition image.
#pragma once

#include <vector>

#include "ocr.h"

class LetterSet {
public:
    explicit LetterSet(std::vector<LETTER> &letters);
    ~LetterSet();
    LetterSet(const LetterSet &) = delete;
    LetterSet &operator=(const LetterSet &) = delete;

private:
    std::vector<LETTER> *previous_;
};
