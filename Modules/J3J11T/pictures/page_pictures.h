// The pictures of recognised pages, cut from the pages' images when a document asks for them.
#pragma once

#include <memory>
#include <vector>

#include "atm.h"
#include "document.h"

class PagePictures {
public:
    // `retainGraphics` as in OUTDOCUMENT: 1 black and white, 2 grey, 3 in colour, 4 as the file has them.
    PagePictures(const char *resultFile, int retainGraphics) : resultFile_(resultFile), retainGraphics_(retainGraphics)
    {
    }

    // The image of the page stays loaded until another page is asked for. What stands around `texts` fills them, so that
    // they can be written on the picture.
    Picture cut(const std::shared_ptr<const AtmPage> &page, const RECT &area, const std::vector<RECT> &texts = {});

    // A stamp over text, without the text.
    Picture cut_stamp(const std::shared_ptr<const AtmPage> &page, const RECT &place);

    bool can_cut(const std::shared_ptr<const AtmPage> &page);

    // Whether a text there would be hard to read in black.
    bool is_dark(const std::shared_ptr<const AtmPage> &page, const RECT &text);

    // Of a panel, whose shade is all that pages read in grey tell; 0xRRGGBB.
    int color_of(const std::shared_ptr<const AtmPage> &page, const RECT &panel, int shade);

    // Whether documents have pictures.
    bool wanted() const { return retainGraphics_ != 0; }

    // Whether a picture could not be had.
    bool incomplete() const { return incomplete_; }

private:
    struct FreeImage {
        void operator()(HIMG image) const;
    };

    void load(const std::shared_ptr<const AtmPage> &page);
    void fill(const RECT &text);
    std::vector<uint8_t> shades_of(const RECT &rect) const; // row by row

    const char *const resultFile_;
    const int retainGraphics_;
    std::shared_ptr<const AtmPage> page_;
    std::unique_ptr<tagZOVIMGSTRUCT, FreeImage> image_;
    bool incomplete_ = false;
};
