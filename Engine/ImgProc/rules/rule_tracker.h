// Follows long stretches of ink from line to line: what may be a horizontal ruling line.
#pragma once

#include <span>
#include <vector>

#include "qvkit/kernels.h"

// Something long and black, complete or given up.
struct RuleCandidate {
    int start, end;  // along the line
    int first, last; // lines; the last one does not belong to it
    int64_t area;    // pixels, small gaps included
    int segments;    // the first of its pieces
};

class RuleTracker {
public:
    // joining: how far apart pieces of a long line may lie; shortLimit: up to which length a candidate is not long.
    RuleTracker(int joining, int shortLimit) : joining_(joining), shortLimit_(shortLimit) {}

    // The black runs of the next line. Candidates that end before it go to `closed`.
    void take(int y, std::span<const RUN> runs, std::vector<RuleCandidate> &closed);
    void finish(int y, std::vector<RuleCandidate> &closed);

    // Calls visit(line, run) for every run of a candidate.
    template <class Visit>
    void each_run(const RuleCandidate &candidate, Visit visit) const
    {
        for (int i = candidate.segments; i >= 0; i = segments_[i].next)
            for (int run = segments_[i].firstRun; run < segments_[i].endRun; ++run)
                visit(segments_[i].line, runs_[run]);
    }

private:
    struct Open : RuleCandidate {
        int lastSegment;
        int coverage;  // pixels in the current line
        int thinLines; // lines of which it covers less than half
        bool touched;
    };
    // Runs of one line with small gaps between them.
    struct Segment {
        int line, firstRun, endRun, next;
    };

    void place(int y, std::span<const RUN> runs);
    bool meets(const Open &candidate, int y, int start, int end) const;
    void absorb(Open &candidate, const Open &other);
    void close_ended(int y, std::vector<RuleCandidate> &closed);

    const int joining_, shortLimit_;
    std::vector<Open> open_;
    std::vector<Segment> segments_;
    std::vector<RUN> runs_;
};
