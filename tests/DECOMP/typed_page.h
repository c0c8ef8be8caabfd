// A page at 300 dpi with letters on it, as an engine would have read them.
#pragma once

#include <string>
#include <vector>

#include "img.h"
#include "zovcore.h"

struct TypedPage : CImage {
    static constexpr int LETTER_WIDTH = 20, LETTER_HEIGHT = 30, PITCH = 22, POINTS = 10;

    explicit TypedPage(SIZE size = {2480, 3508}) { Create(size, {300, 300}, 1); }

    int add_zone(const RECT &rect, char type = '1')
    {
        tagZONE zone{};
        zone.rect = rect;
        zone.type = type;
        zone.seq = ZoneCount();
        InsertZone(ZoneCount(), &zone);
        return ZoneCount() - 1;
    }

    // One line; a space in the text is one between words.
    void type(int x, int top, const char *text, int zone = 0)
    {
        uint8_t spaces = 0;
        std::vector<LETTER> line;
        for (; *text; ++text, x += PITCH) {
            if (*text == ' ') {
                ++spaces;
                continue;
            }
            if (spaces && !line.empty())
                line.back().ends |= LETTER_END_WORD;
            LETTER letter{};
            letter.left = uint16_t(x), letter.top = uint16_t(top);
            letter.width = LETTER_WIDTH, letter.height = LETTER_HEIGHT;
            letter.spaces = spaces;
            letter.code = uint16_t(0x2000 | *text);
            letter.zone = uint16_t(zone);
            letter.size = POINTS;
            line.push_back(letter);
            spaces = 0;
        }
        line.back().ends |= LETTER_END_WORD | LETTER_END_LINE;
        for (const LETTER &letter : line)
            add(letter);
    }

    void add(const LETTER &letter)
    {
        int32_t count = 0;
        GetText(&count);
        InsertLetter(count, &letter);
    }

    // '|' ends a zone, '/' a line.
    std::string text() const
    {
        int32_t count = 0;
        const LETTER *letters = GetText(&count);
        std::string all;
        for (int i = 0; i < count; ++i) {
            all += std::string(letters[i].spaces, ' ') + char(letters[i].code & 0xFF);
            if (i + 1 < count && letters[i].zone != letters[i + 1].zone)
                all += '|';
            else if (letters[i].ends & LETTER_END_LINE)
                all += '/';
        }
        return all;
    }
};
