// Local thresholds: one for each cell of 64 by 64 pixels, interpolated between the cells.
//
// A cell is rated by the darkest pixel of every 4 by 4, so that thin strokes count fully (cell_rating). A cell
// without contrast, such as an empty margin, takes the threshold of its neighbours; one that stands alone with a
// high threshold is pulled down to them, because it would turn the paper around it black. A band of cells can
// therefore be used only when the next one is known: lines come out three bands late.

#include "ImgProc/local_thresholds.h"

#include "kernels.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {

std::atomic<bool> follow_neighbour_cells{true};

// How far a cell may stand above the mean of two neighbours, doubled.
constexpr int LoneHeight = 20;

// Blank paper: how far above its threshold a cell needs no second look, and how much the paper's level changes from
// cell to cell at most.
constexpr int ClearlyPaper = 16, PaperStep = 16;

// The least of every four values; a last group may be smaller.
void least_of_four(const uint8_t *__restrict values, int count, uint8_t *__restrict out)
{
    for (int i = 0; i < count / 4; ++i)
        out[i] = std::min(std::min(values[4 * i], values[4 * i + 1]), std::min(values[4 * i + 2], values[4 * i + 3]));
    if (count % 4)
        out[count / 4] = *std::min_element(values + count / 4 * 4, values + count);
}

} // namespace

void LocalThresholds::follow_neighbours(bool follow) { follow_neighbour_cells = follow; }

LocalThresholds::LocalThresholds(int width, const Rules &rules, Sink sink)
    : m_width(width), m_cells((width + CellSize - 1) / CellSize), m_stride(m_cells * CellSize), m_rules(rules),
      m_sink(std::move(sink)), m_follow(follow_neighbour_cells), m_lines(size_t(Bands) * CellSize * m_stride),
      m_darkest(m_width), m_minima(size_t(m_stride) / 4), m_histograms(size_t(m_cells) * 256), m_above(m_cells),
      m_current(m_cells), m_below(m_cells), m_newest(m_cells), m_aboveLevels(size_t(m_cells) * Steps),
      m_currentLevels(m_aboveLevels), m_belowLevels(m_aboveLevels), m_thresholds(m_aboveLevels),
      m_bits(size_t(m_stride) / 8 + 4)
{
}

void LocalThresholds::take(const uint8_t *line)
{
    if (m_received >= Bands * CellSize)
        produce();
    std::memcpy(slot(m_band, m_line), line, size_t(m_width));
    ++m_received;
    ++m_line;
    if (m_line % 4 == 0)
        fold(4);
    if (m_line == CellSize)
        completeBand(true);
}

void LocalThresholds::finish()
{
    if (m_received == 0)
        return;
    if (m_line % 4 != 0)
        fold(m_line % 4);
    const int rest = m_line; // lines of a last, partial band
    for (int behind = Bands; behind >= 0; --behind) {
        int lines = m_received >= behind * CellSize ? CellSize : 0;
        if (behind == Bands && lines)
            lines -= rest; // the oldest band was begun already
        if (behind == 0)
            lines = rest;
        for (; lines > 0; --lines)
            produce();
        completeBand(behind == Bands && rest > 0);
    }
}

// Counts the darkest pixel of every four columns of the last lines.
void LocalThresholds::fold(int lines)
{
    std::copy_n(slot(m_band, m_line - 1), m_width, m_darkest.begin());
    for (int i = m_line - lines; i < m_line - 1; ++i) {
        const uint8_t *line = slot(m_band, i);
        uint8_t *darkest = m_darkest.data();
        for (int x = 0, width = m_width; x < width; ++x)
            darkest[x] = std::min(darkest[x], line[x]);
    }
    least_of_four(m_darkest.data(), m_width, m_minima.data());
    LineHistogram8(m_minima.data(), (m_width + 3) / 4, CellSize / 4, m_histograms.data());
}

// The rows of cells move on by one band. Without fresh lines the newest band repeats the one before it.
void LocalThresholds::completeBand(bool fresh)
{
    std::swap(m_above, m_current);
    std::swap(m_current, m_below);
    std::swap(m_below, m_newest);
    if (fresh && m_completed == 0)
        for (Cell &cell : m_below)
            cell.filled = m_rules.hint, cell.paper = 0;
    if (fresh) {
        rateNewest();
    } else {
        m_newest = m_below;
    }
    borrow(m_newest, m_below);
    if (m_completed++ == 0)
        m_below = m_newest;
    else
        smooth(m_current, m_below, m_newest);
    m_band = (m_band + 1) % Bands;
    m_line = 0;
}

void LocalThresholds::rateNewest()
{
    for (int i = 0; i < m_cells; ++i) {
        uint16_t *histogram = m_histograms.data() + size_t(i) * 256;
        const CellRating rating = rate_cell(histogram, m_rules);
        Cell &cell = m_newest[i];
        cell.raw = cell.filled = cell.final = rating.threshold;
        cell.contrast = rating.contrast;
        cell.refined = rating.refined;
        cell.level = rating.paper;
        std::memset(histogram, 0, 256 * sizeof *histogram);
    }
}

// Cells without contrast take the lower threshold of the cells beside them, or the mean of the row before.
void LocalThresholds::borrow(Row &row, const Row &before) const
{
    for (Cell &cell : row) {
        cell.filled = cell.raw;
        cell.paper = cell.level;
    }
    if (!m_follow)
        return;
    for (int first = 0; first < m_cells;) {
        if (row[first].contrast) {
            ++first;
            continue;
        }
        int end = first;
        while (end < m_cells && !row[end].contrast)
            ++end;
        int threshold = 256;
        if (first > 0)
            threshold = row[first - 1].final;
        if (end < m_cells)
            threshold = std::min(threshold, row[end].final);
        if (threshold == 256) {
            int sum = 0;
            for (const Cell &cell : before)
                sum += cell.filled;
            threshold = sum / m_cells;
        }
        for (int i = first; i < end; ++i)
            row[i].filled = threshold;
        keepPaper(row, before, first, end);
        first = end;
    }
}

// Blank paper in shadow may be darker than a borrowed threshold. It is told from ink by its neighbours: paper darkens
// little from cell to cell. Its threshold then darkens with it.
void LocalThresholds::keepPaper(Row &row, const Row &before, int first, int end) const
{
    for (int i = first; i < end; ++i)
        row[i].paper = row[i].level >= row[i].filled + ClearlyPaper ? row[i].level : 0;
    auto follow = [](Cell &cell, const Cell &neighbour) {
        if (cell.paper || !neighbour.paper || std::abs(cell.level - neighbour.paper) > PaperStep)
            return;
        cell.paper = cell.level;
        cell.filled = std::min(cell.filled, neighbour.filled * cell.level / neighbour.paper);
    };
    for (int i = first; i < end; ++i) {
        follow(row[i], before[i]);
        if (i > 0)
            follow(row[i], row[i - 1]);
    }
    for (int i = end - 1; i >= first; --i)
        if (i + 1 < m_cells)
            follow(row[i], row[i + 1]);
}

// Lowers cells that stand alone with a high threshold, first down the page, then along the row.
void LocalThresholds::smooth(const Row &above, Row &row, const Row &below) const
{
    for (int i = 0; i < m_cells; ++i) {
        Cell &cell = row[i];
        const int up = above[i].filled, down = below[i].filled;
        cell.final = cell.filled;
        if (m_follow && !cell.refined && 2 * cell.filled - up - down > LoneHeight)
            cell.final = std::min(up, down);
    }
    if (!m_follow)
        return;
    for (int i = 1, left = row[0].final; i + 1 < m_cells; ++i) {
        Cell &cell = row[i];
        const int own = cell.final, right = row[i + 1].final;
        if (!cell.refined && 2 * own - left - right > LoneHeight)
            cell.final = std::min(left, right);
        left = own;
    }
}

// Hands out the oldest line that is held.
void LocalThresholds::produce()
{
    const int y = m_produced++;
    const int lineInBand = y % CellSize;
    if (y == 0)
        m_above = m_current;
    if (lineInBand == 0) {
        spread(m_above, m_aboveLevels);
        spread(m_current, m_currentLevels);
        spread(m_below, m_belowLevels);
    }
    if (y % Step == 0)
        mixThresholds(lineInBand);
    CutLineByThresholds(m_bits.data(), slot(y / CellSize % Bands, lineInBand), m_width, m_thresholds.data());
    m_sink(y, m_bits.data(), m_thresholds.data());
}

// Thresholds along the line: each step of a cell lies between the cell and its nearer neighbour.
void LocalThresholds::spread(const Row &row, Levels &levels) const
{
    constexpr int Whole = Steps - 1, Half = Steps / 2;
    for (int i = 0; i < m_cells; ++i) {
        const int own = row[i].final;
        const int left = i > 0 ? row[i - 1].final : own;
        const int right = i + 1 < m_cells ? row[i + 1].final : own;
        uint8_t *out = levels.data() + size_t(i) * Steps;
        for (int j = 0; j < Half; ++j) {
            const int weight = Half - 1 - j;
            out[j] = uint8_t((left * weight + own * (Whole - weight)) / Whole);
        }
        for (int j = Half; j < Steps; ++j) {
            const int weight = Steps - j + Half - 1;
            out[j] = uint8_t((own * weight + right * (Whole - weight)) / Whole);
        }
    }
}

// The same down the page, between the bands.
void LocalThresholds::mixThresholds(int lineInBand)
{
    constexpr int Whole = Steps - 1, Half = CellSize / 2;
    const bool upper = lineInBand < Half;
    const uint16_t weight = uint16_t(upper ? Whole - (lineInBand + Half) / Step : (lineInBand - Half) / Step);
    const uint8_t *other = upper ? m_aboveLevels.data() : m_belowLevels.data();
    const uint8_t *own = m_currentLevels.data();
    uint8_t *out = m_thresholds.data();
    const uint16_t ownWeight = uint16_t(Whole - weight);
    for (size_t i = 0, count = m_thresholds.size(); i < count; ++i) {
        const uint16_t level = uint16_t(uint16_t(other[i] * weight + own[i] * ownWeight) / uint16_t(Whole));
        out[i] = uint8_t(std::max<uint16_t>(level, 1));
    }
}
