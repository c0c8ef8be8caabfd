// Zones, cells and lines of a page, and the statistics that ordering and layout share.

#include "ATMTXT/page.h"

#include <algorithm>
#include <numeric>

#include "rects.h"

namespace atm {

void Page::add_zone(const Zone &zone, const std::vector<RECT> &tableCells)
{
    Zone added = zone;
    added.adjusted = zone.rect;
    added.firstCell = int(cells.size());
    const int index = int(zones.size());
    if (zone.table()) {
        for (const RECT &rect : tableCells)
            cells.push_back({rect, index});
    }
    if (int(cells.size()) == added.firstCell)
        cells.push_back({zone.rect, index});
    added.lastCell = int(cells.size()) - 1;
    zones.push_back(added);
}

RECT Page::box_of(const Line &line) const
{
    RECT rect{};
    for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i)
        rect = Hull(rect, atm::box_of(letters[i]));
    return rect;
}

void LineBuilder::start(int letter, int cell)
{
    line_ = Line();
    line_.firstLetter = letter;
    line_.cell = cell;
    line_.left = page_.letters[letter].left;
    page_.letters[letter].spaces = 0;
    letters_ = sizes_ = 0;
    baselines_ = 0;
}

void LineBuilder::add(int index)
{
    const LETTER &letter = page_.letters[index];
    if (letter.spaces && index > line_.firstLetter) {
        const LETTER &previous = page_.letters[index - 1];
        const int end = previous.left + previous.width;
        if (!line_.firstWord)
            line_.firstWord = end - line_.left;
        line_.minGap = std::min(line_.minGap, letter.left - end + 2);
    }
    line_.maxHeight = std::max<int>(line_.maxHeight, letter.height);
    line_.lastLetter = index;
    line_.right = letter.left + letter.width - 1;
    ++letters_;
    sizes_ += letter.size;
    baselines_ += letter.top + letter.baseline;
}

Line LineBuilder::close()
{
    Line line = line_;
    if (!line.firstWord)
        line.firstWord = line.right + 1 - line.left;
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
