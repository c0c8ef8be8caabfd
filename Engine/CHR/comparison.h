// The order of characters, by their places in the table.
#pragma once

#include "CHR/characters.h"

namespace chr {

ZOVERR compare_by_table(uint16_t a, uint16_t b, int32_t &difference);

}
