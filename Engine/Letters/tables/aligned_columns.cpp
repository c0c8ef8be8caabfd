// Blocks below each other that share an alignment are one column.
//
// Blocks that have only each other above and below form chains. A chain is cut where the text beside it reaches into it,
// and of what remains the longest run with one common alignment becomes a column.
#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"

namespace letters {

namespace {

// Differences must stay below this, so edges at 100 and 108 match while 100 and 109 do not.
constexpr int ALIGNED = 9; // pixels
// The order settles ties: heaviest_run replaces its best only by a run with more lines, so the
// flag listed earlier wins.
constexpr Alignment ALIGNMENTS[] = {ALIGNED_LEFT, ALIGNED_RIGHT, ALIGNED_AT_POINT, ALIGNED_CENTRE};

using Chain = std::vector<int>; // from the top

// Turns pairwise links between blocks into chains, cuts these into pieces and writes the columns
// found back into the page as columnUp and columnDown. It compares alignments and edges that must
// already have been measured, and only candidate blocks can be linked.
class ColumnFinder {
public:
    explicit ColumnFinder(TextPage &page) : page_(page) {}

    void find()
    {
        std::vector<int> next(page_.blocks.size(), -1), isLinked(next);
        // Links are collected for the whole page first, because a chain may only be followed from
        // its top and a block's upper partner must be known to tell that.
        for (const int i : page_.order)
            if (const int below = continuation(i); below >= 0) {
                next[size_t(i)] = below;
                isLinked[size_t(below)] = i;
            }
        for (const int i : page_.order) {
            // Skips blocks inside a chain, which are reached from its head, and blocks without any
            // partner.
            if (isLinked[size_t(i)] >= 0 || next[size_t(i)] < 0)
                continue;
            stop_point();
            Chain chain;
            for (int k = i; k >= 0; k = next[size_t(k)])
                chain.push_back(k);
            cut_at_neighbours(chain);
        }
    }

private:
    const TextBlock &block(int i) const { return page_.block(i); }

    // Index of the block that continues this one downwards, or -1. The link must be exclusive both
    // ways: one block below the upper, one above the lower. Text over numbers is refused, as a
    // heading would be, but numbers over text may pass.
    int continuation(int i) const
    {
        const TextBlock &upper = block(i);
        if (!upper.candidate || upper.below.size() != 1)
            return -1;
        const TextBlock &lower = block(upper.below[0]);
        if (!lower.candidate || lower.above.size() != 1 || std::abs(upper.unit - lower.unit) > 4 ||
            (upper.isText() && lower.numeric()) || neighbour_reaches_into(upper, lower) ||
            neighbour_reaches_into(lower, upper) || !near_enough(upper, lower))
            return -1;
        return upper.below[0];
    }

    bool near_enough(const TextBlock &upper, const TextBlock &lower) const
    {
        const int gap = lower.rect.top - upper.rect.bottom;
        if (upper.isText())
            return gap <= 7 * upper.unit;
        if (lower.numeric())
            return gap <= 12 * upper.unit;
        // Refuses a dense list of short lines above a block that is not numeric. With unit 10, 4
        // lines and 6 words (12 <= 12), a height under 80 breaks the link.
        return !(upper.lines > 2 && 2 * upper.wordCount <= 3 * upper.lines &&
                 Height(upper.rect) < 2 * upper.unit * upper.lines);
    }

    // Whether what stands beside a block stands above or below the other one.
    bool neighbour_reaches_into(const TextBlock &beside, const TextBlock &other) const
    {
        return (beside.left >= 0 && block(beside.left).rect.right > other.rect.left) ||
               (beside.right >= 0 && block(beside.right).rect.left < other.rect.right);
    }

    // Where a chain has to end because of what stands beside it; its length when nowhere.
    size_t first_cut(const Chain &chain) const
    {
        // Direct neighbours were already tested in continuation, so only pairs at least two apart
        // are compared.
        for (size_t k = 2; k < chain.size(); ++k) {
            stop_point();
            for (size_t earlier = 0; earlier + 1 < k; ++earlier) {
                if (neighbour_reaches_into(block(chain[earlier]), block(chain[k])))
                    return k;
                // Cuts above the earlier block, but never at 0, since cut_at_neighbours would then
                // loop forever. With k = 3 and earlier = 1 the first piece is block 0; in the
                // remainder the same pair gives 0, raised to 1, which splits block 1 off alone.
                if (neighbour_reaches_into(block(chain[k]), block(chain[earlier])))
                    return std::max<size_t>(earlier, 1);
            }
        }
        return chain.size();
    }

    void cut_at_neighbours(Chain chain)
    {
        while (!chain.empty()) {
            stop_point();
            const auto cut = chain.begin() + std::ptrdiff_t(first_cut(chain));
            align({chain.begin(), cut});
            chain.erase(chain.begin(), cut);
        }
    }

    // The alignments that two blocks have in common.
    uint8_t common(const TextBlock &upper, TextBlock &lower) const
    {
        uint8_t marks = 0;
        const auto edge = [&](Alignment flag, int TextBlock::*edge, int32_t RECT::*side) {
            if (!(upper.alignment & flag))
                return;
            if (lower.alignment & flag && std::abs(upper.*edge - lower.*edge) < ALIGNED) {
                marks |= flag;
            } else if (std::abs(upper.*edge - lower.rect.*side) < ALIGNED) {
                // The lower block lacks a matching measured edge, but its outline fits, so it
                // takes that edge over. Its own alignment flags stay unchanged.
                marks |= flag;
                lower.*edge = lower.rect.*side;
            }
        };
        edge(ALIGNED_LEFT, &TextBlock::leftEdge, &RECT::left);
        edge(ALIGNED_RIGHT, &TextBlock::rightEdge, &RECT::right);
        // Both flags share the field centre, so a flag counts only if both blocks carry it.
        if (upper.isText() == lower.isText() && std::abs(upper.centre - lower.centre) < ALIGNED)
            marks |= upper.alignment & lower.alignment & (ALIGNED_AT_POINT | ALIGNED_CENTRE);
        return marks;
    }

    // Both ends are inclusive; first equal to last means that no run was found.
    struct Run {
        size_t first = 0, last = 0; // members of the chain
        int lines = 0;
    };

    // Weight is the sum of text lines, not the number of blocks: two blocks of 10 lines beat three
    // of 4.
    Run heaviest_run(const Chain &chain) const
    {
        Run best;
        for (const Alignment flag : ALIGNMENTS)
            for (size_t first = 0; first + 1 < chain.size();) {
                Run run{first, first, block(chain[first]).lines};
                while (run.last + 1 < chain.size() && block(chain[run.last]).alignedBelow & flag)
                    run.lines += block(chain[++run.last]).lines;
                if (run.last > run.first && run.lines > best.lines)
                    best = run;
                first = run.last + 1;
            }
        return best;
    }

    void align(const Chain &chain)
    {
        // Goes from the top down, because common may correct the lower block's edge, which the
        // next pair then compares as its upper one.
        for (size_t k = 0; k + 1 < chain.size(); ++k)
            page_.block(chain[k]).alignedBelow = common(block(chain[k]), page_.block(chain[k + 1]));
        for (std::vector<Chain> rest{chain}; !rest.empty();) {
            stop_point();
            const Chain part = std::move(rest.back());
            rest.pop_back();
            const Run run = heaviest_run(part);
            if (run.last == run.first)
                continue;
            make_column(part, run);
            // What lies above and below the column is searched again and may give further columns.
            // Either part may be empty or a single block, which yields no run and ends there.
            rest.emplace_back(part.begin(), part.begin() + std::ptrdiff_t(run.first));
            rest.emplace_back(part.begin() + std::ptrdiff_t(run.last) + 1, part.end());
        }
    }

    void make_column(const Chain &chain, const Run &run)
    {
        // Keeps only alignments shared by every link: left and right, then left alone, leaves
        // left. The run's own flag always survives, and the result is stored in the top block
        // only.
        uint8_t marks = 0xFF;
        for (size_t k = run.first; k < run.last; ++k) {
            marks &= block(chain[k]).alignedBelow;
            page_.block(chain[k]).columnDown = chain[k + 1];
            page_.block(chain[k + 1]).columnUp = chain[k];
        }
        page_.block(chain[run.first]).alignment = marks;
    }

    TextPage &page_;
};

} // namespace

void link_aligned(TextPage &page) { ColumnFinder(page).find(); }

} // namespace letters
