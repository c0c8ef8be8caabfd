// Pictures as hexadecimal text: a header, the colours, then the rows cut into runs of at most 127 bytes.

#include <algorithm>
#include <memory>

#include "ATMTXT/intermediate/record_writer.h"
#include "Ground/thread_settings.h"
#include "imgapi.h"
#include "zovcore.h"

namespace icf {

namespace {

constexpr size_t LONGEST_RUN = 127;

// Bitmaps from the image have these lines while it lives.
class AreaFormat {
public:
    explicit AreaFormat(bool colour)
    {
        settings_.lineOrder = IMG_LINEORDER_TOPDOWN;
        settings_.padding = colour ? 1 : 2;
        settings_.rgbOrder = colour ? IMG_RGBORDER_BGR : IMG_RGBORDER_RGB;
    }
    ~AreaFormat()
    {
        settings_.lineOrder = lineOrder_;
        settings_.padding = padding_;
        settings_.rgbOrder = rgbOrder_;
    }
    AreaFormat(const AreaFormat &) = delete;
    AreaFormat &operator=(const AreaFormat &) = delete;

private:
    ThreadSettingsBlock &settings_ = *ZovGetThreadSettings();
    const int32_t lineOrder_ = settings_.lineOrder, padding_ = settings_.padding, rgbOrder_ = settings_.rgbOrder;
};

std::string word(uint32_t value) { return {char(value & 0xFF), char(value >> 8 & 0xFF)}; }

std::string grey_steps(int count)
{
    std::string colours;
    for (int i = 0; i < count; ++i)
        colours.append(3, char(i * 256 / count));
    return colours;
}

// Blue, green and red of each value.
std::string palette_of(HIMG image)
{
    constexpr size_t SIZE = 768;
    int32_t exists = 0;
    uint8_t palette[SIZE];
    if (ImgIsPalette(image, &exists) != ZOV_OK || !exists || ImgGetPalette(image, palette) != ZOV_OK)
        return grey_steps(256);
    for (size_t i = 0; i < SIZE; i += 3)
        std::swap(palette[i], palette[i + 2]);
    return {reinterpret_cast<const char *>(palette), SIZE};
}

std::string colour_block(int bitsPerPixel, const std::string &palette)
{
    if (bitsPerPixel == 1)
        return word(2) + '\x06' + std::string("\xFF\xFF\xFF\0\0\0", 6) + word(0x14);
    if (bitsPerPixel == 4)
        return word(2) + '\x30' + grey_steps(16) + word(0x14);
    if (bitsPerPixel == 8)
        return word(2) + '\xFF' + word(0x300) + palette + word(0x14);
    return word(0x24);
}

size_t row_bytes(const IMG_INFO &info)
{
    const auto width = size_t(info.width);
    return info.bitsPerPixel == 1   ? (width + 7) / 8
           : info.bitsPerPixel == 4 ? (width + 1) / 2
                                    : width * info.bitsPerPixel / 8;
}

std::string length_field(uint64_t length)
{
    if (length < 255)
        return {char(length)};
    if (length <= 32767)
        return '\xFF' + word(uint32_t(length));
    return '\xFF' + word(uint32_t(length >> 16) | 0x8000) + word(uint32_t(length));
}

} // namespace

bool RecordWriter::picture(HIMG image, int resolution, const RECT &zone, const RECT &adjusted)
{
    constexpr int LARGEST_SIDE = 0xFFFF;
    IMG_INFO page{};
    if (ImgGetInfo(image, &page) != ZOV_OK)
        return false;
    auto pixels_at = [resolution](int twips, int end) { return std::clamp(TwipsToPixels(twips, resolution), 0, end); };
    const RECT area{pixels_at(zone.left, page.width), pixels_at(zone.top, page.height),
                    pixels_at(zone.right, page.width), pixels_at(zone.bottom, page.height)};
    const int width = area.right - area.left, height = area.bottom - area.top;
    if (width < 1 || height < 1 || width > LARGEST_SIDE || height > LARGEST_SIDE)
        return false;

    IMG_INFO info{};
    void *bits = nullptr;
    {
        const AreaFormat format(page.bitsPerPixel == 24);
        if (ImgGetArea(image, &area, nullptr, &info, &bits) != ZOV_OK)
            return false;
    }
    const std::unique_ptr<void, ZOVERR (*)(void *)> owner(bits, ImgFreeArea);
    const bool framed = settings_.document.TextInBoxes != 0;
    if (framed)
        frame(2, zone, adjusted);
    file_.numbers("PDS", {0, 0, 0, 0, zone.right - zone.left, zone.bottom - zone.top});
    info.xres = resolution;
    pixels(info, static_cast<const char *>(bits), page.bitsPerPixel == 8 ? palette_of(image) : "");
    file_.empty(framed ? "APF" : "HNL");
    return true;
}

void RecordWriter::pixels(const IMG_INFO &info, const char *bits, const std::string &palette)
{
    const auto width = uint32_t(info.width), height = uint32_t(info.height), resolution = uint32_t(info.xres);
    const size_t bytes = row_bytes(info);
    const uint64_t length = uint64_t(bytes / LONGEST_RUN * (LONGEST_RUN + 1) + bytes % LONGEST_RUN + 1) * height + 14;
    file_.begin("PCT");
    file_.raw_hex(std::string("\x1F\0\x12", 3) + "MSG Graphics File" + std::string("\0\1\0\x0C\1\2", 6) +
                  word(resolution) + word(0) + word(0) + word(width) + word(height));
    file_.raw_hex(colour_block(info.bitsPerPixel, palette) + length_field(length));
    file_.raw_hex(word(width) + word(0) + word(height) + word(0) + word(resolution) + word(resolution) +
                  word(info.bitsPerPixel));
    for (uint32_t y = 0; y < height; ++y) {
        const std::string_view row(bits + size_t(y) * size_t(info.bytesPerLine), bytes);
        // A row that fills its last run ends with an empty one; the length counts it.
        for (size_t x = 0; x <= bytes; x += LONGEST_RUN) {
            const std::string_view run = row.substr(x, LONGEST_RUN);
            file_.raw_hex(std::string(1, char(run.size())));
            file_.raw_hex(run);
        }
        file_.save_some();
    }
    file_.raw_hex(std::string("\xFF\xFF\0", 3));
    file_.text("");
    file_.end();
}

} // namespace icf
