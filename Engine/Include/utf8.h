/* UTF-8 for the library and its modules. */
#ifndef UTF8_H
#define UTF8_H

#ifdef __cplusplus
#include <string>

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
#endif
#endif
