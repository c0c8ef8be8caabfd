// The ink of a stamp by itself. Strokes that run on below the print are whole.
#include <cstring>
#include <optional>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/overprint/stamp_removal.h"
#include "joined_cells.h"
#include "stamps_over_print.h"

namespace {

class StampStrokes {
public:
    StampStrokes(const PixelMap &parts, int dpi) : parts_(parts), widest_(dpi / WIDEST) {}

    // The pixel whose colour the ink has there.
    std::optional<POINT> ink_at(int x, int y) const
    {
        switch (parts_.at(x, y)) {
        case STAMP_INK: return POINT{x, y};
        case STAMPED_PRINT: return ink_around(x, y);
        default: return std::nullopt;
        }
    }

private:
    static constexpr int WIDEST = 30; // of the strokes of letters are an inch

    // On two sides of the pixel, with no more between them than a stroke of print.
    std::optional<POINT> ink_around(int x, int y) const
    {
        for (const POINT &step : {POINT{1, 0}, {0, 1}, {1, 1}, {1, -1}}) {
            const int before = steps_to_ink({x, y}, {-step.x, -step.y}, widest_),
                      behind = steps_to_ink({x, y}, step, widest_ - before);
            if (before + behind <= widest_)
                return POINT{x - before * step.x, y - before * step.y};
        }
        return std::nullopt;
    }

    int steps_to_ink(POINT p, POINT step, int most) const
    {
        for (int i = 1; i <= most; ++i) {
            p = {p.x + step.x, p.y + step.y};
            if (!Contains(parts_.area, {p.x, p.y, p.x + 1, p.y + 1}) || parts_.at(p.x, p.y) == NO_STAMP)
                break;
            if (parts_.at(p.x, p.y) == STAMP_INK)
                return i;
        }
        return most + 1;
    }

    const PixelMap &parts_;
    const int widest_; // pixels
};

std::shared_ptr<CImage> draw(const PixelMap &parts, const RECT &area, CImage *page)
{
    constexpr int WHITE = 255;
    const StampStrokes strokes(parts, plausible_resolution(page->XRes()));
    const std::shared_ptr<CImage> ink(new CImage(1)); // registered, so that it can be written into a file
    check(ink->Create({Width(area), Height(area)}, page->Resolution(), page->BitsPerPixel()));
    const LockedPixels from(page), to(ink.get());
    const size_t bytes = size_t(page->BitsPerPixel() / 8);
    for (int y = 0; y < to.height; ++y)
        std::memset(to.line(y), WHITE, size_t(to.width) * bytes);
    each_cell(Intersect(area, parts.area), [&](int x, int y) {
        if (const std::optional<POINT> at = strokes.ink_at(x, y))
            std::memcpy(to.line(y - area.top) + size_t(x - area.left) * bytes, from.line(at->y) + size_t(at->x) * bytes,
                        bytes);
    });
    return ink;
}

} // namespace

std::shared_ptr<CImage> ink_of_stamp(const StampOverPrint &stamp, CImage *page, int margin)
{
    std::shared_ptr<CImage> ink;
    if (page->BitsPerPixel() >= 8 && !page->IsPalette() && Contains(page->Bounds(), stamp.parts->area))
        status_of([&] { ink = draw(*stamp.parts, Widened(stamp.place, margin), page); });
    return ink;
}
