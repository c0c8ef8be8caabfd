// Zones, cells and lines of a page, and the statistics that ordering and layout share.

#include "ATMTXT/page.h"

#include <algorithm>
#include <numeric>

namespace atm {

void Page::add_zone(const Zone &zone, const std::vector<RECT> &table_cells)
{
    Zone added = zone;
    added.adjusted = zone.rect;
    added.first_cell = int(cells.size());
    const int index = int(zones.size());
    if (zone.table()) {
        for (const RECT &rect : table_cells)
            cells.push_back({rect, index});
    }
    if (int(cells.size()) == added.first_cell)
        cells.push_back({zone.rect, index});
    added.last_cell = int(cells.size()) - 1;
    zones.push_back(added);
}

void LineBuilder::start(int letter, int cell)
{
    line_ = Line();
    line_.first_letter = letter;
    line_.cell = cell;
    line_.left = page_.letters[letter].left;
    page_.letters[letter].spaces = 0;
    letters_ = sizes_ = 0;
    baselines_ = 0;
}

void LineBuilder::add(int index)
{
    const LETTER &letter = page_.letters[index];
    if (letter.spaces && index > line_.first_letter) {
        const LETTER &previous = page_.letters[index - 1];
        const int end = previous.left + previous.width;
        if (!line_.first_word)
            line_.first_word = end - line_.left;
        line_.min_gap = std::min(line_.min_gap, letter.left - end + 2);
    }
    line_.max_height = std::max<int>(line_.max_height, letter.height);
    line_.last_letter = index;
    line_.right = letter.left + letter.width - 1;
    ++letters_;
    sizes_ += letter.size;
    baselines_ += letter.top + letter.baseline;
}

Line LineBuilder::close()
{
    Line line = line_;
    if (!line.first_word)
        line.first_word = line.right + 1 - line.left;
    line.size = (letters_ / 2 + sizes_) / letters_;
    if (line.size == 0)
        line.size = page_.resolution / 35;
    line.baseline = int(baselines_ / letters_);
    line_ = Line();
    return line;
}

int mean(const std::vector<int> &values)
{
    if (values.empty())
        return 0;
    return int(std::accumulate(values.begin(), values.end(), int64_t(0)) / int64_t(values.size()));
}

int variance(const std::vector<int> &values)
{
    if (values.empty())
        return INT_MAX;
    const int64_t middle = mean(values);
    int64_t sum = 0;
    for (int value : values)
        sum += (value - middle) * (value - middle);
    return int(std::min<int64_t>(sum / int64_t(values.size()), INT_MAX));
}

} // namespace atm
