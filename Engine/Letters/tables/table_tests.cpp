// Whether text that stands in columns is a table.
//
// find_columns() asks it of a region before any cell is made; the others judge the cells.
#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/table_draft.h"
#include "qvkit/stats.h"

namespace letters {

// Adds one entry to draft.rows for each candidate block in the area and sets the anchor and the
// column count on the way. With oneZone only an area without blocks fails.
bool find_columns(TableDraft &draft)
{
    const TextPage &page = draft.page;
    std::vector<int> inside;
    int64_t lines = 0, words = 0;
    for (const int i : page.order) {
        const TextBlock &block = page.block(i);
        if (!block.candidate || !Contains(draft.area, block.rect))
            continue;
        inside.push_back(i);
        lines += block.lines;
        words += block.wordCount;
    }
    const int64_t count = int64_t(inside.size());
    if (count == 0 || (!page.oneZone && (count < 2 || (lines + lines / 2) / count < 2 || words / count < 2)))
        return false;

    // Starting at -1 lets the first block set both anchor and columns, whatever its sums are.
    int64_t mostHeight = -1, mostArea = -1;
    for (const int i : inside) {
        stop_point();
        Row row{i, 0, 0, 0};
        const int top = page.block(i).rect.top;
        for (const int k : inside) {
            const RECT &rect = page.block(k).rect;
            // page.order runs from the top, so no later block can reach this height either.
            if (rect.top > top)
                break;
            if (rect.bottom <= top)
                continue;
            ++row.open;
            row.heights += Height(rect);
            row.widths += Width(rect);
        }
        if (row.heights > mostHeight) {
            mostHeight = row.heights;
            // The row is pushed at the end of the pass, so size() is already its index. On a tie
            // the earlier row stays.
            draft.anchor = draft.rows.size();
        }
        // Blocks of equal size count by their number: three of 80 by 160 give 30 * 60 / 3 = 600,
        // one alone gives 10 * 20 = 200. The row that wins here need not be the anchor.
        if (const int64_t area = Quotient(row.heights / 8 * (row.widths / 8), row.open); area > mostArea) {
            mostArea = area;
            draft.columns = row.open;
        }
        draft.rows.push_back(row);
    }
    return page.oneZone || draft.rows[draft.anchor].open >= 2;
}

namespace {

bool has_rule_over(const TableDraft &draft)
{
    const RECT &text = draft.text;
    const SIZE inch = draft.page.resolution;
    // The search starts half an inch above the text, but not above the area, and ends at the lower
    // edge of the text, so a rule between the rows counts too.
    const int top = std::max(draft.area.top, text.top - inch.cy / 2), near = inch.cx / 4;
    return std::any_of(draft.page.rules.horizontal.begin(), draft.page.rules.horizontal.end(), [&](const Rule &rule) {
        return rule.high >= top && rule.low <= text.bottom && draft.spans(rule, text, near);
    });
}

} // namespace

// Cells of one print and of as many lines. Text alone needs a ruling line, or must be very regular.
bool is_plausible(TableDraft &draft)
{
    const SIZE inch = draft.page.resolution;
    if (Area(draft.text) < .9 * inch.cx * inch.cy)
        return false;
    const std::vector<const CellText *> texts = draft.counted_texts();
    CMean units, lines;
    bool numbers = false;
    int most = 0, least = INT32_MAX, removed = 0;
    int64_t total = 0, disturbed = 0;
    for (const CellText *text : texts) {
        units.Add(text->unit);
        lines.Add(text->lines);
        // The first text is left out: numbers there alone do not make this a table of numbers.
        // Half is rounded down, so of 9 letters at most 4 may be alphabetic.
        numbers |= text != texts.front() && text->alphabetic <= text->letters / 2;
        most = std::max(most, text->lines);
        least = std::min(least, text->lines);
        total += text->lines;
    }
    int unitDeviation = 0, lineDeviation = 0, count = 0;
    units.GetDisp(0, 0, unitDeviation, count);
    const int meanLines = lines.GetDisp(0, 0, lineDeviation, count);
    // With numbers the verdict falls here and ruling lines play no part. A mean of 2 lines allows
    // no deviation; above that, a longest cell of 20 lines allows 20 / 4 + 6 = 11.
    if (numbers)
        return unitDeviation < 4 && meanLines >= 2 && !(meanLines == 2 && lineDeviation > 0) &&
               lineDeviation <= most / 4 + 6;

    draft.numbers = false;
    if (texts.size() < 3)
        return false;
    if (has_rule_over(draft))
        return true;
    // Each removed splitter is weighed with the lines of its cell in disturbed. With 12 texts and
    // a mean of 8 lines, the limits below are 4 removed splitters and a line deviation of 9.
    for (int cell = 0; cell < int(draft.cells().size()); ++cell)
        if (const CellText *text = draft.text_of(cell)) {
            removed += text->removedSplitters;
            disturbed += int64_t(text->lines) * text->removedSplitters;
        }
    // Engines tell sizes to a point, that is three units; heads have fewer lines than the cells below them.
    return unitDeviation <= 3 && meanLines >= 4 && lineDeviation <= (meanLines + int(texts.size())) / 4 + 4 &&
           least >= 3 && removed <= (meanLines + 1) / 2 && disturbed <= total / 4;
}

// Rows of points that lead to page numbers.
bool has_leaders(const TableDraft &draft)
{
    const std::vector<const CellText *> texts = draft.counted_texts();
    // Both limits must be passed: 10 lines with 320 letters need more than 30 separators for the
    // lines and more than 40 for the letters.
    const auto leaders = std::count_if(texts.begin(), texts.end(), [](const CellText *text) {
        return text->separators > 3 * text->lines && text->separators > text->letters / 8;
    });
    return leaders >= 2 || (leaders == 1 && texts.size() == 2);
}

// One box in the text that is not the table's own frame.
bool is_framed_text(const TableDraft &draft, const std::vector<RECT> &boxes)
{
    const RECT &text = draft.text;
    const int across = draft.columnGap, down = draft.page.resolution.cy / 8;
    std::vector<RECT> inside;
    for (const RECT &box : boxes) {
        // A box that encloses the text, or misses its edges by less than the tolerances, is no box
        // inside it and is not counted.
        const bool around = box.top < text.top + down && box.bottom > text.bottom - down &&
                            box.left < text.left + across && box.right > text.right - across;
        if (Overlap(box, text) && !around)
            inside.push_back(box);
    }
    if (inside.size() != 1)
        return false;
    const RECT &box = inside.front();
    // Both sides must fit but only one of top and bottom, so a frame that leaves out a head or a
    // last row is still the table's own.
    const bool frame = std::abs(box.left - text.left) <= across && std::abs(box.right - text.right) <= across &&
                       (std::abs(box.top - text.top) <= down || std::abs(box.bottom - text.bottom) <= down);
    return !frame;
}

// One row or column, or words without numbers that leave many cells empty.
bool is_too_sparse(TableDraft &draft)
{
    int32_t rows = 0, columns = 0;
    draft.table->GetNumColumns(columns);
    draft.table->GetNumRows(rows);
    if (rows < 2 || columns < 2)
        return true;
    const std::vector<const CellText *> texts = draft.counted_texts();
    if (std::any_of(texts.begin(), texts.end(), [](const CellText *t) { return t->alphabetic <= t->letters / 4; }))
        return false;
    std::vector<int> letters(draft.cells().size());
    for (const Word &word : draft.page.words)
        if (Overlap(word.rect, draft.text)) {
            stop_point();
            // The centre decides, so a word that reaches over a border is counted in one cell
            // only.
            const int x = (word.rect.left + word.rect.right) / 2, y = (word.rect.top + word.rect.bottom) / 2;
            if (const int cell = draft.cell_at(x, y); cell >= 0)
                letters[size_t(cell)] += word.letterCount;
        }
    const auto empty = std::count(letters.begin(), letters.end(), 0);
    if (rows < 4 && empty >= 2)
        return true;
    // With two columns, one cell that has on average no more than one letter to a line is enough,
    // such as 4 letters on 5 lines.
    if (columns < 3)
        for (int cell = 0; cell < int(letters.size()); ++cell)
            if (const CellText *text = draft.text_of(cell); text && text->removedSplitters == 0 &&
                                                            letters[size_t(cell)] > 0 &&
                                                            letters[size_t(cell)] <= text->lines)
                return true;
    // More than a third must be empty: of 12 cells 5 are enough, 4 are not.
    return rows < 6 && columns < 5 && 3 * empty > int64_t(letters.size());
}

} // namespace letters
