// Text blocks of a small page, found from the boxes of its letters alone.
//
// Letters that stand on one line become a block; blocks are then merged, split and completed by rules whose distances
// follow the resolution.
#pragma once

#include <vector>

#include "zovtypes.h"

struct PageInches { // parts of an inch in pixels
    int width, height;
    int xres, yres;

    int across(int part) const { return xres / part; }
    int down(int part) const { return yres / part; }
    int points_down(int points) const { return points * yres / 72; }
};

struct LetterBox : RECT {
    enum State { Free, Excluded, Taken };
    State state = Free;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

struct LetterBlock : RECT {
    bool active = true;
    std::vector<int> letters; // from left to right

    int width() const { return right - left; }
    int height() const { return bottom - top; }
};

class TextBlocks {
public:
    TextBlocks(std::vector<LetterBox> letters, const PageInches &inches);

    // False when the page holds too many lines to be divided this way.
    bool find();
    const std::vector<LetterBlock> &blocks() const { return blocks_; }
    const std::vector<LetterBox> &letters() const { return letters_; }

private:
    using Letters = std::vector<int>;

    // Lines (text_block_lines.cpp).
    bool build_lines();
    int next_seed(int from) const;
    bool is_seed(const LetterBox &letter) const;
    Letters letters_beside(int seed) const;
    Letters piece_with(int seed, Letters line) const;
    Letters on_band(const Letters &line) const;
    Letters without_stacked(const Letters &line) const;
    bool near_border(const RECT &box) const;

    // Blocks (text_blocks.cpp).
    void take(LetterBlock &block, int letter);
    void merge(int a, int b);
    void tidy();
    int overlapped(const RECT &rect) const;
    bool take_if_apart(int block, int letter);
    void take_inner_letters();
    void take_inner_blocks();
    void take_overlapping_letters();
    void join_overlapping();
    void join_group(const std::vector<int> &group);
    bool join_corner(int hub, int a, int b);
    bool take_neighbours();
    bool join_side_by_side();
    void take_accents();
    void split_columns();
    void take_specks();
    void drop_unlikely();

    std::vector<LetterBox> letters_; // by their bottoms
    PageInches inches_;
    std::vector<LetterBlock> blocks_; // by their bottoms
};
