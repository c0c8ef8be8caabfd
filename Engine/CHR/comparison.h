// The order of characters, by their places in the table.
#ifndef CHR_COMPARISON_H
#define CHR_COMPARISON_H

#include "CHR/characters.h"

namespace chr {

ZOVERR compare_by_table(uint16_t a, uint16_t b, int32_t &difference);

}

#endif
