// Ink dims what lies below it by the same share everywhere, and that share is given back. Where the stamp was darker than
// elsewhere specks are left, which are smaller than letters.
#include "ImgProc/overprint/stamp_removal.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "ImgProc/black_white/print_lines.h"
#include "joined_cells.h"
#include "medians.h"

namespace {

class Removal {
public:
    Removal(const BitmapView &greys, StampInks &inks, const PixelMap &own, int dpi)
        : greys_(greys), inks_(inks), area_(own.area), dpi_(dpi), inked_(area_), levels_(area_)
    {
        ink_ = find_ink(own);
        dark_ = (ink_ + inks.paper()) / 2;
        each_cell(area_, [&](int x, int y) {
            const int level = greys.line(y)[x], light = std::min(inks.light(x, y), ink_);
            levels_.at(x, y) = uint8_t(inked_.at(x, y) ? std::max(level, inks.paper() * light / ink_) : level);
        });
    }

    // A stamp may lie over grey print, or beside it. Its own letters are few.
    bool takes_print()
    {
        constexpr int MOST = 20;   // letters
        constexpr int HIGHEST = 3; // of them are an inch
        std::vector<RECT> gone;
        each_part([&](int x, int y) { return greys_.line(y)[x] < dark_; },
                  [&](const std::vector<POINT> &part) {
                      const RECT box = bounds_of(part);
                      const auto left = std::count_if(part.begin(), part.end(),
                                                      [&](const POINT &p) { return levels_.at(p.x, p.y) < dark_; });
                      if (LOWEST * Height(box) >= dpi_ && HIGHEST * Height(box) <= dpi_ &&
                          2 * size_t(left) < part.size())
                          gone.push_back(box);
                  });
        return PrintLines(std::move(gone)).inLines > MOST;
    }

    // Headings in dark grey seem to touch print, since some pixels of their own letters are as black, and are gone as a whole.
    bool leaves_print()
    {
        constexpr int FEWEST = 3; // letters that were stamped
        int letters = 0;
        each_part([&](int x, int y) { return levels_.at(x, y) < dark_; },
                  [&](const std::vector<POINT> &part) {
                      letters += LOWEST * Height(bounds_of(part)) >= dpi_ &&
                                 std::ranges::any_of(part, [&](const POINT &p) { return inked_.at(p.x, p.y); });
                  });
        return letters >= FEWEST;
    }

    // Lines of charts and drawings of tools are slanted, too.
    bool has_letters(double slope)
    {
        constexpr int SMALLEST = 20; // of them are an inch
        constexpr int FEWEST = 3;
        const double across = std::cos(slope * std::numbers::pi / 180), down = std::sin(slope * std::numbers::pi / 180);
        std::vector<RECT> letters;
        each_part(
            [&](int x, int y) { return greys_.line(y)[x] < dark_; },
            [&](std::vector<POINT> part) {
                for (POINT &p : part)
                    p = {int(std::lround(p.x * across + p.y * down)), int(std::lround(p.y * across - p.x * down))};
                if (const RECT box = bounds_of(part); SMALLEST * Height(box) >= dpi_)
                    letters.push_back(box);
            });
        return PrintLines(std::move(letters)).inLines >= FEWEST;
    }

    void clear_specks()
    {
        constexpr int LARGEST = 25; // of them are an inch
        each_part([&](int x, int y) { return is_print(x, y); },
                  [&](const std::vector<POINT> &part) {
                      const RECT box = bounds_of(part);
                      if (LARGEST * std::max(Width(box), Height(box)) <= dpi_ && is_of_stamp(part))
                          for (const POINT &p : part)
                              levels_.at(p.x, p.y) = uint8_t(inks_.paper());
                  });
    }

    // Without the specks that the soft edges of print leave.
    PixelMap parts() const
    {
        constexpr int FAINTEST = 12; // levels: where the ink is worn
        constexpr int LARGEST = 30;  // of the specks are an inch
        PixelMap parts(area_);
        each_cell(area_, [&](int x, int y) {
            if (is_print(x, y)) // with its soft edges
                parts.at(x, y) = STAMPED_PRINT;
        });
        each_part([&](int x, int y) { return levels_.at(x, y) - greys_.line(y)[x] >= FAINTEST && !parts.at(x, y); },
                  [&](const std::vector<POINT> &part) {
                      const RECT box = bounds_of(part);
                      if (LARGEST * std::max(Width(box), Height(box)) > dpi_)
                          for (const POINT &p : part)
                              parts.at(p.x, p.y) = STAMP_INK;
                  });
        return parts;
    }

    void write() const
    {
        each_cell(area_, [&](int x, int y) { greys_.line(y)[x] = levels_.at(x, y); });
    }

private:
    static constexpr int LOWEST = 40; // letters are an inch

    bool is_print(int x, int y) const { return 4 * levels_.at(x, y) < 3 * inks_.paper(); }

    // Its strokes end in thin lines, which are not even enough to tell their ink. In a coarse scan the dots of letters are as pale.
    bool is_of_stamp(const std::vector<POINT> &speck) const
    {
        constexpr int COARSE = 180; // dpi
        const auto isNearInk = [&](const POINT &p) {
            bool found = false;
            each_cell(Intersect({p.x - 1, p.y - 1, p.x + 2, p.y + 2}, area_),
                      [&](int x, int y) { found |= inked_.at(x, y) > 0; });
            return found;
        };
        const auto isAsPale = [&](const POINT &p) {
            return inked_.at(p.x, p.y) || (dpi_ > COARSE && inks_.light(p.x, p.y) >= ink_);
        };
        return std::ranges::all_of(speck, isAsPale) && std::ranges::any_of(speck, isNearInk);
    }

    // Answers its level. Pixels with soft edges of strokes have some, too.
    int find_ink(const PixelMap &own)
    {
        constexpr int SOFT = 3; // pixels
        std::vector<Ink> line(size_t(greys_.width));
        std::vector<int> lights;
        for (int y = area_.top; y < area_.bottom; ++y) {
            inks_.look_at(y, line.data());
            for (int x = area_.left; x < area_.right; ++x)
                if (line[size_t(x)] == Ink::Stamp && own.at(x, y)) {
                    lights.push_back(inks_.light(x, y));
                    each_cell(Intersect({x - SOFT, y - SOFT, x + SOFT + 1, y + SOFT + 1}, area_),
                              [&](int u, int v) { inked_.at(u, v) = true; });
                }
        }
        return lights.empty() ? 255 : std::max(1, value_at(lights, lights.size() / 10)); // worn ink is uneven
    }

    // Pixels that hang together.
    template <class Belongs, class Use>
    void each_part(Belongs belongs, Use use) const
    {
        PixelMap left(area_);
        each_cell(area_, [&](int x, int y) { left.at(x, y) = belongs(x, y); });
        each_cell(area_, [&](int x, int y) {
            if (left.at(x, y))
                use(joined_cells(area_, {x, y}, [&](int u, int v) { return std::exchange(left.at(u, v), false); }));
        });
    }

    const BitmapView &greys_;
    StampInks &inks_;
    const RECT area_;
    const int dpi_;
    PixelMap inked_, levels_;
    int ink_;  // how much light the stamp leaves
    int dark_; // level: what is darker is ink
};

} // namespace

std::optional<PixelMap> take_out_stamp(const BitmapView &greys, StampInks &inks, const PixelMap &own, int dpi,
                                       bool touchesPrint, std::optional<double> slope)
{
    Removal removal(greys, inks, own, dpi);
    if (removal.takes_print() || !((touchesPrint && removal.leaves_print()) || (slope && removal.has_letters(*slope))))
        return std::nullopt;
    removal.clear_specks();
    PixelMap parts = removal.parts();
    removal.write();
    return parts;
}
