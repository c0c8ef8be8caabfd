// The threshold of one square cell of a grey page, from the histogram of its darkest pixels.
#pragma once

#include <cstdint>

struct CellRating {
    int threshold = 128;   // 1 to 255, or 0 for a cell that is all black
    int ink = 0;           // mean of the dark part
    int darkest = 0;       // hardly anything is darker
    int light = 255;       // mean of the light part
    int paper = 255;       // the same, or the mean of all when there is no contrast
    int pale = 0;          // a threshold for print paler than the rest; 0 where there is none
    int dark = 255;        // below it lies only black ink, where there is pale print
    int tint = 0;          // between print and white paper, what may be a darker ground; 0 where there is none
    int onTint = 0;        // the threshold for print on it
    bool contrast = false; // the cell holds something dark and something light
    bool even = false;     // one part is the ground of print, not the shades of a photograph
    bool faint = false;    // it would have contrast under the rule for faint print
    bool refined = false;  // a further split moved the threshold
};

struct RatingRules {
    int brightness = 50;      // 0 to 100: where the threshold lies between the dark and the light mean
    bool refineUpper = false; // split the light part again, as long as it has contrast of its own
    bool refineLower = false; // the same with the dark part
    bool faintPrint = false;  // a little contrast will do
};

CellRating rate_cell(const uint16_t histogram[256], const RatingRules &rules);
