// The pixels are bytes written as hexadecimal digits: a header, the colours, then each row in runs with their length.

#include "icf_picture.h"

#include <algorithm>
#include <memory>

#include "icf_stream.h"
#include "imgapi.h"
#include "pictures.h"

namespace {

// Each value stands for as much light.
bool is_grey(const std::vector<uint8_t> &palette)
{
    // Entry 5 has to be 5, 5, 5 at bytes 15 to 17. An empty palette passes too.
    for (size_t i = 0; i < palette.size(); ++i) {
        if (palette[i] != i / 3)
            return false;
    }
    return true;
}

// Moves only forward through the digits, so the fields that are not used have to be read as well,
// in their order. A bad run ends the reading with an IcfError, which read_icf_picture turns into
// an empty picture.
class PixelReader {
public:
    PixelReader(const std::string &file, uint64_t start) : bytes_(file.c_str(), start) {}

    Picture read()
    {
        constexpr int HEADER = 36;
        skip(HEADER);
        const std::vector<uint8_t> palette = read_palette();
        skip_length();
        // The comma drops the word between width and height.
        const int width = word(), height = (word(), word());
        word();
        const int resolution = word();
        word();
        const auto bitsPerPixel = uint16_t(word());
        if (width < 1 || height < 1 ||
            (bitsPerPixel != 1 && bitsPerPixel != 4 && bitsPerPixel != 8 && bitsPerPixel != 24))
            return {};
        std::vector<uint8_t> rows;
        // Rounded up to whole bytes: 10 pixels of 1 bit take 2.
        const size_t rowBytes = (size_t(width) * bitsPerPixel + 7) / 8;
        for (int y = 0; y < height; ++y)
            read_row(rows, rowBytes);
        return encode(rows, rowBytes, {width, height}, resolution, bitsPerPixel, palette);
    }

private:
    uint8_t byte() { return bytes_.hex_byte(); }
    int word()
    {
        // The low byte comes first, 34 12 for 0x1234. It is read in a statement of its own because
        // | does not fix which side is evaluated first.
        const int low = byte();
        return low | byte() << 8;
    }
    void skip(int count)
    {
        while (count--)
            byte();
    }

    // Red, green and blue; empty for pixels that are colours themselves.
    std::vector<uint8_t> read_palette()
    {
        constexpr int PALETTE = 2, LONG = 0xFF;
        std::vector<uint8_t> palette;
        if (word() != PALETTE)
            return palette;
        const int start = byte();
        // A length of 768 does not fit in one byte and comes as FF 00 03.
        palette.resize(size_t(start == LONG ? word() : start));
        for (uint8_t &value : palette)
            value = byte();
        for (size_t i = 0; i + 2 < palette.size(); i += 3)
            std::swap(palette[i], palette[i + 2]);
        word();
        return palette;
    }

    void skip_length()
    {
        // The length takes 1 byte, 3 if that byte is FF, or 5 if the word after FF has its top bit
        // set.
        constexpr int LONG = 0xFF, LONGER = 0x8000;
        if (byte() == LONG && (word() & LONGER))
            word();
    }

    // A row ends with a run that is not full.
    void read_row(std::vector<uint8_t> &rows, size_t rowBytes)
    {
        // A row of 300 bytes comes as runs of 127, 127 and 46; one of 254 needs a last run of 0.
        // The sum is checked before the bytes are taken, so rows never gets more than rowBytes per
        // row.
        constexpr size_t FULL = 127;
        size_t run = FULL, sum = 0;
        while (run == FULL) {
            run = byte();
            sum += run;
            if (run > FULL || sum > rowBytes)
                throw IcfError{ZOV_TXT_PICTURE};
            for (size_t i = 0; i < run; ++i)
                rows.push_back(byte());
        }
        if (sum != rowBytes)
            throw IcfError{ZOV_TXT_PICTURE};
    }

    static Picture encode(std::vector<uint8_t> &rows, size_t rowBytes, SIZE size, int resolution, uint16_t bitsPerPixel,
                          const std::vector<uint8_t> &palette)
    {
        constexpr size_t FULL_PALETTE = 768;
        for (size_t i = 0; bitsPerPixel == 24 && i + 2 < rows.size(); i += 3)
            std::swap(rows[i], rows[i + 2]);
        // The left pixel is in the high half. 17 stretches 0 to 15 over 0 to 255, so 3F becomes 51
        // and 255.
        if (bitsPerPixel == 4) { // grey steps
            std::vector<uint8_t> grey;
            for (int y = 0; y < size.cy; ++y) {
                for (int x = 0; x < size.cx; ++x)
                    grey.push_back(uint8_t(17 * (rows[size_t(y) * rowBytes + size_t(x / 2)] >> (x % 2 ? 0 : 4) & 15)));
            }
            rows = std::move(grey);
            rowBytes = size_t(size.cx);
            bitsPerPixel = 8;
        }
        // A grey palette is left out, since the values then are the light already.
        const bool coloured = bitsPerPixel == 8 && palette.size() == FULL_PALETTE && !is_grey(palette);
        HIMG image = nullptr;
        if (ImgCreateFromBuffer(size.cx, size.cy, resolution, resolution, bitsPerPixel, rows.data(), int32_t(rowBytes),
                                coloured ? palette.data() : nullptr, &image) != ZOV_OK)
            return {};
        const std::unique_ptr<tagZOVIMGSTRUCT, ZOVERR (*)(HIMG)> owner(image, ImgFree);
        return encode_picture(image, nullptr);
    }

    IcfStream bytes_;
};

} // namespace

Picture read_icf_picture(const std::string &file, uint64_t start, SIZE twips)
{
    try {
        Picture picture = PixelReader(file, start).read();
        // A size missing in one direction leaves the one that the picture came with.
        if (twips.cx > 0 && twips.cy > 0) {
            picture.widthTwips = twips.cx;
            picture.heightTwips = twips.cy;
        }
        return picture;
    } catch (const IcfError &) {
        return {};
    }
}
