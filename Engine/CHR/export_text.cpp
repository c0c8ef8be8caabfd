// Case and comparison of 8-bit texts in the export set of a context.
#include "CHR/comparison.h"
#include "CHR/context.h"

using namespace chr;

namespace {

// Letters of the class in from become their partners in place, one byte for one byte. A byte the
// set does not know ends the work at once, with the letters before it already changed.
ZOVERR change_case(HCHR context, char *text, uint32_t from)
{
    // The lock is a temporary that ends with this statement; the loop works on the local set.
    ExportSet set = ContextLock(context)->exporter.set;
    ZOVERR result = ZOV_OK;
    for (; *text; ++text) {
        uint16_t index = character_of(*set, uint8_t(*text));
        if (index >= CHR_COUNT)
            return ZOV_CHR_UNKNOWN;
        const CHRINFO &row = characters().rows[index];
        if (!(row.charClass & from))
            continue;
        // A zero code means that the set lacks the partner: the letter stays, the loop goes on,
        // and the error comes back at the end.
        if (uint16_t partner = set->codes[row.partnerIndex])
            *text = char(partner);
        else
            result = ZOV_CHR_NO_EQUIVALENT;
    }
    return result;
}

} // namespace

ZOVERR HChr8Conv2Lower(HCHR context, char *text) { return change_case(context, text, CHR_UPPER); }
ZOVERR HChr8Conv2Upper(HCHR context, char *text) { return change_case(context, text, CHR_LOWER); }

ZOVERR HChr8CompIString(HCHR context, const char *a, const char *b, int32_t *difference)
{
    ExportSet set = ContextLock(context)->exporter.set;
    const Characters &table = characters();
    *difference = 0;
    uint16_t left = 0, right = 0, partner = 0;
    for (; *a && *b; ++a, ++b) {
        // Equal bytes are not looked up, so a byte unknown to the set is no error where both texts
        // have it.
        if (*a == *b)
            continue;
        left = character_of(*set, uint8_t(*a));
        right = character_of(*set, uint8_t(*b));
        if (left >= CHR_COUNT)
            return ZOV_CHR_UNKNOWN;
        partner = table.rows[left].partnerIndex;
        if (right != partner)
            break;
    }
    if (!*a || !*b) {
        *difference = *a ? uint8_t(*a) : int8_t(*a) - int8_t(*b);
        return ZOV_OK;
    }
    // In the loop right was merely compared; from here on it selects a row, so it must be in
    // range.
    if (right >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    constexpr uint32_t Letter = CHR_UPPER | CHR_LOWER;
    // Two letters of different case are brought to the case of the left one: a against B is
    // compared as a against b.
    if (!(table.rows[left].charClass & table.rows[right].charClass & Letter))
        right = table.rows[right].partnerIndex;
    return compare_by_table(left, right, *difference);
}
