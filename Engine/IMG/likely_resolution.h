// The resolution that fits a page's paper or letters.
//
// Scanners, fax and mail programs write wrong figures into their files, and every step of the preparation and of the
// layout counts in parts of an inch. The image keeps the figure of its file; who needs the true size of the print asks
// here. Answers the image's own resolution unless another one makes the page common paper, or its letters would be far
// smaller or larger than common print (told from black-and-white images only).
#pragma once

#include "zovtypes.h"

class CImage;

SIZE likely_resolution(CImage &page);

// The same, but where nearly all letters are far larger than common print, as on slides and posters, the one at which they
// are as high as that, whatever the paper.
SIZE resolution_of_print(CImage &page);

// A file's figure where a scanner can have been set to it, else the common one.
constexpr int plausible_resolution(int dpi, int least = 51) { return dpi >= least && dpi <= 2400 ? dpi : 300; }
