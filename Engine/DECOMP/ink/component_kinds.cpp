// Components that are no text leave the reduced bitmap: dirt at the edges, ruling lines, frames, grids and pictures.
//
// Each component is looked at once, in the order of the first pixels. One that goes takes only its own pixels and the
// small holes along, so text inside a frame stays for the next step.
#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

// What the outline of a large component encloses.
struct Enclosed {
    std::vector<Hole> holes;
    int area = 0; // own pixels and holes
    int holeArea = 0, largest = 0, boxArea = 0, inkInside = 0;
    int large = 0; // holes that are not small

    Enclosed(const Component &component, const ReducedBitmap &page, int smallArea) : holes(FindHoles(component, page))
    {
        for (const Hole &hole : holes) {
            holeArea += hole.area;
            boxArea += int(Area(hole.box));
            largest = std::max(largest, hole.area);
            inkInside += hole.ink;
            large += hole.area >= smallArea;
        }
        area = component.ink + holeArea;
    }
};

// Side of the largest square that the component fills. Text has none that is larger than its strokes, even when lines
// touch.
int largest_square(const Component &component)
{
    const int left = component.box.left;
    std::vector<int> above(size_t(Width(component.box)) + 1), here(above.size()); // side of the square that ends there
    int largest = 0, y = component.box.top;
    for (const Run &run : component.runs) {
        if (run.y != y) {
            above.swap(here);
            std::fill(here.begin(), here.end(), 0);
            y = run.y;
        }
        for (size_t x = size_t(run.start - left) + 1; x <= size_t(run.end - left); ++x)
            largest = std::max(largest, here[x] = 1 + std::min({here[x - 1], above[x - 1], above[x]}));
    }
    return largest;
}

// Ink of each row and each column of a component's box.
struct Profiles {
    std::vector<int> rows, columns;

    explicit Profiles(const Component &component)
        : rows(size_t(Height(component.box))), columns(size_t(Width(component.box)) + 1)
    {
        const RECT &box = component.box;
        for (const Run &run : component.runs) {
            rows[size_t(run.y - box.top)] += run.end - run.start;
            ++columns[size_t(run.start - box.left)];
            --columns[size_t(run.end - box.left)];
        }
        for (size_t x = 1; x < columns.size(); ++x)
            columns[x] += columns[x - 1];
        columns.pop_back();
    }
};

// The component's box without thin strokes that stick out of it, such as the edge of the paper beside a photograph.
RECT body(const Component &component, int thickness)
{
    const RECT &box = component.box;
    RECT r = box;
    const Profiles ink(component);
    while (r.left < r.right && ink.columns[size_t(r.left - box.left)] < thickness)
        ++r.left;
    while (r.left < r.right && ink.columns[size_t(r.right - 1 - box.left)] < thickness)
        --r.right;
    while (r.top < r.bottom && ink.rows[size_t(r.top - box.top)] < thickness)
        ++r.top;
    while (r.top < r.bottom && ink.rows[size_t(r.bottom - 1 - box.top)] < thickness)
        --r.bottom;
    return Empty(r) ? box : r;
}

// Lines that run from side to side, in a profile of what they cross.
int count_lines(const std::vector<int> &profile, int length)
{
    int lines = 0;
    bool inside = false;
    for (const int ink : profile) {
        const bool full = 10 * ink >= 9 * length;
        lines += full && !inside;
        inside = full;
    }
    return lines;
}

class Scan {
public:
    Scan(Context &context, ReducedBitmap &bitmap)
        : c_(context), page_(bitmap), ux_(c_.unit / c_.reduceX), uy_(c_.unit / c_.reduceY),
          smallArea_((c_.unit / (5 * c_.reduceY)) * (c_.unit / (5 * c_.reduceX)))
    {
    }

    std::vector<RECT> run(); // answers the boxes of diagrams

private:
    int across(int part) const { return c_.unit / (part * c_.reduceX); }
    int down(int part) const { return c_.unit / (part * c_.reduceY); }

    void classify(const Component &);
    bool border_dirt(const RECT &) const;
    bool spans_page(const RECT &box) const
    {
        return Width(box) > page_.width() - 8 || Height(box) > page_.height() - 8;
    }
    void clear_dirt(const RECT &);
    void speck(const Component &);
    bool speck_stands_at_line_end(const RECT &) const;
    bool join_picture(const Component &);
    bool line(const Component &);
    bool line_on_text(const Component &);
    bool strikes_out(const Component &, const RECT &line) const;
    bool hairline(const Component &) const;
    bool is_small_photograph(const Component &) const;
    void medium(const Component &);
    void large(const Component &);

    bool is_frame(const Component &) const;
    bool solid_frame(const Component &, const Enclosed &) const;
    bool open_frame(const Component &, const Enclosed &) const;
    bool grid(const Component &, const Enclosed &);
    bool dotted_grid(const Component &) const;
    bool lies_around_sheet(const Component &, const Enclosed &) const;
    bool may_be_picture(const Component &, const Enclosed &) const;
    void picture_or_text(const Component &, const Enclosed &);

    void erase(const Component &, const Enclosed &);
    void clear(const RECT &box) { ClearRect(page_, box); }

    Context &c_;
    ReducedBitmap &page_;
    const int ux_, uy_; // an inch in reduced pixels
    const int smallArea_;
    bool pictures_ = false; // there are some to join
    std::vector<RECT> boxes_;

    RECT lastSpeck_{}; // not yet known to stay
    bool lastSpeckPaired_ = false;
};

std::vector<RECT> Scan::run()
{
    c_.contentLeft = page_.width();
    for (const Component &component : FindComponents(page_)) {
        stop_point();
        // It may have gone with a picture or a grid around it.
        const Run &first = component.runs.front();
        if (!AnyInk(page_, {first.start, first.y, first.end, first.y + 1}))
            continue;
        c_.contentLeft = std::min(c_.contentLeft, int(component.box.left));
        classify(component);
    }
    if (!lastSpeckPaired_)
        clear(lastSpeck_);
    c_.contentLeft *= c_.reduceX;
    return std::move(boxes_);
}

void Scan::classify(const Component &component)
{
    const RECT &box = component.box;
    const int w = Width(box), h = Height(box);
    if (border_dirt(box))
        clear_dirt(box);
    else if (w < 3 && h < 3)
        speck(component);
    else if (join_picture(component) || line_on_text(component) || line(component))
        return;
    else if (hairline(component))
        clear(box);
    else if (!(w > ux_ && h > uy_) && !(w > 4 * c_.unit / c_.reduceX && h > down(3)) && h <= 2 * c_.unit / c_.reduceY)
        medium(component);
    else
        large(component);
}

bool Scan::border_dirt(const RECT &box) const
{
    return box.right < across(8) || box.left > page_.width() - across(8) ||
           box.bottom < down(c_.topEdgeDark ? 8 : 25) || box.top > page_.height() - down(c_.bottomEdgeDark ? 8 : 25);
}

void Scan::clear_dirt(const RECT &box)
{
    clear(box);
    if (box.left > page_.width() - across(8) && Height(box) < down(5))
        c_.clearedAtRight += Height(box) * c_.reduceY;
}

// Specks go unless they stand in a row, like dot leaders, or end a line, like full stops.
void Scan::speck(const Component &component)
{
    const RECT &box = component.box;
    const int gap = box.left - lastSpeck_.left;
    const bool paired = box.top == lastSpeck_.top && gap > across(25) && gap <= across(6);
    if (!lastSpeckPaired_ && !paired)
        clear(lastSpeck_);
    lastSpeck_ = box;
    lastSpeckPaired_ = paired || speck_stands_at_line_end(box);
}

bool Scan::speck_stands_at_line_end(const RECT &box) const
{
    return box.left > uy_ && AnyInk(page_, {box.left - down(8), box.top, box.left - down(25), box.top + 1}) &&
           !AnyInk(page_, {box.right, box.top, box.right + uy_, box.top + 1});
}

bool Scan::join_picture(const Component &component)
{
    const RECT &box = component.box;
    if (!pictures_ || Width(box) <= across(3) || Height(box) <= down(3) ||
        (Width(box) >= 2 * c_.unit / c_.reduceX && Height(box) >= 2 * c_.unit / c_.reduceY))
        return false;
    const RECT onPage = ToPage(c_, box);
    for (int i = 0; i < c_.firstWorking; ++i)
        if (Block &b = c_.blocks[i]; b.active && IsPicture(b) && Overlap(b.rect, onPage)) {
            if (Contains(Widened(onPage, c_.unit / 50), b.rect) && is_frame(component)) // of a card, with words as well
                return false;
            b.rect = Bounds(b.rect, onPage);
            clear(box);
            return true;
        }
    return false;
}

bool Scan::line(const Component &component)
{
    const RECT box = ToPage(c_, component.box);
    const int w = Width(box), h = Height(box);
    const int meanThickness = component.ink * c_.reduceX * c_.reduceY / std::max(w, 1);
    const bool slanted = h <= c_.unit / 6 && meanThickness < c_.unit / 25 && w > 60 * meanThickness && w > c_.unit / 2;
    if ((!IsLineLikeSize(c_, w, h) && !slanted) || !OnRulingLine(c_, box))
        return false;
    clear(component.box);
    MakeLineBlock(c_, box, w <= h ? VERTICAL_RULE : HORIZONTAL_RULE);
    return true;
}

// Letters that stand on a ruling line or hang from it stay without it. No word of the reduced page is as long as a
// line.
bool Scan::line_on_text(const Component &component)
{
    if (Width(component.box) <= ux_ || Height(component.box) <= down(10) || Height(component.box) > down(2))
        return false;
    Component line;
    for (const Run &run : component.runs)
        if (run.end - run.start >= ux_) {
            const RECT r = {run.start, run.y, run.end, run.y + 1};
            line.box = line.runs.empty() ? r : Bounds(line.box, r);
            line.runs.push_back(run);
            line.ink += run.end - run.start;
        }
    const RECT onPage = ToPage(c_, line.box);
    if (2 * Width(line.box) <= Width(component.box) || Height(line.box) > down(12) ||
        component.ink - line.ink <= down(10) * across(10) || (!OnRulingLine(c_, onPage) && Width(line.box) < 2 * ux_))
        return false;
    Erase(page_, line.runs);
    if (!strikes_out(component, line.box))
        MakeLineBlock(c_, onPage, HORIZONTAL_RULE);
    return true;
}

// A line through the middle of words parts no text from another, as one to write on does with a label close below it. There both
// sides have words of their own.
bool Scan::strikes_out(const Component &component, const RECT &line) const
{
    constexpr int LEAST = 2; // half of its length has ink on either side
    constexpr int MOST = 4;  // a quarter has words on one side alone: commas, and pieces of letters
    if (Height(component.box) > down(5))
        return false;
    int above = 0, below = 0, apart = 0;
    for (const Run &run : component.runs) {
        above += run.y < line.top ? run.end - run.start : 0;
        below += run.y >= line.bottom ? run.end - run.start : 0;
    }
    const RECT onPage = ToPage(c_, line);
    const int middle = (onPage.top + onPage.bottom) / 2;
    for (const RECT &word : c_.singleWords.in(ToPage(c_, component.box)))
        apart += word.bottom <= middle || word.top >= middle ? Width(word) : 0;
    return LEAST * std::min(above, below) > Width(line) && MOST * apart < Width(onPage);
}

bool Scan::hairline(const Component &component) const
{
    const int w = Width(component.box), h = Height(component.box);
    return (w < 3 && c_.reduceY * h > 10 * c_.reduceX * w) || (h < 3 && c_.reduceX * w > 10 * c_.reduceY * h);
}

// That was scanned without its shades, as of a person or an article: no print is black over so large a part of it, but shadows
// on a page with shades may be.
bool Scan::is_small_photograph(const Component &component) const
{
    constexpr int LEAST = 40; // hundredths of an inch, of either side
    constexpr int SQUARE = 4; // a quarter of an inch that is black
    const RECT &box = component.box;
    return c_.greys()->BitsPerPixel() == 1 &&
           100 * std::min(Width(box) * c_.reduceX, Height(box) * c_.reduceY) > LEAST * c_.unit &&
           largest_square(component) > std::min(across(SQUARE), down(SQUARE));
}

void Scan::medium(const Component &component)
{
    const RECT &box = component.box;
    const int w = Width(box), h = Height(box), boxArea = int(Area(box));
    const auto enclosed = [&] { return Enclosed(component, page_, smallArea_).area; };
    if (w > ux_ && component.ink < 2 * w && enclosed() < 2 * w)
        return Erase(page_, component.runs); // a thin stroke
    if (h > uy_ && component.ink < 2 * h && enclosed() < 2 * h)
        return Erase(page_, component.runs);
    if (is_small_photograph(component)) {
        AddPictureBlock(c_, ToPage(c_, box), PICTURE);
        return clear(box);
    }
    if (w * c_.reduceX + h * c_.reduceY > c_.unit && component.ink > 3 * boxArea / 4 &&
        boxArea - enclosed() < boxArea / 15)
        return clear(box); // a solid bar
    if (w <= ux_ / 5 || h <= uy_ / 4 || AnyInk(page_, {box.left, box.top - down(25), box.right, box.top}) ||
        AnyInk(page_, {box.left, box.bottom, box.right, box.bottom + down(25)}))
        return;
    const int i = AddZoneBlock(c_, ToPage(c_, box));
    if (i >= 0)
        c_.blocks[i].type = NOISE;
}

void Scan::large(const Component &component)
{
    const Enclosed enclosed(component, page_, smallArea_);
    const RECT onPage = ToPage(c_, component.box);
    if (solid_frame(component, enclosed) || open_frame(component, enclosed)) {
        erase(component, enclosed);
        AddBoxEdges(c_, onPage);
    } else if (grid(component, enclosed)) {
        return;
    } else if (may_be_picture(component, enclosed)) {
        picture_or_text(component, enclosed);
    } else {
        const bool around = enclosed.largest > down(3) * across(3) && enclosed.inkInside > smallArea_;
        AnalyseOutline(c_, page_, component, !around);
        erase(component, enclosed);
    }
}

bool Scan::is_frame(const Component &component) const
{
    const Enclosed enclosed(component, page_, smallArea_);
    return solid_frame(component, enclosed) || open_frame(component, enclosed);
}

// One large hole that follows the component's edges. The frame around a certificate may be thick, but not what lies around a
// photographed sheet.
bool Scan::solid_frame(const Component &component, const Enclosed &enclosed) const
{
    const RECT &box = component.box;
    const int boxArea = int(Area(box));
    if (boxArea - enclosed.area > boxArea / 15)
        return false;
    const auto is_near = [&](const RECT &hole) {
        return hole.left - box.left <= across(6) && box.right - hole.right <= across(6) &&
               hole.top - box.top <= down(6) && box.bottom - hole.bottom <= down(6);
    };
    for (const Hole &hole : enclosed.holes)
        if (hole.area >= Area(hole.box) - Area(hole.box) / 10 &&
            (is_near(hole.box) || (!spans_page(box) && 4 * int64_t{hole.area} > 3 * int64_t{boxArea})))
            return true;
    return false;
}

// Ink along the edges and none inside, though the outline does not close. An angle will do, as around an advertisement in
// the corner of a page, unless the sides that it lacks would cut through text.
bool Scan::open_frame(const Component &component, const Enclosed &enclosed) const
{
    const RECT &box = component.box;
    const int w = Width(box), h = Height(box);
    if (enclosed.area > h * across(6) + w * down(6) || w < ux_)
        return false;
    const int a = std::min(w / 3, across(6)), b = std::min(h / 3, down(6));
    bool left = false, top = false, right = false, bottom = false;
    for (const Run &run : component.runs) {
        const bool inRows = run.y >= box.top + b && run.y < box.bottom - b;
        const bool inColumns = run.start < box.right - a && run.end > box.left + a;
        if (inRows && inColumns)
            return false;
        left |= inRows && run.start < box.left + a;
        right |= inRows && run.end > box.right - a;
        top |= inColumns && run.y < box.top + b;
        bottom |= inColumns && run.y >= box.bottom - b;
    }
    const auto white = [&](const RECT &side) { return 20 * CountInk(page_, side) <= Width(side) + Height(side); };
    return left + right > 0 && top + bottom > 0 &&
           (left || white({box.left, box.top + b, box.left + 1, box.bottom - b})) &&
           (right || white({box.right - 1, box.top + b, box.right, box.bottom - b})) &&
           (top || white({box.left + a, box.top, box.right - a, box.top + 1})) &&
           (bottom || white({box.left + a, box.bottom - 1, box.right - a, box.bottom}));
}

bool Scan::grid(const Component &component, const Enclosed &enclosed)
{
    const RECT &box = component.box, onPage = ToPage(c_, box);
    for (const RuleBox &found : c_.boxes) {
        const auto within = [](int v, int low, int high) { return v > low && v < high; };
        const int x = c_.xres, y = c_.yres;
        if (within(found.rect.left, onPage.left - x / 30, onPage.left + x / 5) &&
            within(found.rect.right, onPage.right - x / 5, onPage.right + x / 30) &&
            within(found.rect.top, onPage.top - y / 30, onPage.top + y / 5) &&
            within(found.rect.bottom, onPage.bottom - y / 5, onPage.bottom + y / 30)) {
            erase(component, enclosed);
            AddBoxEdges(c_, onPage);
            return true;
        }
    }
    const int boxArea = int(Area(box));
    const bool few = enclosed.large < 80;
    const bool cells = enclosed.holeArea > int64_t(enclosed.area) * (few ? 75 : 70) / 100 &&
                       boxArea - enclosed.area < boxArea / 15 &&
                       enclosed.boxArea - enclosed.holeArea < enclosed.holeArea / (few ? 8 : 6) &&
                       enclosed.largest < enclosed.holeArea / 2;
    if (!cells && !dotted_grid(component))
        return false;
    if (cells && boxArea > int64_t(page_.width()) * page_.height() * 3 / 4 && enclosed.large < 10) {
        erase(component, enclosed); // a frame around the page
        AddBoxEdges(c_, onPage);
        return true;
    }
    const int i = AddBlock(c_, onPage);
    if (i >= 0)
        SuspectTable(c_.blocks[i]);
    const RECT r = onPage;
    MakeLineBlock(c_, {r.left, r.top - 2, r.right, r.top}, HORIZONTAL_RULE);
    MakeLineBlock(c_, {r.left, r.bottom, r.right, r.bottom + 2}, HORIZONTAL_RULE);
    MakeLineBlock(c_, {r.left - 2, r.top, r.left, r.bottom}, VERTICAL_RULE);
    MakeLineBlock(c_, {r.right, r.top, r.right + 2, r.bottom}, VERTICAL_RULE);
    clear(box);
    return true;
}

// Lines of dots are no ruling lines, but whole on the reduced page. There the words of a coarse scan touch them, so
// that no cells are left. A diagram has few words in it, a photograph much ink.
bool Scan::dotted_grid(const Component &component) const
{
    if (2 * component.ink > Area(component.box))
        return false;
    const Profiles ink(component);
    const int across = count_lines(ink.rows, Width(component.box));
    const int down = count_lines(ink.columns, Height(component.box));
    return across >= 3 && down >= 3 &&
           2 * int(FindWords(*c_.image, ToPage(c_, component.box), false).words.size()) > (across - 1) * (down - 1);
}

// The desk that a photographed card or receipt lies on.
bool Scan::lies_around_sheet(const Component &component, const Enclosed &enclosed) const
{
    const auto is_sheet = [&](const Hole &hole) {
        return hole.area >= smallArea_ && IsPrint(c_, ToPage(c_, hole.box));
    };
    return IsAsLargeAsPage(c_, ToPage(c_, component.box)) &&
           std::any_of(enclosed.holes.begin(), enclosed.holes.end(), is_sheet);
}

bool Scan::may_be_picture(const Component &component, const Enclosed &enclosed) const
{
    const RECT &box = component.box;
    const int w = Width(box), h = Height(box);
    const int64_t boxArea = Area(box), pageArea = int64_t(page_.width()) * page_.height();
    // The shadow at a corner of the sheet is an angle around the page; a picture that was printed to the edge is full.
    const bool shadow = (box.top < 2 || box.bottom > page_.height() - 5) &&
                        (box.left < 2 || box.right > page_.width() - 5) && 2 * component.ink < boxArea;
    if (w >= across(2) && h >= down(2) && enclosed.area >= boxArea / 6 && !shadow &&
        enclosed.holeArea <= pageArea / 4 && enclosed.largest <= enclosed.area / 3 &&
        (boxArea <= pageArea / 2 || component.ink >= boxArea / 2))
        return !lies_around_sheet(component, enclosed);
    const int64_t foreign = CountInk(page_, box) - component.ink;
    return !spans_page(box) && w < 3 * h && h < 3 * w && foreign * 20 < boxArea;
}

void Scan::picture_or_text(const Component &component, const Enclosed &enclosed)
{
    const RECT &box = component.box, onPage = ToPage(c_, box);
    const int w = Width(box), h = Height(box);
    const int64_t boxArea = Area(box), foreign = CountInk(page_, box) - component.ink;
    const bool solid = boxArea - enclosed.area < boxArea / 15;
    if (solid || (boxArea > 40 * foreign && w < page_.width() * 9 / 10 && h < page_.height() * 9 / 10)) {
        AddPictureBlock(c_, onPage, BIG_PICTURE);
        pictures_ = true;
        clear(box);
        return;
    }
    if (largest_square(component) > std::max(across(6), down(6)) || !LookOf(c_, onPage).likely_text()) {
        // Text may run around it, so only what belongs to it goes.
        if (!AnalyseOutline(c_, page_, component, true))
            AddPictureBlock(c_, ToPage(c_, body(component, across(12))), PICTURE);
        pictures_ = true;
        Erase(page_, component.runs);
        for (const Hole &hole : enclosed.holes)
            Erase(page_, hole.runs);
    } else if (4 * enclosed.inkInside > component.ink || (w > page_.width() * 3 / 4 && h > page_.height() * 3 / 4)) {
        erase(component, enclosed); // something around text: boxes with arrows between them
        for (const Hole &hole : enclosed.holes)
            boxes_.push_back(ToPage(c_, hole.box));
    }
}

void Scan::erase(const Component &component, const Enclosed &enclosed)
{
    Erase(page_, component.runs);
    for (const Hole &hole : enclosed.holes)
        if (hole.area < smallArea_)
            Erase(page_, hole.runs);
}

} // namespace

bool IsAsLargeAsPage(const Context &c, const RECT &r)
{
    constexpr int SHARE = 85; // per cent, across and down
    return 100 * Width(r) > SHARE * c.pageWidth && 100 * Height(r) > SHARE * c.pageHeight;
}

std::vector<RECT> ScanComponents(Context &c, ReducedBitmap &page)
{
    std::vector<RECT> boxes = Scan(c, page).run();
    MergeNoiseRows(c);
    for (int i = c.firstWorking; i < c.blockCount; ++i) {
        const RECT &r = c.blocks[i].rect;
        ClearRect(page, {r.left / c.reduceX, r.top / c.reduceY, r.right / c.reduceX, r.bottom / c.reduceY});
    }
    c.firstWorking = c.blockCount;
    return boxes;
}

} // namespace decomp
