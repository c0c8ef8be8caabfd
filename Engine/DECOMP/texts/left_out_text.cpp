// The net below all steps: what the page's letters show as text ends in some block.
//
// What lies outside every block, or in the picture of a chart, is looked at on a reduced page, where it costs next to
// nothing: most pages have nothing there. Its pieces are gathered to lines, and a line is text when its letters on the page
// itself agree in height and stand on one baseline. A mark that is alone must look like a letter of this page in every way,
// so dust, rules, borders and the shades of pictures stay outside. A line joins the text that it belongs to, or becomes a
// block after it.
#include "DECOMP/ink/ink.h"
#include "DECOMP/order/order.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "IMG/marks.h"
#include "img.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr size_t MOST_PIECES = 1500; // more are noise or a screen
constexpr int DUST = 75;             // a seventy-fifth of an inch

// Letters of a rectangle of the page.
struct Line {
    RECT rect{};
    int height = 0; // of most letters
    int letters = 0;
};

class LeftOut {
public:
    explicit LeftOut(Context &context) : c_(context), usual_(UsualWordHeight(c_)) {}

    std::vector<Line> find()
    {
        std::vector<RECT> pieces = pieces_outside();
        drop_shades(pieces);
        std::vector<Line> lines;
        if (pieces.size() > MOST_PIECES)
            return lines;
        const std::vector<RECT> rects = gather(pieces);
        for (const RECT &rect : rects) {
            stop_point();
            if (const Line line = read(rect); is_text(line))
                lines.push_back(line);
        }
        drop_next_page(lines);
        drop_drawn_marks(lines, rects);
        return lines;
    }

private:
    // What lies in the margins is the next page's, and so is everything between a line that the image's edge cuts and
    // that edge.
    void drop_next_page(std::vector<Line> &lines) const
    {
        constexpr int MARGIN = 4; // a quarter of an inch
        constexpr int CUT = 10;   // a tenth of an inch from the edge
        const int margin = c_.xres / MARGIN, cut = c_.xres / CUT;
        int left = margin, right = c_.pageWidth - margin;
        for (const Line &line : lines) {
            if (line.rect.left < cut)
                left = std::max(left, int(line.rect.right));
            if (line.rect.right > c_.pageWidth - cut)
                right = std::min(right, int(line.rect.left));
        }
        std::erase_if(lines, [&](const Line &line) { return line.rect.right <= left || line.rect.left >= right; });
    }

    // The figures of a chart are most of what has the size of letters there. The stars of a photograph and the marks of a
    // plot are many, and few of them look like letters, nor do they make long lines.
    void drop_drawn_marks(std::vector<Line> &lines, const std::vector<RECT> &rects) const
    {
        constexpr int LONG_LINE = 10;    // letters
        constexpr int LEAST_OF_TEXT = 2; // thirds of the marks as high as letters
        for (const Block &b : pictures()) {
            const auto isHere = [&](const Line &line) { return Overlap(line.rect, b.rect); };
            const auto marks = std::count_if(rects.begin(), rects.end(), [&](const RECT &r) {
                return Overlap(r, b.rect) && 2 * Height(r) > usual_ && Height(r) < 2 * usual_;
            });
            if (3 * std::count_if(lines.begin(), lines.end(), isHere) < LEAST_OF_TEXT * marks)
                std::erase_if(lines, [&](const Line &line) { return isHere(line) && line.letters < LONG_LINE; });
        }
    }

    // ---- what lies outside ----

    std::vector<RECT> pieces_outside()
    {
        const BitmapLock lock(c_.image);
        if (!lock)
            return {};
        page_ = ReducePage(lock.bits(), c_.image->BytesPerLine(), c_.pageWidth, c_.pageHeight, c_.reduceY);
        ReducedBitmap rest = page_;
        ClearDarkEdges(c_, rest);
        for (int i = 0; i < c_.blockCount; ++i)
            if (const Block &b = c_.blocks[i]; covers(b))
                ClearRect(rest, ToReduced(c_, b.rect));
        for (const RuleLine &r : c_.horizontalRules)
            clear_rule(rest, {r.x, std::min(r.y1, r.y2), r.x + r.length, std::max(r.y1, r.y2)}, 0, r.thickness);
        for (const RuleLine &r : c_.verticalRules)
            clear_rule(rest, {std::min(r.x1, r.x2), r.y, std::max(r.x1, r.x2), r.y + r.length}, r.thickness, 0);
        std::vector<RECT> pieces;
        for (const RECT &box : FindComponentBoxes(rest))
            if (const RECT r = Intersect(ToPage(c_, box), c_.area); can_hold_letters(r))
                pieces.push_back(r);
        return pieces;
    }

    std::vector<Block> pictures() const
    {
        std::vector<Block> found;
        std::copy_if(c_.blocks.begin(), c_.blocks.begin() + c_.blockCount, std::back_inserter(found),
                     [](const Block &b) { return b.active && IsPicture(b); });
        return found;
    }

    // In black and white a photograph falls into hundreds of pieces.
    void drop_shades(std::vector<RECT> &pieces) const
    {
        constexpr int MOST_OF_CHART = 100; // pieces
        for (const Block &b : pictures()) {
            const auto isHere = [&](const RECT &piece) { return Overlap(piece, b.rect); };
            if (std::count_if(pieces.begin(), pieces.end(), isHere) > MOST_OF_CHART)
                std::erase_if(pieces, isHere);
        }
    }

    // Charts and drawings hold words and figures; what looks like letters in a photograph is none.
    bool covers(const Block &b) const
    {
        if (!b.active || !IsPicture(b))
            return b.active && IsTextLike(b);
        return std::any_of(c_.photographs.begin(), c_.photographs.end(), [&](const RECT &photograph) {
            return 2 * Area(Intersect(photograph, b.rect)) > Area(b.rect);
        });
    }

    void clear_rule(ReducedBitmap &rest, const RECT &r, int across, int down) const
    {
        ClearRect(rest, ToReduced(c_, Widened(r, (across + 1) / 2, (down + 1) / 2)));
    }

    bool can_hold_letters(const RECT &r) const
    {
        constexpr int LOWEST = 40; // a fortieth of an inch
        constexpr int HIGHEST = 1; // inches
        constexpr int LONG = 8;    // heights: what is longer is a rule,
        constexpr int THICK = 20;  // unless it is as high as a twentieth of an inch
        const int w = Width(r), h = Height(r);
        return h >= c_.yres / LOWEST && h <= HIGHEST * c_.yres && w >= c_.xres / DUST &&
               (w <= LONG * h || h >= c_.yres / THICK);
    }

    // Pieces side by side on a line.
    std::vector<RECT> gather(std::vector<RECT> &pieces) const
    {
        constexpr int HIGHER = 3; // times as high as the other
        constexpr int APART = 3;  // half heights of the higher one
        std::stable_sort(pieces.begin(), pieces.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        std::vector<RECT> lines;
        for (const RECT &piece : pieces) {
            const auto line = std::find_if(lines.begin(), lines.end(), [&](const RECT &r) {
                const int low = std::min(Height(r), Height(piece)), high = std::max(Height(r), Height(piece));
                const int common = std::min(r.bottom, piece.bottom) - std::max(r.top, piece.top);
                return 2 * common > low && high <= HIGHER * low && piece.left - r.right <= APART * high / 2;
            });
            if (line == lines.end())
                lines.push_back(piece);
            else
                *line = Bounds(*line, piece);
        }
        return lines;
    }

    // ---- is it text? ----

    bool in_some_block(const RECT &r) const
    {
        const int x = (r.left + r.right) / 2, y = (r.top + r.bottom) / 2;
        return std::any_of(c_.blocks.begin(), c_.blocks.begin() + c_.blockCount, [&](const Block &b) {
            return covers(b) && Contains(b.rect, {x, y, x, y});
        });
    }

    // The letters that stand on the common baseline of a rectangle; none when they are not most of what lies there.
    Line read(const RECT &rect) const
    {
        constexpr int LOWEST = 4;       // a quarter of the rectangle's height
        constexpr int WIDEST = 6;       // heights of a letter: several that touch
        constexpr int OFF_BASELINE = 2; // fifths of a letter's height, as p and g reach below it
        std::vector<RECT> marks;
        add_marks(c_.image, &rect, marks);
        std::erase_if(marks, [&](const RECT &r) {
            return (Width(r) < c_.xres / DUST && Height(r) < c_.yres / DUST) || in_some_block(r);
        });
        std::vector<int> heights, bottoms;
        for (const RECT &r : marks)
            if (LOWEST * Height(r) > Height(rect))
                heights.push_back(Height(r));
        Line line;
        line.height = median(heights);
        const auto letter_like = [&](const RECT &r) {
            return 2 * Height(r) >= line.height && Height(r) <= 2 * line.height && Width(r) <= WIDEST * line.height;
        };
        for (const RECT &r : marks)
            if (letter_like(r))
                bottoms.push_back(r.bottom);
        const int baseline = median(bottoms);
        int others = 0;
        for (const RECT &r : marks)
            if (letter_like(r) && 5 * std::abs(r.bottom - baseline) <= OFF_BASELINE * line.height) {
                line.rect = Hull(line.rect, r);
                ++line.letters;
            } else {
                others += 2 * Height(r) >= line.height;
            }
        if (others > line.letters / 2)
            return {};
        return line;
    }

    bool is_text(const Line &line) const
    {
        constexpr int SURE_LETTERS = 3;
        constexpr int LOWEST = 50;         // a fiftieth of an inch
        constexpr int LOWEST_OF_USUAL = 3; // a third of the height of this page's words
        if (line.letters >= SURE_LETTERS)
            return line.height >= std::max(c_.yres / LOWEST, usual_ / LOWEST_OF_USUAL);
        return line.letters && usual_ && looks_like_letters(line) && stands_alone(line.rect) && is_black_enough(line);
    }

    // One or two marks: as high as this page's words, and as wide as letters.
    bool looks_like_letters(const Line &line) const
    {
        constexpr int LOWEST = 3, HIGHEST = 3; // fifths and halves of the height of this page's words
        constexpr int NARROWEST = 5;           // a fifth of the height
        constexpr int WIDEST = 3;              // half heights for each letter
        const int w = Width(line.rect), h = Height(line.rect);
        return 5 * line.height >= LOWEST * usual_ && 2 * line.height <= HIGHEST * usual_ && NARROWEST * w >= h &&
               2 * w <= WIDEST * h * line.letters;
    }

    bool is_black_enough(const Line &line) const
    {
        constexpr double MOST = 0.7, MOST_OF_TWO = 0.85; // of the rectangle
        return BlackShare(c_, line.rect) < (line.letters > 1 ? MOST_OF_TWO : MOST);
    }

    bool stands_alone(const RECT &r) const
    {
        constexpr int AROUND = 4;    // a quarter of its height
        constexpr int MOST_INK = 12; // tenths of its own
        const int own = CountInk(page_, ToReduced(c_, r));
        return 10 * CountInk(page_, ToReduced(c_, Widened(r, Height(r) / AROUND))) <= MOST_INK * own;
    }

    Context &c_;
    const int usual_;
    ReducedBitmap page_;
};

// ---- a place for it ----

// The line goes on with the block's text, or stands right above or below it.
bool belongs_to(const Line &line, const Block &b)
{
    constexpr int LOWEST = 3, HIGHEST = 2; // from a third of the height of the block's lines to twice as high
    constexpr int FARTHEST_BESIDE = 3;     // heights of a letter
    constexpr int BELOW_EACH_OTHER = 4;    // fifths of the narrower one
    const RECT &r = line.rect, &t = b.rect;
    const int h = line.height;
    if (b.table || !IsTextLike(b) || b.type == TABLE ||
        (b.lineHeight && (LOWEST * h < b.lineHeight || h > HIGHEST * b.lineHeight)))
        return false;
    if (2 * r.top >= 2 * t.top - h && 2 * r.bottom <= 2 * t.bottom + h)
        return std::max(r.left - t.right, t.left - r.right) < FARTHEST_BESIDE * h;
    const int common = std::min(r.right, t.right) - std::max(r.left, t.left);
    return r.top - t.bottom < h && t.top - r.bottom < h &&
           5 * common >= BELOW_EACH_OTHER * std::min(Width(r), Width(t));
}

// A bar code beside a headline may have been joined with it and cut off again: it is still a picture.
void take_lost_pictures(Context &c)
{
    for (const RECT &photograph : c.photographs) {
        const RECT picture = Intersect(photograph, c.area);
        if (Empty(picture) || std::any_of(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                                          [&](const Block &b) { return b.active && Overlap(b.rect, picture); }))
            continue;
        const int at = InsertZoneBlock(c, picture, BlockReadBefore(c, picture));
        if (at >= 0)
            c.blocks[at].type = BIG_PICTURE;
    }
}

} // namespace

void TakeLeftOutText(Context &c)
{
    take_lost_pictures(c);
    std::vector<Line> lines = LeftOut(c).find();
    std::stable_sort(lines.begin(), lines.end(), [](const Line &a, const Line &b) { return a.rect.top < b.rect.top; });
    for (const Line &line : lines) {
        int home = -1;
        for (int i = 0; i < c.blockCount && home < 0; ++i)
            if (c.blocks[i].active && belongs_to(line, c.blocks[i]) &&
                HasRoomFor(c, i, Bounds(c.blocks[i].rect, line.rect)))
                home = i;
        if (home >= 0)
            c.blocks[home].rect = Bounds(c.blocks[home].rect, line.rect);
        else
            InsertZoneBlock(c, line.rect, BlockReadBefore(c, line.rect));
    }
    if (!lines.empty())
        ReindexBlocks(c);
}

} // namespace decomp
