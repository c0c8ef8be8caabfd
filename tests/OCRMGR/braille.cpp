// Braille. The cells were made by another program out of the texts.
#include "forms.h"
#include "ocr.h"

namespace {

struct Embossed {
    int resolution;
    double slope;
    bool otherSide; // shows through
};

// Dots as embossers set them: 2.5 mm apart, cells 6 mm, lines 10 mm.
Sheet emboss(const std::vector<std::u32string> &lines, const Embossed &how)
{
    const double unit = how.resolution / 25.4;
    Sheet sheet(int(260 * unit), int((25 + 10 * double(lines.size())) * unit), how.resolution);
    const auto dot = [&](double x, double y, double diameter) {
        const double left = (x - how.slope * y) * unit, top = (y + how.slope * x) * unit, radius = diameter / 2 * unit;
        for (int dy = int(-radius) - 1; dy <= radius + 1; ++dy)
            for (int dx = int(-radius) - 1; dx <= radius + 1; ++dx)
                if (std::hypot(dx, dy) <= radius)
                    sheet.rule(int(left) + dx, int(top) + dy, 1, 1);
    };
    for (size_t line = 0; line < lines.size(); ++line)
        for (size_t cell = 0; cell < lines[line].size(); ++cell)
            for (int bit = 0; bit < 6; ++bit) {
                const double x = 12 + 6.0 * double(cell) + 2.5 * (bit / 3),
                             y = 10 + 10.0 * double(line) + 2.5 * (bit % 3);
                if (lines[line][cell] >> bit & 1)
                    dot(x, y, 1.5);
                else if (how.otherSide && (cell * 7 + size_t(bit) * 3 + line) % 3 == 0)
                    dot(x + 1.25, y + 1.25, 0.8);
            }
    return sheet;
}

std::string read(const Sheet &sheet)
{
    Page page(sheet);
    add_zone(page, {0, 0, sheet.width(), sheet.height()}, FM_BRAILLE);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    return page.text();
}

} // namespace

TEST_CASE("Braille becomes text, contracted or not, in any size, and without the other side of the paper")
{
    start_library();
    const std::vector<std::u32string> contracted = {U"⠠⠮⠀⠡⠝⠀⠅⠝⠑⠺⠀⠞⠀⠠⠃⠗⠇⠂⠀⠱⠀⠴⠀⠔⠧⠢⠞⠫", U"⠔⠀⠼⠁⠓⠃⠙⠂⠀⠉⠀⠆⠀⠗⠂⠙⠀⠃⠽⠀⠞⠳⠡⠲"},
                                      plain = {U"⠠⠃⠗⠁⠊⠇⠇⠑⠀⠊⠎⠀⠗⠑⠁⠙⠀⠃⠽⠀⠞⠕⠥⠉⠓⠂", U"⠁⠀⠉⠁⠃"};
    const std::string contractedText =
                          "The children knew that Braille, which was invented in 1824, can be read by touch.",
                      plainText = "Braille is read by touch, a cab";
    for (const Embossed &how :
         {Embossed{300, 0, false}, {150, 0, false}, {100, 0, false}, {200, 0.02, false}, {300, 0, true}}) {
        CAPTURE(how.resolution);
        CAPTURE(how.slope);
        CAPTURE(how.otherSide);
        CHECK(read(emboss(contracted, how)) == contractedText);
        CHECK(read(emboss(plain, how)) == plainText);
    }
    Sheet printed(2400, 300, 300);
    printed.font(DEJAVU + "DejaVuSans.ttf", 16);
    printed.write(plain[0] + U"\u2800" + plain[1]);
    CHECK(read(printed) == plainText);
}

TEST_CASE("Braille lines whose dots leave a row free, and dots at the paper's edge, are read")
{
    start_library();
    CHECK(read(emboss({U"⠃⠗⠁⠊⠇⠇⠑", U"⠭⠭", U"⠍⠥⠍", U"⠗⠑⠁⠙"}, {200, 0, false})) == "braille xx mum read");
    CHECK(read(emboss({U"⠍⠥⠍", U"⠭⠭"}, {200, 0, false})) == "mum xx");

    const Sheet wide = emboss({U"⠗⠑⠁⠙⠀⠃⠽⠀⠞⠕⠥⠉⠓"}, {200, 0, false});
    RECT ink = {wide.width(), wide.height(), 0, 0};
    for (int y = 0; y < wide.height(); ++y)
        for (int x = 0; x < wide.width(); ++x)
            if (wide.is_black(x, y))
                ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1), y + 1};
    Sheet cropped(ink.right - ink.left, ink.bottom - ink.top, 200);
    for (int y = ink.top; y < ink.bottom; ++y)
        for (int x = ink.left; x < ink.right; ++x)
            if (wide.is_black(x, y))
                cropped.rule(x - ink.left, y - ink.top, 1, 1);
    CHECK(read(cropped) == "read by touch");
}
