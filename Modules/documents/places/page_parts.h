// The parts of a page, one below the other or side by side.
#pragma once

#include <vector>

#include "document.h"

struct Piece {
    const TextBlock *block;
    RECT rect; // on paper, twips
};
using Pieces = std::vector<Piece>;

struct Parting {
    std::vector<Pieces> parts;
    bool sideBySide;
};

// Of pieces in reading order, more than one. What overlaps stands one below the other.
Parting part_page(const Pieces &pieces);

RECT around(const Pieces &pieces);

RECT in_twips(const RECT &rect, int resolution);

// What is to be seen of the page, in its order.
Pieces pieces_of(const std::vector<TextBlock> &page, int resolution);

// A panel with all that stands on it, in the place of one piece whose block holds nothing itself.
struct PanelPart {
    const Panel *panel;
    RECT rect; // on paper, twips
    Pieces pieces;
    TextBlock block{};
};

// Those that text of their column stands above and below, and that nothing else touches: they move with it.
std::vector<PanelPart> find_panel_parts(const TextPage &page);

// Finds the text that fills columns of equal width and height, and notes it in the blocks: it goes on from one to the next.
void find_text_columns(std::vector<TextBlock> &page, int resolution);
