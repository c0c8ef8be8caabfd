// A dark ground and the white print on it, pixel by pixel: a bar may go on in a shorter line, lie askew or have round
// corners, and letters may touch its sides.
#pragma once

#include <memory>
#include <vector>

#include "ImgProc/pixel_rows.h"
#include "img.h"

struct DarkGround {
    RECT box{};                       // around all its pixels; empty for none
    RECT area{};                      // of the page, which the images show; its left side is that of a byte
    std::shared_ptr<CImage> ground{}; // with the print
    std::shared_ptr<CImage> print{};  // black on white
    int64_t pixels = 0;               // of the ground
    int64_t light = 0;                // of these, in the black-and-white page
    double cutSides = 0;              // share of its sides that print covers
    double filled = 1;                // share of what they enclose that belongs to it

    // In the page or a copy of it; its first pixel is that of a byte.
    void turn(const BitmapView &page, POINT origin = {}) const;
    // Finds the print anew in the grey page that a black-and-white one of this size was made of.
    void read(CImage *source, SIZE page, int32_t enhancement);
};

// What hangs together in black with that of the cells, no further than a cell away from them, and the white strokes in it.
// A white line from side to side parts two grounds.
std::vector<DarkGround> find_grounds(const BitmapView &page, const std::vector<RECT> &cells, int cell, int resolution);

// All of a rectangle, as it lies on a photograph.
DarkGround whole_ground(const BitmapView &page, const RECT &box, int resolution);
