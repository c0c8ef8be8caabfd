// What lies beneath the print of a grey page: paper, panels and marks, in squares of a fortieth of an inch.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "img.h"

class PageGrounds {
public:
    static constexpr int PER_INCH = 40; // squares
    static constexpr int PAPER = 100;   // shares of the paper's level around a square are told in per cent
    static constexpr int SAME_SHADE = 3;
    using Levels = std::vector<uint8_t>; // of squares, line by line

    explicit PageGrounds(CImage *page);

    const RECT &all() const { return all_; }
    size_t at(int x, int y) const { return size_t(y * all_.right + x); }
    int level(int x, int y) const { return levels_[at(x, y)]; }
    int share(int x, int y) const { return shares_[at(x, y)]; }
    int share_of_page(int x, int y) const { return PAPER * level(x, y) / lightest_; } // of the usual paper's level
    bool has_print(int x, int y) const { return print_[at(x, y)]; }
    bool has_shade(int shade, int x, int y) const;

    // How many squares have about this share.
    int count(int share, int reach = SAME_SHADE) const;

    // The lightest or the darkest of each square and its neighbours.
    Levels lightest_near(const Levels &levels, int reach) const;
    Levels darkest_near(const Levels &levels, int reach) const;

private:
    Levels look_at(CImage *page, int size);
    Levels paper_around() const;

    RECT all_;
    Levels levels_, shares_, print_;
    int lightest_ = 255;                  // level of the page's paper
    std::array<int, PAPER + 1> counts_{}; // of squares with each share
};

// Pixels of a square's side.
int square_size(const CImage &page);
