// The steps of the despeckle chain on plain bitmaps: finding noisy blocks, judging them, cleaning them.
//
// The block map is an 8-bit bitmap with one byte for every 8 by 8 pixels of the page.
#pragma once

#include "IMG/pixel_rows.h"

// A block's byte while the chain decides...
enum {
    BlockMarked = 1,      // holds specks or dither
    BlockThinPixels = 63, // later: how many thin pixels it holds
    BlockDithered = 64,   // holds mostly dither
    BlockFlagged = 128    // lies in a marked area
};
// ...and at the end.
enum { BlockClean = 0, BlockLight = 1, BlockStrong = 2 };

void mark_noise(const BitmapView &map, const BitmapView &page);
void keep_majority(const BitmapView &map);      // of 3 by 3 blocks; marks become flags
void keep_wide_majority(const BitmapView &map); // of 5 by 5 blocks
void spread_flags(const BitmapView &map);
// Adds to every flagged block the number of its thin pixels. False when no block is flagged.
bool count_thin_pixels(const BitmapView &map, const BitmapView &page);
// Turns the counts into classes. False when every block is clean.
bool class_blocks(const BitmapView &map);

// The cleaning filters change only blocks of one class. With a mask (1 bit, the page's size) the filters tell
// there which pixels of these blocks fall away.
//
// In light blocks: 2 by 2 erosion and opening.
void clean_lightly(const BitmapView &map, const BitmapView &page, const BitmapView *mask);
void open_lightly(const BitmapView &map, const BitmapView &page, const BitmapView *mask);
// In strong blocks: 3 by 3 erosion and opening.
void clean_strongly(const BitmapView &map, const BitmapView &page, const BitmapView *mask);
void open_strongly(const BitmapView &map, const BitmapView &page, const BitmapView *mask);

// Any 3 by 3 filter by its table of 512 entries: in blocks of class 1 it sets the pixels, or, when counting, adds
// the black results to the bytes of flagged blocks.
void filter_blocks(const BitmapView &map, const BitmapView &page, const BitmapView *mask, const uint8_t *table,
                   bool counting);
void filter_page(const BitmapView &page, const uint8_t *table);
