// What an image knows beside its pixels: colours, file, history, the text layer, and its black-and-white twin.

#include <cstring>
#include <new>
#include <utility>

#include "IMG/grey.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/text_layer.h"
#include "imgapi.h"

uint8_t CImage::SetFormat(uint8_t format) { return std::exchange(format_, format); }

uint32_t CImage::SetPaddingValue(uint32_t value) { return std::exchange(padding_, value); }

ZOV_COLOR CImage::SetTransparentColor(ZOV_COLOR color) { return std::exchange(transparentColor_, color); }

ZOV_COLOR CImage::SetPageColor(ZOV_COLOR color) { return std::exchange(pageColor_, color); }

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
    if (!palette_)
        return SetImgErrorCode(ZOV_PARAMETER);
    std::memcpy(palette, palette_.get(), PALETTE_BYTES);
    return 1;
}

int32_t CImage::SetPalette(const uint8_t *palette)
{
    if (bitsPerPixel_ != 8)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (!palette) {
        palette_.reset();
        return 1;
    }
    if (!palette_)
        palette_.reset(new (std::nothrow) uint8_t[PALETTE_BYTES]);
    if (!palette_)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    if (palette == GreyRamp()) {
        for (int i = 0; i < PALETTE_BYTES; ++i)
            palette_[i] = uint8_t(i / 3);
    } else {
        std::memmove(palette_.get(), palette, PALETTE_BYTES);
    }
    padding_ = brightest(palette_.get());
    return 1;
}

void CImage::invertPalette()
{
    for (int i = 0; i < PALETTE_BYTES; ++i)
        palette_[i] = ~palette_[i];
    padding_ = brightest(palette_.get());
}

// ---- file and history ----

int32_t CImage::SetPathName(const char *name, int32_t page)
{
    slope_ = 0;
    rotation_ = flags_ = 0;
    memory_->cleared.clear();
    page_ = 0;
    if (!name || !*name) {
        path_.reset();
        return 1;
    }
    const size_t size = std::strlen(name) + 1;
    std::unique_ptr<char[]> copy(new (std::nothrow) char[size]);
    if (copy) // the name may be this image's own
        std::memcpy(copy.get(), name, size);
    path_ = std::move(copy);
    if (!path_)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    page_ = page;
    return 1;
}

const char *CImage::GetPathName() const { return path_.get(); }

int32_t CImage::GetPathName(const char **name, int32_t *page) const
{
    *name = path_.get();
    *page = path_ ? page_ : 0;
    return path_ != nullptr;
}

void CImage::SetRotation(uint8_t quarterTurns) { rotation_ = (rotation_ + quarterTurns) % 4; }

void CImage::SetSlope(int32_t slope) { slope_ += slope; }

void CImage::SetInversion(int32_t on) { flags_ = on ? flags_ | IMG_FLAG_INVERTED : flags_ & ~IMG_FLAG_INVERTED; }

void CImage::SetFaxCorrection() { flags_ |= IMG_FLAG_FAX; }

void CImage::SetModifiedFlag(int32_t on) { flags_ = on ? flags_ | IMG_FLAG_MODIFIED : flags_ & ~IMG_FLAG_MODIFIED; }

void CImage::SetBookSide(uint8_t side) { flags_ |= side; }

void CImage::SetPdfInfo(PDFINFO *info)
{
    if (pdfInfo_ && pdfInfo_ != info)
        free_text_layer(pdfInfo_);
    pdfInfo_ = info;
}

void CImage::AttachPdfInfo(CImage *source)
{
    if (source && source != this)
        SetPdfInfo(std::exchange(source->pdfInfo_, nullptr));
}

// ---- the black-and-white twin ----

int32_t CImage::AttachBin(CImage *bin, float factor, uint16_t mode)
{
    const bool own = mode == BINMODE_OWN;
    if (own && bitsPerPixel_ != 1)
        return 0;
    if (bin == this)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (bin_ && (bin_ != bin || own)) {
        if (bin_->GetLockCounter() > 0)
            return SetImgErrorCode(ZOV_IMG_LOCKED);
        delete std::exchange(bin_, nullptr);
    }
    gray_ = nullptr;
    page_belongs_to(this, nullptr);
    ownBin_ = own;
    if (own)
        factor_ = 1;
    else
        keepBin(bin, factor, mode);
    return own;
}

// Takes a twin; the former one is gone already.
void CImage::keepBin(CImage *bin, float factor, uint32_t key)
{
    bin_ = bin;
    factor_ = 1;
    if (!bin)
        return;
    bin->SetAutoCompress(0); // idle or not, it is in use
    if (bin->gray_ && bin->gray_ != this && bin->gray_->bin_ == bin)
        bin->gray_->bin_ = nullptr; // another page's until now
    delete std::exchange(bin->bin_, nullptr);
    bin->gray_ = this;
    page_belongs_to(bin, this);
    bin->binKey_ = key;
    if (factor == 0 && width_ > 0) {
        factor = float(bin->width_) / float(width_);
        if (factor > 1 && factor < 2)
            factor = 1.5f;
    }
    factor_ = factor == 0 ? 1 : factor;
    bin->CopyZones(this, factor_);
}

CImage *CImage::DetachBin()
{
    if (bin_) {
        bin_->gray_ = nullptr;
        page_belongs_to(bin_, nullptr);
    }
    return std::exchange(bin_, nullptr);
}
