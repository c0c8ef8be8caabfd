#include "DECOMP/real_pages/questions.h"

#include "DECOMP/real_pages/joined_texts.h"
#include "DECOMP/steps.h"
#include "DECOMP/words/block_lines.h"
#include "img.h"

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

// The blocks in an area; none where one of them holds other text as well.
std::vector<int> blocks_in(const Context &c, const RECT &area)
{
    std::vector<int> found;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active && IsTextLike(b) && Overlap(b.rect, area)) {
            if (!Contains(Widened(area, c.words.height()), b.rect))
                return {};
            found.push_back(i);
        }
    return found;
}

// Two columns; a row begins at each of the tops.
CTable *table_of(Context &c, const RECT &area, const std::vector<int> &tops, int middle)
{
    constexpr int ABOVE_ROW = 4; // a quarter of a word's height
    CTable *const table = c.NewTable(Width(area), Height(area), int(2 * tops.size()));
    if (table) {
        for (size_t i = 1; i < tops.size(); ++i)
            table->SplitCells(0, tops[i] - area.top - c.words.height() / ABOVE_ROW, 0, 0, nullptr, nullptr);
        table->SplitCells(1, middle - area.left, 0, 0, nullptr, nullptr);
    }
    return table;
}

void make_table(Context &c, const ColumnPair &pair, const std::vector<int> &tops)
{
    const std::vector<int> blocks = blocks_in(c, Hull(pair.left.rect, pair.right.rect));
    if (blocks.empty())
        return;
    Block &whole = c.blocks[JoinTexts(c, blocks)];
    whole.table = table_of(c, whole.rect, tops, (pair.left.rect.right + pair.right.rect.left) / 2);
    if (whole.table)
        whole.type = TABLE;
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

void TablesOfQuestions(Context &c)
{
    for (const ColumnPair &pair : c.pairs) {
        const RECT area = Hull(pair.left.rect, pair.right.rect);
        if (std::none_of(c.readAcross.begin(), c.readAcross.end(), [&](const RECT &r) { return Contains(r, area); }))
            continue;
        const std::vector<int> tops = QuestionsIn(c, pair);
        if (!tops.empty() && tops.size() < size_t(pair.left.count())) // else rows that any text has
            make_table(c, pair, tops);
    }
    DropEmptyBlocks(c);
}

} // namespace decomp
