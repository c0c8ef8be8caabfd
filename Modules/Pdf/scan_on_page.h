// Pages that are a black-and-white scan, as scanners and fax machines make them.
//
// Drawn with other pixels than their own, their letters become blurred, and documents made of them many times as large. The
// program pdfimages tells which pictures a page has; what else there is on it shows when it is drawn.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

struct Scan {
    int width = 0, height = 0; // pixels
    bool inStrips = false;     // of several pictures, one below the other
};

// The scans that so many pages, counted from 0, may be; without pixels when their pictures are others. How much of the page it
// covers, and where its strips lie, is not asked. `stop` is asked now and then.
std::vector<Scan> scans_on_pages(int file, uint32_t first, uint32_t count, const std::function<bool()> &stop);
