// The characters of a page, linked into text lines, to tell how the page lies.
//
// Characters are the boxes of connected components. They are seen along the text: for a page whose lines run
// vertically everything is exchanged, x for y and width for height, when the lines are found.
#pragma once

#include <cmath>
#include <vector>

#include "img.h"

struct Glyph {
    int x, y; // centre
    int width, height;
    int id = 0;                   // the same for both directions of reading
    int next = -1, previous = -1; // in its line, by index
    int length = 0;               // of the line, on its first glyph

    RECT box() const { return {x - width / 2, y - height / 2, x + (width + 1) / 2, y + (height + 1) / 2}; }
};

// Resolutions along and across the text. Sizes are given in parts of an inch.
struct TextScale {
    int along, across;

    int normalized_width(int width) const { return width * acrossRatio_; }
    int normalized_height(int height) const { return height * alongRatio_; }
    int height_along(int height) const { return height * alongRatio_ / acrossRatio_; }
    TextScale exchanged() const { return TextScale(across, along); }

    TextScale(int alongDpi, int acrossDpi);

private:
    int alongRatio_, acrossRatio_;
};

struct TextLine {
    int left, right, bottom, height;
    int first; // glyph
    bool used = false;
};

class LinedGlyphs {
public:
    LinedGlyphs(std::vector<Glyph> glyphs, TextScale scale);

    // Links neighbours into lines that slope by so much per mille.
    void link(int slope);
    // Per mille; false when the lines do not tell or disagree. Lines that fan out, as on a page seen from the side, may all
    // fall the same way; those that were linked along a guess always do.
    bool estimate_slope(int &slope, bool mayFan);
    // Takes the slope out of the glyphs' places.
    void level(int slope);

    const std::vector<Glyph> &glyphs() const { return glyphs_; }
    const TextScale &scale() const { return scale_; }
    // Parts of the page slope differently.
    bool uneven() const { return uneven_; }
    // There are lines, but they have no slope in common.
    bool torn() const { return torn_; }

private:
    int find_neighbour(int index, int slope) const;
    void count_lines();
    double refine(double slope, int strictness) const;
    struct PairSum {
        double across = 0, along = 0;
        int count = 0;
    };
    void add_pairs(const Glyph &glyph, double slope, int strictness, PairSum &sum) const;

    struct LineSlope {
        double slope;
        int first, last; // where the line lies
    };
    bool fits_page(const std::vector<LineSlope> &lines, double slope) const;

    std::vector<Glyph> glyphs_; // from left to right
    TextScale scale_;
    bool uneven_ = false, torn_ = false;
};
