// Print on pictures gets zones of its own: the title on a dark photograph, which recognition turns, and the words in the
// boxes of a diagram.
//
// Shapes of the size of letters are print when they stand in lines. White ones have nothing but black around them, black
// ones a frame. A panel full of the specks of its tint is no picture when one of its lines is longer than those that the
// specks of photographs make.
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int FEWEST_LETTERS = 6; // of a text
constexpr int SURE_LETTERS = 20;

using Text = PrintLines::Text;
using Segmentation = int32_t (*)(CImage *, const RECT *, SegmentCallback, void *);

// Pixels on each side of a text that belong to it.
int room_around(const Text &text)
{
    constexpr int ROOM = 25; // hundredths of a letter's height
    return ROOM * text.height / 100;
}

std::vector<RECT> letters_on(const Context &c, const RECT &area, Segmentation segmentation)
{
    constexpr int LOWEST = 25; // a twenty-fifth of an inch; the highest are an inch
    constexpr int WIDEST = 2;  // heights of a letter
    struct Letters {
        int least, most; // heights
        std::vector<RECT> boxes;
    } letters = {c.yres / LOWEST, c.yres, {}};
    segmentation(
        c.image, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            auto &found = *static_cast<Letters *>(user);
            if (Height(*box) >= found.least && Height(*box) <= found.most && Width(*box) <= WIDEST * Height(*box))
                found.boxes.push_back(*box);
            return 1;
        },
        &letters);
    return std::move(letters.boxes);
}

// Dark all around.
bool stands_on_black(const Context &c, const Text &text)
{
    constexpr double SIDE = 0.95, WITHIN = 0.5; // of the pixels around it are black, and of its own
    constexpr int LEAST_SIDE = 2;               // pixels
    const RECT &r = text.rect;
    const int by = std::max(LEAST_SIDE, room_around(text));
    const RECT around = Widened(r, by);
    return BlackShare(c, {around.left, around.top, around.right, r.top}) > SIDE &&
           BlackShare(c, {around.left, r.bottom, around.right, around.bottom}) > SIDE &&
           BlackShare(c, {around.left, r.top, r.left, r.bottom}) > SIDE &&
           BlackShare(c, {r.right, r.top, around.right, r.bottom}) > SIDE && BlackShare(c, r) > WITHIN;
}

// A line runs along each side, less than an inch away.
bool stands_in_frame(const Context &c, const Text &text)
{
    constexpr double LINE = 0.9; // of its pixels are black
    const RECT &r = text.rect;
    const auto finds = [&](auto side, int reach) {
        for (int distance = room_around(text); distance < reach; ++distance)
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
    const std::vector<RECT> turned = TurnedAreas(c); // black by now
    return std::any_of(turned.begin(), turned.end(), [&](const RECT &print) { return Overlap(print, area); });
}

namespace {

// Takes the place of what was found of it before.
void add_text(Context &c, const RECT &rect)
{
    const RECT place = Intersect(rect, c.area);
    if (Empty(place) || is_covered(c, rect) || c.blockCount == Context::MAX_BLOCKS)
        return;
    for (int i = 0; i < c.blockCount; ++i)
        if (IsTextLike(c.blocks[i]) && Contains(rect, c.blocks[i].rect))
            c.blocks[i].active = REMOVED;
    Block b;
    b.rect = place;
    b.type = TEXT;
    b.active = LIVE;
    c.blocks[c.blockCount++] = b;
}

void add_text(Context &c, int picture, const RECT &rect)
{
    const int before = c.blockCount;
    add_text(c, rect);
    if (c.blockCount > before)
        c.blocks[picture].type = BIG_PICTURE; // stays whole
}

// Nothing, unless one of the texts is surely print. Text beside the picture may lie in its rectangle. The bars of a bar code
// stand in line, too.
std::vector<Text> lines_within(const Context &c, const RECT &picture)
{
    constexpr int MOST = 75; // of a hundred marks: a text beside a thin drawing, which may be shorter
    std::vector<RECT> letters = letters_on(c, Intersect(picture, c.area), ImageSegmentation);
    std::erase_if(letters, [&](const RECT &letter) {
        const auto holds = [&](const RECT &photograph) { return Overlap(photograph, letter); };
        return is_covered(c, letter) || std::any_of(c.photographs.begin(), c.photographs.end(), holds);
    });
    const int marks = int(letters.size());
    std::vector<Text> texts = PrintLines(std::move(letters)).texts();
    const auto is_sure = [&](const Text &text) {
        const bool fillsPicture = text.letters >= SURE_LETTERS / 2 && 100 * text.letters > MOST * marks;
        return text.letters >= SURE_LETTERS || fillsPicture;
    };
    if (std::none_of(texts.begin(), texts.end(), is_sure))
        return {};
    std::erase_if(texts, [](const Text &text) { return text.letters < FEWEST_LETTERS; });
    return texts;
}

} // namespace

void TakePrintOnPictures(Context &c)
{
    struct Kind {
        Segmentation letters;
        bool (*is_print)(const Context &, const Text &);
    };
    constexpr int AROUND = 2, SLACK = 30; // half an inch, a thirtieth
    const std::vector<RECT> turned = TurnedAreas(c);
    for (int i = 0, end = c.blockCount; i < end; ++i) {
        const RECT around = Widened(c.blocks[i].rect, c.xres / AROUND), area = Intersect(around, c.area);
        if (!c.blocks[i].active || !IsPicture(c.blocks[i]))
            continue;
        for (const RECT &print : turned)
            if (Contains(Widened(c.blocks[i].rect, c.xres / SLACK), print))
                add_text(c, i, print);
        for (const Text &text : lines_within(c, c.blocks[i].rect))
            add_text(c, i, Widened(text.rect, room_around(text)));
        for (const auto &[letters, is_print] :
             {Kind{ImageSegmentation0, stands_on_black}, Kind{ImageSegmentation, stands_in_frame}}) {
            stop_point();
            for (const Text &text : PrintLines(letters_on(c, area, letters)).texts())
                if (text.letters >= FEWEST_LETTERS && is_print(c, text))
                    add_text(c, i, Widened(text.rect, room_around(text)));
        }
    }
    // A photograph that fills the page may have left as the desk around a sheet.
    for (const RECT &print : turned)
        if (CountActiveOverlapping(c, print) == 0)
            add_text(c, print);
    RemoveDeadBlocks(c);
}

} // namespace decomp
