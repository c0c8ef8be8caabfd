/*
 * Reads and writes GIF files of one image. In the reader, read_header() goes through the blocks up
 * to the image data and sets up the decoder, which fetches its bytes through pull() while
 * read_line() asks for pixels. The writer runs the other way: start() writes the heads and the
 * colours, line() feeds the encoder, and push() gathers its output into blocks. The writer's calls
 * must come in the order start(), line() for each row, finish(), as the last of them writes out
 * what is still held back.
 */
#include "IMF/gif_file.h"

#include <algorithm>

#include "imgproc.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

constexpr size_t SCREEN_HEAD = 13, IMAGE_HEAD = 9;
constexpr size_t LONGEST_BLOCK = 255;
constexpr int CODE_SIZE = 8; // of the pages written, whatever their depth
constexpr uint8_t CONTROL_LABEL = 0xF9;

enum Mark : uint8_t { Extension = 0x21, Image = 0x2C, Trailer = 0x3B };

} // namespace

void GifReader::skip_blocks()
{
    while (const uint8_t size = input_.next_byte())
        input_.skip(size);
}

void GifReader::read_header(int32_t, Page &page)
{
    uint8_t head[SCREEN_HEAD];
    input_.start(0, file_.limit());
    if (input_.read(head, SCREEN_HEAD) != SCREEN_HEAD)
        throw ZOV_IMF_READ;
    // Four letters are compared, so both GIF87a and GIF89a pass.
    if (std::string_view(reinterpret_cast<char *>(head), 4) != "GIF8")
        throw ZOV_IMF_FORMAT;
    // Flags of 0x91 give 2 bits: a table of 4 colours in 12 bytes, and a page of 8 bits a pixel.
    // Only a table of two colours makes a 1-bit page.
    const int tableBits = (head[10] & 7) + 1;
    page.width = low16(head + 6);
    page.height = low16(head + 8);
    page.bitsPerPixel = tableBits == 1 ? 1 : 8;
    page.format = FF_GIF;
    page.fit(file_.limit());
    const bool hasColors = head[10] & 0x80;
    Palette palette = {};
    const size_t size = hasColors ? size_t(3) << tableBits : 0;
    if (input_.read(palette.data(), size) != size)
        throw ZOV_IMF_READ;
    // Needs the page's width and height from above for its comparison, and leaves the input at the
    // code size. The colours wait for the transparent one it finds.
    const int transparent = find_image(page);
    if (hasColors)
        set_colors(page, palette, transparent);

    const int codeSize = input_.next_byte();
    if (codeSize < 1 || codeSize > 8)
        throw ZOV_IMF_FORMAT;
    blockLeft_ = 0;
    ended_ = isCut_ = false;
    // The decoder gives a byte for each pixel. Only 1-bit pages need this buffer to pack them
    // from; read_line() takes an empty one as the sign to decode straight into the caller's line.
    pixels_.resize(page.bitsPerPixel == 1 ? size_t(page.width) : 0);
    lzw_ = std::make_unique<LzwDecoder>(pull, this, LzwForm::Gif, codeSize);
}

// Transparent pixels lie over white paper.
void GifReader::set_colors(Page &page, Palette palette, int transparent)
{
    if (transparent >= 0)
        std::fill_n(palette.begin() + ptrdiff_t(3) * transparent, 3, uint8_t(255));
    if (page.bitsPerPixel > 1) {
        page.palette = palette;
        return;
    }
    // The brighter colour is told by the sum of its channels: black, 0, before white, 765, makes
    // the page inverted. As 765 is the highest sum, a colour equal to a whitened one is white too.
    const int first = palette[0] + palette[1] + palette[2], second = palette[3] + palette[4] + palette[5];
    page.inverted = first < second;
    blank_ = transparent >= 0 && first == second;
}

// Answers the transparent colour, or -1.
int GifReader::find_image(Page &page)
{
    int transparent = -1;
    for (uint8_t mark = input_.next_byte(); mark != Image; mark = input_.next_byte()) {
        if (mark != Extension)
            throw ZOV_IMF_FORMAT;
        // After a control block, read with its length, the input stands at the next length byte;
        // after another label it stands at the first. skip_blocks() can go on from either.
        if (input_.next_byte() == CONTROL_LABEL) {
            uint8_t control[5]; // its length, flags, a time, a colour
            if (input_.read(control, sizeof control) != sizeof control || control[0] != 4)
                throw ZOV_IMF_FORMAT;
            transparent = control[1] & 1 ? control[4] : -1;
        }
        skip_blocks();
    }
    uint8_t head[IMAGE_HEAD];
    if (input_.read(head, IMAGE_HEAD) != IMAGE_HEAD)
        throw ZOV_IMF_READ;
    const bool wholeScreen =
        !low16(head) && !low16(head + 2) && low16(head + 4) == page.width && low16(head + 6) == page.height;
    if (!wholeScreen || (head[8] & 0x80))
        throw ZOV_IMF_UNSUPPORTED;
    if (head[8] & 0x40)
        page.layout = CONV_INTERLACED;
    return transparent;
}

// The data comes in blocks with their length in front; an empty one ends it.
int32_t GifReader::pull(void *reader, uint8_t *buffer, int32_t size) noexcept
{
    auto &self = *static_cast<GifReader *>(reader);
    int32_t done = 0;
    try {
        while (done < size && !self.ended_) {
            // blockLeft_ lasts from call to call, as a request may end inside a block. A length of
            // 0 makes got 0 and ends the data without isCut_; a read that falls short of part sets
            // isCut_.
            if (!self.blockLeft_)
                self.blockLeft_ = self.input_.next_byte();
            const int part = std::min(self.blockLeft_, size - done);
            const size_t got = self.input_.read(buffer + done, size_t(part));
            self.ended_ = got == 0;
            self.isCut_ = got < size_t(part);
            self.blockLeft_ -= int(got);
            done += int32_t(got);
        }
    } catch (...) {
        // No exception may leave this callback, so a failure is kept in the flags, and read_line()
        // throws when pixels are lacking.
        self.ended_ = self.isCut_ = true;
    }
    return done;
}

bool GifReader::read_line(uint8_t *out)
{
    const size_t width = size_t(page().width);
    if (lzw_->read(pixels_.empty() ? out : pixels_.data(), width) != width) {
        if (isCut_)
            throw ZOV_IMF_READ;
        return false;
    }
    if (pixels_.empty())
        return true;
    // Cleared first because the bits are only added. Pixel 10 goes to byte 1, shifted left by 5. A
    // blank page is still decoded, to keep its place in the data, but its lines stay 0.
    std::fill_n(out, page().lineBytes, 0);
    for (size_t x = 0; x < width && !blank_; ++x)
        out[x / 8] |= uint8_t((pixels_[x] & 1) << (~x & 7));
    return true;
}

// ---- writing ----

GifWriter::~GifWriter() { ZovMemFree(map_); }

Palette GifWriter::choose_colors()
{
    const uint32_t bits = page_.bitsPerPixel, colors = 1u << std::min(bits, 8u);
    Palette palette = {};
    if (bits == 24) {
        uint8_t channels[3][256];
        // A map from an earlier start() is freed here, and the pointer is cleared so that a throw
        // below does not let the destructor free it again.
        ZovMemFree(map_);
        map_ = nullptr;
        if (!page_.bits)
            throw ZOV_IMF_UNSUPPORTED;
        map_ = QuantizeColors(page_.bits, page_.bytesPerLine, page_.width, page_.height, channels[0], channels[1],
                              channels[2], 256, palette.data());
        if (!map_)
            throw ZOV_IMF_SIZE;
        std::fill_n(map_, 65536, uint16_t(0));
    } else if (page_.palette) {
        palette = *page_.palette;
    } else {
        // Without a palette, 1-bit pages get white for 0 and black for 1, deeper ones a ramp from
        // black to white: with 4 bits the step is 255 / 15 = 17.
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
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    if (page.width > UINT16_MAX || page.height > UINT16_MAX)
        throw ZOV_IMF_SIZE;
    page_ = page;
    // 8-bit rows already hold one index a byte and go to the encoder as they are, for which line()
    // takes the empty buffer as the sign.
    pixels_.resize(bits == 8 ? 0 : size_t(page.width) + 8);
    block_.clear();
    output_.start(0);

    // Pages of 24 bits are reduced to 256 colours: the flags become 0xF7 and the table takes 768
    // bytes.
    const int tableBits = std::min(bits, 8);
    const Palette palette = choose_colors();
    uint8_t head[SCREEN_HEAD] = {'G', 'I', 'F', '8', '9', 'a'};
    put_low16(head + 6, uint32_t(page.width));
    put_low16(head + 8, uint32_t(page.height));
    head[10] = uint8_t(0xF0 | (tableBits - 1));
    output_.write(head, SCREEN_HEAD);
    output_.write(palette.data(), size_t(3) << tableBits);
    // The bytes left at zero include the empty block that ends the extension.
    static constexpr uint8_t CONTROL[8] = {Extension, CONTROL_LABEL, 4};
    output_.write(CONTROL, sizeof CONTROL);
    uint8_t image[1 + IMAGE_HEAD] = {Image};
    put_low16(image + 5, uint32_t(page.width));
    put_low16(image + 7, uint32_t(page.height));
    output_.write(image, sizeof image);
    output_.byte(CODE_SIZE);
    lzw_ = std::make_unique<LzwEncoder>(push, this, LzwForm::Gif, CODE_SIZE);
}

// Brings the row to one index a byte for the encoder. In a 4-bit row the left pixel is in the high
// half: 0xA3 gives 10, then 3.
void GifWriter::line(const uint8_t *pixels)
{
    const size_t width = size_t(page_.width);
    const uint8_t *indices = pixels_.empty() ? pixels : pixels_.data();
    if (page_.bitsPerPixel == 24)
        MapColorsToPalette(pixels, 0, page_.width, pixels_.data(), 0, map_);
    else if (page_.bitsPerPixel == 4)
        for (size_t x = 0; x < width; ++x)
            pixels_[x] = x & 1 ? pixels[x / 2] & 15 : pixels[x / 2] >> 4;
    else if (page_.bitsPerPixel == 1)
        for (size_t x = 0; x < width; ++x)
            pixels_[x] = pixels[x / 8] >> (~x & 7) & 1;
    if (!lzw_->write(indices, width))
        throw ZOV_IMF_WRITE;
}

// Must not be called with an empty block_, whose length of 0 would end the image data.
void GifWriter::flush_block()
{
    output_.byte(uint8_t(block_.size()));
    output_.write(block_.data(), block_.size());
    block_.clear();
}

int32_t GifWriter::push(void *writer, const uint8_t *data, int32_t size) noexcept
{
    auto &self = *static_cast<GifWriter *>(writer);
    try {
        for (int32_t i = 0; i < size; ++i) {
            self.block_.push_back(data[i]);
            // The length has to fit in one byte, so a block is written as soon as it holds 255.
            if (self.block_.size() == LONGEST_BLOCK)
                self.flush_block();
        }
        return size;
    } catch (...) {
        return -1;
    }
}

void GifWriter::finish()
{
    // The encoder comes first, since it may still push codes into block_. The rest of that block
    // follows, then the empty block and the trailer.
    if (!lzw_->finish())
        throw ZOV_IMF_WRITE;
    if (!block_.empty())
        flush_block();
    output_.byte(0);
    output_.byte(Trailer);
    output_.flush();
}
