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

// Whether most cells of a table have their text in the middle of their row. The table begins at `top`.
bool fills_rows_in_middle(const std::vector<TableRow> &rows, int top);

// Between the upper edge of a row, which is at `top`, and the text of a cell; 0 unknown.
int space_above(const std::vector<TextParagraph> &cell, int top);

int lines_in(const std::vector<TextParagraph> &cell);

// Of the lines of a row that is as high as on the page, per cent of single ones of that size in points.
int line_height_in(const TableRow &row, int size);

// How far the text of a column's cells stands from their edges, where it stands on that side.
struct CellSpaces {
    int left, right;
    bool operator==(const CellSpaces &) const = default;
};

// Of each column of a table that begins at `left`. Rows that join columns have no part in it.
std::vector<CellSpaces> spaces_in_columns(const std::vector<TableRow> &rows, int left);
