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
    m_line = Line();
    m_line.first_letter = letter;
    m_line.cell = cell;
    m_line.left = m_page.letters[letter].left;
    m_page.letters[letter].spaces = 0;
    m_letters = m_sizes = 0;
    m_baselines = 0;
}

void LineBuilder::add(int index)
{
    const LETTER &letter = m_page.letters[index];
    if (letter.spaces && index > m_line.first_letter) {
        const LETTER &previous = m_page.letters[index - 1];
        const int end = previous.left + previous.width;
        if (!m_line.first_word)
            m_line.first_word = end - m_line.left;
        m_line.min_gap = std::min(m_line.min_gap, letter.left - end + 2);
    }
    m_line.max_height = std::max<int>(m_line.max_height, letter.height);
    m_line.last_letter = index;
    m_line.right = letter.left + letter.width - 1;
    ++m_letters;
    m_sizes += letter.size;
    m_baselines += letter.top + letter.baseline;
}

Line LineBuilder::close()
{
    Line line = m_line;
    if (!line.first_word)
        line.first_word = line.right + 1 - line.left;
    line.size = (m_letters / 2 + m_sizes) / m_letters;
    if (line.size == 0)
        line.size = m_page.resolution / 35;
    line.baseline = int(m_baselines / m_letters);
    m_line = Line();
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
