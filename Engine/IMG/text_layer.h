// The text layer of a page that came out of a PDF file. An image owns the one that it carries.
#pragma once

#include "zovcore.h"

inline void free_text_layer(PDFINFO *layer)
{
    if (!layer)
        return;
    ZovMemFree(layer->letters);
    ZovMemFree(layer->fonts);
    delete layer;
}
