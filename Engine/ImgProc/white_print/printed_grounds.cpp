// The page is looked at in cells of an eighteenth of an inch: where neighbouring cells are mostly black there may be a dark
// ground. Its sides must be black, but for a few letters that touch them, and nearly all the white in it must be print. A panel
// that touches a photograph is one of the large rectangles of dark cells.
#include "ImgProc/white_print/printed_grounds.h"

#include <algorithm>
#include <iterator>

#include "Ground/side_by_side.h"
#include "IMG/image_calls.h"
#include "IMG/job_copy.h"
#include "ImgProc/white_print/dark_cells.h"
#include "ImgProc/white_print/white_print.h"
#include "rects.h"

namespace {

constexpr double LEAST_FILLED = 0.9; // pictures have white areas, wider than strokes
constexpr double LEAST_OF_BOX = 0.6; // a bar that ends in a shorter line has .67

struct CutPage {
    CImage *image;
    CImage *source; // null where the page came in black and white
    int32_t enhancement;
    LockedPixels pixels{image};
};

// None when there is no white print on what is dark there.
std::vector<DarkGround> find_print(const CutPage &page, CImage *source, const DarkCells &cells, const RECT &area)
{
    const RECT reach = cells.in_pixels(Widened(area, 1));
    if (Width(reach) <= page.image->XRes() / 5 || Height(reach) <= page.image->YRes() / 15)
        return {};
    std::vector<DarkGround> found = find_grounds(page.pixels, cells.dark_in(area), cells.size, page.image->YRes());
    std::erase_if(found, [&](DarkGround &ground) {
        if (Width(ground.box) <= page.image->XRes() / 7 || Height(ground.box) <= page.image->YRes() / 15 ||
            ground.filled < LEAST_FILLED || double(ground.pixels) < LEAST_OF_BOX * double(Area(ground.box)))
            return true;
        if (source && ground.read(source, page.image, page.enhancement)) {
            if (has_white_print(ground, page.image->YRes()))
                return false;
            ground.read(source, page.image, page.enhancement, false);
        } else if (!source) {
            ground.clear_dust(page.image->YRes());
        }
        return !has_white_print(ground, page.image->YRes());
    });
    return found;
}

// From one side to the other.
bool lies_across(const RECT &panel, const RECT &region)
{
    return (panel.left <= region.left + 1 && panel.right >= region.right - 1) ||
           (panel.top <= region.top + 1 && panel.bottom >= region.bottom - 1);
}

// What a panel at one of its sides leaves of a region.
RECT without(RECT region, const RECT &panel)
{
    const bool upright = panel.top <= region.top + 1 && panel.bottom >= region.bottom - 1;
    if (upright && panel.left <= region.left + 1)
        region.left = panel.right;
    else if (upright && panel.right >= region.right - 1)
        region.right = panel.left;
    else if (!upright && panel.top <= region.top + 1)
        region.top = panel.bottom;
    else if (!upright && panel.bottom >= region.bottom - 1)
        region.bottom = panel.top;
    return region;
}

// Lines of letters reach its sides. Of a photograph beside it specks do. One line of many may end at a side.
bool ends_within_text(const DarkGround &panel, int resolution)
{
    const PrintLines print = lines_on(panel, resolution);
    const RECT inside = Widened(panel.box, -1);
    int cut = 0;
    for (const auto &[r, letters] : print.lines)
        if (!Contains(inside, {r.left + panel.area.left, r.top + panel.area.top, r.right + panel.area.left,
                               r.bottom + panel.area.top}))
            cut += letters;
    return 8 * cut > print.inLines;
}

bool is_known(const std::vector<DarkGround> &known, const DarkCells &cells, const DarkRegion &region)
{
    return std::any_of(known.begin(), known.end(), [&](const DarkGround &ground) {
        return Contains(Widened(ground.box, cells.size), cells.in_pixels(region.bounds));
    });
}

// A dark bar that its print cuts in pieces is one ground, unless they were all found.
void join_pieces(const CutPage &page, DarkCells &cells, const std::vector<DarkGround> &known,
                 std::vector<DarkGround> &grounds)
{
    const std::vector<DarkRegion> pieces = cells.regions();
    cells.bridge_print();
    for (const DarkRegion &region : cells.regions()) {
        const auto isWhole = [&](const DarkRegion &piece) { return SameRect(piece.bounds, region.bounds); };
        if (Width(region.bounds) < 3 || is_known(known, cells, region) ||
            std::any_of(pieces.begin(), pieces.end(), isWhole))
            continue;
        const auto isMissing = [&](const DarkRegion &piece) {
            const RECT part = cells.in_pixels(piece.bounds);
            return Contains(region.bounds, piece.bounds) &&
                   std::none_of(grounds.begin(), grounds.end(),
                                [&](const DarkGround &ground) { return Overlap(ground.box, part); });
        };
        if (std::none_of(pieces.begin(), pieces.end(), isMissing))
            continue;
        for (DarkGround &bar : find_print(page, page.source, cells, region.bounds)) {
            const auto isPiece = [&](const DarkGround &ground) {
                return Contains(Widened(bar.box, WORN_SIDE), ground.box);
            };
            const auto isCut = [&](const DarkGround &ground) {
                return Overlap(ground.box, bar.box) && !isPiece(ground);
            };
            if (std::any_of(grounds.begin(), grounds.end(), isCut))
                continue;
            std::erase_if(grounds, isPiece);
            grounds.push_back(std::move(bar));
        }
    }
}

// On the region as a whole, or on panels in it.
std::vector<DarkGround> find_print(const CutPage &page, const DarkCells &cells, const DarkRegion &region)
{
    constexpr int PANEL = DarkCells::PER_INCH / 3; // cells: lower ones that touch photographs are shades of these
    constexpr int LOWEST_ROW = 4, HIGHEST_ROW = DarkCells::PER_INCH / 2; // cells
    const std::unique_ptr<CImage> same =
        page.source ? same_pixels(*page.source) : nullptr; // a bitmap serves one thread
    CImage *const source = same ? same.get() : page.source;
    std::vector<DarkGround> found = find_print(page, source, cells, region.bounds);
    if (!found.empty())
        return found;
    if (Height(region.bounds) >= LOWEST_ROW && Height(region.bounds) <= HIGHEST_ROW) {
        for (const RECT &label : labels_in(region))
            std::ranges::move(find_print(page, source, cells, label), std::back_inserter(found));
        const auto has_words = [&](const DarkGround &label) { return lines_on(label, page.image->YRes()).inLines > 0; };
        if (std::ranges::any_of(found, has_words)) // and not only signs, such as a telephone
            return found;
        found.clear();
    }
    RECT rest = region.bounds; // a bar at the side may go on in one at the foot
    for (const RECT &panel : rectangles_in(region, PANEL)) {
        if (!lies_across(panel, rest))
            continue;
        rest = without(rest, panel);
        std::vector<DarkGround> parts = find_print(page, source, cells, panel);
        std::erase_if(parts, [&](const DarkGround &part) { return ends_within_text(part, page.image->YRes()); });
        std::move(parts.begin(), parts.end(), std::back_inserter(found));
    }
    return found;
}

} // namespace

std::vector<DarkGround> printed_grounds(CImage *image, CImage *source, int32_t enhancement,
                                        const std::vector<DarkGround> &known)
{
    const CutPage page{image, source, enhancement};
    DarkCells cells(page.pixels, image->YRes());
    std::vector<DarkRegion> regions = cells.regions();
    std::erase_if(regions,
                  [&](const DarkRegion &region) { return Width(region.bounds) < 3 || is_known(known, cells, region); });
    std::vector<std::vector<DarkGround>> inRegions(regions.size());
    each_beside(regions.size(), [&](size_t i) { inRegions[i] = find_print(page, cells, regions[i]); });
    std::vector<DarkGround> grounds;
    for (std::vector<DarkGround> &found : inRegions)
        std::move(found.begin(), found.end(), std::back_inserter(grounds));
    join_pieces(page, cells, known, grounds);
    return grounds;
}
