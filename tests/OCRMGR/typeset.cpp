#include "typeset.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <cmath>
#include <map>
#include <stdexcept>

namespace {

FT_Face open_font(const std::string &file)
{
    static FT_Library library = [] {
        FT_Library made;
        FT_Init_FreeType(&made);
        return made;
    }();
    static std::map<std::string, FT_Face> faces;
    FT_Face &face = faces[file];
    if (!face && FT_New_Face(library, file.c_str(), 0, &face))
        throw std::runtime_error("no font " + file);
    return face;
}

} // namespace

Sheet::Sheet(int width, int height, int resolution)
    : m_width(width), m_height(height), m_resolution(resolution), m_grey(size_t(width) * height)
{
    margins(resolution / 2, width - resolution / 2);
    move(m_left, resolution / 2);
}

void Sheet::font(const std::string &file, double points, bool bold)
{
    m_font = file;
    m_points = points;
    m_bold = bold;
    m_lineHeight = std::max(m_lineHeight, points * m_resolution / 72 * 1.25);
}

void Sheet::margins(int left, int right)
{
    m_left = left;
    m_right = right;
}

void Sheet::move(int x, int y)
{
    m_x = x;
    m_y = y;
}

void Sheet::rule(int left, int top, int width, int height, uint8_t blackness)
{
    for (int y = top; y < top + height; ++y)
        std::fill_n(m_grey.begin() + long(y) * m_width + left, width, blackness);
}

void Sheet::newline(double lines)
{
    m_x = m_left;
    m_y += m_lineHeight * lines;
    m_lineHeight = m_points * m_resolution / 72 * 1.25;
    ++m_line;
}

void Sheet::write(const std::u32string &text)
{
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.size(), text.find(U' ', start));
        word(text.substr(start, end - start));
        start = end + 1;
    }
}

void Sheet::word(const std::u32string &text)
{
    const FT_Face face = open_font(m_font);
    FT_Set_Char_Size(face, 0, FT_F26Dot6(m_points * 64), m_resolution, m_resolution);
    double width = 0;
    for (char32_t c : text) {
        FT_Load_Char(face, c, FT_LOAD_NO_HINTING);
        width += double(face->glyph->linearHoriAdvance) / 65536;
    }
    if (m_x > m_left && m_x + width > m_right)
        newline();
    for (size_t i = 0; i < text.size(); ++i)
        glyph(text[i], i == 0);
    FT_Load_Char(face, U' ', FT_LOAD_NO_HINTING);
    m_x += double(face->glyph->linearHoriAdvance) / 65536;
}

void Sheet::glyph(char32_t unicode, bool startsWord)
{
    const FT_Face face = open_font(m_font);
    FT_Load_Char(face, U'H', FT_LOAD_NO_HINTING);
    const float capital = float(face->glyph->metrics.horiBearingY) / 64;
    FT_Load_Char(face, unicode, FT_LOAD_RENDER | FT_LOAD_NO_HINTING);
    const FT_GlyphSlot slot = face->glyph;
    const int x0 = int(std::lround(m_x)) + slot->bitmap_left;
    const int baseline = int(std::lround(m_y)), y0 = baseline - slot->bitmap_top;
    SetLetter letter{unicode, m_width, m_height, 0, 0, baseline, capital, startsWord, m_bold, m_line};
    for (int y = 0; y < int(slot->bitmap.rows); ++y)
        for (int x = 0; x < int(slot->bitmap.width); ++x) {
            const uint8_t grey = slot->bitmap.buffer[y * slot->bitmap.pitch + x];
            if (x0 + x < 0 || x0 + x >= m_width || y0 + y < 0 || y0 + y >= m_height)
                continue;
            uint8_t &pixel = m_grey[size_t(y0 + y) * m_width + x0 + x];
            pixel = std::max(pixel, grey);
            if (grey >= 128) {
                letter.left = std::min(letter.left, x0 + x);
                letter.top = std::min(letter.top, y0 + y);
                letter.right = std::max(letter.right, x0 + x + 1);
                letter.bottom = std::max(letter.bottom, y0 + y + 1);
            }
        }
    letters.push_back(letter);
    m_x += double(slot->linearHoriAdvance) / 65536;
}

std::vector<uint8_t> Sheet::bits() const
{
    std::vector<uint8_t> bits(size_t(bytes_per_line()) * m_height);
    for (int y = 0; y < m_height; ++y)
        for (int x = 0; x < m_width; ++x)
            if (is_black(x, y))
                bits[size_t(y) * bytes_per_line() + x / 8] |= 0x80 >> (x % 8);
    return bits;
}

std::vector<uint8_t> Sheet::greys() const
{
    const size_t bytesPerLine = size_t(m_width + 3) / 4 * 4;
    std::vector<uint8_t> greys(bytesPerLine * m_height, 255);
    for (int y = 0; y < m_height; ++y)
        for (int x = 0; x < m_width; ++x)
            greys[size_t(y) * bytesPerLine + x] = uint8_t(255 - m_grey[size_t(y) * m_width + x]);
    return greys;
}
