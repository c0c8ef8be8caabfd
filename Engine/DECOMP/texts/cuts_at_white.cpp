// Wide blocks split at the white gap between their columns; pictures widened to the column.
//
// The gap must be white over the whole height of the block. Words alone do not show it: columns with ragged edges and
// dotted leaders have few words near it, and the lines of two columns need not stand level.
#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/texts.h"
#include "Ground/stop_point.h"
#include "img.h"
#include "medians.h"

namespace decomp {

namespace {

// Columns of reduced pixels without ink over the whole height of a rectangle.
std::vector<bool> white_columns(const Context &c, const RECT &r)
{
    const RECT area =
        Intersect({r.left / c.reduceX, r.top / c.reduceY, r.right / c.reduceX, r.bottom / c.reduceY}, c.reduced.rect());
    std::vector<uint8_t> ink(size_t(c.reduced.bytes_per_line()));
    for (int y = area.top; y < area.bottom; ++y)
        for (int i = area.left / 8; i < (area.right + 7) / 8; ++i)
            ink[size_t(i)] |= c.reduced.row(y)[i];
    std::vector<bool> white;
    for (int x = area.left; x < area.right; ++x)
        white.push_back(!(ink[size_t(x / 8)] & 0x80 >> x % 8));
    return white;
}

// What stands between two positions of a block. Words on both sides of a narrow gap may have been taken for one.
struct Side {
    int lines = 0;
    Words words;
};
Side text_between(const Context &c, const Block &b, int left, int right)
{
    Side side;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        bool found = false;
        for (int s = c.lines[l].firstSegment; s < c.lines[l].firstSegment + c.lines[l].segmentCount; ++s)
            if (const RECT &word = c.segments[s].rect; word.left < right && word.right > left) {
                side.words.push_back({std::max(word.left, left), word.top, std::min(word.right, right), word.bottom});
                found = true;
            }
        side.lines += found;
    }
    return side;
}

struct Gap {
    int left, right;
};

// White gaps over the whole height of a block that are wider than the spaces between words.
std::vector<Gap> wide_gaps(const Context &c, const Block &b)
{
    std::vector<Gap> gaps;
    const std::vector<bool> white = white_columns(c, b.rect);
    for (size_t i = 0, end = 0; i < white.size(); i = end + 1) {
        end = i;
        while (end < white.size() && white[end])
            ++end;
        const int width = int(end - i) * c.reduceX, left = b.rect.left + int(i) * c.reduceX;
        if (i > 0 && end < white.size() && width >= c.xres / 15)
            gaps.push_back({left, left + width});
    }
    return gaps;
}

// Between the words of a block. Leaders and fields of a table leave larger ones, so only the smaller count.
int space_between_words(const Context &c, const Block &b)
{
    std::vector<int> spaces;
    for (int l = b.firstLine; l < b.firstLine + b.lineCount; ++l) {
        const int first = c.lines[l].firstSegment;
        for (int s = first + 1; s < first + c.lines[l].segmentCount; ++s)
            spaces.push_back(c.segments[s].rect.left - c.segments[s - 1].rect.right);
    }
    const size_t quarter = spaces.size() / 4;
    return spaces.empty() ? 0 : value_at(std::move(spaces), quarter);
}

// The widest white that runs down between the words.
int widest_white(Words words)
{
    std::sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    int widest = 0, end = words.empty() ? 0 : words.front().left;
    for (const RECT &word : words) {
        widest = std::max(widest, int(word.left) - end);
        end = std::max(end, int(word.right));
    }
    return widest;
}

// Lists side by side above a long line: white as wide as that before the last one lies between the others, too.
bool one_of_several(const Words &before, const Words &behind)
{
    const RECT a = HullOf(before), b = HullOf(behind);
    const auto beside = [](Words words, const RECT &other) {
        std::erase_if(words, [&](const RECT &word) { return !OverlapDown(word, other); });
        return words;
    };
    const Words left = beside(before, b), right = beside(behind, a);
    const int between = HullOf(right).left - HullOf(left).right;
    return between > 2 * (b.left - a.right) && 4 * std::max(widest_white(left), widest_white(right)) > 3 * between;
}

// The left end of the widest gap with an inch of text at least on either side. -1 for none.
int column_end(const Context &c, const Block &b)
{
    const std::vector<Gap> gaps = wide_gaps(c, b);
    const int space = std::min(space_between_words(c, b), b.lineHeight); // wide on typewritten pages
    int found = -1, widest = 0;
    for (const auto &[left, right] : gaps) {
        const Side before = text_between(c, b, b.rect.left, left), behind = text_between(c, b, right, b.rect.right);
        if (right - left < widest || std::min(Width(HullOf(before.words)), Width(HullOf(behind.words))) < c.xres)
            continue;
        const int lines = std::min(before.lines, behind.lines);
        // Few lines may have their spaces below each other, and leaders their dots.
        const bool wide = right - left >= c.xres / 12, many = lines >= 8;
        const bool sure = many ? wide || gaps.size() < 4 : wide && 4 * (right - left) > 5 * space;
        if (sure && 3 * lines >= b.lineCount && !ReadTogether(c, before.words, behind.words) &&
            !one_of_several(before.words, behind.words)) {
            found = left;
            widest = right - left;
        }
    }
    return found;
}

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
        if (!IsTextLike(b) || b.lineCount < 4 || (b.flags & RULED) || Width(b.rect) < 2 * c.xres || b.passFlags ||
            !may_be_columns(c, b))
            continue;
        c.columnPositions[0] = column_end(c, b);
        c.columnPositions[1] = c.columnPositions[2] = -1;
        if (c.columnPositions[0] >= 0 && SplitTableBlock(c, i))
            --i; // its parts are at the end now and are looked at again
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
        if (!IsPicture(c.blocks[i]) || IsPictureOfRow(c, p)) // which is as wide as its own column
            continue;
        for (const bool below : {true, false}) {
            const int k = neighbour(c, i, below);
            if (k < 0)
                continue;
            const RECT &r = c.blocks[k].rect;
            const auto free = [&](int left, int right) {
                return right > left && right - left < c.xres / 3 &&
                       !CountBlocksOverlapping(c, {left, p.top, right, p.bottom});
            };
            if (free(r.left, p.left))
                p.left = r.left;
            if (free(p.right, r.right))
                p.right = r.right;
        }
    }
}

} // namespace decomp
