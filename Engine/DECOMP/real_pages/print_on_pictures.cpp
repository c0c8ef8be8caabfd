// Print on pictures gets zones of its own: the title on a dark photograph, which recognition turns, and the words in the
// boxes of a diagram.
//
// Shapes of the size of letters are print when they stand in lines. White ones have nothing but black around them, black
// ones a frame.
#include "DECOMP/real_pages/black_share.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "kernels.h"

namespace decomp {

namespace {

constexpr int FEWEST_LETTERS = 6; // of a text

struct Text {
    RECT rect{};
    int letters = 0;
    int height = 0; // of a line
};

using Segmentation = int32_t (*)(CImage *, const RECT *, SegmentCallback, void *);

std::vector<RECT> letters_on(const Context &c, const RECT &area, Segmentation segmentation)
{
    struct Letters {
        int least, most; // heights
        std::vector<RECT> boxes;
    } letters = {c.yres / 25, c.yres, {}};
    segmentation(
        c.image, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            auto &found = *static_cast<Letters *>(user);
            if (Height(*box) >= found.least && Height(*box) <= found.most && Width(*box) <= 2 * Height(*box))
                found.boxes.push_back(*box);
            return 1;
        },
        &letters);
    return std::move(letters.boxes);
}

// Lines below each other, and the words of one line.
bool belong_together(const Text &a, const Text &b)
{
    const int low = std::min(a.height, b.height), high = std::max(a.height, b.height);
    const int across = std::max(a.rect.left, b.rect.left) - std::min(a.rect.right, b.rect.right);
    const int down = std::max(a.rect.top, b.rect.top) - std::min(a.rect.bottom, b.rect.bottom);
    return 2 * high <= 3 * low && across < high && down < 3 * low / 2;
}

std::vector<Text> texts_of(const PrintLines &lines)
{
    std::vector<Text> texts;
    for (const PrintLines::Line &line : lines.lines) {
        Text text = {line.rect, line.letters, Height(line.rect)};
        for (size_t i = 0; i < texts.size();)
            if (belong_together(texts[i], text)) {
                text = {Bounds(texts[i].rect, text.rect), texts[i].letters + text.letters,
                        std::max(texts[i].height, text.height)};
                texts.erase(texts.begin() + ptrdiff_t(i));
                i = 0;
            } else {
                ++i;
            }
        texts.push_back(text);
    }
    return texts;
}

// Dark all around.
bool stands_on_black(const Context &c, const Text &text)
{
    constexpr double SIDE = 0.95;
    const RECT &r = text.rect;
    const int by = std::max(2, text.height / 4);
    const RECT around = Widened(r, by);
    return BlackShare(c, {around.left, around.top, around.right, r.top}) > SIDE &&
           BlackShare(c, {around.left, r.bottom, around.right, around.bottom}) > SIDE &&
           BlackShare(c, {around.left, r.top, r.left, r.bottom}) > SIDE &&
           BlackShare(c, {r.right, r.top, around.right, r.bottom}) > SIDE && BlackShare(c, r) > 0.5;
}

// A line runs along each side, less than an inch away.
bool stands_in_frame(const Context &c, const Text &text)
{
    constexpr double LINE = 0.9;
    const RECT &r = text.rect;
    const auto finds = [&](auto side, int reach) {
        for (int distance = text.height / 4; distance < reach; ++distance)
            if (BlackShare(c, side(distance)) > LINE)
                return true;
        return false;
    };
    return finds(
               [&](int d) {
                   return RECT{r.left - d - 1, r.top, r.left - d, r.bottom};
               },
               c.xres) &&
           finds(
               [&](int d) {
                   return RECT{r.right + d, r.top, r.right + d + 1, r.bottom};
               },
               c.xres) &&
           finds(
               [&](int d) {
                   return RECT{r.left, r.top - d - 1, r.right, r.top - d};
               },
               c.yres) &&
           finds(
               [&](int d) {
                   return RECT{r.left, r.bottom + d, r.right, r.bottom + d + 1};
               },
               c.yres);
}

bool is_covered(const Context &c, const RECT &r)
{
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return b.active && IsTextLike(b) && 2 * (Overlap(b.rect, r) ? Area(Intersect(b.rect, r)) : 0) > Area(r);
    });
}

} // namespace

bool HoldsWhitePrint(const Context &c, const RECT &area)
{
    const std::vector<Text> texts = texts_of(PrintLines(letters_on(c, area, ImageSegmentation0)));
    return std::any_of(texts.begin(), texts.end(), [&](const Text &text) {
        return text.letters >= FEWEST_LETTERS && stands_on_black(c, text);
    });
}

void TakePrintOnPictures(Context &c)
{
    struct Kind {
        Segmentation letters;
        bool (*is_print)(const Context &, const Text &);
    };
    for (int i = 0, end = c.blockCount; i < end; ++i) {
        const RECT around = Widened(c.blocks[i].rect, c.xres / 2), area = Intersect(around, c.image->Bounds());
        if (!c.blocks[i].active || !IsPicture(c.blocks[i]) || Width(area) < c.xres || Height(area) < c.yres / 2)
            continue;
        for (const auto &[letters, is_print] :
             {Kind{ImageSegmentation0, stands_on_black}, Kind{ImageSegmentation, stands_in_frame}}) {
            stop_point();
            for (const Text &text : texts_of(PrintLines(letters_on(c, area, letters)))) {
                if (text.letters < FEWEST_LETTERS || !is_print(c, text) || is_covered(c, text.rect) ||
                    c.blockCount == Context::MAX_BLOCKS)
                    continue;
                Block b;
                b.rect = Intersect(Widened(text.rect, text.height / 4), c.image->Bounds());
                b.type = TEXT;
                b.active = LIVE;
                c.blocks[c.blockCount++] = b;
                c.blocks[i].type = BIG_PICTURE; // stays whole
            }
        }
    }
}

} // namespace decomp
