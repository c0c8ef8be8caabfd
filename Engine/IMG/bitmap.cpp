// The bitmap of an image: size, memory, locks, and its ways from one owner to another.
//
// Bitmaps lie in blocks of the program allocator, because Detach hands them to hosts. Blocks are cleared, so that the
// unused ends of lines never carry old memory into files.

#include <cstring>
#include <utility>

#include "Ground/thread_settings.h"
#include "IMG/registry.h"
#include "imgapi.h"

namespace {

// Kernels count the bytes of a bitmap, and the bits of a line, in 32 bits.
constexpr int64_t MaxBitmap = INT32_MAX, MaxLine = INT32_MAX / 8;

bool possible_depth(int32_t bits)
{
    return bits >= 1 && bits <= 24;
}

uint32_t background(uint16_t bitsPerPixel)
{
    return bitsPerPixel == 1 ? 0 : 0xFFFFFF;
}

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
    if (m_bits) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    m_bits = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_ZERO, bytes));
    if (!m_bits) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    m_ownsBitmap = true;
    m_allocated = bytes;
    return m_bits;
}

uint8_t *CImage::ReAllocBitmap(size_t bytes)
{
    ImageGuard guard;
    if (!m_bits)
        return AllocBitmap(bytes);
    if (!m_ownsBitmap) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    void *block = ZovMemRealloc(m_bits, bytes, ZOV_MEM_ZERO);
    if (!block) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    m_bits = static_cast<uint8_t *>(block);
    m_allocated = bytes;
    return m_bits;
}

void CImage::FreeBitmap()
{
    ImageGuard guard;
    if (m_ownsBitmap && m_bits)
        ZovMemFree(m_bits);
    m_bits = nullptr;
    m_allocated = 0;
    m_compressed = 0;
}

bool CImage::IsBitmap() const
{
    return m_bits != nullptr;
}

const char *CImage::GetAllocClassName() const
{
    return "CImage";
}

int32_t CImage::Create(SIZE size, SIZE resolution, uint16_t bitsPerPixel)
{
    if (!Free())
        return 0;
    const int64_t lineSize = CalcLineSize(size, bitsPerPixel);
    if (lineSize == 0 || size.cy < 0 || resolution.cx <= 0 || resolution.cy <= 0)
        return SetImgErrorCode(ZOV_PARAMETER);
    const int64_t bytes = CalcBitmapSize(size, bitsPerPixel);
    if (lineSize > MaxLine || bytes > MaxBitmap)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    {
        ImageGuard guard;
        m_bitsPerPixel = bitsPerPixel;
        m_width = size.cx;
        m_height = size.cy;
        m_xres = resolution.cx;
        m_yres = resolution.cy;
        m_bytesPerLine = int32_t(lineSize);
        if (size.cy > 0 && !AllocBitmap(size_t(bytes)))
            return SetImgErrorCode(ZOV_NO_MEMORY);
        m_padding = background(bitsPerPixel);
        m_streams = 0;
        m_slope = 0;
        m_rotation = m_flags = 0;
        if (m_registered)
            ImageList::touch(*this);
    }
    if (m_registered)
        CompressAll();
    return 1;
}

int32_t CImage::Free()
{
    if (m_locks > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    delete m_bin;
    m_bin = nullptr;
    FreeBitmap();
    FreeZoneBuffer();
    m_path.reset();
    Attach(static_cast<LETTER *>(nullptr), 0);
    m_palette.reset();
    SetPdfInfo(nullptr);
    return 1;
}

// ---- access ----

uint8_t *CImage::LockBitmap()
{
    {
        ImageGuard guard;
        if (!Decompress())
            return nullptr;
        if (!IsBitmap()) {
            SetImgErrorCode(ZOV_IMG_NO_BITMAP);
            return nullptr;
        }
        ++m_locks;
        m_incompressible = false;
        if (m_registered)
            ImageList::touch(*this);
    }
    if (m_registered)
        CompressAll();
    return m_bits;
}

int32_t CImage::UnlockBitmap()
{
    ImageGuard guard;
    return m_locks > 0 ? --m_locks : 0;
}

uint8_t *CImage::GetBitmapAddress() const
{
    if (m_registered ? m_locks == 0 : m_compressed) {
        SetImgErrorCode(ZOV_IMG_LOCKED);
        return nullptr;
    }
    return m_bits;
}

uint8_t *CImage::GetLineAddress(int32_t y) const
{
    const ZOVERR refusal = m_registered && m_locks == 0  ? ZOV_IMG_LOCKED
                           : m_compressed                ? ZOV_IMG_COMPRESSED
                           : !m_bits                     ? ZOV_IMG_NO_BITMAP
                           : y < 0 || y >= m_height      ? ZOV_PARAMETER
                                                         : ZOV_OK;
    if (refusal) {
        SetImgErrorCode(refusal);
        return nullptr;
    }
    return m_bits + ptrdiff_t(m_format & IMG_FORMAT_BOTTOMUP ? m_height - 1 - y : y) * m_bytesPerLine;
}

int32_t CImage::RectValidate(const RECT *rect) const
{
    if (!IsBitmap())
        return SetImgErrorCode(ZOV_IMG_NO_BITMAP);
    const bool inside = 0 <= rect->left && rect->left < rect->right && rect->right <= m_width && 0 <= rect->top &&
                        rect->top < rect->bottom && rect->bottom <= m_height;
    return inside ? 1 : SetImgErrorCode(ZOV_IMG_RECT);
}

// ---- from one owner to another ----

void CImage::moveBitmap(CImage &source)
{
    ImageGuard guard;
    m_bits = std::exchange(source.m_bits, nullptr);
    m_allocated = std::exchange(source.m_allocated, 0);
    m_compressed = std::exchange(source.m_compressed, 0);
    m_ownsBitmap = std::exchange(source.m_ownsBitmap, false);
    m_bitsPerPixel = source.m_bitsPerPixel;
    m_bytesPerLine = source.m_bytesPerLine;
    m_width = source.m_width;
    m_height = source.m_height;
    m_xres = source.m_xres;
    m_yres = source.m_yres;
    m_format = source.m_format;
    m_locks = m_streams = 0;
    m_incompressible = false;
}

int32_t CImage::Attach(CImage &source)
{
    if (&source == this)
        return 1;
    if (!Free())
        return 0;
    const bool moves = std::strcmp(GetAllocClassName(), source.GetAllocClassName()) == 0;
    if (moves)
        moveBitmap(source);
    else if (!GetImageArea(&source, nullptr, nullptr, IMG_STRETCH_DELETE))
        return 0;

    m_factor = 1;
    int32_t letters = 0;
    LETTER *text = source.Detach(&letters);
    Attach(text, letters);
    m_palette = std::move(source.m_palette);
    m_zones = std::exchange(source.m_zones, {});
    m_path = std::move(source.m_path);
    AttachPdfInfo(&source);
    m_page = source.m_page;
    m_padding = source.m_padding;
    m_slope = source.m_slope;
    m_rotation = source.m_rotation;
    m_flags = source.m_flags;
    m_transparentColor = source.m_transparentColor;
    m_pageColor = source.m_pageColor;
    if (!moves)
        source.Free();
    return 1;
}

int32_t CImage::AttachBitmap(CImage &source)
{
    if (&source == this)
        return 1;
    if (m_locks > 0 || std::strcmp(GetAllocClassName(), source.GetAllocClassName()) != 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    FreeBitmap();
    moveBitmap(source);
    return 1;
}

int32_t CImage::Attach(const tagIMAGE &bitmap)
{
    if (bitmap.xres <= 0 || bitmap.yres <= 0 || bitmap.width < 0 || bitmap.height < 0 ||
        !possible_depth(bitmap.bitsPerPixel) || int64_t(bitmap.width) * bitmap.bitsPerPixel > MaxLine * 8)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (!Free())
        return 0;
    ImageGuard guard;
    m_bits = bitmap.bits;
    m_bytesPerLine = bitmap.bytesPerLine;
    m_width = bitmap.width;
    m_height = bitmap.height;
    m_xres = bitmap.xres;
    m_yres = bitmap.yres;
    m_bitsPerPixel = bitmap.bitsPerPixel;
    m_padding = background(bitmap.bitsPerPixel);
    m_ownsBitmap = false;
    m_streams = 0;
    m_factor = 1;
    m_page = m_slope = 0;
    m_rotation = m_flags = m_format = 0;
    return 1;
}

int32_t CImage::Detach(tagIMAGE &bitmap)
{
    ImageGuard guard;
    if (!Decompress())
        return 0;
    bitmap = {m_bits, m_width, m_height, m_bytesPerLine, m_xres, m_yres, m_bitsPerPixel};
    m_ownsBitmap = false;
    return 1;
}
