// The bitmap of an image: size, memory, locks, and its ways from one owner to another.
//
// Bitmaps lie in blocks of the program allocator, because Detach hands them to hosts. Blocks are cleared, so that the
// unused ends of lines never carry old memory into files.

#include <cstring>
#include <utility>

#include "Ground/thread_settings.h"
#include "IMG/page/own_twin.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/shared_bitmap.h"
#include "imgapi.h"

namespace {

// Kernels count the bytes of a bitmap, and the bits of a line, in 32 bits.
constexpr int64_t MAX_BITMAP = INT32_MAX, MAX_LINE = INT32_MAX / 8;

bool possible_depth(int32_t bits) { return bits >= 1 && bits <= 24; }

uint32_t background(uint16_t bitsPerPixel) { return bitsPerPixel == 1 ? 0 : 0xFFFFFF; }

} // namespace

int64_t CImage::CalcLineSize(SIZE size, uint16_t bitsPerPixel)
{
    if (size.cx < 0 || !possible_depth(bitsPerPixel))
        return 0;
    const int64_t alignment = ZovGetImgTLS()->lineAlignment;
    return alignment / 8 * ((int64_t(bitsPerPixel) * size.cx + alignment - 1) / alignment);
}

int64_t CImage::CalcBitmapSize(SIZE size, uint16_t bitsPerPixel)
{
    if (size.cy < 0)
        return 0;
    const int64_t lineSize = CalcLineSize(size, bitsPerPixel);
    return lineSize > INT32_MAX ? INT64_MAX : (lineSize * size.cy + 3) / 4 * 4;
}

// ---- memory ----

uint8_t *CImage::AllocBitmap(size_t bytes)
{
    ImageGuard guard;
    if (bits_) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    bits_ = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_ZERO, bytes));
    if (!bits_) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    ownsBitmap_ = true;
    allocated_ = bytes;
    return bits_;
}

uint8_t *CImage::ReAllocBitmap(size_t bytes)
{
    ImageGuard guard;
    if (!bits_)
        return AllocBitmap(bytes);
    if (!ownsBitmap_ || !allocated_ || !unshareBitmap()) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    void *block = ZovMemRealloc(bits_, bytes, ZOV_MEM_ZERO);
    if (!block) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    bits_ = static_cast<uint8_t *>(block);
    allocated_ = bytes;
    return bits_;
}

void CImage::FreeBitmap()
{
    ImageGuard guard;
    if (shared_)
        shared_.reset();
    else if (ownsBitmap_ && allocated_)
        ZovMemFree(bits_);
    bits_ = nullptr;
    allocated_ = 0;
    compressed_ = 0;
}

// What a virtual allocation answered; a derived class cannot store it by itself.
bool CImage::keepBlock(uint8_t *bits)
{
    if (bits) {
        bits_ = bits;
        ownsBitmap_ = true;
    }
    return bits != nullptr;
}

void CImage::releaseBitmap()
{
    FreeBitmap();
    memory_->forget_zones(); // the next one may be turned
    memory_->textBeforeEdits.reset();
    ImageGuard guard;
    bits_ = nullptr;
    allocated_ = 0;
    compressed_ = 0;
}

bool CImage::IsBitmap() const
{
    ImageGuard guard; // another thread may be compressing the image
    return bits_ != nullptr;
}

const char *CImage::GetAllocClassName() const { return "CImage"; }

int32_t CImage::Create(SIZE size, SIZE resolution, uint16_t bitsPerPixel)
{
    if (!Free())
        return 0;
    const int64_t lineSize = CalcLineSize(size, bitsPerPixel);
    if (lineSize == 0 || size.cy < 0 || resolution.cx <= 0 || resolution.cy <= 0)
        return SetImgErrorCode(ZOV_PARAMETER);
    const int64_t bytes = CalcBitmapSize(size, bitsPerPixel);
    if (lineSize > MAX_LINE || bytes > MAX_BITMAP)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    {
        ImageGuard guard;
        bitsPerPixel_ = bitsPerPixel;
        width_ = size.cx;
        height_ = size.cy;
        xres_ = resolution.cx;
        yres_ = resolution.cy;
        bytesPerLine_ = int32_t(lineSize);
        if (size.cy > 0 && !keepBlock(AllocBitmap(size_t(bytes))))
            return SetImgErrorCode(ZOV_NO_MEMORY);
        padding_ = background(bitsPerPixel);
        streams_ = 0;
        slope_ = 0;
        rotation_ = flags_ = 0;
        if (registered_)
            ImageList::touch(*this);
    }
    if (registered_)
        CompressAll();
    return 1;
}

int32_t CImage::Free()
{
    if (locks_ > 0 || (bin_ && bin_->locks_ > 0))
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    memory_->earlyReading.reset();
    delete bin_;
    bin_ = nullptr;
    releaseBitmap();
    FreeZoneBuffer();
    path_.reset();
    memory_->cleared.clear();
    Attach(static_cast<LETTER *>(nullptr), 0);
    palette_.reset();
    SetPdfInfo(nullptr);
    return 1;
}

// ---- access ----

uint8_t *CImage::LockBitmap()
{
    {
        ImageGuard guard;
        if (!Decompress() || (!borrowsBitmap() && !unshareBitmap()))
            return nullptr;
        if (!IsBitmap()) {
            SetImgErrorCode(ZOV_IMG_NO_BITMAP);
            return nullptr;
        }
        ++locks_;
        incompressible_ = false;
        if (registered_)
            ImageList::touch(*this);
    }
    if (registered_)
        CompressAll();
    return bits_;
}

int32_t CImage::UnlockBitmap()
{
    ImageGuard guard;
    return locks_ > 0 ? --locks_ : 0;
}

uint8_t *CImage::GetBitmapAddress() const
{
    if (registered_ ? locks_ == 0 : compressed_) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    return bits_;
}

uint8_t *CImage::GetLineAddress(int32_t y) const
{
    const ZOVERR refusal = registered_ && locks_ == 0 ? ZOV_IMG_LOCKED
                           : compressed_              ? ZOV_IMG_COMPRESSED
                           : !bits_                   ? ZOV_IMG_NO_BITMAP
                           : y < 0 || y >= height_    ? ZOV_PARAMETER
                                                      : ZOV_OK;
    if (refusal) {
        SetImgErrorCode(refusal);
        return nullptr;
    }
    return bits_ + ptrdiff_t(format_ & IMG_FORMAT_BOTTOMUP ? height_ - 1 - y : y) * bytesPerLine_;
}

int32_t CImage::RectValidate(const RECT *rect) const
{
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    const bool inside = 0 <= rect->left && rect->left < rect->right && rect->right <= width_ && 0 <= rect->top &&
                        rect->top < rect->bottom && rect->bottom <= height_;
    return inside ? 1 : SetImgErrorCode(ZOV_IMG_RECT);
}

// ---- shared with a job ----

// Black-and-white pages are small, and may be compressed while they rest. Who has borrowed pixels may pass them on.
bool CImage::lendBitmap(CImage &reader)
{
    ImageGuard guard;
    const bool mayLend =
        borrowsBitmap() || (locks_ == 0 && streams_ == 0 && registered_ && bitsPerPixel_ != 1 && ownsBitmap_ &&
                            allocated_ && std::strcmp(GetAllocClassName(), "CImage") == 0);
    if (!mayLend || std::strcmp(reader.GetAllocClassName(), "CImage") != 0)
        return false;
    if (!shared_)
        shared_ = std::make_shared<SharedBitmap>(bits_, allocated_);
    reader.releaseBitmap();
    reader.shared_ = shared_;
    reader.bits_ = bits_;
    reader.ownsBitmap_ = false;
    reader.bitsPerPixel_ = bitsPerPixel_;
    reader.bytesPerLine_ = bytesPerLine_;
    reader.width_ = width_;
    reader.height_ = height_;
    return reader.bitsPerPixel_ != 8 || reader.SetPalette(palette_.get());
}

bool CImage::unshareBitmap()
{
    ImageGuard guard;
    if (!shared_)
        return true;
    if (shared_.use_count() == 1) {
        shared_->bits = nullptr;
    } else {
        auto *own = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, shared_->bytes));
        if (!own)
            return SetImgErrorCode(ZOV_NO_MEMORY);
        std::memcpy(own, bits_, shared_->bytes);
        bits_ = own;
    }
    allocated_ = shared_->bytes;
    ownsBitmap_ = true;
    shared_.reset();
    return true;
}

// ---- from one owner to another ----

// Memory of a derived class's own goes with its image, so that its pixels are copied. Without room for them there is no bitmap
// here then, and the source keeps its own.
void CImage::moveBitmap(CImage &source)
{
    ImageGuard guard;
    if (source.bits_ && source.ownsBitmap_ && !source.allocated_) {
        const size_t bytes = size_t(source.height_) * size_t(source.bytesPerLine_);
        if (keepBlock(AllocBitmap((bytes + 3) / 4 * 4))) {
            std::memcpy(bits_, source.bits_, bytes);
            source.releaseBitmap();
        }
    } else {
        shared_ = std::exchange(source.shared_, nullptr);
        bits_ = std::exchange(source.bits_, nullptr);
        allocated_ = std::exchange(source.allocated_, 0);
        compressed_ = std::exchange(source.compressed_, 0);
        ownsBitmap_ = std::exchange(source.ownsBitmap_, false);
    }
    bitsPerPixel_ = source.bitsPerPixel_;
    bytesPerLine_ = source.bytesPerLine_;
    width_ = source.width_;
    height_ = source.height_;
    xres_ = source.xres_;
    yres_ = source.yres_;
    format_ = source.format_;
    locks_ = streams_ = 0;
    incompressible_ = false;
}

int32_t CImage::Attach(CImage &source)
{
    if (&source == this)
        return 1;
    const OwnTwin twin(*this, &source);
    if (!Free())
        return 0;
    const bool moves = !source.borrowsBitmap() && std::strcmp(GetAllocClassName(), source.GetAllocClassName()) == 0;
    if (moves)
        moveBitmap(source);
    else if (!GetImageArea(&source, nullptr, nullptr, IMG_STRETCH_DELETE))
        return 0;
    if (moves && source.bits_)
        return SetImgErrorCode(ZOV_NO_MEMORY);

    factor_ = 1;
    int32_t letters = 0;
    LETTER *text = source.Detach(&letters);
    Attach(text, letters);
    palette_ = std::move(source.palette_);
    zones_ = std::exchange(source.zones_, {});
    path_ = std::move(source.path_);
    AttachPdfInfo(&source);
    page_ = source.page_;
    padding_ = source.padding_;
    slope_ = source.slope_;
    rotation_ = source.rotation_;
    flags_ = source.flags_;
    memory_->cleared = std::move(source.memory_->cleared);
    transparentColor_ = source.transparentColor_;
    pageColor_ = source.pageColor_;
    if (!moves)
        source.Free();
    return 1;
}

int32_t CImage::AttachBitmap(CImage &source)
{
    if (&source == this)
        return 1;
    if (locks_ > 0 || source.borrowsBitmap() || std::strcmp(GetAllocClassName(), source.GetAllocClassName()) != 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    const OwnTwin twin(*this, &source);
    releaseBitmap();
    moveBitmap(source);
    if (bitsPerPixel_ != 8)
        palette_.reset();
    return source.bits_ ? SetImgErrorCode(ZOV_NO_MEMORY) : 1;
}

int32_t CImage::Attach(const tagIMAGE &bitmap)
{
    if (bitmap.xres <= 0 || bitmap.yres <= 0 || bitmap.width < 0 || bitmap.height < 0 ||
        !possible_depth(bitmap.bitsPerPixel) || int64_t(bitmap.width) * bitmap.bitsPerPixel > MAX_LINE * 8)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (!Free())
        return 0;
    ImageGuard guard;
    bits_ = bitmap.bits;
    allocated_ = 0;
    bytesPerLine_ = bitmap.bytesPerLine;
    width_ = bitmap.width;
    height_ = bitmap.height;
    xres_ = bitmap.xres;
    yres_ = bitmap.yres;
    bitsPerPixel_ = bitmap.bitsPerPixel;
    padding_ = background(bitmap.bitsPerPixel);
    ownsBitmap_ = false;
    streams_ = 0;
    factor_ = 1;
    page_ = slope_ = 0;
    rotation_ = flags_ = format_ = 0;
    return 1;
}

int32_t CImage::Detach(tagIMAGE &bitmap)
{
    ImageGuard guard;
    if (!Decompress() || !unshareBitmap())
        return 0;
    bitmap = {bits_, width_, height_, bytesPerLine_, xres_, yres_, bitsPerPixel_};
    if (bits_ && ownsBitmap_ && !allocated_) { // a derived class frees its own memory with the image
        const size_t bytes = size_t(height_) * size_t(bytesPerLine_);
        bitmap.bits = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, bytes));
        if (!bitmap.bits)
            return SetImgErrorCode(ZOV_NO_MEMORY);
        std::memcpy(bitmap.bits, bits_, bytes);
        return 1;
    }
    ownsBitmap_ = false;
    return 1;
}
