// Which pixels of a scanned page are the ink of a rubber stamp, and which are black print.
//
// In colours the ink's own tells. As greys it lies between paper and print, and is even where a stroke is: the edge of a letter has
// such levels, too, but they change from pixel to pixel.
#pragma once

#include <cstdint>
#include <memory>

#include "IMG/pixel_rows.h"

enum class Ink : uint8_t { None, Black, Stamp, Other };

class StampInks {
public:
    virtual ~StampInks() = default;

    virtual void look_at(int y, Ink *line) = 0;
    // How much light the ink at a pixel leaves to what is below it; 0 where no stamp can be.
    virtual int light(int x, int y) = 0;
    // The grey level of the paper.
    virtual int paper() const = 0;
    // Whether the soft edges of large print may look like it.
    virtual bool is_grey() const = 0;
};

// Of a page of 8 or 24 bits; null where it has hardly any.
std::unique_ptr<StampInks> find_stamp_inks(const BitmapView &page, int depth);
