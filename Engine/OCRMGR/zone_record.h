// A zone as files hold it: 116 bytes, little-endian, without the addresses that it has in memory.
#pragma once

#include <array>

#include "img.h"

using ZoneRecord = std::array<uint8_t, 116>;

ZoneRecord zone_record(const CZone &zone);
