// Idle black-and-white pages rest in a byte-run code, a tenth of their size or less.
//
// Each line is coded by itself; the codes follow one another without gaps. LockBitmap decodes them again, so nobody
// outside sees the code. An image qualifies when it owns its bitmap, has 1 bit a pixel, and is large enough to be
// worth it; a bitmap that would not get smaller stays as it is until its next lock.

#include <cstring>
#include <memory>
#include <new>

#include "IMG/registry.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

constexpr int MIN_LINE_BYTES = 32;
constexpr int MIN_LINES = 256;

} // namespace

int32_t CImage::Compress()
{
    ImageGuard guard;
    if (locks_ > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    if (compressed_ || bitsPerPixel_ != 1 || bytesPerLine_ < MIN_LINE_BYTES || height_ < MIN_LINES || !ownsBitmap_ ||
        !allocated_)
        return 1;
    if (streams_ > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    if (incompressible_)
        return 0;

    const size_t bytes = size_t(height_) * bytesPerLine_;
    const size_t longestCode = bytesPerLine_ + bytesPerLine_ / 127 + 1;
    std::unique_ptr<uint8_t[]> code(new (std::nothrow) uint8_t[bytes + longestCode]);
    if (!code)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    size_t used = 0;
    for (int32_t y = 0; y < height_ && used < bytes; ++y)
        used += PackBitsLine(bits_ + size_t(y) * bytesPerLine_, code.get() + used, bytesPerLine_);
    if (used >= bytes) {
        incompressible_ = true;
        return 0;
    }
    std::memcpy(bits_, code.get(), used);
    compressed_ = 1;
    ReAllocBitmap(used); // a block that does not shrink holds the code as well
    return 1;
}

int32_t CImage::Decompress()
{
    ImageGuard guard;
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    if (!compressed_)
        return 1;
    const size_t codeBytes = allocated_;
    std::unique_ptr<uint8_t[]> code(new (std::nothrow) uint8_t[codeBytes]);
    if (!code)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    std::memcpy(code.get(), bits_, codeBytes);
    if (!ReAllocBitmap(size_t(height_) * bytesPerLine_))
        return 0;
    const uint8_t *next = code.get();
    for (int32_t y = 0; y < height_; ++y)
        next += UnpackBitsLine(bits_ + size_t(y) * bytesPerLine_, bytesPerLine_, next);
    compressed_ = 0;
    return 1;
}
