// How much darker than its paper a pixel is counts four times. Letters that are soft would run together there: what a pixel has
// more than its surroundings is added twice.
#include "ImgProc/black_white/stronger_print.h"

#include <algorithm>
#include <cmath>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/local_thresholds.h"
#include "ImgProc/black_white/print_shades.h"

namespace {

constexpr int FINE = 200;         // dots per inch
constexpr float WHITE = 250;      // level that paper comes to
constexpr float STRONGER = 4;     // times
constexpr int REACH = 3;          // pixels, of the surroundings
constexpr float MORE = 4;         // times
constexpr int SAME_PAPER_FOR = 8; // lines

std::unique_ptr<CImage> smaller_greys(CImage &page)
{
    const int fine = std::max(page.YRes(), FINE);
    const auto reduced = [&](int side) { return std::max(1, side * FINE / fine); };
    const SIZE size = {reduced(page.Width()), reduced(page.Height())};
    CImage smaller;
    check(smaller.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY));
    const RECT whole = smaller.Bounds();
    std::unique_ptr<CImage> greys(check(ImageNew()));
    check(greys->ConvertImageArea(&smaller, 8, &whole));
    return greys;
}

// The level of the paper changes evenly from the middle of a cell to the next. Dark panels are no paper.
class PaperLevels {
public:
    PaperLevels(const std::vector<CutCell> &cells, int columns, float cellSize)
        : cells_(cells), columns_(columns), rows_(int(cells.size()) / columns), size_(cellSize),
          darkest_(usual_paper(cells) * 3 / 4)
    {
    }

    void in_line(int y, std::vector<float> &levels) const
    {
        const float row = float(y) / size_ - 0.5f, above = std::floor(row);
        std::vector<float> between;
        for (int i = 0; i < columns_; ++i)
            between.push_back(mean(level(i, int(above)), level(i, int(above) + 1), row - above));
        for (size_t x = 0; x < levels.size(); ++x) {
            const float column = std::clamp(float(x) / size_ - 0.5f, 0.f, float(columns_ - 1));
            const int left = int(column);
            levels[x] =
                mean(between[size_t(left)], between[size_t(std::min(left + 1, columns_ - 1))], column - float(left));
        }
    }

private:
    static float mean(float a, float b, float ofB) { return a + (b - a) * ofB; }
    float level(int column, int row) const
    {
        return float(std::max(darkest_, cells_[size_t(std::clamp(row, 0, rows_ - 1) * columns_ + column)].rated.paper));
    }

    const std::vector<CutCell> &cells_;
    const int columns_, rows_;
    const float size_;
    const int darkest_;
};

// Means of the surroundings, line by line.
class Surroundings {
public:
    Surroundings(const BitmapView &page, int reach)
        : page_(page), reach_(reach), columns_(size_t(page.width + 2 * reach + 1))
    {
        for (int y = -reach; y < reach; ++y)
            add(y, 1);
    }

    void next_line(std::vector<float> &means)
    {
        const size_t side = size_t(2 * reach_ + 1);
        const float share = 1 / float(side * side);
        add(y_ + reach_, 1);
        int sum = 0;
        for (size_t i = 0; i + 1 < side; ++i)
            sum += columns_[i];
        for (size_t x = 0; x < means.size(); ++x) {
            sum += columns_[x + side - 1];
            means[x] = float(sum) * share;
            sum -= columns_[x];
        }
        add(y_++ - reach_, -1);
    }

private:
    void add(int y, int times)
    {
        const uint8_t *const line = page_.line(std::clamp(y, 0, page_.height - 1));
        for (int x = 0; x < page_.width; ++x)
            columns_[size_t(x + reach_)] += times * line[x];
        for (int i = 0; i < reach_; ++i) {
            columns_[size_t(i)] += times * line[0];
            columns_[size_t(page_.width + reach_ + i)] += times * line[page_.width - 1];
        }
    }

    const BitmapView &page_;
    const int reach_;
    std::vector<int> columns_; // sums, with those beyond the page's sides
    int y_ = 0;
};

} // namespace

std::unique_ptr<CImage> with_stronger_print(CImage &page, const std::vector<CutCell> &cells, int width)
{
    constexpr int CELL = LocalThresholds::CELL_SIZE;
    const std::unique_ptr<CImage> greys = smaller_greys(page);
    std::unique_ptr<CImage> stronger(check(ImageNew()));
    check(stronger->Create(greys->Size(), greys->Resolution(), 8));
    const LockedPixels from(greys.get()), to(stronger.get());
    const PaperLevels paper(cells, (width + CELL - 1) / CELL, float(CELL) * float(from.width) / float(width));
    Surroundings near(from, 1), around(from, REACH);
    std::vector<float> papers(size_t(from.width)), soft(papers.size()), means(papers.size());
    for (int y = 0; y < from.height; ++y) {
        if (y % SAME_PAPER_FOR == 0)
            paper.in_line(y, papers);
        near.next_line(soft);
        around.next_line(means);
        uint8_t *const out = to.line(y);
        for (size_t x = 0; x < papers.size(); ++x) {
            const float sharp = soft[x] + MORE * (soft[x] - means[x]);
            out[x] = uint8_t(std::clamp(WHITE - 255 * STRONGER * (1 - sharp / papers[x]), 0.f, 255.f));
        }
    }
    return stronger;
}
