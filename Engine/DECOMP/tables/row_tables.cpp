// Tables from rows: high, narrow blocks side by side that start and end together are the columns of a table.
//
// Every block has a score that tells how narrow it is; a row needs the more of it the higher it is. Block::next holds
// the score, Block::mark tells that a block is in the row at work.
#include "Ground/job_worker.h"
#include "DECOMP/blocks/block_kinds.h"
#include "DECOMP/steps.h"

namespace decomp {

namespace {

constexpr size_t FewestColumns = 3;
constexpr int LeastScore = 8;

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

class Row {
public:
    Row(Context &context, int first) : c(context), m_slack(c.unit / 6) { add(first); }
    ~Row()
    {
        for (int k : m_members)
            c.blocks[k].mark = 0;
    }

    bool find()
    {
        constexpr int MostRounds = 20; // blocks at the ends may come and go
        for (int round = 0; round < MostRounds; ++round) {
            walk(RightOfBlock);
            walk(LeftOfBlock);
            if (m_members.size() < FewestColumns || m_score < LeastScore)
                return false;
            if (!extend())
                return m_score > 0 && is_table();
        }
        return false;
    }

    void make_table()
    {
        for (int k : m_members)
            c.blocks[k].active = REMOVED;
        Block &table = c.blocks[m_members[0]];
        table.active = LIVE;
        table.type = TABLE;
        table.rect = m_rect;
    }

private:
    void add(int k)
    {
        Block &b = c.blocks[k];
        m_members.push_back(k);
        m_rect = Hull(m_rect, b.rect);
        m_score += b.next + 1;
        b.mark = 1;
    }

    bool stops(const Block &b) const
    {
        return b.rect.top < m_rect.top - m_slack || b.rect.bottom > m_rect.bottom + m_slack ||
               (Width(b.rect) >= c.unit && (b.type == COLUMN || b.active == GRIDDED));
    }

    void walk(int (*neighbour)(const Context &, int))
    {
        for (int k = neighbour(c, m_members[0]); k >= 0; k = neighbour(c, k)) {
            const Block &b = c.blocks[k];
            if ((k < c.firstWorking && b.type != RULE) || stops(b))
                return;
            if (k >= c.firstWorking && !b.mark && b.rect.top < m_rect.top + m_slack &&
                b.rect.bottom > m_rect.bottom - m_slack)
                add(k);
        }
    }

    // Takes what lies in the row. A block that reaches far out of it costs the row its first or last column. True when
    // the row may reach further blocks now.
    bool extend()
    {
        bool changed = false;
        for (int k = 0; k < c.blockCount; ++k) {
            const Block &b = c.blocks[k];
            if (!IsLive(b) || b.mark || !Overlap(b.rect, m_rect))
                continue;
            if (IsWorking(c, k) && !Contains(Widened(m_rect, m_slack), b.rect)) {
                if (!drop_end(b.rect)) {
                    m_score = 0;
                    return false;
                }
                continue;
            }
            changed |= !IsWorking(c, k) || !Contains(m_rect, b.rect);
            add(k);
        }
        return changed;
    }

    bool drop_end(const RECT &other)
    {
        const auto byLeft = [&](int a, int b) { return c.blocks[a].rect.left < c.blocks[b].rect.left; };
        const auto byRight = [&](int a, int b) { return c.blocks[a].rect.right < c.blocks[b].rect.right; };
        if (m_members.size() < 2)
            return false;
        const auto others = m_members.begin() + 1;
        for (const auto end : {std::min_element(others, m_members.end(), byLeft),
                               std::max_element(others, m_members.end(), byRight)}) {
            RECT rest{};
            int score = 0;
            for (int k : m_members)
                if (k != *end) {
                    rest = Hull(rest, c.blocks[k].rect);
                    score += c.blocks[k].next + 1;
                }
            if (Overlap(rest, other))
                continue;
            c.blocks[*end].mark = 0;
            m_members.erase(end);
            m_rect = rest;
            m_score = score;
            return true;
        }
        return false;
    }

    // Wide gaps and columns of different widths speak for a table.
    int gap_score() const
    {
        std::vector<int> order = m_members;
        std::stable_sort(order.begin(), order.end(),
                         [&](int a, int b) { return c.blocks[a].rect.left < c.blocks[b].rect.left; });
        int score = 0;
        for (size_t k = 1; k < order.size(); ++k)
            score += 4 * std::max(GapAcross(c.blocks[order[k - 1]], c.blocks[order[k]]), 0) / c.unit;
        for (size_t a = 0; a < order.size(); ++a)
            for (size_t b = a + 1; b < order.size(); ++b)
                score += std::abs(Width(c.blocks[order[a]].rect) - Width(c.blocks[order[b]].rect)) > m_slack;
        return score;
    }

    bool is_table() const
    {
        const int height = Height(m_rect);
        const int score = m_score + (c.pageWidth + height) / Width(m_rect) + gap_score();
        return score >= (height < 2 * c.unit ? 25 : height < 5 * c.unit ? 40 : 60);
    }

    Context &c;
    const int m_slack;
    std::vector<int> m_members; // the block that the row was started from comes first
    RECT m_rect{};
    int m_score = 0;
};

} // namespace

void TablesFromRows(Context &c)
{
    if (!score_narrowness(c))
        return;
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        stop_point();
        if (!IsLive(c.blocks[i]) || !c.blocks[i].next)
            continue;
        Row row(c, i);
        if (row.find())
            row.make_table();
    }
    TableGrowth(c);
}

} // namespace decomp
