#include "pictures.h"

#include <cstdint>

#include "imf.h"
#include "imgapi.h"
#include "zovcore.h"
#include "zovfile.h"

Picture encode_picture(HIMG image, const RECT *area)
{
    constexpr int TWIPS_PER_INCH = 1440, USUAL_RESOLUTION = 300;
    IMG_INFO info{};
    Picture picture;
    if (ImgGetInfo(image, &info) != ZOV_OK)
        return picture;
    const RECT rect = area ? *area : RECT{0, 0, info.width, info.height};
    picture.jpeg = info.bitsPerPixel >= 8;
    picture.width = rect.right - rect.left;
    picture.height = rect.bottom - rect.top;
    const auto twips = [](int pixels, int resolution) {
        return int(int64_t(pixels) * TWIPS_PER_INCH / (resolution > 0 ? resolution : USUAL_RESOLUTION));
    };
    picture.widthTwips = twips(picture.width, info.xres);
    picture.heightTwips = twips(picture.height, info.yres);

    const std::string name = "*document-picture-" + std::to_string(reinterpret_cast<uintptr_t>(&info));
    void *data = nullptr;
    uint32_t size = 0;
    if (ImfSaveRect(name.c_str(), picture.jpeg ? FF_JPG_GOOD : FF_PNG, image, &rect, 0) == ZOV_OK &&
        ZovGetMemFilePtr(name.c_str(), &data, &size) == ZOV_OK)
        picture.file.assign(static_cast<const char *>(data), size);
    ZovRemove(name.c_str());
    return picture;
}
