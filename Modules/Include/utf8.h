/* UTF-8 and UTF-16 for the library and its modules. */
#ifndef UTF8_H
#define UTF8_H

#ifdef __cplusplus
#include <string>
#include <string_view>

inline void append_utf8(std::string &text, char32_t character)
{
    if (character < 0x80) {
        text += char(character);
        return;
    }
    if (character < 0x800) {
        text += char(0xC0 | character >> 6);
    } else {
        if (character < 0x10000) {
            text += char(0xE0 | character >> 12);
        } else {
            text += char(0xF0 | character >> 18);
            text += char(0x80 | (character >> 12 & 0x3F));
        }
        text += char(0x80 | (character >> 6 & 0x3F));
    }
    text += char(0x80 | (character & 0x3F));
}

/* The character that the text, which is not empty, begins with; moves behind it. A byte that begins none is U+FFFD. */
inline char32_t take_character(std::string_view &text)
{
    constexpr char32_t UNKNOWN = 0xFFFD, LEAST[] = {0, 0x80, 0x800, 0x10000};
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
    const bool isSurrogate = character >= 0xD800 && character < 0xE000;
    if (character < LEAST[more] || character > 0x10FFFF || isSurrogate)
        return UNKNOWN;
    text.remove_prefix(more);
    return character;
}

/* The same of UTF-16. Half a pair that has no other stands for itself. */
inline char32_t take_character(std::u16string_view &text)
{
    const char32_t first = text.front();
    text.remove_prefix(1);
    if ((first & 0xFC00) != 0xD800 || text.empty() || (text.front() & 0xFC00) != 0xDC00)
        return first;
    const char32_t second = text.front();
    text.remove_prefix(1);
    return 0x10000 + ((first & 0x3FF) << 10 | (second & 0x3FF));
}

/* Calls `use` with the character's unit in UTF-16, or its two. */
template <class Use>
void utf16_units(char32_t character, Use &&use)
{
    if (character >= 0x10000) {
        use(char16_t(0xD800 | ((character - 0x10000) >> 10 & 0x3FF)));
        character = 0xDC00 | (character & 0x3FF);
    }
    use(char16_t(character));
}
#endif
#endif
