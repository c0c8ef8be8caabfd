// The filters of black-and-white pages beside slow versions that look at one pixel after the other.

#include <doctest/doctest.h>
#include <functional>

#include "IMG/pages.h"
#include "ImgProc/page_for_reading.h"
#include "imgapi.h"
#include "imgproc.h"
#include "set_text.h"

namespace {

// What lies beyond the page's edges.
enum class Outside { White, Repeat, Column };

bool pixel(const Bitmap &page, int x, int y, Outside outside)
{
    if (outside == Outside::Repeat) { // the last line and the last pixel again, white before the first
        y = std::min(y, page.height - 1);
        x = std::min(x, page.width - 1);
    }
    if (outside == Outside::Column && x >= 0 && x < page.width && (y < 0 || y >= page.height))
        return true;
    return x >= 0 && y >= 0 && x < page.width && y < page.height && page.black(x, y);
}

// The pixel and its neighbours, upper left first.
int neighbourhood(const Bitmap &page, int x, int y, Outside outside)
{
    int code = 0;
    for (int dy = -1; dy <= 1; ++dy)
        for (int dx = -1; dx <= 1; ++dx)
            code = code << 1 | int(pixel(page, x + dx, y + dy, outside));
    return code;
}

using Rule9 = std::function<bool(int code)>;

bool all(int code, std::initializer_list<int> bits)
{
    return std::all_of(bits.begin(), bits.end(), [code](int bit) { return code >> bit & 1; });
}
bool is_thin(int code)
{
    return all(code, {4}) && !all(code, {7, 6, 4, 3, 1, 0}) && !all(code, {8, 7, 5, 4, 2, 1}) &&
           !all(code, {5, 4, 3, 2, 1, 0}) && !all(code, {8, 7, 6, 5, 4, 3});
}
bool is_corner(int code) { return all(code, {4, 3, 1, 0}); }
bool in_square(int code)
{
    return all(code, {8, 7, 5, 4}) || all(code, {7, 6, 4, 3}) || all(code, {5, 4, 2, 1}) || all(code, {4, 3, 1, 0});
}
bool is_inner(int code) { return code == 511; }

Bitmap filtered(const Bitmap &page, const Rule9 &rule, Outside outside, const std::function<bool(int, int)> &where)
{
    Bitmap result(page.width, page.height);
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x)
            if (where(x, y) ? rule(neighbourhood(page, x, y, outside)) : page.black(x, y))
                result.set(x, y);
    return result;
}

bool everywhere(int, int) { return true; }

// A map with random classes and flags.
Bitmap block_map(std::mt19937 &random, const Bitmap &page)
{
    Bitmap map((page.width + 7) / 8, (page.height + 7) / 8, 8);
    for (uint8_t &block : map.bits)
        block = uint8_t(std::array{0, 1, 2, 128, 192, 3}[random() % 6]);
    return map;
}

constexpr int SIZES[][2] = {{3, 3}, {7, 20}, {8, 9}, {63, 17}, {64, 16}, {65, 25}, {200, 40}, {130, 8}};

} // namespace

TEST_CASE("whole pages: erosion, dilation, any table")
{
    std::mt19937 random(3);
    uint8_t table[512];
    for (uint8_t &entry : table)
        entry = random() % 2 ? 255 : 0;
    const struct {
        std::string name;
        std::function<ZOVERR(HIMG)> filter;
        Rule9 rule;
        Outside outside;
    } cases[] = {
        {"erosion 4", ImgErosion4,
         [](int code) {
             return all(code, {7, 5, 4, 3, 1});
         },
         Outside::White},
        {"erosion 8", ImgErosion8, is_inner, Outside::White},
        {"dilation 4", ImgDilatation4, [](int code) { return (code & 0b010111010) != 0; }, Outside::White},
        {"dilation 8", ImgDilatation8, [](int code) { return code != 0; }, Outside::White},
        {"table", [&](HIMG image) { return ImgCustomFilt9(image, table); }, [&](int code) { return table[code] != 0; },
         Outside::Repeat},
    };
    for (const auto &c : cases)
        for (const auto &[width, height] : SIZES) {
            CAPTURE(c.name);
            CAPTURE(width);
            const Bitmap page = noise(random, width, height, c.name.starts_with("e") ? 0.9 : 0.3);
            CImage image;
            fill_page(image, page);
            REQUIRE(c.filter(image.Handle()) == ZOV_OK);
            CHECK(bitmap_of(image).bits == filtered(page, c.rule, c.outside, everywhere).bits);
        }
}

TEST_CASE("noisy blocks are filtered by their class, with and without a mask")
{
    std::mt19937 random(4);
    const struct {
        std::string name;
        ZOVERR (*filter)(CImage *, CImage *, CImage *);
        Rule9 rule;
        int blockClass;
        Outside outside;
        bool blackens; // the page, when a mask takes the result
    } cases[] = {
        {"light erosion", Erosion3, is_corner, 1, Outside::Repeat, true},
        {"light opening", BlockFilt, in_square, 1, Outside::Repeat, true},
        {"strong erosion", Erosion8, is_inner, 2, Outside::Column, false},
    };
    for (const auto &c : cases)
        for (const auto &[width, height] : SIZES) {
            CAPTURE(c.name);
            CAPTURE(width);
            const Bitmap page = noise(random, width, height, 0.8), map = block_map(random, page);
            auto chosen = [&](int x, int y) { return map.line(y / 8)[x / 8] == c.blockClass; };
            const Bitmap expected = filtered(page, c.rule, c.outside, chosen);
            CImage image, blocks, mask;
            fill_page(blocks, map, 8);
            fill_page(image, page);
            REQUIRE(c.filter(&blocks, &image, nullptr) == ZOV_OK);
            CHECK(bitmap_of(image).bits == expected.bits);

            fill_page(image, page);
            fill_page(mask, page);
            REQUIRE(c.filter(&blocks, &image, &mask) == ZOV_OK);
            const Bitmap after = bitmap_of(image), lost = bitmap_of(mask);
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x) {
                    const int block = map.line(y / 8)[x / 8];
                    CHECK(after.black(x, y) == (chosen(x, y) && c.blackens ? true : expected.black(x, y)));
                    CHECK(lost.black(x, y) == (chosen(x, y) ? !expected.black(x, y)
                                               : block      ? page.black(x, y)
                                                            : false));
                }
        }
}

TEST_CASE("flagged blocks count their thin pixels")
{
    std::mt19937 random(5);
    for (const auto &[width, height] : SIZES) {
        const Bitmap page = noise(random, width, height, 0.5);
        Bitmap map = block_map(random, page);
        map.bits[0] = 128;
        CImage image, blocks;
        fill_page(image, page);
        fill_page(blocks, map, 8);
        int32_t nothing = 1;
        REQUIRE(Speckle6(&blocks, &image, nothing) == ZOV_OK);
        CHECK(nothing == 0);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (uint8_t &block = map.line(y / 8)[x / 8]; block >= 128)
                    block = uint8_t(block + is_thin(neighbourhood(page, x, y, Outside::Repeat)));
        CHECK(bitmap_of(blocks).bits == map.bits);
    }
}

TEST_CASE("specks and dither mark their blocks")
{
    // In a page of 64 by 64 pixels: what is drawn, and the byte of the block at (3, 3) afterwards.
    const struct {
        std::string name;
        std::vector<std::string> ink;
        int mark;
    } cases[] = {
        {"dot", {"#"}, 1},
        {"diagonal pair", {"#.", ".#"}, 1},
        {"square", {"##", "##"}, 1},
        {"three in a row", {"###"}, 0},
        {"corner of five", {"##.", "##.", "..#"}, 1},
        {"checkerboard",
         {"#.#.#.#.", ".#.#.#.#", "#.#.#.#.", ".#.#.#.#", "#.#.#.#.", ".#.#.#.#", "#.#.#.#.", ".#.#.#.#"},
         65},
        {"solid", {"########", "########", "########", "########", "########", "########", "########", "########"}, 0},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        Bitmap page(64, 64);
        const Bitmap ink(c.ink);
        const int inset = ink.width == 8 ? 0 : 2;
        for (int y = 0; y < ink.height; ++y)
            for (int x = 0; x < ink.width; ++x)
                if (ink.black(x, y))
                    page.set(24 + inset + x, 24 + inset + y);
        CImage image, map;
        fill_page(image, page);
        fill_page(map, Bitmap(80, 8, 8), 8); // wider than the page needs
        REQUIRE(Speckle44(&map, &image) == ZOV_OK);
        CHECK(int(bitmap_of(map).line(3)[3]) == c.mark);
    }
}

TEST_CASE("strong opening keeps what a 3 by 3 square fits into")
{
    std::mt19937 random(7);
    for (const auto &[width, height] : {std::pair{9, 9}, {64, 30}, {131, 41}}) {
        const Bitmap page = noise(random, width, height, 0.9), map = block_map(random, page);
        const Bitmap eroded = filtered(page, is_inner, Outside::Column, everywhere);
        const Bitmap opened = filtered(
            eroded, [](int code) { return code != 0; }, Outside::White, everywhere);
        CImage image, blocks;
        fill_page(image, page);
        fill_page(blocks, map, 8);
        REQUIRE(EroDil8(&blocks, &image, nullptr) == ZOV_OK);
        const Bitmap after = bitmap_of(image);
        for (int y = 3; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const bool changes = map.line(y / 8)[x / 8] == 2 && x / 8 > 0 && x / 8 < (width - 1) / 8;
                CHECK(after.black(x, y) == (changes ? opened : page).black(x, y));
            }
    }
}

TEST_CASE("block maps: lone marks fall away, areas are flagged and grow")
{
    CImage image;
    auto run = [&](ZOVERR (*step)(CImage *), int size, std::vector<POINT> blocks, uint8_t value) {
        Bitmap map(size, size, 8);
        for (const POINT &block : blocks)
            map.line(block.y)[block.x] = value;
        fill_page(image, map, 8);
        REQUIRE(step(&image) == ZOV_OK);
        return bitmap_of(image);
    };
    const std::vector<POINT> square = {{3, 3}, {4, 3}, {5, 3}, {3, 4}, {4, 4}, {5, 4}, {3, 5}, {4, 5}, {5, 5}};
    const Bitmap majority = run(Median3GrayBW, 8, square, 1 | 64);
    CHECK(majority.line(4)[4] == (128 | 64));
    CHECK(majority.line(4)[3] == (128 | 64)); // six of nine
    CHECK(majority.line(3)[3] == 64);         // four of nine
    CHECK(run(Median3GrayBW, 8, {{4, 4}}, 1).line(4)[4] == 0);
    CHECK(run(Median3GrayBW, 8, {{4, 0}, {3, 0}, {3, 1}, {4, 1}}, 1).line(0)[4] == 128); // four suffice at the top

    CHECK(run(Median5GrayBW, 9, square, 1).line(4)[4] == 0); // nine of 25
    std::vector<POINT> wide = square;
    for (int x = 2; x < 6; ++x)
        wide.push_back({x, 2});
    CHECK(run(Median5GrayBW, 9, wide, 1).line(4)[4] == 128);

    const Bitmap grown = run(Dilatation8GrayBW, 8, {{4, 4}}, 128);
    CHECK(grown.line(3)[5] == 128);
    CHECK(grown.line(2)[4] == 0);
}

TEST_CASE("despeckling cleans a dithered patch and leaves text alone")
{
    const PixPtr text = set_text(1200, 1400);
    const Bitmap clean = from_pix(text.get());
    CImage image, *map = nullptr;
    fill_page(image, clean);
    REQUIRE(Despeckle(&image, &map) == ZOV_OK);
    CHECK(map == nullptr);
    CHECK(bitmap_of(image).bits == clean.bits);

    Bitmap dirty = clean;
    std::mt19937 random(6);
    for (int y = 700; y < 1100; ++y)
        for (int x = 0; x < 1200; ++x)
            if (random() % 8 == 0)
                dirty.set(x, y);
    fill_page(image, dirty);
    REQUIRE(Despeckle(&image, &map) == ZOV_OK);
    REQUIRE(map != nullptr);
    delete map;
    const Bitmap result = bitmap_of(image);
    int changedText = 0, noiseLeft = 0;
    for (int y = 0; y < 1400; ++y)
        for (int x = 0; x < 1200; ++x) {
            changedText += (y < 600 || y > 1200) && result.black(x, y) != clean.black(x, y);
            noiseLeft += y >= 720 && y < 1080 && result.black(x, y) && !clean.black(x, y);
        }
    CHECK(changedText == 0);
    CHECK(noiseLeft < 360 * 1200 / 8 / 10);

    fill_page(image, dirty);
    CHECK(Despeckle(image.Handle()) == ZOV_OK);
    const Bitmap whole = bitmap_of(image);
    int ink = 0, lost = 0;
    noiseLeft = 0;
    for (int y = 720; y < 1080; ++y)
        for (int x = 0; x < 1200; ++x) {
            ink += clean.black(x, y);
            lost += clean.black(x, y) && !whole.black(x, y);
            noiseLeft += whole.black(x, y) && !clean.black(x, y);
        }
    CHECK(lost < ink / 20);
    CHECK(noiseLeft < 360 * 1200 / 8 / 10);
}

TEST_CASE("filters refuse other depths and handles that are none")
{
    CImage grey, bits;
    fill_page(grey, Bitmap(16, 16, 8), 8);
    fill_page(bits, Bitmap(16, 16));
    int32_t nothing;
    CImage *map;
    CHECK(ImgErosion8(grey.Handle()) == ZOV_IMG_DEPTH);
    CHECK(Median3GrayBW(&bits) == ZOV_IMG_DEPTH);
    CHECK(Speckle6(&bits, &bits, nothing) == ZOV_IMG_DEPTH);
    CHECK(Despeckle(&grey, &map) == ZOV_IMG_DEPTH);
    CHECK(Despeckle(HIMG(nullptr)) == ZOV_IMG_HANDLE);
    CHECK(ImgDilatation4(HIMG(&nothing)) == ZOV_IMG_HANDLE);
}

TEST_CASE("dust is cleared where it covers the page, dots beside print stay")
{
    constexpr int WIDTH = 900, HEIGHT = 1200, PRINT_END = 600;
    std::mt19937 random(5);
    const Bitmap text = text_like(random, WIDTH, PRINT_END);
    const auto pageWithSpecks = [&](int end, int size) {
        Bitmap page(WIDTH, HEIGHT);
        for (int y = 0; y < PRINT_END; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (text.black(x, y))
                    page.set(x, y);
        for (int top = 35; top < end; top += 50) // between the lines
            for (int left = 10 + int(random() % 20); left < WIDTH - 3; left += 30)
                for (int i = 0; i < size * size; ++i)
                    page.set(left + i % size, top + 8 + i / size);
        return page;
    };
    const struct {
        int end, resolution, size; // of the specks
    } cases[] = {{HEIGHT, 300, 3}, {PRINT_END, 300, 3}, {HEIGHT, 200, 2}, {PRINT_END, 200, 2}};
    for (const auto &c : cases) {
        CAPTURE(c.end);
        CAPTURE(c.resolution);
        const Bitmap page = pageWithSpecks(c.end, c.size), clean = pageWithSpecks(0, c.size);
        CImage image;
        fill_page(image, page, 1, c.resolution);
        REQUIRE(ClearDust(&image) == ZOV_OK);
        CHECK(bitmap_of(image).bits == (c.end == HEIGHT ? clean : page).bits);
    }
}

TEST_CASE("points, commas and the dots of letters are no dust")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200;
    const PixPtr text = set_text(WIDTH, HEIGHT);
    Bitmap page = from_pix(text.get());
    const Bitmap clean = page;
    std::mt19937 random(5);
    for (int i = 0; i < 1500; ++i) {
        const int x = int(random() % (WIDTH - 3)), y = int(random() % (HEIGHT - 3)), size = 1 + int(random() % 3);
        for (int k = 0; k < size * size; ++k)
            page.set(x + k % size, y + k / size);
    }
    CImage image;
    fill_page(image, page);
    REQUIRE(ClearDust(&image) == ZOV_OK);
    const Bitmap cleaned = bitmap_of(image);
    int lost = 0, dust = 0;
    for (int y = 0; y < HEIGHT; ++y)
        for (int x = 0; x < WIDTH; ++x) {
            lost += clean.black(x, y) && !cleaned.black(x, y);
            dust += cleaned.black(x, y) && !clean.black(x, y);
        }
    CHECK(lost == 0);
    CHECK(dust < 1500);
}

TEST_CASE("letters that were scanned too light get whole again, common ones and dots stay as they are")
{
    constexpr int WIDTH = 1600, HEIGHT = 2200;
    const PixPtr text = set_text(WIDTH, HEIGHT);
    const PixPtr light(pixCreateTemplate(text.get())); // nothing is left but upright strokes
    for (int y = 100; y < HEIGHT - 100; y += 50)
        for (int x = 100; x < WIDTH - 100; x += 39)
            pixRasterop(light.get(), x, y, 1 + x % 2, 24, PIX_SET, nullptr, 0, 0);
    const PixPtr whole(pixDilateBrick(nullptr, light.get(), 3, 3));
    const PixPtr grey(pixCreate(WIDTH, HEIGHT, 8));
    pixSetAllArbitrary(grey.get(), 150);
    const PixPtr dots(pixDitherToBinary(grey.get()));
    struct Page {
        Pix *page, *wanted;
        int resolution = 300;
    };
    for (const auto &[page, wanted, resolution] :
         {Page{light.get(), whole.get()},
          {text.get(), text.get()},
          {dots.get(), dots.get()},
          {light.get(), light.get(), 200}}) { // in coarse scans common strokes are as thin
        CAPTURE(resolution);
        CImage image;
        REQUIRE(image.Create({WIDTH, HEIGHT}, {resolution, resolution}, 1));
        REQUIRE(image.CopyRect(nullptr, image_of(page).get(), nullptr, IMG_STRETCH_DELETE));
        CHECK(ThickenThinStrokes(&image) == ZOV_OK);
        l_int32 same = 0;
        pixEqual(to_pix(bitmap_of(image)).get(), wanted, &same);
        CHECK(same);
    }
}
