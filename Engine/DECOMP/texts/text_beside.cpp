// Text that runs around a picture, a quotation or a framed text is parted from it: above, beside and below.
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

void append_text(Context &c, const RECT &words)
{
    if (Empty(words))
        return;
    Block own;
    own.type = TEXT;
    own.active = LIVE;
    own.rect = words;
    AppendBlockCopy(c, own);
}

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

// Lines right below the picture that the text still runs beside, with more than a space between the two.
RECT caption_below(const Context &c, const Block &b, const RECT &picture, const TextAround &text)
{
    constexpr int SLACK = 25, NEAR = 5; // a twenty-fifth of an inch, a fifth
    const int slack = c.xres / SLACK;
    const RECT &column = text.rects[text.words[LEFT] > text.words[RIGHT] ? LEFT : RIGHT];
    const auto is_within = [slack](const RECT &word, const RECT &sides) {
        return word.left >= sides.left - slack && word.right <= sides.right + slack;
    };
    std::vector<RECT> words = WordsOf(c, b);
    std::erase_if(words, [&](const RECT &word) { return word.top + word.bottom < 2 * picture.bottom; });
    std::sort(words.begin(), words.end(), [](const RECT &x, const RECT &y) { return x.bottom < y.bottom; });
    RECT caption{};
    for (auto word = words.begin(); word != words.end();) {
        RECT below{}, beside{};
        const int middle = (word->top + word->bottom) / 2;
        for (; word != words.end() && word->top <= middle; ++word) {
            if (!is_within(*word, picture) && !is_within(*word, column))
                return caption;
            RECT &part = is_within(*word, picture) ? below : beside;
            part = Hull(part, *word);
        }
        const bool isFringe = Empty(caption) && word[-1].bottom < picture.bottom + c.yres / NEAR;
        if (isFringe && (Empty(below) || Empty(beside))) // of the picture, or the end of a line beside it
            continue;
        const int white = std::max(below.left - beside.right, beside.left - below.right);
        if (Empty(below) || Empty(beside) || white < Height(below))
            return caption;
        caption = Hull(caption, below);
    }
    return caption;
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
            const RECT white = with_white(c, c.blocks[i], picture);
            const TextAround text(c, c.blocks[i], white);
            if (!runs_around(c, c.blocks[i], picture, text))
                continue;
            const RECT caption = caption_below(c, c.blocks[i], picture, text);
            const RECT all = {white.left, white.top, white.right, std::max(white.bottom, caption.bottom)};
            if (!ReplaceByParts(c, i, TextAround(c, c.blocks[i], all)))
                continue;
            append_text(c, caption);
            if (i < k) {
                --k;
                --end;
            }
        }
    }
}

void SetQuotationsApart(Context &c)
{
    for (const RECT &quotation : AreasOf(c, INSERTS)) {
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
        append_text(c, words);
    }
}

} // namespace decomp
