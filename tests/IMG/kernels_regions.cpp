// Components and outlines, against a flood fill that knows nothing of runs and walks.
#include <doctest/doctest.h>

#include <algorithm>
#include <functional>
#include <set>
#include <tuple>

#include "bitmaps.h"
#include "kernels.h"

namespace {

// Numbers all regions of a rectangle: black pixels joined over corners, white ones over edges. The white frame of one
// pixel around the rectangle is region 0.
struct Regions {
    struct Region {
        bool black;
        RECT box;
        int area;    // with all that it encloses
        int around;
        int x, y;    // its first pixel
    };

    Regions(const Bitmap &bitmap, const RECT &r)
        : rect(r), width(r.right - r.left + 2), height(r.bottom - r.top + 2), black(width * height),
          number(width * height, -1)
    {
        for (int y = 1; y < height - 1; y++)
            for (int x = 1; x < width - 1; x++)
                black[y * width + x] = bitmap.black(r.left + x - 1, r.top + y - 1);
        for (int i = 0; i < width * height; i++)
            if (number[i] < 0) {
                int n = int(all.size());
                RECT box{INT32_MAX, INT32_MAX, 0, 0};
                flood(i, black[i], [&](int j) { return black[j] == black[i] && number[j] < 0; }, [&](int j) {
                    number[j] = n;
                    int x = j % width + r.left - 1, y = j / width + r.top - 1;
                    box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1),
                           std::max(box.bottom, y + 1)};
                });
                all.push_back({bool(black[i]), box, 0, i >= width ? number[i - width] : -1, i % width + r.left - 1,
                               i / width + r.top - 1});
            }
        for (int n = 1; n < int(all.size()); n++) {
            std::vector<bool> inside = enclosed(n);
            all[n].area = int(std::count(inside.begin(), inside.end(), true));
        }
    }

    // What cannot be reached from outside without crossing region n.
    std::vector<bool> enclosed(int n) const
    {
        std::vector<bool> inside(width * height, true);
        flood(0, !all[n].black, [&](int j) { return inside[j] && number[j] != n; }, [&](int j) { inside[j] = false; });
        return inside;
    }
    int at(int x, int y) const { return (y - rect.top + 1) * width + x - rect.left + 1; }

    RECT rect;
    int width, height;
    std::vector<char> black;
    std::vector<int> number;
    std::vector<Region> all;

private:
    void flood(int start, bool corners, const std::function<bool(int)> &open, const std::function<void(int)> &take) const
    {
        std::vector<int> todo{start};
        take(start);
        while (!todo.empty()) {
            int x = todo.back() % width, y = todo.back() / width;
            todo.pop_back();
            for (int dy = -1; dy <= 1; dy++)
                for (int dx = -1; dx <= 1; dx++) {
                    int nx = x + dx, ny = y + dy;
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

int32_t collect(const RECT *box, int32_t x, int32_t y, void *user)
{
    static_cast<std::vector<Found> *>(user)->push_back(found(*box, x, y));
    return 1;
}

struct Lists {
    explicit Lists(const RECT &r) : pairs((r.right - r.left + 1) / 2 + 2), runs(2 * size_t(pairs)) {}
    int32_t pairs;
    std::vector<RUN> runs;
};

} // namespace

TEST_CASE("components of noise, in order and with their first pixel")
{
    std::mt19937 random(3);
    for (int round = 0; round < 1500; round++) {
        Bitmap bitmap = noise(random, 1 + int(random() % 80), 1 + int(random() % 20), std::vector{0.2, 0.4, 0.6, 0.9}[round % 4]);
        RECT part = random_part(random, bitmap);
        Regions truth(bitmap, part);
        Lists lists(part);
        for (bool black : {true, false}) {
            std::vector<Found> expected, result;
            // Seen from inside the rectangle the frame is black for white regions, so they are numbered without it.
            Bitmap inner(part.right - part.left, part.bottom - part.top);
            for (int y = part.top; y < part.bottom; y++)
                for (int x = part.left; x < part.right; x++)
                    if (bitmap.black(x, y) == black)
                        inner.set(x - part.left, y - part.top);
            PixPtr pix = to_pix(inner);
            Boxa *boxes = pixConnCompBB(pix.get(), black ? 8 : 4);
            std::multiset<std::tuple<int, int, int, int>> peer, ours;
            for (int i = 0; i < boxaGetCount(boxes); i++) {
                l_int32 x, y, w, h;
                boxaGetBoxGeometry(boxes, i, &x, &y, &w, &h);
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
            for (const auto &region : truth.all)
                if (region.black)
                    expected.push_back(found(region.box, region.x, region.y));
            REQUIRE(result == expected);
        }
    }
}
