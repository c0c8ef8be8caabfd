#include "IMF/jpeg_sink.h"

#include "IMF/jpeg_errors.h"
#include "imf.h"
#include "qvkit/kernels.h"

namespace {

constexpr size_t BLOCK_SIZE = 16384;

int32_t quality_of(int32_t format)
{
    int32_t quality = -1;
    ImfGetJPGQuality(&quality);
    if (quality >= 0)
        return quality;
    return format == FF_JPG_SUPERB ? 100 : format == FF_JPG_LOW ? 50 : 75;
}

} // namespace

struct JpegSink::Library {
    explicit Library(BlockOutput &output) : output(output) {}
    ~Library()
    {
        if (live)
            jpeg_destroy_compress(&encoder);
    }

    static void begin(j_compress_ptr encoder);
    static boolean empty(j_compress_ptr encoder);
    static void end(j_compress_ptr encoder);
    void connect(const PageToWrite &page, bool color);

    JpegErrors errors;
    jpeg_compress_struct encoder = {};
    jpeg_destination_mgr destination = {};
    bool live = false;
    BlockOutput &output;
    std::vector<uint8_t> block = std::vector<uint8_t>(BLOCK_SIZE);
    std::vector<uint8_t> widened; // a line in the samples that the library takes
    std::optional<Palette> palette;
    int32_t width = 0;
};

void JpegSink::Library::begin(j_compress_ptr encoder)
{
    auto &self = *static_cast<Library *>(encoder->client_data);
    self.destination.next_output_byte = self.block.data();
    self.destination.free_in_buffer = BLOCK_SIZE;
}

boolean JpegSink::Library::empty(j_compress_ptr encoder)
{
    auto &self = *static_cast<Library *>(encoder->client_data);
    if (BlockOutput::push(&self.output, self.block.data(), int32_t(BLOCK_SIZE)) < 0)
        ERREXIT(encoder, JERR_FILE_WRITE);
    begin(encoder);
    return TRUE;
}

void JpegSink::Library::end(j_compress_ptr encoder)
{
    auto &self = *static_cast<Library *>(encoder->client_data);
    if (BlockOutput::push(&self.output, self.block.data(), int32_t(BLOCK_SIZE - self.destination.free_in_buffer)) < 0)
        ERREXIT(encoder, JERR_FILE_WRITE);
}

void JpegSink::Library::connect(const PageToWrite &page, bool color)
{
    encoder.err = errors.start();
    jpeg_create_compress(&encoder);
    live = true;
    encoder.client_data = this;
    destination.init_destination = begin;
    destination.empty_output_buffer = empty;
    destination.term_destination = end;
    encoder.dest = &destination;
    encoder.image_width = JDIMENSION(page.width);
    encoder.image_height = JDIMENSION(page.height);
    encoder.input_components = color ? 3 : 1;
    encoder.in_color_space = color ? JCS_RGB : JCS_GRAYSCALE;
    jpeg_set_defaults(&encoder);
    encoder.density_unit = 1;
    encoder.X_density = uint16_t(page.xres);
    encoder.Y_density = uint16_t(page.yres);
    jpeg_set_quality(&encoder, quality_of(page.format), TRUE);
    jpeg_start_compress(&encoder, TRUE);
}

JpegSink::JpegSink(BlockOutput &output) : library_(std::make_unique<Library>(output)) {}
JpegSink::~JpegSink() = default;

void JpegSink::start(const PageToWrite &page)
{
    if (page.bitsPerPixel != 4 && page.bitsPerPixel != 8 && page.bitsPerPixel != 24)
        throw ZOV_IMF_UNSUPPORTED;
    library_ = std::make_unique<Library>(library_->output); // nothing of a page that was begun before
    Library &library = *library_;
    library.palette = page.bitsPerPixel == 8 ? page.palette : std::nullopt;
    library.width = page.width;
    const bool color = page.bitsPerPixel == 24 || library.palette;
    if (page.bitsPerPixel == 4 || library.palette)
        library.widened.resize(size_t(page.width) * 3);
    if (!attempt(library.errors, [&] { library.connect(page, color); }))
        throw ZOV_IMF_WRITE;
}

void JpegSink::line(const uint8_t *pixels)
{
    Library &library = *library_;
    const uint8_t *samples = library.widened.empty() ? pixels : library.widened.data();
    if (library.palette) {
        PalToRgbLine(pixels, library.widened.data(), library.width, library.palette->data());
    } else if (!library.widened.empty()) {
        for (int32_t x = 0; x < library.width; ++x)
            library.widened[size_t(x)] = uint8_t(x & 1 ? pixels[x / 2] << 4 : pixels[x / 2] & 0xF0);
    }
    JSAMPROW row = const_cast<JSAMPROW>(samples);
    unsigned taken = 0;
    if (!attempt(library.errors, [&] { taken = jpeg_write_scanlines(&library.encoder, &row, 1); }) || !taken)
        throw ZOV_IMF_WRITE;
}

void JpegSink::finish()
{
    Library &library = *library_;
    if (!attempt(library.errors, [&] { jpeg_finish_compress(&library.encoder); }))
        throw ZOV_IMF_WRITE;
}
