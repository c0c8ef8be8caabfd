// Conversions through code sets by name, and through sets that a caller keeps.
#include <mutex>
#include <new>
#include <string>

#include "CHR/code_sets.h"
#include "Platform/locks.h"

using namespace chr;

namespace {

// The set named last, so that a caller who converts byte by byte does not make it every time.
ZOVERR named_bit8_set(const char *name, ExportSet &set)
{
    static platform::Mutex mutex;
    static auto &last = *new std::shared_ptr<const OwnedSet>;
    auto list = code_sets();
    uint32_t number = find_set(*list, name);
    std::lock_guard lock(mutex);
    if (!last || last->list != list || last->number != number) {
        auto made = std::make_shared<OwnedSet>();
        if (ZOVERR result = make_set(number, *made))
            return result;
        last = made;
    }
    set = last;
    return set->width == 1 ? ZOV_OK : ZOV_CHR_ARGUMENT;
}

} // namespace

ZOVERR ChrConv8_2_Unicode(uint8_t byte, const char *set, char16_t *unicode)
{
    ExportSet named;
    ZOVERR result = named_bit8_set(set, named);
    return result ? result : ChrConvTmpSetFromBit82Unicode(byte, named.get(), unicode);
}

ZOVERR ChrConv8_2_UnicodeString(const char *bytes, const char *set, char16_t *unicode)
{
    ExportSet named;
    ZOVERR result = named_bit8_set(set, named);
    return result ? result : ChrConvTmpSetFromBit82UnicodeString(bytes, named.get(), unicode);
}

ZOVERR ChrConvUnicode_2_8(char16_t unicode, const char *set, uint8_t *byte)
{
    ExportSet named;
    ZOVERR result = named_bit8_set(set, named);
    return result ? result : ChrConvTmpSetFromUnicode2Bit8(unicode, named.get(), byte);
}

ZOVERR ChrConvUnicode_2_8String(const char16_t *unicode, const char *set, char *bytes)
{
    ExportSet named;
    ZOVERR result = named_bit8_set(set, named);
    return result ? result : ChrConvTmpSetFromUnicode2Bit8String(unicode, named.get(), bytes);
}

ZOVERR ChrCreateTmpSet(const char *set, EXPORTSET **created)
{
    *created = nullptr;
    std::unique_ptr<OwnedSet> made(new (std::nothrow) OwnedSet);
    if (!made)
        return ZOV_NO_MEMORY;
    if (ZOVERR result = make_set(find_set(*code_sets(), set), *made))
        return result;
    *created = made.release();
    return ZOV_OK;
}

ZOVERR ChrFreeTmpSet(EXPORTSET *set)
{
    delete static_cast<OwnedSet *>(set);
    return ZOV_OK;
}

ZOVERR ChrConvTmpSet2Bit8(uint16_t code, const EXPORTSET *set, uint8_t *byte)
{
    uint16_t value;
    ZOVERR result = value_of(*set, index_of_code(code), value);
    *byte = result == ZOV_CHR_UNKNOWN ? characters().rows[missingSymbol].base : uint8_t(value);
    return result;
}

ZOVERR ChrConvTmpSetFromBit8(uint8_t byte, const EXPORTSET *set, uint16_t *code)
{
    uint16_t index = character_of(*set, byte);
    if (index >= CHR_COUNT)
        return ZOV_CHR_NO_EQUIVALENT;
    *code = code_of(characters().rows[index]);
    return ZOV_OK;
}

ZOVERR ChrConvTmpSetFromUnicode2Bit8(char16_t unicode, const EXPORTSET *set, uint8_t *byte)
{
    uint16_t index = index_of_unicode(unicode), value;
    if (index >= CHR_COUNT)
        return ZOV_CHR_NO_EQUIVALENT;
    ZOVERR result = value_of(*set, index, value);
    *byte = uint8_t(value);
    return result;
}

ZOVERR ChrConvTmpSetFromUnicode2Bit8String(const char16_t *unicode, const EXPORTSET *set, char *bytes)
{
    ZOVERR result = ZOV_OK;
    for (; *unicode; ++unicode, ++bytes) {
        if (ChrConvUnicode2Index(*unicode) < 0) {
            result = ZOV_CHR_NO_EQUIVALENT;
            break;
        }
        uint8_t byte;
        if (ChrConvTmpSetFromUnicode2Bit8(*unicode, set, &byte))
            result = ZOV_CHR_NO_EQUIVALENT;
        *bytes = char(byte);
    }
    *bytes = 0;
    return result;
}

ZOVERR ChrConvTmpSetFromBit82Unicode(uint8_t byte, const EXPORTSET *set, char16_t *unicode)
{
    uint16_t index = character_of(*set, byte);
    *unicode = index < CHR_COUNT ? characters().rows[index].unicode : from_code_page(set->info->codePage, byte);
    return *unicode ? ZOV_OK : ZOV_CHR_NO_EQUIVALENT;
}

ZOVERR ChrConvTmpSetFromBit82UnicodeString(const char *bytes, const EXPORTSET *set, char16_t *unicode)
{
    std::string source(bytes); // the text may overwrite it
    ZOVERR result = ZOV_OK;
    for (char byte : source) {
        result = ChrConvTmpSetFromBit82Unicode(uint8_t(byte), set, unicode);
        if (result)
            break;
        ++unicode;
    }
    *unicode = 0;
    return result;
}

ZOVERR ChrGetFilteredGroup(uint32_t filter, const char *set, uint32_t size, void *list)
{
    OwnedSet named;
    if (set)
        if (ZOVERR result = make_set(find_set(*code_sets(), set), named))
            return result;
    bool wide = !set || named.width == 2;
    uint32_t most = size / (wide ? 2 : 1), count = 0;
    if (!most--)
        return ZOV_CHR_BUFFER;
    CharacterSet group = of_classes(filter);
    auto put = [&](uint16_t value) {
        if (wide)
            static_cast<uint16_t *>(list)[count] = value;
        else
            static_cast<uint8_t *>(list)[count] = uint8_t(value);
    };
    for (uint16_t i = 0; i < CHR_COUNT && count < most; ++i) {
        uint16_t value = set ? named.codes[i] : code_of(characters().rows[i]);
        if (!group[i] || (!wide && !value))
            continue;
        put(value);
        ++count;
    }
    put(0);
    return count == most ? ZOV_CHR_BUFFER : ZOV_OK;
}
