// Fonts for the characters of a code set, and for bullets.
#include "Platform/fonts.h"

#include <cstring>
#include <string>

#include "CHR/code_sets.h"
#include "Ground/text.h"

using namespace chr;

namespace {

constexpr struct {
    char16_t unicode;
    const char *font;
    uint8_t byte;
} BULLETS[] = {
    {0x2022, "Symbol", 0xB7},    {0x006F, "Courier New", 0x6F}, {0x25AA, "Wingdings", 0xA7},
    {0x2751, "Wingdings", 0x71}, {0x2756, "Wingdings", 0x76},   {0x27A2, "Wingdings", 0xD8},
    {0x2713, "Wingdings", 0xFC}, {0x2666, "Symbol", 0xA8},      {0x21D2, "Symbol", 0xDE},
    {0x25CA, "Symbol", 0xE0},    {0x002A, "Symbol", 0x2A},      {0x002D, "Symbol", 0x2D},
    {0x00B7, "Arial", 0xB7},     {0x25A0, "Wingdings", 0x6E},   {0x25BA, "Wingdings 3", 0x75},
};

// A letter that only fonts for this character set have.
char32_t typical_letter(uint32_t fontCharset)
{
    // Charsets not listed here get 0 instead of a letter, and both callers pass that 0 on to the
    // platform.
    constexpr struct {
        uint32_t fontCharset;
        char32_t letter;
    } LETTERS[] = {
        {0, U'A'}, {161, U'Ω'}, {162, U'ğ'}, {186, U'ų'}, {204, U'Ж'}, {238, U'ő'},
    };
    for (auto [number, letter] : LETTERS)
        if (number == fontCharset)
            return letter;
    return 0;
}

// Refuses names that are not found and sets that are not Windows code pages; fontCharset and tag
// are written on success alone.
ZOVERR windows_charset(const char *set, uint32_t &fontCharset, std::string &tag)
{
    auto list = code_sets();
    uint32_t number = find_set(*list, set);
    if (number == NO_SET || list->sets[number].kind != CODEPAGE_WINDOWS)
        return ZOV_CHR_ARGUMENT;
    fontCharset = list->sets[number].fontCharset;
    tag = list->sets[number].charsetTag;
    return ZOV_OK;
}

} // namespace

// The font name is input and output: the tag of the set is added to it, as in "Arial" and "CE" to
// "Arial CE". Where nothing can be added the name stays as it is, and that is no error.
ZOVERR ChrRecommendFontExt(const char *set, uint32_t size, char *font)
{
    uint32_t fontCharset;
    std::string tag, name = font;
    if (ZOVERR result = windows_charset(set, fontCharset, tag))
        return result;
    // The 1 is for the space, and >= keeps room for the closing zero: "Arial CE" has 8 characters
    // and needs a size of at least 9.
    if (tag.empty() || name.ends_with(tag) || name.size() + 1 + tag.size() >= size)
        return ZOV_OK;
    // The font must have the letter of the wanted charset and also the plain A that stands for
    // charset 0.
    if (platform::has_font(font, typical_letter(fontCharset)) && platform::has_font(font, typical_letter(0)))
        copy_text(font, size, (name + ' ' + tag).c_str());
    return ZOV_OK;
}

ZOVERR ChrRecommendFont(uint32_t useSet, const char *set, uint32_t useStyle, uint32_t, uint32_t bold, uint32_t italic,
                        uint32_t useFamily, uint32_t serif, uint32_t proportional, uint32_t size, char *font)
{
    // Each use flag that is zero leaves its part of the wish at the initial value.
    platform::FontWish wish = {};
    if (useSet) {
        uint32_t fontCharset;
        std::string tag;
        if (ZOVERR result = windows_charset(set, fontCharset, tag))
            return result;
        wish.character = typical_letter(fontCharset);
    }
    if (useStyle) {
        wish.bold = bold;
        wish.italic = italic;
    }
    // The serif argument counts for proportional fonts only.
    if (useFamily)
        wish.family = !proportional ? "monospace" : serif ? "serif" : "sans-serif";
    std::string family = platform::best_font(wish);
    // A family name of 5 characters needs a size of 6, because of the closing zero.
    if (family.size() >= size)
        return ZOV_CHR_ARGUMENT;
    copy_text(font, size, family.c_str());
    return ZOV_OK;
}

// The byte is the place of the bullet in the returned font, not in a code set: 0x2713 gives 0xFC
// with Wingdings. An unlisted character gives 0 and a null font.
uint8_t ChrRecommendBulletFont(char16_t unicode, const char **font)
{
    for (const auto &bullet : BULLETS)
        if (bullet.unicode == unicode) {
            *font = bullet.font;
            return bullet.byte;
        }
    *font = nullptr;
    return 0;
}
