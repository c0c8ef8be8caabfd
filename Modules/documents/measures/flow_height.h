// How high the flowing text of a page gets in a document, so that a writer can set it a little smaller rather than let its last
// lines go to another sheet.
#pragma once

#include <vector>

#include "line_breaks.h"

class FlowHeight {
public:
    struct Text {
        LineBreaks breaks;
        int width, firstIndent = 0;    // twips
        int lineHeight = 0, space = 0; // and above it
    };
    using Cell = std::vector<Text>;

    void add(Text text) { rows_.push_back({{std::move(text)}}); }
    void add_row(std::vector<Cell> cells) { rows_.push_back(std::move(cells)); }
    void add_picture(int height) { pictures_ += height; }

    // With letters, spaces and pictures of that size, per cent; twips.
    int height(int size) const;

private:
    std::vector<std::vector<Cell>> rows_;
    int64_t pictures_ = 0;
};
