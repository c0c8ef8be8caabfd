#include "DECOMP/real_pages/text_columns.h"

#include "DECOMP/measures.h"
#include "medians.h"

namespace decomp {

Column::Column(const Words &words) : rect(HullOf(words))
{
    for (const Words &line : RowsOf(words))
        lines.push_back(HullOf(line));
}

int Column::pitch() const
{
    std::vector<int> steps;
    for (size_t l = 1; l < lines.size(); ++l)
        steps.push_back(lines[l].top - lines[l - 1].top);
    return median(steps);
}

int Column::line_height() const
{
    std::vector<int> heights;
    for (const RECT &line : lines)
        heights.push_back(Height(line));
    return median(heights);
}

int Column::mean_width() const
{
    int64_t sum = 0;
    for (const RECT &line : lines)
        sum += Width(line);
    return int(Quotient(sum, count()));
}

bool Column::mostly_full() const
{
    const auto full = std::count_if(lines.begin(), lines.end(),
                                    [&](const RECT &line) { return 100 * Width(line) > 82 * Width(rect); });
    return 2 * full >= count() - 1;
}

} // namespace decomp
