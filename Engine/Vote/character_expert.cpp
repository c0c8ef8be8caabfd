// What kind of characters a word is made of, and which letters differ by their accents only.
#include "chr.h"
#include "qvkit/voteexperts.h"

bool CVChrExpert::IsUpper(uint16_t code) { return ChrIsUpper(code); }
bool CVChrExpert::IsLower(uint16_t code) { return ChrIsLower(code); }
bool CVChrExpert::IsDigit(uint16_t code) { return ChrIsDigit(code); }
bool CVChrExpert::IsPunct(uint16_t code) { return ChrIsPunct(code); }
bool CVChrExpert::IsAlpha(uint16_t code) { return ChrIsAlpha(code); }

namespace {

constexpr uint8_t NO_ACCENT = 0x20, ACCENT_S = 0x53;

// Ligatures have Unicode values far behind the Greek and Cyrillic blocks.
void count_letter(uint16_t code, wc &counts)
{
    const char16_t unicode = I2U(code);
    // The low byte of a code is the base letter, the high byte its accent.
    const uint8_t base = uint8_t(code), accent = uint8_t(code >> 8);
    // Every letter counts here, and at most once more below, since the script is asked before the
    // accent. The bases i, j and s never count as accented, whatever their high byte.
    ++counts.letters;
    if (unicode >= 0x400 && unicode < 0x530)
        ++counts.cyrillic;
    else if (unicode >= 0x370 && unicode < 0x400)
        ++counts.greek;
    else if (accent != NO_ACCENT && accent != ACCENT_S && base != 'i' && base != 'j' && base != 's')
        ++counts.accented;
}

} // namespace

void CVChrExpert::MapWord(const uint16_t *codes, uint32_t count, wc &counts)
{
    // Old counts are dropped, so the result describes this word alone, and an empty word gives
    // zeros.
    counts = {};
    for (uint32_t i = 0; i < count; ++i) {
        const uint16_t code = codes[i];
        // Letters and digits are settled first and never reach the switch. Characters that no case
        // names are not counted, so the counts may add up to less than `count`.
        if (IsAlpha(code)) {
            count_letter(code, counts);
            continue;
        }
        if (IsDigit(code)) {
            ++counts.digits;
            // A one counts twice, as a digit and as a one.
            counts.ones += code == 0x2031;
            continue;
        }
        switch (code) {
        case CHR_REJECTED: ++counts.rejects; break;
        case 0x202E: ++counts.stops; break;
        case 0x202C: ++counts.commas; break;
        case 0x2028:
        case 0x2029:
        case 0x205B:
        case 0x205D:
        case 0x207B:
        case 0x207D: ++counts.brackets; break;
        case CHR_HYPHEN: ++counts.hyphens; break;
        case 0x205F: ++counts.underscores; break;
        case 0x2024:
        case 0x2085: ++counts.dollars; break;
        case 0x4524: ++counts.euros; break;
        case 0x202F: ++counts.slashes; break;
        default: break;
        }
    }
}

const uint16_t *CVChrExpert::getAccentedLetters(int32_t language)
{
    static constexpr uint16_t NONE = 0;
    LANGINFO info;
    // An unknown language or one without letters gives an empty list and never null, so callers
    // can walk to the closing zero without a check.
    return ChrGetLanguageInfo(language, &info) == ZOV_OK && info.letters ? info.letters : &NONE;
}

bool CVChrExpert::isAccentedLetter(uint16_t code, int32_t language)
{
    const uint16_t *letter = getAccentedLetters(language);
    // The walk stops at the code or at the closing zero, so the value it stops on is also the
    // answer. A code of 0 is therefore never found.
    while (*letter && *letter != code)
        ++letter;
    return *letter;
}

bool CVChrExpert::containAccentedLetter(const uint16_t *codes, uint32_t count, int32_t language)
{
    // One accented letter is enough; an empty word has none.
    for (uint32_t i = 0; i < count; ++i)
        if (isAccentedLetter(codes[i], language))
            return true;
    return false;
}

std::vector<uint16_t> CVChrExpert::collectSimilarAccents(uint16_t code, int32_t language)
{
    uint16_t similar[32] = {};
    // The size is passed in bytes, 64 for the 32 codes.
    if (ChrCollectSimilarAccents(language, code, sizeof similar, similar) != ZOV_OK)
        return {};
    // The codes are read up to the first zero, which the cleared buffer supplies behind whatever
    // was written. The zero itself is not returned.
    uint16_t *end = similar;
    while (*end)
        ++end;
    return {similar, end};
}
