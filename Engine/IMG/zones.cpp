// The zones of an image.

#include <algorithm>
#include <cstring>
#include <iterator>
#include <new>

#include "img.h"
#include "imgapi.h"

// ---- one zone ----

CZone::CZone() : CZone(tagZONE{}) { type = '1'; }

CZone::CZone(const tagZONE &zone)
    : tagZONE(zone), params{}, cbdata(0), charsetMask(0), language1(-1), language2(-1), order(-1), zflags(0),
      lineWidth(0), lineStyle(0)
{
    const uint8_t initial[4] = {0, 255, 255, 255};
    std::memcpy(&color, initial, sizeof color);
}

CZone::CZone(const CZone &zone) : CZone() { *this = zone; }

CZone &CZone::operator=(const tagZONE &zone) { return *this = CZone(zone); }

CZone &CZone::operator=(const CZone &zone)
{
    if (this == &zone)
        return *this;
    std::unique_ptr<CTable> table(zone.table_ ? new CTable(*zone.table_) : nullptr);
    tagZONE::operator=(zone);
    std::copy(std::begin(zone.params), std::end(zone.params), params);
    cbdata = zone.cbdata;
    charsetMask = zone.charsetMask;
    color = zone.color;
    language1 = zone.language1;
    language2 = zone.language2;
    order = zone.order;
    zflags = zone.zflags;
    lineWidth = zone.lineWidth;
    inverted = zone.inverted;
    lineStyle = zone.lineStyle;
    table_ = std::move(table);
    return *this;
}

CTable *CZone::Table() const { return table_.get(); }

void CZone::Attach(CZone &zone)
{
    if (this != &zone)
        *this = std::move(zone);
}

// ---- the array ----

int32_t CImage::AllocZoneBuffer(int32_t count)
{
    FreeZoneBuffer();
    return ReAllocZoneBuffer(count);
}

int32_t CImage::ReAllocZoneBuffer(int32_t count)
{
    if (count < 0)
        return SetImgErrorCode(ZOV_PARAMETER);
    try {
        zones_.resize(count);
    } catch (const std::exception &) {
        return SetImgErrorCode(ZOV_NO_MEMORY);
    }
    return 1;
}

int32_t CImage::FreeZoneBuffer()
{
    zones_ = {};
    return 1;
}

int32_t CImage::ZoneCount() const { return int32_t(zones_.size()); }

CZone &CImage::Zone(int32_t i) const { return const_cast<CZone &>(zones_[size_t(i)]); }

int32_t CImage::InsertZone(int32_t i, const tagZONE *zone)
{
    if (i < 0 || i > ZoneCount())
        return SetImgErrorCode(ZOV_PARAMETER);
    try {
        zones_.insert(zones_.begin() + i, CZone(*zone));
    } catch (const std::bad_alloc &) {
        return SetImgErrorCode(ZOV_NO_MEMORY);
    }
    return 1;
}

int32_t CImage::DeleteZone(int32_t i)
{
    if (i < 0 || i >= ZoneCount())
        return SetImgErrorCode(ZOV_PARAMETER);
    zones_.erase(zones_.begin() + i);
    return 1;
}

int32_t CImage::ReorderZones(int32_t from, int32_t to)
{
    if (from < 0 || from >= ZoneCount() || to < 0 || to > ZoneCount())
        return SetImgErrorCode(ZOV_PARAMETER);
    to = std::min(to, ZoneCount() - 1);
    const auto zones = zones_.begin();
    if (from < to)
        std::rotate(zones + from, zones + from + 1, zones + to + 1);
    else
        std::rotate(zones + to, zones + from, zones + from + 1);
    return 1;
}

// ---- shape ----

namespace {

bool inside(const RECT &rect, SIZE page)
{
    return rect.left >= 0 && rect.top >= 0 && rect.right <= page.cx && rect.bottom <= page.cy;
}

SIZE size_of(const RECT &rect) { return {rect.right - rect.left, rect.bottom - rect.top}; }

} // namespace

int32_t CImage::ResizeZone(int32_t i, const RECT *rect)
{
    if (i < 0 || i >= ZoneCount() || !inside(*rect, Size()) || rect->left >= rect->right || rect->top >= rect->bottom)
        return SetImgErrorCode(ZOV_PARAMETER);
    CZone &zone = zones_[i];
    const SIZE before = size_of(zone.rect), after = size_of(*rect);
    if (zone.Table() && (before.cx != after.cx || before.cy != after.cy))
        zone.Table()->Resize({rect->left - zone.rect.left, rect->top - zone.rect.top}, after);
    zone.rect = *rect;
    return 1;
}

int32_t CImage::RescaleZone(int32_t i, const RECT *rect)
{
    if (i < 0 || i >= ZoneCount() || !inside(*rect, Size()))
        return SetImgErrorCode(ZOV_PARAMETER);
    CZone &zone = zones_[i];
    const SIZE before = size_of(zone.rect), after = size_of(*rect);
    const int32_t least = zone.fm == FM_NONE ? 0 : 1;
    if (after.cx < least || after.cy < least)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (zone.Table() && (before.cx != after.cx || before.cy != after.cy))
        zone.Table()->Rescale(after);
    zone.rect = *rect;
    return 1;
}

// ---- single fields ----

void CImage::SetZoneChkSect(int32_t i, const char *section)
{
    char(&field)[17] = zones_[i].chk_sect;
    std::memset(field, 0, sizeof field);
    std::memcpy(field, section, strnlen(section, sizeof field));
}

void CImage::SetZoneParams(int32_t i, const void *params, int32_t bytes)
{
    std::memcpy(zones_[i].params, params, std::clamp<int32_t>(bytes, 0, sizeof zones_[i].params));
}

void CImage::SetZoneLang(int32_t i, int32_t language1, int32_t language2)
{
    zones_[i].language1 = language1;
    zones_[i].language2 = language2;
}

void CImage::SetZoneColor(int32_t i, uint8_t b0, uint8_t b1, uint8_t b2, uint8_t b3)
{
    const uint8_t bytes[4] = {b0, b1, b2, b3};
    std::memcpy(&zones_[i].color, bytes, sizeof bytes);
}

void CImage::SetZoneLineWidth(int32_t i, uint8_t width)
{
    zones_[i].lineWidth = width;
    if (width == 0)
        zones_[i].lineStyle = 0;
}

void CImage::SetZoneLineStyle(int32_t i, uint8_t style)
{
    zones_[i].lineStyle = style;
    if (style == 0)
        zones_[i].lineWidth = 0;
}

// ---- tables ----

CTable *CImage::GetTableInfo(int32_t i) const
{
    if (i < 0 || i >= ZoneCount()) {
        SetImgErrorCode(ZOV_PARAMETER);
        return nullptr;
    }
    return zones_[i].Table();
}

int32_t CImage::Attach(int32_t zone, CTable *table)
{
    if (zone < 0 || zone >= ZoneCount())
        return SetImgErrorCode(ZOV_PARAMETER);
    if (zones_[zone].Table() != table)
        zones_[zone].SetTable(std::unique_ptr<CTable>(table));
    return 1;
}
