// Paragraphs and captions that stuck to a table without upright lines are cut from it.
//
// Rows of a table have wide gaps between their fields. A line of prose runs across the gaps that the rows leave, and
// the columns could not be told with it among them. A line with a single short field goes with its nearer neighbour.
#include "DECOMP/real_pages/rows.h"
#include "DECOMP/steps.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

enum class Kind { Row, Prose, Either };

class Lines {
public:
    Lines(const Context &context, const Block &block) : c_(context), b_(block)
    {
        for (int l = 0; l < b_.lineCount; ++l) {
            fields_.push_back(fields(c_.lines[b_.firstLine + l]));
            if (fields_.back().size() >= FEWEST_FIELDS)
                rows_.push_back(size_t(l));
        }
        for (const std::vector<Span> &line : fields_)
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
                found.push_back({rect(l).top, kinds_[l - 1]});
        return found;
    }

private:
    static constexpr size_t FEWEST_FIELDS = 4;

    const RECT &rect(size_t l) const { return c_.lines[b_.firstLine + int(l)].rect; }

    std::vector<Span> fields(const TextLine &line) const
    {
        Words words;
        for (int s = line.firstSegment; s < line.firstSegment + line.segmentCount; ++s)
            words.push_back(c_.segments[s].rect);
        return FieldsOf(words, b_.lineHeight * 3 / 2);
    }

    Kind kind(const std::vector<Span> &line) const
    {
        if (line.size() >= FEWEST_FIELDS)
            return Kind::Row;
        for (const Span &field : line)
            if (field.right - field.left >= std::max(Width(b_.rect) / 2, 2 * c_.xres) && covers_gaps(field))
                return Kind::Prose;
        return Kind::Either;
    }

    // Two gaps and more of most rows. A heading may stand over two columns, and a cell may have several long lines.
    bool covers_gaps(const Span &field) const
    {
        const auto covered = std::count_if(rows_.begin(), rows_.end(), [&](size_t row) {
            int gaps = 0;
            for (size_t f = 1; f < fields_[row].size(); ++f)
                gaps += fields_[row][f - 1].right > field.left && fields_[row][f].left < field.right;
            return gaps >= 2;
        });
        return 2 * size_t(covered) > rows_.size();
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
            const int above = l ? rect(l).top - rect(l - 1).bottom : INT32_MAX;
            const int below = next < kinds.size() ? rect(l + 1).top - rect(l).bottom : INT32_MAX;
            kinds_[l] = above <= below ? kinds_[l - 1] : kinds[next];
        }
    }

    const Context &c_;
    const Block &b_;
    std::vector<std::vector<Span>> fields_;
    std::vector<size_t> rows_;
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
