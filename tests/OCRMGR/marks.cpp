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

TEST_CASE("cells of a table give a sign each, though several of them make a square")
{
    start_library();
    for (const int width : {75, 95, 150}) {
        CAPTURE(width);
        constexpr int HEIGHT = 50;
        Sheet sheet(3 * width + 100, 4 * HEIGHT + 100, 300);
        for (int i = 0; i < 12; ++i) {
            const int left = 50 + i % 3 * width, top = 50 + i / 3 * HEIGHT;
            frame(sheet, {left, top, left + width + 3, top + HEIGHT + 3}, 3);
            if (i % 5 == 1)
                stroke(sheet, {{left + 22, top + 25}, {left + 32, top + 42}, {left + 54, top + 8}}, 5);
        }
        Page page(sheet);
        add_zone(page, {20, 20, sheet.width() - 20, sheet.height() - 20}, FM_OMR);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "010 000 100 001");
    }
}

TEST_CASE("round fields and brackets give a sign each, whether somebody marked none of them or all")
{
    start_library();
    constexpr int WIDTH = 60, HEIGHT = 44;
    const auto ring = [](double power) {
        std::vector<POINT> points;
        const auto bent = [&](double part) { return std::copysign(std::pow(std::abs(part), power), part); };
        for (int i = 0; i <= 60; ++i)
            points.push_back({int(std::lround(WIDTH / 2 * (1 + bent(std::cos(i * M_PI / 30))))),
                              int(std::lround(HEIGHT / 2 * (1 + bent(std::sin(i * M_PI / 30)))))});
        return points;
    };
    const struct {
        const char *what;
        std::vector<std::vector<POINT>> outline;
    } shapes[] = {{"oval", {ring(1)}},
                  {"with round corners", {ring(0.5)}},
                  {"brackets",
                   {{{10, 0}, {0, 0}, {0, HEIGHT}, {10, HEIGHT}},
                    {{WIDTH - 10, 0}, {WIDTH, 0}, {WIDTH, HEIGHT}, {WIDTH - 10, HEIGHT}}}}};
    const std::vector<POINT> tick = {{15, 20}, {28, 38}, {70, -12}},
                             cross = {{-4, -6}, {64, 50}, {30, 22}, {64, -6}, {-4, 50}};
    std::vector<POINT> filling;
    for (int y = 2; y < HEIGHT; y += 3)
        filling.push_back({y % 2 ? 4 : WIDTH - 4, y});
    const std::vector<POINT> *const marks[2][5] = {{nullptr, &tick, nullptr, &cross, &filling},
                                                   {&cross, &filling, &tick, &tick, &filling}};
    for (const auto &shape : shapes) {
        CAPTURE(shape.what);
        Sheet sheet(1000, 400, 300);
        const auto draw = [&](std::vector<POINT> points, int left, int top, int width) {
            for (POINT &point : points)
                point = {left + point.x, top + point.y};
            stroke(sheet, points, width);
        };
        for (int row = 0; row < 2; ++row)
            for (int i = 0; i < 5; ++i) {
                for (const std::vector<POINT> &line : shape.outline)
                    draw(line, 100 + 160 * i, 80 + 160 * row, 3);
                if (marks[row][i])
                    draw(*marks[row][i], 100 + 160 * i, 80 + 160 * row, 5);
            }
        Page page(sheet);
        add_zone(page, {50, 50, 950, 150}, FM_OMR);
        add_zone(page, {50, 210, 950, 310}, FM_OMR);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == "01011 11111");
    }
}
