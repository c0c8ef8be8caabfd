#include "ImgProc/black_white/patterned_paper.h"

#include <algorithm>
#include <cmath>

#include "ImgProc/black_white/print_shades.h"
#include "medians.h"
#include "rects.h"

namespace {

// Shares of the paper's level.
constexpr double PLAIN = 0.94;        // what is hardly darker is noise
constexpr double DARK_PATTERN = 0.55; // print is darker
constexpr double SAME_SHADE = 0.04;   // as most of a pattern has

constexpr double NO_PAPER = 2; // stands for a cell of a dark panel: its noise is no pattern

// Of the darkest in each cell: a mean of all that is dark would mix strokes with the pattern around them.
std::vector<double> shades_of(const std::vector<CutCell> &cells)
{
    std::vector<int> levels;
    for (const CutCell &cell : cells)
        levels.push_back(cell.rated.light);
    const size_t light = levels.size() * 3 / 4; // panels may cover half of a page
    std::nth_element(levels.begin(), levels.begin() + ptrdiff_t(light), levels.end());
    const int panel = levels[light] / 2;
    std::vector<double> shades;
    for (const CutCell &cell : cells)
        shades.push_back(cell.rated.light < panel ? NO_PAPER
                                                  : double(cell.rated.darkest) / std::max(1, cell.rated.light));
    return shades;
}

// A pattern goes on where there is no print: in the margins, and in wide gaps. Words in a pale colour, as programs have them,
// stand among the others.
class Places {
public:
    Places(const std::vector<double> &shades, int columns, double pattern, double darkest)
        : shades_(shades), columns_(columns), rows_(int(shades.size()) / columns), pattern_(pattern), darkest_(darkest)
    {
        for (int y = 0; y < rows_; ++y)
            for (int x = 0; x < columns_; ++x)
                if (at(x, y) <= DARK_PATTERN) // white beside a sheet that was turned makes its paper look darker, too
                    print_ = Empty(print_) ? RECT{x, y, x + 1, y + 1} : Hull(print_, {x, y, x + 1, y + 1});
    }

    bool leave_print() const
    {
        constexpr int PART = 10; // of the cells with the pattern
        int all = 0, apart = 0;
        for (int y = 0; y < rows_; ++y)
            for (int x = 0; x < columns_; ++x)
                if (std::abs(at(x, y) - pattern_) < SAME_SHADE) {
                    ++all;
                    apart += is_apart(x, y);
                }
        return PART * apart > all;
    }

private:
    double at(int x, int y) const { return shades_[size_t(y) * size_t(columns_) + size_t(x)]; }
    bool is_print(int x, int y) const { return at(x, y) < darkest_ - 2 * SAME_SHADE; }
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

    const std::vector<double> &shades_;
    const int columns_, rows_;
    const double pattern_, darkest_;
    RECT print_{};
};

// A tenth of them are darker.
double tenth(std::vector<double> shades)
{
    const auto place = shades.begin() + ptrdiff_t(shades.size() / 10);
    std::nth_element(shades.begin(), place, shades.end());
    return *place;
}

// As dark as the pattern allows, since thin strokes are hardly darker; but under a very pale one no bolder than elsewhere.
double cut_between(double print, double pattern)
{
    constexpr int NEAR = 12; // a twelfth of the way from the pattern to the print
    return std::min(pattern - (pattern - print) / NEAR, (3 + 2 * print) / 5);
}

} // namespace

PaperPattern find_pattern(const std::vector<CutCell> &cells, int columns)
{
    constexpr size_t FEWEST = 12;
    if (cells.empty())
        return {};
    const std::vector<double> shades = shades_of(cells);
    std::vector<double> pale, dark;
    size_t plain = 0;
    for (const double one : shades)
        if (one < PLAIN)
            (one > DARK_PATTERN ? pale : dark).push_back(one);
        else
            plain += one <= 1;
    if (dark.size() < FEWEST || pale.size() < FEWEST)
        return {};
    const double pattern = median(pale);
    const auto alike = size_t(
        std::count_if(pale.begin(), pale.end(), [=](double one) { return std::abs(one - pattern) < SAME_SHADE; }));
    const bool everywhere = 4 * plain < pale.size();           // photographs may lie on such a pattern
    const bool fibres = everywhere && 2 * alike < pale.size(); // no shade has most of them
    const bool even = !fibres && (everywhere || 5 * alike > 4 * pale.size());
    const double darkest = fibres ? tenth(pale) : pattern;
    if ((fibres ? 5 : 4) * alike < 2 * pale.size() || // pictures have cells of all shades
        (even ? 2 : 1) * pale.size() < plain ||       // between wide lines some cells have none
        !Places(shades, columns, pattern, darkest).leave_print())
        return {};
    return {thresholds_at(cut_between(median(dark), darkest), cells), even, everywhere, darkest};
}
