#include "page_data.h"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <jerror.h>
#include <jpeglib.h>
#include <zlib.h>

namespace {

bool is_jpeg(const PageShape &page) { return page.code != 0 && page.type != 1; }

// The library leaves through a jump; nothing that needs a destructor may be made between it and its goal.
struct Errors : jpeg_error_mgr {
    std::jmp_buf goal;
    bool lacksData = false; // pixels were wanted where the data had ended
    Errors()
    {
        jpeg_std_error(this);
        error_exit = [](j_common_ptr library) { std::longjmp(static_cast<Errors *>(library->err)->goal, 1); };
        emit_message = [](j_common_ptr library, int) {
            if (library->err->msg_code == JWRN_HIT_MARKER)
                static_cast<Errors *>(library->err)->lacksData = true;
        };
    }
};

Bytes jpeg_packed(const PageShape &page, const Bytes &pixels)
{
    Errors errors;
    jpeg_compress_struct encoder{};
    unsigned char *data = nullptr;
    unsigned long size = 0;
    encoder.err = &errors;
    volatile bool done = false;
    if (!setjmp(errors.goal)) {
        jpeg_create_compress(&encoder);
        jpeg_mem_dest(&encoder, &data, &size);
        encoder.image_width = page.width;
        encoder.image_height = page.height;
        encoder.input_components = page.type == 2 ? 1 : 3;
        encoder.in_color_space = page.type == 2 ? JCS_GRAYSCALE : JCS_EXT_BGR;
        jpeg_set_defaults(&encoder);
        jpeg_set_quality(&encoder, int(page.code), TRUE);
        jpeg_start_compress(&encoder, TRUE);
        while (encoder.next_scanline < page.height) {
            auto *line = const_cast<JSAMPROW>(pixels.data() + size_t(encoder.next_scanline) * page.line_bytes());
            jpeg_write_scanlines(&encoder, &line, 1);
        }
        jpeg_finish_compress(&encoder);
        done = true;
    }
    jpeg_destroy_compress(&encoder);
    Bytes bytes;
    if (done)
        bytes.assign(data, data + size);
    std::free(data);
    return bytes;
}

void jpeg_unpack(const PageShape &page, const Bytes &data, Bytes &pixels, uint32_t &lines)
{
    Errors errors;
    jpeg_decompress_struct decoder{};
    decoder.err = &errors;
    if (!setjmp(errors.goal)) {
        jpeg_create_decompress(&decoder);
        jpeg_mem_src(&decoder, data.data(), static_cast<unsigned long>(data.size()));
        jpeg_read_header(&decoder, TRUE);
        decoder.out_color_space = page.type == 2 ? JCS_GRAYSCALE : JCS_EXT_BGR;
        if (decoder.image_width == page.width && decoder.image_height == page.height) {
            jpeg_start_decompress(&decoder);
            while (decoder.output_scanline < page.height) {
                JSAMPROW line = pixels.data() + size_t(decoder.output_scanline) * page.line_bytes();
                jpeg_read_scanlines(&decoder, &line, 1);
                lines += !errors.lacksData;
            }
        }
    }
    jpeg_destroy_decompress(&decoder);
}

} // namespace

Bytes packed(const PageShape &page, const Bytes &pixels)
{
    if (is_jpeg(page))
        return jpeg_packed(page, pixels);
    uLongf size = compressBound(uLong(pixels.size()));
    Bytes data(size);
    if (compress2(data.data(), &size, pixels.data(), uLong(pixels.size()), Z_DEFAULT_COMPRESSION) != Z_OK)
        return {};
    data.resize(size);
    return data;
}

uint32_t unpack(const PageShape &page, const Bytes &data, Bytes &pixels)
{
    uint32_t lines = 0;
    pixels.resize(size_t(page.bytes()));
    if (is_jpeg(page)) {
        jpeg_unpack(page, data, pixels, lines);
        return lines;
    }
    z_stream stream{};
    if (inflateInit(&stream) != Z_OK)
        return 0;
    stream.next_in = const_cast<Bytef *>(data.data());
    stream.avail_in = uInt(data.size());
    stream.next_out = pixels.data();
    stream.avail_out = uInt(pixels.size());
    inflate(&stream, Z_FINISH);
    lines = uint32_t(stream.total_out / page.line_bytes());
    inflateEnd(&stream);
    return lines;
}
