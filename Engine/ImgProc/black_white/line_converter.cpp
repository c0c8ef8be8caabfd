// The line converter: input lines -> grey -> (larger) -> black and white -> a new image.
//
// Settings decide once, at the start, which of these steps a page needs. What cannot be done while lines arrive is
// done on the whole image at the end: a global threshold needs the whole page, colour planes arrive one after the
// other, and interlaced lines out of order.

#include "ImgProc/black_white/line_converter.h"

#include <algorithm>
#include <cstring>

#include "IMG/image_calls.h"
#include "qvkit/kernels.h"

namespace {

constexpr uint32_t LAYOUT_FLAGS = CONV_PLANE_LINES | CONV_PLANES | CONV_BGR;
constexpr int LONGEST_SIDE = 1 << 26;      // pixels; sizes come from image files
constexpr int64_t LARGEST_WHOLE = 1 << 27; // pixels that may wait in grey

// First row and distance of the rows in each pass of an interlaced page.
constexpr int PASS_START[4] = {0, 4, 2, 1}, PASS_STEP[4] = {8, 8, 4, 2};

bool is_grey(const uint8_t *palette)
{
    for (int i = 0; i < PALETTE_BYTES; i += 3)
        if (palette[i] != palette[i + 1] || palette[i] != palette[i + 2])
            return false;
    return true;
}

Enlargement wanted_enlargement(int enhancement, SIZE resolution)
{
    const int finer = std::max(resolution.cx, resolution.cy);
    if (enhancement == IMG_RESENH_YES || (enhancement == IMG_RESENH_AUTO && finer <= 150))
        return Enlargement::Double;
    return enhancement == IMG_RESENH_AUTO && finer <= 200 ? Enlargement::ByHalf : Enlargement::None;
}

} // namespace

LineConverter::LineConverter(const LineConversion &asked)
    : inputWidth_(asked.size.cx), mode_(asked.mode), threshold_(std::min(asked.threshold, 255)),
      brightness_(asked.brightness), flags_(asked.flags)
{
    LineConversion conversion = asked;
    settle(conversion);
    converted_.resize(size_t(inputWidth_) * 3 + 8);
    bits_.resize(size_t(width_) / 8 + 8);
    open_image(conversion);
    if (mode_ == IMG_CONV_AUTO) {
        LocalThresholds::Rules rules;
        rules.brightness = std::min(brightness_, 100);
        rules.refineUpper = flags_ & CONV_REFINE_UPPER;
        rules.refineLower = flags_ & CONV_REFINE_LOWER;
        rules.faintPrint = conversion.faintPrint;
        rules.hint = conversion.hint;
        rules.palePrint = conversion.palePrint;
        rules.grounds = conversion.grounds;
        const SIZE size = conversion.size, resolution = conversion.resolution;
        local_ =
            std::make_unique<LocalThresholds>(width_, rules, [=, this](int y, const LocalThresholds::CutLine &line) {
                write(line.bits);
                if (line.pale && !pale_)
                    pale_ = std::make_unique<PalePrint>(size, resolution);
                if (line.pale)
                    pale_->take(y, line);
            });
    }
    if (conversion.progress)
        report_every(conversion);
}

LineConverter::~LineConverter() = default;

// Works out the steps; the conversion ends with the size, resolution and mode of what is written.
void LineConverter::settle(LineConversion &conversion)
{
    if (conversion.depth != 4 && conversion.depth != 8)
        conversion.palette = nullptr;
    if (std::max(conversion.size.cx, conversion.size.cy) > LONGEST_SIDE)
        throw ZOV_NO_MEMORY;
    const int depth = conversion.depth;
    const uint32_t layout = conversion.flags & (depth == 32 ? uint32_t(CONV_BGR) : LAYOUT_FLAGS);
    const bool planes = depth == 24 && layout & (CONV_PLANE_LINES | CONV_PLANES);
    enlarge(conversion);
    if (conversion.size.cx < 1 || conversion.resolution.cx < 1 || conversion.resolution.cy < 1 ||
        conversion.mode < IMG_CONV_AUTO || conversion.mode > IMG_CONV_GRAY)
        throw ZOV_PARAMETER;
    if (depth != 1 && depth != 4 && depth != 8 && depth != 24 && depth != 32)
        throw ZOV_IMG_DEPTH;
    if (depth == 24 && layout != 0 && layout != CONV_PLANE_LINES && layout != CONV_PLANES && layout != CONV_BGR)
        throw ZOV_PARAMETER;

    if (conversion.mode == IMG_CONV_GRAY && depth != 24 && !conversion.palette)
        conversion.mode = IMG_CONV_NO;
    if (depth >= 24)
        layout_ = layout;
    if (depth >= 24 && conversion.mode != IMG_CONV_NO && layout == CONV_BGR) {
        std::swap(weights_.first, weights_.third);
        layout_ = 0;
    }
    if (conversion.palette)
        read_palette(conversion);

    mode_ = conversion.mode;
    input_ = choose_input(conversion);
    if (mode_ == IMG_CONV_GRAY && input_ != Input::Keep)
        mode_ = IMG_CONV_NO;
    if (planes && mode_ != IMG_CONV_NO) {
        greyPlanes_ = true;
        depth_ = 8;
        laterMode_ = mode_ == IMG_CONV_GRAY ? IMG_CONV_NO : mode_;
        mode_ = IMG_CONV_NO;
    } else if (mode_ == IMG_CONV_GLOBAL || conversion.flags & CONV_INTERLACED ||
               (mode_ == IMG_CONV_AUTO && conversion.asWhole && int64_t(width_) * height_ <= LARGEST_WHOLE)) {
        laterMode_ = mode_;
        mode_ = IMG_CONV_NO;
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
    if (enlargement != Enlargement::None && (conversion.mode == IMG_CONV_GLOBAL || planes)) {
        enlargeLater_ = true;
        enlargement = Enlargement::None;
    }
    if (conversion.depth == 32)
        enlargement = Enlargement::None;

    conversion.size = {enlarged(conversion.size.cx, enlargement), enlarged(conversion.size.cy, enlargement)};
    conversion.resolution = {enlarged(conversion.resolution.cx, enlargement),
                             enlarged(conversion.resolution.cy, enlargement)};
    width_ = conversion.size.cx;
    height_ = conversion.size.cy;
    if (enlargement != Enlargement::None && inputWidth_ > 0)
        enlarger_ =
            std::make_unique<LineEnlarger>(inputWidth_, enlargement, [this](const uint8_t *line) { cut(line); });
}

// A palette of greys makes the image a grey one; one of colours stays with an image that is not converted.
void LineConverter::read_palette(LineConversion &conversion)
{
    if (conversion.mode == IMG_CONV_NO && is_grey(conversion.palette))
        conversion.mode = IMG_CONV_GRAY;
    if (conversion.mode == IMG_CONV_NO) {
        palette_.assign(conversion.palette, conversion.palette + PALETTE_BYTES);
        return;
    }
    greys_ = greys_of(conversion.palette);
}

LineConverter::Input LineConverter::choose_input(const LineConversion &conversion)
{
    const int depth = conversion.depth;
    const bool unchanged = mode_ == IMG_CONV_NO;
    depth_ = 8;
    if (depth == 1) {
        mode_ = IMG_CONV_NO;
        depth_ = 1;
        return Input::Keep;
    }
    if (depth == 4) {
        if (conversion.palette)
            return unchanged ? Input::Index4 : Input::Palette4;
        if (mode_ == IMG_CONV_AUTO || mode_ == IMG_CONV_GLOBAL || enlarger_)
            return Input::Grey4;
        depth_ = 4;
        return Input::Keep;
    }
    if (depth == 8)
        return conversion.palette && !unchanged ? Input::Palette8 : Input::Keep;
    if (depth == 32) {
        if (!unchanged)
            return Input::Colour32;
        depth_ = 24;
        return Input::Strip32;
    }
    if (!unchanged && !(layout_ & (CONV_PLANE_LINES | CONV_PLANES)))
        return Input::Colour;
    depth_ = 24;
    return Input::Keep;
}

void LineConverter::open_image(const LineConversion &conversion)
{
    image_.reset(check(ImageNew()));
    const int depth = mode_ == IMG_CONV_NO ? depth_ : 1;
    if (flags_ & CONV_INTERLACED) {
        check(image_->Create(conversion.size, conversion.resolution, uint16_t(depth)));
        lock_ = std::make_unique<BitmapLock>(image_.get());
        check(bool(*lock_));
        return;
    }
    writer_ = {check(image_->StartWrite(conversion.size, conversion.resolution, uint16_t(depth), 0, int32_t(layout_),
                                        greyPlanes_, weights_.first, weights_.second, weights_.third)),
               CloseWriter{image_.get()}};
}

// A report for every tenth to fifth of the page.
void LineConverter::report_every(const LineConversion &conversion)
{
    expected_ = height_ > 0 ? height_ : 11 * conversion.resolution.cy;
    if (layout_ & (CONV_PLANE_LINES | CONV_PLANES))
        expected_ *= 3;
    const int lineBytes = (width_ * depth_ + 7) / 8;
    reportStep_ = std::min(expected_, 1048576 / (lineBytes + 1));
    reportStep_ = std::max({std::min(reportStep_, expected_ / 5), expected_ / 10, 1});
    check_code(ImgCallback(0, 0));
}

// ---- lines ----

template <class Work>
void LineConverter::unless_failed(Work work)
{
    if (failure_ != ZOV_OK)
        throw failure_;
    failure_ = ZOV_FAULT; // until the work is done
    try {
        work();
    } catch (tagZOVERR code) {
        failure_ = code;
        throw;
    }
    failure_ = ZOV_OK;
}

void LineConverter::take(const uint8_t *line)
{
    unless_failed([&] {
        const uint8_t *grey = convert(line);
        if (enlarger_)
            enlarger_->take(grey);
        else
            cut(grey);
    });
}

const uint8_t *LineConverter::convert(const uint8_t *line)
{
    uint8_t *out = converted_.data();
    const int n = inputWidth_;
    switch (input_) {
    case Input::Keep: return line;
    case Input::Colour: RgbToGrayLine(line, out, n, weights_.first, weights_.second, weights_.third); break;
    case Input::Colour32: Rgb32ToGrayLine(line, out, n, weights_.first, weights_.second, weights_.third); break;
    case Input::Strip32: Rgb32To24Line(line, out, n); break;
    case Input::Palette8: LutLine8(line, out, n, greys_.data()); break;
    case Input::Palette4: Lut4Line(line, out, n, greys_.data()); break;
    case Input::Index4: Split4To8Line(line, out, n); break;
    case Input::Grey4: Gray4To8Line(line, out, 0, n); break;
    }
    return out;
}

void LineConverter::cut(const uint8_t *line)
{
    if (mode_ == IMG_CONV_AUTO) {
        local_->take(line);
    } else if (mode_ == IMG_CONV_SET) {
        ThresholdArea(bits_.data(), 0, line, 0, uint32_t(threshold_), 0, 0, width_, 1, depth_, 0, 0, weights_.first,
                      weights_.second, weights_.third, nullptr);
        write(bits_.data());
    } else {
        write(line);
    }
    ++received_;
    if (reportStep_ && received_ % reportStep_ == 0)
        check_code(ImgCallback(int32_t(std::min<int64_t>(100, int64_t(received_) * 100 / expected_)), 0));
    stop_point();
}

void LineConverter::write(const uint8_t *line)
{
    if (lock_)
        write_interlaced(line);
    else
        check(image_->LineWrite(writer_.get(), line));
    ++written_;
}

void LineConverter::write_interlaced(const uint8_t *line)
{
    while (pass_ < 4 && row_ >= height_) // low pages have empty passes
        row_ = ++pass_ < 4 ? PASS_START[pass_] : 0;
    if (pass_ == 4)
        throw ZOV_PARAMETER;
    std::memcpy(pixels_of(image_.get(), lock_->bits()).line(row_), line, size_t(width_ * depth_ + 7) / 8);
    row_ += PASS_STEP[pass_];
}

// ---- the end ----

void LineConverter::finish(CImage *out)
{
    unless_failed([&] {
        if (enlarger_)
            enlarger_->finish();
        if (local_)
            local_->finish();
        if (written_ == 0)
            throw ZOV_PARAMETER;
        close_writer();
        if (pale_)
            pale_->add_to(image_.get());
        if (laterMode_ != IMG_CONV_NO)
            convert_finished();
        if (!palette_.empty())
            check(image_->SetPalette(palette_.data()));
        if (flags_ & CONV_FLIP_VERTICAL)
            check(image_->FlipVertical());
        if (flags_ & CONV_FLIP_HORIZONTAL)
            check(image_->FlipHorizontal());
        if (out)
            check(out->Attach(*image_));
        if (reportStep_)
            check_code(ImgCallback(100, 0));
    });
}

void LineConverter::close_writer()
{
    lock_.reset();
    if (writer_)
        check(image_->StopWrite(writer_.release()));
}

void LineConverter::convert_finished()
{
    const std::unique_ptr<CImage> result(check(image_->ImageConstructor(0)));
    check_code(ImgConvert2BW(image_.get(), laterMode_, uint16_t(brightness_), uint16_t(threshold_),
                             enlargeLater_ ? IMG_RESENH_YES : IMG_RESENH_NO, result.get()));
    check(image_->Attach(*result));
}

// ---- the exported line interface ----

ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode, uint16_t threshold,
                 uint16_t brightness, int32_t enhancement, const uint8_t *palette, int32_t progress, void **converter)
{
    return status_of([&] {
        if (!converter)
            throw ZOV_NULL_POINTER;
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
        conversion.asWhole = !(conversion.flags & (CONV_REFINE_UPPER | CONV_REFINE_LOWER));
        *converter = new LineConverter(conversion);
    });
}

ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode, uint16_t threshold,
                 uint16_t brightness, int32_t enhancement, void **converter)
{
    return StartConv(size, depth, resolution, flags, mode, threshold, brightness, enhancement, nullptr, 1, converter);
}

ZOVERR LineConv(void *converter, const uint8_t *line)
{
    return status_of([&] {
        if (!converter)
            throw ZOV_IMG_HANDLE;
        if (!line)
            throw ZOV_NULL_POINTER;
        static_cast<LineConverter *>(converter)->take(line);
    });
}

ZOVERR StopConv(void *converter, CImage *out)
{
    const std::unique_ptr<LineConverter> owned(static_cast<LineConverter *>(converter));
    return status_of([&] {
        if (!owned)
            throw ZOV_IMG_HANDLE;
        owned->finish(out);
    });
}
