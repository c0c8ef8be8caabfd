// The white at the folds of a leaflet parts its pages, unless the lines beside it are cells of a table.
#include "DECOMP/columns/searches.h"

namespace decomp {

void FindAlleysAtFolds(Context &c)
{
    constexpr int LEAST_WHITE = 5; // a fifth of an inch at a fold
    constexpr int HALF_WIDTH = 20; // a twentieth of an inch on each side of it becomes the alley
    constexpr int WIDEST_CELL = 6; // heights of a word
    const PageWords &words = c.words;
    const std::vector<bool> noEnds(size_t(words.count()), false);
    std::vector<RECT> texts;
    for (int i = 0; i < words.count(); ++i)
        texts.push_back(words[i].rect);
    std::vector<Alley> found;
    for (const int x : FoldsOf({c.pageWidth, c.pageHeight}, texts, c.xres / LEAST_WHITE)) {
        int lines = 0, cells = 0; // of a table, short on both sides
        for (int i = 0; i < words.count(); ++i)
            if (const int n = words[i].behind; n >= 0 && words[i].rect.right <= x && words[n].rect.left >= x) {
                const int widest =
                    std::max(Width(words.line_before(i, noEnds).rect), Width(words.line_behind(n, noEnds).rect));
                ++(widest < WIDEST_CELL * words.height() ? cells : lines);
            }
        if (cells > lines)
            return;
        found.push_back({{x - c.xres / HALF_WIDTH, 0, x + c.xres / HALF_WIDTH, c.pageHeight}, words.height(), true});
    }
    for (const Alley &alley : found)
        AddAlley(c.alleys, alley);
}

std::vector<int> FoldsOf(const SIZE &page, const std::vector<RECT> &texts, int fifth)
{
    constexpr double SHAPES[] = {1.414, 1.294}; // A4 and letter, width by height; slides have others
    constexpr double SAME_SHAPE = 0.025;
    constexpr int MOST_PARTS = 3; // of a sheet
    constexpr int FREE = 4;       // a quarter of a fifth of an inch, on either side of a fold
    const double shape = double(page.cx) / page.cy;
    if (std::none_of(std::begin(SHAPES), std::end(SHAPES), [&](double s) { return std::abs(shape - s) < SAME_SHAPE; }))
        return {};
    for (int parts = MOST_PARTS; parts > 1; --parts) {
        std::vector<int> folds;
        for (int k = 1; k < parts; ++k) {
            const int x = page.cx * k / parts;
            const auto crosses = [&](const RECT &r) { // the shade at the sheet's edge does not count
                return r.left < x + fifth / FREE && r.right > x - fifth / FREE && r.bottom < page.cy - fifth;
            };
            if (std::none_of(texts.begin(), texts.end(), crosses))
                folds.push_back(x);
        }
        if (int(folds.size()) == parts - 1)
            return folds;
    }
    return {};
}

} // namespace decomp
