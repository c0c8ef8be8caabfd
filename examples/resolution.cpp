#include "resolution.h"

#include <algorithm>
#include <vector>

#include "decomp.h"
#include "zovcore.h"

namespace {

constexpr int LeastResolution = 75, MostResolution = 2400;

// False when the page's words would be smaller than any print: some files claim 300 dpi for the picture of a screen.
bool is_believable(HIMG image, const IMG_INFO &info)
{
    constexpr int SmallestPrint = 4, PointsPerInch = 72;
    if (std::min(info.xres, info.yres) < LeastResolution || std::max(info.xres, info.yres) > MostResolution)
        return false;
    HIMG black_and_white = nullptr;
    if (info.bitsPerPixel == 1 || ZovConvertImg2BW(image, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &black_and_white) != ZOV_OK)
        return true;
    DECOMPSEGM *words = nullptr;
    uint16_t count = 0;
    int32_t fixed_pitch = 0;
    DecompSegment(black_and_white, &words, &count, &fixed_pitch, nullptr, nullptr);
    ZovFreeImg(black_and_white);
    std::vector<int> heights;
    for (int i = 0; i < count; ++i)
        heights.push_back(words[i].rect.bottom - words[i].rect.top);
    ZovMemFree(words);
    std::sort(heights.begin(), heights.end());
    return count > 0 && heights[count / 2] * PointsPerInch >= SmallestPrint * info.yres;
}

} // namespace

ZOVERR correct_resolution(HIMG *image)
{
    constexpr double LetterWidth = 8.5, LetterHeight = 11;
    IMG_INFO info{};
    ZOVERR code = ZovGetImgInfo(*image, &info);
    if (code != ZOV_OK || is_believable(*image, info))
        return code;
    void *bits = nullptr;
    code = ZovGetImgArea(*image, nullptr, nullptr, &info, &bits);
    if (code != ZOV_OK)
        return code;
    const double width = info.width < info.height ? LetterWidth : LetterHeight;
    const double height = info.width < info.height ? LetterHeight : LetterWidth;
    const int resolution = int(info.width / width > info.height / height ? info.width / width : info.height / height);
    info.xres = info.yres = std::clamp(resolution, LeastResolution, MostResolution);
    ZovSetImgMemory(static_cast<uint8_t *>(bits), &info);
    ZovSetImgSource(IMG_SOURCE_MEMORY);
    HIMG corrected = nullptr;
    code = ZovLoadImg(&corrected);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovFreeImgArea(bits);
    if (code == ZOV_OK) {
        ZovFreeImg(*image);
        *image = corrected;
    }
    return code;
}
