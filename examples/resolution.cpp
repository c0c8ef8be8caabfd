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

ZOVERR copy_with_resolution(HIMG image, int resolution, HIMG *copy)
{
    IMG_INFO info{};
    void *bits = nullptr;
    ZOVERR code = ZovGetImgArea(image, nullptr, nullptr, &info, &bits);
    if (code != ZOV_OK)
        return code;
    info.xres = info.yres = resolution;
    ZovSetImgMemory(static_cast<uint8_t *>(bits), &info);
    ZovSetImgSource(IMG_SOURCE_MEMORY);
    code = ZovLoadImg(copy);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovFreeImgArea(bits);
    return code;
}

// As the words of a clipping of a scan are. What looks like words in a picture is of many sizes.
bool are_even(const std::vector<int> &sortedHeights)
{
    constexpr int FEWEST = 2, MOST_UNEVEN = 4; // a quarter of their height
    const size_t count = sortedHeights.size();
    return count >= FEWEST &&
           MOST_UNEVEN * sortedHeights[3 * count / 4] <= (MOST_UNEVEN + 1) * sortedHeights[count / 4];
}

std::vector<int> word_heights(HIMG page)
{
    DECOMPSEGM *words = nullptr;
    uint16_t count = 0;
    int32_t fixedPitch = 0;
    DecompSegment(page, &words, &count, &fixedPitch, nullptr, nullptr);
    std::vector<int> heights;
    for (int i = 0; i < count; ++i)
        heights.push_back(words[i].rect.bottom - words[i].rect.top);
    ZovMemFree(words);
    std::sort(heights.begin(), heights.end());
    return heights;
}

bool lies_on_its_side(HIMG image, int32_t &rotation)
{
    int32_t slope = 0;
    return ZovDetectImgSkew(image, &slope, &rotation) == ZOV_OK &&
           (rotation == IMG_ROTATE_LEFT || rotation == IMG_ROTATE_RIGHT);
}

// False when the page's words would be smaller than any print: some files claim 300 dpi for the picture of a screen, and some
// black-and-white ones 1200 for the scan of a page. Nor is a picture from a screen, which names none, as small as a stamp.
bool is_believable(HIMG image, const IMG_INFO &info)
{
    constexpr int SMALLEST_PRINT = 4, POINTS_PER_INCH = 72, SMALLEST_SHEET = 3; // points; inches
    if (std::min(info.xres, info.yres) < LEAST_RESOLUTION || std::max(info.xres, info.yres) > MOST_RESOLUTION)
        return false;
    if (std::abs(info.xres - letter_resolution(info)) <= info.xres / 10) // as most pages have it
        return true;
    const bool isScan = info.bitsPerPixel == 1; // without words it is a drawing, and right
    HIMG page = nullptr;
    if ((isScan ? copy_with_resolution(image, letter_resolution(info), &page)
                : ZovConvertImg2BW(image, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page)) != ZOV_OK)
        return true;
    std::vector<int> heights = word_heights(page);
    const auto areBelievable = [&] {
        const size_t count = heights.size();
        const bool isSmall = std::max(info.width, info.height) < SMALLEST_SHEET * info.xres;
        if (isSmall && !are_even(heights))
            return false;
        return count ? heights[count / 2] * POINTS_PER_INCH >= SMALLEST_PRINT * info.yres : isScan;
    };
    bool isBelievable = areBelievable();
    int32_t rotation = IMG_ROTATE_NO;
    if (!isBelievable && lies_on_its_side(image, rotation) && ZovRotateImg(page, rotation) == ZOV_OK) {
        heights = word_heights(page);
        isBelievable = areBelievable();
    }
    ZovFreeImg(page);
    return isBelievable;
}

} // namespace

ZOVERR correct_resolution(HIMG *image)
{
    IMG_INFO info{};
    ZOVERR code = ZovGetImgInfo(*image, &info);
    if (code != ZOV_OK || is_believable(*image, info))
        return code;
    HIMG corrected = nullptr;
    code = copy_with_resolution(*image, letter_resolution(info), &corrected);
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
