// The pictures of a list stand below each other, one in each row, with the row's text beside them.
//
// Photographs are told by their shades (photographs.cpp). Emblems, drawings and things on white have few, and in black and white
// each of them falls into other pieces, which look like letters, rules and frames. Together they are known by their places.
// Of a pale photograph no piece is left there: rows_of_photographs.cpp asks the greys where one stands between others.
#include <functional>
#include <numeric>
#include <utility>

#include "DECOMP/ink/components.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/picture_column.h"
#include "DECOMP/ink/rows_beside.h"
#include "IMG/marks.h"
#include "img.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FEWEST = 3;               // pictures: two large letters below each other are no list
constexpr double LEAST = 0.3, MOST = 3; // inches, of both sides

// Of like size, one below the other.
bool goes_on(const RECT &above, const RECT &below, double inch)
{
    constexpr double NEAR = 0.1, LIKE = 1.7, FARTHEST = 2; // inches; times as wide or high; heights
    const auto alike = [](int a, int b) { return std::max(a, b) <= LIKE * std::min(a, b); };
    const double near = NEAR * inch;
    const int gap = below.top - above.bottom;
    return gap > -near && gap < FARTHEST * std::max(Height(above), Height(below)) &&
           alike(Width(above), Width(below)) && alike(Height(above), Height(below)) &&
           (std::abs(above.left - below.left) < near || std::abs(above.right - below.right) < near ||
            std::abs(above.left + above.right - below.left - below.right) < 2 * near);
}

std::vector<RECT> take_column(std::vector<RECT> &pictures, double inch)
{
    return TakeColumn(pictures, [inch](const RECT &above, const RECT &below) { return goes_on(above, below, inch); });
}

void sort_by_top(std::vector<RECT> &pictures)
{
    std::sort(pictures.begin(), pictures.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
}

// All lengths are those of the reduced page.
class Search {
public:
    explicit Search(const Context &c) : c_(c), inch_(double(c.unit) / c.reduceX)
    {
        const BitmapLock lock(c.image);
        if (!lock)
            return;
        ReducedBitmap page = ReducePage(lock.bits(), c.image->BytesPerLine(), c.pageWidth, c.pageHeight, c.reduceY);
        add_cleaned_away(page);
        clear_rules(page);
        const ReducedBitmap all = page;
        for (const RECT &photograph : c.photographs)
            ClearRect(page, Widened(ToReduced(c, photograph), 1));
        pieces_ = FindComponentBoxes(DilateCross(page));
        ink_ = std::move(page);
        for (const RECT &photograph : c.photographs)
            pieces_.push_back(ToReduced(c, photograph));
        for (const RECT &turned : TurnedAreas(c)) // emblems with white letters, it may be
            if (const RECT r = ToReduced(c, turned); is_size_of_picture(r)) {
                emblems_.push_back(r);
                pieces_.push_back(r);
            }
        join_parts();
        part_by_rows(all);
    }

    std::vector<RECT> pictures() const
    {
        std::vector<RECT> large = pieces_, found;
        std::erase_if(large, [this](const RECT &r) { return !is_size_of_picture(r); });
        sort_by_top(large);
        while (large.size() >= size_t(FEWEST)) {
            const std::vector<RECT> column = take_column(large, inch_);
            if (!is_list(column))
                continue;
            for (const RECT &r : whole(column))
                if (IsPhotograph(c_, ToPage(c_, Widened(r, -1))) ? is_parted(r) : !is_print(r))
                    found.push_back(ToPage(c_, without_text(r)));
        }
        return found;
    }

private:
    bool is_size_of_picture(const RECT &r) const
    {
        return std::min(Width(r), Height(r)) >= LEAST * inch_ && std::max(Width(r), Height(r)) <= MOST * inch_;
    }

    // Emblems in one shade, drawn with dots, leave a black-and-white page as tints do.
    void add_cleaned_away(ReducedBitmap &page) const
    {
        if (c_.target->BitsPerPixel() != 1 || c_.target == c_.image)
            return;
        const SIZE size = {page.width(), page.height()};
        CImage raw;
        if (!raw.GetImageArea(c_.target, nullptr, &size, IMG_STRETCH_OR))
            return;
        ReducedBitmap whole(size.cx, size.cy);
        for (int y = 0; y < size.cy; ++y)
            std::copy_n(raw.GetLineAddress(y), (size.cx + 7) / 8, whole.row(y));
        whole = Opened(whole, 1); // ruling lines are thinner
        for (int y = 0; y < size.cy; ++y)
            std::transform(whole.row(y), whole.row(y) + whole.bytes_per_line(), page.row(y), page.row(y),
                           std::bit_or());
    }

    bool is_known(const RECT &r) const
    {
        return std::any_of(c_.photographs.begin(), c_.photographs.end(),
                           [&](const RECT &photograph) { return Contains(r, ToReduced(c_, photograph)); });
    }

    bool is_print(const RECT &r) const { return !is_known(r) && IsPrint(c_, ToPage(c_, r)); }

    // Lines of figures may touch each other, too, and boxes to tick, but none of their marks is as large as those of a drawing.
    bool is_drawn(const RECT &r) const
    {
        constexpr int LARGE = 4; // a quarter of an inch, both ways
        const bool isBlackWhite = c_.target->BitsPerPixel() == 1;
        const double scale = isBlackWhite ? c_.scale : 1;
        const RECT place = ToPage(c_, r);
        CImage *const page = isBlackWhite ? c_.target : c_.image;
        const auto scaled = [scale](int v) { return int(v / scale); };
        const RECT area = Intersect({scaled(place.left), scaled(place.top), scaled(place.right), scaled(place.bottom)},
                                    page->Bounds());
        std::vector<RECT> marks;
        add_marks(page, &area, marks);
        const auto is_large = [&](const RECT &m) { return LARGE * std::min(Width(m), Height(m)) * scale >= c_.unit; };
        return is_known(r) || is_parted(r) || (std::any_of(marks.begin(), marks.end(), is_large) && !is_print(r));
    }

    // Where strokes meet, even the boldest letter is black over little more than half its height, both ways. Silhouettes go on.
    bool is_solid(const RECT &r) const
    {
        constexpr int HALF = 3; // tenths of the height
        return AnyInk(Opened(ink_, HALF * Height(r) / 10), r);
    }

    // One letter or figure, or a few side by side, also in a ring or a box. Symbols stand there, too, but are about as wide as high.
    bool is_lettering(const RECT &r) const
    {
        constexpr int LOWEST = 5, LOWEST_IN_RING = 10; // a part of an inch, and of the ring: dots and commas are lower
        const RECT place = ToPage(c_, r);
        std::vector<RECT> marks;
        add_marks(c_.image, &place, marks);
        const auto all = [&marks] { return std::accumulate(marks.begin(), marks.end(), RECT{}, Hull); };
        const RECT ring = all();
        const bool isInRing = marks.size() > 1 && std::erase_if(marks, std::bind_front(SameRect, ring));
        const int lowest = isInRing ? Height(ring) / LOWEST_IN_RING : c_.unit / LOWEST;
        std::erase_if(marks, [lowest](const RECT &mark) { return Height(mark) < lowest; });
        const auto is_letter = [&](const RECT &mark) {
            return IsLetterShaped(c_, mark) && (!isInRing || 10 * Width(mark) < 9 * Height(mark));
        };
        return !is_known(r) && !marks.empty() && std::all_of(marks.begin(), marks.end(), is_letter) &&
               !is_solid(isInRing ? ToReduced(c_, all()) : r);
    }

    bool is_list(const std::vector<RECT> &column) const
    {
        const auto is_emblem = [this](const RECT &r) {
            return std::any_of(emblems_.begin(), emblems_.end(), [&](const RECT &e) { return Contains(r, e); });
        };
        // White figures on black stand so, too.
        if (std::count_if(column.begin(), column.end(), std::not_fn(is_emblem)) < FEWEST || !have_text_beside(column))
            return false;
        const auto drawn = std::count_if(column.begin(), column.end(), [this](const RECT &r) { return is_drawn(r); });
        if (drawn < FEWEST || 2 * drawn <= ptrdiff_t(column.size()))
            return false;
        // The numbers of steps, the letters of answers and prices stand so, too.
        const auto lettered =
            std::count_if(column.begin(), column.end(), [this](const RECT &r) { return is_lettering(r); });
        return 2 * lettered <= ptrdiff_t(column.size());
    }

    // Those of frames around pictures are shorter.
    void clear_rules(ReducedBitmap &page) const
    {
        constexpr double LEAST_LENGTH = 1.5; // inches
        for (const RuleWay &way : {HORIZONTAL, VERTICAL})
            for (const RuleLine &rule : way.rules(c_)) {
                if (rule.length < LEAST_LENGTH * c_.unit)
                    continue;
                const auto [top, bottom] = std::minmax(rule.y1, rule.y2);
                // In shades and dots it leaves a little on both sides.
                const int half = rule.thickness / 2 + (way.vertical ? c_.reduceX : c_.reduceY);
                const RECT line = {rule.x1, top, rule.x2 + 1, bottom + 1};
                ClearRect(page, ToReduced(c_, way.vertical ? Widened(line, half, 0) : Widened(line, 0, half)));
            }
    }

    // Ends of things on white, which a photograph leaves out. Letters that touch it are lower.
    bool is_cut_off(const RECT &photograph, const RECT &end) const
    {
        constexpr double LOWEST = 0.2; // inches
        return Height(end) >= LOWEST * inch_ && is_known(photograph);
    }

    // The parts of a drawing.
    void join_parts()
    {
        constexpr double LARGE = 0.2, NEAR = 0.08; // inches: letters and lines of text are lower, and stay apart
        const auto is_large = [this](const RECT &r) { return std::min(Width(r), Height(r)) >= LARGE * inch_; };
        const auto belongs = [&](const RECT &r, const RECT &other) {
            return std::max(Width(other), Height(other)) <= MOST * inch_ &&
                   Overlap(r, Widened(other, is_large(other)        ? int(NEAR * inch_)
                                             : is_cut_off(r, other) ? 1
                                                                    : 0));
        };
        for (RECT &piece : pieces_) {
            const auto is_part = [&](const RECT &other) {
                return &other != &piece && !Empty(other) && belongs(piece, other) && !is_text_at(piece, other) &&
                       !is_text_at(other, piece);
            };
            while (is_large(piece) && std::max(Width(piece), Height(piece)) <= MOST * inch_) {
                const auto part = std::find_if(pieces_.begin(), pieces_.end(), is_part);
                if (part == pieces_.end())
                    break;
                piece = Hull(piece, std::exchange(*part, {}));
            }
        }
        std::erase_if(pieces_, [](const RECT &r) { return Empty(r); });
    }

    void part_by_rows(const ReducedBitmap &page)
    {
        std::vector<RECT> together;
        const auto may_hold_rows = [&](const RECT &r) {
            const auto is_inside = [&](const RECT &photograph) { return Contains(r, ToReduced(c_, photograph)); };
            return std::count_if(c_.photographs.begin(), c_.photographs.end(), is_inside) < 2 &&
                   Width(r) >= LEAST * inch_ && Width(r) <= MOST * inch_ && Height(r) >= FEWEST * LEAST * inch_;
        };
        std::copy_if(pieces_.begin(), pieces_.end(), std::back_inserter(together), may_hold_rows);
        for (const RECT &column : together)
            if (const std::vector<RECT> parts = PartByRows(c_, page, column, pieces_); !parts.empty()) {
                std::erase_if(pieces_, [&](const RECT &r) { return SameRect(r, column); });
                pieces_.insert(pieces_.end(), parts.begin(), parts.end());
                parted_.insert(parted_.end(), parts.begin(), parts.end());
            }
    }

    bool is_parted(const RECT &r) const
    {
        return std::any_of(parted_.begin(), parted_.end(), [&](const RECT &part) { return Contains(r, part); });
    }

    // Close to a photograph, whose shades have shown all of it.
    bool is_text_at(const RECT &photograph, const RECT &text) const { return is_known(photograph) && is_print(text); }

    // Text above or below a photograph may touch it, or stand beside the number of a step that does.
    RECT without_text(RECT r) const
    {
        for (const RECT &photograph : c_.photographs)
            if (const RECT known = ToReduced(c_, photograph); Contains(r, known)) {
                if (is_print({r.left, r.top, r.right, known.top}))
                    r.top = known.top;
                if (is_print({r.left, known.bottom, r.right, r.bottom}))
                    r.bottom = known.bottom;
            }
        return r;
    }

    // Others of the column may be wider, and lines beside this one end closer to it.
    RECT up_to_text(const RECT &picture, const RECT &place) const
    {
        RECT r = place;
        for (const RECT &piece : pieces_)
            if (OverlapDown(piece, place)) {
                if (piece.left < place.left && piece.right <= picture.left)
                    r.left = std::max(r.left, piece.right);
                if (piece.right > place.right && piece.left >= picture.right)
                    r.right = std::min(r.right, piece.left);
            }
        return r;
    }

    // With their light parts, and with those that are light all over.
    std::vector<RECT> whole(std::vector<RECT> column) const
    {
        std::vector<int> heights, widths;
        for (const RECT &r : column) {
            heights.push_back(Height(r));
            widths.push_back(Width(r));
        }
        RECT all{};
        for (const RECT &r : column)
            if (10 * Width(r) <= 13 * median(widths))
                all = Hull(all, r);
        const PictureColumn place(c_, all, column);
        std::vector<RECT> others;
        for (const RECT &r : place.pictures(*std::max_element(heights.begin(), heights.end()))) {
            const auto meets = [&](const RECT &picture) { return OverlapDown(picture, r); };
            const auto picture = std::find_if(column.begin(), column.end(), meets);
            if (picture == column.end())
                others.push_back(r);
            else if (std::count_if(column.begin(), column.end(), meets) == 1)
                *picture = Hull(*picture, up_to_text(*picture, r));
        }
        column.insert(column.end(), others.begin(), others.end());
        return column;
    }

    // In most rows, at one place.
    bool have_text_beside(const std::vector<RECT> &column) const
    {
        constexpr double NEAR = 0.12, FARTHEST = 3; // inches
        RECT all{};
        for (const RECT &r : column)
            all = Hull(all, r);
        for (const bool toRight : {true, false}) {
            std::vector<int> ends;
            for (const RECT &r : column) {
                int nearest = INT32_MAX;
                for (const RECT &piece : pieces_) {
                    const int distance = toRight ? piece.left - all.right : all.left - piece.right;
                    if (OverlapDown(piece, Widened(r, Height(r) / 2)) && distance >= -NEAR * inch_ &&
                        distance < nearest)
                        nearest = distance;
                }
                if (nearest < FARTHEST * inch_)
                    ends.push_back(nearest);
            }
            if (ends.size() < size_t(FEWEST))
                continue;
            const int usual = median(ends);
            const auto isUsual = [&](int end) { return std::abs(end - usual) < NEAR * inch_; };
            if (3 * std::count_if(ends.begin(), ends.end(), isUsual) >= 2 * ptrdiff_t(column.size()))
                return true;
        }
        return false;
    }

    const Context &c_;
    const double inch_;
    ReducedBitmap ink_{}; // without photographs
    std::vector<RECT> pieces_{}, emblems_{}, parted_{};
};

} // namespace

std::vector<RECT> PicturesOfLists(const Context &c) { return Search(c).pictures(); }

std::vector<std::vector<RECT>> ColumnsOfPictures(const Context &c)
{
    std::vector<RECT> pictures = c.photographs;
    std::vector<std::vector<RECT>> columns;
    sort_by_top(pictures);
    while (pictures.size() >= size_t(FEWEST))
        if (std::vector<RECT> column = take_column(pictures, c.unit); column.size() >= size_t(FEWEST))
            columns.push_back(std::move(column));
    return columns;
}

namespace {

bool holds(const std::vector<RECT> &column, const RECT &picture)
{
    constexpr int SAME = 8; // tenths of what both cover: a block may have taken small things around it
    return std::any_of(column.begin(), column.end(),
                       [&](const RECT &r) { return 10 * Area(Intersect(r, picture)) > SAME * Area(Hull(r, picture)); });
}

} // namespace

bool IsPictureOfRow(const Context &c, const RECT &picture)
{
    const std::vector<std::vector<RECT>> columns = ColumnsOfPictures(c);
    return std::any_of(columns.begin(), columns.end(),
                       [&](const std::vector<RECT> &column) { return holds(column, picture); });
}

bool ArePicturesOfRows(const Context &c, const RECT &a, const RECT &b)
{
    const std::vector<std::vector<RECT>> columns = ColumnsOfPictures(c);
    return std::any_of(columns.begin(), columns.end(),
                       [&](const std::vector<RECT> &column) { return holds(column, a) && holds(column, b); });
}

} // namespace decomp
