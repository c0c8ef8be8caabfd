// A page for a job to work on, and its way back.
//
// A job never touches the caller's image: when it is given up after a time-out, that image must stay as it was while
// the job may still be running.
#pragma once

#include <memory>

#include "img.h"

// Bitmap, palette, zones with their tables, file name, history and the image for recognition; no letters and no text
// layer. Null on failure, with the code in the image error word.
std::shared_ptr<CImage> copy_for_job(CImage &image);

// The image becomes what the copy is now. It keeps its own letters, and its text layer unless the page was turned.
ZOVERR take_back(CImage &image, const std::shared_ptr<CImage> &copy);

// For a job that only read the page: the image for recognition that it may have made.
void take_back_twin(CImage &image, CImage &copy);
// For a job that looked for zones.
void take_back_zones(CImage &image, CImage &copy);
