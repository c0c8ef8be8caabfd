#include "ImgProc/form_zones/offset_set.h"

#include <algorithm>
#include <bit>
#include <functional>

#include "bit_words.h"

void mark_bits(uint64_t *line, int from, int to)
{
    for (int i = 0; i < OffsetSet::WORDS; ++i)
        line[i] |= first_bits(std::min(to - 64 * i, 64)) & ~first_bits(std::min(from - 64 * i, 64));
}

void OffsetSet::add(const RECT &offsets)
{
    for (int y = std::max(offsets.top, -FARTHEST_SHIFT); y <= std::min(offsets.bottom, FARTHEST_SHIFT); ++y)
        mark_bits(&lines[size_t(y + FARTHEST_SHIFT) * WORDS], offsets.left + FARTHEST_SHIFT,
                  std::min(offsets.right + FARTHEST_SHIFT + 1, SIDE));
}

bool OffsetSet::holds(POINT offset) const
{
    const int x = offset.x + FARTHEST_SHIFT, y = offset.y + FARTHEST_SHIFT;
    return lines[size_t(y * WORDS + x / 64)] << x % 64 >> 63;
}

std::vector<POINT> OffsetSet::points() const
{
    std::vector<POINT> points;
    for (int i = 0; i < int(lines.size()); ++i)
        for (uint64_t word = lines[size_t(i)]; word; word &= word - 1)
            points.push_back(
                {i % WORDS * 64 + 63 - std::countr_zero(word) - FARTHEST_SHIFT, i / WORDS - FARTHEST_SHIFT});
    return points;
}

OffsetSet operator|(OffsetSet a, const OffsetSet &b)
{
    std::transform(a.lines.begin(), a.lines.end(), b.lines.begin(), a.lines.begin(), std::bit_or());
    return a;
}

void OffsetVotes::add(const OffsetSet &set)
{
    for (size_t i = 0; i < set.lines.size(); ++i) {
        uint64_t carry = set.lines[i];
        for (size_t bit = 0; carry; ++bit) {
            if (bit == counts_.size())
                counts_.emplace_back();
            uint64_t &count = counts_[bit].lines[i];
            const uint64_t both = count & carry;
            count ^= carry;
            carry = both;
        }
    }
}

OffsetSet OffsetVotes::leaders(OffsetSet candidates) const
{
    for (auto count = counts_.rbegin(); count != counts_.rend(); ++count) {
        OffsetSet higher = candidates;
        uint64_t any = 0;
        for (size_t i = 0; i < higher.lines.size(); ++i)
            any |= higher.lines[i] &= count->lines[i];
        if (any)
            candidates = higher;
    }
    return candidates;
}

int OffsetVotes::of(POINT offset) const
{
    int votes = 0;
    for (size_t bit = 0; bit < counts_.size(); ++bit)
        votes += int(counts_[bit].holds(offset)) << bit;
    return votes;
}
