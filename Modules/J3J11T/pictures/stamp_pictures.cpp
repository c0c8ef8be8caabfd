#include "stamp_pictures.h"

#include "imgapi.h"
#include "stamps_over_print.h"

// It is found in the page as that was recognised, which may have lost its colours.
std::shared_ptr<CImage> stamp_of_page(const AtmPage &page, const char *resultFile, const RECT &place, HIMG colors)
{
    HIMG loaded = nullptr;
    if (AtmLoadImage(page, resultFile, page.bitsPerPixel, &loaded) != ZOV_OK)
        return nullptr;
    CImage *const recognised = CImage::CheckHandle(loaded);
    const auto stamps = stamps_over_print(recognised);
    std::shared_ptr<CImage> ink;
    for (const StampOverPrint &stamp : stamps ? *stamps : std::vector<StampOverPrint>()) {
        if (ink || !is_place_of_stamp(place, stamp.place))
            continue;
        ink = colors ? ink_of_stamp(stamp, CImage::CheckHandle(colors)) : nullptr;
        if (!ink)
            ink = ink_of_stamp(stamp, recognised);
    }
    ImgFree(loaded);
    return ink;
}
