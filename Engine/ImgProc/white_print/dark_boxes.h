// Dark boxes with white print on them: heading bars, heads of tables, framed notices, titles on photographs.
//
// Layout and recognition turn them over in their copies of a page, so that both see black text on white.
#pragma once

#include <memory>
#include <vector>

#include "ImgProc/white_print/dark_ground.h"

class DarkBoxes {
public:
    // Of a black-and-white page. The source is the grey or colour page that it was made of with this IMG_RESENH, or null.
    DarkBoxes(CImage *page, CImage *source, int32_t enhancement);

    bool empty() const { return grounds_.empty(); }
    // In the page or a copy of it. Around the head of a table a frame stays.
    void turn(CImage *page) const;
    // Whitens their boxes.
    void clear(CImage *page) const;
    std::vector<RECT> all() const;

private:
    void take(DarkGround &&ground);
    template <class IsNone>
    void add_light_titles(std::vector<DarkGround> titles, const CImage *page, IsNone is_none);
    void add_title(DarkGround &&title);
    // Of a page in black and white, and the page as it is read.
    void add_titles(CImage *cut, CImage *page);

    std::vector<DarkGround> grounds_;
};

// Layout and recognition of a page both ask for its boxes: those of the last pages are kept. The layout has the page in the
// size of its print (IMG/likely_resolution.h).
std::shared_ptr<const DarkBoxes> dark_boxes_of(CImage *page, CImage *source, int32_t enhancement);
// The same boxes for who has the page as it came, also where its layout was not asked for, or long ago.
std::shared_ptr<const DarkBoxes> dark_boxes_as_laid_out(CImage *page, CImage *source, int32_t enhancement);
