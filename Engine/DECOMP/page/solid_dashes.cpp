// Dashes are longer than they are thick, and black all over; so is no column of ones or of bullets. A typewriter draws the lines
// of a table with hyphens, which are read as such: only dashed lines that meet others across them are a frame.
#include "DECOMP/page/solid_dashes.h"

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "IMG/pixel_rows.h"
#include "dashed_sides.h"
#include "img.h"

namespace decomp {

namespace {

struct DashedLine {
    RECT rect;
    std::vector<RECT> gaps; // between its dashes, and up to the corners
};

RECT turned(const RECT &r) { return {r.top, r.left, r.bottom, r.right}; }

// Upright ones; for level ones, all rectangles come turned, and go back so.
class Search {
public:
    Search(const Context &c, const BitmapView &page, bool level) : c_(c), page_(page), level_(level) {}

    std::vector<DashedLine> lines(const std::vector<RECT> &marks) const
    {
        std::vector<RECT> dashes;
        for (const RECT &mark : marks)
            if (const RECT r = as_searched(mark); may_be_dash(r))
                dashes.push_back(r);
        std::sort(dashes.begin(), dashes.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        DashedSides<RECT> sides;
        for (uint32_t i = 0; i < dashes.size(); ++i)
            sides.add(i, dashes[i]);
        std::vector<DashedLine> lines;
        for (const Side &side : sides.all())
            if (is_line(side, dashes))
                lines.push_back({as_searched(Bounds(side.first, side.last)), gaps_of(side, dashes)});
        return lines;
    }

private:
    using Side = DashedSides<RECT>::Side;

    RECT as_searched(const RECT &r) const { return level_ ? turned(r) : r; }

    bool may_be_dash(const RECT &r) const
    {
        constexpr int LONGEST = 10, THICKEST = 40; // parts of an inch
        return 2 * Height(r) >= 3 * Width(r) && LONGEST * Height(r) <= c_.unit && THICKEST * Width(r) <= c_.unit;
    }

    bool is_line(const Side &side, const std::vector<RECT> &dashes) const
    {
        constexpr size_t FEWEST = 8; // dashes
        constexpr int BLACK = 80;    // hundredths of their boxes
        if (side.dashes.size() < FEWEST || 2 * side.length() < c_.unit)
            return false;
        int64_t black = 0, all = 0;
        for (const uint32_t i : side.dashes) {
            black += black_pixels(page_, as_searched(dashes[i]));
            all += Area(dashes[i]);
        }
        return 100 * black >= BLACK * all;
    }

    std::vector<RECT> gaps_of(const Side &side, const std::vector<RECT> &dashes) const
    {
        std::vector<RECT> gaps;
        for (size_t i = 1; i < side.dashes.size(); ++i) {
            const RECT &dash = dashes[side.dashes[i - 1]];
            gaps.push_back(as_searched({dash.left, dash.bottom, dash.right, dashes[side.dashes[i]].top}));
        }
        const int step = side.length() / int(side.dashes.size());
        const int end = level_ ? c_.pageWidth : c_.pageHeight;
        const RECT &first = side.first, &last = side.last;
        for (const RECT &r : {RECT{first.left, std::max(first.top - step, 0), first.right, first.top},
                              RECT{last.left, last.bottom, last.right, std::min(last.bottom + step, end)}})
            if (!Empty(r) && black_pixels(page_, as_searched(r)))
                gaps.push_back(as_searched(r));
        return gaps;
    }

    const Context &c_;
    const BitmapView page_;
    const bool level_;
};

std::vector<RECT> gaps_in_frames(const Context &c, const std::vector<RECT> &marks)
{
    constexpr int NEAR = 4; // a quarter of an inch: the corners are no dashes
    const LockedPixels page(c.image);
    const std::vector<DashedLine> upright = Search(c, page, false).lines(marks);
    const std::vector<DashedLine> level = upright.empty() ? upright : Search(c, page, true).lines(marks);
    std::vector<RECT> gaps;
    const auto add_those_that_meet = [&](const std::vector<DashedLine> &lines, const std::vector<DashedLine> &others) {
        for (const DashedLine &line : lines)
            if (std::any_of(others.begin(), others.end(), [&](const DashedLine &other) {
                    return Overlap(Widened(line.rect, c.unit / NEAR), other.rect);
                }))
                gaps.insert(gaps.end(), line.gaps.begin(), line.gaps.end());
    };
    add_those_that_meet(upright, level);
    add_those_that_meet(level, upright);
    return gaps;
}

} // namespace

SolidDashes::SolidDashes(Context &context) : c_(context), page_(context.image)
{
    std::vector<RECT> marks;
    if (!add_marks(page_, nullptr, marks))
        return;
    const std::vector<RECT> gaps = gaps_in_frames(c_, marks);
    if (gaps.empty())
        return;
    copy_.reset(ImageNew());
    if (!copy_ || !copy_->GetImageArea(page_, nullptr, nullptr, IMG_STRETCH_DELETE))
        return;
    const LockedPixels pixels(copy_.get());
    for (const RECT &gap : gaps)
        blacken(pixels, gap);
    c_.image = copy_.get();
}

} // namespace decomp
