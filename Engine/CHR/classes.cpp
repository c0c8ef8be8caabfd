// What a character is: its place in the table, its class and its height in the line, by internal code or Unicode.
#include "CHR/characters.h"

using namespace chr;

namespace {

// Every class question below ends here, after its code or Unicode value has been turned into a
// place in the table. Both index_of functions answer CHR_COUNT or more for a character that the
// table lacks, so the range test must stay before the row is read. One shared bit is enough:
// Letter accepts an upper case row as well as a lower case one. The bool result turns whatever bit
// matched into 0 or 1.
bool has_class(uint16_t index, uint32_t classes)
{
    return index < CHR_COUNT && (characters().rows[index].charClass & classes);
}

// The size is set to SIZE_X before the test, so a caller that ignores ZOV_CHR_UNKNOWN still finds
// a defined value.
ZOVERR size_of(uint16_t index, uint32_t *size)
{
    *size = SIZE_X;
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    *size = characters().rows[index].size;
    return ZOV_OK;
}

constexpr uint32_t Letter = CHR_UPPER | CHR_LOWER;

} // namespace

int32_t ChrGetNumberOfCharacters() { return CHR_COUNT; }

int32_t ChrIsInternal(uint16_t code) { return index_of_code(code) < CHR_COUNT; }

// Index CHR_COUNT means unknown inside the library; hosts get -1 instead.
int32_t ChrConv2Index(uint16_t code)
{
    uint16_t index = index_of_code(code);
    return index < CHR_COUNT ? index : -1;
}

// The index is unsigned, so a -1 handed on from ChrConv2Index becomes 4294967295, fails the range
// test and gives 0.
uint16_t ChrConvFromIndex(uint32_t index) { return index < CHR_COUNT ? code_of(characters().rows[index]) : 0; }

char16_t ChrConvIndex2Unicode(uint32_t index) { return index < CHR_COUNT ? characters().rows[index].unicode : 0; }

int32_t ChrConvUnicode2Index(char16_t unicode)
{
    uint16_t index = index_of_unicode(unicode);
    return index < CHR_COUNT ? index : -1;
}

// The pointer leads into the shared table itself, not to a copy. The index is signed here, so
// negative values need their own test.
const CHRINFO *ChrGetChrInfo(int32_t index)
{
    return index >= 0 && index < CHR_COUNT ? &characters().rows[index] : nullptr;
}

// The flag and the status say the same thing: 1 goes with ZOV_OK, 0 with ZOV_CHR_UNKNOWN.
ZOVERR ChrIsChravailable(uint16_t code, uint32_t *available)
{
    *available = ChrIsInternal(code);
    return *available ? ZOV_OK : ZOV_CHR_UNKNOWN;
}

int32_t ChrIsAvailable(uint16_t code) { return ChrIsInternal(code); }

int32_t ChrIsAvailable4Rm(uint16_t code, uint32_t module)
{
    uint16_t index = index_of_code(code);
    // The module number is tested before the shift, because shifting a 32-bit value by 32 or more
    // is undefined. The shift binds tighter than the mask, so module 3 tests bit 3 of the row.
    return index < CHR_COUNT && module < 32 && characters().rows[index].modules >> module & 1;
}

int32_t ChrIsUpper(uint16_t code) { return has_class(index_of_code(code), CHR_UPPER); }
int32_t ChrIsLower(uint16_t code) { return has_class(index_of_code(code), CHR_LOWER); }
int32_t ChrIsDigit(uint16_t code) { return has_class(index_of_code(code), CHR_DIGIT); }
int32_t ChrIsPunct(uint16_t code) { return has_class(index_of_code(code), CHR_PUNCTUATION); }
int32_t ChrIsMisc(uint16_t code) { return has_class(index_of_code(code), CHR_OTHER); }
int32_t ChrIsAlpha(uint16_t code) { return has_class(index_of_code(code), Letter); }
int32_t ChrIsAlNum(uint16_t code) { return has_class(index_of_code(code), Letter | CHR_DIGIT); }

int32_t ChrIsSpace(uint16_t code)
{
    return code == CHR_SPACE || ((code & 0xFF) == '!' && code >> 8 >= 'I' && code >> 8 <= 'M'); // tab to return
}

int32_t ChrUIsUpper(char16_t unicode) { return has_class(index_of_unicode(unicode), CHR_UPPER); }
int32_t ChrUIsLower(char16_t unicode) { return has_class(index_of_unicode(unicode), CHR_LOWER); }
int32_t ChrUIsDigit(char16_t unicode) { return has_class(index_of_unicode(unicode), CHR_DIGIT); }
int32_t ChrUIsPunct(char16_t unicode) { return has_class(index_of_unicode(unicode), CHR_PUNCTUATION); }
int32_t ChrUIsMisc(char16_t unicode) { return has_class(index_of_unicode(unicode), CHR_OTHER); }
int32_t ChrUIsAlpha(char16_t unicode) { return has_class(index_of_unicode(unicode), Letter); }
int32_t ChrUIsAlNum(char16_t unicode) { return has_class(index_of_unicode(unicode), Letter | CHR_DIGIT); }
// Converts first, so that the rule for white space stays in one place.
int32_t ChrUIsSpace(char16_t unicode) { return ChrIsSpace(U2I(unicode)); }

ZOVERR ChrSizeAttrib(uint16_t code, uint32_t *size) { return size_of(index_of_code(code), size); }
ZOVERR ChrUSizeAttrib(char16_t unicode, uint32_t *size) { return size_of(index_of_unicode(unicode), size); }
