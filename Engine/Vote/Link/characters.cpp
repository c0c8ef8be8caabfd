// Characters that engines cut differently: signs that look like specks, letters that reach over their neighbours, dots and
// accents.
#include <algorithm>
#include <string_view>

#include "Vote/Link/side.h"
#include "chr.h"

namespace voting::link {

namespace {

// Quotation marks, comma and full stop come first.
constexpr uint16_t MARKS[] = {0x2922, 0x2022, 0x2027, 0x2F3C, 0x2F3E, 0x5B22, 0x5D22,      0x202C,
                              0x202E, 0x202D, 0x205F, 0x205E, 0x201E, 0x207E, CHR_REJECTED};
constexpr size_t QUOTES = 9;

// Letters by their Unicode values; j and i are the dotted ones.
constexpr std::u16string_view TALL = u"fFgjJtTVy";
constexpr std::u16string_view LIGATURES[] = {u"fi", u"ri", u"ff", u"fl", u"ae", u"oe", u"ij", u"ft", u"Vi", u"ffi"};

constexpr struct {
    uint8_t language;
    std::u16string_view letters;
} ACCENTED[] = {
    {LANG_GERMAN, u"iIj"},
    {LANG_FRENCH, u"iIjJàÀâÂçÇéÉèÈîÎôÔûÛùÙ"},
    {LANG_PORTUGUESE, u"iIjJáÁàÀâÂãÃçÇéÉèÈêÊíÍìÌóÓôÔòÒõÕúÚ"},
    {LANG_SPANISH, u"iIjJáÁéÉíÍñÑóÓúÚ"},
    {LANG_ITALIAN, u"iIjJàÀéÉèÈíÍìÌîÎóÓòÒúÚùÙ"},
};

} // namespace

bool is_mark(const uint16_t *codes, uint32_t length)
{
    return std::all_of(codes, codes + length,
                       [](uint16_t code) { return std::find(MARKS, std::end(MARKS), code) != std::end(MARKS); });
}

bool is_quote(uint16_t code) { return std::find(MARKS, MARKS + QUOTES, code) != MARKS + QUOTES; }

bool is_tall(uint16_t code) { return TALL.find(I2U(code)) != TALL.npos; }

bool follows_initial(uint16_t code)
{
    constexpr std::u16string_view FOLLOWERS = u"•:,;.";
    return FOLLOWERS.find(I2U(code)) != FOLLOWERS.npos;
}

bool is_ligature(const uint16_t *codes, uint32_t length)
{
    return std::any_of(std::begin(LIGATURES), std::end(LIGATURES), [&](std::u16string_view letters) {
        return std::equal(letters.begin(), letters.end(), codes, codes + length,
                          [](char16_t letter, uint16_t code) { return letter == I2U(code); });
    });
}

bool may_lose_accent(uint16_t code, uint8_t language)
{
    std::u16string_view letters = u"iIjJ";
    for (const auto &row : ACCENTED)
        if (row.language == language)
            letters = row.letters;
    return letters.find(I2U(code)) != letters.npos;
}

} // namespace voting::link
