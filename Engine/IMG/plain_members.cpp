// Members that only read or set a field. They are here and not in the header, so that hosts find them in the library.

#include "img.h"

void CTable::GetTableSize(SIZE &size) const { size = m_size; }
void CTable::GetCellNumber(int32_t *count) const { *count = int32_t(m_cells.size()); }

int32_t CImage::GetVersion() { return 1000; }
int32_t CImage::GetLockCounter() const { return m_locks; }
int32_t CImage::IsCompressed() const { return m_compressed; }
int32_t CImage::GetComprMode() const { return m_compressed; }
int32_t CImage::GetAutoCompress() const { return m_registered; }
uint8_t CImage::GetFormat() const { return m_format; }
uint32_t CImage::GetPaddingValue() const { return m_padding; }
int32_t CImage::IsPalette() const { return m_palette != nullptr; }
uint8_t *CImage::GetPaletteAddress() const { return m_palette.get(); }
ZOV_COLOR CImage::GetTransparentColor() const { return m_transparentColor; }
ZOV_COLOR CImage::GetPageColor() const { return m_pageColor; }
int32_t CImage::GetPage() const { return m_page; }
uint8_t CImage::GetRotation() const { return m_rotation; }
int32_t CImage::GetSlope() const { return m_slope; }
int32_t CImage::GetInversion() const { return (m_flags & IMG_FLAG_INVERTED) != 0; }
int32_t CImage::GetFaxCorrection() const { return (m_flags & IMG_FLAG_FAX) != 0; }
int32_t CImage::IsModified() const { return (m_flags & IMG_FLAG_MODIFIED) != 0; }
uint8_t CImage::GetBookSide() const { return m_flags & (IMG_FLAG_FIRST_PAGE | IMG_FLAG_SECOND_PAGE); }
PDFINFO *CImage::GetPdfInfo() const { return m_pdfInfo; }
CImage *CImage::GetBin() const { return m_bin; }
CImage *CImage::GetGray() const { return m_gray; }
uint16_t CImage::GetBinmode() const { return uint16_t(m_ownBin ? uint32_t(BINMODE_OWN) : m_binKey); }
float CImage::GetEnhancementFactor() const { return m_factor; }
int32_t CImage::Or2Bn(int32_t v) const { return int32_t(v * double(m_factor)); }
int32_t CImage::Bn2Or(int32_t v) const { return int32_t(v / double(m_factor)); }
LETTER *CImage::DeleteLetter(int32_t index) { return DeleteLetters(index, 1); }
void CImage::SetZone(int32_t i, const tagZONE *zone) { m_zones[i] = *zone; }
void CImage::SetZone(int32_t i, const CZone *zone) { m_zones[i] = *zone; }
void CImage::SetZoneRect(int32_t i, const RECT *rect) { ResizeZone(i, rect); }
void CImage::SetZoneSeq(int32_t i, int32_t seq) { m_zones[i].seq = seq; }
void CImage::SetZoneFM(int32_t i, int32_t method) { m_zones[i].fm = method; }
void CImage::SetZoneRM(int32_t i, int32_t module) { m_zones[i].rm = module; }
void CImage::SetZoneFilter(int32_t i, int32_t filter) { m_zones[i].filter = filter; }
void CImage::SetZoneType(int32_t i, char type) { m_zones[i].type = type; }
void CImage::SetZoneReserved(int32_t i, char reserved) { m_zones[i].reserved = reserved; }
void CImage::SetZoneUserdata(int32_t i, uint32_t userdata) { m_zones[i].userdata = userdata; }
void CImage::SetZoneChkControl(int32_t i, uint32_t control) { m_zones[i].chk_control = control; }
void CImage::SetZoneChkFn(int32_t i, ZONE_CHECK_FN check) { m_zones[i].chk_fn = check; }
void CImage::SetZoneCBdata(int32_t i, uintptr_t data) { m_zones[i].cbdata = data; }
void CImage::SetZoneCharSetMask(int32_t i, uint32_t mask) { m_zones[i].charsetMask = mask; }
void CImage::SetZoneColor(int32_t i, ZOV_COLOR color) { m_zones[i].color = color; }
void CImage::SetZoneOrder(int32_t i, int32_t order) { m_zones[i].order = order; }
void CImage::SetZoneZflags(int32_t i, uint8_t flags) { m_zones[i].zflags = flags; }
