#include "OCRMGR/zones/zone_record.h"

#include <cstring>

namespace {

constexpr uint32_t RUNTIME_SWITCHES = 0x70000; // of the check control word

struct Writer {
    ZoneRecord &bytes;
    size_t at = 0;

    void word(uint32_t value)
    {
        for (int shift = 0; shift < 32; shift += 8)
            bytes[at++] = static_cast<uint8_t>(value >> shift);
    }
    void byte(uint8_t value) { bytes[at++] = value; }
    void block(const void *data, size_t size)
    {
        std::memcpy(bytes.data() + at, data, size);
        at += size;
    }
};

} // namespace

ZoneRecord zone_record(const CZone &zone)
{
    ZoneRecord bytes{};
    Writer out{bytes};
    out.word(0);
    for (int32_t edge : {zone.rect.left, zone.rect.top, zone.rect.right, zone.rect.bottom})
        out.word(static_cast<uint32_t>(edge));
    for (int32_t value : {zone.seq, zone.fm, zone.rm, zone.filter})
        out.word(static_cast<uint32_t>(value));
    out.byte(static_cast<uint8_t>(zone.type));
    out.byte(static_cast<uint8_t>(zone.reserved));
    out.word(zone.userdata);
    out.word(zone.chk_control & ~RUNTIME_SWITCHES);
    out.word(0); // the check callback
    out.block(zone.chk_sect, sizeof zone.chk_sect);
    out.byte(0);
    out.word(zone.Table() != nullptr);
    out.block(zone.params, sizeof zone.params);
    out.word(static_cast<uint32_t>(zone.cbdata));
    out.word(zone.charsetMask);
    out.word(zone.color);
    for (int32_t value : {zone.language1, zone.language2, zone.order})
        out.word(static_cast<uint32_t>(value));
    out.byte(zone.zflags);
    out.byte(zone.lineWidth);
    out.byte(zone.lineStyle);
    return bytes;
}

tagZONE zone_of_record(const RecordFields &record)
{
    tagZONE zone{};
    zone.seq = static_cast<int32_t>(record.word(20));
    zone.fm = static_cast<int32_t>(record.word(24));
    zone.rm = static_cast<int32_t>(record.word(28));
    zone.filter = static_cast<int32_t>(record.word(32));
    zone.type = static_cast<char>(record.byte(36));
    zone.reserved = static_cast<char>(record.byte(37));
    zone.userdata = record.word(38);
    zone.chk_control = record.word(42);
    for (size_t i = 0; i < sizeof zone.chk_sect; ++i)
        zone.chk_sect[i] = static_cast<char>(record.byte(50 + i));
    return zone;
}
