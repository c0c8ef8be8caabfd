// The writer of PDF files takes the compressed data as it is, and copies the pixels that nobody reads: so there is one.

#include "pdf_images.h"

#include <cstring>
#include <string>
#include <vector>

#include "imf.h"
#include "imgapi.h"
#include "pdf_black_white.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

using Bytes = std::vector<uint8_t>;

void free_bytes(void *bytes) { delete static_cast<Bytes *>(bytes); }

Surface line_picture(HIMG image, const RECT &area)
{
    void *reader = nullptr;
    uint16_t bytesPerLine = 0;
    if (ImgStartRead(image, &area, IMG_ROTATE_NO, &reader, &bytesPerLine) != ZOV_OK)
        return nullptr;
    std::vector<uint8_t> line(bytesPerLine);
    Jbig2Picture picture(area.right - area.left, area.bottom - area.top);
    bool good = true;
    for (int y = area.top; y < area.bottom && good; ++y) {
        good = ImgLineRead(reader, line.data()) == ZOV_OK;
        picture.add(line.data());
    }
    ImgStopRead(reader);
    return good ? picture_of_data(CAIRO_MIME_TYPE_JBIG2, picture.end()) : nullptr;
}

Surface jpeg_picture(HIMG image, const RECT &area)
{
    const std::string name = "*pdf-picture-" + std::to_string(reinterpret_cast<uintptr_t>(&area));
    void *data = nullptr;
    uint32_t size = 0;
    Surface surface;
    if (ImfSaveRect(name.c_str(), FF_JPG_GOOD, image, &area, 0) == ZOV_OK &&
        ZovGetMemFilePtr(name.c_str(), &data, &size) == ZOV_OK) {
        const auto *bytes = static_cast<const uint8_t *>(data);
        surface = picture_of_data(CAIRO_MIME_TYPE_JPEG, Bytes(bytes, bytes + size));
    }
    ZovRemove(name.c_str());
    return surface;
}

// A page in sixteen greys, as some PNG files have it. JPEG files have none.
Surface widened_picture(HIMG image, const RECT &area)
{
    constexpr int GREYS = 8; // bits
    HIMG widened = nullptr;
    if (ImgTransform(image, &area, nullptr, GREYS, &widened) != ZOV_OK)
        return nullptr;
    Surface surface = picture_of(widened, nullptr);
    ImgFree(widened);
    return surface;
}

struct Frame {
    int width = 0, height = 0, colors = 0;
};

// What the frame header of a JPEG file says; all 0 for another file.
Frame jpeg_frame(const Bytes &file)
{
    const auto number = [&file](size_t at) { return file[at] << 8 | file[at + 1]; };
    if (file.size() < 4 || number(0) != 0xFFD8)
        return {};
    for (size_t at = 2; at + 10 <= file.size() && file[at] == 0xFF;) {
        const int marker = file[at + 1];
        const bool frame = marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        if (frame) // only the plain and the progressive kind are found in PDF files
            return marker <= 0xC2 ? Frame{number(at + 7), number(at + 5), file[at + 9]} : Frame{};
        at += 2 + size_t(number(at + 2));
    }
    return {};
}

Bytes read_file(const char *name)
{
    uint32_t file = 0, size = 0, done = 0;
    if (ZovOpen(name, ZOV_READ, &file) != ZOV_OK)
        return {};
    Bytes bytes;
    if (ZovGetFileSize(file, &size) == ZOV_OK) {
        bytes.resize(size);
        ZovRead(file, bytes.data(), size, &done);
        bytes.resize(done);
    }
    ZovClose(file);
    return bytes;
}

} // namespace

Surface picture_of_data(const char *type, std::vector<uint8_t> data)
{
    Surface surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 1, 1));
    auto *const kept = new Bytes(std::move(data));
    if (cairo_surface_set_mime_data(surface.get(), type, kept->data(), kept->size(), free_bytes, kept) !=
        CAIRO_STATUS_SUCCESS)
        free_bytes(kept);
    return surface;
}

Surface picture_of(HIMG image, const RECT *area)
{
    IMG_INFO info{};
    if (ImgGetInfo(image, &info) != ZOV_OK)
        return nullptr;
    const RECT whole{0, 0, info.width, info.height};
    const auto picture = info.bitsPerPixel == 1 ? line_picture : info.bitsPerPixel < 8 ? widened_picture : jpeg_picture;
    return picture(image, area ? *area : whole);
}

Surface picture_of_file(HIMG image)
{
    char name[4096] = "";
    int32_t page = 0;
    IMG_INFO info{};
    if (ImgGetInfo(image, &info) != ZOV_OK || info.bitsPerPixel == 1 ||
        ImgGetPathName(image, name, sizeof name, &page) != ZOV_OK)
        return nullptr;
    uint8_t head[3] = {};
    uint32_t file = 0, done = 0;
    if (ZovOpen(name, ZOV_READ, &file) != ZOV_OK)
        return nullptr;
    ZovRead(file, head, sizeof head, &done);
    ZovClose(file);
    if (head[0] != 0xFF || head[1] != 0xD8 || head[2] != 0xFF)
        return nullptr;
    Bytes data = read_file(name);
    const Frame frame = jpeg_frame(data);
    if (frame.width != info.width || frame.height != info.height || (frame.colors != 1 && frame.colors != 3))
        return nullptr;
    return picture_of_data(CAIRO_MIME_TYPE_JPEG, std::move(data));
}
