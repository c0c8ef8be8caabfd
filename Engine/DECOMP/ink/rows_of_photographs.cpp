// A list repeats itself: its photographs stand below each other, all as wide, one in each row.
//
// Some are dark and are known by that. The others are looked for at the same place of the page as it came: pale ones leave
// hardly anything in black and white, and those that touch their text hang together with it.
// What has few shades has no dark area to begin with: listed_pictures.cpp finds it by its pieces and the text beside them.
#include "DECOMP/ink/components.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/picture_column.h"
#include "img.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr size_t FEWEST = 3;
constexpr double LEAST = 0.3, MOST = 3; // inches, of both sides

// All lengths are those of the reduced page.
class Search {
public:
    explicit Search(const Context &c) : c_(c), inch_(double(c.unit) / c.reduceX) {}

    std::vector<RECT> photographs() const
    {
        std::vector<RECT> known = dark_areas(), found;
        for (const RECT &photograph : c_.photographs)
            if (const RECT r = ToReduced(c_, photograph); is_size_of_picture(r)) {
                std::erase_if(known, [&](const RECT &area) { return Overlap(area, r); });
                known.push_back(r);
            }
        std::sort(known.begin(), known.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        while (known.size() > 1) {
            const std::vector<RECT> column =
                TakeColumn(known, [this](const RECT &above, const RECT &below) { return goes_on(above, below); });
            if (column.size() < 2)
                continue;
            const std::vector<RECT> all = with_others(column);
            if (all.size() >= FEWEST)
                std::copy_if(all.begin(), all.end(), std::back_inserter(found),
                             [this](const RECT &r) { return !is_known(r); });
        }
        for (RECT &r : found)
            r = ToPage(c_, r);
        return found;
    }

private:
    bool is_known(const RECT &r) const
    {
        return std::any_of(c_.photographs.begin(), c_.photographs.end(),
                           [&](const RECT &photograph) { return SameRect(r, ToReduced(c_, photograph)); });
    }

    bool is_size_of_picture(const RECT &r) const
    {
        return std::min(Width(r), Height(r)) >= LEAST * inch_ && std::max(Width(r), Height(r)) <= MOST * inch_;
    }

    // Those of text that touches it leave a point at its side.
    static RECT without_letters(const ReducedBitmap &dark, RECT r)
    {
        const auto is_point = [&](const RECT &side) { return 2 * CountInk(dark, side) < Area(side); };
        while (r.left < r.right && is_point({r.left, r.top, r.left + 1, r.bottom}))
            ++r.left;
        while (r.left < r.right && is_point({r.right - 1, r.top, r.right, r.bottom}))
            --r.right;
        return r;
    }

    // Rectangles without any white that is as high as a line of text. Text may touch them.
    std::vector<RECT> dark_areas() const
    {
        constexpr double HALF_LINE = 0.1; // inches
        constexpr int FILLED = 85;        // hundredths of a rectangle
        const int half = int(HALF_LINE * inch_);
        const BitmapLock lock(c_.image);
        if (!lock)
            return {};
        const ReducedBitmap ink =
            ReducePage(lock.bits(), c_.image->BytesPerLine(), c_.pageWidth, c_.pageHeight, c_.reduceY);
        const ReducedBitmap dark = Opened(DilateCross(ink), half);
        std::vector<RECT> areas;
        for (const Component &part : FindComponents(dark))
            if (const RECT r = Widened(without_letters(dark, part.box), -1);
                is_size_of_picture(r) && 100 * part.ink >= FILLED * Area(part.box) && !IsPrint(c_, ToPage(c_, r)))
                areas.push_back(r);
        return areas;
    }

    // Of like size, one below the other.
    bool goes_on(const RECT &above, const RECT &below) const
    {
        constexpr double NEAR = 0.07, LIKE = 1.3; // inches; times as high
        constexpr int FARTHEST = 6;               // heights
        const double near = NEAR * inch_;
        const int low = std::min(Height(above), Height(below)), high = std::max(Height(above), Height(below));
        return std::abs(above.left - below.left) < near && std::abs(above.right - below.right) < near &&
               high <= LIKE * low && below.top >= above.bottom - near && below.top - above.bottom < FARTHEST * high;
    }

    std::vector<RECT> with_others(std::vector<RECT> column) const
    {
        std::vector<int> lefts, rights, heights;
        for (const RECT &r : column) {
            lefts.push_back(r.left);
            rights.push_back(r.right);
            heights.push_back(Height(r));
        }
        const int height = median(heights);
        PictureColumn place(c_, {median(lefts), column.front().top, median(rights), column.back().bottom}, column);
        for (const RECT &r : column)
            place.leave_out(r);
        for (const RECT &r : place.pictures(height))
            column.push_back(r);
        return column;
    }

    const Context &c_;
    const double inch_;
};

} // namespace

std::vector<RECT> PhotographsInRows(const Context &c) { return Search(c).photographs(); }

} // namespace decomp
