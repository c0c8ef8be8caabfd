// Runs, counts, spans and neighbourhoods of 1-bit bitmaps.
#include <algorithm>
#include <doctest/doctest.h>

#include "bitmaps.h"
#include "qvkit/kernels.h"

static bool operator==(const RUN &a, const RUN &b) { return a.start == b.start && a.end == b.end; }

namespace {

std::vector<RUN> runs_by_pixel(const Bitmap &bitmap, int x0, int x1, bool black)
{
    std::vector<RUN> runs;
    for (int x = x0; x < x1; x++) {
        if (bitmap.black(x, 0) != black)
            continue;
        if (x > x0 && bitmap.black(x - 1, 0) == black)
            runs.back().end++;
        else
            runs.push_back({x, x + 1});
    }
    return runs;
}

uint8_t byte_of(const char *pixels)
{
    uint8_t byte = 0;
    while (*pixels)
        byte = uint8_t(byte << 1 | (*pixels++ != '.'));
    return byte;
}

} // namespace

TEST_CASE("runs and single searches find what a look at each pixel finds")
{
    std::mt19937 random(1);
    for (int round = 0; round < 3000; round++) {
        int width = 1 + int(random() % 200);
        Bitmap line = noise(random, width, 1, std::vector{0.02, 0.5, 0.98, 1.0}[round % 4]);
        int x0 = int(random() % width), x1 = x0 + int(random() % (width - x0 + 1));
        for (bool black : {true, false}) {
            auto expected = runs_by_pixel(line, x0, x1, black);
            int capacity = int(expected.size()) + 1;
            auto find = black ? GetLineRuns : GetWhiteLineRuns;
            std::vector<RUN> runs(capacity);
            REQUIRE(find(line.line(0), runs.data(), capacity, x0, x1) == capacity - 1);
            REQUIRE(runs.back() == RUN{-1, -1});
            runs.pop_back();
            REQUIRE(runs == expected);
            if (capacity > 1)
                REQUIRE(find(line.line(0), runs.data(), capacity - 1, x0, x1) == -1);

            int next = x0;
            while (next < x1 && line.black(next, 0) != black)
                next++;
            REQUIRE((black ? FindNextBlack : FindNextWhite)(line.line(0), x1, x0) == next);
        }
        int start = x0;
        while (start > 0 && line.black(start - 1, 0))
            start--;
        REQUIRE(RunStartLeft(x0, 0, line.stride, line.line(0)) == start);
    }
}

TEST_CASE("runs with small gaps are joined, short ones dropped")
{
    Bitmap line({"XXXXX..XX...........XXXXXXXXXX...XXX...."});
    RUN runs[8];
    int32_t counts[16];
    REQUIRE(GetRuns(line.line(0), runs, 8, 0, 40, 2, 3, counts) == 2);
    CHECK(runs[0] == RUN{0, 9});
    CHECK(counts[0] == 1);
    CHECK(runs[1] == RUN{20, 30});
    CHECK(counts[2] == 0);
    CHECK(runs[2] == RUN{-1, -1});
}

TEST_CASE("spans between two marks")
{
    Bitmap marks(40, 1);
    marks.set(10, 0);
    marks.set(20, 0);
    CHECK(FindNextRun(marks.line(0), 40, 0) == RUN{10, 20});
    CHECK(Right2(marks.line(0), 10, 40) == 10 + 20 * 65536u);
    CHECK(Right2(marks.line(0), 11, 40) == 20 + 40 * 65536u);
    CHECK(Right2(marks.line(0), 21, 40) == 40 * 65537u);
}

TEST_CASE("counting, setting, inverting and clearing touch exactly their pixels")
{
    std::mt19937 random(2);
    for (int round = 0; round < 500; round++) {
        int width = 1 + int(random() % 150), height = 1 + int(random() % 5);
        const Bitmap before = noise(random, width, height, 0.4);
        RECT r;
        r.left = int(random() % width), r.right = r.left + 1 + int(random() % (width - r.left));
        r.top = int(random() % height), r.bottom = r.top + 1 + int(random() % (height - r.top));
        auto inside = [&](int x, int y) { return x >= r.left && x < r.right && y >= r.top && y < r.bottom; };

        Bitmap set = before, inverted = before, cleared = before;
        int w = r.right - r.left, h = r.bottom - r.top, count = 0;
        SetRectBits(set.bits.data(), set.stride, r.left, r.top, w, h);
        InvertRectBits(inverted.bits.data(), inverted.stride, r.left, r.top, w, h);
        SpanRecord span{r.left, r.right, 0, 0, 0};
        SpanMasks(&span);
        for (int y = r.top; y < r.bottom; y++)
            ClearSpan(&span, cleared.line(y));
        for (int y = 0; y < height; y++)
            for (int x = 0; x < before.stride * 8; x++) {
                bool black = before.black(x, y), in = inside(x, y);
                count += black && in;
                REQUIRE(set.black(x, y) == (black || in));
                REQUIRE(inverted.black(x, y) == (black != in));
                REQUIRE(cleared.black(x, y) == (black && !in));
            }
        REQUIRE(CountBlackPixels(BitCountTable, before.bits.data(), before.stride, r.left, r.top, w, h) == count);
    }
}

TEST_CASE("rectangles")
{
    const RECT a{0, 0, 10, 10}, inner{2, 2, 10, 8}, beside{10, 0, 20, 10}, empty{5, 5, 5, 9};
    RECT out;
    CHECK(RIntersectRect(&out, &a, &inner) == 1);
    CHECK(RectArea(&out) == 48);
    CHECK(RIntersectRect(&out, &a, &beside) == 0);
    CHECK((out.left == 0 && out.right == 0));
    CHECK(RUnionRect(&out, &empty, &inner) == 1);
    CHECK((out.left == 2 && out.bottom == 8));
    RUnionRect(&out, &a, &beside);
    CHECK(RectArea(&out) == 200);
    RUnionRect(&out, &empty, &empty);
    CHECK((out.left == 0 && out.bottom == 0));
    CHECK(RContainsRect(&a, &inner) == 1);
    CHECK(RContainsRect(&inner, &a) == 0);
    CHECK(ROverlapRect(&a, &beside) == 0);
    CHECK(ROverlapRect(&a, &empty) == 0);
    CHECK(ROverlapRect(&a, &inner) == 1);
}

TEST_CASE("neighbourhoods")
{
    // Neighbours as they lie: above, left and right, below.
    auto code = [](const char *above, const char *sides, const char *below) {
        return byte_of((std::string(above) + sides + below).c_str());
    };
    struct {
        uint8_t code;
        bool thin, prune;
        const char *what;
    } cases[] = {
        {code("...", "XX", "..."), false, false, "middle of a line"},
        {code("...", "X.", "..."), false, true, "end of a line"},
        {code("...", ".X", ".X."), true, false, "corner of a ring"},
        {code("XXX", "..", "..."), true, true, "tip under a bar"},
        {code("...", "..", "..."), false, false, "a single pixel"},
        {code("X.X", "..", "..."), false, false, "a bridge"},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        CHECK((ThinTable[c.code] == 255) == c.thin);
        CHECK((PruneTable[c.code] == 255) == c.prune);
    }
    CHECK(std::count(ThinTable, ThinTable + 256, 255) == 124);
    CHECK(std::count(PruneTable, PruneTable + 256, 255) == 24);

    // The pixel right above is bit 0, and the order goes on clockwise; x = 8 looks over a byte's edge.
    for (int x : {1, 7, 8, 9}) {
        Bitmap bitmap(12, 3);
        bitmap.set(x, 0);
        bitmap.set(x + 1, 2);
        bitmap.set(x - 1, 1);
        CHECK(NBit9(bitmap.bits.data(), bitmap.stride, x, 1) == 3 * 256 + 0b1001001);
        CHECK(BBit9(bitmap.bits.data(), bitmap.stride, x, 1) == 0b1001001);
        bitmap.set(x, 1);
        CHECK(BBit9(bitmap.bits.data(), bitmap.stride, x, 1) == 256 + 0b1001001);
    }
}
