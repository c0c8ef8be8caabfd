#include "Ground/wide_text.h"

#include "utf8.h"

namespace {

constexpr char32_t UNKNOWN = 0xFFFD;

bool is_high(char32_t unit) { return unit >= 0xD800 && unit < 0xDC00; }
bool is_low(char32_t unit) { return unit >= 0xDC00 && unit < 0xE000; }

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
