#include "page_pictures.h"

#include <algorithm>

#include "document_numbers.h"
#include "imgapi.h"
#include "pictures.h"
#include "rects.h"

void PagePictures::FreeImage::operator()(HIMG image) const { ImgFree(image); }

void PagePictures::load(const std::shared_ptr<const AtmPage> &page)
{
    if (page_ == page)
        return;
    image_.reset();
    page_ = page;
    HIMG image = nullptr;
    if (AtmLoadImage(*page, resultFile_, retained_depth(retainGraphics_), &image) == ZOV_OK)
        image_.reset(image);
}

// With the row of pixels above it.
void PagePictures::fill(const RECT &text)
{
    const RECT rect = Intersect(text, {0, 1, page_->width, page_->height}),
               above{rect.left, rect.top - 1, rect.right, rect.top};
    const SIZE size{Width(rect), Height(rect)};
    IMG_INFO info{};
    void *bits = nullptr;
    if (Empty(rect) || ImgGetArea(image_.get(), &above, nullptr, &info, &bits) != ZOV_OK)
        return;
    ImgPutArea(&info, bits, image_.get(), rect.left, rect.top, &size);
    ImgFreeArea(bits);
}

bool PagePictures::is_dark(const std::shared_ptr<const AtmPage> &page, const RECT &text)
{
    constexpr int DARK = 110; // grey
    load(page);
    const RECT above = Intersect({text.left, text.top - 1, text.right, text.top}, {0, 0, page->width, page->height});
    const SIZE pixel{1, 1};
    HIMG grey = nullptr;
    if (!image_ || Empty(above) || ImgTransform(image_.get(), &above, &pixel, 8, &grey) != ZOV_OK)
        return false;
    const std::unique_ptr<tagZOVIMGSTRUCT, FreeImage> owner(grey);
    void *bits = nullptr;
    const bool dark = ImgLockBitmap(grey, &bits) == ZOV_OK && *static_cast<const uint8_t *>(bits) < DARK;
    if (bits)
        ImgUnlockBitmap(grey);
    return dark;
}

Picture PagePictures::cut(const std::shared_ptr<const AtmPage> &page, const RECT &area, const std::vector<RECT> &texts)
{
    load(page);
    const RECT inside = Intersect(area, {0, 0, page->width, page->height});
    Picture picture;
    if (image_) {
        for (const RECT &text : texts)
            fill(Intersect(text, inside));
    }
    if (image_ && !Empty(inside))
        picture = encode_picture(image_.get(), &inside);
    incomplete_ |= picture.file.empty();
    return picture;
}
