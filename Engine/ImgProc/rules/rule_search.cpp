// Judging candidates: a ruling line has two straight, parallel edges close to each other and is nearly level. A short
// one must also stand free, or the bars of large letters would count.

#include "ImgProc/rules/rule_search.h"

#include <algorithm>
#include <climits>
#include <cmath>

#include "Ground/stop_point.h"
#include "qvkit/kernels.h"

namespace {

constexpr int NO_TOP = INT_MAX, NO_BOTTOM = INT_MIN;
constexpr int BORDER = 8; // lines at the page's edge in which the scanner's own frame shows

// How far black reaches out from a line, on one of its sides.
struct SideMeasure {
    double unevenness;  // of what belongs to the line itself
    double attachments; // share of the positions where something hangs on it
};

bool is_black(const BitmapView &page, int x, int y) { return page.line(y)[x / 8] >> (7 - x % 8) & 1; }

// Follows the ink from the line's middle outwards, within a band that begins at the line's far end.
SideMeasure measure_side(const BitmapView &page, const RulingLine &rule, int direction)
{
    constexpr int BAND_HEIGHT = 32;
    const int from = direction > 0 ? std::min(rule.y1, rule.y2) : std::max(rule.y1, rule.y2);
    const int length = rule.length();
    const int attached = std::max(rule.thickness, 8);
    double sum = 0, squares = 0;
    int count = 0, attachments = 0;
    for (int i = 0; i < length; ++i) {
        const int x = rule.x1 + i, start = rule.y1 + (rule.y2 - rule.y1) * i / length;
        int y = start;
        while (y >= 0 && y < page.height && std::abs(y - from) < BAND_HEIGHT && is_black(page, x, y))
            y += direction;
        const int distance = std::abs(y - start);
        if (distance >= attached) {
            ++attachments;
        } else if (distance > 0 || rule.thickness > 3) {
            sum += distance;
            squares += distance * distance;
            ++count;
        }
    }
    const double mean = count ? sum / count : 0, variance = count ? squares / count - mean * mean : 0;
    return {variance / 3, attachments / (length / 4.0)};
}

// Two halves of a line that was printed badly end in a few thin columns.
bool runs_out(const std::vector<int> &top, const std::vector<int> &bottom, int from, int end)
{
    int sum = 0, thickest = 0;
    for (int i = from; i < end; ++i) {
        const int thickness = bottom[i] - top[i];
        sum += thickness;
        thickest = std::max(thickest, thickness);
    }
    return sum < 3 * (end - from) && thickest < 4;
}

} // namespace

bool edge_pieces(const std::vector<int> &edge, int missing, int thickness, std::vector<EdgePiece> &pieces)
{
    pieces.clear();
    const int length = int(edge.size());
    int covered = 0, longOnes = 0;
    for (int from = 0; from < length;) {
        if (edge[from] == missing) {
            ++from;
            continue;
        }
        int end = from;
        while (end < length && edge[end] != missing)
            ++end;
        covered += end - from;
        longOnes += end - from > 4;
        if (end - from > 2)
            pieces.push_back({from + 1, end - 1});
        from = end;
    }
    const int pixelsEach = length > 200 && thickness < length / 80 ? 25 : thickness < 9 ? 50 : 100;
    return longOnes <= covered / pixelsEach;
}

RuleSearch::RuleSearch(const BitmapView &page, RuleResolution resolution, const RuleLimits &limits)
    : page_(page), resolution_(resolution), limits_(limits)
{
}

std::vector<RulingLine> RuleSearch::run(const RECT &area)
{
    RuleTracker tracker(limits_.joining, 2 * resolution_.along / 3);
    std::vector<RUN> runs(size_t(area.right - area.left) / 2 + 3);
    std::vector<RuleCandidate> closed;
    auto judgeClosed = [&] {
        for (const RuleCandidate &candidate : closed)
            judge(tracker, candidate);
        closed.clear();
    };
    for (int y = area.top; y < area.bottom; ++y) {
        const int count = GetLineRuns(page_.line(y), runs.data(), int(runs.size()), area.left, area.right);
        tracker.take(y, {runs.data(), size_t(count)}, closed);
        judgeClosed();
        stop_point();
    }
    tracker.finish(area.bottom, closed);
    judgeClosed();
    join_rules(rules_, resolution_);
    return std::move(rules_);
}

void RuleSearch::judge(const RuleTracker &tracker, const RuleCandidate &candidate)
{
    const int length = candidate.end - candidate.start;
    if (length < limits_.minLength || (limits_.maxLength != -1 && length > limits_.maxLength))
        return;
    read_edges(tracker, candidate);
    if (lies_at_border(candidate))
        return;
    const int meanThickness = std::max(int(double(candidate.area) / length + 0.5), 1);
    if (!find_pieces(meanThickness) || !topEdge_.fit(top_, candidate.start, pieces_) ||
        !bottomEdge_.fit(bottom_, candidate.start, pieces_) || !edges_agree(length))
        return;

    const StraightLine &top = topEdge_.line(), &bottom = bottomEdge_.line();
    const double middle = (candidate.start + candidate.end) / 2;
    const double distance = middle * (bottom.slope - top.slope) + (bottom.intercept - top.intercept);
    const double slope = (top.slope + bottom.slope) / 2, intercept = (top.intercept + bottom.intercept) / 2;
    RulingLine rule{};
    rule.thickness = std::max(int(distance + 0.5), 1);
    if (rule.thickness > limits_.maxThickness)
        return;
    rule.x1 = candidate.start;
    rule.x2 = candidate.end;
    rule.y1 = std::clamp(int(rule.x1 * slope + intercept), 0, page_.height - 1);
    rule.y2 = std::clamp(int(rule.x2 * slope + intercept), 0, page_.height - 1);
    if (length < 2 * resolution_.along && !stands_free(rule))
        return;
    const EdgePiece &first = pieces_.front(), &last = pieces_.back();
    rule.thinStart = runs_out(top_, bottom_, first.from, std::min(first.from + 5, first.end));
    rule.thinEnd = runs_out(top_, bottom_, std::max(last.end - 5, last.from), last.end);
    rules_.push_back(rule);
}

void RuleSearch::read_edges(const RuleTracker &tracker, const RuleCandidate &candidate)
{
    const size_t length = size_t(candidate.end - candidate.start);
    top_.assign(length, NO_TOP);
    bottom_.assign(length, NO_BOTTOM);
    tracker.each_run(candidate, [&](int y, const RUN &run) {
        for (int i = run.start - candidate.start; i < run.end - candidate.start; ++i) {
            top_[i] = std::min(top_[i], y);
            bottom_[i] = std::max(bottom_[i], y + 1);
        }
    });
}

// More than half of it within the first or last lines of the page.
bool RuleSearch::lies_at_border(const RuleCandidate &candidate) const
{
    const std::ptrdiff_t half = std::ptrdiff_t(top_.size()) / 2;
    if (candidate.first < BORDER && std::count_if(top_.begin(), top_.end(), [](int y) { return y < BORDER; }) > half)
        return true;
    const int far = page_.height - BORDER;
    return candidate.last > far &&
           std::count_if(bottom_.begin(), bottom_.end(), [far](int y) { return y > far; }) > half;
}

bool RuleSearch::find_pieces(int thickness)
{
    return edge_pieces(bottom_, NO_BOTTOM, thickness, pieces_) && !pieces_.empty();
}

bool RuleSearch::edges_agree(int length) const
{
    const int top = topEdge_.length(), bottom = bottomEdge_.length();
    if (top + bottom < length || top < length / 4 || bottom < length / 4)
        return false;
    const double slope = topEdge_.line().slope, difference = std::fabs(slope - bottomEdge_.line().slope);
    const double steepest = limits_.maxSlope / 1000.0;
    if (slope <= -steepest || slope > steepest)
        return false;
    const double tolerance = length > 4 ? std::max(2.0 / (length - 4), 0.02) : 0.02;
    return difference <= tolerance && (length <= resolution_.along || difference < 0.015);
}

bool RuleSearch::stands_free(const RulingLine &rule) const
{
    const SideMeasure below = measure_side(page_, rule, 1), above = measure_side(page_, rule, -1);
    auto clear = [](const SideMeasure &side) { return side.unevenness < 0.2 && side.attachments < 0.5; };
    auto passable = [](const SideMeasure &side) { return side.unevenness < 1 && side.attachments < 1; };
    return clear(below) || clear(above) || (passable(below) && passable(above));
}
