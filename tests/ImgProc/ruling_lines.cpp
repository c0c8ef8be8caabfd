// Ruling lines and boxes of a drawn form.

#include <doctest/doctest.h>

#include "IMG/pages.h"
#include "ImgProc/rules/pale_rules.h"
#include "imgapi.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

constexpr int DPI = 300, WIDTH = 2000, HEIGHT = 2400;

// A bar from one point to another, its upper (or left) edge on them; every period begins with `ink` pixels.
struct Stroke {
    int x1, y1, x2, y2, thickness, period = 0, ink = 0;
};

void draw(Bitmap &page, const Stroke &stroke)
{
    const int dx = stroke.x2 - stroke.x1, dy = stroke.y2 - stroke.y1, length = std::max(dx, dy);
    for (int i = 0; i < length; ++i)
        for (int t = 0; t < stroke.thickness; ++t)
            if (!stroke.period || i % stroke.period < stroke.ink)
                dx > dy ? page.set(stroke.x1 + i, stroke.y1 + dy * i / length + t)
                        : page.set(stroke.x1 + dx * i / length + t, stroke.y1 + i);
}

std::vector<tagZOVLINE> search(CImage &image, bool vertical, const RECT *area = nullptr)
{
    tagZOVLINE *lines = nullptr;
    int32_t count = -1;
    REQUIRE(ImgSearchLine(&image, area, vertical, &lines, &count, DPI / 5, INT32_MAX, DPI / 5, 25) == ZOV_OK);
    std::vector<tagZOVLINE> result(lines, lines + count);
    ZovMemFree(lines);
    return result;
}

std::vector<tagZOVBOX> boxes_of(CImage &image, const std::vector<tagZOVLINE> &horizontal,
                                const std::vector<tagZOVLINE> &vertical)
{
    tagZOVBOX *boxes = nullptr;
    int32_t count = -1;
    REQUIRE(ImgSearchRect(&image, horizontal.data(), int32_t(horizontal.size()), vertical.data(),
                          int32_t(vertical.size()), &boxes, &count, DPI, DPI) == ZOV_OK);
    std::vector<tagZOVBOX> result(boxes, boxes + count);
    ZovMemFree(boxes);
    return result;
}

bool near(int a, int b, int tolerance = 3) { return std::abs(a - b) <= tolerance; }

} // namespace

TEST_CASE("strokes are ruling lines when they are straight, thin and nearly level")
{
    const struct {
        std::string name;
        Stroke stroke;
        bool found;
    } cases[] = {
        {"thin", {300, 500, 900, 500, 3}, true},
        {"a hair", {300, 500, 900, 500, 1}, true},
        {"thick", {300, 500, 900, 500, 25}, true},
        {"short", {300, 500, 370, 500, 4}, true},
        {"slanted", {300, 500, 1300, 520, 4}, true},
        {"slanted over the whole page", {10, 500, 1990, 522, 4}, true},
        {"dashed with small gaps", {300, 500, 1100, 500, 4, 30, 26}, true},
        {"broken once", {300, 500, 1110, 500, 4, 407, 397}, true},
        {"too short", {300, 500, 350, 500, 4}, false},
        {"too thick", {300, 500, 900, 500, 70}, false},
        {"too steep", {300, 500, 900, 524, 4}, false},
        {"at the page's edge", {300, 2, 1300, 2, 3}, false},
    };
    for (bool vertical : {false, true})
        for (const auto &c : cases) {
            CAPTURE(c.name);
            CAPTURE(vertical);
            const Stroke &s = c.stroke;
            Bitmap page(WIDTH, HEIGHT);
            draw(page, vertical ? Stroke{s.y1, s.x1, s.y2, s.x2, s.thickness, s.period, s.ink} : s);
            CImage image;
            fill_page(image, page);
            const std::vector<tagZOVLINE> lines = search(image, vertical);
            REQUIRE(lines.size() == size_t(c.found));
            CHECK(search(image, !vertical).empty());
            if (!c.found)
                continue;
            tagZOVLINE line = lines[0];
            if (vertical) {
                std::swap(line.x1, line.y1);
                std::swap(line.x2, line.y2);
            }
            CHECK(near(line.x1, s.x1));
            CHECK(near(line.x2, s.x2, 10)); // the last dash may end earlier
            CHECK(near(line.y1, s.y1 + s.thickness / 2, 1));
            CHECK(near(line.y2, s.y2 + s.thickness / 2, 1));
            CHECK(near(line.thickness, s.thickness, 1));
        }
}

TEST_CASE("pieces of a line join over whatever distance a host allows")
{
    Bitmap page(WIDTH, HEIGHT);
    draw(page, {200, 300, 1970, 300, 4, 300, 270});
    CImage image;
    fill_page(image, page);
    for (const int joining : {100, INT32_MAX}) {
        tagZOVLINE *lines = nullptr;
        int32_t count = 0;
        REQUIRE(ImgSearchLine2(&image, nullptr, 0, &lines, &count, DPI / 5, -1, DPI / 5, 25, joining) == ZOV_OK);
        CHECK(count == 1);
        ZovMemFree(lines);
    }
}

TEST_CASE("a coarse grey page is searched at twice its size and answers in its own pixels")
{
    Bitmap page(900, 700);
    draw(page, {100, 300, 500, 300, 4});
    draw(page, {100, 400, 125, 400, 4}); // too short here, long enough at twice the size
    const Bitmap grey = from_pix(PixPtr(pixConvert1To8(nullptr, to_pix(page).get(), 230, 30)).get());
    CImage image;
    REQUIRE(image.Create({900, 700}, {150, 150}, 8) == 1);
    {
        BitmapLock lock(&image);
        for (int y = 0; y < 700; ++y)
            std::copy_n(grey.line(y), 900, image.GetLineAddress(y));
    }
    tagZOVLINE *lines = nullptr;
    int32_t count = 0;
    REQUIRE(ImgSearchLine(&image, nullptr, 0, &lines, &count, 30, -1, 30, 25) == ZOV_OK);
    CHECK(image.GetEnhancementFactor() == 2);
    REQUIRE(count == 1);
    CHECK(near(lines[0].x1, 100));
    CHECK(near(lines[0].x2, 500));
    CHECK(near(lines[0].y1, 302, 1));
    CHECK(near(lines[0].thickness, 4, 1));
    ZovMemFree(lines);
}

TEST_CASE("thin grey lines are whole, and edges of shaded boxes and strokes of letters add none")
{
    CImage grey, black;
    REQUIRE(grey.Create({WIDTH, HEIGHT}, {DPI, DPI}, 8) == 1);
    REQUIRE(black.Create({WIDTH, HEIGHT}, {DPI, DPI}, 1) == 1);
    struct Box {
        RECT rect;
        int grey;
    };
    const Box boxes[] = {{{100, 200, 1800, 203}, 215}, // a line across, and one down
                         {{500, 203, 502, 900}, 215},
                         {{900, 1000, 1800, 1400}, 200}, // a shaded box
                         {{200, 1600, 204, 1660}, 60}};  // an l
    {
        const BitmapLock lock(&grey);
        for (int y = 0; y < HEIGHT; ++y)
            std::fill_n(grey.GetLineAddress(y), WIDTH, uint8_t(245));
        for (const auto &[r, level] : boxes)
            for (int y = r.top; y < r.bottom; ++y)
                std::fill(grey.GetLineAddress(y) + r.left, grey.GetLineAddress(y) + r.right, uint8_t(level));
    }
    const std::unique_ptr<CImage> whole =
        WithPaleRules(&black, PaleRules(black.Size(), black.Resolution(), &grey).get());
    REQUIRE(whole);
    const std::vector<tagZOVLINE> across = search(*whole, false), down = search(*whole, true);
    REQUIRE(across.size() == 1);
    REQUIRE(down.size() == 1);
    CHECK((near(across[0].x1, 100, 2) && near(across[0].x2, 1800, 2) && near(across[0].y1, 201, 2)));
    CHECK((near(down[0].y1, 203, 8) && near(down[0].y2, 900, 2) && near(down[0].x1, 501, 2)));
}

TEST_CASE("a form gives the boxes that were drawn, also with gaps")
{
    Bitmap page(WIDTH, HEIGHT);
    const Stroke strokes[] = {
        {200, 300, 1200, 300, 3},   {200, 300, 200, 800, 3},     {1200, 300, 1200, 803, 3},
        {200, 800, 1200, 800, 3},   {200, 1000, 600, 1000, 5},   {760, 1000, 1200, 1000, 5}, // a top with a gap
        {200, 1000, 200, 1500, 5},  {1200, 1000, 1200, 1505, 5}, {200, 1500, 1200, 1500, 5},
        {200, 1700, 1000, 1700, 3}, // alone
    };
    for (const Stroke &stroke : strokes)
        draw(page, stroke);
    CImage image;
    fill_page(image, page);
    const std::vector<tagZOVLINE> horizontal = search(image, false), vertical = search(image, true);
    CHECK(horizontal.size() == 6);
    CHECK(vertical.size() == 4);
    const std::vector<tagZOVBOX> boxes = boxes_of(image, horizontal, vertical);
    REQUIRE(boxes.size() >= 2);
    for (const tagZOVBOX &box : boxes) {
        const int top = box.rect.top < 900 ? 300 : 1000;
        CHECK(near(box.rect.left, 200, 4));
        CHECK(near(box.rect.right, 1200, 4));
        CHECK(near(box.rect.top, top, 4));
        CHECK(near(box.rect.bottom, top + 500, 4));
        CHECK(box.top.x2 - box.top.x1 > 980);
    }
    CHECK(boxes.front().rect.top != boxes.back().rect.top);

    const RECT upper = {0, 0, WIDTH, 900};
    CHECK(search(image, false, &upper).size() == 2);
    const RECT outside = {0, 0, WIDTH + 1, 900};
    tagZOVLINE *lines;
    int32_t count;
    CHECK(ImgSearchLine(&image, &outside, 0, &lines, &count, 60, -1, 60, 25) == ZOV_IMG_RECT);
    CHECK(lines == nullptr);
}

TEST_CASE("outlines that nearly close are mended")
{
    auto h = [](int x1, int x2, int y) { return tagZOVLINE{x1, y, x2, y, 0, 4, 0}; };
    auto v = [](int x, int y1, int y2) { return tagZOVLINE{x, y1, x, y2, 0, 4, 0}; };
    Bitmap page(WIDTH, HEIGHT);
    draw(page, {1194, 1000, 1194, 1140, 12}); // a short right side that no line covers
    CImage image;
    fill_page(image, page);
    const struct {
        std::string name;
        std::vector<tagZOVLINE> horizontal, vertical;
        size_t boxes;
    } cases[] = {
        {"closed", {h(200, 1200, 300), h(200, 1200, 800)}, {v(200, 300, 800), v(1200, 300, 800)}, 1},
        {"a corner left open", {h(200, 1200, 300), h(200, 1100, 800)}, {v(200, 300, 800), v(1200, 300, 700)}, 1},
        {"top in two pieces",
         {h(200, 600, 300), h(800, 1200, 300), h(200, 1200, 800)},
         {v(200, 300, 800), v(1200, 300, 800)},
         1},
        {"top with half of it missing",
         {h(200, 510, 300), h(890, 1200, 300), h(200, 1200, 800)},
         {v(200, 300, 800), v(1200, 300, 800)},
         0},
        {"no right side", {h(200, 1200, 300), h(200, 1200, 800)}, {v(200, 300, 800)}, 0},
        {"short right side in the image", {h(200, 1200, 1000), h(200, 1200, 1140)}, {v(200, 1000, 1140)}, 1},
        {"no lines", {}, {}, 0},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        tagZOVBOX *boxes = nullptr;
        int32_t count = -1;
        REQUIRE(ImgSearchRect(&image, c.horizontal.data(), int32_t(c.horizontal.size()), c.vertical.data(),
                              int32_t(c.vertical.size()), &boxes, &count, 100, 100) == ZOV_OK);
        CHECK(size_t(count) == c.boxes);
        CHECK((boxes == nullptr) == (count == 0));
        if (count) {
            CHECK(boxes[0].rect.left == 200);
            CHECK(boxes[0].rect.right == 1200);
        }
        ZovMemFree(boxes);
    }
}

TEST_CASE("pixels along a segment, edges and outlines as lines")
{
    Bitmap page(400, 300);
    for (int y = 100; y < 200; ++y)
        draw(page, {50, y, 350, y, 1});
    CImage image;
    fill_page(image, page);
    uint8_t *pixels = nullptr;
    int32_t count = 0;
    REQUIRE(ImgReadLine(&image, 40, 97, 50, 100, &pixels, &count) == 1);
    REQUIRE(count == 11);
    CHECK(pixels[9] == 0);
    CHECK(pixels[10] == 255);
    ZovMemFree(pixels);
    CHECK(ImgReadLine(&image, 5, 5, 5, 5, &pixels, &count) == 0);
    CHECK(ImgReadLine(&image, 5, 5, 400, 5, &pixels, &count) == 0);
    CHECK(GetImgErrorCode() == ZOV_PARAMETER);

    tagZOVLINE *lines = nullptr;
    const RECT rect = {60, 50, 340, 250};
    iranykodokt(&image, &rect, &lines, &count);
    REQUIRE(count == 1);
    CHECK(lines[0].y1 == 100);
    CHECK(near(lines[0].x1, 60));
    CHECK(near(lines[0].x2, 340));
    ZovMemFree(lines);

    vonalt(&image, 200, 150, &lines, &count);
    REQUIRE(count >= 4); // a rectangle, its corners perhaps cut
    int longest = 0;
    for (int i = 0; i < count; ++i)
        longest = std::max(longest, std::abs(lines[i].x2 - lines[i].x1));
    CHECK(near(longest, 300, 10));
    ZovMemFree(lines);
    vonalt(&image, 10, 10, &lines, &count);
    CHECK(count == 0);
}
