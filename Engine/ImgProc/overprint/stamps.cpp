#include "ImgProc/overprint/stamps.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

#include "IMG/likely_resolution.h"
#include "ImgProc/overprint/stamp_lines.h"
#include "imgproc.h"
#include "joined_cells.h"
#include "medians.h"

namespace {

constexpr int CELLS_PER_INCH = 20, LINES_APART = 4; // that are looked at

struct Cell {
    int inked = 0, black = 0, contacts = 0, others = 0; // pixels of the lines that are looked at
    bool paper = false;
};

class Cells {
public:
    Cells(const BitmapView &page, int size, StampInks &inks)
        : across(page.width / size), down(page.height / size), isGrey(inks.is_grey()), size_(size),
          cells_(size_t(across) * size_t(down))
    {
        std::vector<Ink> line(size_t(page.width));
        for (int y = 0; y < down * size; y += LINES_APART) {
            inks.look_at(y, line.data());
            take(line.data(), y / size);
        }
    }

    const Cell &at(int x, int y) const { return cells_[size_t(y) * size_t(across) + size_t(x)]; }
    bool is_inked(int x, int y) const { return LINES_APART * at(x, y).inked > size_; }
    bool is_filled(int x, int y) const
    {
        constexpr int PART = 85; // of a hundred pixels
        return 100 * LINES_APART * at(x, y).inked > PART * size_ * size_;
    }

    // The edges of print that was blurred or enlarged are as grey as the ink of a stamp.
    bool are_soft() const
    {
        constexpr int SOFT = 3; // tenths of a cell between black and paper
        return 10 * median(edges_) > SOFT * size_;
    }

    // How many cells have print, and how many of them grey strokes.
    std::pair<int, int> print_and_grey() const
    {
        int print = 0, grey = 0;
        for (const Cell &cell : cells_)
            if (cell.black) {
                ++print;
                grey += cell.inked > 0;
            }
        return {print, grey};
    }

    // So are the thin strokes of small print on a soft scan. It has them all over, while a stamp lies on a part of the print.
    bool have_grey_strokes() const
    {
        constexpr int PART = 3; // of the cells with print
        const auto [print, grey] = print_and_grey();
        return PART * grey > print;
    }

    const int across, down;
    const bool isGrey;

private:
    // A contact is a stroke of the stamp with black beside it, and no paper between.
    void take(const Ink *line, int row)
    {
        constexpr int STROKE = 3, BETWEEN = 4; // pixels
        int lastBlack = -STROKE, run = 0, lastStroke = -STROKE;
        bool isInPrint = false;
        const auto end_print = [&](int x) {
            if (std::exchange(isInPrint, false))
                edges_.push_back(x - lastBlack - 1);
        };
        for (int x = 0; x < across * size_; ++x) {
            Cell &cell = cells_[size_t(row) * size_t(across) + size_t(x / size_)];
            if (constexpr int WORD = 8, NOTHING[2] = {};
                x + WORD <= across * size_ && !std::memcmp(line + x, NOTHING, WORD)) {
                run = 0; // most of a page
                end_print(x);
                cell.paper = cells_[size_t(row) * size_t(across) + size_t((x + WORD - 1) / size_)].paper = true;
                x += WORD - 1;
                continue;
            }
            if (line[x] == Ink::Black) {
                ++cell.black;
                cell.contacts += x - lastStroke <= BETWEEN;
                lastBlack = x, run = 0;
                isInPrint = true;
            } else if (line[x] == Ink::Stamp) {
                ++cell.inked;
                cell.contacts += ++run == STROKE && x - STROKE - lastBlack < BETWEEN;
                if (run >= STROKE)
                    lastStroke = x;
            } else {
                run = 0;
                if (line[x] == Ink::None)
                    end_print(x);
                cell.paper |= line[x] == Ink::None;
                cell.others += line[x] == Ink::Other;
            }
        }
    }

    const int size_;
    std::vector<Cell> cells_;
    std::vector<int> edges_; // pixels between black and paper
};

enum class Region { PRINT, STAMP, FREE };

// Where print is soft, strokes are as grey as the ink of a stamp in one part of a page more than in others. That ink lies on the
// paper between letters, too, and leaves many of them as they are.
bool are_soft_letters(const Cells &cells, const std::vector<POINT> &region)
{
    constexpr int PART = 55;      // of a hundred cells with black
    constexpr int ELSEWHERE = 20; // of them, one is grey, too
    int black = 0, both = 0, between = 0;
    for (const auto &[x, y] : region) {
        const Cell &cell = cells.at(x, y);
        black += cell.black > 0;
        both += cell.black && cell.inked;
        between += !cell.black && cells.is_inked(x, y);
    }
    const auto [print, grey] = cells.print_and_grey();
    return (both > 2 * between || (2 * both > between && 100 * both > PART * black)) &&
           ELSEWHERE * (grey - both) > print - black;
}

// Photographs and charts have filled areas, forms and tables have lines from one side to the other. Soft print is inked here and
// there.
Region kind_of(const Cells &cells, const std::vector<POINT> &region)
{
    constexpr int SMALLEST = 250, WIDEST = 90, HIGHEST = 80; // cells
    constexpr int CONTACTS = 5;                              // cells
    constexpr int INKED = 8;                                 // of all cells, one is
    constexpr int FILLED = 2, PAPER = 8;                     // tenths of the inked cells, and of all
    const int size = int(region.size());
    const RECT area = bounds_of(region);
    if (size < SMALLEST || Width(area) > WIDEST || Height(area) > HIGHEST)
        return Region::PRINT;
    int inked = 0, filled = 0, contacts = 0, paper = 0;
    for (const auto &[x, y] : region) {
        inked += cells.is_inked(x, y);
        filled += cells.is_filled(x, y);
        contacts += cells.at(x, y).contacts > 0;
        paper += cells.at(x, y).paper;
    }
    if (INKED * inked < size || 10 * filled > FILLED * inked || 10 * paper < PAPER * size)
        return Region::PRINT;
    return contacts >= CONTACTS && !(cells.isGrey && are_soft_letters(cells, region)) ? Region::STAMP : Region::FREE;
}

// Without patterns, shadows and what shows through from the other side: their edges are as even as ink.
bool is_clean(const Cells &cells)
{
    constexpr int CLEAN = 85; // of a hundred cells without ink
    int free = 0, clean = 0;
    each_cell({0, 0, cells.across, cells.down}, [&](int x, int y) {
        const Cell &cell = cells.at(x, y);
        const bool isFree = !cell.inked && !cell.black;
        free += isFree;
        clean += isFree && cell.others <= 1;
    });
    return 100 * clean > CLEAN * free;
}

// Inked cells that hang together, as the lines of a stamp do, and those around them.
std::vector<StampCells> find_stamps(const Cells &cells)
{
    if (!is_clean(cells) || (cells.isGrey && (cells.are_soft() || cells.have_grey_strokes())))
        return {};
    constexpr int NEAR = 2; // cells: half the white between two lines
    const RECT all = {0, 0, cells.across, cells.down};
    std::vector<uint8_t> left(size_t(Area(all)));
    const auto at = [&](int x, int y) -> uint8_t & { return left[size_t(y) * size_t(cells.across) + size_t(x)]; };
    each_cell(all, [&](int x, int y) {
        if (cells.is_inked(x, y))
            each_cell(Intersect({x - NEAR, y - NEAR, x + NEAR + 1, y + NEAR + 1}, all),
                      [&](int u, int v) { at(u, v) = true; });
    });
    std::vector<StampCells> found;
    each_cell(all, [&](int x, int y) {
        std::vector<POINT> region =
            joined_cells(all, {x, y}, [&](int u, int v) { return std::exchange(at(u, v), false); });
        if (region.empty())
            return;
        const auto around = std::ranges::find_if(found, [&](const StampCells &stamp) { // a ring, or a frame
            return stamp.touchesPrint && Contains(bounds_of(stamp.cells), bounds_of(region));
        });
        if (around != found.end())
            around->cells.insert(around->cells.end(), region.begin(), region.end());
        else if (const Region kind = kind_of(cells, region); kind != Region::PRINT)
            found.push_back({std::move(region), kind == Region::STAMP, std::nullopt});
    });
    return found;
}

RECT bounds_of_ink(const PixelMap &parts)
{
    std::vector<POINT> ink;
    each_cell(parts.area, [&](int x, int y) {
        if (parts.at(x, y) == STAMP_INK)
            ink.push_back({x, y});
    });
    return ink.empty() ? parts.area : bounds_of(ink);
}

} // namespace

Stamps::Stamps(CImage *page)
    : image_(page), page_(page), inks_(Area(page->Bounds()) ? find_stamp_inks(page_, page->BitsPerPixel()) : nullptr)
{
}

// In the size of the print, whatever figure the file has. 0 where letters are so large that their soft edges are as wide as the
// strokes of a stamp.
int Stamps::size_of_cells() const
{
    constexpr int FINEST = 600; // dpi, as scanners have it
    CImage bin;
    check(SetImgErrorCode(ImgConvert2BW(image_, IMG_CONV_SET, 0, uint16_t(inks_->paper() / 2), IMG_RESENH_NO, &bin)));
    const int dpi = plausible_resolution(resolution_of_print(bin).cx);
    return dpi <= FINEST ? dpi / CELLS_PER_INCH : 0;
}

bool Stamps::find()
{
    constexpr double LEAST = 4; // degrees: as askew lies hardly any sheet
    cellSize_ = inks_ ? size_of_cells() : 0;
    if (cellSize_)
        found_ = find_stamps({page_, cellSize_, *inks_});
    for (StampCells &stamp : found_)
        if (const double slope = slope_of(stamp); std::abs(slope) >= LEAST)
            stamp.slope = slope;
    std::erase_if(found_, [](const StampCells &stamp) { return !stamp.touchesPrint && !stamp.slope; });
    return !found_.empty();
}

PixelMap Stamps::pixels_of(const StampCells &stamp) const
{
    const auto pixels = [this](const RECT &r) {
        return RECT{r.left * cellSize_, r.top * cellSize_, r.right * cellSize_, r.bottom * cellSize_};
    };
    PixelMap own(pixels(bounds_of(stamp.cells)));
    for (const auto &[column, row] : stamp.cells)
        each_cell(pixels({column, row, column + 1, row + 1}), [&](int x, int y) { own.at(x, y) = true; });
    return own;
}

double Stamps::slope_of(const StampCells &stamp) const
{
    constexpr int EVERY = 7; // pixel of the ink tells
    const PixelMap own = pixels_of(stamp);
    const RECT &area = own.area;
    std::vector<Ink> line(size_t(page_.width));
    std::vector<POINT> ink;
    int count = 0;
    for (int y = area.top; y < area.bottom; ++y) {
        inks_->look_at(y, line.data());
        for (int x = area.left; x < area.right; ++x)
            if (line[size_t(x)] == Ink::Stamp && own.at(x, y) && ++count % EVERY == 0)
                ink.push_back({x - (area.left + area.right) / 2, y - (area.top + area.bottom) / 2});
    }
    return slope_of_lines(ink).value_or(0);
}

std::vector<StampOverPrint> Stamps::clear_from(CImage &greys) const
{
    const LockedPixels to(&greys);
    std::vector<StampOverPrint> taken;
    for (const StampCells &stamp : found_) {
        still_wanted();
        if (const std::optional<PixelMap> parts = take_out_stamp(
                to, *inks_, pixels_of(stamp), cellSize_ * CELLS_PER_INCH, stamp.touchesPrint, stamp.slope))
            taken.push_back({bounds_of_ink(*parts), std::make_shared<const PixelMap>(*parts)});
    }
    return taken;
}
