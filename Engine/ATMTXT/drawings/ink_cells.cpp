#include "ATMTXT/drawings/ink_cells.h"

#include <algorithm>
#include <utility>

namespace atm {

namespace {

constexpr int CELL = Cells::SIZE;

// Takes the cells that hang together out of the page.
Stroke take_stroke(Cells &cells, int x, int y)
{
    Stroke stroke;
    const auto take = [&](int u, int v) {
        const Ink ink = std::exchange(cells.at(u, v), Ink::NONE);
        if (ink != Ink::NONE)
            ++(ink == Ink::RULE ? stroke.rules : stroke.free);
        return ink != Ink::NONE;
    };
    stroke.rect = bounds_of(joined_cells(cells.all(), {x, y}, take));
    return stroke;
}

} // namespace

Cells::Cells(CImage &page, CImage &bits)
    : page_(page), width_((bits.Width() + CELL - 1) / CELL), height_((bits.Height() + CELL - 1) / CELL),
      ink_(size_t(width_) * size_t(height_))
{
    const BitmapLock lock(&bits);
    std::vector<uint8_t> row(size_t(width_), 0);      // the pixels of CELL lines: black in one of them,
    std::vector<uint8_t> black(size_t(width_), 0xFF); // or in all
    for (int y = 0; lock && y < bits.Height(); ++y) {
        const uint8_t *const line = bits.GetLineAddress(y);
        for (size_t x = 0; x < row.size(); ++x) {
            row[x] |= line[x];
            black[x] &= line[x];
        }
        if (y % CELL < CELL - 1 && y + 1 < bits.Height())
            continue;
        Ink *const cells = &ink_[size_t(y / CELL) * row.size()];
        for (size_t x = 0; x < row.size(); ++x) {
            const bool isBlack = std::exchange(black[x], 0xFF) == 0xFF;
            const bool hasInk = std::exchange(row[x], 0) != 0;
            cells[x] = isBlack ? Ink::SOLID : hasInk ? Ink::FREE : Ink::NONE;
        }
    }
    // A thick line is solid in single rows of cells only.
    const auto is_solid = [&](int x, int y) {
        return x >= 0 && y >= 0 && x < width_ && y < height_ && at(x, y) == Ink::SOLID;
    };
    each_cell(all(), [&](int x, int y) {
        if (is_solid(x, y) &&
            !((is_solid(x - 1, y) || is_solid(x + 1, y)) && (is_solid(x, y - 1) || is_solid(x, y + 1))))
            at(x, y) = Ink::FREE;
    });
}

bool Cells::has_ink(const RECT &area) const
{
    const RECT r = Intersect(area, all());
    for (int y = r.top; y < r.bottom; ++y) {
        const auto row = ink_.begin() + std::ptrdiff_t(y) * width_;
        if (std::any_of(row + r.left, row + r.right, [](Ink ink) { return ink != Ink::NONE; }))
            return true;
    }
    return false;
}

void Cells::mark(const RECT &place, Ink ink)
{
    each_cell(of_page(place), [&](int x, int y) {
        if (Ink &cell = at(x, y); cell != Ink::NONE && !(cell == Ink::SOLID && ink == Ink::RULE))
            cell = ink;
    });
}

RECT Cells::of_page(const RECT &place) const
{
    return Intersect({page_.Or2Bn(place.left) / CELL, page_.Or2Bn(place.top) / CELL,
                      page_.Or2Bn(place.right) / CELL + 1, page_.Or2Bn(place.bottom) / CELL + 1},
                     all());
}

RECT Cells::on_page(const RECT &cells) const
{
    const auto place = [this](int cell) { return page_.Bn2Or(cell * CELL); };
    return {place(cells.left), place(cells.top), place(cells.right), place(cells.bottom)};
}

RECT pixels_of(const RECT &cells, const CImage &bits)
{
    return Intersect({CELL * cells.left, CELL * cells.top, CELL * cells.right, CELL * cells.bottom}, bits.Bounds());
}

bool is_corner_of_frame(const Cells &ink, const RECT &part, int inch)
{
    constexpr int THICKEST_SHARE = 12; // of an inch
    const int thickness = inch / THICKEST_SHARE;
    const auto &[left, top, right, bottom] = part;
    const RECT insides[] = {{left + thickness, top + thickness, right, bottom},
                            {left, top + thickness, right - thickness, bottom},
                            {left + thickness, top, right, bottom - thickness},
                            {left, top, right - thickness, bottom - thickness}};
    return std::ranges::any_of(insides, [&](const RECT &inside) { return !ink.has_ink(inside); });
}

std::vector<Stroke> take_strokes(Cells &cells, const RECT &area)
{
    std::vector<Stroke> strokes;
    each_cell(area, [&](int x, int y) {
        if (cells.at(x, y) != Ink::NONE)
            strokes.push_back(take_stroke(cells, x, y));
    });
    return strokes;
}

} // namespace atm
