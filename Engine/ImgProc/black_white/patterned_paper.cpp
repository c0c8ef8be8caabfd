#include "ImgProc/black_white/patterned_paper.h"

#include <algorithm>
#include <cmath>

#include "ImgProc/black_white/print_shades.h"
#include "medians.h"
#include "rects.h"

namespace {

constexpr double PALEST_PRINT = 0.7; // a pattern is paler; shares of the paper's level
constexpr double SAME_SHADE = 0.04;  // as most of a pattern has

// Two even tints have no contrast of their own, and a threshold between them.
bool has_two_levels(const CellRating &cell) { return cell.contrast || cell.pale; }

// A pattern goes on where there is no print: in the margins, and in wide gaps. Words in a pale colour, as programs have them,
// stand among the others.
class Places {
public:
    Places(const std::vector<CutCell> &cells, int columns)
        : cells_(cells), columns_(columns), rows_(int(cells.size()) / columns)
    {
        for (int y = 0; y < rows_; ++y)
            for (int x = 0; x < columns_; ++x)
                if (is_print(x, y))
                    print_ = Empty(print_) ? RECT{x, y, x + 1, y + 1} : Hull(print_, {x, y, x + 1, y + 1});
    }

    bool leave_print() const
    {
        constexpr int PART = 10; // of the pale cells
        int all = 0, apart = 0;
        for (int y = 0; y < rows_; ++y)
            for (int x = 0; x < columns_; ++x)
                if (const CellRating &cell = at(x, y); has_two_levels(cell) && shade(cell) > PALE_PRINT) {
                    ++all;
                    apart += is_apart(x, y);
                }
        return PART * apart > all;
    }

private:
    const CellRating &at(int x, int y) const { return cells_[size_t(y) * size_t(columns_) + size_t(x)].rated; }
    bool is_print(int x, int y) const { return has_two_levels(at(x, y)) && shade(at(x, y)) <= PALE_PRINT; }
    bool is_apart(int x, int y) const
    {
        constexpr int NEAR = 3; // cells
        if (!Contains(Widened(print_, 1), {x, y, x + 1, y + 1}))
            return true;
        for (int v = std::max(0, y - NEAR); v <= std::min(rows_ - 1, y + NEAR); ++v)
            for (int u = std::max(0, x - NEAR); u <= std::min(columns_ - 1, x + NEAR); ++u)
                if (is_print(u, v))
                    return false;
        return true;
    }

    const std::vector<CutCell> &cells_;
    const int columns_, rows_;
    RECT print_{};
};

} // namespace

std::vector<uint8_t> thresholds_below_pattern(const std::vector<CutCell> &cells, int columns)
{
    constexpr size_t FEWEST = 12, PART = 10;
    std::vector<double> pale, dark;
    for (const CutCell &cell : cells)
        if (has_two_levels(cell.rated))
            (shade(cell.rated) > PALE_PRINT ? pale : dark).push_back(shade(cell.rated));
    if (dark.size() < FEWEST || pale.size() < FEWEST || PART * pale.size() < cells.size() - dark.size())
        return {};
    const double pattern = median(pale), print = median(dark);
    const auto alike =
        std::count_if(pale.begin(), pale.end(), [=](double one) { return std::abs(one - pattern) < SAME_SHADE; });
    if (pattern < PALEST_PRINT || 2 * size_t(alike) < pale.size() || !Places(cells, columns).leave_print())
        return {};                                        // pictures have cells of all shades
    const double below = pattern - (pattern - print) / 4; // thin strokes are hardly darker
    return thresholds_at(below, cells);
}
