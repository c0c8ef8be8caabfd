// Tables from rows: high, narrow blocks side by side that start and end together are the columns of a table.
//
// Every block has a score that tells how narrow it is; a row needs the more of it the higher it is. Block::next holds
// the score, Block::mark tells that a block is in the row at work.
#include "DECOMP/blocks/pipeline.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_COLUMNS = 3;
constexpr int LEAST_SCORE = 8;

// Tables in the leading region grow with those that are found here.
void MoveTablesToWorking(Context &c)
{
    const auto leading = c.blocks.begin();
    c.firstWorking = int(std::stable_partition(leading, leading + c.firstWorking,
                                               [](const Block &b) { return b.type != TABLE || !IsLive(b); }) -
                         leading);
}

bool score_narrowness(Context &c)
{
    bool any = false;
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        b.mark = b.next = 0;
        if (const int w = Width(b.rect), h = Height(b.rect);
            IsWorking(c, i) && IsLive(b) && b.type != COLUMN && w > 0 && w < 2 * c.unit && h > c.unit / 2) {
            b.next = c.unit / w + h / w + 1;
            any = true;
        }
    }
    return any;
}

class BlockRow {
public:
    BlockRow(Context &context, int first) : c_(context), slack_(c_.unit / 6) { add(first); }
    ~BlockRow()
    {
        for (int k : members_)
            c_.blocks[k].mark = 0;
    }

    bool find()
    {
        constexpr int MOST_ROUNDS = 20; // blocks at the ends may come and go
        for (int round = 0; round < MOST_ROUNDS; ++round) {
            walk(RightOfBlock);
            walk(LeftOfBlock);
            if (members_.size() < FEWEST_COLUMNS || score_ < LEAST_SCORE)
                return false;
            if (!extend())
                return score_ > 0 && is_table();
        }
        return false;
    }

    void make_table()
    {
        for (int k : members_)
            c_.blocks[k].active = REMOVED;
        Block &table = c_.blocks[members_[0]];
        table.active = LIVE;
        SuspectTable(table);
        table.rect = rect_;
    }

private:
    void add(int k)
    {
        Block &b = c_.blocks[k];
        members_.push_back(k);
        rect_ = Hull(rect_, b.rect);
        score_ += b.next + 1;
        b.mark = 1;
    }

    bool stops(const Block &b) const
    {
        return b.rect.top < rect_.top - slack_ || b.rect.bottom > rect_.bottom + slack_ ||
               (Width(b.rect) >= c_.unit && (b.type == COLUMN || b.active == GRIDDED));
    }

    void walk(int (*neighbour)(const Context &, int))
    {
        for (int k = neighbour(c_, members_[0]); k >= 0; k = neighbour(c_, k)) {
            const Block &b = c_.blocks[k];
            if ((k < c_.firstWorking && b.type != RULE) || stops(b))
                return;
            if (k >= c_.firstWorking && !b.mark && b.rect.top < rect_.top + slack_ &&
                b.rect.bottom > rect_.bottom - slack_)
                add(k);
        }
    }

    // Takes what lies in the row. A block that reaches far out of it costs the row its first or last column. True when
    // the row may reach further blocks now.
    bool extend()
    {
        bool changed = false;
        for (int k = 0; k < c_.blockCount; ++k) {
            const Block &b = c_.blocks[k];
            if (!IsLive(b) || b.mark || !Overlap(b.rect, rect_))
                continue;
            if (IsWorking(c_, k) && !Contains(Widened(rect_, slack_), b.rect)) {
                if (!drop_end(b.rect)) {
                    score_ = 0;
                    return false;
                }
                continue;
            }
            changed |= !IsWorking(c_, k) || !Contains(rect_, b.rect);
            add(k);
        }
        return changed;
    }

    bool drop_end(const RECT &other)
    {
        const auto byLeft = [&](int a, int b) { return c_.blocks[a].rect.left < c_.blocks[b].rect.left; };
        const auto byRight = [&](int a, int b) { return c_.blocks[a].rect.right < c_.blocks[b].rect.right; };
        if (members_.size() < 2)
            return false;
        const auto others = members_.begin() + 1;
        for (const auto end :
             {std::min_element(others, members_.end(), byLeft), std::max_element(others, members_.end(), byRight)}) {
            RECT rest{};
            int score = 0;
            for (int k : members_)
                if (k != *end) {
                    rest = Hull(rest, c_.blocks[k].rect);
                    score += c_.blocks[k].next + 1;
                }
            if (Overlap(rest, other))
                continue;
            c_.blocks[*end].mark = 0;
            members_.erase(end);
            rect_ = rest;
            score_ = score;
            return true;
        }
        return false;
    }

    // Wide gaps and columns of different widths speak for a table.
    int gap_score() const
    {
        std::vector<int> order = members_;
        std::stable_sort(order.begin(), order.end(),
                         [&](int a, int b) { return c_.blocks[a].rect.left < c_.blocks[b].rect.left; });
        int score = 0;
        for (size_t k = 1; k < order.size(); ++k)
            score += 4 * std::max(GapAcross(c_.blocks[order[k - 1]], c_.blocks[order[k]]), 0) / c_.unit;
        for (size_t a = 0; a < order.size(); ++a)
            for (size_t b = a + 1; b < order.size(); ++b)
                score += std::abs(Width(c_.blocks[order[a]].rect) - Width(c_.blocks[order[b]].rect)) > slack_;
        return score;
    }

    bool is_table() const
    {
        const int height = Height(rect_);
        const int score = score_ + (c_.pageWidth + height) / Width(rect_) + gap_score();
        return score >= (height < 2 * c_.unit ? 25 : height < 5 * c_.unit ? 40 : 60);
    }

    Context &c_;
    const int slack_;
    std::vector<int> members_; // the block that the row was started from comes first
    RECT rect_{};
    int score_ = 0;
};

} // namespace

void TablesFromRows(Context &c)
{
    MoveTablesToWorking(c);
    if (!score_narrowness(c))
        return;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        stop_point();
        if (!IsLive(c.blocks[i]) || !c.blocks[i].next)
            continue;
        BlockRow row(c, i);
        if (row.find())
            row.make_table();
    }
    TableGrowth(c);
}

} // namespace decomp
