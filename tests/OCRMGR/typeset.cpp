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
    : width_(width), height_(height), resolution_(resolution), grey_(size_t(width) * height)
{
    margins(resolution / 2, width - resolution / 2);
    move(left_, resolution / 2);
}

void Sheet::font(const std::string &file, double points, bool bold)
{
    font_ = file;
    points_ = points;
    bold_ = bold;
    lineHeight_ = std::max(lineHeight_, points * resolution_ / 72 * 1.25);
}

void Sheet::margins(int left, int right)
{
    left_ = left;
    right_ = right;
}

void Sheet::move(int x, int y)
{
    x_ = x;
    y_ = y;
}

void Sheet::rule(int left, int top, int width, int height, uint8_t blackness)
{
    for (int y = top; y < top + height; ++y)
        std::fill_n(grey_.begin() + long(y) * width_ + left, width, blackness);
}

void Sheet::newline(double lines)
{
    x_ = left_;
    y_ += lineHeight_ * lines;
    lineHeight_ = points_ * resolution_ / 72 * 1.25;
    ++line_;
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
    const FT_Face face = open_font(font_);
    FT_Set_Char_Size(face, 0, FT_F26Dot6(points_ * 64), resolution_, resolution_);
    double width = 0;
    for (char32_t c : text) {
        FT_Load_Char(face, c, FT_LOAD_NO_HINTING);
        width += double(face->glyph->linearHoriAdvance) / 65536;
    }
    if (x_ > left_ && x_ + width > right_)
        newline();
    for (size_t i = 0; i < text.size(); ++i)
        glyph(text[i], i == 0);
    FT_Load_Char(face, U' ', FT_LOAD_NO_HINTING);
    x_ += double(face->glyph->linearHoriAdvance) / 65536;
}

void Sheet::glyph(char32_t unicode, bool startsWord)
{
    const FT_Face face = open_font(font_);
    FT_Load_Char(face, U'H', FT_LOAD_NO_HINTING);
    const float capital = float(face->glyph->metrics.horiBearingY) / 64;
    FT_Load_Char(face, unicode, FT_LOAD_RENDER | FT_LOAD_NO_HINTING);
    const FT_GlyphSlot slot = face->glyph;
    const int x0 = int(std::lround(x_)) + slot->bitmap_left;
    const int baseline = int(std::lround(y_)), y0 = baseline - slot->bitmap_top;
    SetLetter letter{unicode, width_, height_, 0, 0, baseline, capital, startsWord, bold_, line_};
    for (int y = 0; y < int(slot->bitmap.rows); ++y)
        for (int x = 0; x < int(slot->bitmap.width); ++x) {
            const uint8_t grey = slot->bitmap.buffer[y * slot->bitmap.pitch + x];
            if (x0 + x < 0 || x0 + x >= width_ || y0 + y < 0 || y0 + y >= height_)
                continue;
            uint8_t &pixel = grey_[size_t(y0 + y) * width_ + x0 + x];
            pixel = std::max(pixel, grey);
            if (grey >= 128) {
                letter.left = std::min(letter.left, x0 + x);
                letter.top = std::min(letter.top, y0 + y);
                letter.right = std::max(letter.right, x0 + x + 1);
                letter.bottom = std::max(letter.bottom, y0 + y + 1);
            }
        }
    letters.push_back(letter);
    x_ += double(slot->linearHoriAdvance) / 65536;
}

std::vector<uint8_t> Sheet::bits() const
{
    std::vector<uint8_t> bits(size_t(bytes_per_line()) * height_);
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            if (is_black(x, y))
                bits[size_t(y) * bytes_per_line() + x / 8] |= 0x80 >> (x % 8);
    return bits;
}

std::vector<uint8_t> Sheet::greys() const
{
    const size_t bytesPerLine = size_t(width_ + 3) / 4 * 4;
    std::vector<uint8_t> greys(bytesPerLine * height_, 255);
    for (int y = 0; y < height_; ++y)
        for (int x = 0; x < width_; ++x)
            greys[size_t(y) * bytesPerLine + x] = uint8_t(255 - grey_[size_t(y) * width_ + x]);
    return greys;
}
