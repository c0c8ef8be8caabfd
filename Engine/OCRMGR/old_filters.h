// Characters of a zone as older zone files number them.
#pragma once

#include "zovtypes.h"

inline int32_t filter_of_old_code(int32_t code)
{
    switch (code) {
    case 1: return CHR_ALL;
    case 2: return CHR_DIGIT | CHR_PLUS;
    case 3: return CHR_UPPER | CHR_LOWER;
    case 6: return CHR_DIGIT;
    default: return code;
    }
}
