// Letters so large that they were taken for pictures: the price on a poster, the number on a door.
//
// A letter is one black piece with few holes, a picture is not. Two of them side by side on one line are text.
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"
#include "img.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

struct Count {
    RECT area;
    int pieces = 0, inside = 0; // those that touch no side of the area
};

int32_t count_large(const RECT *box, int32_t, int32_t, void *user)
{
    constexpr int SPECK = 10; // pixels
    Count &count = *static_cast<Count *>(user);
    if (Width(*box) > SPECK || Height(*box) > SPECK) {
        ++count.pieces;
        const RECT &a = count.area;
        count.inside += box->left > a.left && box->top > a.top && box->right < a.right && box->bottom < a.bottom;
    }
    return 1;
}

bool is_letter(const Context &c, const Block &b)
{
    constexpr int LOWEST = 3, HIGHEST = 4; // a third of an inch; inches
    return b.active && IsPicture(b) && LOWEST * Height(b.rect) >= c.yres && Height(b.rect) <= HIGHEST * c.yres &&
           IsLetterShaped(c, b.rect);
}

bool side_by_side(const RECT &a, const RECT &b)
{
    constexpr int LEVEL = 12; // a twelfth of their height
    const int h = std::max(Height(a), Height(b));
    return LEVEL * std::abs(a.top - b.top) < h && LEVEL * std::abs(a.bottom - b.bottom) < h && b.left > a.left &&
           2 * (b.left - a.right) < h;
}

} // namespace

bool IsLetterShaped(const Context &c, const RECT &area)
{
    constexpr int NARROWEST = 8;                     // an eighth of its height
    constexpr int WIDEST = 150;                      // hundredths of its height
    constexpr double LIGHTEST = 0.15, DARKEST = 0.8; // share of its box that is black
    constexpr int MOST_HOLES = 2;
    const RECT r = Intersect(area, c.image->Bounds());
    const int w = Width(r), h = Height(r);
    if (NARROWEST * w < h || 100 * w > WIDEST * h)
        return false;
    const double black = BlackShare(c, r);
    Count letters{r}, white{r};
    return black > LIGHTEST && black < DARKEST && ImageSegmentation(c.image, &r, count_large, &letters) &&
           letters.pieces == 1 && ImageSegmentation0(c.image, &r, count_large, &white) && white.inside <= MOST_HOLES;
}

void TakeLargePrint(Context &c)
{
    std::vector<int> letters; // from left to right, with the text that may go on with them
    std::vector<bool> isText(size_t(c.blockCount));
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &b = c.blocks[i];
        isText[size_t(i)] = b.active && IsTextLike(b) && !b.table;
        if (isText[size_t(i)] || is_letter(c, b))
            letters.push_back(i);
    }
    std::stable_sort(letters.begin(), letters.end(),
                     [&](int a, int b) { return c.blocks[a].rect.left < c.blocks[b].rect.left; });
    for (size_t first = 0; first < letters.size(); ++first) {
        stop_point();
        Block &word = c.blocks[letters[first]];
        for (size_t k = first + 1; word.active && k < letters.size(); ++k) {
            Block &next = c.blocks[letters[k]];
            if (!next.active || (isText[size_t(letters[first])] && isText[size_t(letters[k])]) ||
                !side_by_side(word.rect, next.rect))
                continue;
            word.rect = Bounds(word.rect, next.rect);
            word.type = IsPicture(word) ? char(TEXT) : word.type;
            next.active = REMOVED;
        }
    }
    RemoveDeadBlocks(c);
}

} // namespace decomp
