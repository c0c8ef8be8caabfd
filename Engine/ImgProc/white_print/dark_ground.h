// A dark ground and the white print on it, pixel by pixel: a bar may go on in a shorter line, lie askew or have round
// corners, and letters may touch its sides.
#pragma once

#include <vector>

#include "ImgProc/black_white/bit_plane.h"
#include "img.h"

constexpr int WORN_SIDE = 2; // pixels by which the sides of a ground may differ from a straight line

struct DarkGround {
    RECT box{};           // around all its pixels; empty for none
    RECT area{};          // of the page, which the planes show; its left side is that of a byte
    BitPlane ground{};    // with the print
    BitPlane print{};     // black on white
    int64_t pixels = 0;   // of the ground
    int64_t light = 0;    // of these, in the black-and-white page
    double cutSides = 0;  // share of its sides that print covers
    double filled = 1;    // share of what they enclose that belongs to it
    bool isTitle = false; // on a photograph

    void clear_print(const RECT &onPage);
    // In the page or a copy of it.
    void turn(const BitmapView &page) const;
    // Finds the print anew in the grey page that a black-and-white one was made of. True when it is darker than the ground:
    // of a middle tint the page's thresholds may leave nothing but black.
    bool read(CImage *source, const CImage *page, int32_t enhancement, bool mayBeDarker = true);
    // Copies have white dust on black.
    void clear_dust(int resolution);
};

// What hangs together in black with that of the cells, no further than a cell away from them, and the white strokes in it.
// A white line from side to side parts two grounds.
std::vector<DarkGround> find_grounds(const BitmapView &page, const std::vector<RECT> &cells, int cell, int resolution);

// All of a rectangle, as it lies on a photograph.
DarkGround whole_ground(const BitmapView &page, const RECT &box);
