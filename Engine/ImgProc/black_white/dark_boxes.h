// Dark boxes with white print on them: heading bars, heads of tables, framed notices, titles on photographs.
//
// Layout and recognition turn them over in their copies of a page, so that both see black text on white.
#pragma once

#include <memory>
#include <vector>

#include "img.h"

struct DarkBox {
    RECT inside;  // dark from side to side, but for the print
    RECT outside; // with worn sides and rounded corners
};

class DarkBoxes {
public:
    // Of a black-and-white page. The source is the grey or colour page that it was made of with this IMG_RESENH, or null.
    DarkBoxes(CImage *page, CImage *source, int32_t enhancement);

    bool empty() const { return black_.empty() && tinted_.empty(); }
    // In the page or a copy of it. Around the head of a table a frame stays.
    void turn(CImage *page) const;
    // Whitens the boxes.
    void clear(CImage *page) const;
    std::vector<DarkBox> all() const;

private:
    bool take_parts(CImage *page, const DarkBox &box);

    std::vector<DarkBox> black_, tinted_;
    std::unique_ptr<CImage> cut_; // shows the tints as black
};
