// Questions and their answers, each of several lines.
//
// Both begin anew on the same line, again and again, and the step from there to the line above is longer than any within a
// question. A question is read to its end before its answer.
#include <algorithm>

#include "DECOMP/columns/searches.h"

namespace decomp {

namespace {

// From one line of a question to the next it is shorter than to the next question. 0 where all lines stand alike.
int longest_within(std::vector<int> steps)
{
    constexpr size_t FEWEST_WITHIN = 5; // a fifth of the steps
    constexpr int LONGER = 118;         // per cent of the longest within a question
    std::sort(steps.begin(), steps.end());
    for (size_t i = std::max<size_t>(steps.size() / FEWEST_WITHIN, 1); i < steps.size(); ++i)
        if (100 * steps[i] > LONGER * steps[i - 1])
            return steps[i - 1];
    return 0;
}

} // namespace

std::vector<int> QuestionsIn(const Context &c, const ColumnPair &pair)
{
    constexpr size_t FEWEST = 5; // questions
    const RECT area = Hull(pair.left.rect, pair.right.rect);
    if (std::any_of(c.pairs.begin(), c.pairs.end(), [&](const ColumnPair &other) {
            return &other != &pair && Overlap(Hull(other.left.rect, other.right.rect), area);
        }))
        return {}; // days of a programme, a table
    Words lines = pair.left.lines;
    lines.insert(lines.end(), pair.right.lines.begin(), pair.right.lines.end());
    const PageRows rows(lines, pair.left.line_height());
    std::vector<int> steps; // from head to head: a line without p or g has its foot higher up
    for (size_t r = 1; r < rows.count(); ++r)
        steps.push_back(rows[r].rect.top - rows[r - 1].rect.top);
    const int within = longest_within(steps);
    std::vector<int> tops;
    int alone = 0, level = 0; // further lines: most have nothing beside them, other than those of lists in groups
    for (size_t r = 0; within && r < rows.count(); ++r) {
        const bool both = rows[r].words.size() > 1;
        if (r > 0 && steps[r - 1] <= within)
            ++(both ? level : alone);
        else if (both)
            tops.push_back(rows[r].rect.top);
        else
            return {};
    }
    return tops.size() < FEWEST || alone <= level ? std::vector<int>() : tops;
}

void FindAnswers(Context &c)
{
    const std::vector<RECT> rows = AreasOf(c, READ_ACROSS);
    for (const ColumnPair &pair : c.pairs) {
        KnownArea answers = {ANSWERS, Hull(pair.left.rect, pair.right.rect)};
        if (std::none_of(rows.begin(), rows.end(), [&](const RECT &r) { return Contains(r, answers.rect); }))
            continue;
        const std::vector<int> tops = QuestionsIn(c, pair);
        if (tops.empty() || tops.size() >= size_t(pair.left.count())) // rows that any text has
            continue;
        answers.gaps = {{pair.left.rect.right, pair.right.rect.left}};
        answers.rows.assign(tops.begin() + 1, tops.end());
        c.areas.push_back(std::move(answers));
    }
}

} // namespace decomp
