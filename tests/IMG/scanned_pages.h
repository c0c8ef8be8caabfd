#pragma once

#include <doctest/doctest.h>

#include "bitmaps.h"

// Scanned pages, each as 1-bit image.
inline std::vector<Bitmap> scanned_pages()
{
    std::vector<Bitmap> pages;
    for (const char *name : {"old-paper.tif", "payroll.tif", "statement.tif", "ragged.tif", "rows-pale-grey.png"}) {
        const PixPtr pix(pixRead((QV_PAGES + std::string("/") + name).c_str()));
        REQUIRE(pix);
        pages.push_back(from_pix(PixPtr(pixConvertTo1(pix.get(), 128)).get()));
    }
    return pages;
}
