// Of single letters from 50 typefaces at 150 to 400 dpi one in a hundred is on the wrong side of 1.2. An l, I or N tells less:
// some typefaces without serifs bend the one, and others end the last stem of the N in a point.
#include <algorithm>
#include <cmath>

#include "medians.h"
#include "print/ink_rows.h"
#include "print/measures.h"

namespace reading {

float measure_foot(const PlacedLetter &letter)
{
    constexpr float FOOT = 0.1f, STEM_TOP = 0.7f, STEM_END = 0.85f; // of the letter's height, the last two from its top
    if (!is_any_of(letter, U"fhikmnprxAFHKMPRT"))
        return 0;
    const std::vector<InkRow> rows = rows_of(letter);
    const auto row = [&](float height) { return rows.begin() + std::lround(height * float(rows.size())); };
    std::vector<int> stem;
    for (auto at = row(STEM_TOP); at < std::max(row(STEM_END), row(STEM_TOP) + 1) && at < rows.end(); ++at)
        stem.push_back(at->ink);
    const auto foot = std::max_element(std::min(row(1 - FOOT), rows.end() - 1), rows.end(),
                                       [](const InkRow &a, const InkRow &b) { return a.ink < b.ink; });
    return float(foot->ink) / float(std::max(1, median(stem)));
}

} // namespace reading
