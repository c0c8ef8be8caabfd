// Text that runs around a picture or around a quotation is parted from it: above, beside and below.
//
// Left whole, such a text is read right across what interrupts it, and each line gets a piece of that.
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/interrupted_text.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int FEWEST_WORDS = 3; // beside a picture
constexpr int FEWEST_LINES = 4; // of a text that runs around one

// The picture with the white above and below it: text that runs beside it may begin a little higher.
RECT with_white(const Context &c, const Block &b, const RECT &picture)
{
    RECT r = {picture.left, std::min(b.rect.top, picture.top), picture.right, std::max(b.rect.bottom, picture.bottom)};
    for (const RECT &word : WordsOf(c, b)) {
        if (!OverlapAcross(word, picture))
            continue;
        if (word.top + word.bottom < 2 * picture.top)
            r.top = std::clamp(word.bottom, r.top, picture.top);
        else if (word.top + word.bottom >= 2 * picture.bottom)
            r.bottom = std::clamp(word.top, picture.bottom, r.bottom);
    }
    return r;
}

// Words that lie on the upright edges of a picture.
int words_across(const Context &c, const Block &b, const RECT &picture)
{
    constexpr int SLACK = 50; // a fiftieth of an inch
    const int slack = c.xres / SLACK;
    int count = 0;
    for (const RECT &word : WordsOf(c, b))
        if (OverlapDown(word, picture))
            for (const int edge : {picture.left, picture.right})
                count += word.left < edge - slack && word.right > edge + slack;
    return count;
}

// Text on both sides of a picture is two columns: DivideBlocks() parts them.
bool runs_around(const Context &c, const Block &b, const RECT &picture, const TextAround &text)
{
    constexpr int NARROWEST = 15, LOWEST = 4; // a fifteenth of an inch, a quarter
    constexpr int WIDEST = 75;                // hundredths of the text's width
    constexpr int ON_EDGES = 6;               // a sixth of the words beside the picture
    const RECT common = Intersect(b.rect, picture);
    const int words = std::max(text.words[LEFT], text.words[RIGHT]),
              other = std::min(text.words[LEFT], text.words[RIGHT]);
    const int width = std::max(Width(text.rects[LEFT]), Width(text.rects[RIGHT]));
    const bool interrupts = Width(common) >= c.xres / NARROWEST && Height(common) >= c.yres / LOWEST &&
                            100 * Width(common) <= WIDEST * Width(b.rect);
    return interrupts && words >= FEWEST_WORDS && other <= 1 && 2 * width >= c.xres && // half an inch
           ON_EDGES * words_across(c, b, picture) <= words &&
           !(text.words[INSIDE] >= FEWEST_WORDS && IsPrint(c, common));
}

} // namespace

// The parts of a block come at the end, and are looked at again for the next picture only.
void PartTextFromPictures(Context &c)
{
    for (int k = 0, end = c.blockCount; k < end; ++k) {
        stop_point();
        const RECT picture = c.blocks[k].rect;
        if (!c.blocks[k].active || !IsPicture(c.blocks[k]))
            continue;
        for (int i = c.blockCount - 1; i >= 0; --i) {
            if (!IsPlainText(c.blocks[i]) || c.blocks[i].lineCount < FEWEST_LINES ||
                !Overlap(picture, c.blocks[i].rect))
                continue;
            const TextAround text(c, c.blocks[i], with_white(c, c.blocks[i], picture));
            if (runs_around(c, c.blocks[i], picture, text) && ReplaceByParts(c, i, text) && i < k) {
                --k;
                --end;
            }
        }
    }
}

void SetQuotationsApart(Context &c)
{
    for (const RECT &quotation : c.quotations) {
        RECT words{};
        for (int i = c.blockCount - 1; i >= 0; --i) {
            stop_point();
            if (!IsPlainText(c.blocks[i]) || !Overlap(c.blocks[i].rect, quotation))
                continue;
            const TextAround text(c, c.blocks[i], quotation);
            const bool runsBeside = text.words[ABOVE] || text.words[BELOW];
            if (!text.words[INSIDE] && !runsBeside)
                continue;
            words = Hull(words, text.rects[INSIDE]);
            if (text.words[INSIDE] == text.all())
                DeleteBlock(c, i);
            else
                ReplaceByParts(c, i, text);
        }
        if (Empty(words))
            continue;
        Block own;
        own.type = TEXT;
        own.active = LIVE;
        own.rect = words;
        AppendBlockCopy(c, own);
    }
}

} // namespace decomp
