// Components and outlines, against a flood fill that knows nothing of runs and walks.
#include <algorithm>
#include <doctest/doctest.h>
#include <functional>
#include <set>
#include <tuple>

#include "bitmaps.h"
#include "qvkit/kernels.h"

namespace {

// Numbers all regions of a rectangle: black pixels joined over corners, white ones over edges. The white frame of one
// pixel around the rectangle is region 0.
struct Regions {
    // Numbers follow the scan order of first pixels, so the pixel above a first pixel always
    // belongs to a region with a lower number. That neighbour has the other colour and is part of
    // what surrounds the region, which makes "around" the parent in the nesting.
    struct Region {
        bool black;
        RECT box;
        int around; // the region above its first pixel
        int x, y;   // its first pixel
    };

    // The frame adds one pixel on each side, hence the + 2. It stays white because the vector
    // starts as zeros. width and height must be declared before the vectors that are sized with
    // them.
    Regions(const Bitmap &bitmap, const RECT &r)
        : rect(r), width(r.right - r.left + 2), height(r.bottom - r.top + 2), black(width * height),
          number(width * height, -1)
    {
        for (int y = 1; y < height - 1; y++)
            for (int x = 1; x < width - 1; x++)
                black[y * width + x] = bitmap.black(r.left + x - 1, r.top + y - 1);
        // Going line by line means that the first pixel without a number is the leftmost one in
        // the top line of its region. Index 0 lies in the frame, so the frame and all white
        // connected to it by edges become region 0.
        for (int i = 0; i < width * height; i++)
            if (number[i] < 0) {
                int n = int(all.size());
                // The right and bottom sides are exclusive: a single pixel at (2, 3) gives the box
                // 2, 3, 3, 4.
                RECT box{INT32_MAX, INT32_MAX, 0, 0};
                // The colour doubles as the choice of neighbourhood: black spreads over corners
                // too, white over edges alone.
                flood(
                    i, black[i], [&](int j) { return black[j] == black[i] && number[j] < 0; },
                    [&](int j) {
                        number[j] = n;
                        int x = j % width + r.left - 1, y = j / width + r.top - 1;
                        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1),
                               std::max(box.bottom, y + 1)};
                    });
                // The pixel above comes earlier in the scan and so has its final number. Only
                // region 0 starts in the top line, where there is nothing above, and gets -1.
                all.push_back({bool(black[i]), box, i >= width ? number[i - width] : -1, i % width + r.left - 1,
                               i / width + r.top - 1});
            }
    }

    // What cannot be reached from outside without crossing region n.
    std::vector<bool> enclosed(int n) const
    {
        // Starts with everything inside and clears what a flood from the frame's corner reaches.
        // The flood uses the neighbourhood opposite to that of region n, otherwise it would leak
        // through diagonal joints of a black outline. What remains is the region with its holes
        // and all they contain. n must not be 0, as the flood starts in that region.
        std::vector<bool> inside(width * height, true);
        flood(
            0, !all[n].black, [&](int j) { return inside[j] && number[j] != n; }, [&](int j) { inside[j] = false; });
        return inside;
    }
    // Takes bitmap coordinates. Those one pixel outside the rectangle are valid too and land in
    // the frame, which lets callers look at neighbours without a range check.
    int at(int x, int y) const { return (y - rect.top + 1) * width + x - rect.left + 1; }
    int region(int x, int y) const { return number[at(x, y)]; }

    RECT rect;
    int width, height;
    std::vector<char> black;
    std::vector<int> number;
    std::vector<Region> all;

private:
    // take has to make open answer false for the same pixel. Otherwise pixels would be pushed
    // again and again and the loop would not end. The start is taken without asking open.
    void flood(int start, bool corners, const std::function<bool(int)> &open,
               const std::function<void(int)> &take) const
    {
        std::vector<int> todo{start};
        take(start);
        while (!todo.empty()) {
            int x = todo.back() % width, y = todo.back() / width;
            todo.pop_back();
            for (int dy = -1; dy <= 1; dy++)
                for (int dx = -1; dx <= 1; dx++) {
                    int nx = x + dx, ny = y + dy;
                    // The centre, with dx and dy both 0, needs no test of its own: it has been
                    // taken already, so open refuses it.
                    if ((dx && dy && !corners) || nx < 0 || ny < 0 || nx >= width || ny >= height)
                        continue;
                    if (open(ny * width + nx)) {
                        take(ny * width + nx);
                        todo.push_back(ny * width + nx);
                    }
                }
        }
    }
};

// One time in three the whole bitmap, otherwise a rectangle within it that is never empty: right
// is at least left + 1 and at most the width, and likewise for the lines.
RECT random_part(std::mt19937 &random, const Bitmap &bitmap)
{
    if (random() % 3 == 0)
        return bitmap.all();
    RECT r;
    r.left = int(random() % bitmap.width), r.right = r.left + 1 + int(random() % (bitmap.width - r.left));
    r.top = int(random() % bitmap.height), r.bottom = r.top + 1 + int(random() % (bitmap.height - r.top));
    return r;
}

using Found = std::tuple<int, int, int, int, int, int>; // box and first pixel

Found found(const RECT &box, int x, int y) { return {box.left, box.top, box.right, box.bottom, x, y}; }

// Copies the values, so nothing depends on the box after the call. The tests expect the kernels to
// return 1 when this callback has returned 1 throughout.
int32_t collect(const RECT *box, int32_t x, int32_t y, void *user)
{
    static_cast<std::vector<Found> *>(user)->push_back(found(*box, x, y));
    return 1;
}

struct Lists {
    // A line of width w has at most (w + 1) / 2 runs of one colour. Width 5 gives 3 runs, so 5
    // pairs with the two extra ones and 10 entries. pairs must be declared before runs, whose size
    // is taken from it.
    explicit Lists(const RECT &r) : pairs((r.right - r.left + 1) / 2 + 2), runs(2 * size_t(pairs)) {}
    int32_t pairs;
    std::vector<RUN> runs;
};

} // namespace

TEST_CASE("components of noise, in order and with their first pixel")
{
    // The fixed seed repeats the same bitmaps on every run, so a failure can be reproduced.
    std::mt19937 random(3);
    for (int round = 0; round < 1500; round++) {
        Bitmap bitmap =
            noise(random, 1 + int(random() % 80), 1 + int(random() % 20), std::vector{0.2, 0.4, 0.6, 0.9}[round % 4]);
        RECT part = random_part(random, bitmap);
        Regions truth(bitmap, part);
        Lists lists(part);
        for (bool black : {true, false}) {
            std::vector<Found> expected, result;
            // Seen from inside the rectangle the frame is black for white regions, so they are numbered without it.
            Bitmap inner(part.right - part.left, part.bottom - part.top);
            // Pixels of the colour under test become black in a bitmap of the rectangle's size, so
            // Leptonica can search for white components as well.
            for (int y = part.top; y < part.bottom; y++)
                for (int x = part.left; x < part.right; x++)
                    if (bitmap.black(x, y) == black)
                        inner.set(x - part.left, y - part.top);
            PixPtr pix = to_pix(inner);
            Boxa *boxes = pixConnCompBB(pix.get(), black ? 8 : 4);
            // Leptonica may list the boxes in another order, so order is ignored here, while a
            // component reported twice still makes the sets differ.
            std::multiset<std::tuple<int, int, int, int>> peer, ours;
            for (int i = 0; i < boxaGetCount(boxes); i++) {
                l_int32 x, y, w, h;
                boxaGetBoxGeometry(boxes, i, &x, &y, &w, &h);
                // Leptonica gives position and size relative to the rectangle. With a rectangle
                // starting at x = 10, a box at x = 2 of width 3 becomes left 12 and right 15.
                peer.insert({x + part.left, y + part.top, x + part.left + w, y + part.top + h});
            }
            boxaDestroy(&boxes);
            REQUIRE((black ? SegmentRuns : SegmentWhiteRuns)(bitmap.bits.data(), bitmap.stride, lists.runs.data(),
                                                             lists.pairs, &part, collect, &result) == 1);
            for (const auto &[left, top, right, bottom, x, y] : result) {
                ours.insert({left, top, right, bottom});
                REQUIRE(y == top);
            }
            REQUIRE(ours == peer);
            if (!black)
                continue;
            // For black the flood fill also fixes the order and the first pixels, so the lists are
            // compared element by element.
            for (const auto &region : truth.all)
                if (region.black)
                    expected.push_back(found(region.box, region.x, region.y));
            REQUIRE(result == expected);
        }
    }
}

namespace {

// The pixels inside an outline, and what the kernels should say about it.
struct Inside {
    Inside(const Regions &regions, int n) : regions(regions), mask(regions.enclosed(n)), box(regions.all[n].box)
    {
        // The sums have 64 bits, and the division drops the fraction: pixels at x = 2 and x = 3
        // give 5 / 2 = 2. The area cannot be 0, because the region itself is part of its inside.
        int64_t sumX = 0, sumY = 0;
        for (int y = box.top; y < box.bottom; y++)
            for (int x = box.left; x < box.right; x++)
                if (at(x, y)) {
                    area++, sumX += x, sumY += y;
                    // Counts pixel sides that face the outside, which is the length of the outline
                    // in single steps: 4 for one pixel, 6 for two side by side.
                    edges += !at(x - 1, y) + !at(x + 1, y) + !at(x, y - 1) + !at(x, y + 1);
                }
        centroid = {int32_t(sumX / area), int32_t(sumY / area)};
    }
    bool at(int x, int y) const { return mask[regions.at(x, y)]; }

    // Only a reference, so the regions must outlive this object.
    const Regions &regions;
    std::vector<bool> mask;
    RECT box;
    POINT centroid;
    int area = 0, edges = 0;
};

bool operator==(const RECT &a, const RECT &b) { return found(a, 0, 0) == found(b, 0, 0); }

// Follows the chain and answers whether it goes once around the inside, which black outlines have on their right and
// those of holes on their left.
bool goes_around(const Contour &contour, const Inside &inside, bool hole)
{
    // x and y name a corner between pixels, the upper left one of pixel (x, y). Codes 0 to 3 go
    // up, right, down and left. A black pixel at (2, 3) starts at corner (3, 4) and gives 3, 0, 1,
    // 2, with the pixel on the right at each step.
    int x = contour.x, y = contour.bottom;
    for (const uint8_t *code = contour.firstCode; code <= contour.lastCode; code++) {
        const POINT right[4] = {{x, y - 1}, {x, y}, {x - 1, y}, {x - 1, y - 1}};
        const POINT left[4] = {{x - 1, y - 1}, {x, y - 1}, {x, y}, {x - 1, y}};
        if (inside.at(right[*code].x, right[*code].y) == hole || inside.at(left[*code].x, left[*code].y) != hole)
            return false;
        x += (*code == 1) - (*code == 3);
        y += (*code == 2) - (*code == 0);
    }
    // Checking the sides alone would accept a chain that stops early or goes round twice. Closing
    // at the start and having exactly as many steps as there are edges rules out both.
    return x == contour.x && y == contour.bottom && contour.lastCode - contour.firstCode + 1 == inside.edges;
}

struct Outlines {
    const Regions &regions;
    std::vector<int> order; // regions as they were handed over
    std::set<int> all;
    bool nested;

    // An outline's chain starts at the right end of an object's lowest run, or at the left end of a hole's.
    void check(const Contour &contour)
    {
        // The direction of the first step tells the kinds apart: at the bottom left corner of a
        // hole, with the inside on the left, the walk can only begin to the right.
        const bool hole = *contour.firstCode == KONTUR_RIGHT;
        // right and bottom ends are exclusive, so the pixel inside is one line up and, for an
        // object, one column to the left.
        const int n = regions.region(hole ? contour.x : contour.x - 1, contour.bottom - 1);
        const Inside inside(regions, n);
        REQUIRE(regions.all[n].black != hole);
        REQUIRE(RECT{contour.left, contour.top, contour.right, contour.bottom} == inside.box);
        REQUIRE(contour.area == inside.area);
        REQUIRE(goes_around(contour, inside, hole));
        // insert fails for a region already seen, so no region may have two outlines.
        REQUIRE(all.insert(n).second);
        std::set<int> children, expected;
        // Children are checked recursively. In nested mode this is how regions that are not handed
        // over themselves get into the set of all.
        for (const Contour *child = contour.firstChild; child; child = child->nextSibling) {
            check(*child);
            children.insert(
                regions.region(*child->firstCode == KONTUR_RIGHT ? child->x : child->x - 1, child->bottom - 1));
        }
        // Without nesting the expected set stays empty, so an outline with children fails. Region
        // 0 is left out because the frame has no outline.
        for (int m = 1; nested && m < int(regions.all.size()); m++)
            if (regions.all[m].around == n)
                expected.insert(m);
        REQUIRE(children == expected);
    }

    static int32_t take(Contour *contour, void *user)
    {
        auto &outlines = *static_cast<Outlines *>(user);
        outlines.check(*contour);
        // Keeps the bottom line of each outline handed over, for the test that these never
        // decrease. Children met in the recursion are not entered.
        outlines.order.push_back(contour->bottom);
        return 0;
    }
};

} // namespace

TEST_CASE("all outlines of noise, single and nested")
{
    std::mt19937 random(4);
    for (int round = 0; round < 400; round++) {
        Bitmap bitmap =
            noise(random, 1 + int(random() % 30), 1 + int(random() % 16), std::vector{0.3, 0.55, 0.7}[round % 3]);
        const RECT part = random_part(random, bitmap);
        const Regions regions(bitmap, part);
        const int colour = round % 2;
        // The regions were built before this, so the inverted bitmap searched with colour 0 must
        // give the same outlines as the original with colour 1.
        if (!colour)
            for (uint8_t &byte : bitmap.bits)
                byte = uint8_t(~byte);
        const tagIMAGE image{bitmap.bits.data(), bitmap.width, bitmap.height, bitmap.stride, 300, 300, 1};
        for (int32_t mode : {0, 1}) {
            Outlines outlines{regions, {}, {}, mode == 1};
            // The result counts every region but the frame in both modes, also those that reach
            // the callback only as children.
            REQUIRE(ImageSegmentContour(&image, colour, &part, mode, Outlines::take, &outlines) ==
                    int(regions.all.size()) - 1);
            REQUIRE(outlines.all.size() == regions.all.size() - 1);
            REQUIRE(std::is_sorted(outlines.order.begin(), outlines.order.end()));
        }
    }
}

TEST_CASE("a ring with a dot in it")
{
    Bitmap ring({".......", ".XXXXX.", ".X...X.", ".X.X.X.", ".X...X.", ".XXXXX.", "......."});
    const tagIMAGE image{ring.bits.data(), 7, 7, ring.stride, 300, 300, 1};
    std::vector<int32_t> areas;
    auto take = [](Contour *contour, void *user) {
        static_cast<std::vector<int32_t> *>(user)->push_back(contour->area);
        return 0;
    };
    CHECK(ImageSegmentContour(&image, 1, nullptr, 0, take, &areas) == 3);
    // Areas include everything enclosed: the dot 1, the hole 3 * 3 = 9, the ring 5 * 5 = 25. They
    // come in the order of their bottoms, 4, 5 and 6.
    CHECK(areas == std::vector{1, 9, 25});
    areas.clear();
    CHECK(ImageSegmentContour(&image, 1, nullptr, 1, take, &areas) == 3);
    // Nested, the ring alone is handed over, with the hole below it and the dot below that, yet
    // the count is still 3.
    CHECK(areas == std::vector{25});
    // A callback result other than 0 comes back in place of the count, here after the first
    // outline.
    CHECK(ImageSegmentContour(
              &image, 1, nullptr, 0, [](Contour *, void *) { return 1; }, nullptr) == 1);
}

namespace {

// Pixels between pairs of marks, line by line or column by column, are those inside.
bool marks_fill(const Bitmap &marks, const Inside &inside, bool columns)
{
    const RECT &box = inside.box;
    for (int u = columns ? box.left : box.top; u < (columns ? box.right : box.bottom); u++) {
        bool in = false;
        for (int v = columns ? box.top : box.left; v < (columns ? box.bottom : box.right); v++) {
            // A mark switches the state before its own pixel is compared, so it stands on the
            // first pixel inside or the first one after. Pixels 2 to 4 need marks at 2 and 5. A
            // closing mark at the box's far side is not visited, and each line starts afresh
            // outside.
            const int x = columns ? u : v, y = columns ? v : u;
            in ^= marks.black(x, y);
            if (in != inside.at(x, y))
                return false;
        }
    }
    return true;
}

struct Steps {
    // count is at least 1 when compared, so the -1 never matches and the walk runs to its end.
    int count = 0, last = -1;
    bool black = true;

    static int32_t take(int32_t, int32_t, uint8_t *pixel, uint8_t mask, int32_t, int32_t, void *user)
    {
        auto &steps = *static_cast<Steps *>(user);
        steps.black = steps.black && *pixel & mask;
        // 77 is an arbitrary value that shows whether the walk passes on the callback's result
        // unchanged.
        return ++steps.count == steps.last ? 77 : 0;
    }
};

} // namespace

TEST_CASE("single walks around regions of noise")
{
    std::mt19937 random(5);
    for (int round = 0; round < 300; round++) {
        Bitmap bitmap =
            noise(random, 1 + int(random() % 40), 1 + int(random() % 16), std::vector{0.3, 0.55, 0.7}[round % 3]);
        uint8_t *bits = bitmap.bits.data();
        const RECT all = bitmap.all();
        const int32_t stride = bitmap.stride;
        const Regions regions(bitmap, all);
        for (int n = 1; n < int(regions.all.size()); n++) {
            const Regions::Region &region = regions.all[n];
            const Inside inside(regions, n);
            Bitmap lines(bitmap.width, bitmap.height), columns = lines;
            POINT centroid{-1, -1};
            RECT box{};
            Steps steps, stopped;
            // Even a single pixel has an outline of 4 steps, so the second step is always reached.
            stopped.last = 2;
            if (region.black) {
                Kontur1k(bits, stride, region.x, region.y, &all, lines.bits.data());
                Kontur1h(bits, stride, region.x, region.y, &all, columns.bits.data());
                REQUIRE(Kontur1ts(bits, stride, region.x, region.y, &all, &centroid.x, &centroid.y) == inside.area);
                REQUIRE(Kontur1x(bits, stride, region.x, region.y, &all, Steps::take, &steps) == 0);
                REQUIRE(Kontur1x(bits, stride, region.x, region.y, &all, Steps::take, &stopped) == 77);
                // The last argument limits the steps. The exact length of the outline is enough,
                // and one step less, as in the next call, must give 0 instead of an area.
                REQUIRE(ConturArea(region.x, region.y, &box, 0, 0, all.right, all.bottom, stride, bits, -1,
                                   inside.edges) == inside.area);
                REQUIRE(ConturArea(region.x, region.y, &box, 0, 0, all.right, all.bottom, stride, bits, -1,
                                   inside.edges - 1) == 0);
                // From any pixel, also one beside a hole.
                for (int x = 0; x < bitmap.width; x++)
                    if (int y = int(random() % bitmap.height); regions.region(x, y) == n) {
                        // The expected result is the leftmost pixel of the region in this line,
                        // even if a hole lies between it and x. The search ends at x at the
                        // latest.
                        int first = 0;
                        while (regions.region(first, y) != n)
                            first++;
                        REQUIRE(Kontur1l(bits, stride, x, y, &all, &box) == first);
                        REQUIRE(box == region.box);
                    }
            } else {
                // White regions numbered from 1 never touch the border of the bitmap, or they
                // would have joined the frame. Black surrounds them completely, and these walks
                // take no rectangle.
                Kontur0k(bits, stride, region.x, region.y, lines.bits.data());
                Kontur0h(bits, stride, region.x, region.y, columns.bits.data());
                REQUIRE(Kontur0ts(bits, stride, region.x, region.y, &centroid.x, &centroid.y) == inside.area);
                REQUIRE(Kontur0x(bits, stride, region.x, region.y, Steps::take, &steps) == 0);
                REQUIRE(Kontur0r(bits, stride, region.x, region.y, &box) == 1);
            }
            REQUIRE(box == region.box);
            // The points are put into boxes only to use the comparison of tuples.
            REQUIRE(found({centroid.x, centroid.y, 0, 0}, 0, 0) ==
                    found({inside.centroid.x, inside.centroid.y, 0, 0}, 0, 0));
            REQUIRE(steps.count == inside.edges);
            // The pixels handed to the callback are black for holes too, so there they belong to
            // the surrounding region and not to the hole.
            REQUIRE(steps.black);
            REQUIRE(marks_fill(lines, inside, false));
            REQUIRE(marks_fill(columns, inside, true));
        }
    }
}

TEST_CASE("components on every n-th line, and the length of outlines")
{
    std::mt19937 random(6);
    for (int round = 0; round < 400; round++) {
        Bitmap bitmap =
            noise(random, 1 + int(random() % 40), 1 + int(random() % 16), std::vector{0.3, 0.5, 0.7}[round % 3]);
        const RECT part = random_part(random, bitmap);
        const Regions regions(bitmap, part);
        const int32_t step = 1 + round % 4;
        std::multiset<Found> expected, result;
        std::vector<Found> list;
        for (const auto &region : regions.all) {
            bool sampled = false;
            for (int y = part.top; y < part.bottom; y += step)
                for (int x = part.left; x < part.right; x++)
                    sampled |= &regions.all[regions.region(x, y)] == &region;
            if (region.black && sampled)
                expected.insert(found(region.box, 0, 0));
        }
        Lists lists(part);
        REQUIRE(SegmentRunsStep(bitmap.bits.data(), bitmap.stride, lists.runs.data(), lists.pairs, &part, collect, step,
                                100000, &list) == 1);
        // The pixel reported with a box is dropped, and order is ignored: only the boxes have to
        // agree.
        for (auto [left, top, right, bottom, x, y] : list)
            result.insert({left, top, right, bottom, 0, 0});
        REQUIRE(result == expected);

        // The verdict goes back as the callback's result, 1 or 0, and the test then requires 1
        // from the whole call. The expected length is that of the outer outline alone, since holes
        // count as inside.
        auto checkLength = [](const RECT *, int32_t x, int32_t y, int32_t steps, void *user) -> int32_t {
            const auto &regions = *static_cast<const Regions *>(user);
            return steps == Inside(regions, regions.region(x, y)).edges;
        };
        REQUIRE(SegmentRunsCount(bitmap.bits.data(), bitmap.stride, lists.runs.data(), lists.pairs, &part, checkLength,
                                 const_cast<Regions *>(&regions)) == 1);
    }
}
