// Runs with small gaps between them form a segment; long segments of successive lines that lie over each other form a
// candidate. Where a segment meets several candidates they become one. A candidate ends when a line does not touch it,
// or after many lines of which it covers less than half.

#include "ImgProc/rules/rule_tracker.h"

#include <algorithm>

namespace {

constexpr int GAP_WITHIN = 4; // white pixels inside a segment
constexpr int SHORTEST_SEGMENT = 24;
constexpr int THIN_LINES = 27;
constexpr int FREE_LINES = 8; // after these a candidate takes no segment of more than twice its own length

} // namespace

void RuleTracker::take(int y, std::span<const RUN> runs, std::vector<RuleCandidate> &closed)
{
    for (size_t first = 0; first < runs.size();) {
        size_t end = first + 1;
        while (end < runs.size() && runs[end].start - runs[end - 1].end <= GAP_WITHIN)
            ++end;
        if (runs[end - 1].end - runs[first].start > SHORTEST_SEGMENT)
            place(y, runs.subspan(first, end - first));
        first = end;
    }
    close_ended(y, closed);
}

void RuleTracker::finish(int y, std::vector<RuleCandidate> &closed) { close_ended(y, closed); }

// Gives a segment to the first candidate that it meets; further ones take over the earlier.
void RuleTracker::place(int y, std::span<const RUN> runs)
{
    const int start = runs.front().start, end = runs.back().end, segment = int(segments_.size());
    segments_.push_back({y, int(runs_.size()), int(runs_.size() + runs.size()), -1});
    runs_.insert(runs_.end(), runs.begin(), runs.end());

    int owner = -1;
    for (int i = 0; i < int(open_.size()); ++i) {
        Open &candidate = open_[i];
        if (candidate.segments < 0 || !meets(candidate, y, start, end))
            continue;
        if (owner >= 0) {
            absorb(candidate, open_[owner]);
            open_[owner].segments = -1;
        } else {
            candidate.start = std::min(candidate.start, start);
            candidate.end = std::max(candidate.end, end);
            candidate.coverage += end - start;
            candidate.area += end - start;
            candidate.touched = true;
            segments_[candidate.lastSegment].next = segment;
            candidate.lastSegment = segment;
        }
        owner = i;
    }
    if (owner < 0)
        open_.push_back({{start, end, y, y, end - start, segment}, segment, end - start, 0, true});
}

bool RuleTracker::meets(const Open &candidate, int y, int start, int end) const
{
    const int length = candidate.end - candidate.start;
    const int64_t reach = length <= shortLimit_ ? GAP_WITHIN : joining_;
    return start - reach <= candidate.end && end + reach >= candidate.start &&
           ((end - start) / 2 <= length || y - candidate.first <= FREE_LINES);
}

void RuleTracker::absorb(Open &candidate, const Open &other)
{
    candidate.start = std::min(candidate.start, other.start);
    candidate.end = std::max(candidate.end, other.end);
    candidate.first = std::min(candidate.first, other.first);
    candidate.area += other.area;
    candidate.coverage += other.coverage;
    candidate.touched = true;
    segments_[candidate.lastSegment].next = other.segments;
    candidate.lastSegment = other.lastSegment;
}

void RuleTracker::close_ended(int y, std::vector<RuleCandidate> &closed)
{
    size_t kept = 0;
    for (Open &candidate : open_) {
        if (candidate.segments < 0)
            continue; // taken over by another
        const bool thin = 2 * candidate.coverage < candidate.end - candidate.start;
        if (!candidate.touched || (thin && candidate.thinLines++ >= THIN_LINES)) {
            candidate.last = y;
            closed.push_back(candidate);
            continue;
        }
        candidate.coverage = 0;
        candidate.touched = false;
        open_[kept++] = candidate;
    }
    open_.resize(kept);
    if (open_.empty() && closed.empty()) { // nobody refers to the pieces any more
        segments_.clear();
        runs_.clear();
    }
}
