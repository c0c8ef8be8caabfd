// The pixel buffer: whose pixels it shows, and the work that images do for it.
//
// Views share a Hold. It deletes owned memory; an image it keeps locked, and frees it when it is owned.
#include "qvkit/pixels.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "Ground/thread_settings.h"
#include "imf.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/baselib.h"
#include "qvkit/params.h"
#include "zovapi.h"
#include "zovcore.h"

struct PIXELS::Hold {
    unsigned char *memory = nullptr;
    HIMG image = nullptr;
    bool owned = false;

    ~Hold()
    {
        delete[] memory;
        release();
    }
    ZOVERR release()
    {
        CImage *const locked = CImage::CheckHandle(std::exchange(image, nullptr));
        if (locked)
            locked->UnlockBitmap();
        return locked && owned ? ImgFree(locked->Handle()) : ZOV_OK;
    }
};

namespace {

INT_THRESHOLD formatOf1Bit(nullptr, FF_TIFG4, "files of 1 bit a pixel", "image_formats");
INT_THRESHOLD formatOf8Bits(nullptr, FF_JPG_SUPERB, "files of 8 bits a pixel", "image_formats");
INT_THRESHOLD formatOf24Bits(nullptr, FF_JPG_GOOD, "files of 24 bits a pixel", "image_formats");
INT_THRESHOLD appendPages(nullptr, 0, "add to image files", "bool");

#define REPORT(code, ...) (global_log.logger(__VA_ARGS__), global_log.log_action(code, LOG_ERROR, __FILE__, __LINE__))

void report_last_error(const char *operation, int line)
{
    int32_t detail = 0;
    char text[512] = "";
    const ZOVERR code = ZovGetLastError(&detail, text, sizeof text);
    global_log.logger("PIXELS::%s: ZovAPI error (0x%x, 0x%x): %s\n", operation, unsigned(code), unsigned(detail), text);
    global_log.log_action(-1, LOG_ERROR, __FILE__, line);
}
#define REPORT_LAST(operation) report_last_error(operation, __LINE__)

bool is_supported(int32_t bits) { return bits == 1 || bits == 8 || bits == 24; }

void check_depth(int32_t bits)
{
    if (!is_supported(bits))
        REPORT(-1, "Unsupported bitdepth of %d\n", bits);
}

// An image that ends with the scope.
class Temporary {
public:
    Temporary() = default;
    explicit Temporary(const PIXELS &pixels)
    {
        ImgCreateFromBuffer(pixels.x_size(), pixels.y_size(), pixels.x_resolution(), pixels.y_resolution(),
                            uint16_t(pixels.bits_per_pixel()), pixels.image_data(0, 0), pixels.bytes_per_line(),
                            nullptr, &image);
    }
    ~Temporary()
    {
        if (image)
            ImgFree(image);
    }
    Temporary(const Temporary &) = delete;
    Temporary &operator=(const Temporary &) = delete;

    HIMG release() { return std::exchange(image, nullptr); }

    HIMG image = nullptr;
};

// The thread's source of images, put back at the end.
class OtherSource {
public:
    explicit OtherSource(const char *path) : page_(ZovGetThreadSettings()->filePage)
    {
        ImgGetImagesource(&source_);
        ZovGetImgFileName(name_, sizeof name_);
        ImgGetThresholding(&conversion_);
        ImgSetImagesource(IMG_SOURCE_FILE);
        ImgSetThresholding(IMG_CONV_NO);
        set = ZovSetImgFileName(path) == ZOV_OK;
    }
    ~OtherSource()
    {
        ImgSetImagesource(source_);
        ImgSetThresholding(conversion_);
        ZovSetImgFileName(name_);
        ZovSetImgFilePage(page_);
    }
    OtherSource(const OtherSource &) = delete;
    OtherSource &operator=(const OtherSource &) = delete;

    bool set;

private:
    int32_t source_ = 0, conversion_ = 0, page_;
    char name_[sizeof(ThreadSettingsBlock::fileName)];
};

ZOVERR load(const char *path, HIMG *image)
{
    const OtherSource source(path);
    return source.set ? ImgLoad(image) : ZovSetError(ZOV_PARAMETER, 0, path);
}

} // namespace

PIXELS::PIXELS(const PIXELS &other, bool own) : PIXELS(other)
{
    if (own && !hold_ && data_) {
        hold_ = std::make_shared<Hold>();
        hold_->memory = data_;
    }
    if (own && image())
        hold_->owned = true;
}

HIMG PIXELS::image() const { return hold_ ? hold_->image : nullptr; }

void PIXELS::detach()
{
    const std::shared_ptr<Hold> last = std::exchange(hold_, nullptr);
    data_ = nullptr;
    if (last && last.use_count() == 1 && last->release() != ZOV_OK)
        REPORT_LAST("detach");
}

void PIXELS::describe(int64_t x, int64_t y, int32_t bits, int32_t xres, int32_t yres, bool zeroIsBlack)
{
    xSize_ = int16_t(x);
    ySize_ = int16_t(y);
    bits_ = bits;
    xres_ = int16_t(std::clamp(xres, 0, SHRT_MAX));
    yres_ = int16_t(std::clamp(yres, 0, SHRT_MAX));
    zeroIsBlack_ = zeroIsBlack;
}

int32_t PIXELS::allocate(int32_t x, int32_t y, int32_t bits, int16_t xres, int16_t yres, bool zero_is_black)
{
    check_depth(bits);
    const int64_t line = bits == 1 ? (int64_t(x) + 31) / 32 * 4 : int64_t(x) * bits / 8, size = line * y;
    if (x < 0 || y < 0 || x > SHRT_MAX || y > SHRT_MAX || size > INT_MAX)
        REPORT(0, "PIXELS::allocate: Memory error\n");
    if (!hold_ || !hold_->memory || hold_.use_count() > 1 || size != bytes()) {
        detach();
        hold_ = std::make_shared<Hold>();
        hold_->memory = data_ = new (std::nothrow) unsigned char[size_t(size)];
        if (!data_)
            REPORT(0, "PIXELS::allocate: Memory error\n");
    }
    describe(x, y, bits, xres, yres, zero_is_black);
    bytesPerLine_ = int32_t(line);
    return bytes();
}

void PIXELS::assign(int32_t x, int32_t y, int32_t bytes_per_line, int32_t bits, unsigned char *data, bool own,
                    int16_t xres, int16_t yres, bool zero_is_black)
{
    check_depth(bits);
    if (x < 0 || y < 0 || x > SHRT_MAX || y > SHRT_MAX || std::abs(int64_t(bytes_per_line)) * 8 < int64_t(x) * bits)
        REPORT(-1, "PIXELS::assign: Unsupported size of %d x %d\n", x, y);
    detach();
    if (own) {
        hold_ = std::make_shared<Hold>();
        hold_->memory = data;
    }
    data_ = data;
    describe(x, y, bits, xres, yres, zero_is_black);
    bytesPerLine_ = bytes_per_line;
}

void PIXELS::assign(HIMG handle, bool own)
{
    detach();
    IMG_INFO info{};
    const ZOVERR code = ImgGetInfo(handle, &info);
    const bool fits = info.width <= SHRT_MAX && info.height <= SHRT_MAX;
    CImage *const image = CImage::CheckHandle(handle);
    auto hold = std::make_shared<Hold>();
    if (code == ZOV_OK && fits && is_supported(info.bitsPerPixel) && image->LockBitmap()) {
        hold_ = std::move(hold);
        hold_->image = handle;
        hold_->owned = own;
        data_ = image->GetLineAddress(0);
        bytesPerLine_ = image->GetFormat() & IMG_FORMAT_BOTTOMUP ? -info.bytesPerLine : info.bytesPerLine;
        describe(info.width, info.height, info.bitsPerPixel, info.xres, info.yres, info.bitsPerPixel > 1);
        return;
    }
    if (code == ZOV_OK && !fits)
        ZovSetError(ZOV_IMG_DIMENSIONS, 0, "");
    if (own && image)
        ImgFree(handle);
    if (code == ZOV_OK && fits && !is_supported(info.bitsPerPixel))
        REPORT(-1, "PIXELS::assign: Unsupported bits per pixel of %d\n", info.bitsPerPixel);
    REPORT_LAST("assign");
}

int32_t PIXELS::read_file(const char *path)
{
    HIMG image = nullptr;
    if (load(path, &image) != ZOV_OK) {
        if (image)
            ImgFree(image);
        REPORT_LAST("read_file");
    }
    assign(image, true);
    return bytes();
}

int32_t PIXELS::write_file(const char *path, int32_t format, int32_t append) const
{
    if (!is_supported(bits_))
        REPORT(-1, "PIXELS::write_file: %s: Unsupported bits per pixel of %d\n", path, bits_);
    if (format == -1)
        format = bits_ == 1 ? formatOf1Bit : bits_ == 8 ? formatOf8Bits : formatOf24Bits;
    if (append == -1)
        append = appendPages;
    // In files black is 1 for 1 bit a pixel, else 0.
    const bool fits = zeroIsBlack_ == (bits_ > 1);
    PIXELS other;
    if (!fits) {
        other.allocate(xSize_, ySize_, bits_, xres_, yres_, zeroIsBlack_);
        other.paste_in(0, 0, this, 0, 0, xSize_, ySize_);
        other.invert();
    }
    const PIXELS &written = fits ? *this : other;
    ZOVERR code;
    if (written.image()) {
        code = ImfSave(path, format, written.image(), append);
    } else {
        const Temporary image(written);
        code = image.image ? ImfSave(path, format, image.image, append) : GetImgErrorCode();
    }
    if (code != ZOV_OK)
        REPORT_LAST("write_file");
    return bytes();
}

void PIXELS::invert()
{
    // Behind the pixels of a line may lie others that are not ours.
    const int32_t bits = xSize_ * bits_, whole = bits / 8;
    const auto rest = uint8_t(0xFF00 >> bits % 8);
    for (int32_t y = 0; y < ySize_; ++y) {
        unsigned char *const line = image_data(0, y);
        std::transform(line, line + whole, line, [](unsigned char byte) { return uint8_t(~byte); });
        if (rest)
            line[whole] ^= rest;
    }
    zeroIsBlack_ = !zeroIsBlack_;
}

void PIXELS::rotate(int quarter_turns)
{
    constexpr int32_t ROTATIONS[] = {IMG_ROTATE_LEFT, IMG_ROTATE_DOWN, IMG_ROTATE_RIGHT};
    if (quarter_turns < 1 || quarter_turns > 3 || !data_)
        return;
    if (hold_.use_count() > 1) { // the other views keep their pixels
        PIXELS own;
        own.allocate(xSize_, ySize_, bits_, xres_, yres_, zeroIsBlack_);
        own.paste_in(0, 0, this, 0, 0, xSize_, ySize_);
        *this = own;
    }
    const bool zeroIsBlack = zeroIsBlack_;
    const int32_t rotation = ROTATIONS[quarter_turns - 1];
    if (const HIMG image = this->image()) {
        CImage *const locked = CImage::CheckHandle(image);
        locked->UnlockBitmap();
        const ZOVERR code = ZovRotateImg(image, rotation);
        locked->LockBitmap();
        if (code != ZOV_OK)
            REPORT_LAST("rotate");
        data_ = locked->GetLineAddress(0);
        describe(locked->Width(), locked->Height(), bits_, locked->XRes(), locked->YRes(), zeroIsBlack);
        bytesPerLine_ = locked->GetFormat() & IMG_FORMAT_BOTTOMUP ? -locked->BytesPerLine() : locked->BytesPerLine();
        return;
    }
    Temporary turned(*this);
    if (!turned.image || ZovRotateImg(turned.image, rotation) != ZOV_OK)
        REPORT_LAST("rotate");
    CImage *const image = CImage::CheckHandle(turned.image);
    if (image->GetBitmapAddress() == data_) // turned in place
        return;
    assign(turned.release(), true);
    zeroIsBlack_ = zeroIsBlack;
}

void PIXELS::despeckle(PIXELS **out) const
{
    *out = nullptr;
    auto cleaned = std::make_unique<PIXELS>();
    cleaned->allocate(xSize_, ySize_, bits_, xres_, yres_, zeroIsBlack_);
    cleaned->paste_in(0, 0, this, 0, 0, xSize_, ySize_);
    if (cleaned->black_pixel_value() == 0)
        cleaned->invert();
    CImage *blocks = nullptr;
    ZOVERR code;
    {
        const Temporary image(*cleaned);
        code = image.image ? Despeckle(CImage::CheckHandle(image.image), &blocks) : GetImgErrorCode();
    }
    const bool changed = blocks != nullptr;
    delete blocks;
    if (code != ZOV_OK)
        REPORT_LAST("despeckle");
    if (!changed)
        return;
    if (zeroIsBlack_)
        cleaned->invert();
    *out = cleaned.release();
}
