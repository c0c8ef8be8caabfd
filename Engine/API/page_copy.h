// A page for a job to work on, and its way back.
//
// A job never touches the caller's image: when it is given up after a time-out, that image must stay as it was while
// the job may still be running.
#pragma once

#include <memory>

#include "img.h"

// Bitmap, palette, zones, file name and history; no letters. Null on failure, with the code in the image error word.
std::shared_ptr<CImage> copy_page(CImage &page);

// The page becomes what the copy is now, with the copy's recognition image. Its own letters and PDF text stay.
ZOVERR take_back(CImage &page, CImage &copy);
