// Pieces of photographs and drawings that were taken for text become pictures.
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/print_lines.h"
#include "img.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int FEWEST_MARKS = 6;
constexpr int IN_LINES = 3; // a third of the marks; of print, more stand in lines

std::vector<RECT> letters_in(const Context &c, const RECT &area)
{
    constexpr int SPECK = 40; // a fortieth of an inch
    std::vector<RECT> marks;
    const RECT r = Intersect(area, c.image->Bounds());
    if (Empty(r))
        return marks;
    add_marks(c.image, &r, marks);
    std::erase_if(marks, [&](const RECT &m) { return Height(m) < c.yres / SPECK; });
    return marks;
}

// Formulas and margins full of numbers have few lines, too, but no picture beside them.
bool touches_picture(const Context &c, const RECT &rect)
{
    constexpr int NEAR = 10; // a tenth of an inch
    const RECT around = Widened(rect, c.xres / NEAR, c.yres / NEAR);
    return std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount, [&](const Block &b) {
        return b.active && IsPicture(b) && Overlap(b.rect, around) &&
               (Overlap(b.rect, rect) || !IsPhotograph(c, b.rect));
    });
}

// A grey photograph may leave nothing but specks, and no picture. No text of that size is without lines.
bool is_large(const Context &c, const Block &b)
{
    constexpr int64_t LARGE = 4; // square inches
    return Area(b.rect) > LARGE * c.xres * c.yres;
}

// Letters of white print may run together in a coarse scan; that they are letters was found before it was turned.
bool is_white_print(const Context &c, const Block &b)
{
    const std::vector<RECT> turned = TurnedAreas(c);
    return std::any_of(turned.begin(), turned.end(), [&](const RECT &area) { return Contains(area, b.rect); });
}

// A photograph that was scanned without its shades: marks of all sizes, in no lines. Of the texts on 200
// pages not one is like that.
bool is_blotted(const Context &c, const Block &b)
{
    constexpr int BLOT = 5;    // a fifth of an inch
    constexpr int MARKS = 150; // hundredths of the area that the lines take
    const int side = c.yres / BLOT;
    const std::vector<RECT> words = WordsOf(c, b);
    if (std::none_of(words.begin(), words.end(), [&](const RECT &word) { return Height(word) >= side; }))
        return false;
    stop_point();
    const std::vector<RECT> marks = letters_in(c, b.rect);
    const PrintLines print(marks);
    int64_t ofMarks = 0, ofLines = 0;
    for (const RECT &mark : marks)
        ofMarks += Area(mark);
    for (const PrintLines::Line &line : print.lines)
        ofLines += Area(line.rect);
    return print.letters >= FEWEST_MARKS && IN_LINES * print.inLines < print.letters && MARKS * ofLines < 100 * ofMarks;
}

bool is_noise(const Context &c, const Block &b)
{
    constexpr int IN_LINES_ALONE = 10; // a tenth of the marks where no picture is near
    const bool beside = touches_picture(c, b.rect);
    if (!b.active || !IsTextLike(b) || b.table || b.type == TABLE)
        return false;
    if (!beside && !is_large(c, b))
        return is_blotted(c, b) && !is_white_print(c, b);
    stop_point();
    const PrintLines lines(letters_in(c, b.rect));
    const bool isNoise =
        lines.letters >= FEWEST_MARKS && (beside ? IN_LINES : IN_LINES_ALONE) * lines.inLines < lines.letters;
    return (isNoise || (!beside && is_blotted(c, b))) && !is_white_print(c, b);
}

// The lower part of a picture may have come together with the caption below it, the upper one with a title. Empty for none.
RECT print_outside(const Context &c, const RECT &noise)
{
    constexpr int LOWEST = 10; // a tenth of an inch
    for (int i = 0; i < c.blockCount; ++i) {
        const Block &picture = c.blocks[i];
        if (!picture.active || !IsPicture(picture) || !Overlap(picture.rect, noise))
            continue;
        const RECT below = {noise.left, picture.rect.bottom, noise.right, noise.bottom};
        const RECT above = {noise.left, noise.top, noise.right, picture.rect.top};
        for (const RECT &rest : {below, above})
            if (Height(rest) > c.yres / LOWEST && IsPrint(c, rest))
                return rest;
    }
    return {};
}

} // namespace

bool IsPrint(const Context &c, const RECT &area)
{
    const PrintLines lines(letters_in(c, area));
    return lines.letters >= FEWEST_MARKS && 2 * lines.inLines >= lines.letters;
}

void ShadedTextToPictures(Context &c)
{
    if (!c.difference)
        return;
    for (int i = 0; i < c.blockCount; ++i)
        if (Block &b = c.blocks[i];
            IsTextLike(b) && b.type != TABLE && !IsPrint(c, b.rect) && LookOf(c, b.rect).surely_picture())
            b.type = PICTURE;
}

void NoiseToPictures(Context &c)
{
    for (bool found = true; found;) { // one piece leads to the next
        found = false;
        for (int i = 0; i < c.blockCount; ++i)
            if (is_noise(c, c.blocks[i])) {
                const RECT print = print_outside(c, c.blocks[i].rect);
                if (Empty(print))
                    c.blocks[i].type = PICTURE;
                else
                    c.blocks[i].rect = print;
                found = true;
            }
    }
}

} // namespace decomp
