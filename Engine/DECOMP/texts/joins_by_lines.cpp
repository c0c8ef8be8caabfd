// Blocks joined by their lines: large type falls into pieces, because its gaps are as wide as those between columns.
#include "DECOMP/texts/joins_by_lines.h"

#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "qvkit/kernels.h"

namespace decomp {

void MergeBlocks(Context &c, int i, int j)
{
    const int low = std::min(i, j), high = std::max(i, j);
    c.blocks[low].rect = Bounds(c.blocks[low].rect, c.blocks[high].rect);
    const auto first = c.blocks.begin();
    std::move(first + high + 1, first + c.blockCount, first + high);
    --c.blockCount;
    c.firstWorking -= high < c.firstWorking;
    for (Segment &word : c.segments)
        word.block = word.block == high ? low : word.block - (word.block > high);
    SortWords(c);
    BuildLines(c);
}

namespace {

// Ink between the edge of the page and the words, specks aside.
RECT ink_in(Context &c, const RECT &strip)
{
    struct Found {
        int width, height;
        RECT rect;
    } found = {c.xres / 100, c.yres / 100, {}};
    if (!Empty(strip))
        ImageSegmentation(
            c.image, &strip,
            [](const RECT *box, int32_t, int32_t, void *user) {
                auto &all = *static_cast<Found *>(user);
                if (Width(*box) >= all.width || Height(*box) >= all.height)
                    all.rect = Hull(all.rect, *box);
                return 1;
            },
            &found);
    return found.rect;
}

bool large(const Context &c, const Block &b, int lines)
{
    return IsTextLike(b) && b.lineCount && b.lineCount <= lines && b.lineHeight >= c.yres / 5;
}

// Every line of b goes on where one of a ends.
bool lines_go_on(const Context &c, const Block &a, const Block &b, int gap)
{
    if (a.lineCount != b.lineCount)
        return false;
    for (int k = 0; k < a.lineCount; ++k) {
        const RECT &x = c.lines[a.firstLine + k].rect, &y = c.lines[b.firstLine + k].rect;
        const int most = std::max(Height(x), Height(y)), least = std::min(Height(x), Height(y));
        if (y.left > x.right + gap || most > 2 * least || std::abs(x.top - y.top) > most / 2 ||
            std::abs(x.bottom - y.bottom) > most / 2)
            return false;
    }
    return true;
}

// Merges a block with the first other one that belongs to it, as long as there is one.
template <class Belongs>
void merge_all(Context &c, Belongs belongs)
{
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        for (int j = 0; j < c.blockCount; ++j)
            if (j != i && belongs(c.blocks[i], c.blocks[j])) {
                MergeBlocks(c, i, j);
                i = std::min(i, j) - 1;
                break;
            }
    }
}

} // namespace

void FitEdgeBlocks(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        if (!IsTextLike(b) || !b.lineCount || (b.rect.left > 0 && b.rect.right < c.pageWidth))
            continue;
        RECT lines = c.lines[b.firstLine].rect;
        for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
            lines = Bounds(lines, c.lines[l].rect);
        const RECT block = b.rect;
        if (block.left <= 0 && lines.left > c.xres / 60) {
            const RECT ink = ink_in(c, {0, block.top, lines.left, block.bottom});
            b.rect.left = Empty(ink) ? lines.left : ink.left;
        }
        if (block.right >= c.pageWidth && lines.right < c.pageWidth - c.xres / 60) {
            const RECT ink = ink_in(c, {lines.right, block.top, c.pageWidth, block.bottom});
            b.rect.right = Empty(ink) ? lines.right : ink.right;
        }
    }
}

void MergeSideBySide(Context &c)
{
    merge_all(c, [&](const Block &a, const Block &b) {
        const int gap = int(Quotient(int64_t(a.lineHeight) * c.xres, c.yres));
        return large(c, a, 4) && large(c, b, 4) && b.rect.left > a.rect.left && b.rect.left <= a.rect.right + gap &&
               std::abs(a.rect.top - b.rect.top) <= a.lineHeight && lines_go_on(c, a, b, gap);
    });
}

void MergeBesidePictures(Context &c)
{
    merge_all(c, [&](Block &a, Block &b) {
        const auto lowPicture = [&](const Block &k) { return IsPicture(k) && Height(k.rect) <= 2 * c.yres; };
        const bool pictureA = IsPicture(a), pictureB = IsPicture(b);
        if (!(lowPicture(a) || large(c, a, 4)) || !(lowPicture(b) || large(c, b, 4)) || (pictureA && pictureB))
            return false;
        const int tolerance = pictureA ? Height(a.rect) : a.lineHeight;
        const int gap = int(Quotient(int64_t(tolerance) * c.xres, c.yres));
        if (b.rect.left <= a.rect.left || std::abs(b.rect.left - a.rect.right) > gap || a.rect.top > b.rect.bottom ||
            b.rect.top > a.rect.bottom || std::abs(a.rect.top - b.rect.top) > tolerance)
            return false;
        if (!pictureA && !pictureB)
            return lines_go_on(c, a, b, gap);
        if (CountBlocksOverlapping(c, Bounds(a.rect, b.rect)) != 2)
            return false;
        (pictureA ? a : b).type = (pictureA ? b : a).type;
        return true;
    });
}

void MergeHeadings(Context &c)
{
    merge_all(c, [&](const Block &a, const Block &b) {
        const int gap = int(Quotient(int64_t(a.lineHeight) * c.xres, c.yres));
        return large(c, a, 3) && large(c, b, 3) && 3 * a.lineHeight >= 2 * b.lineHeight &&
               3 * b.lineHeight >= 2 * a.lineHeight && b.rect.top > a.rect.bottom &&
               b.rect.top <= a.rect.bottom + a.lineHeight && std::abs(b.rect.left - a.rect.left) <= gap &&
               b.rect.left <= a.rect.right - gap && b.rect.right >= a.rect.left + gap &&
               CountBlocksOverlapping(c, Bounds(a.rect, b.rect)) == 2;
    });
}

void MergeSplitTitles(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &title = c.blocks[i];
        if (!IsTextLike(title) || !(title.flags & CUT_BY_ALIGNMENT) || title.table)
            continue;
        int below = -1;
        for (int k = 0; k < c.blockCount; ++k) {
            const RECT &r = c.blocks[k].rect;
            if (k != i && r.left <= title.rect.right && r.right >= title.rect.left && r.top >= title.rect.bottom &&
                (below < 0 || r.top < c.blocks[below].rect.top))
                below = k;
        }
        if (below < 0)
            continue;
        const Block &text = c.blocks[below];
        if (!(text.flags & RULE_TOP) && IsTextLike(text) && !text.table && 2 * Width(title.rect) >= Width(text.rect) &&
            CountBlocksOverlapping(c, Bounds(title.rect, text.rect)) == 2)
            MergeBlocks(c, i, below);
    }
}

} // namespace decomp
