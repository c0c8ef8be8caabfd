// The line converter: input lines -> grey -> (larger) -> black and white -> a new image.
//
// Settings decide once, at the start, which of these steps a page needs. What cannot be done while lines arrive is
// done on the whole image at the end: a global threshold needs the whole page, colour planes arrive one after the
// other, and interlaced lines out of order.

#include "ImgProc/line_converter.h"

#include "ImgProc/image_calls.h"
#include "kernels.h"

#include <algorithm>
#include <cstring>

namespace {

// The bits that tell how colour bytes are ordered. settle masks the caller's flags with them, so
// that unrelated bits such as CONV_FLIP_VERTICAL do not upset its comparison with a single layout.
constexpr uint32_t LayoutFlags = CONV_PLANE_LINES | CONV_PLANES | CONV_BGR;
// Also keeps int arithmetic in range: 67,108,864 pixels of 24 bits are 1,610,612,736 bits, so
// m_width * m_depth still fits.
constexpr int LongestSide = 1 << 26; // pixels; sizes come from image files

// First row and distance of the rows in each pass of an interlaced page.
constexpr int PassStart[4] = {0, 4, 2, 1}, PassStep[4] = {8, 8, 4, 2};

// Reads all PaletteBytes, so even the palette of a 4 bit image must have the full length.
bool is_grey(const uint8_t *palette)
{
    for (int i = 0; i < PaletteBytes; i += 3)
        if (palette[i] != palette[i + 1] || palette[i] != palette[i + 2])
            return false;
    return true;
}

// The finer of the two directions decides: with IMG_RESENH_AUTO, 100 by 200 counts as 200 and
// grows by half, while 150 by 150 is doubled. IMG_RESENH_YES doubles at any resolution.
Enlargement wanted_enlargement(int enhancement, SIZE resolution)
{
    const int finer = std::max(resolution.cx, resolution.cy);
    if (enhancement == IMG_RESENH_YES || (enhancement == IMG_RESENH_AUTO && finer <= 150))
        return Enlargement::Double;
    return enhancement == IMG_RESENH_AUTO && finer <= 200 ? Enlargement::ByHalf : Enlargement::None;
}

std::unique_ptr<CImage> new_image()
{
    CImage *image = nullptr;
    check_code(ImageGetCreateImgCallback()(0, 0, &image));
    return std::unique_ptr<CImage>(image);
}

} // namespace

// settle has to run first: the buffers, the image and the local thresholds all depend on the
// width, mode and depth it leaves. It works on a copy, because it overwrites the size, resolution
// and mode asked for.
LineConverter::LineConverter(const LineConversion &asked)
    : m_inputWidth(asked.size.cx), m_mode(asked.mode), m_threshold(std::min(asked.threshold, 255)),
      m_brightness(asked.brightness), m_flags(asked.flags)
{
    LineConversion conversion = asked;
    settle(conversion);
    // Room for the widest result, three bytes a pixel from Strip32. The input width is enough,
    // since lines are converted before they are enlarged.
    m_converted.resize(size_t(m_inputWidth) * 3 + 8);
    // The division rounds down and the spare bytes cover the rest: 101 pixels need 13 bytes and
    // get 12 + 8.
    m_bits.resize(size_t(m_width) / 8 + 8);
    openImage(conversion);
    if (m_mode == IMG_CONV_AUTO) {
        LocalThresholds::Rules rules;
        rules.brightness = std::min(m_brightness, 100);
        rules.refineUpper = m_flags & CONV_REFINE_UPPER;
        rules.refineLower = m_flags & CONV_REFINE_LOWER;
        rules.hint = conversion.hint;
        // Lines come back through write later than cut hands them in, so m_written stays behind
        // m_received until finish.
        m_local = std::make_unique<LocalThresholds>(
            m_width, rules, [this](int, const uint8_t *bits, const uint8_t *) { write(bits); });
    }
    if (conversion.progress)
        reportEvery(conversion);
}

// Members go in reverse order of declaration, so a conversion given up halfway drops its lock and
// stops its writer while m_image still exists.
LineConverter::~LineConverter() = default;

// Works out the steps; the conversion ends with the size, resolution and mode of what is written.
void LineConverter::settle(LineConversion &conversion)
{
    // From here on a palette that is not null implies 4 or 8 bits; the later steps test only the
    // pointer.
    if (conversion.depth != 4 && conversion.depth != 8)
        conversion.palette = nullptr;
    // Must come before enlarge, which makes the sizes larger still.
    if (std::max(conversion.size.cx, conversion.size.cy) > LongestSide)
        throw ZOV_NO_MEMORY;
    const int depth = conversion.depth;
    const uint32_t layout = conversion.flags & (depth == 32 ? uint32_t(CONV_BGR) : LayoutFlags);
    const bool planes = depth == 24 && layout & (CONV_PLANE_LINES | CONV_PLANES);
    enlarge(conversion);
    // The height is not tested, because one below 1 means that it is not known yet.
    if (conversion.size.cx < 1 || conversion.resolution.cx < 1 || conversion.resolution.cy < 1 ||
        conversion.mode < IMG_CONV_AUTO || conversion.mode > IMG_CONV_GRAY)
        throw ZOV_PARAMETER;
    if (depth != 1 && depth != 4 && depth != 8 && depth != 24 && depth != 32)
        throw ZOV_IMG_DEPTH;
    // Layouts exclude each other; two of the bits together are refused.
    if (depth == 24 && layout != 0 && layout != CONV_PLANE_LINES && layout != CONV_PLANES && layout != CONV_BGR)
        throw ZOV_PARAMETER;

    if (conversion.mode == IMG_CONV_GRAY && depth != 24 && !conversion.palette)
        conversion.mode = IMG_CONV_NO;
    if (depth >= 24)
        m_layout = layout;
    // For grey, swapping the weights of the outer bytes does the work of reordering them. The
    // layout is then cleared, so that the writer does not see a colour order for grey lines.
    // Unconverted colour keeps its flag for StartWrite.
    if (depth >= 24 && conversion.mode != IMG_CONV_NO && layout == CONV_BGR) {
        std::swap(m_weights.first, m_weights.third);
        m_layout = 0;
    }
    if (conversion.palette)
        readPalette(conversion);

    // chooseInput reads m_mode and may reset it, so it has to be set before the call.
    m_mode = conversion.mode;
    m_input = chooseInput(conversion);
    // convert already delivers grey here, so nothing is left to do. Only colour planes still carry
    // IMG_CONV_GRAY past this point.
    if (m_mode == IMG_CONV_GRAY && m_input != Input::Keep)
        m_mode = IMG_CONV_NO;
    // No single line of a plane holds a pixel's grey. The writer adds the planes up to an 8 bit
    // image, replacing the 24 bits chosen by chooseInput, and any threshold waits for
    // convertFinished.
    if (planes && m_mode != IMG_CONV_NO) {
        m_greyPlanes = true;
        m_depth = 8;
        m_laterMode = m_mode == IMG_CONV_GRAY ? IMG_CONV_NO : m_mode;
        m_mode = IMG_CONV_NO;
    } else if (m_mode == IMG_CONV_GLOBAL || conversion.flags & CONV_INTERLACED) {
        m_laterMode = m_mode;
        m_mode = IMG_CONV_NO;
    }
}

// Larger pages come from grey lines only; other ways have to wait for the whole image.
void LineConverter::enlarge(LineConversion &conversion)
{
    Enlargement enlargement = wanted_enlargement(conversion.enhancement, conversion.resolution);
    if (conversion.depth == 1 || conversion.flags & CONV_INTERLACED ||
        (conversion.mode == IMG_CONV_NO && (conversion.palette || conversion.depth >= 24)))
        enlargement = Enlargement::None;
    const bool planes = conversion.depth == 24 && conversion.flags & (CONV_PLANE_LINES | CONV_PLANES);
    // Size and resolution stay those of the input here; convertFinished asks ImgConvert2BW for the
    // enlargement instead.
    if (enlargement != Enlargement::None && (conversion.mode == IMG_CONV_GLOBAL || planes)) {
        m_enlargeLater = true;
        enlargement = Enlargement::None;
    }
    if (conversion.depth == 32)
        enlargement = Enlargement::None;

    conversion.size = {enlarged(conversion.size.cx, enlargement), enlarged(conversion.size.cy, enlargement)};
    conversion.resolution = {enlarged(conversion.resolution.cx, enlargement),
                             enlarged(conversion.resolution.cy, enlargement)};
    m_width = conversion.size.cx;
    m_height = conversion.size.cy;
    // The width is tested here because settle refuses one below 1 only after this method returns.
    if (enlargement != Enlargement::None && m_inputWidth > 0)
        m_enlarger =
            std::make_unique<LineEnlarger>(m_inputWidth, enlargement, [this](const uint8_t *line) { cut(line); });
}

// A palette of greys makes the image a grey one; one of colours stays with an image that is not converted.
void LineConverter::readPalette(LineConversion &conversion)
{
    if (conversion.mode == IMG_CONV_NO && is_grey(conversion.palette))
        conversion.mode = IMG_CONV_GRAY;
    // m_greys stays unset on this path; chooseInput then picks Index4 or Keep, which do not read
    // it. The palette is copied, so the caller's need not outlive the constructor.
    if (conversion.mode == IMG_CONV_NO) {
        m_palette.assign(conversion.palette, conversion.palette + PaletteBytes);
        return;
    }
    m_greys = greys_of(conversion.palette);
}

// Besides the conversion it sets m_depth, the bits per pixel of the lines that convert returns. It
// needs m_enlarger and m_layout to be settled.
LineConverter::Input LineConverter::chooseInput(const LineConversion &conversion)
{
    const int depth = conversion.depth;
    const bool unchanged = m_mode == IMG_CONV_NO;
    m_depth = 8;
    if (depth == 1) {
        m_mode = IMG_CONV_NO;
        m_depth = 1;
        return Input::Keep;
    }
    if (depth == 4) {
        if (conversion.palette)
            return unchanged ? Input::Index4 : Input::Palette4;
        // Local thresholds and the enlarger take a byte for each pixel. A fixed threshold without
        // enlargement can cut 4 bit lines directly, as ThresholdArea is told the depth.
        if (m_mode == IMG_CONV_AUTO || m_mode == IMG_CONV_GLOBAL || m_enlarger)
            return Input::Grey4;
        m_depth = 4;
        return Input::Keep;
    }
    if (depth == 8)
        return conversion.palette && !unchanged ? Input::Palette8 : Input::Keep;
    if (depth == 32) {
        if (!unchanged)
            return Input::Colour32;
        m_depth = 24;
        return Input::Strip32;
    }
    if (!unchanged && !(m_layout & (CONV_PLANE_LINES | CONV_PLANES)))
        return Input::Colour;
    m_depth = 24;
    return Input::Keep;
}

void LineConverter::openImage(const LineConversion &conversion)
{
    m_image = new_image();
    // After settle, a mode other than IMG_CONV_NO means that lines are cut as they arrive, so one
    // bit is written. Images converted at the end are first written at full depth.
    const int depth = m_mode == IMG_CONV_NO ? m_depth : 1;
    // Rows of an interlaced page are not written from top to bottom, so the whole bitmap is
    // created and held locked until closeWriter.
    if (m_flags & CONV_INTERLACED) {
        check(m_image->Create(conversion.size, conversion.resolution, uint16_t(depth)));
        m_lock = std::make_unique<BitmapLock>(m_image.get());
        check(bool(*m_lock));
        return;
    }
    m_writer = {check(m_image->StartWrite(conversion.size, conversion.resolution, uint16_t(depth), 0,
                                          int32_t(m_layout), m_greyPlanes, m_weights.first, m_weights.second,
                                          m_weights.third)),
                CloseWriter{m_image.get()}};
}

// A report for every tenth to fifth of the page.
void LineConverter::reportEvery(const LineConversion &conversion)
{
    // An unknown height is estimated, as 3300 lines at a resolution of 300. A longer page does no
    // harm, as cut limits the percentage to 100.
    m_expected = m_height > 0 ? m_height : 11 * conversion.resolution.cy;
    if (m_layout & (CONV_PLANE_LINES | CONV_PLANES))
        m_expected *= 3;
    const int lineBytes = (m_width * m_depth + 7) / 8;
    // About a megabyte between reports, kept within a tenth and a fifth of the page. For 3508 grey
    // lines of 2480 pixels, 1048576 / 2481 gives 422, which lies between 350 and 701. The final 1
    // keeps tiny pages from getting 0, which would mean no reports.
    m_reportStep = std::min(m_expected, 1048576 / (lineBytes + 1));
    m_reportStep = std::max({std::min(m_reportStep, m_expected / 5), m_expected / 10, 1});
    check_code(ImgCallback(0, 0));
}

// ---- lines ----

template <class Work>
void LineConverter::unlessFailed(Work work)
{
    if (m_failure != ZOV_OK)
        throw m_failure;
    // An exception of another type, such as std::bad_alloc, passes the catch below and leaves this
    // status behind, so later calls fail too instead of going on with a half-processed line.
    m_failure = ZOV_FAULT; // until the work is done
    try {
        work();
    } catch (tagZOVERR code) {
        m_failure = code;
        throw;
    }
    m_failure = ZOV_OK;
}

void LineConverter::take(const uint8_t *line)
{
    unlessFailed([&] {
        const uint8_t *grey = convert(line);
        // The enlarger calls cut itself, for one line taken perhaps not at all, perhaps several
        // times.
        if (m_enlarger)
            m_enlarger->take(grey);
        else
            cut(grey);
    });
}

// With Keep the result is the caller's own line, otherwise m_converted, which the next call
// overwrites.
const uint8_t *LineConverter::convert(const uint8_t *line)
{
    uint8_t *out = m_converted.data();
    const int n = m_inputWidth;
    switch (m_input) {
    case Input::Keep: return line;
    case Input::Colour: RgbToGrayLine(line, out, n, m_weights.first, m_weights.second, m_weights.third); break;
    case Input::Colour32: Rgb32ToGrayLine(line, out, n, m_weights.first, m_weights.second, m_weights.third); break;
    case Input::Strip32: Rgb32To24Line(line, out, n); break;
    case Input::Palette8: LutLine8(line, out, n, m_greys.data()); break;
    case Input::Palette4: Lut4Line(line, out, n, m_greys.data()); break;
    case Input::Index4: Split4To8Line(line, out, n); break;
    case Input::Grey4: Gray4To8Line(line, out, 0, n); break;
    }
    return out;
}

void LineConverter::cut(const uint8_t *line)
{
    if (m_mode == IMG_CONV_AUTO) {
        m_local->take(line);
    } else if (m_mode == IMG_CONV_SET) {
        ThresholdArea(m_bits.data(), 0, line, 0, uint32_t(m_threshold), 0, 0, m_width, 1, m_depth, 0, 0,
                      m_weights.first, m_weights.second, m_weights.third, nullptr);
        write(m_bits.data());
    } else {
        write(line);
    }
    // Counts lines after enlargement, the same unit as m_expected.
    ++m_received;
    if (m_reportStep && m_received % m_reportStep == 0)
        check_code(ImgCallback(int32_t(std::min<int64_t>(100, int64_t(m_received) * 100 / m_expected)), 0));
    stop_point();
}

void LineConverter::write(const uint8_t *line)
{
    if (m_lock)
        writeInterlaced(line);
    else
        check(m_image->LineWrite(m_writer.get(), line));
    ++m_written;
}

void LineConverter::writeInterlaced(const uint8_t *line)
{
    // With a height of 3 the rows come as 0, 2, 1: the second pass would start at row 4 and is
    // skipped. After the last pass the row is set to 0 without reading beyond PassStart.
    while (m_pass < 4 && m_row >= m_height) // low pages have empty passes
        m_row = ++m_pass < 4 ? PassStart[m_pass] : 0;
    // More lines than the page has rows are refused.
    if (m_pass == 4)
        throw ZOV_PARAMETER;
    std::memcpy(pixels_of(m_image.get(), m_lock->bits()).line(m_row), line, size_t(m_width * m_depth + 7) / 8);
    m_row += PassStep[m_pass];
}

// ---- the end ----

void LineConverter::finish(CImage *out)
{
    unlessFailed([&] {
        // The order matters: the enlarger's last lines go through cut into m_local, which must not
        // be finished before it has them.
        if (m_enlarger)
            m_enlarger->finish();
        if (m_local)
            m_local->finish();
        // Tested only now, because a short page may have been held back entirely until the two
        // calls above.
        if (m_written == 0)
            throw ZOV_PARAMETER;
        closeWriter();
        if (m_laterMode != IMG_CONV_NO)
            convertFinished();
        // Set after any conversion, since convertFinished replaces the contents of m_image.
        if (!m_palette.empty())
            check(m_image->SetPalette(m_palette.data()));
        if (m_flags & CONV_FLIP_VERTICAL)
            check(m_image->FlipVertical());
        if (m_flags & CONV_FLIP_HORIZONTAL)
            check(m_image->FlipHorizontal());
        if (out)
            check(out->Attach(*m_image));
        if (m_reportStep)
            check_code(ImgCallback(100, 0));
    });
}

void LineConverter::closeWriter()
{
    m_lock.reset();
    // release comes first, so that CloseWriter cannot stop the same writer again if check throws.
    // Unlike that deleter, this path looks at the status.
    if (m_writer)
        check(m_image->StopWrite(m_writer.release()));
}

void LineConverter::convertFinished()
{
    const std::unique_ptr<CImage> result(check(m_image->ImageConstructor(0)));
    check_code(ImgConvert2BW(m_image.get(), m_laterMode, uint16_t(m_brightness), uint16_t(m_threshold),
                             m_enlargeLater ? IMG_RESENH_YES : IMG_RESENH_NO, result.get()));
    check(m_image->Attach(*result));
}

// ---- the exported line interface ----

ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode, uint16_t threshold,
                 uint16_t brightness, int32_t enhancement, const uint8_t *palette, int32_t progress, void **converter)
{
    // The handle is stored only once the constructor has succeeded; after a failure *converter is
    // untouched and there is nothing to stop.
    return status_of([&] {
        LineConversion conversion;
        conversion.size = size;
        conversion.resolution = resolution;
        conversion.depth = depth;
        conversion.flags = uint32_t(flags);
        conversion.mode = mode;
        conversion.threshold = threshold;
        conversion.brightness = brightness;
        conversion.enhancement = enhancement;
        conversion.palette = palette;
        conversion.progress = progress != 0;
        *converter = new LineConverter(conversion);
    });
}

// The same without a palette and with progress reports.
ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode, uint16_t threshold,
                 uint16_t brightness, int32_t enhancement, void **converter)
{
    return StartConv(size, depth, resolution, flags, mode, threshold, brightness, enhancement, nullptr, 1, converter);
}

ZOVERR LineConv(void *converter, const uint8_t *line)
{
    // After a failed line the converter still exists and has to be given to StopConv.
    return status_of([&] {
        if (!converter)
            throw ZOV_IMG_HANDLE;
        static_cast<LineConverter *>(converter)->take(line);
    });
}

ZOVERR StopConv(void *converter, CImage *out)
{
    // Takes ownership before anything can fail, so the converter is freed whatever the status, and
    // the handle must not be used again. After an earlier failure finish throws that status once
    // more and `out` receives nothing.
    const std::unique_ptr<LineConverter> owned(static_cast<LineConverter *>(converter));
    return status_of([&] {
        if (!owned)
            throw ZOV_IMG_HANDLE;
        owned->finish(out);
    });
}
