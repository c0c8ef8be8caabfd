// Internal codes to Unicode and back, and letters to their other case.
#include "CHR/characters.h"
#include "zovcore.h"

using namespace chr;

namespace {

// The letter in the other case when it has one of the classes; other characters stay.
ZOVERR change_case(uint16_t &index, uint32_t from)
{
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    const CHRINFO &row = characters().rows[index];
    if (row.charClass & from)
        index = row.partnerIndex;
    return ZOV_OK;
}

ZOVERR change_code(uint16_t *code, uint32_t from)
{
    uint16_t index = index_of_code(*code), old = index;
    ZOVERR result = change_case(index, from);
    if (index != old) {
        const Addition *addition = addition_with_code(*code);
        *code = addition ? addition->partner : code_of(characters().rows[index]);
    }
    return result;
}

ZOVERR change_unicode(char16_t *unicode, uint32_t from)
{
    uint16_t index = index_of_unicode(*unicode), old = index;
    ZOVERR result = change_case(index, from);
    if (index != old) {
        const Addition *addition = addition_with_unicode(*unicode);
        *unicode = addition ? I2U(addition->partner) : characters().rows[index].unicode;
    }
    return result;
}

ZOVERR change_text(char16_t *text, uint32_t from)
{
    ZOVERR result = ZOV_OK;
    for (; *text && !result; ++text)
        result = change_unicode(text, from);
    return result;
}

} // namespace

ZOVERR ChrConv2Unicode(uint16_t code, char16_t *unicode)
{
    if (code == CHR_REJECTED) {
        *unicode = REPLACEMENT;
        return ZOV_OK;
    }
    const Characters &table = characters();
    uint16_t index = table.byCode[code];
    if (index < CHR_COUNT) {
        const Addition *addition = code == code_of(table.rows[index]) ? nullptr : addition_with_code(code);
        *unicode = addition ? addition->unicode : table.unicode[index];
        return ZOV_OK;
    }
    ZovTrace(TRACE_DETAIL + TRACE_LINE, "%s %s: %04x\n\r", "ChrConv2Predef16", "Unicode", code);
    *unicode = table.rows[missingSymbol].unicode;
    return ZOV_CHR_UNKNOWN;
}

ZOVERR ChrConvFromUnicode(char16_t unicode, uint16_t *code)
{
    *code = 0;
    if (unicode == REPLACEMENT) {
        *code = CHR_REJECTED;
        return ZOV_OK;
    }
    const Characters &table = characters();
    uint16_t index = table.by16[PREDEF16_UNICODE][unicode];
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    const Addition *addition = unicode == table.unicode[index] ? nullptr : addition_with_unicode(unicode);
    *code = addition ? addition->code : code_of(table.rows[index]);
    return ZOV_OK;
}

ZOVERR ChrConv2UnicodeString(const uint16_t *codes, char16_t *unicode)
{
    ZOVERR result = ZOV_OK;
    while (*codes)
        result = ChrConv2Unicode(*codes++, unicode++);
    *unicode = 0;
    return result;
}

ZOVERR ChrConvFromUnicodeString(const char16_t *unicode, uint16_t *codes)
{
    ZOVERR result = ZOV_OK;
    while (*unicode && !(result = ChrConvFromUnicode(*unicode, codes)))
        ++unicode, ++codes;
    *codes = 0;
    return result;
}

char16_t I2U(uint16_t code)
{
    char16_t unicode;
    ChrConv2Unicode(code, &unicode);
    return unicode;
}

uint16_t U2I(char16_t unicode)
{
    uint16_t code;
    ChrConvFromUnicode(unicode, &code);
    return code;
}

char16_t qI2U(uint16_t code)
{
    constexpr uint16_t PERCENT_OTHER_FORM = 0x6F2F;
    if (code == CHR_REJECTED)
        return REPLACEMENT;
    const Characters &table = characters();
    uint16_t index = code == PERCENT_OTHER_FORM ? table.byCode[code] : table.exact(code);
    if (index < CHR_COUNT)
        return table.rows[index].unicode;
    const Addition *addition = addition_with_code(code);
    return addition ? addition->unicode : char16_t(0);
}

ZOVERR ChrConv2Upper(uint16_t *code) { return change_code(code, CHR_LOWER); }
ZOVERR ChrConv2Lower(uint16_t *code) { return change_code(code, CHR_UPPER); }
ZOVERR ChrUConv2Upper(char16_t *unicode) { return change_unicode(unicode, CHR_LOWER); }
ZOVERR ChrUConv2Lower(char16_t *unicode) { return change_unicode(unicode, CHR_UPPER); }
ZOVERR ChrUConv2UpperString(char16_t *text) { return change_text(text, CHR_LOWER); }
ZOVERR ChrUConv2LowerString(char16_t *text) { return change_text(text, CHR_UPPER); }
