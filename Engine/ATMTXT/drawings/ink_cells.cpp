#include "ATMTXT/drawings/ink_cells.h"

#include <algorithm>
#include <utility>

#include "rects.h"

namespace atm {

namespace {

constexpr int CELL = 8; // pixels of the black-and-white page

// Takes the cells that hang together out of the page.
Stroke take_stroke(Cells &cells, int x, int y)
{
    const RECT all = cells.all();
    Stroke stroke;
    std::vector<POINT> open{{x, y}};
    const auto take = [&](int cx, int cy) {
        Ink &ink = cells.at(cx, cy);
        if (ink == Ink::NONE)
            return;
        ++(ink == Ink::RULE ? stroke.rules : stroke.free);
        ink = Ink::NONE;
        stroke.rect = Hull(stroke.rect, {cx, cy, cx + 1, cy + 1});
        open.push_back({cx, cy});
    };
    while (!open.empty()) {
        const POINT p = open.back();
        open.pop_back();
        for (int cy = std::max(p.y - 1, 0); cy <= std::min(p.y + 1, all.bottom - 1); ++cy) {
            for (int cx = std::max(p.x - 1, 0); cx <= std::min(p.x + 1, all.right - 1); ++cx)
                take(cx, cy);
        }
    }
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
    for (int y = 0; y < height_; ++y) {
        for (int x = 0; x < width_; ++x) {
            const auto is_solid = [&](int u, int v) {
                return u >= 0 && v >= 0 && u < width_ && v < height_ && at(u, v) == Ink::SOLID;
            };
            if (at(x, y) == Ink::SOLID &&
                !((is_solid(x - 1, y) || is_solid(x + 1, y)) && (is_solid(x, y - 1) || is_solid(x, y + 1))))
                at(x, y) = Ink::FREE;
        }
    }
}

void Cells::mark(const RECT &place, Ink ink)
{
    const RECT cells = of_page(place);
    for (int y = cells.top; y < cells.bottom; ++y) {
        for (int x = cells.left; x < cells.right; ++x)
            if (Ink &cell = at(x, y); cell != Ink::NONE && !(cell == Ink::SOLID && ink == Ink::RULE))
                cell = ink;
    }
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

std::vector<Stroke> take_strokes(Cells &cells, const RECT &area)
{
    std::vector<Stroke> strokes;
    for (int y = area.top; y < area.bottom; ++y) {
        for (int x = area.left; x < area.right; ++x) {
            if (cells.at(x, y) != Ink::NONE)
                strokes.push_back(take_stroke(cells, x, y));
        }
    }
    return strokes;
}

} // namespace atm
