// A straightened copy of a page that hangs askew.
//
// Hosts need not prepare a page (ZovPreprocessImg). Where they have not, and its lines sink or rise, layout and recognition
// work on such a copy, and what they found is brought back to where it stands on the page. The zone of a slanting text is
// the rectangle around it; on the copy it is the text alone.
#pragma once

#include <memory>
#include <vector>

#include "img.h"

class LevelCopy {
public:
    // Looks at the page's black-and-white image of this kind (BIN_PLAIN and so on), which the caller will need anyway. Copies
    // nothing when the page hangs straight, or when its host has made that image.
    LevelCopy(CImage &page, int32_t kind);

    explicit operator bool() const { return copy_ != nullptr; }
    CImage &image() const { return *copy_; }

    RECT on_copy(const RECT &onPage) const; // the slanting rectangle inside it
    RECT on_page(const RECT &onCopy) const; // the rectangle around it
    POINT to_page(POINT onCopy) const;

    // The page takes the copy's zones, or its letters.
    void bring_back_zones();
    void bring_back_letters();

private:
    CImage &page_;
    std::shared_ptr<CImage> copy_;
    double slope_ = 0;
    struct Place {
        RECT onPage, onCopy;
    };
    std::vector<Place> zones_; // as they were given
};
