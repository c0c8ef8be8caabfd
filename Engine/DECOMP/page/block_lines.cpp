// The line and word tables after blocks have changed, and edges of blocks put where their lines are.
#include <functional>
#include <utility>

#include "DECOMP/page/page.h"

namespace decomp {

// Rebuilds both tables in block order, so that each block's lines and each line's segments lie
// together. Lines outside every block's range are dropped. New tables are filled because the old
// indices are still needed for reading.
void FollowBlocks(Context &c)
{
    Records<TextLine> lines;
    Records<Segment> segments;
    lines.reserve(c.lines.size());
    segments.reserve(c.segments.size());
    for (int i = 0; i < c.blockCount; ++i) {
        Block &b = c.blocks[i];
        const auto first = lines.end() - lines.begin();
        for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
            lines.push_back(c.lines[l]);
        b.firstLine = int(first);
        // Lines with equal tops keep their order. BlockTopFromLines() relies on this sorting.
        std::stable_sort(lines.begin() + first, lines.end(),
                         [](const TextLine &x, const TextLine &y) { return x.rect.top < y.rect.top; });
        for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
            lines[l].block = i;
            // Stores the new start and returns the old one, which still indexes c.segments.
            const int from = std::exchange(lines[l].firstSegment, int(segments.size()));
            for (int s = from; s < from + lines[l].segmentCount; ++s) {
                segments.push_back(c.segments[s]);
                segments.back().block = i;
                segments.back().line = l;
            }
        }
    }
    c.lines = std::move(lines);
    c.segments = std::move(segments);
}

// Appends copies of both blocks' lines to the table and points block i at them. Block j keeps its
// range, and the segments keep their old block and line numbers until FollowBlocks() runs.
void TakeLines(Context &c, int i, int j)
{
    Block &b = c.blocks[i];
    const int first = int(c.lines.size());
    for (const Block *source : {&b, &c.blocks[j]})
        for (int l = source->firstLine; l < source->firstLine + source->lineCount; ++l)
            c.lines.push_back(TextLine(c.lines[l]));
    b.firstLine = first;
    b.lineCount = int(c.lines.size()) - first;
}

void DropEmptyBlocks(Context &c)
{
    DropBlocks(c, [](const Block &b) { return !b.active || Empty(b.rect); });
    FollowBlocks(c);
}

void ReindexBlocks(Context &c)
{
    // Equal sequence numbers are ordered by top edge.
    std::stable_sort(c.blocks.begin(), c.blocks.begin() + c.blockCount, [](const Block &a, const Block &b) {
        return a.seq != b.seq ? a.seq < b.seq : a.rect.top < b.rect.top;
    });
    c.firstWorking = 0;
    DropEmptyBlocks(c);
}

void DeleteBlock(Context &c, int i)
{
    const auto first = c.blocks.begin();
    std::move(first + i + 1, first + c.blockCount, first + i);
    --c.blockCount;
    // Subtracts one if the deleted block lay before firstWorking: with firstWorking 3, deleting 1
    // gives 2, deleting 3 leaves 3.
    c.firstWorking -= i < c.firstWorking;
    FollowBlocks(c);
}

void BlockTopFromLines(Context &c, int i)
{
    // Reads the first line alone, so the lines must be sorted by top, as FollowBlocks() leaves
    // them.
    if (Block &b = c.blocks[i]; b.lineCount)
        b.rect.top = c.lines[b.firstLine].rect.top;
}

namespace {

// The outermost of one edge over all lines.
template <class Better>
void edge_from_lines(Context &c, int i, int32_t RECT::*edge, Better better)
{
    Block &b = c.blocks[i];
    // The first line replaces the old edge outright, so a block can shrink as well as grow;
    // without lines it stays unchanged.
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        if (const int value = c.lines[l].rect.*edge; l == b.firstLine || better(value, b.rect.*edge))
            b.rect.*edge = value;
}

} // namespace

// All lines are compared, since the last one by top need not reach lowest.
void BlockBottomFromLines(Context &c, int i) { edge_from_lines(c, i, &RECT::bottom, std::greater<>()); }
void BlockLeftFromLines(Context &c, int i) { edge_from_lines(c, i, &RECT::left, std::less<>()); }
void BlockRightFromLines(Context &c, int i) { edge_from_lines(c, i, &RECT::right, std::greater<>()); }

std::vector<RECT> WordsOf(const Context &c, const Block &b)
{
    std::vector<RECT> words;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l)
        for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s)
            words.push_back(c.segments[s].rect);
    return words;
}

} // namespace decomp
