// Ruling lines of the page, searched or given: loose ends are drawn to the lines that they nearly meet, and lines that
// were found twice become one.
//
// What holds for both directions is written for horizontal lines; vertical ones are turned for it.

#include <climits>
#include <memory>
#include <span>

#include "DECOMP/ink/ink.h"
#include "IMG/image_calls.h"
#include "ImgProc/rules/pale_rules.h"
#include "img.h"
#include "imgproc.h"
#include "zovcore.h"

namespace decomp {

namespace {

template <class Record>
class HandedOut {
public:
    ~HandedOut() { ZovMemFree(records); }
    std::span<const Record> all() const { return {records, size_t(count)}; }
    Record *records = nullptr;
    int32_t count = 0;
};

RuleLine turned(const RuleLine &r)
{
    RuleLine t = r;
    std::swap(t.x1, t.y1);
    std::swap(t.x2, t.y2);
    std::swap(t.x, t.y);
    return t;
}

std::vector<RuleLine> turned(std::vector<RuleLine> rules)
{
    for (RuleLine &r : rules)
        r = turned(r);
    return rules;
}

RuleLine horizontal_rule(const tagZOVLINE &line)
{
    RuleLine r;
    r.x1 = line.x1;
    r.y1 = line.y1;
    r.x2 = line.x2;
    r.y2 = line.y2;
    r.x = r.x1;
    r.y = (r.y1 + r.y2) / 2;
    r.length = r.x2 - r.x1;
    r.thickness = line.thickness;
    return r;
}

RuleLine vertical_rule(const tagZOVLINE &line)
{
    return turned(horizontal_rule({line.y1, line.x1, line.y2, line.x2, 0, line.thickness, 0}));
}

// Where the nearest of the upright lines crosses the height of a point, and that line's place; `reach` is how far the
// lines may end short of it.
struct Crossing {
    int distance = INT_MAX, x = 0;
};
Crossing nearest_crossing(const std::vector<RuleLine> &upright, int minLength, int reach, int x, int y)
{
    Crossing nearest;
    for (const RuleLine &v : upright) {
        if (v.length < minLength || v.length <= 0 || y < v.y1 - reach || y > v.y2 + reach)
            continue;
        const int at = v.x1 + int(int64_t(v.x2 - v.x1) * (y - v.y1) / (v.y2 - v.y1));
        if (std::abs(at - x) < nearest.distance)
            nearest = {std::abs(at - x), v.x};
    }
    return nearest;
}

// An end that comes close to an upright line of an inch or more ends on it. across and down are the resolutions.
void snap_ends(std::vector<RuleLine> &rules, const std::vector<RuleLine> &upright, int across, int down)
{
    for (RuleLine &h : rules) {
        const Crossing start = nearest_crossing(upright, down, down / 10, h.x1, h.y1);
        const Crossing end = nearest_crossing(upright, down, down / 10, h.x2, h.y1);
        int right = h.x + h.length;
        if (start.distance < across / 20)
            h.x = start.x;
        if (end.distance < across / 20)
            right = end.x;
        h.length = right - h.x;
    }
}

void merge_duplicates(std::vector<RuleLine> &rules, int across, int down)
{
    std::stable_sort(rules.begin(), rules.end(), [](const RuleLine &a, const RuleLine &b) { return a.y1 < b.y1; });
    for (size_t a = 0; a < rules.size(); ++a)
        for (size_t b = a + 1; b < rules.size() && rules[b].y <= rules[a].y + down / 25; ++b)
            if (std::abs(rules[b].x - rules[a].x) <= across / 15 &&
                std::abs(rules[b].x + rules[b].length - rules[a].x - rules[a].length) <= across / 15) {
                rules[a].y = (rules[a].y + rules[b].y) / 2;
                rules.erase(rules.begin() + ptrdiff_t(b));
                break;
            }
}

ZOVERR take_lines(Context &c, std::span<const tagZOVLINE> horizontal, std::span<const tagZOVLINE> vertical)
{
    HandedOut<tagZOVBOX> boxes;
    if (const ZOVERR code = ImgSearchRect(c.image, horizontal.data(), int(horizontal.size()), vertical.data(),
                                          int(vertical.size()), &boxes.records, &boxes.count, c.xres, c.yres))
        return code;
    for (const tagZOVBOX &box : boxes.all())
        c.boxes.push_back({box.rect, box.left.thickness, box.top.thickness, box.right.thickness, box.bottom.thickness});

    std::vector<RuleLine> across, down;
    for (const tagZOVLINE &line : horizontal)
        across.push_back(horizontal_rule(line));
    for (const tagZOVLINE &line : vertical)
        down.push_back(vertical_rule(line));
    snap_ends(across, down, c.xres, c.yres);
    down = turned(down);
    snap_ends(down, turned(across), c.yres, c.xres);
    merge_duplicates(across, c.xres, c.yres);
    merge_duplicates(down, c.yres, c.xres);
    c.horizontalRules = std::move(across);
    c.verticalRules = turned(down);
    return ZOV_OK;
}

// The sides of a dark head are ruling lines of its table, and make its upright ones whole.
void draw_frames(CImage *page, const std::vector<RECT> &boxes)
{
    constexpr int THICK = 3; // pixels
    const LockedPixels pixels(page);
    for (const RECT &r : boxes)
        for (const RECT &side : Rim(Widened(r, -THICK), r))
            blacken(pixels, side);
}

} // namespace

ZOVERR PrepareRuleLines(Context &c, GreyPage &grey, const RECT &area)
{
    HandedOut<tagZOVLINE> horizontal, vertical;
    const std::unique_ptr<CImage> pale = grey.pale_rules(), whole = pale ? WithPaleRules(c.image, pale.get()) : nullptr;
    if (whole)
        draw_frames(whole.get(), TurnedAreas(c));
    if (const ZOVERR code = DecompSearchLines((whole ? whole.get() : c.image)->Handle(), &area, &horizontal.records,
                                              &horizontal.count, &vertical.records, &vertical.count))
        return code;
    ReportDecompProgress(c);
    return take_lines(c, horizontal.all(), vertical.all());
}

// Lines are cut at the sides of the area; what is left of them must be longer than a fifth of an inch.
ZOVERR PrepareGivenRuleLines(Context &c, const RECT &area, const tagZOVLINE *horizontal, int horizontalCount,
                             const tagZOVLINE *vertical, int verticalCount)
{
    std::vector<tagZOVLINE> across, down;
    for (tagZOVLINE line : std::span(horizontal, size_t(std::max(horizontalCount, 0))))
        if (line.y1 >= area.top && line.y1 <= area.bottom && line.x1 <= area.right - c.xres / 5 &&
            line.x2 >= area.left + c.xres / 5) {
            line.x1 = std::max(line.x1, area.left);
            line.x2 = std::min(line.x2, area.right);
            across.push_back(line);
        }
    for (tagZOVLINE line : std::span(vertical, size_t(std::max(verticalCount, 0))))
        if (line.x1 >= area.left && line.x1 <= area.right && line.y1 <= area.bottom - c.yres / 5 &&
            line.y2 >= area.top + c.yres / 5) {
            line.y1 = std::max(line.y1, area.top);
            line.y2 = std::min(line.y2, area.bottom);
            down.push_back(line);
        }
    return take_lines(c, across, down);
}

} // namespace decomp
