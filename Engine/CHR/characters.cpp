// Builds the table of characters and languages from its two lists.
#include "CHR/characters.h"

#include <algorithm>
#include <string_view>

namespace chr {
namespace {

enum { DIGIT = CHR_DIGIT, UPPER = CHR_UPPER, LOWER = CHR_LOWER, PUNCT = CHR_PUNCTUATION, OTHER = CHR_OTHER };
enum {
    LISTED = SCRIPT_LISTED,
    COMMON = SCRIPT_COMMON,
    LATIN = SCRIPT_LATIN,
    GREEK = SCRIPT_GREEK,
    CYRILLIC = SCRIPT_CYRILLIC
};

struct CharacterRow {
    uint16_t code;
    char16_t unicode;
    uint16_t partner;
    int charClass, script, size;
    uint16_t wordPerfect;
    const char *bytes; // two digits and a space for each 8-bit set
};
constexpr CharacterRow CHARACTER_ROWS[] = {
#include "CHR/characters.inc"
};
static_assert(std::size(CHARACTER_ROWS) == CHR_COUNT);

struct LanguageRow {
    const char *name, *code;
    uint32_t lcid;
    int script;
    uint32_t regions, modules;
    const char16_t *letters, *financial;
};
constexpr LanguageRow LANGUAGE_ROWS[] = {
#include "CHR/languages.inc"
};
static_assert(std::size(LANGUAGE_ROWS) == ZOV_LANGUAGES);

// Codes that are accepted as another form of a character.
constexpr struct {
    uint16_t accepted, code;
} OTHER_FORMS[] = {
    {0x2081, 0x2A81}, {0x2021, 0x2E21}, {0x2080, 0x2A80}, {0x203F, 0x2E3F}, {0x2025, 0x6F25}, {0x6F2F, 0x6F25},
    {0x203D, 0x2D2D}, {0x2748, 0x2796}, {0x2777, 0x27BF}, {0x3B75, 0x3BBB}, {0x7679, 0x76F2},
};

constexpr Addition ADDITIONS[] = {
    {0x3B53, u'Ș', 0x2C53, 0x3B73}, {0x3B73, u'ș', 0x2C73, 0x3B53}, // beside Ş, and so on
    {0x3B54, u'Ț', 0x2C54, 0x3B74}, {0x3B74, u'ț', 0x2C74, 0x3B54},   {0x3B23, u'№', 0x2023, 0x3B23},
    {0x5253, u'ẞ', 0x5373, 0x5373}, {0x5224, u'₽', 0x4324, 0x5224}, {0x4824, u'₴', 0x4324, 0x4824},
    {0x4C24, u'₺', 0x4324, 0x4C24}, {0x422A, u'☐', 0x201E, 0x422A},   {0x582A, u'☒', 0x4D2A, 0x582A},
    {0x3D3C, u'≤', 0x203C, 0x3D3C}, {0x3D3E, u'≥', 0x203E, 0x3D3E},
};

constexpr char16_t GENERAL_FINANCIAL[] = u"$%{}+-,./¥£";
constexpr uint16_t EURO = 0x4524, TILDE = 0x207E, CIRCUMFLEX = 0x205E;

constexpr uint16_t place_of(uint16_t code)
{
    uint16_t place = 0;
    while (CHARACTER_ROWS[place].code != code)
        ++place;
    return place;
}

uint8_t digit(char c) { return uint8_t(c <= '9' ? c - '0' : c - 'A' + 10); }

CHRINFO character(const CharacterRow &row)
{
    CHRINFO info = {};
    info.base = uint8_t(row.code);
    info.accent = uint8_t(row.code >> 8);
    for (int set = 0; set < CODESET_BIT8; ++set) {
        const char *byte = row.bytes + 3 * set;
        info.bytes[set] = byte[0] == '-' ? 0 : uint8_t(digit(byte[0]) << 4 | digit(byte[1]));
    }
    info.unicode = row.unicode;
    info.wordPerfect = row.wordPerfect;
    info.hyper = int16_t(row.unicode); // these two sets have no published arrangement
    info.vorelTarvik = row.code;
    info.partner = row.partner;
    info.charClass = uint32_t(row.charClass);
    info.script = uint32_t(row.script);
    info.size = uint32_t(row.size);
    info.available = 1;
    return info;
}

} // namespace

constinit std::atomic<uint16_t> rejectedSymbol{place_of(TILDE)}, missingSymbol{place_of(CIRCUMFLEX)};

void Directory::add(uint16_t value, uint16_t index)
{
    uint16_t &page = page_[value >> 8];
    if (!page) {
        page = uint16_t(slots_.size());
        slots_.resize(slots_.size() + 256, CHR_COUNT);
    }
    uint16_t &slot = slots_[page + (value & 0xFF)];
    if (slot == CHR_COUNT)
        slot = index;
}

Characters::Characters()
{
    read_rows();
    read_languages();
    LANG_ENA all;
    std::fill(std::begin(all), std::end(all), 1);
    std::array<uint32_t, CHR_COUNT> masks = modules(all);
    for (size_t i = 0; i < CHR_COUNT; ++i)
        rows[i].modules = masks[i];
}

void Characters::read_rows()
{
    for (uint16_t i = 0; i < CHR_COUNT; ++i) {
        const CHRINFO &row = rows[i] = character(CHARACTER_ROWS[i]);
        unicode[i] = row.unicode;
        byCode.add(CHARACTER_ROWS[i].code, i);
        for (uint32_t set = 0; set < by16.size(); ++set)
            if (uint16_t value = value_in(row, CODESET_UNICODE + set))
                by16[set].add(value, i);
        for (size_t bit = 0; bit < byClass.size(); ++bit)
            byClass[bit][i] = row.charClass >> bit & 1;
    }
    for (auto [accepted, code] : OTHER_FORMS)
        byCode.add(accepted, byCode[code]);
    for (const Addition &addition : ADDITIONS) {
        byCode.add(addition.code, byCode[addition.like]);
        by16[PREDEF16_UNICODE].add(addition.unicode, byCode[addition.like]);
    }
    for (CHRINFO &row : rows)
        row.partnerIndex = byCode[row.partner];
}

void Characters::read_languages()
{
    constexpr uint8_t LAST_LATIN = 'z', FIRST_CYRILLIC = 0xC1; // base bytes
    constexpr std::u16string_view TURKISH_I = u"ıİ";           // specks and weak print make them of others
    for (size_t i = 0; i < CHR_COUNT; ++i) {
        common[i] = rows[i].script == SCRIPT_COMMON;
        const bool listed = rows[i].script == SCRIPT_LISTED && rows[i].charClass & (CHR_UPPER | CHR_LOWER);
        listedLatin[i] = listed && rows[i].base <= LAST_LATIN && TURKISH_I.find(rows[i].unicode) == TURKISH_I.npos;
        listedCyrillic[i] = listed && rows[i].base >= FIRST_CYRILLIC;
    }
    for (size_t n = 0; n < languages.size(); ++n) {
        const LanguageRow &row = LANGUAGE_ROWS[n];
        languages[n] = {codes_of(row.letters),
                        codes_of(row.financial),
                        uint32_t(row.script),
                        row.regions,
                        row.lcid,
                        row.name,
                        row.modules,
                        row.code};
        for (size_t i = 0; i < CHR_COUNT; ++i)
            usable[n][i] = common[i] || rows[i].script == SCRIPT_LATIN || rows[i].script == languages[n].script;
        for (const uint16_t *letter = languages[n].letters; *letter; ++letter)
            usable[n].set(byCode[*letter]);
        for (const uint16_t *letter = languages[n].financial; letter && *letter; ++letter)
            financial.set(byCode[*letter]);
    }
    for (char16_t letter : std::u16string_view(GENERAL_FINANCIAL))
        financial.set(by16[PREDEF16_UNICODE][letter]);
}

std::array<uint32_t, CHR_COUNT> Characters::modules(const LANG_ENA enabled) const
{
    std::array<uint32_t, CHR_COUNT> masks{};
    for (size_t n = 0; n < languages.size(); ++n)
        for (size_t i = 0; enabled[n] && i < CHR_COUNT; ++i)
            if (usable[n][i])
                masks[i] |= languages[n].modules & MODULE_BITS;
    for (size_t i = 0; i < CHR_COUNT; ++i)
        if (common[i])
            masks[i] = MODULE_BITS;
    masks[byCode[EURO]] &= ~(1u << RM_MTX);
    return masks;
}

const uint16_t *Characters::codes_of(const char16_t *letters)
{
    if (!letters)
        return nullptr;
    std::vector<uint16_t> &list = lists_.emplace_back();
    for (; *letters; ++letters)
        list.push_back(code_of(rows[by16[PREDEF16_UNICODE][*letters]]));
    list.push_back(0);
    return list.data();
}

const Characters &characters()
{
    static const Characters &table = *new Characters; // never destroyed: a call may still run when the process ends
    return table;
}

const Addition *addition_with_code(uint16_t code)
{
    const auto found =
        std::find_if(std::begin(ADDITIONS), std::end(ADDITIONS), [&](auto &a) { return a.code == code; });
    return found != std::end(ADDITIONS) ? found : nullptr;
}

const Addition *addition_with_unicode(char16_t unicode)
{
    const auto found =
        std::find_if(std::begin(ADDITIONS), std::end(ADDITIONS), [&](auto &a) { return a.unicode == unicode; });
    return found != std::end(ADDITIONS) ? found : nullptr;
}

uint16_t value_in(const CHRINFO &row, uint32_t set)
{
    switch (set) {
    case CODESET_UNICODE: return row.unicode;
    case CODESET_WORDPERFECT: return row.wordPerfect;
    case CODESET_HYPER: return uint16_t(row.hyper);
    case CODESET_VOREL_TARVIK: return row.vorelTarvik;
    default: return row.bytes[set];
    }
}

CharacterSet of_classes(uint32_t filter)
{
    CharacterSet set;
    for (size_t bit = 0; bit < characters().byClass.size(); ++bit)
        if (filter >> bit & 1)
            set |= characters().byClass[bit];
    return set;
}

void reset_symbols()
{
    rejectedSymbol = place_of(TILDE);
    missingSymbol = place_of(CIRCUMFLEX);
}

void write_codes(const CharacterSet &set, uint32_t size, uint16_t *codes)
{
    if (size < sizeof *codes)
        return;
    uint16_t *last = codes + size / sizeof *codes - 1;
    for (size_t i = 0; i < CHR_COUNT && codes < last; ++i)
        if (set[i])
            *codes++ = code_of(characters().rows[i]);
    *codes = 0;
}

} // namespace chr
