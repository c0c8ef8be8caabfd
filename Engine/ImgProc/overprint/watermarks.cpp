#include "ImgProc/overprint/watermarks.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <utility>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "ImgProc/overprint/page_grounds.h"
#include "joined_cells.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace {

constexpr int PAPER = PageGrounds::PAPER, SAME_SHADE = PageGrounds::SAME_SHADE;
// Per cent of the paper's level: white print stands on darker panels, and what is paler leaves nothing in black and white.
constexpr int DARKEST = 72, PALEST = 90;

using Levels = PageGrounds::Levels;
using Marks = Levels; // 1 for the squares that they cover

// A first look at some lines: most pages have nothing that is pale and wide.
bool has_pale_parts(CImage *page)
{
    constexpr int LINES_APART = 48, WIDTH = 8; // pixels
    constexpr int LEAST = 100;                 // a hundredth of the page
    const LockedPixels pixels(page);
    const bool colour = page->BitsPerPixel() == 24;
    Levels grey(colour ? size_t(pixels.width) : 0), levels;
    for (int y = 0; y < pixels.height; y += LINES_APART) {
        const uint8_t *line = pixels.line(y);
        if (colour) {
            RgbToGrayLine(line, grey.data(), pixels.width, RED_WEIGHT, GREEN_WEIGHT, BLUE_WEIGHT);
            line = grey.data();
        }
        for (int x = 0; x + WIDTH <= pixels.width; x += WIDTH) {
            uint8_t lightest = 0;
            for (int i = 0; i < WIDTH; ++i)
                lightest = std::max(lightest, line[x + i]);
            levels.push_back(lightest);
        }
    }
    const int paper = levels.empty() ? 0 : value_at(levels, levels.size() * 9 / 10);
    const auto pale = std::ranges::count_if(levels, [=](int level) {
        return PAPER * level > DARKEST * paper && PAPER * level < (PALEST + SAME_SHADE) * paper;
    });
    return size_t(LEAST * pale) > levels.size();
}

// The pale shades of the page, that of the most squares first: panels may cover more than a watermark. What grows towards the paper is
// none, nor are the many shades of a painting.
std::vector<int> pale_shades(const PageGrounds &grounds)
{
    constexpr size_t MOST = 3;
    std::vector<int> found;
    int left = 0; // squares
    for (int at = DARKEST; at <= PALEST; ++at)
        left += grounds.count(at, 0);
    const auto near = [&](int share) { return grounds.count(share) + grounds.count(share, 0); };
    while (found.size() < MOST) {
        int shade = 0, most = 0;
        for (int at = DARKEST; at <= PALEST; ++at)
            if (near(at) > most && near(at) >= near(at + SAME_SHADE) &&
                std::ranges::none_of(found, [=](int other) { return std::abs(other - at) <= 2 * SAME_SHADE; }))
                shade = at, most = near(at);
        if (!shade || 2 * grounds.count(shade) < left)
            break;
        found.push_back(shade);
        left -= grounds.count(shade);
    }
    return found;
}

// White print on dark panels keeps the marks beneath it, and is read better where the rest of the page has them, too. A panel has
// one level, or two where it lies on stripes; photographs have many.
bool has_large_panels(const PageGrounds &grounds)
{
    constexpr int PART = 4;  // a quarter of the page
    constexpr int EVEN = 66; // of a hundred dark squares
    std::array<int, DARKEST> counts{};
    int dark = 0;
    each_cell(grounds.all(), [&](int x, int y) {
        if (const int share = grounds.share_of_page(x, y); share < DARKEST)
            ++dark, ++counts[size_t(share)];
    });
    const auto take_most_frequent = [&] {
        int most = 0;
        size_t usual = 1;
        for (size_t i = 1; i + 1 < counts.size(); ++i)
            if (const int around = counts[i - 1] + counts[i] + counts[i + 1]; around > most)
                most = around, usual = i;
        std::fill_n(&counts[usual - 1], 3, 0);
        return most;
    };
    return PART * int64_t(dark) > Area(grounds.all()) &&
           100 * (take_most_frequent() + take_most_frequent()) > EVEN * int64_t(dark);
}

// How print goes with the edges of pale shapes.
struct Edges {
    int all = 0, steps = 0, crossed = 0, onPaper = 0; // squares
    RECT area{};

    void add(const PageGrounds &grounds, const Marks &pale, const POINT &p)
    {
        constexpr int PLAIN = 96; // per cent
        bool isEdge = false, isOnPaper = false, printInside = false, printOutside = false;
        each_cell(Intersect({p.x - 1, p.y - 1, p.x + 2, p.y + 2}, grounds.all()), [&](int x, int y) {
            const bool isInside = pale[grounds.at(x, y)];
            isEdge |= !isInside;
            (isInside ? printInside : printOutside) |= grounds.has_print(x, y);
        });
        if (!isEdge)
            return;
        each_cell(Intersect({p.x - 2, p.y - 2, p.x + 3, p.y + 3}, grounds.all()),
                  [&](int x, int y) { isOnPaper |= grounds.share(x, y) >= PLAIN; });
        ++all;
        steps += grounds.share(p.x, p.y) < PLAIN;
        crossed += printInside && printOutside;
        onPaper += isOnPaper;
    }

    bool lie_beneath_print() const
    {
        constexpr int FEWEST = 12; // squares
        constexpr int STEPS = 90;  // of a hundred: light that falls off on a photographed page has no edges
        constexpr int MOST = 75;   // of a hundred: a drawing's edges are drawn
        constexpr int AROUND = 70; // of a hundred: photographs have other shades around each
        constexpr int LONG = 2 * PageGrounds::PER_INCH, HIGH = PageGrounds::PER_INCH / 2;
        const auto [shorter, longer] = std::minmax({Width(area), Height(area)}); // of values, not of references
        return crossed >= FEWEST && 100 * steps > STEPS * all && 100 * crossed < MOST * all &&
               100 * onPaper > AROUND * all && longer >= LONG && shorter >= HIGH;
    }
};

// Without the gaps that bold letters leave, and without what is as narrow as small ones and their lines.
Marks wide_parts(const PageGrounds &grounds, const Marks &pale)
{
    constexpr int WIDTH = 2; // squares to either side
    return grounds.lightest_near(grounds.darkest_near(grounds.lightest_near(pale, WIDTH), 2 * WIDTH), WIDTH);
}

// Also one that hangs askew, as scanned pages do.
bool is_rectangle(const std::vector<POINT> &shape)
{
    constexpr int FILLED = 80;               // of a hundred squares
    constexpr int STEEPEST = 6, WHOLE = 100; // slopes per cent
    for (int slope = -STEEPEST; slope <= STEEPEST; ++slope) {
        RECT area{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN}; // in hundredths of a square
        for (const auto &[x, y] : shape) {
            const int across = WHOLE * x + slope * y, down = WHOLE * y - slope * x;
            area = Bounds(area, {across, down, across + WHOLE, down + WHOLE});
        }
        if (int64_t(shape.size()) * WHOLE * WHOLE * 100 > FILLED * Area(area))
            return true;
    }
    return false;
}

// Those of a shade, if they lie beneath the print. Small ones are pieces between the bars of a table.
Marks find_marks(const PageGrounds &grounds, int shade)
{
    constexpr size_t SMALLEST = 100; // squares of a shape
    constexpr int TIP = 4;           // squares: pointed ends are narrow
    Marks all(size_t(Area(grounds.all())));
    each_cell(grounds.all(), [&](int x, int y) { all[grounds.at(x, y)] = grounds.has_shade(shade, x, y); });
    const Marks pale = wide_parts(grounds, all);
    Marks left = pale, marks = pale;
    Edges edges;
    each_cell(grounds.all(), [&](int x, int y) {
        const std::vector<POINT> shape = joined_cells(
            grounds.all(), {x, y}, [&](int u, int v) { return std::exchange(left[grounds.at(u, v)], false); });
        if (shape.size() < SMALLEST)
            return;
        const bool isPanel = is_rectangle(shape);
        if (!isPanel)
            edges.area = Hull(edges.area, bounds_of(shape));
        for (const POINT &p : shape)
            if (isPanel)
                marks[grounds.at(p.x, p.y)] = false;
            else
                edges.add(grounds, pale, p);
    });
    if (!edges.lie_beneath_print())
        return {};
    marks = grounds.lightest_near(marks, TIP);
    std::transform(marks.begin(), marks.end(), all.begin(), marks.begin(), std::bit_and<>());
    return marks;
}

// How much darker they make each square, per cent. Where they lie on a panel, that keeps its own shade; but one that has theirs
// cannot be told from them.
Levels shades_of(const Marks &marks, const PageGrounds &grounds, int shade)
{
    constexpr int FEWEST = 100, SAME = 2; // squares of a panel, per cent
    const auto on_panel = [&](int share) {
        const int panel = share * PAPER / shade;
        if (panel < DARKEST || share >= shade || grounds.count(panel, SAME) < FEWEST)
            return PAPER;
        return std::abs(panel - shade) > SAME_SHADE ? shade : share;
    };
    Levels shades(marks.size());
    each_cell(grounds.all(), [&](int x, int y) {
        const size_t at = grounds.at(x, y);
        shades[at] = uint8_t(marks[at] ? shade : on_panel(grounds.share(x, y)));
    });
    return shades;
}

// Nothing is left of the noise of paper, and print stays as it is.
uint8_t without_noise(int level, int paper)
{
    constexpr int NOISE = 93, PRINT = 80; // per cent of the paper
    const int least = paper * PRINT / PAPER, most = paper * NOISE / PAPER;
    return uint8_t(level <= least  ? level
                   : level >= most ? paper
                                   : least + (level - least) * (paper - least) / (most - least));
}

} // namespace

Watermarks::Watermarks(CImage *page)
    : page_(page), mayBeAny_(has_pale_parts(page)), size_(square_size(*page)), columns_(page->Width() / size_),
      rows_(page->Height() / size_)
{
}

bool Watermarks::find()
{
    constexpr int AT_EDGE = 1; // square: marks end within them
    if (!mayBeAny_ || std::min(columns_, rows_) < PageGrounds::PER_INCH)
        return false;
    const PageGrounds grounds(page_);
    if (has_large_panels(grounds))
        return false;
    int shade = 0;
    Marks marks;
    for (const int one : pale_shades(grounds))
        if (marks.empty())
            marks = find_marks(grounds, shade = one);
    if (marks.empty())
        return false;
    const Levels shades = shades_of(marks, grounds, shade);
    Levels papers(shades.size());
    each_cell(grounds.all(), [&](int x, int y) {
        const size_t at = grounds.at(x, y);
        papers[at] = uint8_t(std::min(255, grounds.level(x, y) * PAPER / shades[at]));
    });
    papers_ = grounds.lightest_near(papers, AT_EDGE);
    shades_ = grounds.darkest_near(shades, AT_EDGE);
    return true;
}

// Per cent of the lightest pixels around, from which its level is known: there is noise in paper.
int Watermarks::usual_share(const BitmapView &greys) const
{
    constexpr int NO_PRINT = 85;
    std::vector<int> shares;
    each_cell({0, 0, columns_, rows_}, [&](int x, int y) {
        const int paper = papers_[size_t(y * columns_ + x)],
                  grey = greys.line(y * size_ + size_ / 2)[x * size_ + size_ / 2];
        if (const int share = PAPER * grey / std::max(1, paper); share > NO_PRINT && share <= PAPER)
            shares.push_back(share);
    });
    return shares.empty() ? PAPER : median(std::move(shares));
}

void Watermarks::clear_from(CImage &greys) const
{
    const LockedPixels to(&greys);
    const int usual = usual_share(to);
    for (int y = 0; y < to.height; ++y) {
        uint8_t *const line = to.line(y);
        const size_t row = size_t(std::min(y / size_, rows_ - 1) * columns_);
        for (int x = 0; x < to.width; ++x) {
            const size_t at = row + size_t(std::min(x / size_, columns_ - 1));
            if (const int shade = shades_[at]; shade < PAPER)
                line[x] = without_noise(line[x] * PAPER / shade, papers_[at] * usual / PAPER);
        }
    }
}
