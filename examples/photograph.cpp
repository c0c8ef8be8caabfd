#include "photograph.h"

#include "geometry.h"

namespace {

// As cameras save them. What scanners save lies flat.
bool is_jpeg(const char *file)
{
    IMG_INFO info{};
    int32_t format = 0, paletted = 0;
    return ZovGetImgFilePageInfo(file, 0, &info, &format, &paletted) == ZOV_OK && format >= FF_JPG_SUPERB &&
           format <= FF_JPG_LOW;
}

HIMG seen_from_above(HIMG page)
{
    HIMG flat = nullptr;
    Img3DDeskew(page, &flat);
    return flat;
}

} // namespace

bool straighten_photograph(HIMG page, const char *file, const std::string &picture)
{
    if (!is_jpeg(file))
        return false;
    HIMG flat = seen_from_above(page);
    if (!flat)
        return false;
    ZovFreeImg(flat);
    HIMG coloured = nullptr; // text is read in grey, but documents show the page
    int32_t conversion = 0;
    ZovGetImgConvMode(&conversion);
    ZovSetImgConvMode(IMG_CONV_NO);
    ZovLoadImgFilePage(file, 0, &coloured);
    ZovSetImgConvMode(conversion);
    flat = coloured ? seen_from_above(coloured) : nullptr;
    const bool isSaved = flat && ZovSaveImg(picture.c_str(), FF_JPG_SUPERB, flat, 0) == ZOV_OK;
    for (HIMG image : {coloured, flat})
        if (image)
            ZovFreeImg(image);
    return isSaved;
}
