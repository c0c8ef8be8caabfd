// Start, stop and the settings of the module.

#include <mutex>

#include "Ground/guard.h"
#include "Ground/text.h"
#include "Ground/thread_settings.h"
#include "IMF/descriptions.h"
#include "IMF/formats.h"
#include "IMF/pdf_library.h"
#include "IMF/single_engine.h"
#include "Platform/locks.h"
#include "answer_value.h"

namespace {

struct Descriptions {
    platform::Mutex mutex;
    std::string read, next;
};

Descriptions &descriptions()
{
    static Descriptions &texts = *new Descriptions;
    return texts;
}

} // namespace

std::string new_page_description()
{
    std::lock_guard lock(descriptions().mutex);
    return descriptions().next;
}

void set_new_page_description(const std::string &text)
{
    std::lock_guard lock(descriptions().mutex);
    descriptions().next = text;
}

std::string read_description()
{
    std::lock_guard lock(descriptions().mutex);
    return descriptions().read;
}

void set_read_description(const std::string &text)
{
    std::lock_guard lock(descriptions().mutex);
    descriptions().read = text;
}

ZOVERR ImfInit()
{
    imf::lzwAllowed = true;
    imf::bmpPalette = true;
    return ZOV_OK;
}

ZOVERR ImfQuit()
{
    return guarded([]() -> ZOVERR {
        set_new_page_description("");
        set_read_description("");
        ZovTrace(TRACE_LINE, "Imf - ImfQuit PdfQuit elott\n");
        quit_pdf();
        ZovTrace(TRACE_LINE, "Imf - ImfQuit PdfQuit utan\n");
        FreeFontDataTables();
        return ZOV_OK;
    });
}

int32_t ImfGetVer() { return 1200; }

ZOVERR ImfEL(int32_t on)
{
    imf::lzwAllowed = on != 0;
    return ZOV_OK;
}

ZOVERR ImfEnableBMPPalette(int32_t on)
{
    imf::bmpPalette = on != 0;
    return ZOV_OK;
}

ZOVERR ImfIsBMPPaletteEnabled(int32_t *on) { return answer_value(imf::bmpPalette, on); }

ZOVERR ImfSetJPGQuality(int32_t quality)
{
    if (quality < -1 || quality > 100)
        return ZovSetError(ZOV_PARAMETER, 0, "");
    ZovGetThreadSettings()->jpegQuality = quality;
    return ZOV_OK;
}

ZOVERR ImfGetJPGQuality(int32_t *quality) { return answer_value(ZovGetThreadSettings()->jpegQuality, quality); }

ZOVERR ImfSetImageDescription(const char *text)
{
    return guarded([&]() -> ZOVERR {
        set_new_page_description(text ? text : "");
        return ZOV_OK;
    });
}

ZOVERR ImfGetImageDescription(char *buffer, size_t size)
{
    return guarded([&]() -> ZOVERR {
        copy_text(buffer, size, read_description().c_str());
        return ZOV_OK;
    });
}

void ImfSetImfMode(int32_t mode) { imf::oneFileAtATime = mode == 0; }
void ImfSetTiffMode(int32_t) {}
