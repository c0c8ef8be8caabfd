// The characters of a zone, which some zone files number instead of naming them by their flags.
#pragma once

#include "zovtypes.h"

inline int32_t filter_of_number(int32_t code)
{
    switch (code) {
    case 1: return CHR_ALL;
    case 2: return CHR_DIGIT | CHR_PLUS;
    case 3: return CHR_UPPER | CHR_LOWER;
    case 6: return CHR_DIGIT;
    default: return code;
    }
}
