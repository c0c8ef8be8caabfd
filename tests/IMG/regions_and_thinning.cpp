// Regions of one colour as a tree, and components thinned to lines.
#include <algorithm>
#include <doctest/doctest.h>
#include <functional>
#include <map>
#include <set>

#include "IMG/bitmaps.h"
#include "img.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

using Pixels = std::vector<std::string>;
using Point = std::pair<int, int>; // y, x: in the order in which a page is read

// One node of the tree, in the order in which the nodes are reported. Regions and the holes in
// them are nodes alike.
struct Found {
    Point point;
    RECT box;
    // The pixel value of a region, or a negative number for a hole.
    int value;
    // Null for an outermost region. It does not own the parent, and it stays valid while the list
    // grows, because the nodes are allocated singly.
    const Found *parent;
};

// Collects the nodes that ImageSegmentColor reports. The limit must be below the number of nodes
// in the picture, or SIZE_MAX for no limit, or the check at the end fails.
std::vector<std::unique_ptr<Found>> regions_of(const Pixels &rows, size_t most = SIZE_MAX)
{
    // The rows are joined without padding, so a line has as many bytes as pixels. All rows must be
    // as long as the first.
    std::string pixels;
    for (const std::string &row : rows)
        pixels += row;
    const int width = int(rows[0].size()), height = int(rows.size());
    const tagIMAGE image = {reinterpret_cast<uint8_t *>(pixels.data()), width, height, width, 300, 300, 8};
    const RECT all = {0, 0, width, height};
    struct Search {
        std::vector<std::unique_ptr<Found>> found;
        size_t most;
    } search{{}, most};
    const int complete = ImageSegmentColor(
        &image, &all, &search,
        [](const RECT *box, int32_t x, int32_t y, int32_t value, void *parent, void *user) -> void * {
            Search &search = *static_cast<Search *>(user);
            // Null tells the search to stop; it then reports that it is not complete.
            if (search.found.size() == search.most)
                return nullptr;
            // Outermost regions get the user pointer as their parent, which is turned into null
            // here. Otherwise the parent is what this callback returned for the enclosing node.
            search.found.push_back(std::make_unique<Found>(
                Found{{y, x}, *box, value, parent == user ? nullptr : static_cast<Found *>(parent)}));
            return search.found.back().get();
        },
        &search);
    CHECK(complete == (search.found.size() < most));
    // A member is not moved on return by itself, and a list of unique pointers cannot be copied.
    return std::move(search.found);
}

// All pixels that are reached from one over edges, or corners too, as long as they are wanted.
std::set<Point> flood(const Pixels &rows, Point from, bool overCorners, const std::function<bool(char)> &wanted)
{
    std::set<Point> seen{from};
    std::vector<Point> open{from};
    while (!open.empty()) {
        // Taken by value, since the element is gone after the next line.
        const auto [y, x] = open.back();
        open.pop_back();
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx) {
                const Point next{y + dy, x + dx};
                if ((dy && dx && !overCorners) || next.first < 0 || next.second < 0 || next.first >= int(rows.size()) ||
                    next.second >= int(rows[0].size()) || !wanted(rows[size_t(next.first)][size_t(next.second)]))
                    continue;
                // Only a pixel not seen before is queued, so each is visited once and the loop
                // ends. The middle one, with both steps 0, is always seen already.
                if (seen.insert(next).second)
                    open.push_back(next);
            }
    }
    return seen;
}

std::string code_of(const Found &node) { return node.value < 0 ? "hole" : std::string(1, char(node.value)); }

} // namespace

TEST_CASE("regions of one colour come with what they enclose")
{
    // A hole is a level of its own, so what a region encloses lies two levels deeper. A wall
    // between a and b makes two holes with one region each; without it, both lie in one hole.
    // Regions join over edges only: "ab" above "ba" gives four, and a ring that is closed only at
    // its corners encloses nothing.
    const struct {
        Pixels rows;
        std::string tree; // values in order, with the depth
    } cases[] = {{{"aaaa", "aaaa"}, "0a "},
                 {{"aabb", "aabb", "cccc"}, "0a 0b 0c "},
                 {{"ab", "ba"}, "0a 0b 0b 0a "},
                 {{".......", ".#####.", ".#...#.", ".#.o.#.", ".#...#.", ".#####.", "......."},
                  "0. 1hole 2# 3hole 4. 5hole 6o "},
                 {{"#####", "#a#b#", "#####"}, "0# 1hole 2a 1hole 2b "},
                 {{"####", "#ab#", "####"}, "0# 1hole 2a 2b "},
                 {{".##.", "#a.#", ".##."}, "0. 0# 0. 0# 0a 0. 0# 0. 0# 0. "}}; // parted at the corners
    for (const auto &example : cases) {
        std::string tree;
        for (const auto &node : regions_of(example.rows)) {
            int depth = 0;
            for (const Found *above = node->parent; above; above = above->parent)
                ++depth;
            tree += std::to_string(depth) + code_of(*node) + " ";
        }
        CHECK(tree == example.tree);
    }
    // The ring with a dot has seven nodes; the search must end after the first.
    CHECK(regions_of(cases[3].rows, 1).size() == 1); // the host has enough
}

TEST_CASE("in any picture each region lies where walls of one colour hold it")
{
    std::mt19937 random(3);
    for (int round = 0; round < 400; ++round) {
        Pixels rows(3 + random() % 9, std::string(3 + random() % 9, ' '));
        // In every third round the colours come from "aaab", otherwise from "aaabbc", so that
        // large areas with islands and busier pictures both occur.
        for (std::string &row : rows)
            for (char &pixel : row)
                pixel = "aaabbc"[random() % (round % 3 ? 6 : 4)];
        std::map<Point, const Found *> byPoint;
        const auto found = regions_of(rows);
        size_t pixels = 0;
        for (const auto &node : found) {
            if (node->value < 0)
                continue;
            // The region is found a second time by a plain flood from the reported point.
            const std::set<Point> region = flood(rows, node->point, false, [&](char c) { return c == node->value; });
            pixels += region.size();
            // The points are sorted by line and then by column, so the reported one must be the
            // first of its region in reading order.
            CHECK(*region.begin() == node->point);
            byPoint[node->point] = node.get();
        }
        // A missing region makes the sum too small, a repeated one too large.
        CHECK(pixels == rows.size() * rows[0].size());
        for (const auto &[point, node] : byPoint) { // its parent's parent is the nearest region that keeps it in
            // Stays null if no region encloses this one, which fits a node without a parent.
            const Found *nearest = nullptr;
            size_t smallest = SIZE_MAX;
            // Tries every region as a wall: it is marked, and the rest is flooded from the point.
            // If the flood never comes to the edge of the picture, the wall encloses the point.
            for (const auto &[other, wall] : byPoint) {
                Pixels marked = rows;
                for (const auto &[y, x] : flood(rows, other, false, [&](char c) { return c == wall->value; }))
                    marked[size_t(y)][size_t(x)] = '#';
                // The point lies in the wall itself, as happens when a region is tried against
                // itself.
                if (marked[size_t(point.first)][size_t(point.second)] == '#')
                    continue;
                // Goes over corners as well, because a wall whose pixels touch only at corners
                // does not hold anything in.
                const std::set<Point> inside = flood(marked, point, true, [](char c) { return c != '#'; });
                const bool out = std::any_of(inside.begin(), inside.end(), [&](Point p) {
                    return !p.first || !p.second || p.first + 1 == int(rows.size()) ||
                           p.second + 1 == int(rows[0].size());
                });
                // Of several nested walls the innermost leaves the least room, so the smallest
                // flood wins.
                if (!out && inside.size() < smallest) {
                    smallest = inside.size();
                    nearest = wall;
                }
            }
            CHECK((node->parent ? node->parent->parent : nullptr) == nearest);
        }
    }
}

TEST_CASE("strokes are thinned to a pixel and stay in one piece, holes stay holes")
{
    const struct {
        std::vector<std::string> rows, thinned;
    } cases[] = {{{"       ", " ##### ", " ##### ", " ##### ", " ##### ", " ##### ", "       "},
                  {"       ", "       ", "       ", "   #   ", "       ", "       ", "       "}},
                 {{"      ", " #### ", "      "}, {"      ", " #### ", "      "}}};
    for (const auto &example : cases) {
        Bitmap image(example.rows);
        const Bitmap wanted(example.thinned);
        const RECT all = {0, 0, image.width, image.height};
        // Both shapes have their first black pixel at 1, 1. Each pass returns the point at which
        // the next one starts, and a result other than 0 asks for another.
        int32_t x = 1, y = 1, passes = 0;
        do
            ++passes;
        while (Vekony(x, y, 0, &all, image.stride, image.bits.data(), 0, &x, &y));
        CHECK(image.bits == wanted.bits);
        // The square of 5 by 5 shrinks to its middle in three passes; the line is thin already and
        // one pass is enough to see it.
        CHECK(passes == (example.rows.size() > 3 ? 3 : 1));
    }
    Bitmap line({"      ", " #### ", "      "});
    const RECT all = {0, 0, 6, 3};
    int32_t x = 1, y = 1;
    // With 1 in place of 0 the ends of a line are not spared: four pixels shrink to the first in a
    // single pass.
    CHECK(Vekony(x, y, 0, &all, line.stride, line.bits.data(), 1, &x, &y) != 0);
    CHECK(line.bits == Bitmap({"      ", " #    ", "      "}).bits);

    std::mt19937 random(5);
    for (int round = 0; round < 300; ++round) { // blots with holes
        constexpr int SIDE = 40;
        PixPtr pix(pixCreate(SIDE, SIDE, 1));
        // The boxes are 3 to 12 wide and start at 2 to 26, so they end at 37 at the latest and the
        // border stays white. Boxes 3, 7 and 11 are cut out instead of added, which gives the
        // holes.
        for (int i = 0; i < 12; ++i) {
            const int left = 2 + int(random() % 25), top = 2 + int(random() % 25);
            PixPtr box(pixCreate(3 + int(random() % 10), 3 + int(random() % 10), 1));
            pixSetAll(box.get());
            pixRasterop(pix.get(), left, top, pixGetWidth(box.get()), pixGetHeight(box.get()),
                        i % 4 == 3 ? PIX_DST & PIX_NOT(PIX_SRC) : PIX_DST | PIX_SRC, box.get(), 0, 0);
        }
        // Copied pixel by pixel, since Leptonica packs its lines into 32-bit words and the bytes
        // may lie in another order.
        Bitmap image(SIDE, SIDE);
        for (int py = 0; py < SIDE; ++py)
            for (int px = 0; px < SIDE; ++px) {
                l_uint32 value = 0;
                pixGetPixel(pix.get(), px, py, &value);
                if (value)
                    Bitset(image.bits.data(), image.stride, px, py);
            }
        // Leaves out the outermost pixels, so every pixel inside has all its eight neighbours in
        // the picture.
        const RECT rect = {1, 1, SIDE - 1, SIDE - 1};
        // Thinning would fill these holes and so lower the number of white regions. Filling them
        // beforehand lets the counts before and after be compared.
        for (int py = 1; py < SIDE - 1; ++py) // holes of one pixel are filled by the way
            for (int px = 1; px < SIDE - 1; ++px)
                if ((NBit9(image.bits.data(), image.stride, px, py) & 0x55) == 0x55)
                    Bitset(image.bits.data(), image.stride, px, py);
        int32_t startX = 0, startY = 1;
        // Looks for the first black pixel in reading order. FindNextBlack gives the width if a
        // line has none, and the line number reaches SIDE - 1 if the picture is blank.
        for (; startY < SIDE - 1; ++startY)
            if ((startX = FindNextBlack(&image.bits[size_t(startY * image.stride)], SIDE, 0)) < SIDE)
                break;
        if (startY == SIDE - 1)
            continue;
        // Black is joined over corners, white only over edges. The two must differ, or a slanting
        // line one pixel wide would not part the white on its two sides.
        const auto pieces = [&](const Bitmap &bitmap) { // components, and white regions
            PixPtr copy(pixCreate(SIDE, SIDE, 1));
            for (int py = 0; py < SIDE; ++py)
                for (int px = 0; px < SIDE; ++px)
                    pixSetPixel(copy.get(), px, py, Bittest(bitmap.bits.data(), bitmap.stride, px, py) ? 1 : 0);
            l_int32 black = 0, white = 0;
            pixCountConnComp(copy.get(), 8, &black);
            pixInvert(copy.get(), copy.get());
            pixCountConnComp(copy.get(), 4, &white);
            return std::pair(black, white);
        };
        Bitmap thinned = image, marks(SIDE, SIDE);
        // Two numbers for each hole, so 200 for the limit of 100 given below.
        std::vector<int32_t> holes(200);
        int32_t count = 0, outX = 0, outY = 0;
        REQUIRE(Vekonyitas(thinned.bits.data(), marks.bits.data(), thinned.stride, &rect, holes.data(), 100, &count,
                           startX, startY, &outX, &outY, 0) == 0);
        // Bittest gives -1 for a black pixel: the point returned must lie on what is left.
        CHECK(Bittest(thinned.bits.data(), thinned.stride, outX, outY) == -1);
        CHECK(pieces(thinned).first == pieces(image).first);
        CHECK(pieces(thinned).second == pieces(image).second);
        // Thinning may only take pixels away, so no bit may be set that was not set before.
        for (size_t i = 0; i < image.bits.size(); ++i)
            CHECK((thinned.bits[i] & ~image.bits[i]) == 0);
    }
}

TEST_CASE("holes of a component are found, filled and measured")
{
    // Two holes: a single pixel at 2, 2, and one of 2 by 2 pixels that starts at 5, 2.
    Bitmap ring({"          ", " ######## ", " # ##  ## ", " ####  ## ", " ######## ", "          "});
    Bitmap marks(ring.width, ring.height);
    const RECT all = {0, 0, ring.width, ring.height};
    int32_t holes[8], count = 0;
    // The start must lie on the component; 0, 0 is white and gives 2.
    CHECK(konturtkeszit(ring.bits.data(), marks.bits.data(), ring.stride, &all, 0, 0) == 2);
    for (int keepSingle : {1, 0}) {
        // The holes are filled in place, so each round needs the untouched ring.
        Bitmap copy = ring;
        // Marks the contour from the black pixel at 1, 1; lyukelem needs these marks.
        REQUIRE(konturtkeszit(copy.bits.data(), marks.bits.data(), copy.stride, &all, 1, 1) == 0);
        CHECK(lyukelem(copy.bits.data(), marks.bits.data(), copy.stride, &all, holes, 4, keepSingle, &count) == 0);
        // If single pixels are kept, both holes are listed. If not, the one at 2, 2 is filled and
        // only the larger remains.
        CHECK(count == 1 + keepSingle);
        // Each hole takes two numbers, so this is the first number of the last hole: its column,
        // 5.
        CHECK(holes[2 * count - 2] == 5);
        CHECK(Bittest(copy.bits.data(), copy.stride, 2, 2) == (keepSingle ? 0 : -1));
    }
    // Fills only the hole around the given point; the other one stays white.
    CHECK(lyukattom(ring.bits.data(), marks.bits.data(), ring.stride, &all, 6, 3) == 0);
    CHECK(Bittest(ring.bits.data(), ring.stride, 5, 2) == -1);
    CHECK(Bittest(ring.bits.data(), ring.stride, 2, 2) == 0);

    konturtkeszit(ring.bits.data(), marks.bits.data(), ring.stride, &all, 1, 1);
    std::vector<int32_t> left(6), right(6);
    std::vector<ProfileRecord> records(6);
    int32_t mostLeft = 0, mostRight = 0;
    CHECK(arcot_keszit(marks.bits.data(), marks.stride, &all, left.data(), right.data(), records.data(), &mostLeft,
                       &mostRight) == 0);
    // A blank row gives the whole width. Row 1 is black from column 1 to 8, which leaves one white
    // pixel on either side.
    CHECK(left[0] == 10);
    CHECK(left[1] == 1);
    CHECK(right[1] == 1);
    CHECK(records[2].count == 1);
    // The largest of the left distances, which comes from the blank rows.
    CHECK(mostLeft == 10);

    int32_t ends[8], x = 0, y = 0;
    Bitmap stroke({"       ", " ##### ", "   #   ", "   #   ", "       "});
    const RECT whole = {0, 0, 7, 5};
    // The T has three ends: 1, 1 and 5, 1 on the bar and 3, 3 at its foot.
    CHECK(VKeres2(1, 1, &whole, stroke.stride, stroke.bits.data(), ends, 4) >= 3);
    VKeres(1, 1, &whole, stroke.stride, stroke.bits.data(), &x, &y);
    CHECK(x == 1);
}
