// Sets text as an engine would deliver it: a box, baseline and code for every letter.
#pragma once

#include <string>
#include <vector>

#include "ATMTXT/page.h"
#include "chr.h"

struct Typesetter {
    static constexpr int WIDTH = 20, HEIGHT = 30, LINE_STEP = 50;

    std::vector<LETTER> letters;

    // A line that begins at x, y; `size` in points.
    void line(int zone, int x, int y, const std::string &text, int size = 10, uint8_t style = 0, uint8_t weight = 0)
    {
        uint8_t spaces = 0;
        for (char c : text) {
            if (c == ' ') {
                ++spaces;
            } else {
                LETTER letter{};
                letter.left = uint16_t(x);
                letter.top = uint16_t(y);
                letter.width = WIDTH - 2;
                letter.height = HEIGHT;
                letter.baseline = HEIGHT;
                letter.spaces = spaces;
                ChrConvFromUnicode(char16_t(c), &letter.code);
                letter.zone = uint16_t(zone);
                letter.size = uint8_t(size);
                letter.style = style;
                letter.weight = weight;
                letter.language = letter.language2 = -1;
                letters.push_back(letter);
                spaces = 0;
            }
            x += WIDTH;
        }
        letters.back().ends |= LETTER_END_LINE;
    }

    atm::Page page(const std::vector<atm::Zone> &zones, const std::vector<RECT> &cells = {})
    {
        atm::Page page;
        page.size = {2400, 3300};
        for (const atm::Zone &zone : zones)
            page.add_zone(zone, cells);
        page.letters = letters.data();
        page.letterCount = int(letters.size());
        return page;
    }
};

inline atm::Zone zone(RECT rect, int seq, char type = '1')
{
    atm::Zone zone;
    zone.rect = rect;
    zone.seq = seq;
    zone.type = type;
    return zone;
}

// The letters as text: "|" ends a line, "¶" a paragraph, "#" a zone or cell.
inline std::string spell_out(const std::vector<LETTER> &letters)
{
    std::string text;
    for (const LETTER &letter : letters) {
        char16_t c = 0;
        ChrConv2Unicode(letter.code, &c);
        text += letter.spaces ? " " : "";
        text += char(c);
        if (letter.ends & (LETTER_END_ZONE | LETTER_END_CELL))
            text += '#';
        else if (letter.ends & LETTER_END_PARAGRAPH)
            text += "¶";
        else if (letter.ends & LETTER_END_LINE)
            text += '|';
    }
    return text;
}
