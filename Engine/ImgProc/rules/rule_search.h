// The horizontal ruling lines of a 1-bit bitmap; for vertical ones it comes transposed.
#pragma once

#include "IMG/pixel_rows.h"
#include "ImgProc/rules/rule_tracker.h"
#include "ImgProc/rules/straight_edges.h"

// A ruling line through the middle of its ink, x1 < x2.
struct RulingLine {
    int x1, y1, x2, y2;
    int thickness;
    bool thinStart, thinEnd; // it runs out in a hair, as the halves of a badly printed line do
    int length() const { return x2 - x1; }
};

struct RuleLimits {
    int minLength, maxLength; // -1: none
    int maxThickness;
    int maxSlope; // per mille
    int joining;  // see RuleTracker
};

// Dots per inch along the lines and across them.
struct RuleResolution {
    int along, across;
};

class RuleSearch {
public:
    RuleSearch(const BitmapView &page, RuleResolution resolution, const RuleLimits &limits);

    std::vector<RulingLine> run(const RECT &area);

private:
    void judge(const RuleTracker &tracker, const RuleCandidate &candidate);
    void read_edges(const RuleTracker &tracker, const RuleCandidate &candidate);
    bool lies_at_border(const RuleCandidate &candidate) const;
    bool find_pieces(int thickness);
    bool edges_agree(int length) const;
    bool stands_free(const RulingLine &rule) const;

    const BitmapView page_;
    const RuleResolution resolution_;
    const RuleLimits limits_;

    // The candidate in work: the first line of its ink and the line behind the last, for each position.
    std::vector<int> top_, bottom_;
    std::vector<EdgePiece> pieces_;
    EdgeFit topEdge_, bottomEdge_;

    std::vector<RulingLine> rules_;
};

// Positions from to end - 1 that have ink; false when there are too many pieces for a line of this thickness.
bool edge_pieces(const std::vector<int> &edge, int missing, int thickness, std::vector<EdgePiece> &pieces);

// Joins lines that continue each other.
void join_rules(std::vector<RulingLine> &rules, RuleResolution resolution);
