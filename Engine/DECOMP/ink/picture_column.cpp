#include "DECOMP/ink/picture_column.h"

#include <algorithm>

#include "DECOMP/ink/ink.h"
#include "IMG/marks.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int MARGIN = 2;   // columns at either side that may hold an edge
constexpr int INK = 4;      // levels below the paper's, over a whole row
constexpr int STROKE = 30;  // levels, in one place
constexpr int TONE = 12;    // levels that a tint differs from the paper, and print on it from the tint
constexpr int AROUND = 6;   // rows above and below a picture that show the paper
constexpr int FARTHEST = 6; // heights that the column may go on

} // namespace

Greys::Greys(const Context &c, const RECT &place)
{
    CImage &source = *c.greys();
    const auto on_source = [&c](int v) { return int(v / c.scale); };
    const RECT r = ToPage(c, place);
    const RECT area =
        Intersect({on_source(r.left), on_source(r.top), on_source(r.right), on_source(r.bottom)}, source.Bounds());
    const SIZE size = {Width(place), Height(place)};
    if (!Empty(area) && greys_.GetImageArea(&source, &area, &size, IMG_STRETCH_GRAY))
        height_ = greys_.Height();
}

int Greys::level(int x, int y) const
{
    const int step = greys_.BitsPerPixel() / 8;
    return greys_.GetLineAddress(y)[x * step + step / 2];
}

PictureColumn::PictureColumn(const Context &c, RECT place, const std::vector<RECT> &known)
    : c_(c), place_(Intersect(Widened(place, 0, FARTHEST * Height(known.front())),
                              {0, 0, c.pageWidth / c.reduceX, c.pageHeight / c.reduceY})),
      greys_(c, place_), bars_(TurnedAreas(c))
{
    if (Width(place_) <= 2 * MARGIN)
        return;
    for (int y = 0; y < greys_.height(); ++y)
        means_.push_back(mean_of(y));
    find_paper(known);
    for (int y = 0; y < greys_.height(); ++y)
        inked_.push_back(is_inked(y));
    leave_out_rules();
}

int PictureColumn::mean_of(int y) const
{
    int sum = 0;
    for (int x = MARGIN; x < Width(place_) - MARGIN; ++x)
        sum += greys_.level(x, y);
    return sum / (Width(place_) - 2 * MARGIN);
}

// Right above and below the pictures that are known.
void PictureColumn::find_paper(const std::vector<RECT> &known)
{
    const auto mean_at = [this](int y) { return y < 0 || y >= int(means_.size()) ? 0 : means_[size_t(y)]; };
    for (const RECT &r : known) {
        int paper = 0;
        for (int i = 1; i <= AROUND; ++i)
            paper = std::max({paper, mean_at(r.top - place_.top - i), mean_at(r.bottom + i - place_.top)});
        paper_.push_back({(r.top + r.bottom) / 2 - place_.top, paper});
    }
}

int PictureColumn::paper_at(int y) const
{
    const auto is_nearer = [y](const auto &a, const auto &b) { return std::abs(a.first - y) < std::abs(b.first - y); };
    return std::min_element(paper_.begin(), paper_.end(), is_nearer)->second;
}

bool PictureColumn::is_inked(int y) const
{
    const int paper = paper_at(y);
    if (means_[size_t(y)] < paper - INK)
        return true;
    for (int x = MARGIN; x < Width(place_) - MARGIN; ++x)
        if (greys_.level(x, y) < paper - STROKE)
            return true;
    return false;
}

void PictureColumn::leave_out_rules()
{
    for (const RuleLine &rule : c_.horizontalRules) {
        const auto [top, bottom] = std::minmax(rule.y1, rule.y2);
        const RECT r = ToReduced(c_, {rule.x, top, rule.x + rule.length, bottom + 1});
        if (OverlapAcross(r, place_) &&
            (r.left < place_.left || r.right > place_.right)) // it may have been found in pieces
            leave_out(r);
    }
}

void PictureColumn::leave_out(const RECT &r)
{
    constexpr int EDGE = 2; // rows
    const int end = std::min(r.bottom - place_.top + EDGE, int(inked_.size()));
    for (int y = std::max(0, r.top - place_.top - EDGE); y < end; ++y)
        inked_[size_t(y)] = false;
}

RECT PictureColumn::rect_of(const std::vector<Rows> &parts) const
{
    return {place_.left, place_.top + parts.front().top, place_.right, place_.top + parts.back().bottom};
}

// A price or a name is too short for IsPrint().
bool PictureColumn::holds_letters(const RECT &place) const
{
    constexpr int LOWEST = 20, HIGHEST = 4; // a twentieth of an inch, a quarter
    constexpr int FEWEST = 3;
    const RECT r = ToPage(c_, place);
    if (HIGHEST * Height(r) > c_.yres)
        return false;
    std::vector<RECT> marks;
    add_marks(c_.image, &r, marks);
    return std::count_if(marks.begin(), marks.end(),
                         [&](const RECT &mark) { return LOWEST * Height(mark) >= c_.yres; }) >= FEWEST;
}

// Captions and heads of columns stand there, too, and boxes with text on a tint. Photographs may have rows of marks, but those of
// text have more of one ground than ink.
bool PictureColumn::is_text(const Rows &part) const
{
    constexpr int MOST = 6; // tenths of the area
    const RECT r = rect_of({part});
    const bool isPrint = IsPrint(c_, ToPage(c_, r));
    if (!isPrint && !holds_letters(r))
        return false;
    std::vector<int> levels;
    int toned = 0;
    for (int y = part.top; y < part.bottom; ++y)
        for (int x = MARGIN; x < Width(place_) - MARGIN; ++x) {
            levels.push_back(greys_.level(x, y));
            toned += levels.back() < paper_at(y) - TONE;
        }
    const int tint = median(levels), count = int(levels.size());
    const auto is_off_tint = [tint](int level) { return std::abs(level - tint) > TONE; };
    return 10 * toned < MOST * count ||
           (isPrint && 10 * std::count_if(levels.begin(), levels.end(), is_off_tint) < MOST * count);
}

// The first line of a caption may touch the picture above it, the last one of a text the picture below.
PictureColumn::Rows PictureColumn::without_text(const Rows &part) const
{
    constexpr int LEAST = 5; // a fifth of the row: between letters, too
    const auto is_paper = [this](int y) {
        int paper = 0;
        for (int x = MARGIN; x < Width(place_) - MARGIN; ++x)
            paper += greys_.level(x, y) >= paper_at(y) - TONE;
        return LEAST * paper > Width(place_) - 2 * MARGIN;
    };
    Rows picture = part;
    while (picture.top < picture.bottom && is_paper(picture.top))
        ++picture.top;
    while (picture.top < picture.bottom && is_paper(picture.bottom - 1))
        --picture.bottom;
    const auto is_print = [this](const Rows &rows) { return IsPrint(c_, ToPage(c_, rect_of({rows}))); };
    if (picture.top == picture.bottom) // light all over
        return part;
    return {is_print({part.top, picture.top}) ? picture.top : part.top,
            is_print({picture.bottom, part.bottom}) ? picture.bottom : part.bottom};
}

// Dark bars with white print run on at both sides.
bool PictureColumn::is_picture(const std::vector<Rows> &parts, int height) const
{
    constexpr int LEAST = 6, MOST = 13; // tenths of the height
    const RECT r = rect_of(parts), onPage = ToPage(c_, r);
    const auto is_bar = [&](const RECT &bar) { return Overlap(bar, onPage) && Width(bar) > Width(onPage); };
    int inked = 0, highest = 0; // rows
    for (const Rows &part : parts) {
        inked += part.bottom - part.top;
        highest = std::max(highest, part.bottom - part.top);
    }
    return 10 * Height(r) >= LEAST * height && 10 * Height(r) <= MOST * height && 2 * inked > height &&
           (2 * highest > height || !IsPrint(c_, onPage)) && std::none_of(bars_.begin(), bars_.end(), is_bar);
}

std::vector<RECT> PictureColumn::pictures(int height) const
{
    constexpr int WHOLE = 11; // tenths of the height
    std::vector<RECT> found;
    std::vector<Rows> parts;
    const auto take = [&] {
        if (!parts.empty() && is_picture(parts, height))
            found.push_back(rect_of(parts));
        parts.clear();
    };
    for (auto start = inked_.begin(), end = start; (start = std::find(end, inked_.end(), true)) != inked_.end();) {
        end = std::find(start, inked_.end(), false);
        const Rows part = without_text({int(start - inked_.begin()), int(end - inked_.begin())});
        const bool isText = is_text(part);
        if (isText || (!parts.empty() && 10 * (part.bottom - parts.front().top) > WHOLE * height))
            take();
        if (!isText)
            parts.push_back(part);
    }
    take();
    return found;
}

} // namespace decomp
