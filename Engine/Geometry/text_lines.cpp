// Every letter gives two short segments, along its top and along its bottom. Letters whose segments lie end to end belong
// together; the steps between neighbours tell ascenders and descenders from the letters that stand on the line.

#include "Geometry/text_lines.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "Geometry/angles.h"
#include "Geometry/letter_outlines.h"
#include "Geometry/polyline_fit.h"
#include "Ground/stop_point.h"
#include "qvkit/kernels.h"
#include "qvkit/stats.h"

namespace {

constexpr double REACH = 30;      // pixels to the next letter of a line
constexpr double LEVEL = 5;       // how much higher or lower it may begin
constexpr double PARALLEL = 0.03; // slopes that agree
constexpr double STEEPEST = 0.1;  // of a text line on the page

enum : uint32_t {
    HAS_TOP_NEIGHBOUR = 1,
    HAS_BOTTOM_NEIGHBOUR = 2,
    FIRST_OF_LINE = 4,
    NO_TOP = 0x80,
    NO_BOTTOM = 0x100
};
enum { UNKNOWN = 0, ON_LINE = 1, OFF_LINE = 2, SHORT = 3 };

double middle_x(const IMG3D_SEGMENT &s) { return (s.x1 + s.x2) / 2; }
double middle_y(const IMG3D_SEGMENT &s) { return (s.y1 + s.y2) / 2; }
double slope_of(const IMG3D_SEGMENT &s) { return (s.y2 - s.y1) / (s.x2 - s.x1); }
double y_at(const IMG3D_SEGMENT &s, double x) { return s.y1 + (x - s.x1) * slope_of(s); }

struct FittedLine {
    double slope = 0, intercept = 0;
    double at(double x) const { return slope * x + intercept; }
};

std::optional<FittedLine> line_of(const CLMS &fit)
{
    FittedLine line;
    if (!fit.Calc(line.slope, line.intercept))
        return std::nullopt;
    return line;
}

} // namespace

// What is done for the tops of the letters and again for their bottoms.
struct TextLineSearch::Side {
    int down; // 1 where the outline is followed from its highest point, -1 from its lowest
    IMG3D_SEGMENT IMG3D_LETTER::*segment;
    int32_t IMG3D_LETTER::*right;
    int32_t IMG3D_LETTER::*left;
    int32_t IMG3D_LETTER::*kind;
    double IMG3D_LETTER::*slope;
    uint32_t missing, linked;
};

const TextLineSearch::Side TextLineSearch::TOP = {1,
                                                  &IMG3D_LETTER::topSegment,
                                                  &IMG3D_LETTER::topRight,
                                                  &IMG3D_LETTER::topLeft,
                                                  &IMG3D_LETTER::topClass,
                                                  &IMG3D_LETTER::topSlope,
                                                  NO_TOP,
                                                  HAS_TOP_NEIGHBOUR};
const TextLineSearch::Side TextLineSearch::BOTTOM = {-1,
                                                     &IMG3D_LETTER::bottomSegment,
                                                     &IMG3D_LETTER::bottomRight,
                                                     &IMG3D_LETTER::bottomLeft,
                                                     &IMG3D_LETTER::bottomClass,
                                                     &IMG3D_LETTER::bottomSlope,
                                                     NO_BOTTOM,
                                                     HAS_BOTTOM_NEIGHBOUR};

// ---- the letters ----

void TextLineSearch::add(int32_t x, int32_t y, int32_t steps)
{
    IMG3D_LETTER letter{};
    letter.seedX = x, letter.seedY = y, letter.codeOffset = steps, letter.hull = -1;
    letters.push_back(letter);
}

void TextLineSearch::segment(const RECT &area)
{
    struct Search {
        TextLineSearch &lines;
        const RECT &area;
    } search = {*this, area};
    const SegmentCountCallback visit = [](const RECT *box, int32_t x, int32_t y, int32_t steps, void *user) -> int32_t {
        stop_point();
        const auto &[lines, area] = *static_cast<Search *>(user);
        const bool cut =
            box->left == area.left || box->top == area.top || box->right == area.right || box->bottom == area.bottom;
        if (!cut && letter_sized(*box))
            lines.add(x, y, steps);
        return 1;
    };
    if (!ImageSegmentation(&image_, &area, visit, &search))
        throw ZOV_IMG_NO_BITMAP;
}

void TextLineSearch::run()
{
    constexpr double NEAR = 5000; // from the image's corner: a strong perspective, worth a third look
    trace_letters(image_, letters, nodes);
    placed_.resize(nodes.size());
    const CTPoint centre = {0, double(image_.Width() / 2), double(image_.Height() / 2)};
    pass();
    for (int again = 0; again < 2 && vanishing; ++again) {
        if (again && Length({vanishing->x, vanishing->y}) >= NEAR)
            break;
        if (!transform.Rot3D(*vanishing, centre)) {
            vanishing.reset();
            break;
        }
        pass();
    }
}

void TextLineSearch::pass()
{
    stop_point();
    place_letters();
    for (const Side *side : {&TOP, &BOTTOM}) {
        for (IMG3D_LETTER &letter : letters)
            find_profile(letter, *side);
        stop_point();
        link(*side);
    }
    found_.clear();
    for (Chain &chain : chains()) {
        stop_point();
        merge_pieces(chain);
        keep_line(straightest(chain));
    }
    lines.clear();
    for (const Chain &line : found_) {
        stop_point();
        lines.push_back(measure(line));
    }
    vanishing = meeting_point();
    textSize = text_size();
}

void TextLineSearch::place_letters()
{
    for (size_t i = 0; i < nodes.size(); ++i) {
        placed_[i].infinite = 0;
        transform.UV2XY(nodes[i].x, nodes[i].y, placed_[i].x, placed_[i].y);
    }
    for (IMG3D_LETTER &letter : letters) {
        letter.flags = letter.hull < 0 ? NO_TOP | NO_BOTTOM : 0;
        letter.chain = letter.topRight = letter.topLeft = letter.bottomRight = letter.bottomLeft = -1;
        letter.left = letter.top = DBL_MAX, letter.right = letter.bottom = -DBL_MAX;
        for (int32_t i = letter.hull; i >= 0; i = nodes[i].next) {
            const CTPoint &p = placed_[i];
            letter.left = std::min(letter.left, p.x), letter.right = std::max(letter.right, p.x);
            letter.top = std::min(letter.top, p.y), letter.bottom = std::max(letter.bottom, p.y);
        }
    }
}

// The nearly level part of the outline within a tenth of the letter's height from its top or bottom.
void TextLineSearch::find_profile(IMG3D_LETTER &letter, const Side &side)
{
    constexpr double DEPTH = 0.1, SHORTEST = 0.1, FLAT = 0.3;
    if (letter.hull < 0)
        return;
    const double depth = DEPTH * (letter.bottom - letter.top);
    const double end = side.down > 0 ? letter.top : letter.bottom, limit = end + side.down * depth;
    letter.*side.segment = {letter.left, end, letter.right, end}; // for letters without a level part
    PolylineFit fit;
    for (int32_t i = letter.hull; i >= 0; i = nodes[i].next) {
        CTPoint p = placed_[i], q = placed_[nodes[i].next >= 0 ? nodes[i].next : letter.hull];
        const double above = (limit - p.y) * side.down, below = (limit - q.y) * side.down; // both inside when positive
        if (above <= 0 && below <= 0)
            continue;
        auto cut = [&](CTPoint &out) { out.x = p.x + (q.x - p.x) * (limit - p.y) / (q.y - p.y), out.y = limit; };
        if (above < 0) {
            CTPoint crossing;
            cut(crossing);
            p = crossing;
        } else if (below < 0) {
            cut(q);
        }
        if (p.x > q.x)
            std::swap(p, q);
        if (q.x - p.x > SHORTEST && std::abs(q.y - p.y) < FLAT * (q.x - p.x))
            fit.add({p.x, p.y, q.x, q.y});
    }
    if (!fit.solve(letter.*side.segment))
        letter.flags |= side.missing;
}

// ---- from letters to lines ----

// Joins each letter with the next one whose segment begins where its own ends.
void TextLineSearch::link(const Side &side)
{
    auto segment = [&](int32_t i) -> const IMG3D_SEGMENT & { return letters[i].*side.segment; };
    Chain order;
    for (size_t i = 0; i < letters.size(); ++i)
        if (!(letters[i].flags & side.missing))
            order.push_back(int32_t(i));
    std::sort(order.begin(), order.end(), [&](int32_t a, int32_t b) {
        return segment(a).y1 != segment(b).y1 ? segment(a).y1 < segment(b).y1 : a < b;
    });
    for (const int32_t i : order) {
        const IMG3D_SEGMENT &s = segment(i);
        auto j = std::lower_bound(order.begin(), order.end(), s.y2 - LEVEL,
                                  [&](int32_t a, double y) { return segment(a).y1 < y; });
        int32_t next = -1;
        for (; j != order.end() && segment(*j).y1 <= s.y2 + LEVEL; ++j) {
            const double x = segment(*j).x1;
            if (*j != i && x >= s.x2 && x < letters[i].right + REACH && (next < 0 || x < segment(next).x1))
                next = *j;
        }
        if (next < 0)
            continue;
        int32_t &left = letters[next].*side.left;
        if (left >= 0 && segment(left).x2 > s.x2) // its neighbour is nearer
            continue;
        if (left >= 0)
            letters[left].*side.right = -1;
        left = i;
        letters[i].*side.right = next;
    }
    for (IMG3D_LETTER &letter : letters)
        if (letter.*side.left >= 0 || letter.*side.right >= 0)
            letter.flags |= side.linked;
}

std::vector<TextLineSearch::Chain> TextLineSearch::chains() const
{
    Chain group(letters.size());
    std::iota(group.begin(), group.end(), 0);
    auto root = [&](int32_t i) {
        while (group[i] != i)
            i = group[i] = group[group[i]];
        return i;
    };
    for (size_t i = 0; i < letters.size(); ++i)
        for (const int32_t next : {letters[i].topRight, letters[i].bottomRight})
            if (next >= 0)
                group[root(next)] = root(int32_t(i));
    std::vector<Chain> chains(letters.size());
    for (size_t i = 0; i < letters.size(); ++i)
        if (letters[i].hull >= 0)
            chains[root(int32_t(i))].push_back(int32_t(i));
    std::erase_if(chains, [](const Chain &chain) { return chain.size() < 2; });
    for (Chain &chain : chains)
        std::sort(chain.begin(), chain.end(), [this](int32_t a, int32_t b) {
            return letters[a].left != letters[b].left ? letters[a].left < letters[b].left : a < b;
        });
    return chains;
}

// Dots and broken letters: pieces that stand over each other are one letter.
void TextLineSearch::merge_pieces(Chain &chain)
{
    constexpr double NARROWEST = 4;
    size_t kept = 0;
    for (size_t i = 0; i < chain.size(); ++kept) {
        IMG3D_LETTER &letter = letters[chain[i]];
        const double end = letter.right - std::max(letter.right - letter.left, NARROWEST) / 2;
        chain[kept] = chain[i];
        for (++i; i < chain.size() && letters[chain[i]].left < end; ++i) {
            const IMG3D_LETTER &piece = letters[chain[i]];
            if (piece.top < letter.top)
                letter.topSegment = piece.topSegment;
            if (piece.bottom > letter.bottom)
                letter.bottomSegment = piece.bottomSegment;
            letter.top = std::min(letter.top, piece.top), letter.bottom = std::max(letter.bottom, piece.bottom);
            letter.right = std::max(letter.right, piece.right);
        }
    }
    chain.resize(kept);
}

// The letters of a chain that follow each other on one line. A bad start is tried again from the next letter.
TextLineSearch::Chain TextLineSearch::straightest(const Chain &chain) const
{
    constexpr double FITTING = 4;
    constexpr int SCANS = 3;
    Chain best;
    for (size_t scan = 0, first = 0; scan < SCANS && first < chain.size() && best.size() <= chain.size() / 3; ++scan) {
        Chain joined = {chain[first]};
        CLMS top, bottom;
        auto take = [&](const IMG3D_LETTER &letter) {
            top.Add(middle_x(letter.topSegment), middle_y(letter.topSegment));
            bottom.Add(middle_x(letter.bottomSegment), middle_y(letter.bottomSegment));
        };
        auto fits = [](const CLMS &line, const IMG3D_SEGMENT &s) {
            const auto fitted = line_of(line);
            return fitted && std::abs(fitted->at(s.x1) - s.y1) < FITTING;
        };
        take(letters[chain[first]]);
        for (size_t i = first + 1; i < chain.size(); ++i) {
            const IMG3D_LETTER &last = letters[joined.back()], &next = letters[chain[i]];
            if (next.left > last.right && (std::abs(last.topSegment.y2 - next.topSegment.y1) <= LEVEL ||
                                           std::abs(last.bottomSegment.y2 - next.bottomSegment.y1) <= LEVEL ||
                                           fits(top, next.topSegment) || fits(bottom, next.bottomSegment))) {
                joined.push_back(chain[i]);
            } else if (joined.size() == 1) {
                joined[0] = chain[first = i];
                top.Init(), bottom.Init();
            } else {
                continue;
            }
            take(next);
        }
        if (joined.size() > best.size())
            best = joined;
        ++first;
    }
    return best;
}

double TextLineSearch::height(const IMG3D_LETTER &letter) const
{
    return middle_y(letter.bottomSegment) - middle_y(letter.topSegment);
}

void TextLineSearch::keep_line(const Chain &chain)
{
    constexpr size_t FEWEST = 4;
    constexpr double LOWEST = 4;
    double sum = 0;
    for (const int32_t i : chain)
        sum += height(letters[i]);
    if (chain.size() < FEWEST || sum < LOWEST * double(chain.size()))
        return;
    for (size_t i = 0; i + 1 < chain.size(); ++i)
        letters[chain[i]].chain = chain[i + 1];
    letters[chain[0]].flags |= FIRST_OF_LINE;
    found_.push_back(chain);
}

// ---- from letters to the top line and the base line ----

// Which letters stand on the line, from the steps between neighbours: where an ascender begins, the top goes up.
void TextLineSearch::classify(const Chain &line, const Side &side)
{
    constexpr double STEP = 0.2;
    bool any = false, inRun = false;
    for (size_t i = 0; i < line.size(); ++i) {
        IMG3D_LETTER &letter = letters[line[i]];
        if (letter.*side.kind == SHORT) {
            inRun = false;
            continue;
        }
        // Seen from the line: positive when the outline comes back to it.
        const double before = inRun ? side.down * letters[line[i - 1]].*side.slope : 0;
        const double after = side.down * letter.*side.slope;
        const bool last = i + 1 == line.size() || letters[line[i + 1]].*side.kind == SHORT;
        int32_t &kind = letter.*side.kind;
        if (last)
            kind = !inRun ? UNKNOWN : before > STEP ? ON_LINE : before < -STEP ? OFF_LINE : UNKNOWN;
        else if (!inRun)
            kind = after > STEP ? OFF_LINE : after < -STEP ? ON_LINE : UNKNOWN;
        else if ((before > STEP && after <= STEP) || (before >= -STEP && after < -STEP))
            kind = ON_LINE;
        else if ((before < -STEP && after >= -STEP) || (before <= STEP && after > STEP))
            kind = OFF_LINE;
        inRun = true;
        any |= kind == ON_LINE || kind == OFF_LINE;
    }
    if (!any)
        for (const int32_t i : line)
            if (letters[i].*side.kind == UNKNOWN)
                letters[i].*side.kind = ON_LINE;
}

// Letters beside one whose place is known and as high as it.
void TextLineSearch::spread_classes(const Chain &line, const Side &side)
{
    constexpr double SAME_HEIGHT = 0.1;
    bool spread = false;
    for (size_t i = 0; i < line.size(); ++i) {
        IMG3D_LETTER &letter = letters[line[i]];
        int32_t &kind = letter.*side.kind;
        if (kind == SHORT) {
            spread = false;
            continue;
        }
        const IMG3D_LETTER *before = i ? &letters[line[i - 1]] : nullptr;
        const bool take = kind == UNKNOWN && before && !spread && before->*side.kind != SHORT &&
                          std::abs(before->*side.slope) < SAME_HEIGHT;
        if (take)
            kind = before->*side.kind;
        spread = take && kind != UNKNOWN;
        if (i + 1 == line.size() || std::abs(letter.*side.slope) >= SAME_HEIGHT)
            continue;
        int32_t &next = letters[line[i + 1]].*side.kind;
        if (next != ON_LINE && next != OFF_LINE)
            continue;
        if (kind == UNKNOWN)
            kind = next;
        else if (kind != next)
            kind = next = UNKNOWN;
    }
}

// The letters of a line that stand on one of its sides, and the straight line through them.
struct TextLineSearch::SideLine {
    std::optional<FittedLine> fitted;
    int letters = 0;
};

// Also measures the way from each letter to the next.
void TextLineSearch::sort_out_short(const Chain &line, const Side &side)
{
    constexpr double SHORT_SHARE = 0.25;
    double mean = 0;
    for (const int32_t i : line)
        mean += height(letters[i]) / double(line.size());
    for (size_t i = 0; i < line.size(); ++i) {
        IMG3D_LETTER &letter = letters[line[i]];
        letter.*side.kind = height(letter) < SHORT_SHARE * mean ? SHORT : UNKNOWN;
        const IMG3D_SEGMENT &here = letter.*side.segment;
        const IMG3D_SEGMENT &next = letters[line[std::min(i + 1, line.size() - 1)]].*side.segment;
        const double way = middle_x(next) - middle_x(here);
        letter.*side.slope = way > 0 ? (middle_y(next) - middle_y(here)) / way : 0;
    }
}

TextLineSearch::SideLine TextLineSearch::side_line(const Chain &line, const Side &side)
{
    constexpr double ALWAYS_NEAR = 3;
    sort_out_short(line, side);
    classify(line, side);
    spread_classes(line, side);

    auto segment = [&](int32_t i) -> const IMG3D_SEGMENT & { return letters[i].*side.segment; };
    CLMS fit;
    Chain on;
    for (const int32_t i : line)
        if (letters[i].*side.kind == ON_LINE) {
            on.push_back(i);
            fit.Add(middle_x(segment(i)), middle_y(segment(i)));
        }
    SideLine result{line_of(fit), int(on.size())};
    if (!result.fitted)
        return result;
    auto off = [&, first = *result.fitted](int32_t i) {
        return std::abs(first.at(middle_x(segment(i))) - middle_y(segment(i)));
    };
    double limit = 0;
    for (const int32_t i : on)
        limit += off(i) / double(on.size());
    for (const int32_t i : on)
        if (off(i) > std::max(limit, ALWAYS_NEAR)) {
            fit.Sub(middle_x(segment(i)), middle_y(segment(i)));
            --result.letters;
        }
    result.fitted = line_of(fit);
    if (result.fitted && std::abs(result.fitted->slope) > STEEPEST)
        result.fitted.reset();
    return result;
}

std::optional<double> TextLineSearch::line_slope(const Chain &line)
{
    const auto [top, tops] = side_line(line, TOP);
    const auto [bottom, bottoms] = side_line(line, BOTTOM);
    if (!top || !bottom)
        return top ? std::optional(top->slope) : bottom ? std::optional(bottom->slope) : std::nullopt;
    if (std::abs(top->slope - bottom->slope) < PARALLEL)
        return (top->slope + bottom->slope) / 2;
    if (tops > 3 * bottoms)
        return top->slope;
    if (bottoms > 3 * tops)
        return bottom->slope;
    return std::nullopt;
}

// The longest run of letters at one height gives a line; all segments that begin on it are fitted.
std::optional<IMG3D_SEGMENT> TextLineSearch::fit(const Chain &line, const Side &side, std::optional<double> slope,
                                                 int &count) const
{
    constexpr double NEAR = 3, STRICT = 1.5;
    constexpr int ENOUGH = 4, PATIENCE = 4, LOST = 11; // letters
    std::vector<bool> taken(line.size());
    auto segment = [&](size_t i) -> const IMG3D_SEGMENT & { return letters[line[i]].*side.segment; };
    auto linked = [&](size_t i) { return (letters[line[i]].flags & side.linked) != 0; };
    CLMS best;
    int longest = 0;
    for (size_t start = 0; start < line.size(); ++start) {
        if (!linked(start) || taken[start])
            continue;
        CLMS run;
        std::optional<FittedLine> fitted;
        int members = 0, missed = 0;
        double xr = segment(start).x2, yr = segment(start).y2, ym = middle_y(segment(start));
        auto take = [&](size_t i) {
            run.Add(middle_x(segment(i)), middle_y(segment(i)));
            taken[i] = true, ++members;
            if (members >= ENOUGH)
                fitted = line_of(run);
        };
        take(start);
        for (size_t i = start + 1; i < line.size(); ++i) {
            if (letters[line[i]].left > letters[line[i - 1]].right + REACH)
                break;
            const double x = middle_x(segment(i)), y = middle_y(segment(i));
            const auto m = members > ENOUGH && fitted ? std::optional(fitted->slope) : slope;
            const double off = m ? (y - yr) - (x - xr) * *m : y - ym;
            const bool strict = side.down < 0 && missed > PATIENCE;
            if (std::abs(off) >= (strict ? STRICT : NEAR)) {
                if (++missed >= LOST && side.down < 0)
                    break;
                continue;
            }
            missed = 0;
            take(i);
            xr = segment(i).x2, yr = (yr + segment(i).y2) / 2, ym = (2 * y + ym) / 3;
        }
        if (members > longest)
            longest = members, best = run;
    }
    const auto through = line_of(best);
    PolylineFit whole;
    for (size_t i = 0; through && i < line.size(); ++i)
        if (std::abs(through->at(segment(i).x1) - segment(i).y1) < NEAR)
            whole.add(segment(i));
    count = whole.pieces();
    IMG3D_SEGMENT result;
    if (count < 3 || !whole.solve(result))
        return std::nullopt;
    return result;
}

FittedTextLine TextLineSearch::measure(const Chain &line)
{
    const std::optional<double> slope = line_slope(line);
    int tops = 0, bases = 0;
    FittedTextLine result = {fit(line, TOP, slope, tops), fit(line, BOTTOM, slope, bases)};
    if (!result.top || !result.base)
        return result;
    const double top = slope_of(*result.top), base = slope_of(*result.base);
    if (std::abs(top - base) <= PARALLEL)
        return result;
    const bool dropTop = slope ? std::abs(top - *slope) > std::abs(base - *slope) : tops < bases;
    (dropTop ? result.top : result.base).reset();
    return result;
}

// ---- from lines to the page ----

// Where lines meet, their slope grows evenly with their height in any column of the page.
std::optional<CTPoint> TextLineSearch::meeting_point() const
{
    constexpr double FAR = 8000; // lines that meet on both sides, and near, meet nowhere
    const double w = image_.Width(), h = image_.Height(), m = std::min(w, h);
    double x0, y0, x1, y1;
    transform.UV2XY(image_.Width() / 2, image_.Height() / 2, x0, y0);
    transform.UV2XY((w + m) / 2, (h + m) / 2, x1, y1);
    std::vector<Meeting> columns;
    for (const double offset : {0.0, (x1 - x0) / 2, (x0 - x1) / 2})
        if (const auto meeting = meeting_in(x0, offset, false))
            columns.push_back(*meeting);
    if (columns.empty()) // narrow columns beside these places: all lines, drawn out to the middle
        if (const auto meeting = meeting_in(x0, 0, true))
            columns.push_back(*meeting);

    int left = 0, right = 0;
    bool near = true;
    for (const Meeting &column : columns) {
        (column.way < 0 ? left : right) += column.lines;
        near &= std::abs(column.way) < FAR;
    }
    if (left && right && near)
        return std::nullopt;
    if (left && right)
        std::erase_if(columns, [&](const Meeting &column) { return (column.way < 0) == (left < right); });
    double count = 0, inverse = 0, y = 0; // parallel lines meet far away: near points weigh more
    for (const Meeting &column : columns) {
        count += column.lines, inverse += column.lines / column.way;
        y += column.lines * column.y / column.way;
    }
    if (columns.empty() || inverse == 0)
        return std::nullopt;
    const CTPoint meeting = {0, x0 + count / inverse, y / inverse};
    CTPoint seen;
    transform.XY2UV(&meeting, &seen);
    return seen;
}

// By the lines that cross the column x0 + offset, or by all.
std::optional<TextLineSearch::Meeting> TextLineSearch::meeting_in(double x0, double offset, bool all) const
{
    constexpr double SHORTEST = 100;
    constexpr int FEWEST = 5;
    const double x = x0 + offset;
    CLMS fit;
    int count = 0;
    for (const FittedTextLine &line : lines)
        for (const auto &part : {line.top, line.base})
            if (part && part->x2 - part->x1 > SHORTEST && (all || (part->x1 <= x && x <= part->x2))) {
                fit.Add(y_at(*part, x), slope_of(*part));
                ++count;
            }
    const auto slopes = line_of(fit);
    if (count < FEWEST || !slopes)
        return std::nullopt;
    const double growth = std::abs(slopes->slope) < 1e-20 ? 1e-20 : slopes->slope;
    return Meeting{count, offset - 1 / growth, -slopes->intercept / growth};
}

int TextLineSearch::text_size() const
{
    CMean sizes;
    for (const FittedTextLine &line : lines) {
        if (!line.top || !line.base)
            continue;
        const double left = std::max(line.top->x1, line.base->x1), right = std::min(line.top->x2, line.base->x2);
        if (left < right)
            sizes.Add(whole(y_at(*line.base, (left + right) / 2) - y_at(*line.top, (left + right) / 2) + 0.5));
    }
    return sizes.Get(20, 1);
}
