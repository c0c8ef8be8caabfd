// Marks on forms: what people do to a box, and what the next box does to it.
#include "forms.h"
#include "ocr.h"

namespace {

constexpr int SIDE = 50; // 4 mm at 300 dpi

struct Mark {
    const char *what;
    std::vector<POINT> pen; // relative to the box
    char answers[4];        // usual; less sensitive; filled is empty
};

const std::vector<POINT> SCRIBBLE = [] {
    std::vector<POINT> points;
    for (int y = 2; y < SIDE; y += 4)
        points.push_back({y % 8 == 2 ? -6 : SIDE + 6, y});
    return points;
}();

const Mark MARKS[] = {
    {"empty", {}, "000"},
    {"ticked", {{10, 25}, {20, 42}, {42, 8}}, "111"},
    {"ticked beyond the frame", {{5, 20}, {20, 45}, {75, -25}}, "111"},
    {"crossed", {{6, 6}, {44, 44}, {25, 25}, {44, 6}, {6, 44}}, "111"},
    {"scratched out", SCRIBBLE, "110"},
    {"touched by the next mark", {{-30, 60}, {7, 40}, {-20, 30}}, "000"},
    {"specked", {{12, 12}, {13, 12}}, "000"},
    {"lightly marked", {{20, 25}, {32, 25}}, "101"},
};

// Boxes side by side, with as much space between them.
std::string read(int32_t frames, uint32_t fill, int32_t sensitivity, bool together, bool drawn)
{
    Sheet sheet(2 * SIDE * int(std::size(MARKS)) + 100, 200, 300);
    for (size_t i = 0; i < std::size(MARKS); ++i) {
        const int left = 50 + 2 * SIDE * int(i), top = 70;
        if (drawn)
            frame(sheet, {left, top, left + SIDE, top + SIDE}, 3);
        std::vector<POINT> pen = MARKS[i].pen;
        for (POINT &point : pen)
            point = {point.x + left, point.y + top};
        stroke(sheet, pen, 5);
    }
    Page page(sheet);
    if (together)
        add_zone(page, {20, 20, sheet.width() - 20, 180}, FM_OMR);
    for (size_t i = 0; !together && i < std::size(MARKS); ++i) {
        const int left = 50 + 2 * SIDE * int(i), margin = drawn ? 15 : 0;
        add_zone(page, {left - margin, 70 - margin, left + SIDE + margin, 70 + SIDE + margin}, FM_OMR);
    }
    OcrOmrSetParams(fill, uint32_t(frames), sensitivity);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    OcrOmrSetParams(0, 0, 0);
    std::string text;
    for (const LETTER &letter : page.letters())
        text += char(letter.code);
    return text;
}

std::string expected(int column)
{
    std::string text;
    for (const Mark &mark : MARKS)
        text += mark.answers[column];
    return text;
}

} // namespace

TEST_CASE("marks are told from empty boxes, whatever the pen did")
{
    start_library();
    CHECK(read(0, 0, 0, false, true) == expected(0));
    CHECK(read(0, 0, 0, true, true) == expected(0)); // one zone for all
    CHECK(read(0, 0, 2, false, true) == expected(1));
    CHECK(read(0, 1, 0, false, true) == expected(2));
    CHECK(read(1, 0, 0, false, false) == expected(0)); // printed in a colour that the scanner does not see
}

TEST_CASE("boxes of a form that lies askew are read line by line")
{
    start_library();
    Sheet sheet(1800, 300, 300);
    for (int line = 0; line < 2; ++line)
        for (int i = 0; i < 17; ++i) {
            const int left = 50 + 2 * SIDE * i, top = 110 - 3 * i + 80 * line;
            frame(sheet, {left, top, left + SIDE, top + SIDE}, 3);
            if (line == 0)
                stroke(sheet, {{left + 8, top + 8}, {left + 42, top + 42}}, 5);
        }
    Page page(sheet);
    add_zone(page, {0, 0, sheet.width(), sheet.height()}, FM_OMR);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK(page.text() == std::string(17, '1') + " " + std::string(17, '0'));
}
