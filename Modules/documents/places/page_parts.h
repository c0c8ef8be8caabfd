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

constexpr int SAME_EDGE = 100;      // twips; edges so near each other are meant to be one
constexpr int LOWEST_COLUMN = 4000; // twips; what is lower is no column of text

// Boxes around text may touch each other a little.
bool is_beside(const RECT &a, const RECT &b);

// What is to be seen of the page, in its order.
Pieces pieces_of(const std::vector<TextBlock> &page, int resolution);

// Takes out what stands apart from all else near the lower edge of the paper, which is so high; twips.
Pieces take_foot(Pieces &pieces, int paper);

// A panel with all that stands on it, in the place of one piece whose block holds nothing itself.
struct PanelPart {
    const Panel *panel;
    RECT rect; // on paper, twips
    Pieces pieces;
    TextBlock block{};
};

// Those that text of their column stands above and below, and that nothing else touches: they move with it.
std::vector<PanelPart> find_panel_parts(const TextPage &page);
