#include "IMF/png_file.h"

#include <algorithm>
#include <cstring>
#include <png.h>

#include "IMF/inflated_png.h"
#include "IMF/library_jump.h"
#include "IMG/likely_resolution.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

struct Errors {
    jmp_buf jump;
    char text[200] = "";
};

// What hosts are told for the library's words.
const char *known_text(const char *text)
{
    static constexpr struct {
        const char *words, *text;
    } TEXTS[] = {{"ASCII conversion", "Not a PNG file"},
                 {"CRC error", "Invalid CRC"},
                 {"issing IHDR", "Missing IHDR block"},
                 {"integer out of range", "Block length too large"},
                 {"Not enough image data", "IDAT Block Expected"},
                 {"IEND: out of place", "Image Contains no Pixel Data"}};
    for (const auto &known : TEXTS)
        if (std::strstr(text, known.words))
            return known.text;
    return text;
}

void leave(png_structp png, png_const_charp text)
{
    auto &errors = *static_cast<Errors *>(png_get_error_ptr(png));
    std::strncpy(errors.text, known_text(text), sizeof errors.text - 1);
    std::longjmp(errors.jump, 1);
}
void say_nothing(png_structp, png_const_charp) {}

bool all_grey(const Palette &palette)
{
    for (size_t i = 0; i < palette.size(); i += 3)
        if (palette[i] != palette[i + 1] || palette[i] != palette[i + 2])
            return false;
    return true;
}

int32_t dots_per_inch(png_uint_32 perMetre)
{
    constexpr double METRES_PER_INCH = 0.0254, TOO_MANY = 1e6;
    return plausible_resolution(int(std::min(perMetre * METRES_PER_INCH + 0.5, TOO_MANY)), 100);
}

} // namespace

struct PngReader::Library {
    explicit Library(ByteFile &file) : input(file), fileSize(file.limit()) {}
    ~Library()
    {
        if (png)
            png_destroy_read_struct(&png, &info, nullptr);
    }

    static void pull(png_structp png, png_bytep out, size_t size)
    {
        auto &self = *static_cast<Library *>(png_get_io_ptr(png));
        if (!self.input_read(out, size))
            png_error(png, "Premature End-Of-File");
    }
    bool input_read(uint8_t *out, size_t size) noexcept
    {
        try {
            return inflated ? inflated->read(out, size) : input.read(out, size) == size;
        } catch (...) {
            return false;
        }
    }
    void open(Page &page);
    void read_info();
    void choose_form(Page &page);
    void read_palette(Page &page, int depth);

    Errors errors;
    png_structp png = nullptr;
    png_infop info = nullptr;
    BlockInput input;
    const uint32_t fileSize;
    std::unique_ptr<InflatedPng> inflated; // read in place of the input
    bool interlaced = false, dead = false, begun = false;
    size_t rowBytes = 0;
    std::vector<uint8_t> body; // of an interlaced page
    size_t nextRow = 0;
};

void PngReader::Library::read_info()
{
    png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &errors, leave, say_nothing);
    info = png ? png_create_info_struct(png) : nullptr;
    if (!info)
        std::longjmp(errors.jump, 1);
    png_set_read_fn(png, this, pull);
    // The checksum over the pixels costs a tenth of the time and finds nothing that those of the blocks do not.
    png_set_option(png, PNG_IGNORE_ADLER32, PNG_OPTION_ON);
    if (inflated)
        png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
    png_read_info(png, info);
}

// Colours of an indexed page; transparent ones are mixed with white.
void PngReader::Library::read_palette(Page &page, int depth)
{
    png_colorp colors = nullptr;
    png_bytep alphas = nullptr;
    int count = 0, alphaCount = 0;
    png_get_PLTE(png, info, &colors, &count);
    png_get_tRNS(png, info, &alphas, &alphaCount, nullptr);
    Palette palette = {};
    for (int i = 0; i < std::min(count, 256); ++i) {
        const int alpha = i < alphaCount ? alphas[i] : 255;
        const uint8_t channels[3] = {colors[i].red, colors[i].green, colors[i].blue};
        for (int c = 0; c < 3; ++c)
            palette[size_t(3 * i + c)] = uint8_t((channels[c] * alpha + 255 * (255 - alpha) + 127) / 255);
    }
    if (depth == 1)
        page.inverted = palette[0] + palette[1] + palette[2] < palette[3] + palette[4] + palette[5];
    else
        page.palette = palette;
}

void PngReader::Library::choose_form(Page &page)
{
    int depth = png_get_bit_depth(png, info);
    const int type = png_get_color_type(png, info);
    const bool color = type & PNG_COLOR_MASK_COLOR;
    page.inverted = false;
    if (type == PNG_COLOR_TYPE_PALETTE) {
        read_palette(page, depth);
        if (depth == 2)
            png_set_packing(png);
    } else {
        const bool transparent = (type & PNG_COLOR_MASK_ALPHA) || png_get_valid(png, info, PNG_INFO_tRNS);
        if (depth == 16)
            png_set_strip_16(png);
        if (transparent || depth == 2)
            png_set_expand(png);
        if (transparent) {
            png_color_16 white = {0, 255, 255, 255, 255};
            png_set_gamma(png, 1, 1); // or a file that names its gamma is mixed lighter than other programs do
            png_set_background(png, &white, PNG_BACKGROUND_GAMMA_SCREEN, 0, 1);
            depth = 8;
        }
        page.inverted = depth == 1;
        if (color)
            png_set_bgr(png);
    }
    page.bitsPerPixel = uint16_t(color && type != PNG_COLOR_TYPE_PALETTE ? 24 : depth == 1 || depth == 4 ? depth : 8);
    page.layout = page.bitsPerPixel == 24 ? CONV_BGR : 0;
}

PngReader::PngReader(ByteFile file) : ImageReader(std::move(file), FT_PNG) {}
PngReader::~PngReader() = default;

void PngReader::read_header(int32_t, Page &page)
{
    library_ = std::make_unique<Library>(file_);
    library_->input.start(0, file_.limit());
    library_->open(page);
}

void PngReader::Library::open(Page &page)
{
    const auto attemptOrFail = [&](const auto &work) {
        if (!attempt(errors, work))
            throw tagZOVERR(ZovSetError(ZOV_FILE_READ, 0, errors.text));
    };
    attemptOrFail([&] { read_info(); });
    page.width = int32_t(png_get_image_width(png, info));
    page.height = int32_t(png_get_image_height(png, info));
    page.xres = dots_per_inch(png_get_x_pixels_per_meter(png, info));
    page.yres = dots_per_inch(png_get_y_pixels_per_meter(png, info));
    page.format = FF_PNG;
    attemptOrFail([&] { choose_form(page); });
    page.fit(fileSize);
    attemptOrFail([&] {
        interlaced = png_set_interlace_handling(png) > 1;
        png_read_update_info(png, info);
        rowBytes = png_get_rowbytes(png, info);
    });
    if (rowBytes != size_t(page.lineBytes))
        throw ZOV_IMF_UNSUPPORTED;
}

// Begins once more, with the pixels at hand.
void PngReader::inflate()
{
    if (auto inflated = InflatedPng::of(file_)) {
        auto library = std::make_unique<Library>(file_);
        library->inflated = std::move(inflated);
        Page same;
        library->open(same);
        library_ = std::move(library);
    }
    library_->begun = true;
}

bool PngReader::read_line(uint8_t *out)
{
    if (!library_->begun)
        inflate();
    Library &library = *library_;
    const size_t height = size_t(page().height);
    if (library.interlaced && library.body.empty()) {
        library.body.assign(library.rowBytes * height, page().inverted ? uint8_t(~page().white()) : page().white());
        std::vector<png_bytep> rows(height);
        for (size_t y = 0; y < height; ++y)
            rows[y] = library.body.data() + y * library.rowBytes;
        library.dead = !attempt(library.errors, [&] { png_read_image(library.png, rows.data()); });
    }
    if (library.interlaced) {
        std::memcpy(out, library.body.data() + library.nextRow++ * library.rowBytes, library.rowBytes);
        if (library.dead && library.nextRow == height)
            throw ZOV_IMF_LINE;
        return true;
    }
    if (library.dead || !attempt(library.errors, [&] { png_read_row(library.png, out, nullptr); })) {
        if (!library.dead)
            ZovSetError(ZOV_IMF_LINE, 0, library.errors.text);
        library.dead = true;
        throw ZOV_IMF_LINE;
    }
    return true;
}

// ---- writing ----

struct PngWriter::Library {
    explicit Library(BlockOutput &output) : output(output) {}
    ~Library()
    {
        if (png)
            png_destroy_write_struct(&png, &info);
    }

    static void push(png_structp png, png_bytep data, size_t size)
    {
        if (BlockOutput::push(png_get_io_ptr(png), data, int32_t(size)) < 0)
            png_error(png, "Cannot write");
    }
    static void flush(png_structp) {}
    void write_info(const PageToWrite &page, bool indexed);

    Errors errors;
    png_structp png = nullptr;
    png_infop info = nullptr;
    BlockOutput &output;
};

void PngWriter::Library::write_info(const PageToWrite &page, bool indexed)
{
    png = png_create_write_struct(PNG_LIBPNG_VER_STRING, &errors, leave, say_nothing);
    info = png ? png_create_info_struct(png) : nullptr;
    if (!info)
        std::longjmp(errors.jump, 1);
    png_set_write_fn(png, &output, push, flush);
    const bool color = page.bitsPerPixel == 24;
    png_set_IHDR(png, info, png_uint_32(page.width), png_uint_32(page.height), color ? 8 : page.bitsPerPixel,
                 color     ? PNG_COLOR_TYPE_RGB
                 : indexed ? PNG_COLOR_TYPE_PALETTE
                           : PNG_COLOR_TYPE_GRAY,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_set_pHYs(png, info, png_uint_32(page.xres / 0.0254 + 0.5), png_uint_32(page.yres / 0.0254 + 0.5),
                 PNG_RESOLUTION_METER);
    if (indexed) {
        png_color colors[256];
        for (size_t i = 0; i < 256; ++i)
            colors[i] = {(*page.palette)[3 * i], (*page.palette)[3 * i + 1], (*page.palette)[3 * i + 2]};
        png_set_PLTE(png, info, colors, 256);
    }
    png_write_info(png, info);
}

PngWriter::PngWriter(ByteFile file) : ImageWriter(std::move(file)) {}
PngWriter::~PngWriter() = default;

void PngWriter::start(const PageToWrite &page)
{
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    page_ = page;
    lines_ = 0;
    output_.start(0);
    greys_.reset();
    if (page.palette && all_grey(*page.palette))
        greys_ = page.palette;
    line_.resize(page.bitsPerPixel == 1 || greys_ ? page.line_bytes() : 0);
    library_ = std::make_unique<Library>(output_);
    const bool indexed = page.palette && !greys_;
    if (!attempt(library_->errors, [&] { library_->write_info(page, indexed); }))
        throw ZOV_FILE_WRITE;
}

void PngWriter::line(const uint8_t *pixels)
{
    ++lines_;
    if (page_.bitsPerPixel == 1)
        std::transform(pixels, pixels + line_.size(), line_.begin(), [](uint8_t b) { return uint8_t(~b); });
    else if (greys_)
        std::transform(pixels, pixels + line_.size(), line_.begin(), [&](uint8_t i) { return (*greys_)[3u * i]; });
    const uint8_t *row = line_.empty() ? pixels : line_.data();
    if (!attempt(library_->errors, [&] { png_write_row(library_->png, row); }))
        throw ZOV_FILE_WRITE;
}

void PngWriter::finish()
{
    const std::vector<uint8_t> white(page_.line_bytes(), page_.bitsPerPixel == 1 ? 0 : 255);
    while (lines_ < page_.height) // of a page that ended early
        line(white.data());
    if (!attempt(library_->errors, [&] { png_write_end(library_->png, nullptr); }))
        throw ZOV_FILE_WRITE;
    output_.flush();
}
