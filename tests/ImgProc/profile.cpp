// The score of a line profile: text lines, pictures, single things.

#include <doctest/doctest.h>
#include <numeric>

#include "IMG/pages.h"
#include "imgapi.h"
#include "imgproc.h"

namespace {

constexpr int WIDTH = 1000, HEIGHT = 900; // at 300 dpi

// Bars of ink: first line, height, how much of the width they take (in tenths), striped like letters.
struct Bar {
    int top, height, share;
};

Bitmap bars(const std::vector<Bar> &list)
{
    Bitmap page(WIDTH, HEIGHT);
    for (const Bar &bar : list)
        for (int y = bar.top; y < bar.top + bar.height; ++y)
            for (int x = 0; x < WIDTH; ++x)
                if (x % 10 < bar.share)
                    page.set(x, y);
    return page;
}

std::vector<Bar> lines(int count, int height, int distance)
{
    std::vector<Bar> list;
    for (int i = 0; i < count; ++i)
        list.push_back({20 + i * distance, height, 4});
    return list;
}

} // namespace

TEST_CASE("text lines score high, pictures low")
{
    std::vector<Bar> ruled = lines(10, 30, 80);
    ruled.push_back({845, 20, 10});
    const struct {
        std::string name;
        std::vector<Bar> bars;
        int score, side, peaks;
    } cases[] = {
        {"ten even lines", lines(10, 30, 80), 5, PROFILE_PLAIN, 10},
        {"with a solid bar below", ruled, 5, PROFILE_PLAIN, 11},
        {"lines of many heights", {{20, 30, 4}, {100, 70, 4}, {250, 20, 4}, {330, 90, 4}}, 0, PROFILE_PLAIN, 4},
        {"one word", {{20, 30, 4}}, 1, PROFILE_PLAIN, 0},
        {"blank", {}, 0, PROFILE_EMPTY, 0},
        {"black", {{0, HEIGHT, 10}}, -5, PROFILE_PLAIN, 0},
        {"dark picture", {{0, HEIGHT, 8}}, -2, PROFILE_PLAIN, 0},
        {"light picture", {{0, HEIGHT, 4}}, -5, PROFILE_PLAIN, 0},
        {"tall lines", lines(5, 100, 170), 5, PROFILE_TALL_LINES, 5},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        CImage image;
        fill_page(image, bars(c.bars));
        std::vector<uint32_t> profile(HEIGHT);
        PEEK peaks[64];
        int32_t count = -1, side = -1;
        CHECK(HistAnal(&image, nullptr, profile.data(), peaks, 64, count, side) == c.score);
        CHECK(side == c.side);
        CHECK(count == c.peaks);
        if (!c.bars.empty())
            CHECK(profile[c.bars[0].top + 1] == uint32_t(WIDTH / 10 * c.bars[0].share));
        for (int i = 0; i < count; ++i) {
            CHECK(peaks[i].coreStart == c.bars[i].top);
            CHECK(peaks[i].coreEnd == c.bars[i].top + c.bars[i].height - 1);
        }
    }
}

TEST_CASE("counts of lines and columns of an area")
{
    std::mt19937 random(8);
    const Bitmap page = noise(random, 333, 600, 0.4);
    CImage image;
    for (const RECT &rect : {RECT{0, 0, 333, 600}, RECT{5, 10, 6, 400}, RECT{13, 599, 331, 600}}) {
        image.SetFormat(image.GetFormat() ^ IMG_FORMAT_BOTTOMUP);
        fill_page(image, page);
        std::vector<uint16_t> rows(rect.bottom - rect.top), columns(rect.right - rect.left);
        std::vector<uint16_t> expectedRows(rows.size()), expectedColumns(columns.size());
        for (int y = rect.top; y < rect.bottom; ++y)
            for (int x = rect.left; x < rect.right; ++x)
                if (page.black(x, y)) {
                    ++expectedRows[y - rect.top];
                    ++expectedColumns[x - rect.left];
                }
        REQUIRE(ImageLineHist(&image, &rect, rows.data()) == ZOV_OK);
        REQUIRE(ImageRowHist(&image, &rect, columns.data()) == ZOV_OK);
        CHECK(rows == expectedRows);
        CHECK(columns == expectedColumns);
        uint32_t histogram[2];
        REQUIRE(ImageHistogram(&image, &rect, histogram) == 1);
        CHECK(histogram[1] == std::accumulate(rows.begin(), rows.end(), 0u));
        CHECK(histogram[0] + histogram[1] == rows.size() * columns.size());
    }
    const RECT outside = {0, 0, 334, 600};
    uint16_t count;
    CHECK(ImageLineHist(&image, &outside, &count) == ZOV_IMG_RECT);
}
