// Sets text with real fonts and knows where every letter went.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct SetLetter {
    char32_t unicode;
    int left, top, right, bottom; // the ink's box
    int baseline;
    float capital; // height of the font's capitals in pixels
    bool startsWord, bold;
    int line;
};

class Sheet {
public:
    Sheet(int width, int height, int resolution);

    // Writes words at the pen, wrapped between the margins; a new font or size starts no new line.
    void font(const std::string &file, double points, bool bold = false);
    void write(const std::u32string &text);
    void newline(double lines = 1);
    void margins(int left, int right);
    void move(int x, int y);
    void rule(int left, int top, int width, int height, uint8_t blackness = 255);

    int width() const { return m_width; }
    int height() const { return m_height; }
    int resolution() const { return m_resolution; }
    int bytes_per_line() const { return (m_width + 31) / 32 * 4; }
    bool is_black(int x, int y) const { return m_grey[size_t(y) * m_width + x] >= 128; }
    std::vector<uint8_t> bits() const; // 1 bit, black is 1
    std::vector<uint8_t> greys() const; // 8 bits, black is 0

    std::vector<SetLetter> letters;

private:
    void word(const std::u32string &text);
    void glyph(char32_t unicode, bool startsWord);

    int m_width, m_height, m_resolution;
    std::vector<uint8_t> m_grey; // 0 white
    std::string m_font;
    double m_points = 12, m_x = 0, m_y = 0, m_lineHeight = 0;
    int m_left = 0, m_right = 0, m_line = 0;
    bool m_bold = false;
};
