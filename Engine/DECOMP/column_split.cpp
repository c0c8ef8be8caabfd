// Wide blocks split at the white gap between their columns; pictures widened to the column.
#include "steps.h"

#include "API/job_worker.h"
#include "img.h"

namespace decomp {

namespace {

// How many words cover each pixel column of a block, and the gaps that run through most of its lines.
class Coverage {
public:
    Coverage(const Context &context, const Block &block)
        : c(context), b(block), m_words(size_t(Width(block.rect)))
    {
        std::vector<int> change(m_words.size() + 1);
        const int more = c.xres / 50, width = Width(b.rect);
        for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
            for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s) {
                const RECT &r = c.segments[s].rect;
                ++change[size_t(std::clamp(r.left - more - b.rect.left, 0, width))];
                --change[size_t(std::clamp(r.right + more - b.rect.left, 0, width))];
            }
        int words = 0;
        for (size_t x = 0; x < m_words.size(); ++x)
            m_words[x] = words += change[x];
    }

    // Where the block's columns end, at most three.
    std::vector<int> column_ends() const
    {
        std::vector<int> ends;
        const int width = int(m_words.size()), most = 7 * b.lineCount / 10;
        int level = 0, gap = -1;
        for (int x = 0; x < width && ends.size() < 3; ++x) {
            if (at(x) > level) {
                level = at(x);
                if (level > most && gap >= 0) {
                    if (const int end = end_before(gap); end >= 0)
                        ends.push_back(end + b.rect.left);
                    gap = -1;
                }
            }
            if (level > most && at(x) < 2 && x > width / 4 && x < 3 * width / 4)
                level = at(gap = x);
        }
        return ends;
    }

private:
    int at(int x) const { return x < 0 || x >= int(m_words.size()) ? 0 : m_words[size_t(x)]; }

    // The lowest place behind a gap's start, -1 when the gap is too narrow or too wide, or no text stands beside it.
    int end_before(int gap) const
    {
        const int width = int(m_words.size());
        int lowest = gap;
        for (int x = gap + 1; x < width && at(x) <= at(x - 1); ++x)
            if (at(x) < at(x - 1))
                lowest = x;
        int last = lowest;
        while (last + 1 < width && at(last + 1) <= at(lowest))
            ++last;
        if (last - lowest < c.xres / 20 || last - gap > c.xres)
            return -1;
        const int beside = c.xres / 6, least = b.lineCount / 2;
        return at(gap - beside) >= least && at(last + beside) >= least ? lowest : -1;
    }

    const Context &c;
    const Block &b;
    std::vector<int> m_words;
};

// A table is text in columns only when it has two, each an inch wide at least.
bool may_be_columns(const Context &c, const Block &b)
{
    if (!b.table)
        return true;
    int32_t cells = 0, split = 0;
    b.table->GetCellNumber(&cells);
    for (int32_t i = 0; i < cells; ++i) {
        CELL_INFO cell;
        if (b.table->GetCellInfo(i, &cell) != ZOV_OK || (cell.rect.left && split && cell.rect.left != split))
            return false;
        split = cell.rect.left ? cell.rect.left : split;
    }
    return split >= c.xres && Width(b.rect) - split >= c.xres;
}

} // namespace

void ColumnSplit(Context &c)
{
    if (c.singleColumn)
        return;
    for (int i = 0; i < c.blockCount; ++i) {
        stop_point();
        const Block &b = c.blocks[i];
        if (!IsTextLike(b) || b.lineCount < 6 || (b.flags & RULED) || Width(b.rect) < 2 * c.xres || b.passFlags ||
            !may_be_columns(c, b))
            continue;
        const std::vector<int> ends = Coverage(c, b).column_ends();
        if (ends.empty())
            continue;
        std::fill(std::begin(c.columnPositions), std::end(c.columnPositions), -1);
        std::copy(ends.begin(), ends.end(), c.columnPositions);
        if (SplitTableBlock(c, i))
            --i; // the next block has its place now
    }
}

namespace {

// The nearest block below (above) a picture, at most a third of an inch away. -1 for none.
int neighbour(const Context &c, int picture, bool below)
{
    const RECT &p = c.blocks[picture].rect;
    int found = -1, best = c.yres / 3;
    for (int k = 0; k < c.blockCount; ++k) {
        const RECT &r = c.blocks[k].rect;
        const int distance = below ? r.top - p.bottom : p.top - r.bottom;
        if (k != picture && r.left <= p.right && r.right >= p.left && distance >= 0 &&
            (distance < best || (found < 0 && distance == best))) {
            found = k;
            best = distance;
        }
    }
    return found;
}

} // namespace

void ExtendPictures(Context &c)
{
    for (int i = 0; i < c.blockCount; ++i) {
        RECT &p = c.blocks[i].rect;
        if (!IsPicture(c.blocks[i]))
            continue;
        for (const bool below : {true, false}) {
            const int k = neighbour(c, i, below);
            if (k < 0)
                continue;
            const RECT &r = c.blocks[k].rect;
            const auto free = [&](int left, int right) {
                return right > left && right - left < c.xres / 3 && !CountBlocksOverlapping(c, {left, p.top, right, p.bottom});
            };
            if (free(r.left, p.left))
                p.left = r.left;
            if (free(p.right, r.right))
                p.right = r.right;
        }
    }
}

} // namespace decomp
