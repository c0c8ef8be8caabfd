// Local thresholds: one for each cell of 64 by 64 pixels, interpolated between the cells.
//
// A cell is rated by the darkest pixel of every 4 by 4, so that thin strokes count fully (cell_rating). A cell
// without contrast, such as an empty margin, takes the threshold of its neighbours; one that stands alone with a
// high threshold is pulled down to them, because it would turn the paper around it black. A band of cells can
// therefore be used only when the next one is known: lines come out three bands late.
//
// Grey bars and the grey rows of tables end within cells, where they look like ink beside paper. Print on them tells that they
// are ground, there and in all cells that they reach.

#include "ImgProc/black_white/local_thresholds.h"

#include <algorithm>
#include <atomic>
#include <cstring>

#include "qvkit/kernels.h"

namespace {

std::atomic<bool> followNeighbourCells{true};

// How far a cell may stand above the mean of two neighbours, doubled.
constexpr int LONE_HEIGHT = 20;

// How much darker than its paper the palest print is at least.
constexpr int LEAST_PALE = 16;

// Blank paper: how much its level changes from cell to cell at most, and how far below it a threshold is low enough. A lower
// one would lose faint print.
constexpr int PAPER_STEP = 16, BELOW_PAPER = 12;

// Of the same tint: levels from cell to cell.
constexpr int SAME_TINT = 12;

// The least of every four values; a last group may be smaller.
void least_of_four(const uint8_t *__restrict values, int count, uint8_t *__restrict out)
{
    for (int i = 0; i < count / 4; ++i)
        out[i] = std::min(std::min(values[4 * i], values[4 * i + 1]), std::min(values[4 * i + 2], values[4 * i + 3]));
    if (count % 4)
        out[count / 4] = *std::min_element(values + count / 4 * 4, values + count);
}

} // namespace

void LocalThresholds::follow_neighbours(bool follow) { followNeighbourCells = follow; }

LocalThresholds::LocalThresholds(int width, const Rules &rules, Sink sink)
    : width_(width), cells_((width + CELL_SIZE - 1) / CELL_SIZE), stride_(cells_ * CELL_SIZE), rules_(rules),
      sink_(std::move(sink)), follow_(followNeighbourCells),
      isGiven_(!rules.palePrint && !rules.grounds.empty() && std::ranges::count(rules.grounds, 0) == 0),
      lines_(size_t(BANDS) * CELL_SIZE * stride_), darkest_(width_), minima_(size_t(stride_) / 4),
      histograms_(size_t(cells_) * 256), above_(cells_), current_(cells_), below_(cells_), newest_(cells_),
      aboveLevels_(size_t(cells_) * STEPS), currentLevels_(aboveLevels_), belowLevels_(aboveLevels_),
      thresholds_(aboveLevels_), bits_(size_t(stride_) / 8 + 4), paleBits_(bits_.size()), darkBits_(bits_.size())
{
}

void LocalThresholds::take(const uint8_t *line)
{
    if (received_ >= BANDS * CELL_SIZE)
        produce();
    std::memcpy(slot(band_, line_), line, size_t(width_));
    ++received_;
    ++line_;
    if (line_ % 4 == 0 && !isGiven_)
        fold(4);
    if (line_ == CELL_SIZE)
        complete_band(true);
}

void LocalThresholds::finish()
{
    if (received_ == 0)
        return;
    if (line_ % 4 != 0 && !isGiven_)
        fold(line_ % 4);
    const int rest = line_; // lines of a last, partial band
    for (int behind = BANDS; behind >= 0; --behind) {
        int lines = received_ >= behind * CELL_SIZE ? CELL_SIZE : 0;
        if (behind == BANDS && lines)
            lines -= rest; // the oldest band was begun already
        if (behind == 0)
            lines = rest;
        for (; lines > 0; --lines)
            produce();
        complete_band(behind == BANDS && rest > 0);
    }
}

// Counts the darkest pixel of every four columns of the last lines.
void LocalThresholds::fold(int lines)
{
    std::copy_n(slot(band_, line_ - 1), width_, darkest_.begin());
    for (int i = line_ - lines; i < line_ - 1; ++i) {
        const uint8_t *line = slot(band_, i);
        uint8_t *darkest = darkest_.data();
        for (int x = 0, width = width_; x < width; ++x)
            darkest[x] = std::min(darkest[x], line[x]);
    }
    least_of_four(darkest_.data(), width_, minima_.data());
    LineHistogram8(minima_.data(), (width_ + 3) / 4, CELL_SIZE / 4, histograms_.data());
}

// The rows of cells move on by one band. Without fresh lines the newest band repeats the one before it.
void LocalThresholds::complete_band(bool fresh)
{
    std::swap(above_, current_);
    std::swap(current_, below_);
    std::swap(below_, newest_);
    if (fresh && completed_ == 0)
        for (Cell &cell : below_)
            cell.filled = rules_.hint, cell.paper = 0;
    if (!isGiven_) {
        if (fresh)
            rate_newest();
        else
            newest_ = below_;
        borrow(newest_, below_);
        if (completed_ == 0)
            below_ = newest_;
        else
            smooth(current_, below_, newest_);
    }
    ++completed_;
    band_ = (band_ + 1) % BANDS;
    line_ = 0;
}

void LocalThresholds::rate_newest()
{
    for (int i = 0; i < cells_; ++i) {
        uint16_t *histogram = histograms_.data() + size_t(i) * 256;
        CellRating rating = rate_cell(histogram, rules_);
        const bool isGround = follow_ && rating.tint && has_print_on_tint(i, rating);
        if (isGround)
            rating.threshold = rating.onTint;
        newest_[i] = {rating,
                      rating.threshold,
                      rating.threshold,
                      rating.paper,
                      isGround ? rating.tint : 0,
                      goes_on(i, rating, 0),
                      goes_on(i, rating, line_ - 1)};
        contrastCells_ += rating.contrast;
        faintCells_ += rating.faint;
        std::memset(histogram, 0, 256 * sizeof *histogram);
    }
}

// Of pale print beside black one, the tint is that of strokes: black letters have paper to both sides.
bool LocalThresholds::has_print_on_tint(int cell, const CellRating &rating) const
{
    constexpr int LINES = 4; // apart
    const int left = cell * CELL_SIZE, width = std::min(CELL_SIZE, width_ - left);
    const int paper = rating.tint + SAME_TINT;
    int tinted = 0, onPaper = 0;
    for (int y = 0; y < line_; y += LINES) {
        const uint8_t *const line = lines_.data() + (size_t(band_) * CELL_SIZE + size_t(y)) * size_t(stride_) + left;
        if (std::none_of(line, line + width, [&](uint8_t level) { return level < rating.onTint; }))
            continue;
        onPaper += int(std::count_if(line, line + width, [&](uint8_t level) { return level > paper; }));
        tinted += int(
            std::count_if(line, line + width, [&](uint8_t level) { return level > rating.onTint && level <= paper; }));
    }
    return tinted > 4 * onPaper;
}

// A tint covers most of a line from side to side, the strokes of pale print do not.
bool LocalThresholds::goes_on(int cell, const CellRating &rating, int y) const
{
    const int left = cell * CELL_SIZE, width = std::min(CELL_SIZE, width_ - left);
    const uint8_t *const line = lines_.data() + (size_t(band_) * CELL_SIZE + size_t(y)) * size_t(stride_) + left;
    const int darkest = (rating.tint ? rating.tint : rating.ink) + SAME_TINT;
    return 4 * std::count_if(line, line + width, [&](uint8_t level) { return level <= darkest; }) > 3 * width;
}

// Where a tint ends, and no print is near, the cell looks as if the tint were print: what is ground in the cells around it is
// ground there, too.
void LocalThresholds::follow_tints(const Row &above, Row &row, const Row &below) const
{
    const auto follow = [](Cell &cell, const Cell &other) {
        const int level = cell.rated.tint ? cell.rated.tint : cell.rated.ink;
        if (cell.tint || !other.tint || std::abs(level - other.tint) > SAME_TINT)
            return;
        cell.tint = level;
        if (cell.rated.contrast)
            cell.filled = std::min(cell.filled, cell.rated.tint ? cell.rated.onTint : level * 3 / 4);
    };
    for (int i = 0; i < cells_; ++i) {
        if (row[i].tintAtTop && above[i].tintAtFoot)
            follow(row[i], above[i]);
        if (row[i].tintAtFoot && below[i].tintAtTop)
            follow(row[i], below[i]);
        if (i > 0)
            follow(row[i], row[i - 1]);
    }
    for (int i = cells_ - 2; i >= 0; --i)
        follow(row[i], row[i + 1]);
}

// Cells without contrast take the lower threshold of the cells beside them, or the mean of the row before.
void LocalThresholds::borrow(Row &row, const Row &before) const
{
    for (Cell &cell : row) {
        cell.filled = cell.rated.threshold;
        cell.paper = cell.rated.paper;
    }
    if (!follow_)
        return;
    for (int first = 0; first < cells_;) {
        if (row[first].rated.contrast) {
            ++first;
            continue;
        }
        int end = first;
        while (end < cells_ && !row[end].rated.contrast)
            ++end;
        int threshold = 256;
        if (first > 0)
            threshold = row[first - 1].final;
        if (end < cells_)
            threshold = std::min(threshold, row[end].final);
        if (threshold == 256) {
            int sum = 0;
            for (const Cell &cell : before)
                sum += cell.filled;
            threshold = sum / cells_;
        }
        for (int i = first; i < end; ++i)
            row[i].filled = threshold;
        keep_paper(row, before, first, end);
        first = end;
    }
}

// Blank paper in shadow may be darker than a borrowed threshold. It is told from ink by its neighbours: paper darkens
// little from cell to cell. Its threshold then darkens with it.
void LocalThresholds::keep_paper(Row &row, const Row &before, int first, int end) const
{
    for (int i = first; i < end; ++i)
        row[i].paper = row[i].rated.paper > row[i].filled ? row[i].rated.paper : 0;
    auto follow = [](Cell &cell, const Cell &neighbour) {
        if (cell.paper || !neighbour.paper || std::abs(cell.rated.paper - neighbour.paper) > PAPER_STEP)
            return;
        cell.paper = cell.rated.paper;
        const int inProportion = neighbour.filled * cell.rated.paper / neighbour.paper;
        cell.filled = std::min(cell.filled, std::max(cell.rated.paper - BELOW_PAPER, inProportion));
    };
    for (int i = first; i < end; ++i) {
        follow(row[i], before[i]);
        if (i > 0)
            follow(row[i], row[i - 1]);
    }
    for (int i = end - 1; i >= first; --i)
        if (i + 1 < cells_)
            follow(row[i], row[i + 1]);
}

// Lowers cells that stand alone with a high threshold, first down the page, then along the row.
void LocalThresholds::smooth(const Row &above, Row &row, const Row &below) const
{
    if (follow_)
        follow_tints(above, row, below);
    for (int i = 0; i < cells_; ++i) {
        Cell &cell = row[i];
        const int up = above[i].filled, down = below[i].filled;
        cell.final = cell.filled;
        if (follow_ && !cell.rated.refined && 2 * cell.filled - up - down > LONE_HEIGHT &&
            cell.may_have(std::min(up, down)))
            cell.final = std::min(up, down);
    }
    if (!follow_)
        return;
    for (int i = 1, left = row[0].final; i + 1 < cells_; ++i) {
        Cell &cell = row[i];
        const int own = cell.final, right = row[i + 1].final;
        if (!cell.rated.refined && 2 * own - left - right > LONE_HEIGHT && cell.may_have(std::min(left, right)))
            cell.final = std::min(left, right);
        left = own;
    }
}

void LocalThresholds::take_grounds(Row &row, int band) const
{
    if (rules_.grounds.empty())
        return;
    const size_t last = rules_.grounds.size() - row.size(), first = std::min(last, size_t(band) * row.size());
    for (size_t i = 0; i < row.size(); ++i)
        if (const int threshold = rules_.grounds[first + i])
            row[i].final = threshold;
}

// Hands out the oldest line that is held.
void LocalThresholds::produce()
{
    const int y = produced_++;
    const int lineInBand = y % CELL_SIZE;
    if (lineInBand == 0) {
        for (const Cell &cell : current_)
            cut_.push_back({cell.rated, cell.final});
        take_grounds(current_, y / CELL_SIZE);
        take_grounds(below_, y / CELL_SIZE + 1);
        if (y == 0)
            above_ = current_;
        spread(above_, aboveLevels_);
        spread(current_, currentLevels_);
        spread(below_, belowLevels_);
        find_pale_cells();
    }
    if (y % STEP == 0)
        mix_thresholds(lineInBand);
    CutLineByThresholds(bits_.data(), slot(y / CELL_SIZE % BANDS, lineInBand), width_, thresholds_.data());
    if (paleThresholds_.empty()) {
        sink_(y, {bits_.data(), thresholds_.data(), nullptr, nullptr, nullptr});
        return;
    }
    const uint8_t *line = slot(y / CELL_SIZE % BANDS, lineInBand);
    CutLineByThresholds(paleBits_.data(), line, width_, paleThresholds_.data());
    CutLineByThresholds(darkBits_.data(), line, width_, darkThresholds_.data());
    sink_(y, {bits_.data(), thresholds_.data(), paleBits_.data(), darkBits_.data(), paleThresholds_.data()});
}

// Pale print reaches into the cells around those that have enough of it to show.
void LocalThresholds::find_pale_cells()
{
    paleThresholds_.clear();
    if (!rules_.palePrint)
        return;
    std::vector<int> pale(size_t(cells_) + 2),
        dark(pale.size(), 255); // with a cell before the first and after the last
    for (size_t i = 0; i < size_t(cells_); ++i) {
        pale[i + 1] = std::max({above_[i].rated.pale, current_[i].rated.pale, below_[i].rated.pale});
        dark[i + 1] = std::min({above_[i].rated.dark, current_[i].rated.dark, below_[i].rated.dark});
    }
    if (std::all_of(pale.begin(), pale.end(), [](int threshold) { return threshold == 0; }))
        return;
    paleThresholds_.resize(size_t(cells_) * STEPS);
    darkThresholds_.resize(paleThresholds_.size());
    for (size_t i = 0; i < size_t(cells_); ++i) {
        const int ground = current_[i].tint ? current_[i].tint : current_[i].rated.paper;
        const int nearPaper = std::max(0, ground - LEAST_PALE);
        const int highest = std::min(nearPaper, std::max({pale[i], pale[i + 1], pale[i + 2]}));
        const int lowest = std::min({dark[i], dark[i + 1], dark[i + 2]});
        std::fill_n(&paleThresholds_[i * STEPS], STEPS, uint8_t(highest));
        std::fill_n(&darkThresholds_[i * STEPS], STEPS, uint8_t(lowest));
    }
}

// Thresholds along the line: each step of a cell lies between the cell and its nearer neighbour.
void LocalThresholds::spread(const Row &row, Levels &levels) const
{
    constexpr int WHOLE = STEPS - 1, HALF = STEPS / 2;
    for (int i = 0; i < cells_; ++i) {
        const int own = row[i].final;
        const int left = i > 0 ? row[i - 1].final : own;
        const int right = i + 1 < cells_ ? row[i + 1].final : own;
        uint8_t *out = levels.data() + size_t(i) * STEPS;
        for (int j = 0; j < HALF; ++j) {
            const int weight = HALF - 1 - j;
            out[j] = uint8_t((left * weight + own * (WHOLE - weight)) / WHOLE);
        }
        for (int j = HALF; j < STEPS; ++j) {
            const int weight = STEPS - j + HALF - 1;
            out[j] = uint8_t((own * weight + right * (WHOLE - weight)) / WHOLE);
        }
    }
}

// The same down the page, between the bands.
void LocalThresholds::mix_thresholds(int lineInBand)
{
    constexpr int WHOLE = STEPS - 1, HALF = CELL_SIZE / 2;
    const bool upper = lineInBand < HALF;
    const uint16_t weight = uint16_t(upper ? WHOLE - (lineInBand + HALF) / STEP : (lineInBand - HALF) / STEP);
    const uint8_t *other = upper ? aboveLevels_.data() : belowLevels_.data();
    const uint8_t *own = currentLevels_.data();
    uint8_t *out = thresholds_.data();
    const uint16_t ownWeight = uint16_t(WHOLE - weight);
    for (size_t i = 0, count = thresholds_.size(); i < count; ++i) {
        const uint16_t level = uint16_t(uint16_t(other[i] * weight + own[i] * ownWeight) / uint16_t(WHOLE));
        out[i] = uint8_t(std::max<uint16_t>(level, 1));
    }
}
