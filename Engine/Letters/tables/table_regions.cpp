#include "Letters/tables/table_regions.h"

#include <algorithm>

#include "Ground/stop_point.h"

namespace letters {

namespace {

constexpr int MOST_CUTS = 1024, MOST_REGIONS = 544, DEEPEST = 4;
constexpr int SLACK = 9; // pixels

} // namespace

TableRegions::TableRegions(const TextPage &page) : page_(page), regions_{{0, 0, page.size.cx, page.size.cy}}
{
    for (const int i : page.order)
        if (!page.block(i).candidate)
            cut_out(page.block(i).rect);
}

RECT TableRegions::take_best()
{
    sort();
    const RECT best = regions_.back();
    regions_.pop_back();
    return best;
}

void TableRegions::leave_around(const RECT &region, const RECT &table)
{
    if (Overlap(region, table))
        regions_.push_back(region);
    cut_out(table);
}

void TableRegions::cut_out(const RECT &hole)
{
    stop_point();
    std::vector<RECT> before;
    before.swap(regions_);
    for (const RECT &region : before)
        if (!Overlap(region, hole))
            regions_.push_back(region);
    for (const RECT &region : before)
        if (Overlap(region, hole))
            cut(region, hole, 0);
}

// Up to four parts around the hole. Strips beside and above it are left out.
void TableRegions::cut(const RECT &region, const RECT &hole, int depth)
{
    const int inch = page_.resolution.cx;
    stop_point();
    if (++cuts_ > MOST_CUTS)
        return;
    if (hole.left > region.left + inch && hole.left > page_.textLeft + inch)
        add({region.left, region.top, hole.left, region.bottom}, depth + (region.right - hole.left > inch));
    if (hole.top > region.top + inch / 2)
        add({region.left, region.top, region.right, hole.top}, depth + (region.bottom - hole.top > inch / 2));
    if (hole.right + inch < region.right && hole.right < page_.textRight - inch)
        add({hole.right, region.top, region.right, region.bottom}, depth + (hole.right - region.left > inch));
    if (hole.bottom + inch / 2 < region.bottom)
        add({region.left, hole.bottom, region.right, region.bottom}, depth + (hole.bottom - region.top > inch / 2));
}

// A block that reaches out of the part cuts it again.
void TableRegions::add(const RECT &part, int depth)
{
    constexpr int FEWEST = 3;
    const int64_t inch = page_.resolution.cx;
    if (cuts_ > MOST_CUTS || depth >= DEEPEST || Area(part) < inch * inch || regions_.size() >= MOST_REGIONS)
        return;
    int blocks = 0;
    const RECT *across = nullptr;
    for (const int i : page_.order) {
        const TextBlock &block = page_.block(i);
        if (!block.candidate || !Overlap(block.rect, part))
            continue;
        ++blocks;
        if (!across && !Contains(part, block.rect))
            across = &block.rect;
    }
    if (blocks < FEWEST)
        return;
    if (across) {
        cut(part, *across, depth);
        return;
    }
    if (std::none_of(regions_.begin(), regions_.end(),
                     [&](const RECT &region) { return Contains(Widened(region, SLACK), part); }))
        regions_.push_back(part);
}

void TableRegions::sort()
{
    cuts_ = 0;
    std::vector<std::pair<int64_t, RECT>> scored;
    for (const RECT &region : regions_)
        scored.emplace_back(score(region), region);
    std::stable_sort(scored.begin(), scored.end(), [](const auto &a, const auto &b) {
        return a.first != b.first ? a.first > b.first : Area(a.second) < Area(b.second);
    });
    for (size_t i = 0; i < scored.size(); ++i)
        regions_[i] = scored[i].second;
}

// Less is better: regions with long ruling lines, then those with tall narrow blocks.
int64_t TableRegions::score(const RECT &region) const
{
    const int margin = page_.resolution.cy / 2;
    int64_t lengths = 0, count = 0;
    for (const Rule &rule : page_.rules.horizontal) {
        if (rule.low < region.top || rule.low < margin)
            continue;
        if (rule.high > region.bottom || rule.high > page_.size.cy - margin)
            break;
        if (rule.start >= region.left - SLACK && rule.end <= region.right + SLACK) {
            lengths += rule.length();
            ++count;
        }
    }
    if (count > 0)
        return -lengths / count;
    int64_t sum = 0;
    for (const int i : page_.order) {
        const TextBlock &block = page_.block(i);
        if (!block.candidate)
            continue;
        const RECT common = Intersect(block.rect, region);
        if (Width(common) >= 2 && Height(common) >= 2)
            sum += Height(common) / (Width(common) + 1);
    }
    return -sum;
}

} // namespace letters
