// Texts that belong together become one again, whatever has cut them on the way: labels and their values, and the two sides of
// a blackened passage.
#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/texts.h"

namespace decomp {

bool IsPlainText(const Block &b) { return b.active && IsTextLike(b) && !b.table && b.type != TABLE && !b.passFlags; }

bool HoldsOnly(const Context &c, const RECT &area, const std::vector<int> &texts)
{
    if (std::ranges::count_if(AreasOf(c, CARDS), [&](const RECT &card) { return Overlap(card, area); }) > 1)
        return false; // each is read for itself
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && IsTextLike(b) && Overlap(b.rect, area) &&
                                          std::find(texts.begin(), texts.end(), i) == texts.end())
            return false;
    return true;
}

int JoinTexts(Context &c, const std::vector<int> &texts)
{
    const int first =
        *std::min_element(texts.begin(), texts.end(), [&](int a, int b) { return c.blocks[a].seq < c.blocks[b].seq; });
    c.blocks[first].type = TEXT;
    for (const int i : texts)
        if (i != first) {
            c.blocks[first].rect = Hull(c.blocks[first].rect, c.blocks[i].rect);
            TakeLines(c, first, i);
            c.blocks[i].active = REMOVED;
        }
    return first;
}

namespace {

// Labels and their values: frames and dark grounds around them may have cut them, lines of two heights, or white that other
// columns below have as well.

class Rows {
public:
    Rows(Context &context, const RECT &rows) : c_(context)
    {
        for (int i = 0; i < c_.blockCount; ++i)
            if (const Block &b = c_.blocks[i]; IsPlainText(b)) {
                const RECT common = Intersect(b.rect, rows);
                if (4 * Width(common) > 3 * Width(b.rect) && 4 * Height(common) > 3 * Height(b.rect))
                    parts_.push_back(i);
            }
        if (hold_columns())
            parts_.clear();
    }

    bool join_two()
    {
        for (size_t a = 0; a < parts_.size(); ++a)
            for (size_t b = a + 1; b < parts_.size(); ++b)
                if (const RECT &one = c_.blocks[parts_[a]].rect, &other = c_.blocks[parts_[b]].rect;
                    OverlapDown(one, other) && stand_close(one, other) && HoldsOnly(c_, Hull(one, other), parts_)) {
                    parts_[a] = JoinTexts(c_, {parts_[a], parts_[b]});
                    parts_.erase(parts_.begin() + ptrdiff_t(b));
                    return true;
                }
        return false;
    }

private:
    // Two lists of a form, whose boxes for ticks stand level, are farther apart than labels and their values.
    bool stand_close(const RECT &a, const RECT &b) const
    {
        return std::max(a.left, b.left) - std::min(a.right, b.right) < c_.xres;
    }

    // Two texts of one width and many lines: contents or prose in columns. Labels are narrower than their values, and figures
    // have no room for text.
    bool hold_columns() const
    {
        constexpr int FEWEST_LINES = 6;
        constexpr int ONE_WIDTH = 70; // hundredths of the wider one
        return std::any_of(parts_.begin(), parts_.end(), [&](int i) {
            return std::any_of(parts_.begin(), parts_.end(), [&](int k) {
                const Block &a = c_.blocks[i], &b = c_.blocks[k];
                return a.rect.right <= b.rect.left && std::min(a.lineCount, b.lineCount) >= FEWEST_LINES &&
                       Width(a.rect) > c_.xres &&
                       100 * std::min(Width(a.rect), Width(b.rect)) >
                           ONE_WIDTH * std::max(Width(a.rect), Width(b.rect));
            });
        });
    }

    Context &c_;
    std::vector<int> parts_; // the blocks in these rows
};

} // namespace

namespace {

// Figures belong to the words on their lines, also where nothing else told that the two make rows.
bool answer_lines(const Context &c, const RECT &names, const RECT &figures)
{
    constexpr int FEWEST_LINES = 2;
    const RECT between = {names.right, figures.top, figures.left, figures.bottom};
    if (Width(between) <= 0 || Width(between) > c.xres || !OverlapDown(names, figures) ||
        std::any_of(c.alleys.begin(), c.alleys.end(), [&](const Alley &alley) { return Overlap(alley.rect, between); }))
        return false;
    const Column left(c.words.in(names)), right(c.words.in(figures));
    return right.count() >= FEWEST_LINES && left.count() == right.count() &&
           LevelLines(left.lines, right.lines) == 100 && AreFigures(c, right);
}

bool join_figures(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &names = c.blocks[i], &figures = c.blocks[k];
            if (i != k && IsPlainText(names) && IsPlainText(figures) && answer_lines(c, names.rect, figures.rect) &&
                HoldsOnly(c, Hull(names.rect, figures.rect), {i, k})) {
                JoinTexts(c, {i, k});
                return true;
            }
        }
    return false;
}

} // namespace

void JoinRows(Context &c)
{
    for (const RECT &area : AreasOf(c, READ_ACROSS))
        for (Rows rows(c, area); rows.join_two();) {}
    while (join_figures(c)) {}
    DropEmptyBlocks(c);
}

namespace {

// A passage that was blackened stands between words of one line: what lies on its two sides is one text, no columns.

constexpr double BLACKENED = 0.65; // of what lies between two texts: bars leave some white between lines, pictures more
constexpr int NARROWEST = 3;       // a third of a letter's height: what touches a picture's edge stands beside it
constexpr double HIGHEST = 1.5;    // inches: what is higher is a picture that text runs around

bool on_photograph(const Context &c, const RECT &r)
{
    return std::any_of(c.photographs.begin(), c.photographs.end(), [&](const RECT &p) { return Overlap(p, r); });
}

// In most of their rows.
bool stand_around_black(const Context &c, const RECT &left, const RECT &right)
{
    const RECT between = {left.right, std::max(left.top, right.top), right.left, std::min(left.bottom, right.bottom)};
    return NARROWEST * Width(between) > c.words.height() && Height(between) > 0 && Height(between) < HIGHEST * c.yres &&
           2 * Height(between) > std::min(Height(left), Height(right)) && !on_photograph(c, between) &&
           BlackShare(c, between) > BLACKENED;
}

bool join_two(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i)
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &left = c.blocks[i], &right = c.blocks[k];
            if (i != k && IsPlainText(left) && IsPlainText(right) && stand_around_black(c, left.rect, right.rect) &&
                HoldsOnly(c, Hull(left.rect, right.rect), {i, k})) {
                JoinTexts(c, {i, k});
                return true;
            }
        }
    return false;
}

} // namespace

void JoinAroundBlack(Context &c)
{
    while (join_two(c)) {}
    DropEmptyBlocks(c);
}

} // namespace decomp
