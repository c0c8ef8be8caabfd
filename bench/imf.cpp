// Image files beside the libraries that others read them with.
//
//   bench_imf [PAGE or FOLDER...]     those of tests/Pages/set where none are named
//
// Codecs work from memory to memory on the same compressed strip. Whole files go from the file cache to a bitmap. For
// JPEG and PNG the peer is the bare library that both sides use, so little more than 1.00 can be reached.

#include "imf.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <jpeglib.h>
#include <leptonica/allheaders.h>
#include <png.h>
#include <string>
#include <tiffio.h>
#include <vector>

#include "IMF/lzw.h"
#include "IMF/packbits.h"
#include "imgapi.h"
#include "qvkit/codecs.h"
#include "rounds.h"
#include "scanned_pages.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Hands compressed bytes to the decoders' callback. pull moves next on through data, which must
// outlive the Stream; next is not set back, so one Stream serves one pass.
struct Stream {
    const Bytes &data;
    size_t next = 0;

    // Gives what is left when less than size remains: with 10 bytes left, a call for 4096 answers
    // 10 and the next one 0.
    static int32_t pull(void *stream, uint8_t *buffer, int32_t size)
    {
        auto &self = *static_cast<Stream *>(stream);
        const size_t count = std::min(size_t(size), self.data.size() - self.next);
        std::memcpy(buffer, self.data.data() + self.next, count);
        self.next += count;
        return int32_t(count);
    }
    static int32_t push(void *bytes, const uint8_t *data, int32_t size)
    {
        auto &out = *static_cast<Bytes *>(bytes);
        out.insert(out.end(), data, data + size);
        return size;
    }
};

struct Coding {
    const char *name;
    uint16_t compression;
    // Goes to GROUP3OPTIONS, where 1 means two-dimensional coding; decode hands the same value to
    // CG3G4.
    uint32_t options;
};

// The page in one strip of the given coding, made by the peer.
struct Strip {
    uint32_t width = 0, height = 0;
    uint16_t bits = 1;
    Coding coding = {};
    Bytes pixels, data;
    size_t line = 0;
};

// Opens a file whose strip 0 is the whole page, since the rows per strip equal the height. The
// caller writes the strip and closes the file.
TIFF *create(const std::string &path, const Strip &strip)
{
    TIFF *file = TIFFOpen(path.c_str(), "w");
    TIFFSetField(file, TIFFTAG_IMAGEWIDTH, strip.width);
    TIFFSetField(file, TIFFTAG_IMAGELENGTH, strip.height);
    TIFFSetField(file, TIFFTAG_ROWSPERSTRIP, strip.height);
    TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, strip.bits);
    TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(file, TIFFTAG_PHOTOMETRIC, strip.bits == 1 ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK);
    TIFFSetField(file, TIFFTAG_COMPRESSION, strip.coding.compression);
    // libtiff knows this field only after COMPRESSION has chosen the codec, so it has to come
    // later.
    if (strip.coding.compression == COMPRESSION_CCITTFAX3)
        TIFFSetField(file, TIFFTAG_GROUP3OPTIONS, strip.coding.options);
    return file;
}

// Lets libtiff compress the pixels into path and reads the strip back undecoded, so that both
// decoders start from the same bytes. bench_decoder opens the same file, so this has to run before
// it for each coding.
void fill(Strip &strip, const std::string &path)
{
    TIFF *file = create(path, strip);
    // libtiff asks for a writable buffer and may reorder bytes in it; strip.pixels has to stay as
    // it is for the comparison afterwards.
    Bytes copy = strip.pixels;
    TIFFWriteEncodedStrip(file, 0, copy.data(), tmsize_t(copy.size()));
    TIFFClose(file);
    file = TIFFOpen(path.c_str(), "r");
    strip.data.resize(size_t(TIFFRawStripSize(file, 0)));
    TIFFReadRawStrip(file, 0, strip.data.data(), tmsize_t(strip.data.size()));
    TIFFClose(file);
}

// Takes one row of strip.line bytes per step, so out must hold a whole number of rows. Stream and
// decoder are made anew in each call, so every round starts at the first byte of the strip. The
// three CCITT codings go to CG3G4, told apart by compression and options.
void decode(const Strip &strip, Bytes &out)
{
    Stream stream = {strip.data};
    uint8_t *line = out.data(), *const end = line + out.size();
    if (strip.coding.compression == COMPRESSION_LZW) {
        LzwDecoder decoder(Stream::pull, &stream, LzwForm::Tiff, 8);
        for (; line < end; line += strip.line)
            decoder.read(line, strip.line);
    } else if (strip.coding.compression == COMPRESSION_PACKBITS) {
        PackBitsDecoder decoder(Stream::pull, &stream, false);
        for (; line < end; line += strip.line)
            decoder.line(line, strip.line);
    } else {
        CG3G4 decoder;
        decoder.DecodeInit(Stream::pull, &stream, int32_t(strip.width), strip.coding.compression,
                           int32_t(strip.coding.options), 1, 0);
        for (; line < end; line += strip.line)
            decoder.DecodeBuffer(line);
    }
}

void bench_decoder(const Strip &strip, const std::string &path, const std::string &name)
{
    Bytes ours(strip.pixels.size()), theirs(strip.pixels.size());
    TIFF *file = TIFFOpen(path.c_str(), "r");
    bench::compare(
        name.c_str(), [&] { decode(strip, ours); },
        [&] { TIFFReadEncodedStrip(file, 0, theirs.data(), tmsize_t(theirs.size())); });
    TIFFClose(file);
    // The codings are lossless, so both results of the last round must equal the pixels that the
    // strip was made from; comparing them only with each other would miss an error they share.
    if (ours != theirs || ours != strip.pixels)
        std::printf("    DIFFERENT PIXELS\n");
}

void bench_encoder(const Strip &strip, const std::string &path, const std::string &name)
{
    Bytes out;
    TIFF *file = create(path + ".out", strip);
    Bytes copy = strip.pixels;
    bench::compare(
        name.c_str(),
        [&] {
            // clear keeps the memory of the round before, so later rounds hardly pay for growing
            // the vector.
            out.clear();
            CG3G4 encoder;
            encoder.EncodeInit(Stream::push, &out, int32_t(strip.width), FF_TIFG4);
            for (size_t at = 0; at < strip.pixels.size(); at += strip.line)
                encoder.EncodeBuffer(strip.pixels.data() + at);
            encoder.EncodeEnd(nullptr);
        },
        [&] { TIFFWriteEncodedStrip(file, 0, copy.data(), tmsize_t(copy.size())); });
    TIFFClose(file);
}

// Reads the page row by row with libtiff, then codes it in five ways. The page must have one bit
// per pixel: bits keeps its 1, while line comes from the file, 310 bytes for a width of 2480.
void bench_codecs(const std::filesystem::path &page, const std::string &work)
{
    TIFF *file = TIFFOpen(page.c_str(), "r");
    Strip strip;
    TIFFGetField(file, TIFFTAG_IMAGEWIDTH, &strip.width);
    TIFFGetField(file, TIFFTAG_IMAGELENGTH, &strip.height);
    strip.line = size_t(TIFFScanlineSize(file));
    strip.pixels.resize(strip.line * strip.height);
    for (uint32_t y = 0; y < strip.height; ++y)
        TIFFReadScanline(file, strip.pixels.data() + y * strip.line, y);
    TIFFClose(file);
    const std::string name = page.stem();
    for (const Coding coding : {Coding{"G4", COMPRESSION_CCITTFAX4, 0}, Coding{"G3", COMPRESSION_CCITTFAX3, 0},
                                Coding{"G3 2D", COMPRESSION_CCITTFAX3, 1}, Coding{"LZW", COMPRESSION_LZW, 0},
                                Coding{"PackBits", COMPRESSION_PACKBITS, 0}}) {
        strip.coding = coding;
        fill(strip, work);
        bench_decoder(strip, work, "decode " + std::string(coding.name) + ", " + name);
        // bench_encoder codes as FF_TIFG4 whatever the strip says, so the other codings would meet
        // a peer that does different work.
        if (coding.compression == COMPRESSION_CCITTFAX4)
            bench_encoder(strip, work, "encode G4, " + name);
    }
}

void load(const std::string &path)
{
    HIMG image = nullptr;
    if (ImfLoadPage(path.c_str(), 0, &image))
        std::printf("    NOT LOADED\n");
    ImgFree(image);
}

// The library alone, into one bitmap.
void bare_jpeg(const std::string &path)
{
    FILE *file = std::fopen(path.c_str(), "rb");
    jpeg_decompress_struct decoder;
    jpeg_error_mgr errors;
    // The error manager has to be in place before jpeg_create_decompress, which may already report
    // through it. The standard one ends the program on a fatal error.
    decoder.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&decoder);
    jpeg_stdio_src(&decoder, file);
    jpeg_read_header(&decoder, TRUE);
    jpeg_start_decompress(&decoder);
    // The output sizes are settled only once jpeg_start_decompress has run.
    const size_t stride = size_t(decoder.output_width) * size_t(decoder.output_components);
    Bytes bitmap(stride * decoder.output_height);
    while (decoder.output_scanline < decoder.output_height) {
        // output_scanline moves on with each row read, so it gives both the place in the bitmap
        // and the end of the loop.
        JSAMPROW row = bitmap.data() + stride * decoder.output_scanline;
        jpeg_read_scanlines(&decoder, &row, 1);
    }
    jpeg_destroy_decompress(&decoder);
    std::fclose(file);
}

void bare_png(const std::string &path)
{
    FILE *file = std::fopen(path.c_str(), "rb");
    // With no error functions and no setjmp, a damaged file ends the program.
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_read_info(png, info);
    Bytes bitmap(png_get_rowbytes(png, info) * png_get_image_height(png, info));
    for (size_t at = 0; at < bitmap.size(); at += png_get_rowbytes(png, info))
        png_read_row(png, bitmap.data() + at, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
    std::fclose(file);
}

void bench_file(const std::string &path, const std::string &name)
{
    bench::compare(("file to bitmap, " + name).c_str(), [&] { load(path); },
                   [&] {
                       PIX *pix = pixRead(path.c_str());
                       pixDestroy(&pix);
                   });
    if (path.ends_with(".jpg"))
        bench::compare(("  beside the bare library, " + name).c_str(), [&] { load(path); }, [&] { bare_jpeg(path); });
    if (path.ends_with(".png"))
        bench::compare(("  beside the bare library, " + name).c_str(), [&] { load(path); }, [&] { bare_png(path); });
}

} // namespace

int main(int count, char **arguments)
{
    const std::vector<std::filesystem::path> pages = bench::scanned_pages(count, arguments);
    TIFFSetWarningHandler(nullptr);
    ImfEL(1);
    const std::string work = std::filesystem::temp_directory_path() / ("bench-imf-" + std::to_string(std::rand()));
    for (const std::filesystem::path &page : pages)
        if (page.extension() == ".tif")
            bench_codecs(page, work);
    for (const std::filesystem::path &page : pages)
        bench_file(page, page.filename());
    // remove answers false for a file that does not exist, so this also works when no TIFF page
    // was measured.
    std::filesystem::remove(work);
    std::filesystem::remove(work + ".out");
}
