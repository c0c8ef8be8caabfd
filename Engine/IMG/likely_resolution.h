// The resolution that fits a page's paper or letters.
//
// Scanners, fax and mail programs write wrong figures into their files, and every step of the preparation and of the
// layout counts in parts of an inch. The image keeps the figure of its file; who needs the true size of the print asks
// here. Answers the image's own resolution unless another one makes the page common paper, or its letters would be far
// smaller or larger than common print (told from black-and-white images only).
#pragma once

#include <memory>

#include "zovtypes.h"

class BitmapLock;
class CImage;

SIZE likely_resolution(CImage &page);

// The same, but where nearly all letters are far larger than common print, as on slides and posters, the one at which they
// are as high as that, whatever the paper.
SIZE resolution_of_print(CImage &page);

// A page's pixels with the resolution of their print. The page itself keeps its figure.
class InSizeOfPrint {
public:
    explicit InSizeOfPrint(CImage &page);
    ~InSizeOfPrint();
    InSizeOfPrint(const InSizeOfPrint &) = delete;
    InSizeOfPrint &operator=(const InSizeOfPrint &) = delete;

    CImage &image() const; // the page itself where its figure will do, or memory is short

private:
    CImage &page_;
    std::unique_ptr<BitmapLock> lock_;
    std::unique_ptr<CImage> view_;
};

// A file's figure where a scanner can have been set to it, else the common one.
constexpr int plausible_resolution(int dpi, int least = 51) { return dpi >= least && dpi <= 2400 ? dpi : 300; }
