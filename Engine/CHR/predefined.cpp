// Conversions through the built-in code sets, and through the Windows sets by font character set.
#include "CHR/code_sets.h"
#include "zovcore.h"

using namespace chr;

namespace {

// In the order in which they are tried.
constexpr uint32_t WINDOWS_SETS[] = {2, 6, 5, 7, 8, 9};
constexpr uint16_t VOREL_TARVIK_HYPHEN = 164;

// The first call makes all 8-bit sets, once for all threads. They are not deleted, so references
// to them hold until the process ends. The number is not checked here; callers must keep it below
// CODESET_BIT8.
const EXPORTSET &built_in(uint32_t set)
{
    static const auto &sets = []() -> const std::array<OwnedSet, CODESET_BIT8> & {
        auto &made = *new std::array<OwnedSet, CODESET_BIT8>;
        for (uint32_t i = 0; i < made.size(); ++i)
            make_set(i, made[i]);
        return made;
    }();
    return sets[set];
}

// A set number out of range looks like an unknown byte to the callers: both give CHR_COUNT.
uint16_t index_of_byte(uint8_t byte, uint32_t set)
{
    return set < CODESET_BIT8 ? character_of(built_in(set), byte) : uint16_t(CHR_COUNT);
}

// Once the set number is accepted, the byte is written whatever value_of returns, so callers must
// look at the result before they use it.
ZOVERR byte_of(uint16_t index, uint32_t set, uint8_t *byte)
{
    uint16_t value;
    if (set >= CODESET_BIT8)
        return ZOV_CHR_ARGUMENT;
    ZOVERR result = value_of(built_in(set), index, value);
    *byte = uint8_t(value);
    return result;
}

// The first Windows set that holds the character; false when none does.
bool find_windows_set(uint16_t index, uint32_t &set, uint32_t &fontCharset, uint8_t &byte)
{
    // A zero byte in the row means that this set lacks the character. The index is tested first,
    // because callers pass on look-ups that may have failed. On failure set and fontCharset stay
    // as they were, but byte may have become 0.
    for (uint32_t number : WINDOWS_SETS)
        if (index < CHR_COUNT && (byte = characters().rows[index].bytes[number])) {
            set = number;
            fontCharset = built_in(number).info->fontCharset;
            return true;
        }
    return false;
}

// Here set counts from 0 for Unicode, while the list of code sets has the 16-bit ones from
// CODESET_UNICODE on.
void trace_unknown(const char *function, uint32_t set, uint16_t value)
{
    ZovTrace(TRACE_DETAIL + TRACE_LINE, "%s %s: %04x\n\r", function, code_sets()->sets[CODESET_UNICODE + set].name,
             value);
}

} // namespace

ZOVERR ChrConvFromPredefBit8(uint8_t byte, uint32_t set, uint16_t *code)
{
    if (set >= CODESET_BIT8)
        return ZOV_CHR_ARGUMENT;
    uint16_t index = index_of_byte(byte, set);
    if (index >= CHR_COUNT)
        return ZOV_CHR_NO_EQUIVALENT;
    *code = code_of(characters().rows[index]);
    return ZOV_OK;
}

ZOVERR ChrConvToPredefBit8(uint16_t code, uint32_t set, uint8_t *byte)
{
    return byte_of(index_of_code(code), set, byte);
}

// Stops at the first byte that has no equivalent; the codes before it remain and are closed with
// 0. The target needs one code more than there are bytes.
ZOVERR ChrConvFromPredefBit8String(const char *bytes, uint32_t set, uint16_t *codes)
{
    std::string source(bytes); // the codes may overwrite it
    ZOVERR result = ZOV_OK;
    for (char byte : source) {
        result = ChrConvFromPredefBit8(uint8_t(byte), set, codes);
        if (result)
            break;
        ++codes;
    }
    *codes = 0;
    return result;
}

ZOVERR ChrConvToPredefBit8String(const uint16_t *codes, uint32_t set, char *bytes)
{
    ZOVERR result = ZOV_OK;
    // The first failure ends the loop, and its byte is not stored; what was converted before it is
    // still closed with 0.
    for (; *codes && !result; ++codes) {
        uint8_t byte;
        result = ChrConvToPredefBit8(*codes, set, &byte);
        if (!result)
            *bytes++ = char(byte);
    }
    *bytes = 0;
    return result;
}

// For an unknown code the value of the missing symbol is stored and ZOV_CHR_UNKNOWN returned, so
// the value is usable in spite of the error.
ZOVERR ChrConv2Predef16(uint16_t code, uint32_t set, uint16_t *value)
{
    if (set > PREDEF16_VOREL_TARVIK)
        return ZOV_CHR_ARGUMENT;
    if (set == PREDEF16_UNICODE && code == CHR_REJECTED) {
        *value = REPLACEMENT;
        return ZOV_OK;
    }
    // Additions bring their own Unicode value, so they are answered before the character table is
    // asked. For the other sets they take the ordinary way below.
    if (const Addition *addition = addition_with_code(code); addition && set == PREDEF16_UNICODE) {
        *value = addition->unicode;
        return ZOV_OK;
    }
    uint16_t index = index_of_code(code);
    bool known = index < CHR_COUNT;
    if (!known)
        trace_unknown("ChrConv2Predef16", set, code);
    ZOVERR result = built_in_value_of(CODESET_UNICODE + set, known ? index : missingSymbol.load(), *value);
    return known ? result : ZOV_CHR_UNKNOWN;
}

ZOVERR ChrConvFromPredef16(uint16_t value, uint32_t set, uint16_t *code)
{
    if (set > PREDEF16_VOREL_TARVIK)
        return ZOV_CHR_ARGUMENT;
    if (set == PREDEF16_UNICODE)
        return ChrConvFromUnicode(value, code);
    // This one value is settled before the table look-up, whose answer for it would otherwise
    // count.
    if (set == PREDEF16_VOREL_TARVIK && value == VOREL_TARVIK_HYPHEN) {
        *code = CHR_HYPHEN;
        return ZOV_OK;
    }
    // The table is indexed with the full 16-bit value; an entry of CHR_COUNT or more means that
    // the set does not have it.
    uint16_t index = characters().by16[set][value];
    if (index < CHR_COUNT) {
        *code = code_of(characters().rows[index]);
        return ZOV_OK;
    }
    trace_unknown("ChrConvFromPredef16", set, value);
    *code = set == PREDEF16_VOREL_TARVIK ? uint16_t(0) : code_of(characters().rows[missingSymbol]);
    return ZOV_CHR_UNKNOWN;
}

// Unlike the 8-bit strings, this goes on after an unknown code, which leaves the missing symbol in
// its place. The target needs room for as many values as there are codes, and the closing 0.
ZOVERR ChrConv2Predef16String(const uint16_t *codes, uint32_t set, uint16_t *values)
{
    ZOVERR result = ZOV_OK;
    while (*codes)
        result = ChrConv2Predef16(*codes++, set, values++);
    *values = 0;
    return result;
}

ZOVERR ChrConvFromPredef16String(const uint16_t *values, uint32_t set, uint16_t *codes)
{
    ZOVERR result = ZOV_OK;
    while (*values)
        result = ChrConvFromPredef16(*values++, set, codes++);
    *codes = 0;
    return result;
}

ZOVERR ChrConv2Hyper(uint16_t code, uint16_t *value) { return ChrConv2Predef16(code, PREDEF16_HYPER, value); }
ZOVERR ChrConvFromHyper(uint16_t value, uint16_t *code) { return ChrConvFromPredef16(value, PREDEF16_HYPER, code); }

ZOVERR ChrConv2HyperString(const uint16_t *codes, uint16_t *values)
{
    return ChrConv2Predef16String(codes, PREDEF16_HYPER, values);
}

ZOVERR ChrConvFromHyperString(const uint16_t *values, uint16_t *codes)
{
    return ChrConvFromPredef16String(values, PREDEF16_HYPER, codes);
}

// On failure the Unicode value is left alone; ChrConv8O_2_Unicode depends on that.
ZOVERR ChrConv8P_2_Unicode(uint8_t byte, uint32_t set, char16_t *unicode)
{
    uint16_t index = index_of_byte(byte, set);
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    *unicode = characters().rows[index].unicode;
    return ZOV_OK;
}

ZOVERR ChrConvUnicode_2_8P(char16_t unicode, uint32_t set, uint8_t *byte)
{
    return byte_of(index_of_unicode(unicode), set, byte);
}

// The missing symbol is stored first and stays there when no set has this font character set, or
// when the set found does not know the byte. The two cases return different errors.
ZOVERR ChrConv8O_2_Unicode(uint8_t byte, uint32_t fontCharset, char16_t *unicode)
{
    *unicode = characters().rows[missingSymbol].unicode;
    for (uint32_t set = 0; set < CODESET_BIT8; ++set)
        if (built_in(set).info->fontCharset == fontCharset)
            return ChrConv8P_2_Unicode(byte, set, unicode);
    return ZOV_CHR_NO_EQUIVALENT;
}

// If no Windows set holds the character, the outputs describe the missing symbol and
// ZOV_CHR_NO_EQUIVALENT says so. ZOV_CHR_UNKNOWN means that even this symbol was not found.
ZOVERR ChrConvUnicode_2_8O(char16_t unicode, uint32_t *set, uint32_t *fontCharset, uint8_t *byte)
{
    if (find_windows_set(index_of_unicode(unicode), *set, *fontCharset, *byte))
        return ZOV_OK;
    return find_windows_set(missingSymbol, *set, *fontCharset, *byte) ? ZOV_CHR_NO_EQUIVALENT : ZOV_CHR_UNKNOWN;
}

// Tries the character itself, then the same base with similar accents in their listed order, then
// the missing symbol. All three count as success, so the result does not tell a caller that a
// replacement was made.
ZOVERR ChrRecommendANSIForInternal(uint16_t code, uint32_t *fontCharset, uint8_t *byte)
{
    const Characters &table = characters();
    uint16_t index = index_of_code(code);
    uint32_t set;
    *fontCharset = 255;
    // The 255 set above outlasts failed searches, and so is what the caller gets with
    // ZOV_CHR_UNKNOWN.
    if (find_windows_set(index, set, *fontCharset, *byte))
        return ZOV_OK;
    if (index < CHR_COUNT)
        for (char accent : similar_accents(table.rows[index].accent)) {
            uint16_t similar = table.exact(uint16_t(uint8_t(accent) << 8 | table.rows[index].base));
            if (find_windows_set(similar, set, *fontCharset, *byte))
                return ZOV_OK;
        }
    return find_windows_set(missingSymbol, set, *fontCharset, *byte) ? ZOV_OK : ZOV_CHR_UNKNOWN;
}
