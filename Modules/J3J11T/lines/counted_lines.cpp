// Verse whose lines are counted in the margin: 840, and five lines below it 845. Each of its lines is one of the document.

#include <algorithm>
#include <charconv>
#include <optional>
#include <string>

#include "line_ends.h"
#include "lines.h"

namespace {

// What stands far behind the line.
std::optional<int> count_behind(const TextLine &line)
{
    const std::string text = text_of(line);
    const size_t start = text.find_last_of(' ') + 1; // 0 where the number is all
    int number = 0;
    const auto [end, error] = std::from_chars(text.data() + start, text.data() + text.size(), number);
    const bool isNumber = error == std::errc() && end == text.data() + text.size();
    return line.lastApart && start > 0 && isNumber ? std::optional(number) : std::nullopt;
}

// Numbers that grow with the lines between them.
bool has_counted_lines(const std::vector<TextLine *> &lines)
{
    constexpr int FEWEST = 2, LEAST_STEP = 2, MOST_STEP = 20; // pairs of numbers; lines between them
    int pairs = 0;
    const TextLine *const *above = nullptr;
    for (const TextLine *const &line : lines) {
        const std::optional<int> number = count_behind(*line);
        if (!number)
            continue;
        const int step = above ? *number - *count_behind(**above) : 0;
        pairs += step >= LEAST_STEP && step <= MOST_STEP && &line - above == step;
        above = &line;
    }
    return pairs >= FEWEST;
}

} // namespace

void keep_counted_lines(std::vector<TextBlock> &page)
{
    std::vector<TextLine *> lines;
    for (TextBlock &block : page) {
        for (TextLine *line : lines_of(block.paragraphs))
            lines.push_back(line);
    }
    std::stable_sort(lines.begin(), lines.end(),
                     [](const TextLine *a, const TextLine *b) { return a->baseline < b->baseline; });
    if (!has_counted_lines(lines))
        return;
    for (TextLine *line : lines)
        line->kept = !line->divided;
}
