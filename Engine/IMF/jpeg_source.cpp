#include "IMF/jpeg_source.h"

#include <algorithm>
#include <cstring>

#include "IMF/inks.h"
#include "IMF/jpeg_errors.h"
#include "IMF/tiff_page.h"

namespace {

constexpr size_t BLOCK_SIZE = 16384;
constexpr int MOST_SCANS = 500; // of a progressive image; more are made only to cost time
constexpr size_t MARKER = 2;
constexpr int INKS = 4;

void leave(j_common_ptr library) { std::longjmp(reinterpret_cast<JpegErrors *>(library->err)->jump, 1); }
void say_nothing(j_common_ptr) {}

} // namespace

jpeg_error_mgr *JpegErrors::start()
{
    jpeg_std_error(&manager);
    manager.error_exit = leave;
    manager.output_message = say_nothing;
    return &manager;
}

struct JpegSource::Library {
    Library(ByteFile &file) : input(file) {}
    ~Library()
    {
        if (live)
            jpeg_destroy_decompress(&decoder);
    }

    static void begin(j_decompress_ptr) {}
    static boolean fill(j_decompress_ptr decoder);
    static void skip(j_decompress_ptr decoder, long count);
    static void watch(j_common_ptr decoder);
    void connect();
    bool lacks_data();

    JpegErrors errors;
    jpeg_decompress_struct decoder = {};
    jpeg_source_mgr source = {};
    jpeg_progress_mgr progress = {};
    bool live = false, started = false, dead = false, empty = true, ended = false;
    std::vector<uint8_t> tables; // of a TIFF page, without their end marker
    bool tablesRead = true;
    BlockInput input;
    std::vector<uint8_t> inks; // a line of a page from a print shop
    std::vector<uint8_t> block = std::vector<uint8_t>(BLOCK_SIZE);
};

// A file that ends too early gets an end marker, so that the library delivers what there is. A missing end marker alone
// does no harm; the library warns when it wanted pixels there. Of a progressive image every line holds something: it is
// the last that tells.
bool JpegSource::Library::lacks_data()
{
    return ended && errors.manager.num_warnings > 0 &&
           (!jpeg_has_multiple_scans(&decoder) || decoder.output_scanline == decoder.output_height);
}

boolean JpegSource::Library::fill(j_decompress_ptr decoder)
{
    static const JOCTET end[MARKER] = {0xFF, JPEG_EOI};
    auto &self = *static_cast<Library *>(decoder->client_data);
    if (!self.tablesRead) {
        self.tablesRead = true;
        self.source.next_input_byte = self.tables.data();
        self.source.bytes_in_buffer = self.tables.size();
        return TRUE;
    }
    const int32_t got = self.ended ? 0 : BlockInput::pull(&self.input, self.block.data(), int32_t(BLOCK_SIZE));
    if (got <= 0 && self.empty)
        ERREXIT(decoder, JERR_INPUT_EMPTY);
    self.empty = false;
    self.ended = got <= 0;
    self.source.next_input_byte = got > 0 ? self.block.data() : end;
    self.source.bytes_in_buffer = got > 0 ? size_t(got) : MARKER;
    return TRUE;
}

void JpegSource::Library::skip(j_decompress_ptr decoder, long count)
{
    jpeg_source_mgr &source = *decoder->src;
    while (count > long(source.bytes_in_buffer)) {
        count -= long(source.bytes_in_buffer);
        fill(decoder);
        if (static_cast<Library *>(decoder->client_data)->ended)
            return;
    }
    source.next_input_byte += count;
    source.bytes_in_buffer -= size_t(count);
}

void JpegSource::Library::watch(j_common_ptr library)
{
    if (reinterpret_cast<j_decompress_ptr>(library)->input_scan_number > MOST_SCANS)
        leave(library);
}

void JpegSource::Library::connect()
{
    decoder.err = errors.start();
    jpeg_create_decompress(&decoder);
    live = true;
    source.init_source = begin;
    source.fill_input_buffer = fill;
    source.skip_input_data = skip;
    source.resync_to_restart = jpeg_resync_to_restart;
    source.term_source = begin;
    progress.progress_monitor = watch;
    decoder.src = &source;
    decoder.progress = &progress;
    decoder.client_data = this;
    jpeg_read_header(&decoder, TRUE);
}

JpegSource::JpegSource() = default;
JpegSource::~JpegSource() = default;

void JpegSource::open(ByteFile &file)
{
    library_ = std::make_unique<Library>(file);
    library_->input.start(0, file.limit());
    read_header();
}

void JpegSource::open_tiff(ByteFile &file, const TiffPage &page)
{
    library_ = std::make_unique<Library>(file);
    Library &library = *library_;
    const TiffPage::Strip strip = page.strips[0];
    if (page.jpegTables.size() > 2 * MARKER && strip.size > MARKER) {
        library.tables.assign(page.jpegTables.begin(), page.jpegTables.end() - MARKER);
        library.tablesRead = false;
        library.input.start(strip.offset + MARKER, strip.size - MARKER);
    } else {
        library.input.start(strip.offset, strip.size);
    }
    read_header();
    if (library.decoder.num_components == 3 && !library.decoder.saw_Adobe_marker && !library.decoder.saw_JFIF_marker)
        library.decoder.jpeg_color_space = page.photometric == TiffRgb ? JCS_RGB : JCS_YCbCr;
}

void JpegSource::read_header()
{
    Library &library = *library_;
    if (!attempt(library.errors, [&] { library.connect(); }))
        throw ZOV_IMF_READ;
    const jpeg_decompress_struct &decoder = library.decoder;
    const int colors = decoder.num_components;
    if (colors != 1 && colors != 3 && colors != INKS)
        throw ZOV_IMF_UNSUPPORTED;
    if (colors == INKS)
        library.inks.resize(size_t(decoder.image_width) * INKS);
    const auto dots = [&](int density) {
        const int dots = decoder.density_unit == 1 ? density : decoder.density_unit == 2 ? density * 254 / 100 : 0;
        return dots ? dots : 300;
    };
    header_ = {int32_t(decoder.image_width), int32_t(decoder.image_height), uint16_t(colors == 1 ? 8 : 24),
               dots(decoder.X_density), dots(decoder.Y_density)};
}

bool JpegSource::line(uint8_t *out)
{
    Library &library = *library_;
    JSAMPROW row = library.inks.empty() ? out : library.inks.data();
    const auto read = [&] {
        if (!library.started)
            jpeg_start_decompress(&library.decoder);
        library.started = true;
        if (jpeg_read_scanlines(&library.decoder, &row, 1) != 1)
            leave(reinterpret_cast<j_common_ptr>(&library.decoder));
    };
    if (library.dead || !attempt(library.errors, read)) {
        library.dead = true;
        throw ZOV_IMF_READ;
    }
    if (!library.inks.empty()) {
        if (library.decoder.saw_Adobe_marker) // such files say how much paper is left
            std::transform(row, row + library.inks.size(), row, [](uint8_t paper) { return uint8_t(~paper); });
        rgb_of_inks(row, out, library.decoder.image_width);
    }
    if (library.lacks_data())
        throw ZOV_IMF_READ;
    return true;
}
