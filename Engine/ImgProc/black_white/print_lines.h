// The test for print: letters of like height stand side by side on a common line, and such lines fill their area.
//
// The specks of a photograph, a screen or a drawing may have the size of letters, and many are as even. They do not
// stand in lines: of a dark photograph's specks hardly one in a hundred does, of worn white print four in five.
#pragma once

#include <vector>

#include "rects.h"

struct PrintLines {
    int letters = 0; // all that were given
    int inLines = 0; // that stand in lines of three and more
    int rows = 0;    // that those lines cover
    struct Line {
        RECT rect{};
        int letters = 0;
    };
    std::vector<Line> lines; // from left to right

    explicit PrintLines(std::vector<RECT> letters);

    // Lines of one size below each other, and the words of one line.
    struct Text {
        RECT rect{};
        int letters = 0;
        int height = 0; // of a line
    };
    std::vector<Text> texts() const;
};
