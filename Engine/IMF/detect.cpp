// Finds out what a file is by its first bytes.
//
// The tests run from the surest signature to the weakest: a bitmap is known only by a small number in its middle, a raw
// page only by its size.

#include <algorithm>
#include <cstring>
#include <string_view>

#include "Ground/guard.h"
#include "IMF/awd_file.h"
#include "IMF/fax_file.h"
#include "IMF/formats.h"
#include "IMF/single_engine.h"
#include "IMF/tiff_directory.h"
#include "pdfmodule.h"

namespace {

constexpr size_t HEAD_SIZE = 300;

struct Head {
    uint8_t bytes[HEAD_SIZE] = {};
    size_t size = 0;

    bool begins(std::string_view text, size_t at = 0) const
    {
        return size >= at + text.size() && std::memcmp(bytes + at, text.data(), text.size()) == 0;
    }
};

bool is_tiff_head(const Head &head)
{
    return head.size >= 12 && (head.begins({"II*\0", 4}) || head.begins({"MM\0*", 4}));
}

bool is_pcx(const Head &head)
{
    return head.size >= 128 && head.bytes[0] == 10 && head.bytes[1] <= 5 && head.bytes[1] != 1 && head.bytes[2] == 1;
}

// A header of one of the known sizes; the two letters before it vary.
bool is_bmp_head(const Head &head)
{
    const uint16_t size = low16(head.bytes + 14);
    return head.size >= 16 && (size == 12 || size == 40 || size == 108 || size == 124);
}

// Pages with layers or in codings that the TIFF reader does not know.
bool is_layered(ByteFile &file, const Head &head)
{
    if (head.begins(" eXtended \3", 8) || (imf::oneFileAtATime && head.bytes[10] == 'X'))
        return true;
    try {
        return has_layers(file);
    } catch (tagZOVERR) {
        return false;
    }
}

} // namespace

int32_t detect_type(ByteFile &file)
{
    Head head;
    file.seek(0);
    head.size = file.read_some(head.bytes, HEAD_SIZE);
    const uint8_t *b = head.bytes;
    if (is_tiff_head(head))
        return is_layered(file, head) ? FT_VEDN : FT_TIFF;
    if (head.begins("\xFF\xD8\xFF") && head.size >= 18)
        return FT_JPEG;
    if (head.begins("GIF87a") || head.begins("GIF89a"))
        return FT_GIF;
    if (head.begins("\xB1\x68\xDE\x3A"))
        return FT_DCX;
    if (head.begins("PNG", 1))
        return FT_PNG;
    if (is_pcx(head))
        return FT_PCX;
    if (is_bmp_head(head))
        return FT_BMP;
    if (is_fax_file(b, head.size))
        return FT_FAX;
    if (head.size >= 4 && uint64_t(low16(b)) * low16(b + 2) + 4 == file.size())
        return FT_SIMPLE;
    if (head.size >= 8 && BeginsAsPdf(b))
        return FT_PDF;
    if (head.begins("KoP") && head.size >= 4)
        return FT_ORB;
    throw ZOV_IMF_FORMAT;
}

ZOVERR ImfDetectFileType(const char *path, int32_t *type, uint32_t handle)
{
    if (!type || (!path && !handle))
        return ZOV_NULL_POINTER;
    *type = FT_UNKNOWN;
    return guarded([&]() -> ZOVERR {
        ByteFile file = handle ? ByteFile(handle) : ByteFile(path, ZOV_READ);
        try {
            *type = detect_type(file);
        } catch (tagZOVERR code) {
            if (handle || code != ZOV_IMF_FORMAT)
                throw;
            try {
                *type = AwdReader(std::move(file), path).type();
            } catch (tagZOVERR) { // no image file at all
            }
        }
        return ZOV_OK;
    });
}
