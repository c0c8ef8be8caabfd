// The second stage of a photographed page: where the edges of its text columns meet.
//
// A small picture of the page is smeared across the text lines until each column is one block. The long upright sides of
// the blocks are candidates; letters that begin or end along one confirm it and give its exact place. As with the text
// lines, the tilt of the edges against their place across the page tells where they meet.

#include <utility>
#include <vector>

#include "Geometry/angles.h"
#include "Geometry/block_outlines.h"
#include "Geometry/kept_arrays.h"
#include "Ground/guard.h"
#include "Ground/stop_point.h"
#include "IMG/answers.h"
#include "geometry.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "qvkit/stats.h"

namespace {

constexpr double REJECTED = DBL_MIN; // an angle that no edge has
constexpr int REDUCTION = 4;

using Edges = std::vector<IMG3D_EDGE>;
enum { LEFT = 0, RIGHT = 1 };

// ---- the blocks ----

void filter(CImage &image, int neighbours)
{
    uint8_t table[512];
    for (int i = 0; i < 512; ++i)
        table[i] = i & neighbours ? 255 : 0;
    check_code(ImgCustomFilt9(image.Handle(), table));
}

// Straight and slanting steps alternate so that the smear runs across the text lines.
void smear_columns(IMG3D &record, CImage &blocks)
{
    constexpr int COLUMN = 0x92, ROW = 0x38, RISING = 0x54, FALLING = 0x111; // of the nine neighbours
    const SIZE size = {std::max(1, record.work->Width() / REDUCTION), std::max(1, record.work->Height() / REDUCTION)};
    if (!blocks.GetImageArea(record.work, nullptr, &size, IMG_STRETCH_OR))
        throw failure();
    const int passes = std::clamp((record.textSize + 5) / 7 + 2, 3, 8);
    const int tangent = std::abs(whole(100 * std::tan(record.skew)));
    const bool horizontal = std::abs(record.skew) < PI / 4;
    const int step = horizontal ? tangent : 100, period = horizontal ? 100 : tangent;
    for (int pass = 0, sum = 0; pass < passes; ++pass) {
        stop_point();
        sum += step;
        const bool slanting = sum > period / 2;
        sum -= slanting ? period : 0;
        filter(blocks, slanting ? (record.skew >= 0 ? RISING : FALLING) : horizontal ? COLUMN : ROW);
    }
}

// ---- candidates ----

class Candidates {
public:
    explicit Candidates(const IMG3D &record) : record_(record) {}

    Edges edges;

    void add_block(const std::vector<BlockSide> &sides)
    {
        for (size_t i = 0; i < sides.size(); ++i) {
            const BlockSide &side = sides[i];
            const double angle = tilt(side);
            if (std::abs(line_angle(angle + record_.skew)) > WINDOW || runs_along_border(side, angle))
                continue;
            if (const size_t skipped = tooth(sides, i)) {
                i += skipped;
                continue;
            }
            IMG3D_EDGE edge{};
            edge.start.Init(side.x, side.y);
            edge.end.Init(side.x + side.dx, side.y + side.dy);
            edge.angle = angle;
            edges.push_back(edge);
        }
    }

private:
    static constexpr double WINDOW = PI / 8;

    static double tilt(const BlockSide &side) { return line_angle(std::atan2(side.dx, side.dy)); }

    // The edge of the picture is no edge of the text.
    bool runs_along_border(const BlockSide &side, double angle) const
    {
        constexpr int MARGIN = 13;
        constexpr double PARALLEL = 0.09;
        auto near = [](int from, int way, int size) {
            return std::min(from, from + way) < MARGIN || std::max(from, from + way) > size - MARGIN;
        };
        return (near(side.x, side.dx, record_.work->Width()) && std::abs(angle) < PARALLEL) ||
               (near(side.y, side.dy, record_.work->Height()) && std::abs(angle) > PI / 2 - PARALLEL);
    }

    // A short side that is followed by one back: a text line that ends early. Answers how many sides to leave out.
    size_t tooth(const std::vector<BlockSide> &sides, size_t i) const
    {
        constexpr int LONG = 11;
        const int size = record_.textSize, length = length_of(sides[i]);
        if (length >= LONG * size)
            return 0;
        const BlockSide &a = sides[i];
        for (size_t j = i + 1; j <= i + 3 && j < sides.size(); ++j) {
            const BlockSide &b = sides[j];
            const int across = whole(Distance(a.x, a.y, b.x + b.dx, b.y + b.dy));
            const int between = whole(Distance(a.x + a.dx, a.y + a.dy, b.x, b.y));
            if (across < length + size && between < 2 * size && std::abs(length - length_of(b)) < size)
                return j - i;
        }
        return 0;
    }

    static int length_of(const BlockSide &side) { return whole(Length({double(side.dx), double(side.dy)})); }

    const IMG3D &record_;
};

Edges find_candidates(const IMG3D &record, CImage &blocks)
{
    struct Search {
        Candidates candidates;
        CImage &blocks;
    } search = {Candidates(record), blocks};
    const BitmapLock lock(&blocks);
    const SegmentCountCallback visit = [](const RECT *box, int32_t x, int32_t y, int32_t steps, void *user) -> int32_t {
        constexpr int SMALLEST = 7;
        auto &[candidates, image] = *static_cast<Search *>(user);
        if (box->right - box->left >= SMALLEST || box->bottom - box->top >= SMALLEST)
            candidates.add_block(block_sides(image, {x, y}, steps));
        return 1;
    };
    if (!lock || !ImageSegmentation(&blocks, nullptr, visit, &search))
        throw failure();
    Edges &edges = search.candidates.edges;
    for (IMG3D_EDGE &edge : edges) { // onto the page
        for (CTPoint *p : {&edge.start, &edge.end}) {
            const CTPoint image = *p;
            record.transform->UV2XY(&image, p);
        }
        edge.side = edge.end.y > edge.start.y ? RIGHT : LEFT;
    }
    return edges;
}

// ---- letters along an edge ----

// A line through points of which some are wrong: the first four decide which of them to trust.
class TrustedLine {
public:
    bool add(const CTPoint &p)
    {
        if (!banded_ && fit_.Weight() == 2) {
            fit_.Calc(band_);
            banded_ = std::abs(Distance(p, band_)) < HALF_WIDTH;
        } else if (!banded_ && fit_.Weight() == 3) {
            leave_out_worst(p);
            banded_ = true;
        } else if (banded_) {
            fit_.Calc(band_);
        }
        if (banded_ && std::abs(Distance(p, band_)) > HALF_WIDTH)
            return false;
        if (!banded_)
            first_[fit_.Weight()] = p;
        fit_.Add(p, 1);
        return true;
    }

    int count() const { return fit_.Weight(); }
    const CLMSX &fit() const { return fit_; }

private:
    static constexpr double HALF_WIDTH = 8;

    void leave_out_worst(const CTPoint &p)
    {
        const CTPoint all[4] = {first_[0], first_[1], first_[2], p};
        double least = DBL_MAX;
        int worst = 3;
        for (int left = 0; left < 4; ++left) {
            CLMSX others;
            for (int i = 0; i < 4; ++i)
                if (i != left)
                    others.Add(all[i], 1);
            if (const double scatter = others.Dispersion(); scatter < least)
                least = scatter, worst = left;
        }
        fit_.Init();
        for (int i = 0; i < 3; ++i)
            if (i != worst)
                fit_.Add(all[i], 1);
        fit_.Calc(band_);
    }

    CLMSX fit_;
    CTLine band_;
    CTPoint first_[3];
    bool banded_ = false;
};

class EdgeConfirmation {
public:
    explicit EdgeConfirmation(const IMG3D &record) : record_(record), letters_(record.letters) {}

    void confirm(Edges &edges, int side)
    {
        order_.clear();
        for (int i = 0; i < record_.letterCount; ++i)
            if (letters_[i].hull >= 0)
                order_.push_back(i);
        std::sort(order_.begin(), order_.end(), [&](int a, int b) {
            const double pa = outer(letters_[a], side), pb = outer(letters_[b], side);
            return pa != pb ? pa < pb : a < b;
        });
        for (IMG3D_EDGE &edge : edges)
            if (edge.side == side) {
                stop_point();
                confirm(edge);
            }
    }

private:
    // Grows from the outside of the column inwards.
    static double outer(const IMG3D_LETTER &letter, int side) { return side == LEFT ? letter.left : -letter.right; }

    void confirm(IMG3D_EDGE &edge)
    {
        constexpr double MARGIN = 13, NEAR = 7;
        const bool left = edge.side == LEFT;
        const CTLine line = Line(edge.start, edge.end);
        const double top = std::min(edge.start.y, edge.end.y), bottom = std::max(edge.start.y, edge.end.y);
        double from = std::min(edge.start.x, edge.end.x) - MARGIN, to = std::max(edge.start.x, edge.end.x) + MARGIN;
        if (!left)
            from = -std::exchange(to, -from);
        TrustedLine fit;
        CMeanf heights, areas;
        std::vector<const IMG3D_LETTER *> chain;
        CTPoint highest, lowest;
        double highestY = DBL_MAX, lowestY = -DBL_MAX;
        int refused = 0;
        auto first = std::upper_bound(order_.begin(), order_.end(), from,
                                      [&](double x, int i) { return x < outer(letters_[i], edge.side); });
        for (; first != order_.end() && outer(letters_[*first], edge.side) <= to; ++first) {
            const IMG3D_LETTER &letter = letters_[*first];
            const double x = (line.c - line.b * (letter.top + letter.bottom) / 2) / line.a;
            if (letter.top < top || letter.bottom > bottom || (left ? letter.right + NEAR < x : letter.left - NEAR > x))
                continue;
            if (std::any_of(chain.begin(), chain.end(), [&](const IMG3D_LETTER *other) {
                    return other->top < letter.bottom && other->bottom > letter.top;
                }))
                continue; // one letter for each text line
            chain.push_back(&letter);
            CTPoint end;
            double most = DBL_MAX;
            for (int32_t i = letter.hull; i >= 0; i = record_.nodes[i].next) {
                const CTPoint seen = {0, record_.nodes[i].x, record_.nodes[i].y};
                double px, py;
                record_.transform->UV2XY(seen.x, seen.y, px, py);
                if ((left ? px : -px) < most)
                    most = left ? px : -px, end = seen;
                if (py < highestY)
                    highestY = py, highest = seen;
                if (py > lowestY)
                    lowestY = py, lowest = seen;
            }
            if (!fit.add(end)) {
                ++refused;
                continue;
            }
            edge.start = highest, edge.end = lowest;
            heights.Add(letter.bottom - letter.top);
            areas.Add((letter.bottom - letter.top) * (letter.right - letter.left));
        }
        judge(edge, fit, refused, heights.Get(20, 1), areas.Get(20, 1));
    }

    void judge(IMG3D_EDGE &edge, const TrustedLine &fit, int refused, double height, double area) const
    {
        constexpr double THINNEST = 0.38, SMALLEST = 5, SPARSEST = 3; // in text sizes
        const int count = fit.count();
        const double size = record_.textSize;
        if (count <= 1) {
            edge.angle = REJECTED;
            return;
        }
        double angle;
        fit.fit().Calc(edge.line, angle);
        edge.angle = line_angle(PI / 2 - angle);
        for (CTPoint *p : {&edge.start, &edge.end})
            *p = Intersection(edge.line, Line(CTVector{edge.line.a, edge.line.b}, *p));
        edge.support = count;
        const double length = Distance(edge.start, edge.end);
        if (count < 3) {
            edge.score = edge.angle; // weak: others may bring it back
            edge.angle = NO_ANGLE;
        } else {
            edge.score = length / (count * height);
        }
        if (count < refused || area / height / height < THINNEST || area < SMALLEST * size ||
            length / count > SPARSEST * size || length / count < size)
            edge.angle = REJECTED;
    }

    const IMG3D &record_;
    const IMG3D_LETTER *letters_;
    std::vector<int> order_;
};

// ---- all edges together ----

// Edges that continue each other, in columns one above the other, support each other.
void weigh_support(Edges &edges, const IMG3D &record)
{
    constexpr double NEAR = 47, LOOSE = 2;
    constexpr int STRONG = 4, WEAK = 6;
    const bool horizontal = record.horizontal;
    const double far = horizontal ? record.work->Height() : record.work->Width();
    auto at = [&](const CTLine &l, double border) {
        return horizontal ? (l.c - l.b * border) / l.a : (l.c - l.a * border) / l.b;
    };
    std::vector<int> support(edges.size());
    for (size_t i = 0; i < edges.size(); ++i) {
        stop_point();
        for (size_t j = 0; j < edges.size() && edges[i].angle != REJECTED && edges[i].support > 1; ++j) {
            const IMG3D_EDGE &a = edges[i], &b = edges[j];
            if (i != j && b.angle != REJECTED && a.side == b.side && std::abs(at(a.line, 0) - at(b.line, 0)) < NEAR &&
                std::abs(at(a.line, far) - at(b.line, far)) < NEAR)
                support[i] += b.support;
        }
    }
    for (size_t i = 0; i < edges.size(); ++i) {
        IMG3D_EDGE &edge = edges[i];
        if (edge.angle == REJECTED)
            edge.angle = NO_ANGLE;
        else if (edge.angle == NO_ANGLE && support[i] > STRONG)
            edge.angle = edge.score;
        else if (edge.angle != NO_ANGLE && edge.support < WEAK && support[i] == 0 &&
                 (edge.support < 4 || edge.score >= LOOSE))
            edge.angle = NO_ANGLE;
    }
}

double dominant_angle(const Edges &edges)
{
    double sum = 0, weight = 0;
    for (const IMG3D_EDGE &edge : edges)
        if (edge.angle != NO_ANGLE)
            sum += edge.support * edge.angle, weight += edge.support;
    if (weight == 0)
        return 0;
    double split = sum / weight, low = 0, high = 0, lowWeight = 0, highWeight = 0;
    for (int round = 0; round < 7; ++round) {
        low = high = lowWeight = highWeight = 0;
        for (const IMG3D_EDGE &edge : edges)
            if (edge.angle != NO_ANGLE) {
                (edge.angle < split ? low : high) += edge.support * edge.angle;
                (edge.angle < split ? lowWeight : highWeight) += edge.support;
            }
        low /= std::max(lowWeight, 1.0), high /= std::max(highWeight, 1.0);
        const double next = lowWeight && highWeight ? (low + high) / 2 : split;
        if (std::exchange(split, next) == next)
            break;
    }
    constexpr double CLOSE = PI / 4;
    if (std::abs(high - low) < CLOSE)
        return (low * lowWeight + high * highWeight) / weight;
    if (std::abs(high - (low + PI)) < CLOSE)
        return (highWeight * high + lowWeight * (low + PI)) / weight;
    return highWeight > lowWeight ? high : low;
}

// The tilt of the edges as a straight line over their place across the page: tilt = slope * place + middle.
//
// An edge counts for as much as its length and its letters can tell, and for less the farther it lies from the others. Where
// the edges say little, the camera fills in: the sides of a page are square, so the vanishing point of the text lines and
// the length of the lens say where the edge through the middle of the picture must lean.
class TiltFit {
public:
    TiltFit(const Edges &edges, const IMG3D &record) : edges_(edges)
    {
        constexpr double SQUARE = 0.02; // how well pages and cameras keep to it
        const double lens = LENS * std::max(record.work->Width(), record.work->Height());
        const CTPoint &v = record.baseVanishing, &q = record.centre;
        const double way = (v.x - q.x) * std::cos(record.skew) + (v.y - q.y) * std::sin(record.skew);
        lean_ = v.infinite || way == 0 ? 0 : lens * lens / way;
        doubt_ = Length({SQUARE, lean_ * USUAL_SLOPE / 2});
        upright_ = std::tan(line_angle(-record.skew - record.edgeAngle));
    }

    double slope = 0, middle = 0;

    void solve()
    {
        constexpr int ROUNDS = 20;
        constexpr double CERTAIN = 3;
        middle = median();
        for (int round = 0; round < ROUNDS; ++round)
            step(round < ROUNDS / 4); // first as if parallel: few edges do not make a slope
        if (std::abs(slope) < CERTAIN * slopeError_)
            for (int round = 0; round < ROUNDS; ++round)
                step(true);
    }

    // Uncertainty of an edge's tilt.
    static double error(const IMG3D_EDGE &edge)
    {
        constexpr double PIXELS = 1.5, PAPER = 0.003; // the ends of the letters; no paper is quite flat
        const double length = std::max(1.0, Distance(edge.start, edge.end));
        return std::sqrt(12 * PIXELS * PIXELS / (length * length * edge.support) + PAPER * PAPER);
    }

    double off(const IMG3D_EDGE &edge) const { return edge.fit.y - middle - slope * edge.fit.x; }

private:
    static constexpr double USUAL_SLOPE = 1e-4; // of photographed pages, for each pixel

    double median() const
    {
        std::vector<std::pair<double, double>> tilts;
        double all = 0, below = 0;
        for (const IMG3D_EDGE &edge : edges_)
            if (edge.angle != NO_ANGLE) {
                tilts.push_back({edge.fit.y, 1 / error(edge)});
                all += tilts.back().second;
            }
        std::sort(tilts.begin(), tilts.end());
        for (const auto &[tilt, weight] : tilts)
            if ((below += weight) >= all / 2)
                return tilt;
        return 0;
    }

    // Least squares in the slope and in what is left in the middle.
    void step(bool parallel)
    {
        double ss = 1 / (USUAL_SLOPE * USUAL_SLOPE), sr = 0, rr = 1 / (doubt_ * doubt_), st = 0, rt = 0;
        for (const IMG3D_EDGE &edge : edges_) {
            if (edge.angle == NO_ANGLE)
                continue;
            const double sigma = error(edge), far = off(edge) / (2 * sigma),
                         weight = 1 / (sigma * sigma * (1 + far * far));
            const double place = edge.fit.x + lean_, tilt = edge.fit.y - upright_;
            ss += weight * place * place, sr += weight * place, rr += weight;
            st += weight * place * tilt, rt += weight * tilt;
        }
        const double determinant = ss * rr - sr * sr;
        slope = parallel ? 0 : (st * rr - sr * rt) / determinant;
        slopeError_ = std::sqrt(rr / determinant);
        middle = upright_ + slope * lean_ + (rt - sr * slope) / rr;
    }

    const Edges &edges_;
    double lean_, doubt_, upright_, slopeError_ = 0;
};

void fit_vanishing_point(IMG3D &record, Edges &edges)
{
    constexpr double OUTSIDE = 4;
    const double sine = std::sin(record.edgeAngle), cosine = std::cos(record.edgeAngle);
    const CTPoint &q = record.centre;
    const CTLine axis = Line(CTVector{-1, std::tan(record.edgeAngle)}, q);
    for (IMG3D_EDGE &edge : edges) {
        if (edge.angle == NO_ANGLE)
            continue;
        const CTPoint x = Intersection(axis, edge.line);
        edge.fit.Init((x.x - q.x) * cosine - (x.y - q.y) * sine, std::tan(edge.angle - record.edgeAngle));
    }
    TiltFit fit(edges, record);
    fit.solve();
    for (IMG3D_EDGE &edge : edges) {
        if (edge.angle == NO_ANGLE)
            continue;
        edge.score = std::abs(fit.off(edge)) / TiltFit::error(edge);
        if (edge.score > OUTSIDE)
            edge.angle = NO_ANGLE;
    }
    const double m = fit.slope, c = fit.middle;
    if (m == 0) {
        record.edgeVanishing.Infinite(sine + c * cosine, cosine - c * sine);
        return;
    }
    const double along = -1 / m, aside = -c / m;
    record.edgeVanishing.Init(q.x + along * sine + aside * cosine, q.y + along * cosine - aside * sine);
}

bool find_edges(IMG3D &record)
{
    constexpr double WINDOW = 0.392;
    CImage blocks;
    smear_columns(record, blocks);
    Edges edges = find_candidates(record, blocks);
    if (record.keep & IMG3D_SHOW_COLUMNS && record.source)
        record.source->Attach(blocks);
    if (edges.empty())
        return false;
    EdgeConfirmation letters(record);
    letters.confirm(edges, LEFT);
    letters.confirm(edges, RIGHT);
    weigh_support(edges, record);
    const auto angle = mean_angle_near(dominant_angle(edges), WINDOW, edges, &IMG3D_EDGE::angle);
    record.edgeAngle = angle.value_or(0);
    if (angle)
        fit_vanishing_point(record, edges);
    hand_out(edges, &record.edges, &record.edgeCount);
    record.edgeCapacity = record.edgeCount;
    return angle && !(record.keep & IMG3D_KEEP_EDGES);
}

} // namespace

ZOVERR SearchPageEdges(IMG3D &record)
{
    if (const ZOVERR code = need(record.work, record.transform))
        return code;
    return flat([&] {
        drop(record.edges, record.edgeCount);
        record.uncorrected = !find_edges(record);
        return ZOV_OK;
    });
}
