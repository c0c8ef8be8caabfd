/*
 * Opens a TIFF file through the host's stream calls and hands out the rows of one page, ready for
 * output. select() takes a directory and settles its type and how it is read; each line() then
 * moves row_ on by one and takes that row from the layers, from a scanline or from a decoded
 * strip. A strip is decoded when row_ passes the rows in the buffer, so select() must come first,
 * and going back needs a new select(). The callbacks and the decoders share source_, which holds
 * the file position and the count of errors.
 */
#include "tiff_page.h"

#include <algorithm>
#include <cstdarg>
#include <cstring>
#include <stdexcept>

namespace {

// 1 GiB, the most libtiff may allocate in one piece, so a damaged size fails instead of eating the
// memory.
constexpr tmsize_t LARGEST_BLOCK = tmsize_t(1) << 30;
// Broken headers that ask for more would take minutes, strip after strip.
constexpr uint16_t MOST_SAMPLES = 16;
constexpr tmsize_t LARGEST_TILE = tmsize_t(1) << 28;
constexpr uint32_t MASK = 4, LAYERED = 16; // in the kind of a page

// White shows through where a pixel is transparent.
uint8_t over_white(uint32_t value, uint32_t cover, bool veiled)
{
    // Colours stored apart from their transparency are multiplied here first, with rounding: 100
    // at cover 128 gives 50, and with the white behind it 177.
    if (veiled)
        value = (value * cover + 127) / 255;
    // White adds what the cover leaves open, 255 - cover. The limit matters for files whose colour
    // is greater than its cover, which would wrap round in a byte.
    return uint8_t(std::min(value + 255 - cover, 255u));
}

// Each byte was stored as its distance from the same colour of the pixel before.
void add_up(uint8_t *line, size_t length, uint32_t colours)
{
    for (uint32_t colour = 0; colour < colours; ++colour) {
        // Starts at 0 for each colour, so the first pixel stays as stored. Sums wrap at 256 on
        // purpose: 250 and then 10 become 250 and 4.
        uint8_t value = 0;
        for (size_t i = colour; i < length; i += colours)
            line[i] = value = uint8_t(value + line[i]);
    }
}

} // namespace

TiffFile::TiffFile(MRCSTREAM *stream) : source_{stream}
{
    // Seeks before each read, so only source.position counts, wherever the host's stream stands.
    const auto read = [](thandle_t handle, void *buffer, tmsize_t size) -> tmsize_t {
        Source &source = *static_cast<Source *>(handle);
        // Seek takes 32 bits; a larger position would be cut to a wrong place, so it reads as the
        // end of the file.
        if (source.position > UINT32_MAX || size < 0)
            return 0;
        source.stream->calls->Seek(source.stream, uint32_t(source.position));
        const uint32_t got =
            source.stream->calls->Read(source.stream, buffer, uint32_t(std::min<tmsize_t>(size, INT32_MAX)));
        source.position += got;
        return got;
    };
    const auto write = [](thandle_t, void *, tmsize_t) -> tmsize_t { return 0; };
    // Only notes the position. A negative offset arrives as a huge unsigned number, and the sum
    // wraps back to the right place.
    const auto seek = [](thandle_t handle, toff_t offset, int from) -> toff_t {
        Source &source = *static_cast<Source *>(handle);
        const uint64_t start = from == SEEK_CUR   ? source.position
                               : from == SEEK_END ? source.stream->calls->GetSize(source.stream)
                                                  : 0;
        return source.position = start + offset;
    };
    // The stream stays with the caller; closing the TIFF leaves it open.
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t handle) -> toff_t {
        const Source &source = *static_cast<Source *>(handle);
        return source.stream->calls->GetSize(source.stream);
    };
    // The global handlers belong to the host.
    const TIFFErrorHandlerExtR error = [](TIFF *, void *user, const char *, const char *, va_list) {
        // libtiff may report damage and still deliver data, so the strip readers set this count to
        // 0 before decoding and look at it afterwards. Returning 1 keeps the message from the
        // global handlers.
        ++static_cast<Source *>(user)->errors;
        return 1;
    };
    const TIFFErrorHandlerExtR warning = [](TIFF *, void *, const char *, const char *, va_list) { return 1; };

    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions *)> options(TIFFOpenOptionsAlloc(),
                                                                                TIFFOpenOptionsFree);
    if (!options)
        throw std::bad_alloc();
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), error, &source_);
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), warning, nullptr);
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), LARGEST_BLOCK);
    // The m in the mode turns memory mapping off, so the two map functions can be null.
    tiff_ = TIFFClientOpenExt("page", "rm", &source_, read, write, seek, close, size, nullptr, nullptr, options.get());
    if (!tiff_)
        throw std::runtime_error("no TIFF file");
}

bool TiffFile::select(int page)
{
    // With stripEnd_ at 0 the first line() decodes anew instead of using the strip of the former
    // page.
    width_ = height_ = row_ = stripStart_ = stripEnd_ = 0;
    type_ = 0;
    if (!TIFFSetDirectory(tiff_, tdir_t(page)) || !TIFFGetField(tiff_, TIFFTAG_IMAGEWIDTH, &width_) ||
        !TIFFGetField(tiff_, TIFFTAG_IMAGELENGTH, &height_) || width_ > INT32_MAX || height_ > INT32_MAX)
        return false;
    // Layers are tried first. If they cannot be put together, find_type() meets the same LAYERED
    // bit and gives 0: select() still returns true, but line() has nothing to give.
    type_ = find_layers() ? MRC_COLOR : find_type();
    return true;
}

bool TiffFile::find_layers()
{
    uint32_t kind = 0;
    layers_.reset();
    if (!TIFFGetField(tiff_, TIFFTAG_SUBFILETYPE, &kind) || !(kind & LAYERED))
        return false;
    try {
        layers_ = std::make_unique<LayeredPage>(tiff_);
    } catch (const std::runtime_error &) { // no whole page
    }
    return layers_ != nullptr;
}

int TiffFile::resolution(uint32_t tag) const
{
    float value = 0;
    uint16_t unit = RESUNIT_INCH;
    TIFFGetField(tiff_, tag, &value);
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_RESOLUTIONUNIT, &unit);
    // 118.11 dots per centimetre become 300 per inch. Without a unit the value says nothing about
    // size, and 0 leads to the default below, as does a missing tag.
    const float dots = unit == RESUNIT_CENTIMETER ? value * 2.54f : unit == RESUNIT_INCH ? value : 0;
    return dots >= 1 && dots < 65535 ? int(dots + 0.5f) : 300;
}

int TiffFile::find_type()
{
    uint32_t kind = 0;
    TIFFGetField(tiff_, TIFFTAG_SUBFILETYPE, &kind);
    if ((kind & (MASK | LAYERED)) || is_layer(tiff_))
        return 0; // one layer alone is not the page

    // These values hold where a tag is missing. A missing photometric counts as white at 0, but
    // named then keeps the page from being read as plain bytes.
    uint16_t compression = 1, bits = 1, samples = 1, photometric = PHOTOMETRIC_MINISWHITE;
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_COMPRESSION, &compression);
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_BITSPERSAMPLE, &bits);
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_SAMPLESPERPIXEL, &samples);
    const bool named = TIFFGetField(tiff_, TIFFTAG_PHOTOMETRIC, &photometric);
    const bool grey = photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_MINISBLACK;
    const bool blackWhite = grey && bits == 1 && samples == 1;
    // One-bit output has black as 1, grey output has white as 255. So line() inverts bits where
    // this is set, and read_plain_strip() inverts greys where it is not.
    whiteIsOne_ = photometric == PHOTOMETRIC_MINISBLACK;
    byLines_ = blackWhite && !TIFFIsTiled(tiff_) && compression != COMPRESSION_JBIG; // that one knows only whole strips

    uint16_t planes = PLANARCONFIG_CONTIG;
    TIFFGetFieldDefaulted(tiff_, TIFFTAG_PLANARCONFIG, &planes);
    const bool wholeBytes = named && bits == 8 && !TIFFIsTiled(tiff_) && planes == PLANARCONFIG_CONTIG &&
                            (compression == COMPRESSION_ADOBE_DEFLATE || compression == COMPRESSION_DEFLATE ||
                             compression == COMPRESSION_ZSTD || compression == COMPRESSION_LZMA);
    plainBytes_ = !wholeBytes ? 0 : grey && samples == 1 ? 1 : photometric == PHOTOMETRIC_RGB && samples == 3 ? 3 : 0;

    uint16_t predictor = PREDICTOR_NONE;
    // The last operand changes the open file: from here on libtiff hands out the raw differences,
    // and read_plain_strip() has to add them up. It must stay last, so that other predictors are
    // left to libtiff.
    differences_ = plainBytes_ && TIFFGetField(tiff_, TIFFTAG_PREDICTOR, &predictor) &&
                   predictor == PREDICTOR_HORIZONTAL &&
                   TIFFSetField(tiff_, TIFFTAG_PREDICTOR, PREDICTOR_NONE); // the library would take five times as long

    if (samples > MOST_SAMPLES || (TIFFIsTiled(tiff_) && TIFFTileSize(tiff_) > LARGEST_TILE))
        return 0;
    char reason[1024];
    // Scanlines need only the codec; the other ways must also pass the test for RGBA.
    if (!TIFFIsCODECConfigured(compression) || (!byLines_ && !TIFFRGBAImageOK(tiff_, reason)))
        return 0;
    return blackWhite ? MRC_BLACK_WHITE : grey ? MRC_GREY8 : MRC_COLOR;
}

// What was lost stands at the end as equal lines.
template <class Pixels>
void TiffFile::find_lost_lines(const Pixels &pixels, size_t rowLength)
{
    const uint32_t count = stripEnd_ - stripStart_;
    const auto row = [&](uint32_t i) { return pixels.data() + size_t(i) * rowLength; };
    // Buffers are zeroed before decoding, so rows never reached are equal. With 64 rows of which
    // 40 were decoded, kept falls from 63 to 40. The last row always counts as lost, and there
    // must be at least one row.
    uint32_t kept = count - 1;
    while (kept > 0 && std::equal(row(kept - 1), row(kept), row(count - 1)))
        --kept;
    stripGood_ = stripStart_ + kept;
}

void TiffFile::read_plain_strip()
{
    const size_t rowLength = size_t(width_) * plainBytes_;
    plain_.assign(rowLength * (stripEnd_ - stripStart_), 0);
    source_.errors = 0;
    const tmsize_t size = tmsize_t(plain_.size());
    const uint32_t strip = TIFFComputeStrip(tiff_, stripStart_, 0);
    // Errors count even if the size is right.
    if (TIFFReadEncodedStrip(tiff_, strip, plain_.data(), size) != size || source_.errors)
        find_lost_lines(plain_, rowLength);
    // Differences start anew in each row, so rows are added up one by one.
    for (size_t row = 0; differences_ && row < plain_.size(); row += rowLength)
        add_up(plain_.data() + row, rowLength, plainBytes_);
    if (plainBytes_ == 1 && !whiteIsOne_)
        std::transform(plain_.begin(), plain_.end(), plain_.begin(), [](uint8_t byte) { return uint8_t(~byte); });
}

// Strips and tiles are decoded as a whole; pixels_ holds one strip, or one row of tiles.
void TiffFile::read_strip()
{
    uint32_t rows = height_;
    TIFFGetFieldDefaulted(tiff_, TIFFIsTiled(tiff_) ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, &rows);
    // Files with a single strip often give 2^32 - 1 rows; the upper limit keeps the sum below from
    // overflowing, the lower one prevents a division by 0.
    rows = std::clamp(rows, 1u, height_);
    // With 64 rows in a strip, row 130 gives the start 128 and the end 192, or the height if that
    // is less.
    stripStart_ = row_ / rows * rows;
    stripEnd_ = stripGood_ = std::min(stripStart_ + rows, height_);
    if (plainBytes_)
        return read_plain_strip();
    const uint32_t count = stripEnd_ - stripStart_;

    char reason[1024];
    TIFFRGBAImage image;
    if (!TIFFRGBAImageBegin(&image, tiff_, 0, reason)) {
        // stripEnd_ stays, so the rows of this strip are reported lost without another try, and
        // the next strip gets its own.
        stripGood_ = stripStart_;
        return;
    }
    image.req_orientation = image.orientation; // else pages are turned
    image.row_offset = int(stripStart_);
    veiled_ = image.alpha == EXTRASAMPLE_UNASSALPHA && image.samplesperpixel == 2;
    // Opaque pixels have alpha 255, so even a decoded black row differs from these zeros.
    pixels_.assign(size_t(width_) * count, 0);
    source_.errors = 0;
    const bool good = TIFFRGBAImageGet(&image, pixels_.data(), width_, count) && !source_.errors;
    TIFFRGBAImageEnd(&image);
    if (!good)
        find_lost_lines(pixels_, width_);
}

bool TiffFile::line(uint8_t *out)
{
    if (row_ >= height_ || !type_)
        return false;
    if (layers_) {
        layers_->line(row_++, out);
        return true;
    }
    if (byLines_) {
        // Compressed rows can only be decoded in order, which row_ ensures.
        const bool good = TIFFReadScanline(tiff_, out, row_++) > 0;
        if (whiteIsOne_)
            std::transform(out, out + (width_ + 7) / 8, out, [](uint8_t byte) { return uint8_t(~byte); });
        return good;
    }
    if (row_ >= stripEnd_)
        read_strip();
    const uint32_t row = row_++;
    // row_ has already moved on, so after a lost row the caller can ask for the next.
    if (row >= stripGood_)
        return false;
    if (plainBytes_) {
        const size_t rowLength = size_t(width_) * plainBytes_;
        std::memcpy(out, plain_.data() + (row - stripStart_) * rowLength, rowLength);
        return true;
    }
    const uint32_t *pixel = pixels_.data() + size_t(row - stripStart_) * width_;
    if (type_ == MRC_BLACK_WHITE)
        std::memset(out, 0, (width_ + 7) / 8);
    for (uint32_t x = 0; x < width_; ++x) {
        const uint32_t cover = TIFFGetA(pixel[x]);
        const uint8_t red = over_white(TIFFGetR(pixel[x]), cover, veiled_);
        if (type_ == MRC_BLACK_WHITE) {
            // The leftmost pixel is the highest bit: x = 10 sets 32 in byte 1. Bits are only
            // added, hence the memset above.
            out[x / 8] |= uint8_t(red < 128 ? 128 >> (x & 7) : 0);
        } else if (type_ == MRC_GREY8) {
            out[x] = red;
        } else {
            out[3 * x] = red;
            out[3 * x + 1] = over_white(TIFFGetG(pixel[x]), cover, false);
            out[3 * x + 2] = over_white(TIFFGetB(pixel[x]), cover, false);
        }
    }
    return true;
}
