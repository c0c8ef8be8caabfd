// The black-and-white page is looked at in cells of 8 x 8 pixels. Those with ink that no letter, picture, table or dark panel
// explains are joined to strokes, and strokes that lie near each other to drawings. Ruling lines belong to a drawing that they
// touch, but make none.
#include "ATMTXT/drawings.h"

#include <algorithm>
#include <utility>

#include "imgapi.h"
#include "rects.h"

namespace atm {

namespace {

constexpr int CELL = 8; // pixels of the black-and-white page, which may be larger than the page

enum class Ink : uint8_t { NONE, RULE, FREE };

class Cells {
public:
    Cells(CImage &page, CImage &bits)
        : page_(page), width_((bits.Width() + CELL - 1) / CELL), height_((bits.Height() + CELL - 1) / CELL),
          ink_(size_t(width_) * size_t(height_))
    {
        const BitmapLock lock(&bits);
        std::vector<uint8_t> row(size_t(width_), 0); // the pixels of CELL lines, one upon the other
        for (int y = 0; lock && y < bits.Height(); ++y) {
            const uint8_t *const line = bits.GetLineAddress(y);
            for (size_t x = 0; x < row.size(); ++x)
                row[x] |= line[x];
            if (y % CELL < CELL - 1 && y + 1 < bits.Height())
                continue;
            Ink *const cells = &ink_[size_t(y / CELL) * row.size()];
            for (size_t x = 0; x < row.size(); ++x)
                cells[x] = std::exchange(row[x], 0) ? Ink::FREE : Ink::NONE;
        }
    }

    int width() const { return width_; }
    int height() const { return height_; }
    Ink &at(int x, int y) { return ink_[size_t(y) * size_t(width_) + size_t(x)]; }

    // All cells that a place on the page touches.
    void mark(const RECT &place, Ink ink)
    {
        const RECT cells = Intersect({page_.Or2Bn(place.left) / CELL, page_.Or2Bn(place.top) / CELL,
                                      page_.Or2Bn(place.right) / CELL + 1, page_.Or2Bn(place.bottom) / CELL + 1},
                                     {0, 0, width_, height_});
        for (int y = cells.top; y < cells.bottom; ++y) {
            for (int x = cells.left; x < cells.right; ++x)
                at(x, y) = at(x, y) == Ink::NONE ? Ink::NONE : ink;
        }
    }

    RECT on_page(const RECT &cells) const
    {
        const auto place = [this](int cell) { return page_.Bn2Or(cell * CELL); };
        return {place(cells.left), place(cells.top), place(cells.right), place(cells.bottom)};
    }

private:
    CImage &page_;
    const int width_, height_;
    std::vector<Ink> ink_;
};

RECT box_of(const LETTER &letter)
{
    return {letter.left, letter.top, letter.left + letter.width, letter.top + letter.height};
}

struct Stroke {
    RECT rect{}; // cells
    int free = 0, rules = 0;
};

// Takes the cells that hang together out of the page.
Stroke take_stroke(Cells &cells, int x, int y)
{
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
        for (int cy = std::max(p.y - 1, 0); cy <= std::min(p.y + 1, cells.height() - 1); ++cy) {
            for (int cx = std::max(p.x - 1, 0); cx <= std::min(p.x + 1, cells.width() - 1); ++cx)
                take(cx, cy);
        }
    }
    return stroke;
}

struct Drawing {
    RECT rect{}; // cells
    int free = 0;
};

// Strokes that lie near each other, and the ruling lines beside them that are no longer than such a drawing would have them.
std::vector<Drawing> join(const std::vector<Stroke> &strokes, int near)
{
    constexpr int RULE_SHARE = 8, MOST_GROWN = 3; // times the area, by a line
    std::vector<Drawing> drawings;
    std::vector<RECT> rules;
    for (const Stroke &stroke : strokes) {
        if (stroke.free > stroke.rules / RULE_SHARE)
            drawings.push_back({stroke.rect, stroke.free});
        else
            rules.push_back(stroke.rect);
    }
    for (size_t i = 0; i < drawings.size();) {
        Drawing &drawing = drawings[i];
        const RECT reach = Widened(drawing.rect, near);
        const auto other = std::find_if(drawings.begin(), drawings.end(), [&](const Drawing &other) {
            return &other != &drawing && Overlap(reach, other.rect);
        });
        const auto rule = std::find_if(rules.begin(), rules.end(), [&](const RECT &rule) {
            return Overlap(reach, rule) && !Contains(drawing.rect, rule) && !Contains(rule, drawing.rect) &&
                   Area(Hull(drawing.rect, rule)) <= MOST_GROWN * Area(drawing.rect);
        });
        if (other != drawings.end()) {
            drawing = {Hull(drawing.rect, other->rect), drawing.free + other->free};
            drawings.erase(other);
            i = 0;
        } else if (rule != rules.end()) {
            drawing.rect = Hull(drawing.rect, *rule);
            rules.erase(rule);
            i = 0;
        } else {
            ++i;
        }
    }
    return drawings;
}

struct Labels {
    RECT rect{};
    int letters = 0, lines = 0;
    int64_t area = 0;
    bool cut = false; // a line goes on beside the drawing
};

// Strokes of a drawing beside text may be read as the end or the beginning of its lines, behind a gap.
bool stands_apart(const Line &line, const RECT &drawing, const Page &page)
{
    for (int i = line.firstLetter + 1; i <= line.lastLetter; ++i) {
        const RECT before = box_of(page.letters[i - 1]), next = box_of(page.letters[i]);
        const bool begins = before.right <= drawing.left && next.right > drawing.left,
                   ends = before.left < drawing.right && next.left >= drawing.right;
        if ((begins || ends) && next.left - before.right < line.maxHeight)
            return false;
    }
    return true;
}

Labels labels_on(const RECT &drawing, const Page &page)
{
    constexpr int SOME_SHARE = 3; // of a line
    Labels labels;
    for (const Line &line : page.lines) {
        RECT rect{};
        int inside = 0;
        int64_t area = 0;
        for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i) {
            const RECT box = box_of(page.letters[i]);
            const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
            inside += Contains(drawing, {x, y, x, y});
            rect = Hull(rect, box);
            area += Area(box);
        }
        const int letters = line.lastLetter - line.firstLetter + 1;
        if (SOME_SHARE * inside > letters || SOME_SHARE * Area(Intersect(rect, drawing)) > Area(rect)) {
            labels.rect = Hull(labels.rect, rect);
            labels.letters += letters;
            labels.area += area;
            ++labels.lines;
        } else {
            labels.cut |= inside > 0 && !stands_apart(line, drawing, page);
        }
    }
    return labels;
}

// With its labels, and the parts of it that the layout took for pictures. None where text stands: then its strokes are dirt, a
// pattern of the paper, or words that were not read.
RECT whole(RECT drawing, const Page &page)
{
    constexpr int NEAR_SHARE = 8, MOST_LETTERS = 200, TEXT_SHARE = 8; // of an inch; of the area that letters cover
    for (const Zone &zone : page.zones) {
        if (zone.graphic() && Overlap(Widened(drawing, page.resolution / NEAR_SHARE), zone.rect))
            drawing = Hull(drawing, zone.rect);
    }
    const Labels labels = labels_on(drawing, page);
    const bool isText = labels.lines > 1 && TEXT_SHARE * labels.area > Area(drawing);
    if (labels.cut || isText || labels.letters > MOST_LETTERS ||
        2 * Area(drawing) > int64_t(page.size.cx) * page.size.cy)
        return {};
    return Hull(drawing, labels.rect);
}

// Parts of one drawing that were found apart are joined.
void add(std::vector<RECT> &drawings, RECT drawing)
{
    for (size_t i = 0; i < drawings.size();) {
        if (!Overlap(drawings[i], drawing)) {
            ++i;
            continue;
        }
        drawing = Hull(drawing, drawings[i]);
        drawings.erase(drawings.begin() + std::ptrdiff_t(i));
        i = 0;
    }
    drawings.push_back(drawing);
}

// Shadows of folds and covers, at the edge of a scan.
bool is_shadow(const RECT &rect, const Page &page)
{
    constexpr int EDGE_SHARE = 10; // of an inch
    const RECT inner = Widened({0, 0, page.size.cx, page.size.cy}, -page.resolution / EDGE_SHARE);
    return !Contains(inner, rect) && std::min(Width(rect), Height(rect)) < page.resolution;
}

} // namespace

std::vector<RECT> find_drawings(CImage &image, const Page &page)
{
    constexpr int LEAST_STROKE = 5, NEAR_SHARE = 8; // parts of an inch
    CImage *const bits = GetBinImg(&image, BIN_ENHANCED);
    if (!bits)
        return {};
    Cells cells(image, *bits);
    const int inch = image.Or2Bn(page.resolution) / CELL, aroundLetters = page.resolution / 100;
    for (const RECT &rule : page.rules)
        cells.mark(Widened(rule, aroundLetters), Ink::RULE);
    for (const Zone &zone : page.zones) {
        if (zone.graphic() || zone.table())
            cells.mark(Widened(zone.rect, aroundLetters), Ink::NONE);
    }
    for (const Shade &shade : page.shades)
        cells.mark(Widened(shade.rect, aroundLetters), Ink::NONE);
    for (int i = 0; i < page.letterCount; ++i)
        cells.mark(Widened(box_of(page.letters[i]), aroundLetters), Ink::NONE);
    std::vector<Stroke> strokes;
    for (int y = 0; y < cells.height(); ++y) {
        for (int x = 0; x < cells.width(); ++x) {
            if (cells.at(x, y) == Ink::NONE)
                continue;
            const Stroke stroke = take_stroke(cells, x, y);
            if (LEAST_STROKE * std::max(Width(stroke.rect), Height(stroke.rect)) > inch)
                strokes.push_back(stroke);
        }
    }
    std::vector<RECT> drawings;
    for (const Drawing &drawing : join(strokes, inch / NEAR_SHARE)) {
        const int width = Width(drawing.rect), height = Height(drawing.rect);
        if (4 * std::min(width, height) < inch || 2 * std::max(width, height) < inch || 2 * drawing.free < inch)
            continue;
        const RECT place = cells.on_page(drawing.rect);
        if (const RECT rect = whole(place, page); !Empty(rect) && !is_shadow(place, page))
            add(drawings, Intersect(Widened(rect, aroundLetters), image.Bounds()));
    }
    return drawings;
}

} // namespace atm
