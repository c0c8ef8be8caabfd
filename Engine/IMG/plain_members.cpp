// Members that only read or set a field. They are here and not in the header, so that hosts find them in the library.

#include "img.h"

void CTable::GetTableSize(SIZE &size) const { size = size_; }
void CTable::GetCellNumber(int32_t *count) const { *count = int32_t(cells_.size()); }

int32_t CImage::GetVersion() { return 1000; }
int32_t CImage::GetLockCounter() const { return locks_; }
int32_t CImage::IsCompressed() const { return compressed_; }
int32_t CImage::GetComprMode() const { return compressed_; }
int32_t CImage::GetAutoCompress() const { return registered_; }
uint8_t CImage::GetFormat() const { return format_; }
uint32_t CImage::GetPaddingValue() const { return padding_; }
int32_t CImage::IsPalette() const { return palette_ != nullptr; }
uint8_t *CImage::GetPaletteAddress() const { return palette_.get(); }
ZOV_COLOR CImage::GetTransparentColor() const { return transparentColor_; }
ZOV_COLOR CImage::GetPageColor() const { return pageColor_; }
int32_t CImage::GetPage() const { return page_; }
uint8_t CImage::GetRotation() const { return rotation_; }
int32_t CImage::GetSlope() const { return slope_; }
int32_t CImage::GetInversion() const { return (flags_ & IMG_FLAG_INVERTED) != 0; }
int32_t CImage::GetFaxCorrection() const { return (flags_ & IMG_FLAG_FAX) != 0; }
int32_t CImage::IsModified() const { return (flags_ & IMG_FLAG_MODIFIED) != 0; }
uint8_t CImage::GetBookSide() const { return flags_ & (IMG_FLAG_FIRST_PAGE | IMG_FLAG_SECOND_PAGE); }
PDFINFO *CImage::GetPdfInfo() const { return pdfInfo_; }
CImage *CImage::GetBin() const { return bin_; }
CImage *CImage::GetGray() const { return gray_; }
uint16_t CImage::GetBinmode() const { return uint16_t(ownBin_ ? uint32_t(BINMODE_OWN) : binKey_); }
float CImage::GetEnhancementFactor() const { return factor_; }
int32_t CImage::Or2Bn(int32_t v) const { return int32_t(v * double(factor_)); }
int32_t CImage::Bn2Or(int32_t v) const { return int32_t(v / double(factor_)); }
LETTER *CImage::DeleteLetter(int32_t index) { return DeleteLetters(index, 1); }
void CImage::SetZone(int32_t i, const tagZONE *zone) { zones_[i] = *zone; }
void CImage::SetZone(int32_t i, const CZone *zone) { zones_[i] = *zone; }
void CImage::SetZoneRect(int32_t i, const RECT *rect) { ResizeZone(i, rect); }
void CImage::SetZoneSeq(int32_t i, int32_t seq) { zones_[i].seq = seq; }
void CImage::SetZoneFM(int32_t i, int32_t method) { zones_[i].fm = method; }
void CImage::SetZoneRM(int32_t i, int32_t module) { zones_[i].rm = module; }
void CImage::SetZoneFilter(int32_t i, int32_t filter) { zones_[i].filter = filter; }
void CImage::SetZoneType(int32_t i, char type) { zones_[i].type = type; }
void CImage::SetZoneReserved(int32_t i, char reserved) { zones_[i].reserved = reserved; }
void CImage::SetZoneUserdata(int32_t i, uint32_t userdata) { zones_[i].userdata = userdata; }
void CImage::SetZoneChkControl(int32_t i, uint32_t control) { zones_[i].chk_control = control; }
void CImage::SetZoneChkFn(int32_t i, ZONE_CHECK_FN check) { zones_[i].chk_fn = check; }
void CImage::SetZoneCBdata(int32_t i, uintptr_t data) { zones_[i].cbdata = data; }
void CImage::SetZoneCharSetMask(int32_t i, uint32_t mask) { zones_[i].charsetMask = mask; }
void CImage::SetZoneColor(int32_t i, ZOV_COLOR color) { zones_[i].color = color; }
void CImage::SetZoneOrder(int32_t i, int32_t order) { zones_[i].order = order; }
void CImage::SetZoneZflags(int32_t i, uint8_t flags) { zones_[i].zflags = flags; }
