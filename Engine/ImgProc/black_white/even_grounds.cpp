// A ground is a region of cells without print, each about as light as the next. Print counts when the ground goes on behind
// it: the edge of a sheet is none, nor is a photograph.
#include "ImgProc/black_white/even_grounds.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int PAPER = 204;       // the least level of what needs no second look
constexpr int STEP = 6;          // levels from cell to cell
constexpr int SAME = 12;         // levels between a ground and what print leaves of it in a cell
constexpr int MARGIN = 8;        // levels between a white ground and its threshold: less, and noise shows
constexpr int BLACK_MARGIN = 24; // the same for a black one: cells are rated by their darkest pixels
constexpr int DARK = 120;        // the highest level of a black ground; on a lighter one DarkBoxes finds white print
constexpr int LONGEST_PRINT = 8; // cells side by side
constexpr int FEWEST_CELLS = 12; // of a ground

bool is_ground(const CutCell &cell) { return !cell.rated.contrast && cell.rated.paper < PAPER; }

// Print on a ground, as its cells were cut.
struct Votes {
    int count = 0;
    double share = 0; // sum of the thresholds, as shares of the way from the ground to black or to white

    void add(double threshold) { ++count, share += threshold; }
    double mean() const { return share / count; }
};

struct Ground {
    std::vector<int> cells;
    Votes dark, light;

    bool has_print() const { return dark.count != light.count; }
    bool is_white() const { return dark.count > light.count; } // in black and white
    int threshold_at(int level) const
    {
        const int found = int(is_white() ? level * dark.mean() : level + (255 - level) * light.mean());
        return is_white() ? std::clamp(found, 1, std::max(1, level - MARGIN))
                          : std::clamp(found, level + BLACK_MARGIN, 255);
    }
};

class Grounds {
public:
    Grounds(const std::vector<CutCell> &cells, int columns)
        : cells_(cells), columns_(columns), rows_(int(cells.size()) / columns), numbers_(cells.size(), -1)
    {
        for (int i = 0; i < int(cells.size()); ++i)
            if (is_ground(cells[size_t(i)]) && numbers_[size_t(i)] < 0)
                take(i);
        for (int y = 0; y < rows_; ++y)
            for (int x = 0; x < columns_; ++x)
                if (cells_[at(x, y)].rated.contrast) {
                    vote(x, y, 1, 0);
                    vote(x, y, 0, 1);
                }
    }

    std::vector<uint8_t> thresholds() const
    {
        std::vector<uint8_t> found(cells_.size());
        bool differ = false;
        for (const Ground &ground : grounds_) {
            if (int(ground.cells.size()) < FEWEST_CELLS || !ground.has_print())
                continue;
            for (const int i : ground.cells) {
                const int level = cells_[size_t(i)].rated.paper, cut = cells_[size_t(i)].threshold;
                if (!ground.is_white() && level > DARK)
                    continue;
                if (ground.is_white() ? cut > level - MARGIN : cut < level + MARGIN) {
                    found[size_t(i)] = uint8_t(ground.threshold_at(level));
                    differ = true;
                }
                take_edges(ground, i, level, found);
            }
        }
        return differ ? found : std::vector<uint8_t>();
    }

private:
    size_t at(int x, int y) const { return size_t(y * columns_ + x); }

    template <class Use>
    void each_beside(int i, Use use) const
    {
        const int x = i % columns_, y = i / columns_;
        if (x > 0)
            use(i - 1);
        if (x + 1 < columns_)
            use(i + 1);
        if (y > 0)
            use(i - columns_);
        if (y + 1 < rows_)
            use(i + columns_);
    }

    void take(int first)
    {
        const int number = int(grounds_.size());
        Ground &ground = grounds_.emplace_back();
        ground.cells = {first};
        numbers_[size_t(first)] = number;
        for (size_t k = 0; k < ground.cells.size(); ++k) {
            const int i = ground.cells[k];
            each_beside(i, [&](int next) {
                if (numbers_[size_t(next)] < 0 && is_ground(cells_[size_t(next)]) &&
                    std::abs(cells_[size_t(next)].rated.paper - cells_[size_t(i)].rated.paper) <= STEP) {
                    numbers_[size_t(next)] = number;
                    ground.cells.push_back(next);
                }
            });
        }
    }

    // The next cell without print in a direction; -1 for none.
    int ground_from(int x, int y, int across, int down) const
    {
        for (int distance = 1; distance <= LONGEST_PRINT; ++distance) {
            const int u = x + distance * across, v = y + distance * down;
            if (u < 0 || v < 0 || u >= columns_ || v >= rows_)
                return -1;
            if (!cells_[at(u, v)].rated.contrast)
                return int(at(u, v));
        }
        return -1;
    }

    void vote(int x, int y, int across, int down)
    {
        const int before = ground_from(x, y, -across, -down), behind = ground_from(x, y, across, down);
        if (before < 0 || behind < 0 || numbers_[size_t(before)] < 0 ||
            numbers_[size_t(before)] != numbers_[size_t(behind)])
            return;
        Ground &ground = grounds_[size_t(numbers_[size_t(before)])];
        const CutCell &cell = cells_[at(x, y)];
        const int level = (cells_[size_t(before)].rated.paper + cells_[size_t(behind)].rated.paper) / 2;
        if (std::abs(cell.rated.paper - level) <= SAME)
            ground.dark.add(double(cell.rated.threshold) / level);
        else if (std::abs(cell.rated.ink - level) <= SAME)
            ground.light.add(double(cell.rated.threshold - level) / (255 - level));
    }

    // Where another ground begins, the cell has contrast, and no print.
    void take_edges(const Ground &ground, int i, int level, std::vector<uint8_t> &thresholds) const
    {
        each_beside(i, [&](int next) {
            const CellRating &rated = cells_[size_t(next)].rated;
            const int same = ground.is_white() ? rated.ink : rated.paper;
            if (rated.contrast && std::abs(same - level) <= SAME)
                thresholds[size_t(next)] = uint8_t(ground.threshold_at(level));
        });
    }

    const std::vector<CutCell> &cells_;
    const int columns_, rows_;
    std::vector<int> numbers_; // of the ground that a cell belongs to
    std::vector<Ground> grounds_;
};

} // namespace

std::vector<uint8_t> thresholds_on_grounds(const std::vector<CutCell> &cells, int columns)
{
    if (std::count_if(cells.begin(), cells.end(), is_ground) < FEWEST_CELLS)
        return {};
    return Grounds(cells, columns).thresholds();
}
