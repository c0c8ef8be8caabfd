// Characters and texts through the export set of a context.
//
// An exported character takes as many bytes as a value of the set; in WordPerfect's own text an ASCII character takes
// one and any other four, its number and character set between two flavour bytes.
#include <cstring>

#include "CHR/context.h"

namespace chr {
namespace {

// The largest flavour that still writes plain two-byte values. The flavour 0xF0 that make_set
// gives to WordPerfect lies above it and therefore brings marks.
constexpr uint8_t PLAIN_PAIRS = 1; // the WordPerfect flavour without marks

bool has_marks(const EXPORTSET &set) { return set.flavour > PLAIN_PAIRS; }

// The value at the beginning of exported bytes, and how many it takes.
uint16_t read_value(const EXPORTSET &set, const uint8_t *bytes, uint32_t &length)
{
    length = 1;
    // In marked text a byte other than the flavour is a whole character. With flavour 0xF0, the
    // byte 0x41 alone is the value 0x41 of length 1, while F0 41 01 F0 is the value 0x0141 of
    // length 4.
    if (set.width == 1 || (has_marks(set) && bytes[0] != set.flavour))
        return bytes[0];
    length = has_marks(set) ? 4 : 2;
    const uint8_t *pair = bytes + (has_marks(set) ? 1 : 0);
    // The low byte comes first whatever the machine's byte order, as write_value puts it.
    return uint16_t(pair[0] | pair[1] << 8);
}

// Must agree with read_value on the length. In marked text 0 takes a single byte, which is also
// the size of the end mark there.
uint32_t value_size(const EXPORTSET &set, uint16_t value)
{
    if (!has_marks(set))
        return set.width;
    return value > 0xFF ? 4 : 1;
}

// The size must come from value_size for the same value. 0x0141 becomes 41 01 in two bytes and F0
// 41 01 F0 in four; a size of 1 writes the low byte alone.
void write_value(const EXPORTSET &set, uint16_t value, uint32_t size, uint8_t *bytes)
{
    if (size == 4)
        *bytes++ = set.flavour;
    *bytes++ = uint8_t(value);
    if (size > 1)
        *bytes++ = uint8_t(value >> 8);
    if (size == 4)
        *bytes = set.flavour;
}

// Place of the character that a code stands for in exported text.
uint16_t exported_index(const Exporter &exporter, uint16_t code)
{
    // A letter not read has no place of its own, so the symbol chosen for it is looked up instead.
    return characters().byCode[code == CHR_REJECTED ? exporter.rejected : code];
}

// Value of a character that the table has no room for; 0 where the set lacks it, too. A code page may have a byte for it.
uint16_t addition_in(const EXPORTSET &set, uint16_t code)
{
    const Addition *addition = addition_with_code(code);
    if (addition && set.number == CODESET_UNICODE)
        return addition->unicode;
    // Searches the upper half of the code page backwards from character to byte. The counter has
    // 16 bits because one of 8 bits would wrap from 0xFF to 0 and never end the loop.
    for (uint16_t byte = 0x80; addition && byte <= 0xFF && set.width == 1; ++byte)
        if (from_code_page(set.info->codePage, uint8_t(byte)) == addition->unicode)
            return byte;
    return 0;
}

ZOVERR export_character(const Exporter &exporter, uint16_t code, uint32_t room, uint8_t *bytes, uint32_t &count)
{
    const EXPORTSET &set = *exporter.set;
    uint16_t value = addition_in(set, code);
    ZOVERR result = ZOV_OK;
    // In Unicode a letter not read becomes the replacement character, whatever symbol the context
    // has chosen. Additions come before the table because the table has no place for them.
    if (code == CHR_REJECTED && set.number == CODESET_UNICODE && room >= 2)
        value = REPLACEMENT;
    else if (!value)
        result = value_of(set, exported_index(exporter, code), value);
    if (result == ZOV_CHR_UNKNOWN)
        value_of(set, characters().byCode[exporter.missing], value);
    uint32_t size = value_size(set, value);
    count = 0;
    if (room < size)
        return ZOV_CHR_BUFFER;
    write_value(set, value, size, bytes);
    count = size;
    return result;
}

// Writes the characters that `next` gives, 0 for an unknown one; it answers false at the end of the text.
template <class Next>
ZOVERR write_unicode(Next next, size_t room, char16_t *text, size_t &written)
{
    // The end is asked for before the character is judged, so the 0 that closes a text is not
    // reported as unknown. What was written before an error stays counted.
    for (char16_t character; next(character);) {
        if (!character)
            return ZOV_CHR_UNKNOWN;
        if (written == room)
            return ZOV_CHR_BUFFER;
        text[written++] = character;
    }
    return ZOV_OK;
}

char16_t unicode_at(uint16_t index) { return index < CHR_COUNT ? characters().unicode[index] : char16_t(0); }

uint16_t symbol_value(const Exporter &exporter, uint16_t code)
{
    constexpr uint16_t CIRCUMFLEX = 0x205E;
    uint8_t bytes[2] = {};
    uint32_t count;
    if (export_character(exporter, code, sizeof bytes, bytes, count) == ZOV_CHR_NO_EQUIVALENT)
        export_character(exporter, CIRCUMFLEX, sizeof bytes, bytes, count);
    // A value of one byte leaves the upper half 0, so 0x5E comes back as 0x005E.
    return uint16_t(bytes[0] | bytes[1] << 8);
}

// Checks the code before anything changes. The context gets the code as the table's row gives it,
// and the place also goes into the shared index outside the context, which is where
// value_or_stand_in finds the missing symbol.
ZOVERR set_symbol(HCHR context, uint16_t code, uint16_t Exporter::*symbol, std::atomic<uint16_t> &index)
{
    uint16_t place = index_of_code(code);
    if (place >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    ContextLock(context)->exporter.*symbol = code_of(characters().rows[place]);
    index = place;
    return ZOV_OK;
}

} // namespace
} // namespace chr

using namespace chr;

ZOVERR HChrSetRejected(HCHR context, uint16_t code)
{
    return set_symbol(context, code, &Exporter::rejected, rejectedSymbol);
}

ZOVERR HChrGetRejected(HCHR context, uint16_t *code)
{
    *code = ContextLock(context)->exporter.rejected;
    return ZOV_OK;
}

ZOVERR HChrGetActRejected(HCHR context, uint16_t *value)
{
    // The copy also holds a share of the set, so the conversion can run without the lock even if
    // the context changes its set meanwhile.
    Exporter exporter = ContextLock(context)->exporter;
    *value = symbol_value(exporter, exporter.rejected);
    return ZOV_OK;
}

ZOVERR HChrSetMissing(HCHR context, uint16_t code)
{
    return set_symbol(context, code, &Exporter::missing, missingSymbol);
}

ZOVERR HChrGetMissing(HCHR context, uint16_t *code)
{
    *code = ContextLock(context)->exporter.missing;
    return ZOV_OK;
}

ZOVERR HChrGetActMissing(HCHR context, uint16_t *value)
{
    Exporter exporter = ContextLock(context)->exporter;
    *value = symbol_value(exporter, exporter.missing);
    return ZOV_OK;
}

ZOVERR HChrConv2Export(HCHR context, uint16_t code, uint32_t size, uint8_t *bytes, uint32_t *count)
{
    return export_character(ContextLock(context)->exporter, code, size, bytes, *count);
}

ZOVERR HChrConvFromExport(HCHR context, const uint8_t *bytes, uint16_t *code)
{
    ExportSet set = ContextLock(context)->exporter.set;
    uint32_t length;
    uint16_t value = read_value(*set, bytes, length), index = character_of(*set, value);
    // Only a set of one byte can hold an addition under its code page. It is looked for even when
    // the table has a character for the byte, and it then takes precedence.
    const Addition *addition =
        set->width == 1 ? addition_with_unicode(from_code_page(set->info->codePage, uint8_t(value))) : nullptr;
    if (index >= CHR_COUNT && !addition)
        return ZOV_CHR_UNKNOWN;
    // In the Unicode set the value is the character itself, so it is converted directly and not
    // through the row, which may stand for another one.
    if (addition || set->number == CODESET_UNICODE)
        return ChrConvFromUnicode(addition ? addition->unicode : value, code);
    *code = code_of(characters().rows[index]);
    return ZOV_OK;
}

ZOVERR HChrConvExport2UnicodeString(HCHR context, const uint8_t *bytes, uint32_t size, char16_t *text)
{
    // The size is in bytes and one character is kept for the end: 10 bytes give room for 5, that
    // is 4 and the closing 0.
    size_t room = size / sizeof *text, written = 0;
    if (!room)
        return ZOV_CHR_BUFFER;
    ExportSet set = ContextLock(context)->exporter.set;
    // One-byte sets skip the general reader and take the place straight from the set's own table.
    // The captured pointer stays valid because the set is held until the function returns.
    auto nextByte = [&, places = set->characters](char16_t &character) {
        character = unicode_at(places[*bytes]);
        return *bytes++ != 0;
    };
    auto nextValue = [&](char16_t &character) {
        uint32_t length;
        uint16_t value = read_value(*set, bytes, length);
        character = unicode_at(character_of(*set, value));
        if (character && set->number == CODESET_UNICODE)
            character = value; // may be one that the table has no room for
        bytes += length;
        return value != 0;
    };
    ZOVERR result = set->width == 1 ? write_unicode(nextByte, room - 1, text, written)
                                    : write_unicode(nextValue, room - 1, text, written);
    // Clears everything behind the text, also after an error, so the result is closed in either
    // case and an odd last byte is not left undefined.
    std::memset(text + written, 0, size - written * sizeof *text);
    return result;
}

ZOVERR HChrConvExportFromUnicodeString(HCHR context, const char16_t *text, uint32_t *size, uint8_t *bytes)
{
    Exporter exporter = ContextLock(context)->exporter;
    const EXPORTSET &set = *exporter.set;
    const Characters &table = characters();
    // The room for the end mark is taken off first: two bytes in plain two-byte sets, one in all
    // others.
    uint32_t end = value_size(set, 0);
    if (*size < end)
        return ZOV_CHR_BUFFER;
    uint32_t room = *size - end, written = 0;
    ZOVERR result = ZOV_OK;
    for (; *text; ++text) {
        uint16_t index = table.by16[PREDEF16_UNICODE][*text];
        // The short way is only for characters that the table holds exactly. The Unicode table may
        // lead to the place of a different character, which the comparison sends to the long way
        // below.
        uint16_t value = index < CHR_COUNT && table.unicode[index] == *text ? set.codes[index] : uint16_t(0);
        uint32_t count = value_size(set, value);
        // Written is at most room, so the subtraction cannot wrap. A value that does not fit goes
        // on to export_character, which reports the lack of room.
        if (value && count <= room - written) {
            write_value(set, value, count, bytes + written);
            written += count;
            continue;
        }
        uint16_t code;
        ZOVERR character = ChrConvFromUnicode(*text, &code);
        if (!character)
            character = export_character(exporter, code, room - written, bytes + written, count);
        if (character)
            result = character;
        if (character && character != ZOV_CHR_NO_EQUIVALENT)
            break;
        // Skipped when the loop breaks, so a missing symbol written for an unknown character is
        // not counted and is cleared below.
        written += count;
    }
    // The cleared rest includes the end mark, which is not part of the size handed back.
    std::memset(bytes + written, 0, *size - written);
    *size = written;
    return result;
}

ZOVERR HChrConv2bit8(HCHR context, uint16_t code, uint8_t *byte)
{
    Exporter exporter = ContextLock(context)->exporter;
    uint32_t count;
    // The width is tested first, so a single byte of room is enough for whatever export_character
    // writes.
    return exporter.set->width == 1 ? export_character(exporter, code, 1, byte, count) : ZOV_CHR_BUFFER;
}

ZOVERR HChrConvFrombit8(HCHR context, uint8_t byte, uint16_t *code)
{
    // The address of a single byte is passed on below, and a wider set would read beyond it.
    if (ContextLock(context)->exporter.set->width != 1)
        return ZOV_CHR_BUFFER;
    return HChrConvFromExport(context, &byte, code);
}

ZOVERR HChrConvBit8Unicode(HCHR context, uint8_t byte, char16_t *unicode)
{
    // Goes by the set's characters alone, so additions of the code page are not found here as they
    // are in HChrConvFromExport. A byte without a character gives the replacement character and
    // ZOV_CHR_NO_EQUIVALENT.
    uint16_t index = character_of(*ContextLock(context)->exporter.set, byte);
    *unicode = index < CHR_COUNT ? characters().rows[index].unicode : char16_t(REPLACEMENT);
    return index < CHR_COUNT ? ZOV_OK : ZOV_CHR_NO_EQUIVALENT;
}

ZOVERR HChrConvUnicodeBit8(HCHR context, char16_t unicode, uint8_t *byte)
{
    uint16_t value;
    ZOVERR result = value_of(*ContextLock(context)->exporter.set, index_of_unicode(unicode), value);
    *byte = uint8_t(value);
    return result;
}

// A byte without a character gives 0, and only the result tells this from a character whose value
// is 0.
ZOVERR HChrConvBit8Hyper(HCHR context, uint8_t byte, int16_t *hyper)
{
    uint16_t index = character_of(*ContextLock(context)->exporter.set, byte);
    *hyper = index < CHR_COUNT ? characters().rows[index].hyper : int16_t(0);
    return index < CHR_COUNT ? ZOV_OK : ZOV_CHR_NO_EQUIVALENT;
}

ZOVERR HChrConvHyperBit8(HCHR context, int16_t hyper, uint8_t *byte)
{
    // The value is signed but serves as an index, so it is first read as unsigned: -1 looks up
    // entry 65535.
    uint16_t value, index = characters().by16[PREDEF16_HYPER][uint16_t(hyper)];
    ZOVERR result = value_of(*ContextLock(context)->exporter.set, index, value);
    *byte = uint8_t(value);
    return result;
}
