// Straight pieces in the edge of a shape, and the straight line through them.
//
// An edge comes as a profile, one value for each position along it. It is smoothed into short vectors, which are
// joined as long as they go the same way; the vectors that agree with each other give the line.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Runs along the edge: dx positions, dy values.
struct EdgeVector {
    double dx, dy;
};
// The same with the place where it begins.
struct PlacedVector {
    double x, y, dx, dy;
    double slope() const { return dy / dx; }
};
struct StraightLine {
    double slope, intercept;
};

// Positions from to end - 1 of a profile.
struct EdgePiece {
    int from, end;
};

// Joins neighbouring vectors that point the same way, until none join any more.
void simplify(std::vector<EdgeVector> &vectors);

class EdgeFit {
public:
    // `along` is added to the positions. False when the edge is too crooked for a line.
    bool fit(std::span<const int> profile, int along, std::span<const EdgePiece> pieces);

    const StraightLine &line() const { return line_; }
    // The vectors that lie on it, and how much of the edge they cover.
    const std::vector<PlacedVector> &vectors() const { return kept_; }
    int length() const;

private:
    void collect(std::span<const int> profile, int along, const EdgePiece &piece);
    double keep_main_direction();
    double keep_main_offset(double slope);
    void keep_along_line();

    std::vector<EdgeVector> vectors_;
    std::vector<PlacedVector> kept_, straight_; // straight_: those of the main direction
    StraightLine line_{};
};
