// Boxes are dark grounds with white print, and titles on photographs.
//
// White print on a middle tint, such as grey or green, is lost where the page is cut into black and white. A page that
// has such tints is cut a second time, close below the level of its paper, and searched again. There the white titles on
// photographs show, too: a photograph's own shades are darker than paper.
#include "ImgProc/white_print/dark_boxes.h"

#include <algorithm>
#include <array>

#include "Ground/side_by_side.h"
#include "IMG/image_calls.h"
#include "ImgProc/black_white/page_levels.h"
#include "ImgProc/white_print/dark_cells.h"
#include "ImgProc/white_print/light_titles.h"
#include "ImgProc/white_print/printed_grounds.h"
#include "ImgProc/white_print/white_print.h"
#include "imgproc.h"
#include "joined_dots.h"
#include "rects.h"

namespace {

constexpr double SOLID = 0.95; // share of black around a title

// Upright rules below a box, as those of a table below its head.
bool rules_go_on(const BitmapView &page, const RECT &box)
{
    constexpr int LENGTH = 10 * WORN_SIDE;
    const int top = box.bottom + 2 * WORN_SIDE; // a thin white line may part them
    int rules = 0;
    for (int x = box.left, last = -1; x < box.right && top + LENGTH < page.height; ++x)
        if (black_pixels(page, {x, top, x + 1, top + LENGTH}) == LENGTH) {
            rules += x > last + 1;
            last = x;
        }
    return rules >= 2;
}

struct Title {
    RECT box;
    bool onBlack; // in the page as it is read, too: its own letters are better than those of a single threshold
};

// Titles on photographs: lines of white letters, with next to nothing but black around them. Small ones a single threshold
// breaks.
std::vector<Title> find_titles(CImage *image, CImage *read)
{
    constexpr int FEWEST_LETTERS = 6, LEAST_HEIGHT = 16; // pixels
    std::vector<Title> titles;
    const LockedPixels page(image), pageAsRead(read);
    const RECT all{0, 0, page.width, page.height};
    const auto is_solid = [](const BitmapView &pixels, const std::array<RECT, 4> &sides) {
        int64_t black = 0, area = 0;
        for (const RECT &side : sides) {
            black += black_pixels(pixels, side);
            area += RectArea(&side);
        }
        return double(black) > SOLID * double(area);
    };
    const DarkCells cells(page, image->YRes());
    for (const DarkRegion &region : cells.regions()) {
        if (Width(region.bounds) < DarkCells::PER_INCH || Height(region.bounds) < DarkCells::PER_INCH / 2)
            continue;
        for (const PrintLines::Text &text : white_lines_in(image, cells.in_pixels(region.bounds)).texts()) {
            const RECT around = Intersect(Widened(text.rect, text.height / 4), all);
            const std::array<RECT, 4> sides = Rim(text.rect, around);
            if (text.letters >= FEWEST_LETTERS && text.height >= LEAST_HEIGHT && is_solid(page, sides))
                titles.push_back({around, is_solid(pageAsRead, sides)});
        }
    }
    return titles;
}

// Light pieces of a photograph between the letters of a title. On an even panel there are none, and its print is as good.
bool is_cluttered(const DarkGround &ground, const DarkGround &title)
{
    constexpr int LEAST = 5; // hundredths of the letters
    const RECT part = Intersect(title.box, ground.area);
    const BitPlane letters = title.print.grown(WORN_SIDE);
    int64_t others = 0;
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = part.left; x < part.right; ++x)
            others += ground.print.is_black(x - ground.area.left, y - ground.area.top) &&
                      !letters.is_black(x - title.area.left, y - title.area.top);
    return 100 * others > LEAST * title.print.count();
}

// Taken for a box because of the titles on it: what else is light there is no print.
bool is_photograph(const DarkGround &ground, const std::vector<DarkGround> &titles, int resolution)
{
    DarkGround rest = ground;
    bool isCluttered = false;
    for (const DarkGround &title : titles)
        if (Overlap(title.box, ground.box)) {
            isCluttered |= is_cluttered(ground, title);
            rest.clear_print(title.box);
        }
    return isCluttered && 4 * rest.print.count() >= ground.print.count() && lines_on(rest, resolution).inLines == 0;
}

// As the dots of a black-and-white page show them. Several are a grey of the page made small, which a coarse one has no room for.
bool has_photograph(CImage *page)
{
    constexpr int GREYS_PER_INCH = 75; // finer dots come to a grey
    const int dots = page->YRes() / GREYS_PER_INCH;
    if (dots < 2)
        return false;
    const SIZE size = {page->Width() / dots, page->Height() / dots};
    CImage smaller;
    return size.cx && size.cy && smaller.GetImageArea(page, nullptr, &size, IMG_STRETCH_GRAY) &&
           PageLevels(&smaller).has_photograph();
}

} // namespace

DarkBoxes::DarkBoxes(CImage *page, CImage *source, int32_t enhancement)
{
    if (!source || source->BitsPerPixel() < 8) {
        std::vector<DarkGround> titles;
        CImage dots; // a bitmap serves one thread
        check(dots.GetImageArea(source ? source : page, nullptr, nullptr, IMG_STRETCH_DELETE));
        side_by_side(
            [&] {
                if (has_photograph(&dots))
                    titles = find_light_titles_in_dots(&dots, page->Size());
            },
            [&] { grounds_ = printed_grounds(page, nullptr, enhancement); });
        add_light_titles(std::move(titles), page, [&](const DarkGround &title) {
            return is_small_print(title, page->YRes()) || shows_print(page, title);
        });
        add_titles(page, page);
        return;
    }
    grounds_ = printed_grounds(page, source, enhancement);
    const PageLevels levels(source);
    const bool tint = levels.has_tint() || levels.has_bar(), photograph = levels.has_photograph();
    const auto cut_at = [&](int level) {
        std::unique_ptr<CImage> cut(check(ImageNew())); // shows the tints as black
        check_code(ImgConvert2BW(source, IMG_CONV_SET, 50, uint16_t(level), enhancement, cut.get()));
        return cut->Width() == page->Width() && cut->Height() == page->Height() ? std::move(cut) : nullptr;
    };
    const std::unique_ptr<CImage> cut = tint ? cut_at(levels.below_paper()) : nullptr;
    if (cut)
        for (DarkGround &ground : printed_grounds(cut.get(), source, enhancement, grounds_))
            if (!has_black_print(page, ground))
                take(std::move(ground));
    if (page->GetBinmode() & BINMODE_PATTERN_LEFT_OUT) // the light parts of striped paper would be taken for letters
        return;
    for (const int white : {photograph ? levels.paper() : 0, levels.white()})
        if (white)
            add_light_titles(find_light_titles(source, page->Size(), enhancement, white), page,
                             [&](const DarkGround &title) { return shows_print(page, title); });
    // Black titles hang together with the dark parts of a photograph.
    if (levels.white() && levels.white_of_negative()) {
        CImage negative;
        check(negative.ConvertImageArea(source, 8, nullptr));
        check(negative.InvertRect(nullptr));
        add_light_titles(find_light_titles(&negative, page->Size(), enhancement, levels.white_of_negative()), page,
                         [&](const DarkGround &title) { return stands_on_paper(&negative, page, title.box); });
    }
}

template <class IsNone>
void DarkBoxes::add_light_titles(std::vector<DarkGround> titles, const CImage *page, IsNone is_none)
{
    std::erase_if(titles, [&](const DarkGround &title) { return is_solid(title, page->YRes()) || is_none(title); });
    std::erase_if(grounds_, [&](const DarkGround &ground) { return is_photograph(ground, titles, page->YRes()); });
    for (DarkGround &title : titles)
        add_title(std::move(title));
}

// The dark part of a photograph may have been taken for a box, with the part of a title that lies there.
void DarkBoxes::add_title(DarkGround &&title)
{
    std::erase_if(grounds_, [&](const DarkGround &other) {
        if (other.isTitle || 10 * Area(Intersect(other.box, title.box)) >= 9 * Area(title.box))
            return false;
        DarkGround rest = other;
        rest.clear_print(title.box);
        return 4 * rest.print.count() < other.print.count();
    });
    if (std::none_of(grounds_.begin(), grounds_.end(),
                     [&](const DarkGround &other) { return Overlap(other.box, title.box); }))
        grounds_.push_back(std::move(title));
}

void DarkBoxes::add_titles(CImage *cut, CImage *page)
{
    for (const auto &[title, onBlack] : find_titles(cut, page))
        add_title(whole_ground(LockedPixels(onBlack ? page : cut), title));
}

// Of a bar in several tones, or a large even panel, the page's own thresholds may leave parts.
void DarkBoxes::take(DarkGround &&ground)
{
    const auto isPart = [&](const DarkGround &black) {
        return Contains(Widened(ground.box, 2 * WORN_SIDE), black.box) && 10 * black.pixels < 9 * ground.pixels;
    };
    if (std::any_of(grounds_.begin(), grounds_.end(),
                    [&](const DarkGround &black) { return Overlap(black.box, ground.box) && !isPart(black); }))
        return;
    std::erase_if(grounds_, isPart);
    grounds_.push_back(std::move(ground));
}

void DarkBoxes::turn(CImage *page) const
{
    const LockedPixels pixels(page);
    for (const DarkGround &ground : grounds_) {
        const bool headsTable = !ground.isTitle && rules_go_on(pixels, ground.box);
        ground.turn(pixels);
        if (headsTable)
            for (const RECT &side : Rim(Widened(ground.box, -WORN_SIDE), ground.box))
                check(page->SetRect(&side));
    }
}

void DarkBoxes::clear(CImage *page) const
{
    for (const DarkGround &ground : grounds_) {
        const RECT box = Intersect(Widened(ground.box, WORN_SIDE), page->Bounds());
        check(page->ClearRect(&box));
    }
}

std::vector<RECT> DarkBoxes::all() const
{
    std::vector<RECT> boxes;
    for (const DarkGround &ground : grounds_)
        boxes.push_back(ground.box);
    return boxes;
}
