// Letters are joined with their neighbours on the right into chains.
#include "ImgProc/black_white/print_lines.h"

#include <algorithm>
#include <cstdlib>

#include "joined_numbers.h"

namespace {

constexpr int LEAST_LETTERS = 3; // in a line

// Next to each other, neither twice as high, and level at the top or at the bottom.
bool stand_in_line(const RECT &a, const RECT &b)
{
    const int low = std::min(Height(a), Height(b)), high = std::max(Height(a), Height(b));
    const int reach = std::max(2, high / 8); // pixels
    return high <= 2 * low && b.right > a.right && b.left <= a.right + Height(a) &&
           (std::abs(a.bottom - b.bottom) <= reach || std::abs(a.top - b.top) <= reach);
}

bool belong_together(const PrintLines::Text &a, const PrintLines::Text &b)
{
    const int low = std::min(a.height, b.height), high = std::max(a.height, b.height);
    const int across = std::max(a.rect.left, b.rect.left) - std::min(a.rect.right, b.rect.right);
    const int down = std::max(a.rect.top, b.rect.top) - std::min(a.rect.bottom, b.rect.bottom);
    return 2 * high <= 3 * low && 2 * across < 3 * high && down < 3 * low / 2;
}

int rows_covered(std::vector<RECT> letters)
{
    std::sort(letters.begin(), letters.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    int rows = 0, bottom = INT32_MIN;
    for (const RECT &r : letters) {
        rows += std::max(0, r.bottom - std::max(r.top, bottom));
        bottom = std::max(bottom, int(r.bottom));
    }
    return rows;
}

} // namespace

PrintLines::PrintLines(std::vector<RECT> boxes) : letters(int(boxes.size()))
{
    std::sort(boxes.begin(), boxes.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    JoinedNumbers chains(boxes.size()); // letters that stand in one line
    for (size_t i = 0; i < boxes.size(); ++i)
        for (size_t k = i + 1; k < boxes.size() && boxes[k].left <= boxes[i].right + Height(boxes[i]); ++k)
            if (stand_in_line(boxes[i], boxes[k]))
                chains.join(uint32_t(i), uint32_t(k));
    std::vector<Line> found(boxes.size());
    for (size_t i = 0; i < boxes.size(); ++i) {
        Line &line = found[chains.find(uint32_t(i))];
        line.rect = Hull(line.rect, boxes[i]);
        ++line.letters;
    }
    std::vector<RECT> lined;
    for (size_t i = 0; i < boxes.size(); ++i)
        if (found[chains.find(uint32_t(i))].letters >= LEAST_LETTERS)
            lined.push_back(boxes[i]);
    std::copy_if(found.begin(), found.end(), std::back_inserter(lines),
                 [](const Line &line) { return line.letters >= LEAST_LETTERS; });
    inLines = int(lined.size());
    rows = rows_covered(std::move(lined));
}

std::vector<PrintLines::Text> PrintLines::texts() const
{
    std::vector<Text> texts;
    for (const Line &line : lines) {
        Text text = {line.rect, line.letters, Height(line.rect)};
        for (size_t i = 0; i < texts.size();)
            if (belong_together(texts[i], text)) {
                text = {Bounds(texts[i].rect, text.rect), texts[i].letters + text.letters,
                        std::max(texts[i].height, text.height)};
                texts.erase(texts.begin() + std::ptrdiff_t(i));
                i = 0;
            } else {
                ++i;
            }
        texts.push_back(text);
    }
    return texts;
}
