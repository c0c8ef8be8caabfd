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

    int width() const { return width_; }
    int height() const { return height_; }
    int resolution() const { return resolution_; }
    int bytes_per_line() const { return (width_ + 31) / 32 * 4; }
    bool is_black(int x, int y) const { return grey_[size_t(y) * width_ + x] >= 128; }
    std::vector<uint8_t> bits() const;  // 1 bit, black is 1
    std::vector<uint8_t> greys() const; // 8 bits, black is 0

    std::vector<SetLetter> letters;

private:
    void word(const std::u32string &text);
    void glyph(char32_t unicode, bool startsWord);

    int width_, height_, resolution_;
    std::vector<uint8_t> grey_; // 0 white
    std::string font_;
    double points_ = 12, x_ = 0, y_ = 0, lineHeight_ = 0;
    int left_ = 0, right_ = 0, line_ = 0;
    bool bold_ = false;
};
