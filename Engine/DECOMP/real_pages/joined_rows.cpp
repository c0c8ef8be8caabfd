// Labels and their values are one text in the end, whatever has cut them on the way: frames and dark grounds around them, lines
// of two heights, white that other columns below have as well.
#include "DECOMP/real_pages/joined_texts.h"
#include "DECOMP/steps.h"
#include "DECOMP/words/block_lines.h"

namespace decomp {

namespace {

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

void JoinRows(Context &c)
{
    for (const RECT &area : c.readAcross)
        for (Rows rows(c, area); rows.join_two();) {}
    DropEmptyBlocks(c);
}

} // namespace decomp
