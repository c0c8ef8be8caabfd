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

// Where a layer's letters lie on the page as it was read. They are taken before the page is straightened, and lead the
// letters to their ink afterwards.
class LayerPlaces {
public:
    explicit LayerPlaces(CImage &page);
    void lead(CImage &page) const;

private:
    std::vector<POINT> middles_;
};
