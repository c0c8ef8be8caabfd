// A new image from the source that the thread has chosen.
//
// Bitmaps in memory and from the scanner go line by line through the thread's conversion; file pages come from the image-file functions. A
// page of odd resolution is still handed out, with 771.

#include <string>
#include <utility>

#include "Ground/last_error.h"
#include "Ground/thread_settings.h"
#include "IMF/scanner_source.h"
#include "IMG/answers.h"
#include "IMG/resolution.h"
#include "imf.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

ZOVERR load_from_file(HIMG *out)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    const std::string name = settings.fileName; // loading moves on to the next page
    const int32_t page = settings.filePage;
    if (ZOVERR code = ImfLoad(out); code || !*out)
        return code;
    CImage *image = CImage::CheckHandle(*out);
    if (!image)
        return ZOV_IMG_HANDLE;
    if (!has_usable_resolution(*image))
        return ZOV_IMG_RESOLUTION;
    int32_t lostLines = 0;
    const ZOVERR told = own_last_error(lostLines); // of a damaged page
    PDFINFO *text = nullptr;
    if (ImfGetPdfInfo(name.c_str(), page, &text) == ZOV_OK)
        image->SetPdfInfo(text);
    ZovSetError(told, lostLines, nullptr);
    return ZOV_OK;
}

ZOVERR recorded(ZOVERR code) { return code ? ZovSetError(code, 0, nullptr) : ZOV_OK; }

ZOVERR load_from_memory(HIMG *out)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    const IMG_INFO &info = settings.memoryInfo;
    if (!settings.memoryBits)
        return recorded(ZOV_PARAMETER);
    void *converter = nullptr;
    if (ZOVERR code = ImgStartConv({info.width, info.height}, info.bitsPerPixel, {info.xres, info.yres},
                                   settings.rgbOrder == IMG_RGBORDER_BGR ? CONV_BGR : 0, &converter))
        return recorded(code);
    const bool bottomUp = settings.lineOrder == IMG_LINEORDER_BOTTOMUP;
    ZOVERR code = ZOV_OK;
    for (int32_t y = 0; y < info.height && !code; ++y)
        code = ImgLineConv(converter,
                           settings.memoryBits + ptrdiff_t(bottomUp ? info.height - 1 - y : y) * info.bytesPerLine);
    const ZOVERR end = ImgStopConv(converter, out);
    if (!code)
        return recorded(end);
    if (*out)
        ImgFree(std::exchange(*out, nullptr)); // a part of the page is no page
    return recorded(code);
}

} // namespace

ZOVERR ImgLoad(HIMG *out)
{
    if (const ZOVERR code = need(out))
        return code;
    return flat([&]() -> ZOVERR {
        *out = nullptr;
        ZovSetError(ZOV_OK, 0, nullptr);
        ZOVERR code = ZOV_OK;
        switch (ZovGetThreadSettings()->source) {
        case IMG_SOURCE_FILE: return load_from_file(out);
        case IMG_SOURCE_MEMORY: code = load_from_memory(out); break;
        case IMG_SOURCE_SCANNER: code = load_from_scanner(out); break;
        default: return RetImgErrorCode(ZOV_IMG_SOURCE);
        }
        if (!code && *out && !has_usable_resolution(*CImage::CheckHandle(*out)))
            return recorded(ZOV_IMG_RESOLUTION);
        return code;
    });
}
