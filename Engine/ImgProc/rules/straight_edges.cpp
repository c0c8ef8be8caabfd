// Fitting a line to a ragged edge. Joining comes first, because the slope of one pixel step means nothing; outliers,
// such as letters that touch a ruling line, then fall away twice: by their direction and by their distance.

#include "ImgProc/rules/straight_edges.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double FIRST_LIMIT = 50; // a vector of this length takes on only parallel ones

double cross(const EdgeVector &a, const EdgeVector &b) { return b.dy * a.dx - b.dx * a.dy; }
double dot(const EdgeVector &a, const EdgeVector &b) { return a.dx * b.dx + a.dy * b.dy; }
double square(double value) { return value * value; }

// One vector that grows by the vectors that follow it.
class Joint {
public:
    explicit Joint(const EdgeVector &first) : sum_(first), last_(first), left_(first), right_(first) {}

    // `next` follows the vector, if there is one.
    bool accepts(const EdgeVector &vector, const EdgeVector *next) const
    {
        if (dot(sum_, vector) < 0 || dot(last_, vector) < 0)
            return false;
        const double turn = cross(sum_, vector), length = dot(vector, vector);
        if (std::fabs(turn) * square(turn) > 4 * dot(sum_, sum_) * length)
            return false;
        if (next && std::fabs(cross(vector, *next)) < std::fabs(turn))
            return false; // it goes better with its successor
        return in_cone(vector, length, left_) && in_cone(vector, length, right_);
    }

    void add(const EdgeVector &vector)
    {
        sum_ = {sum_.dx + vector.dx, sum_.dy + vector.dy};
        last_ = vector;
        if (cross(left_, vector) < 0)
            left_ = vector;
        if (cross(right_, vector) > 0)
            right_ = vector;
    }

    bool is_parallel(const EdgeVector &vector) const { return cross(sum_, vector) == 0; }
    double square_length() const { return dot(sum_, sum_); }
    const EdgeVector &sum() const { return sum_; }

private:
    // Within 30 degrees of a direction that was joined before.
    static bool in_cone(const EdgeVector &vector, double length, const EdgeVector &extreme)
    {
        return 0.25 * length * dot(extreme, extreme) >= square(cross(extreme, vector));
    }

    EdgeVector sum_, last_;
    EdgeVector left_, right_; // the extreme directions so far
};

// One pass over the list. `limited` tells that a long vector refused one that was not parallel.
void join_once(std::vector<EdgeVector> &vectors, double limit, bool &limited)
{
    limited = false;
    size_t kept = 0;
    for (size_t i = 0; i < vectors.size();) {
        Joint joint(vectors[i++]);
        for (; i < vectors.size(); ++i) {
            if (joint.square_length() > limit * limit && !joint.is_parallel(vectors[i])) {
                limited = true;
                break;
            }
            if (!joint.accepts(vectors[i], i + 1 < vectors.size() ? &vectors[i + 1] : nullptr))
                break;
            joint.add(vectors[i]);
        }
        vectors[kept++] = joint.sum();
    }
    vectors.resize(kept);
}

// The profile's steps, each over a few positions, so that single pixels do not bend it.
void edge_vectors(std::span<const int> e, std::vector<EdgeVector> &out)
{
    const int n = int(e.size());
    out.clear();
    auto step = [&](double dy) { out.push_back({1, dy}); };
    if (n < 5) {
        for (int i = 0; i + 1 < n; ++i)
            step(e[i + 1] - e[i]);
        return;
    }
    step((e[2] + e[1] - 2 * e[0]) / 4.0);
    step((e[3] - e[0]) / 4.0);
    for (int i = 2; i <= n - 3; ++i)
        step((e[i + 2] - e[i - 2]) / 4.0);
    step((3 * e[n - 1] - e[n - 4] - e[n - 3] - e[n - 2]) / 4.0);
}

// Least squares through vectors taken as continuous pieces; each counts by its length along.
bool least_squares(const std::vector<PlacedVector> &vectors, StraightLine &line)
{
    double weight = 0, x = 0, y = 0, xx = 0, xy = 0;
    for (const PlacedVector &v : vectors) {
        weight += v.dx;
        x += v.dx * (v.x + v.dx / 2);
        y += v.dx * (v.y + v.dy / 2);
        xx += v.dx * (v.x * v.x + v.x * v.dx + v.dx * v.dx / 3);
        xy += v.dx * (v.x * v.y + (v.x * v.dy + v.y * v.dx) / 2 + v.dx * v.dy / 3);
    }
    const double determinant = xx * weight - x * x;
    if (weight == 0 || std::fabs(determinant) < 0.01)
        return false;
    line = {(xy * weight - x * y) / determinant, (xx * y - xy * x) / determinant};
    return true;
}

} // namespace

void simplify(std::vector<EdgeVector> &vectors)
{
    bool limited = true;
    for (double limit = FIRST_LIMIT; limited; limit *= 2)
        for (size_t before = vectors.size() + 1; vectors.size() < before;) {
            before = vectors.size();
            join_once(vectors, limit, limited);
        }
}

bool EdgeFit::fit(std::span<const int> profile, int along, std::span<const EdgePiece> pieces)
{
    kept_.clear();
    if (profile.size() < 2)
        return false;
    for (const EdgePiece &piece : pieces)
        collect(profile, along, piece);
    if (kept_.empty())
        return false;
    const double slope = keep_main_direction();
    straight_ = kept_;
    const double offset = keep_main_offset(slope);
    if (!least_squares(kept_, line_))
        line_ = {slope, offset};
    keep_along_line();
    return true;
}

// The first guess of the slope leaves a long edge before its ends; the line that it led to does not.
void EdgeFit::keep_along_line()
{
    kept_.clear();
    for (const PlacedVector &v : straight_)
        if (std::fabs(v.y + v.dy / 2 - line_.slope * (v.x + v.dx / 2) - line_.intercept) < 5)
            kept_.push_back(v);
}

// Only vectors of some length that go along count.
void EdgeFit::collect(std::span<const int> profile, int along, const EdgePiece &piece)
{
    edge_vectors(profile.subspan(piece.from, piece.end - piece.from), vectors_);
    simplify(vectors_);
    double x = piece.from + along, y = profile[piece.from];
    for (const EdgeVector &v : vectors_) {
        if (v.dx >= 4 && v.dy > -0.5 * v.dx && v.dy <= 0.5 * v.dx)
            kept_.push_back({x, y, v.dx, v.dy});
        x += v.dx;
        y += v.dy;
    }
}

// The mean slope without a fifth of the length at either end; vectors that lie far from it are dropped.
double EdgeFit::keep_main_direction()
{
    std::vector<PlacedVector> sorted = kept_;
    std::sort(sorted.begin(), sorted.end(),
              [](const PlacedVector &a, const PlacedVector &b) { return a.slope() < b.slope(); });
    double total = 0;
    for (const PlacedVector &v : sorted)
        total += v.dx;
    size_t first = 0, last = sorted.size() - 1;
    for (double passed = sorted[first].dx; first < last && passed <= 0.2 * total; passed += sorted[first].dx)
        ++first;
    for (double passed = sorted[last].dx; last > first && passed <= 0.2 * total; passed += sorted[last].dx)
        --last;
    double weight = 0, sum = 0;
    for (size_t i = first; i <= last; ++i) {
        weight += sorted[i].dx;
        sum += sorted[i].dy;
    }
    const double slope = sum / weight, low = sorted[first].slope(), high = sorted[last].slope();
    std::erase_if(kept_, [&](const PlacedVector &v) {
        return std::fabs(v.slope() - slope) > 0.1 && (v.slope() < low || v.slope() > high);
    });
    return slope;
}

// The offset in the middle of the length; vectors five pixels from it are dropped.
double EdgeFit::keep_main_offset(double slope)
{
    struct Offset {
        double value, weight;
    };
    auto offsetOf = [slope](const PlacedVector &v) { return (v.y + v.dy / 2) - (v.x + v.dx / 2) * slope; };
    std::vector<Offset> offsets;
    double total = 0;
    for (const PlacedVector &v : kept_) {
        offsets.push_back({offsetOf(v), v.dx});
        total += v.dx;
    }
    std::sort(offsets.begin(), offsets.end(), [](const Offset &a, const Offset &b) { return a.value < b.value; });
    size_t middle = 0;
    for (double passed = offsets[0].weight; middle + 1 < offsets.size() && passed < total / 2;)
        passed += offsets[++middle].weight;
    const double main = offsets[middle].value;
    std::erase_if(kept_, [&](const PlacedVector &v) { return std::fabs(offsetOf(v) - main) >= 5; });
    return main;
}

int EdgeFit::length() const
{
    int length = 0;
    for (const PlacedVector &v : kept_)
        length += int(v.dx + 0.5);
    return length;
}
