// A walk around a letter touches hundreds of corners, of which its convex outline needs a dozen. Only the first and the last
// corner on every line can belong to it, so these are sorted out first.

#include "Geometry/letter_outlines.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "qvkit/kernels.h"

bool letter_sized(const RECT &box)
{
    constexpr int SMALL = 4, DUST = 8, LARGEST = 200;
    const int width = box.right - box.left, height = box.bottom - box.top;
    return !((width < SMALL || height < SMALL) && width * height < DUST) && width <= LARGEST && height <= LARGEST;
}

namespace {

struct Corner {
    int x, y;
};

// Twice the area of a triangle; positive when it turns clockwise on the page.
int64_t turn(const Corner &a, const Corner &b, const Corner &c)
{
    return int64_t(b.x - a.x) * (c.y - b.y) - int64_t(b.y - a.y) * (c.x - b.x);
}

// The outermost corners of every line.
class Extent {
public:
    void walk(int x, int y, const uint8_t *codes, int count)
    {
        const int above = int(std::count(codes, codes + count, KONTUR_UP));
        top_ = y - above;
        rows_.assign(2 * size_t(above) + 1, {INT32_MAX, INT32_MIN});
        int last = 0;
        for (int i = 0; i < count; ++i) {
            y += codes[i] == KONTUR_DOWN ? 1 : codes[i] == KONTUR_UP ? -1 : 0;
            x += codes[i] == KONTUR_RIGHT ? 1 : codes[i] == KONTUR_LEFT ? -1 : 0;
            auto &[left, right] = rows_[y - top_];
            left = std::min(left, x), right = std::max(right, x);
            last = std::max(last, y - top_);
        }
        rows_.resize(last + 1);
    }

    // Up the left side and down the right one.
    void outline(std::vector<Corner> &hull) const
    {
        hull.clear();
        const int count = int(rows_.size());
        for (int i = count - 1; i >= 0; --i)
            if (rows_[i].left != INT32_MAX)
                add(hull, {rows_[i].left, top_ + i});
        for (int i = 0; i < count; ++i)
            if (rows_[i].left != INT32_MAX)
                add(hull, {rows_[i].right, top_ + i});
        while (hull.size() > 2 && turn(hull[hull.size() - 2], hull.back(), hull.front()) <= 0)
            hull.pop_back();
    }

private:
    static void add(std::vector<Corner> &hull, const Corner &corner)
    {
        while (hull.size() > 1 && turn(hull[hull.size() - 2], hull.back(), corner) <= 0)
            hull.pop_back();
        hull.push_back(corner);
    }

    struct Ends {
        int left, right;
    };
    std::vector<Ends> rows_;
    int top_ = 0;
};

} // namespace

void trace_letters(CImage &image, std::vector<IMG3D_LETTER> &letters, std::vector<IMG3D_NODE> &nodes)
{
    const BitmapLock lock(&image); // one for all walks
    if (!lock)
        throw ZOV_IMG_NO_BITMAP;
    std::vector<uint8_t> codes;
    std::vector<Corner> hull;
    Extent extent;
    int32_t offset = 0;
    for (size_t i = 0; i < letters.size(); ++i) {
        if (i % 1024 == 0)
            stop_point();
        IMG3D_LETTER &letter = letters[i];
        const POINT seed = {letter.seedX, letter.seedY};
        codes.resize(size_t(letter.codeOffset) + 1);
        letter.codeCount = ImageContur(&image, &seed, codes.data(), int32_t(codes.size()), nullptr);
        letter.codeOffset = offset;
        letter.hull = -1;
        if (letter.codeCount < 4)
            continue;
        offset += letter.codeCount;
        extent.walk(seed.x, seed.y, codes.data(), letter.codeCount);
        extent.outline(hull);
        letter.hull = int32_t(nodes.size());
        for (const Corner &corner : hull)
            nodes.push_back({double(corner.x), double(corner.y), int32_t(nodes.size()) + 1});
        nodes.back().next = -1;
    }
}
