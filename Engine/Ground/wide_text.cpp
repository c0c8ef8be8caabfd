#include "Ground/wide_text.h"

#include "utf8.h"

namespace {

constexpr char32_t UNKNOWN = 0xFFFD;

bool is_high(char32_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool is_low(char32_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

// The character that the text begins with; moves behind it.
char32_t take_character(std::string_view &text)
{
    const auto first = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    if (first < 0x80)
        return first;
    const size_t more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : 1;
    if (first < 0xC2 || first > 0xF4 || text.size() < more)
        return UNKNOWN;
    char32_t character = first & (0x3Fu >> more);
    for (size_t i = 0; i < more; ++i) {
        if ((text[i] & 0xC0) != 0x80)
            return UNKNOWN;
        character = character << 6 | (text[i] & 0x3F);
    }
    constexpr char32_t LEAST[] = {0, 0x80, 0x800, 0x10000};
    if (character < LEAST[more] || character > 0x10FFFF || is_high(character) || is_low(character))
        return UNKNOWN;
    text.remove_prefix(more);
    return character;
}

} // namespace

std::string to_utf8(std::u16string_view wide)
{
    std::string text;
    for (size_t i = 0; i < wide.size(); ++i) {
        const char32_t unit = wide[i];
        if (is_high(unit) && i + 1 < wide.size() && is_low(wide[i + 1]))
            append_utf8(text, 0x10000 + ((unit - 0xD800) << 10) + (wide[++i] - 0xDC00));
        else
            append_utf8(text, is_high(unit) || is_low(unit) ? UNKNOWN : unit);
    }
    return text;
}

std::u16string from_utf8(std::string_view text)
{
    std::u16string wide;
    while (!text.empty()) {
        char32_t character = take_character(text);
        if (character >= 0x10000) {
            character -= 0x10000;
            wide += char16_t(0xD800 + (character >> 10));
            character = 0xDC00 + (character & 0x3FF);
        }
        wide += char16_t(character);
    }
    return wide;
}
