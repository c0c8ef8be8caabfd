#include "flow_height.h"

#include <algorithm>
#include <climits>

int FlowHeight::height(int size) const
{
    int64_t all = pictures_ * size;
    for (const std::vector<Cell> &row : rows_) {
        int64_t highest = 0;
        for (const Cell &cell : row) {
            int64_t height = 0;
            for (const Text &text : cell)
                height += int64_t(text.breaks.lines(text.width, text.firstIndent, size)) * text.lineHeight + text.space;
            highest = std::max(highest, height);
        }
        all += highest * size;
    }
    return int(std::min<int64_t>(all / 100, INT_MAX));
}
