#include "Ground/wide_text.h"

#include "utf8.h"

std::string to_utf8(std::u16string_view wide)
{
    constexpr char32_t UNKNOWN = 0xFFFD;
    std::string text;
    while (!wide.empty()) {
        const char32_t character = take_character(wide);
        const bool isHalf = character >= 0xD800 && character < 0xE000;
        append_utf8(text, isHalf ? UNKNOWN : character);
    }
    return text;
}

std::u16string from_utf8(std::string_view text)
{
    std::u16string wide;
    while (!text.empty())
        utf16_units(take_character(text), [&](char16_t unit) { wide += unit; });
    return wide;
}
