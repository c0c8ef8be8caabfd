// Files that the host has opened itself. Each is opened once more through its name in the system's table of
// descriptors, so the host's position stays where it is.

#include "Ground/guard.h"
#include "IMF/formats.h"
#include "IMF/pages.h"
#include "IMG/registry.h"
#include "img.h"

namespace {

std::string name_of(int32_t descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

ZOVERR save(int32_t descriptor, int32_t format, HIMG handle, const RECT *rect, int32_t append)
{
    const ZOVERR code = guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage *const image = turn.image();
        if (!image)
            throw ZOV_PARAMETER;
        report_start();
        write_page(ByteFile(name_of(descriptor), ZOV_READ_WRITE), format, *image, rect, append);
        return ZOV_OK;
    });
    return code ? ZovSetError(code, 0, "") : code;
}

} // namespace

ZOVERR ImfGetPageCountH(int32_t descriptor, int32_t *count)
{
    return ImfGetPageCount(name_of(descriptor).c_str(), count);
}

ZOVERR ImfGetPageInfoH(int32_t descriptor, int32_t page, IMG_INFO *info, int32_t *format)
{
    return ImfGetPageInfo(name_of(descriptor).c_str(), page, info, format);
}

ZOVERR ImfLoadPageH(int32_t descriptor, int32_t page, HIMG *image)
{
    if (!image)
        return ZOV_NULL_POINTER;
    *image = nullptr;
    return guarded([&] { return load_page(*open_reader(name_of(descriptor), FT_DETECT), page, *image); });
}

ZOVERR ImfSaveH(int32_t descriptor, int32_t format, HIMG image, int32_t append)
{
    return save(descriptor, format, image, nullptr, append);
}

ZOVERR ImfSaveRectH(int32_t descriptor, int32_t format, HIMG image, const RECT *rect, int32_t append)
{
    return save(descriptor, format, image, rect, append);
}
