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
#include "kernels.h"

namespace {

constexpr int MinLineBytes = 32;
constexpr int MinLines = 256;

} // namespace

int32_t CImage::Compress()
{
    ImageGuard guard;
    if (m_locks > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    if (m_compressed || m_bitsPerPixel != 1 || m_bytesPerLine < MinLineBytes || m_height < MinLines || !m_ownsBitmap)
        return 1;
    if (m_streams > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    if (m_incompressible)
        return 0;

    const size_t bytes = size_t(m_height) * m_bytesPerLine;
    const size_t longestCode = m_bytesPerLine + m_bytesPerLine / 127 + 1;
    std::unique_ptr<uint8_t[]> code(new (std::nothrow) uint8_t[bytes + longestCode]);
    if (!code)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    size_t used = 0;
    for (int32_t y = 0; y < m_height && used < bytes; ++y)
        used += PackBitsLine(m_bits + size_t(y) * m_bytesPerLine, code.get() + used, m_bytesPerLine);
    if (used >= bytes) {
        m_incompressible = true;
        return 0;
    }
    std::memcpy(m_bits, code.get(), used);
    m_compressed = 1;
    ReAllocBitmap(used); // a block that does not shrink holds the code as well
    return 1;
}

int32_t CImage::Decompress()
{
    ImageGuard guard;
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    if (!m_compressed)
        return 1;
    const size_t codeBytes = m_allocated;
    std::unique_ptr<uint8_t[]> code(new (std::nothrow) uint8_t[codeBytes]);
    if (!code)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    std::memcpy(code.get(), m_bits, codeBytes);
    if (!ReAllocBitmap(size_t(m_height) * m_bytesPerLine))
        return 0;
    const uint8_t *next = code.get();
    for (int32_t y = 0; y < m_height; ++y)
        next += UnpackBitsLine(m_bits + size_t(y) * m_bytesPerLine, m_bytesPerLine, next);
    m_compressed = 0;
    return 1;
}
