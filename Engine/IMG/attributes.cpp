// What an image knows beside its pixels: colours, file, history, the text layer, and its black-and-white twin.

#include <cstring>
#include <new>
#include <utility>

#include "IMG/grey.h"
#include "IMG/registry.h"
#include "IMG/text_layer.h"
#include "imgapi.h"

uint8_t CImage::SetFormat(uint8_t format)
{
    return std::exchange(m_format, format);
}

uint32_t CImage::SetPaddingValue(uint32_t value)
{
    return std::exchange(m_padding, value);
}

ZOV_COLOR CImage::SetTransparentColor(ZOV_COLOR color)
{
    return std::exchange(m_transparentColor, color);
}

ZOV_COLOR CImage::SetPageColor(ZOV_COLOR color)
{
    return std::exchange(m_pageColor, color);
}

// ---- palette ----

namespace {

// The first of the brightest entries.
uint32_t brightest(const uint8_t *palette)
{
    uint32_t best = 0;
    for (uint32_t i = 1; i < 256; ++i)
        if (brightness(palette + 3 * i) > brightness(palette + 3 * best))
            best = i;
    return best;
}

} // namespace

int32_t CImage::GetPalette(uint8_t *palette) const
{
    if (!m_palette)
        return SetImgErrorCode(ZOV_PARAMETER);
    std::memcpy(palette, m_palette.get(), PaletteBytes);
    return 1;
}

int32_t CImage::SetPalette(const uint8_t *palette)
{
    if (m_bitsPerPixel != 8)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (!palette) {
        m_palette.reset();
        return 1;
    }
    if (!m_palette)
        m_palette.reset(new (std::nothrow) uint8_t[PaletteBytes]);
    if (!m_palette)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    if (palette == GreyRamp()) {
        for (int i = 0; i < PaletteBytes; ++i)
            m_palette[i] = uint8_t(i / 3);
    } else {
        std::memmove(m_palette.get(), palette, PaletteBytes);
    }
    m_padding = brightest(m_palette.get());
    return 1;
}

void CImage::invertPalette()
{
    for (int i = 0; i < PaletteBytes; ++i)
        m_palette[i] = ~m_palette[i];
    m_padding = brightest(m_palette.get());
}

// ---- file and history ----

int32_t CImage::SetPathName(const char *name, int32_t page)
{
    m_slope = 0;
    m_rotation = m_flags = 0;
    m_page = 0;
    if (!name || !*name) {
        m_path.reset();
        return 1;
    }
    const size_t size = std::strlen(name) + 1;
    std::unique_ptr<char[]> copy(new (std::nothrow) char[size]);
    if (copy) // the name may be this image's own
        std::memcpy(copy.get(), name, size);
    m_path = std::move(copy);
    if (!m_path)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    m_page = page;
    return 1;
}

const char *CImage::GetPathName() const
{
    return m_path.get();
}

int32_t CImage::GetPathName(const char **name, int32_t *page) const
{
    *name = m_path.get();
    *page = m_path ? m_page : 0;
    return m_path != nullptr;
}

void CImage::SetRotation(uint8_t quarterTurns)
{
    m_rotation = (m_rotation + quarterTurns) % 4;
}

void CImage::SetSlope(int32_t slope)
{
    m_slope += slope;
}

void CImage::SetInversion(int32_t on)
{
    m_flags = on ? m_flags | IMG_FLAG_INVERTED : m_flags & ~IMG_FLAG_INVERTED;
}

void CImage::SetFaxCorrection()
{
    m_flags |= IMG_FLAG_FAX;
}

void CImage::SetModifiedFlag(int32_t on)
{
    m_flags = on ? m_flags | IMG_FLAG_MODIFIED : m_flags & ~IMG_FLAG_MODIFIED;
}

void CImage::SetBookSide(uint8_t side)
{
    m_flags |= side;
}

void CImage::SetPdfInfo(PDFINFO *info)
{
    if (m_pdfInfo && m_pdfInfo != info)
        free_text_layer(m_pdfInfo);
    m_pdfInfo = info;
}

void CImage::AttachPdfInfo(CImage *source)
{
    if (source && source != this)
        SetPdfInfo(std::exchange(source->m_pdfInfo, nullptr));
}

// ---- the black-and-white twin ----

int32_t CImage::AttachBin(CImage *bin, float factor, uint16_t mode)
{
    const bool own = mode == BINMODE_OWN;
    if (own && m_bitsPerPixel != 1)
        return 0;
    if (m_bin && (m_bin != bin || own)) {
        if (m_bin->GetLockCounter() > 0)
            return SetImgErrorCode(ZOV_IMG_LOCKED);
        delete std::exchange(m_bin, nullptr);
    }
    m_gray = nullptr;
    m_ownBin = own;
    if (own)
        m_factor = 1;
    else
        keepBin(bin, factor, mode);
    return own;
}

// Takes a twin; the former one is gone already.
void CImage::keepBin(CImage *bin, float factor, uint32_t key)
{
    m_bin = bin;
    m_factor = 1;
    if (!bin)
        return;
    bin->SetAutoCompress(0); // idle or not, it is in use
    delete std::exchange(bin->m_bin, nullptr);
    bin->m_gray = this;
    bin->m_binKey = key;
    if (factor == 0 && m_width > 0) {
        factor = float(bin->m_width) / float(m_width);
        if (factor > 1 && factor < 2)
            factor = 1.5f;
    }
    m_factor = factor == 0 ? 1 : factor;
    bin->CopyZones(this, m_factor);
}

CImage *CImage::DetachBin()
{
    if (m_bin)
        m_bin->m_gray = nullptr;
    return std::exchange(m_bin, nullptr);
}
