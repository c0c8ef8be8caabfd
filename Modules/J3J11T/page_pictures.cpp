#include "page_pictures.h"

#include <algorithm>

#include "document_numbers.h"
#include "imgapi.h"
#include "pictures.h"
#include "rects.h"

void PagePictures::FreeImage::operator()(HIMG image) const { ImgFree(image); }

Picture PagePictures::cut(const std::shared_ptr<const AtmPage> &page, const RECT &area)
{
    if (page_ != page) {
        image_.reset();
        page_ = page;
        HIMG image = nullptr;
        if (AtmLoadImage(*page, resultFile_, retained_depth(retainGraphics_), &image) == ZOV_OK)
            image_.reset(image);
    }
    const RECT inside = Intersect(area, {0, 0, page->width, page->height});
    Picture picture;
    if (image_ && !Empty(inside))
        picture = encode_picture(image_.get(), &inside);
    incomplete_ |= picture.file.empty();
    return picture;
}
