// Paragraphs and captions that stuck to a table without upright lines are cut from it.
//
// Rows of a table have wide gaps between their fields. A line of prose runs across the gaps that the rows leave, and
// the columns could not be told with it among them. A line with a single short field goes with its nearer neighbour.
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

enum class Kind { Row, Prose, Either };

class Lines {
public:
    Lines(const Context &context, const Block &block)
        : c_(context), b_(block), lines_(c_.words.in(b_.rect), c_.words.wide())
    {
        for (const Row &line : lines_)
            if (line.fields.size() >= FEWEST_FIELDS)
                rows_.push_back(&line);
        for (const Row &line : lines_)
            kinds_.push_back(kind(line));
    }

    bool mixed() const
    {
        constexpr size_t FEWEST_ROWS = 3;
        return rows_.size() >= FEWEST_ROWS && std::count(kinds_.begin(), kinds_.end(), Kind::Prose) > 0;
    }

    // Where one kind ends and the other begins, with the kind above.
    struct Cut {
        int y;
        Kind above;
    };
    std::vector<Cut> cuts()
    {
        settle();
        std::vector<Cut> found;
        for (size_t l = 1; l < kinds_.size(); ++l)
            if (kinds_[l] != kinds_[l - 1])
                found.push_back({lines_[l].rect.top, kinds_[l - 1]});
        return found;
    }

private:
    static constexpr size_t FEWEST_FIELDS = 4;

    Kind kind(const Row &line) const
    {
        if (line.fields.size() >= FEWEST_FIELDS)
            return Kind::Row;
        const int wide = std::max(Width(b_.rect) / 2, 2 * c_.xres);
        return std::any_of(line.fields.begin(), line.fields.end(),
                           [&](const Span &field) { return field.width() >= wide && covers_gaps(field); })
                   ? Kind::Prose
                   : Kind::Either;
    }

    // Two gaps and more of most rows. A heading may stand over two columns, and a cell may have several long lines.
    bool covers_gaps(const Span &field) const
    {
        const auto covered = std::count_if(rows_.begin(), rows_.end(), [&](const Row *row) {
            int gaps = 0;
            for (const Span &gap : row->gaps(1))
                gaps += gap.left > field.left && gap.right < field.right;
            return gaps >= 2;
        });
        return 2 * covered > std::ssize(rows_);
    }

    void settle()
    {
        const std::vector<Kind> kinds = kinds_;
        for (size_t l = 0; l < kinds.size(); ++l) {
            if (kinds[l] != Kind::Either)
                continue;
            size_t next = l;
            while (next < kinds.size() && kinds[next] == Kind::Either)
                ++next;
            const int above = l ? lines_.white_above(l) : INT32_MAX;
            const int below = next < kinds.size() ? lines_.white_above(l + 1) : INT32_MAX;
            kinds_[l] = above <= below ? kinds_[l - 1] : kinds[next];
        }
    }

    const Context &c_;
    const Block &b_;
    const PageRows lines_;
    std::vector<const Row *> rows_; // those of the table among them
    std::vector<Kind> kinds_;
};

// Those in the head of a table say nothing about what stands around it.
bool has_upright_line(Context &c, const RECT &block)
{
    return MarkBlockRules(c, block).vertical &&
           std::any_of(c.verticalRules.begin(), c.verticalRules.end(),
                       [&](const RuleLine &rule) { return rule.flags && 3 * rule.length > Height(block); });
}

} // namespace

void CutProseFromTables(Context &c)
{
    constexpr int FIT = FIT_LEFT | FIT_RIGHT, TEXT = FIT | MAKE_TEXT;
    for (int i = 0, end = c.blockCount; i < end; ++i) {
        stop_point();
        const Block &b = c.blocks[i];
        if (!IsTextLike(b) || b.active == GRIDDED || b.passFlags || has_upright_line(c, b.rect))
            continue;
        Lines lines(c, b);
        if (!lines.mixed())
            continue;
        const std::vector<Lines::Cut> cuts = lines.cuts();
        if (!std::all_of(cuts.begin(), cuts.end(), [&](const Lines::Cut &cut) { return CanSplitAt(c, i, cut.y); }))
            continue;
        for (auto cut = cuts.rbegin(); cut != cuts.rend(); ++cut) { // the lower part leaves the block
            const bool prose = cut->above == Kind::Prose;
            SplitBlockAt(c, i, cut->y, prose ? TEXT : FIT, prose ? FIT : TEXT);
        }
    }
}

} // namespace decomp
