#include "resolution.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "decomp.h"
#include "imgapi.h"
#include "zovcore.h"

namespace {

constexpr int LEAST_RESOLUTION = 75, MOST_RESOLUTION = 2400;

// What the resolution would be if the page were a letter.
int letter_resolution(const IMG_INFO &info)
{
    constexpr double LETTER_WIDTH = 8.5, LETTER_HEIGHT = 11;
    const double width = info.width < info.height ? LETTER_WIDTH : LETTER_HEIGHT;
    const double height = info.width < info.height ? LETTER_HEIGHT : LETTER_WIDTH;
    const int resolution = int(info.width / width > info.height / height ? info.width / width : info.height / height);
    return std::clamp(resolution, LEAST_RESOLUTION, MOST_RESOLUTION);
}

// False when the page's words would be smaller than any print: some files claim 300 dpi for the picture of a screen.
bool is_believable(HIMG image, const IMG_INFO &info)
{
    constexpr int SMALLEST_PRINT = 4, POINTS_PER_INCH = 72;
    if (std::min(info.xres, info.yres) < LEAST_RESOLUTION || std::max(info.xres, info.yres) > MOST_RESOLUTION)
        return false;
    if (std::abs(info.xres - letter_resolution(info)) <= info.xres / 10) // as most pages have it
        return true;
    HIMG blackAndWhite = nullptr;
    if (info.bitsPerPixel == 1 ||
        ZovConvertImg2BW(image, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &blackAndWhite) != ZOV_OK)
        return true;
    DECOMPSEGM *words = nullptr;
    uint16_t count = 0;
    int32_t fixedPitch = 0;
    DecompSegment(blackAndWhite, &words, &count, &fixedPitch, nullptr, nullptr);
    ZovFreeImg(blackAndWhite);
    std::vector<int> heights;
    for (int i = 0; i < count; ++i)
        heights.push_back(words[i].rect.bottom - words[i].rect.top);
    ZovMemFree(words);
    std::sort(heights.begin(), heights.end());
    return count > 0 && heights[count / 2] * POINTS_PER_INCH >= SMALLEST_PRINT * info.yres;
}

} // namespace

ZOVERR correct_resolution(HIMG *image)
{
    IMG_INFO info{};
    ZOVERR code = ZovGetImgInfo(*image, &info);
    if (code != ZOV_OK || is_believable(*image, info))
        return code;
    void *bits = nullptr;
    code = ZovGetImgArea(*image, nullptr, nullptr, &info, &bits);
    if (code != ZOV_OK)
        return code;
    info.xres = info.yres = letter_resolution(info);
    ZovSetImgMemory(static_cast<uint8_t *>(bits), &info);
    ZovSetImgSource(IMG_SOURCE_MEMORY);
    HIMG corrected = nullptr;
    code = ZovLoadImg(&corrected);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovFreeImgArea(bits);
    if (code == ZOV_OK) {
        char file[4096];
        int32_t page = 0;
        if (ImgGetPathName(*image, file, sizeof(file), &page) == ZOV_OK)
            ImgSetPathName(corrected, file, page); // documents take their pictures from there
        ZovFreeImg(*image);
        *image = corrected;
    }
    return code;
}
