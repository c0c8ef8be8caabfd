#include "IMF/gif_file.h"

#include <algorithm>

#include "imgproc.h"
#include "zovcore.h"

namespace {

constexpr size_t ScreenHead = 13, ImageHead = 9;
constexpr size_t LongestBlock = 255;
constexpr int CodeSize = 8; // of the pages written, whatever their depth

enum Mark : uint8_t { Extension = 0x21, Image = 0x2C, Trailer = 0x3B };

} // namespace

uint8_t GifReader::next_byte()
{
    const int value = m_input.byte();
    if (value < 0)
        throw ZOV_IMF_READ;
    return uint8_t(value);
}

void GifReader::skip_blocks()
{
    while (const uint8_t size = next_byte())
        m_input.skip(size);
}

void GifReader::read_header(int32_t, Page &page)
{
    uint8_t head[ScreenHead];
    m_input.start(0, m_file.limit());
    if (m_input.read(head, ScreenHead) != ScreenHead)
        throw ZOV_IMF_READ;
    if (std::string_view(reinterpret_cast<char *>(head), 4) != "GIF8")
        throw ZOV_IMF_FORMAT;
    const int tableBits = (head[10] & 7) + 1;
    page.width = low16(head + 6);
    page.height = low16(head + 8);
    page.bitsPerPixel = tableBits == 1 ? 1 : 8;
    page.format = FF_GIF;
    page.fit(m_file.limit());
    if (head[10] & 0x80) {
        Palette palette = {};
        const size_t size = size_t(3) << tableBits;
        if (m_input.read(palette.data(), size) != size)
            throw ZOV_IMF_READ;
        if (tableBits == 1)
            page.inverted = palette[0] + palette[1] + palette[2] < palette[3] + palette[4] + palette[5];
        else
            page.palette = palette;
    }
    find_image(page);

    const int codeSize = next_byte();
    if (codeSize < 1 || codeSize > 8)
        throw ZOV_IMF_FORMAT;
    m_blockLeft = 0;
    m_ended = false;
    m_pixels.resize(page.bitsPerPixel == 1 ? size_t(page.width) : 0);
    m_lzw = std::make_unique<LzwDecoder>(pull, this, LzwForm::Gif, codeSize);
}

void GifReader::find_image(Page &page)
{
    for (uint8_t mark = next_byte(); mark != Image; mark = next_byte()) {
        if (mark != Extension)
            throw ZOV_IMF_FORMAT;
        next_byte(); // what it extends
        skip_blocks();
    }
    uint8_t head[ImageHead];
    if (m_input.read(head, ImageHead) != ImageHead)
        throw ZOV_IMF_READ;
    const bool wholeScreen =
        !low16(head) && !low16(head + 2) && low16(head + 4) == page.width && low16(head + 6) == page.height;
    if (!wholeScreen || (head[8] & 0x80))
        throw ZOV_IMF_UNSUPPORTED;
    if (head[8] & 0x40)
        page.layout = CONV_INTERLACED;
}

// The data comes in blocks with their length in front; an empty one ends it.
int32_t GifReader::pull(void *reader, uint8_t *buffer, int32_t size) noexcept
{
    auto &self = *static_cast<GifReader *>(reader);
    int32_t done = 0;
    try {
        while (done < size && !self.m_ended) {
            if (!self.m_blockLeft)
                self.m_blockLeft = std::max(self.m_input.byte(), 0);
            const int part = std::min(self.m_blockLeft, size - done);
            const size_t got = self.m_input.read(buffer + done, size_t(part));
            self.m_ended = got == 0;
            self.m_blockLeft -= int(got);
            done += int32_t(got);
        }
    } catch (tagZOVERR) {
        self.m_ended = true;
    }
    return done;
}

bool GifReader::read_line(uint8_t *out)
{
    const size_t width = size_t(page().width);
    if (m_pixels.empty())
        return m_lzw->read(out, width) == width;
    if (m_lzw->read(m_pixels.data(), width) != width)
        return false;
    std::fill_n(out, page().lineBytes, 0);
    for (size_t x = 0; x < width; ++x)
        out[x / 8] |= uint8_t((m_pixels[x] & 1) << (~x & 7));
    return true;
}

// ---- writing ----

GifWriter::~GifWriter() { ZovMemFree(m_map); }

Palette GifWriter::choose_colors()
{
    const uint32_t bits = m_page.bitsPerPixel, colors = 1u << std::min(bits, 8u);
    Palette palette = {};
    if (bits == 24) {
        uint8_t channels[3][256];
        ZovMemFree(m_map);
        m_map = nullptr;
        if (!m_page.bits)
            throw ZOV_IMF_UNSUPPORTED;
        m_map = QuantizeColors(m_page.bits, m_page.bytesPerLine, m_page.width, m_page.height, channels[0], channels[1],
                               channels[2], 256, palette.data());
        if (!m_map)
            throw ZOV_IMF_SIZE;
        std::fill_n(m_map, 65536, uint16_t(0));
    } else if (m_page.palette) {
        palette = *m_page.palette;
    } else {
        for (uint32_t i = 0; i < colors; ++i)
            std::fill_n(palette.begin() + 3 * i, 3, uint8_t(bits == 1 ? 255 - 255 * i : 255 * i / (colors - 1)));
    }
    return palette;
}

void GifWriter::start(const PageToWrite &page)
{
    const int bits = page.bitsPerPixel;
    if (bits != 1 && bits != 4 && bits != 8 && bits != 24)
        throw ZOV_IMF_UNSUPPORTED;
    if (m_file.size())
        throw ZOV_IMF_NOT_EMPTY;
    if (page.width > UINT16_MAX || page.height > UINT16_MAX)
        throw ZOV_IMF_SIZE;
    m_page = page;
    m_pixels.resize(bits == 8 ? 0 : size_t(page.width) + 8);
    m_block.clear();
    m_output.start(0);

    const int tableBits = std::min(bits, 8);
    const Palette palette = choose_colors();
    uint8_t head[ScreenHead] = {'G', 'I', 'F', '8', '9', 'a'};
    put_low16(head + 6, uint32_t(page.width));
    put_low16(head + 8, uint32_t(page.height));
    head[10] = uint8_t(0xF0 | (tableBits - 1));
    m_output.write(head, ScreenHead);
    m_output.write(palette.data(), size_t(3) << tableBits);
    static constexpr uint8_t Control[8] = {Extension, 0xF9, 4};
    m_output.write(Control, sizeof Control);
    uint8_t image[1 + ImageHead] = {Image};
    put_low16(image + 5, uint32_t(page.width));
    put_low16(image + 7, uint32_t(page.height));
    m_output.write(image, sizeof image);
    m_output.byte(CodeSize);
    m_lzw = std::make_unique<LzwEncoder>(push, this, LzwForm::Gif, CodeSize);
}

void GifWriter::line(const uint8_t *pixels)
{
    const size_t width = size_t(m_page.width);
    const uint8_t *indices = m_pixels.empty() ? pixels : m_pixels.data();
    if (m_page.bitsPerPixel == 24)
        MapColorsToPalette(pixels, 0, m_page.width, m_pixels.data(), 0, m_map);
    else if (m_page.bitsPerPixel == 4)
        for (size_t x = 0; x < width; ++x)
            m_pixels[x] = x & 1 ? pixels[x / 2] & 15 : pixels[x / 2] >> 4;
    else if (m_page.bitsPerPixel == 1)
        for (size_t x = 0; x < width; ++x)
            m_pixels[x] = pixels[x / 8] >> (~x & 7) & 1;
    if (!m_lzw->write(indices, width))
        throw ZOV_IMF_WRITE;
}

void GifWriter::flush_block()
{
    m_output.byte(uint8_t(m_block.size()));
    m_output.write(m_block.data(), m_block.size());
    m_block.clear();
}

int32_t GifWriter::push(void *writer, const uint8_t *data, int32_t size) noexcept
{
    auto &self = *static_cast<GifWriter *>(writer);
    try {
        for (int32_t i = 0; i < size; ++i) {
            self.m_block.push_back(data[i]);
            if (self.m_block.size() == LongestBlock)
                self.flush_block();
        }
        return size;
    } catch (...) {
        return -1;
    }
}

void GifWriter::finish()
{
    if (!m_lzw->finish())
        throw ZOV_IMF_WRITE;
    if (!m_block.empty())
        flush_block();
    m_output.byte(0);
    m_output.byte(Trailer);
    m_output.flush();
}
