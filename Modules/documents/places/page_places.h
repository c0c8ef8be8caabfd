// Where the parts of a page stand in a document that looks like the page.
//
// A page is parted again and again: into parts one below the other, and those into parts side by side. So text above pushes
// down what is below when somebody adds a line, and nothing else. Distances are told as a document needs them, from the
// end of one part to the beginning of the next; all lengths are twips.
#pragma once

#include "document.h"

struct PlacedPart;

struct PlacedColumn {
    int left = 0, right = 0; // from the paper's edge
    std::vector<PlacedPart> parts;
    bool begins = false; // of a text in columns: a paragraph begins it, and there is room to keep it there
};

struct PlacedPart {
    // One of the three: a paragraph, a block that is a table, a picture or a ruling line, or columns side by side.
    const TextParagraph *paragraph = nullptr;
    const TextBlock *block = nullptr;
    std::vector<PlacedColumn> columns{};
    bool flows = false;           // columns of one text, which goes on from one to the next
    const Panel *panel = nullptr; // a single column stands on it
    int height = 0;               // of the panel, or the block

    int space = 0;           // above it
    int top = 0;             // of a table or a picture, from the paper's edge
    int left = 0, right = 0; // how far inside its column
    int firstIndent = 0;     // of its first line
    int lineHeight = 100;    // per cent of single lines
    int letterWidth = 100;   // per cent of the document's fonts
    int letterSize = 100;    // per cent of what it has on the page
};

struct PagePlaces {
    PlacedColumn text;
    // Addresses and page numbers at the foot of the paper. They stay there whatever becomes of the text.
    struct Foot {
        PlacedColumn column;
        int top, bottom; // from the paper's edge
    };
    std::vector<Foot> foot;
    int end = 0;                         // of the text above it, from the paper's edge
    std::vector<const Panel *> panels{}; // that stay where they were: no text moves them
};

// What may be done where text needs more room than on the page.
enum class Squeeze { LINES, LINES_AND_PRINT };

// `text`: the paper inside the document's margins.
PagePlaces place_parts(const TextPage &page, const RECT &text, Squeeze squeeze = Squeeze::LINES_AND_PRINT);
