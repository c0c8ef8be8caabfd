// Decisions on the block map: which parts of a page are noisy, and how much.
//
// The map has one byte for every 8 by 8 pixels. Single marked blocks are dropped and gaps in marked areas closed
// (majority), flagged areas grow by a block (spread), and at last cells of 8 by 8 blocks are classed by how many
// thin pixels their blocks hold: clean, to be cleaned lightly, or strongly.

#include <algorithm>
#include <vector>

#include "ImgProc/cleaning/despeckle_steps.h"

namespace {

// How many blocks of the 3 by 3 around each are marked. The map gets a border, so that no block needs a special case.
template <class Marked>
std::vector<uint8_t> neighbour_counts(const BitmapView &map, Marked marked)
{
    const int width = map.width, pitch = width + 2;
    std::vector<uint8_t> marks(size_t(pitch) * (map.height + 2)), across(marks.size()),
        counts(size_t(width) * map.height);
    for (int y = 0; y < map.height; ++y) {
        const uint8_t *line = map.line(y);
        uint8_t *out = &marks[size_t(y + 1) * pitch + 1];
        for (int x = 0; x < width; ++x)
            out[x] = marked(line[x]);
    }
    for (size_t i = 1; i + 1 < marks.size(); ++i)
        across[i] = uint8_t(marks[i - 1] + marks[i] + marks[i + 1]);
    for (int y = 0; y < map.height; ++y) {
        const uint8_t *above = &across[size_t(y) * pitch + 1];
        uint8_t *out = &counts[size_t(y) * width];
        for (int x = 0; x < width; ++x)
            out[x] = uint8_t(above[x] + above[x + pitch] + above[x + 2 * pitch]);
    }
    return counts;
}

// A grid of cells with a border, so that every cell has four neighbours.
struct CellGrid {
    CellGrid(int columns, int rows) : columns(columns), rows(rows), values(size_t(columns + 2) * (rows + 2)) {}
    uint8_t &at(int column, int row) { return values[size_t(row + 1) * (columns + 2) + column + 1]; }

    // How many of the four neighbours have this class.
    int around(int column, int row, int value)
    {
        return (at(column - 1, row) == value) + (at(column + 1, row) == value) + (at(column, row - 1) == value) +
               (at(column, row + 1) == value);
    }
    template <class Visit>
    void each(Visit visit)
    {
        for (int row = 0; row < rows; ++row)
            for (int column = 0; column < columns; ++column)
                visit(column, row);
    }

    int columns, rows;
    std::vector<uint8_t> values;
};

constexpr int CELL_BLOCKS = 8; // map bytes on each side of a cell
constexpr int UNDECIDED = 3;

struct CellArea {
    int left, top, right, bottom;
};

CellArea cell_area(const BitmapView &map, int column, int row)
{
    return {column * CELL_BLOCKS, row * CELL_BLOCKS, std::min((column + 1) * CELL_BLOCKS, map.width),
            std::min((row + 1) * CELL_BLOCKS, map.height)};
}

int cell_class(const BitmapView &map, const CellArea &area)
{
    int thin = 0, blocks = 0, heavy = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        const uint8_t *line = map.line(y);
        for (int x = area.left; x < area.right; ++x) {
            thin += line[x] & BlockThinPixels;
            blocks += (line[x] & BlockThinPixels) != 0;
            heavy += line[x] >= (BlockFlagged | BlockDithered);
        }
    }
    if (thin == 0)
        return BlockClean;
    if (thin <= 13 || blocks <= 13)
        return UNDECIDED;
    const int average = (thin + blocks / 2) / blocks;
    return 3 * heavy > blocks || average < 13 ? BlockLight : BlockStrong;
}

// Undecided cells follow their neighbours. False when no cell needs cleaning.
bool decide_rest(CellGrid &cells)
{
    CellGrid before = cells;
    bool any = false;
    cells.each([&](int column, int row) {
        uint8_t &cell = cells.at(column, row);
        if (cell == UNDECIDED) {
            const int light = before.around(column, row, BlockLight), strong = before.around(column, row, BlockStrong);
            cell = uint8_t(light + strong == 0 ? BlockClean : light < strong ? BlockStrong : BlockLight);
        }
        any |= cell != BlockClean;
    });
    return any;
}

void smooth(CellGrid &cells)
{
    CellGrid before = cells;
    cells.each([&](int column, int row) {
        uint8_t &cell = cells.at(column, row);
        const int light = before.around(column, row, BlockLight) + (cell == BlockLight);
        const int strong = before.around(column, row, BlockStrong) + (cell == BlockStrong);
        if (cell == BlockClean ? light + strong > 2 : light != strong)
            cell = uint8_t(light > strong ? BlockLight : BlockStrong);
    });
}

// A cell amid noise is cleaned as a whole, one at the edge only in its marked blocks, a lone one not at all.
void write_back(const BitmapView &map, CellGrid &cells)
{
    cells.each([&](int column, int row) {
        const uint8_t value = cells.at(column, row);
        const int noisy = 5 - (value == BlockClean) - cells.around(column, row, BlockClean);
        const CellArea area = cell_area(map, column, row);
        for (int y = area.top; y < area.bottom; ++y) {
            uint8_t *line = map.line(y);
            for (int x = area.left; x < area.right; ++x)
                line[x] = value == BlockClean || noisy < 2 ? 0 : noisy == 5 || line[x] ? value : 0;
        }
    });
}

} // namespace

void keep_majority(const BitmapView &map)
{
    if (map.width < 3 || map.height < 3)
        return;
    const std::vector<uint8_t> counts =
        neighbour_counts(map, [](uint8_t block) { return uint8_t(block & BlockMarked); });
    for (int y = 0; y < map.height; ++y) {
        const int majority = y == 0 || y == map.height - 1 ? 4 : 5;
        uint8_t *line = map.line(y);
        const uint8_t *count = &counts[size_t(y) * map.width];
        for (int x = 0, width = map.width; x < width; ++x)
            line[x] = uint8_t((line[x] & BlockDithered) | (count[x] >= majority ? BlockFlagged : 0));
    }
}

void keep_wide_majority(const BitmapView &map)
{
    if (map.width < 5 || map.height < 5)
        return;
    std::vector<uint8_t> across(size_t(map.width) * map.height);
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x)
            for (int other = std::max(x - 2, 0); other <= std::min(x + 2, map.width - 1); ++other)
                across[size_t(y) * map.width + x] += map.line(y)[other];
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x) {
            uint8_t sum = 0;
            if (y >= 2 && y < map.height - 2) {
                sum = 115; // 13 of 25 marked blocks reach the highest bit
                for (int other = y - 2; other <= y + 2; ++other)
                    sum += across[size_t(other) * map.width + x];
            }
            map.line(y)[x] = sum & BlockFlagged;
        }
}

void spread_flags(const BitmapView &map)
{
    if (map.width < 3 || map.height < 3)
        return;
    const std::vector<uint8_t> counts = neighbour_counts(map, [](uint8_t block) { return uint8_t(block >> 7); });
    for (int y = 0; y < map.height; ++y) {
        uint8_t *line = map.line(y);
        const uint8_t *count = &counts[size_t(y) * map.width];
        for (int x = 0, width = map.width; x < width; ++x)
            line[x] |= count[x] ? BlockFlagged : 0;
    }
}

bool class_blocks(const BitmapView &map)
{
    if (map.width < CELL_BLOCKS || map.height < CELL_BLOCKS)
        return true;
    CellGrid cells((map.width + CELL_BLOCKS - 1) / CELL_BLOCKS, (map.height + CELL_BLOCKS - 1) / CELL_BLOCKS);
    cells.each(
        [&](int column, int row) { cells.at(column, row) = uint8_t(cell_class(map, cell_area(map, column, row))); });
    if (!decide_rest(cells))
        return false;
    smooth(cells);
    write_back(map, cells);
    return true;
}
