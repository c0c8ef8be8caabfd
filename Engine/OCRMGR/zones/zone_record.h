// A zone as files hold it: 116 bytes, little-endian, without the addresses that it has in memory.
#pragma once

#include <array>
#include <span>

#include "img.h"

using ZoneRecord = std::array<uint8_t, 116>;

ZoneRecord zone_record(const CZone &zone);

// The fields that a record of any length holds at its places.
class RecordFields {
public:
    explicit RecordFields(std::span<const uint8_t> bytes) : bytes_(bytes) {}

    uint8_t byte(size_t at) const { return at < bytes_.size() ? bytes_[at] : uint8_t{0}; }
    uint16_t half(size_t at) const { return static_cast<uint16_t>(byte(at) | byte(at + 1) << 8); }
    uint32_t word(size_t at) const { return half(at) | uint32_t{half(at + 2)} << 16; }

private:
    std::span<const uint8_t> bytes_;
};

// What a host knows of a zone; its rectangle as it stands in the record.
tagZONE zone_of_record(const RecordFields &record);
