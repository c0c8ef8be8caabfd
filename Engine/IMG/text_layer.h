// The text layer of a page that came out of a PDF file. An image owns the one that it carries.
#pragma once

#include <vector>

#include "img.h"
#include "zovcore.h"

inline void free_text_layer(PDFINFO *layer)
{
    if (!layer)
        return;
    ZovMemFree(layer->letters);
    ZovMemFree(layer->fonts);
    delete layer;
}

// A page is turned by a quarter or a half; its letters go with it. rotation: IMG_ROTATE.
void turn_letters(CImage &page, int32_t rotation);
// Then tables have other cells: words go into those where they lie.
void settle_letters(CImage &page);

// Where the letters of a page, and those of its layer, lie on the page as it was loaded. They are taken before the page is
// straightened, and lead the letters to their ink afterwards.
class LetterPlaces {
public:
    explicit LetterPlaces(CImage &page);
    void lead(CImage &page) const;

private:
    std::vector<POINT> middles_;
};
