// Rows of a table's body from its text lines, where ruling lines do not show them.
//
// Each line is a row, but for cells that go on: a line with an empty first column belongs to the row above it. In a table
// of numbers a label without any belongs to the line below it or to that above, whichever the table turns out to do.
#include <algorithm>

#include "Ground/stop_point.h"
#include "Letters/tables/table_draft.h"
#include "Letters/zones/text_runs.h"
#include "chr.h"

namespace letters {

namespace {

struct Line {
    int top, middle, base, left, size; // of letters: their upper edge, and the baseline
    int lastLeft, lastSize;            // of its last piece
    bool label = false;
    bool goesOn = false; // with cells of the row above
};

class RowSplitter {
public:
    explicit RowSplitter(TableDraft &draft) : draft_(draft) {}

    void split()
    {
        copy_letters();
        if (text_.empty())
            return;
        std::vector<TextRun> runs =
            cut_runs(text_.data(), int(text_.size()), LETTER_END_LINE, draft_.page.resolution.cy);
        std::vector<Line> lines;
        for (const RunLine &line : build_lines(runs)) {
            stop_point();
            lines.push_back(measure(line, runs));
        }
        begin_above_names(lines);
        join_close_lines(lines);
        walk(lines);
    }

private:
    // A line ends where letters are left out.
    void copy_letters()
    {
        const RECT body{draft_.text.left, draft_.headEnd, draft_.text.right, draft_.text.bottom};
        int last = -1;
        for (int i = 0; i < draft_.page.letterCount; ++i) {
            const LETTER &l = draft_.page.letters[i];
            if (!Contains(body, {l.left, l.top, l.left + l.width, l.top + l.height}))
                continue;
            if (last >= 0 && last + 1 != i)
                text_.back().ends |= LETTER_END_LINE;
            text_.push_back(l);
            last = i;
        }
    }

    Line measure(const RunLine &pieces, const std::vector<TextRun> &runs)
    {
        Line line{INT32_MAX, 0, 0, INT32_MAX, 0, 0, 0};
        for (const int i : pieces) {
            const TextRun &run = runs[size_t(i)];
            line.top = std::min(line.top, run.bases() / 2 - run.size);
            line.middle = std::max(line.middle, run.bases() / 2);
            line.base = std::max({line.base, run.firstBase, run.lastBase});
            line.left = std::min(line.left, run.left);
        }
        const TextRun &last = runs[size_t(pieces.back())];
        line.size = runs[size_t(pieces.front())].size;
        line.lastLeft = last.left;
        line.lastSize = last.size;
        read_cells(line, pieces, runs);
        return line;
    }

    // A label is one cell of words. A line without a first cell goes on with the row above, unless it is one of sums.
    void read_cells(Line &line, const RunLine &pieces, const std::vector<TextRun> &runs)
    {
        const int y = std::clamp(line.middle - line.size / 2, draft_.area.top, draft_.area.bottom - 1);
        int cell = -1, cells = 0, numbers = 0, score = 0, count = 0;
        bool endsWithNumber = false;
        const auto end_cell = [&] {
            endsWithNumber = count > 0 && score <= count;
            numbers += endsWithNumber;
            score = count = 0;
        };
        for (const int i : pieces)
            for (int k = runs[size_t(i)].first; k < runs[size_t(i)].first + runs[size_t(i)].count; ++k) {
                const LETTER &letter = text_[size_t(k)];
                if (cells == 0 || (cell >= 0 && letter.left >= draft_.place_of(cell).right)) {
                    end_cell();
                    cell = draft_.cell_at(letter.left, y);
                    ++cells;
                }
                score += ChrIsAlpha(letter.code) ? 2 : !ChrIsDigit(letter.code);
                ++count;
            }
        end_cell();
        const int first = draft_.cell_at(line.left, y);
        line.label = !draft_.numbers || (cells == 1 && numbers == 0);
        const bool isInLastColumn = cell >= 0 && draft_.place_of(cell).right >= draft_.area.right - draft_.columnGap;
        const bool isSum = numbers > 1 || (cells == 2 && endsWithNumber && isInLastColumn); // "Total 44.50"
        line.goesOn = !isSum && first >= 0 && draft_.place_of(first).left > draft_.area.left + draft_.columnGap;
    }

    // A name may stand halfway down the lines of the cells beside it, and then it is nearer to the first of them than lines are to
    // each other.
    static void begin_above_names(std::vector<Line> &lines)
    {
        for (size_t i = 1; i + 1 < lines.size(); ++i) {
            const int above = lines[i].middle - lines[i - 1].middle, below = lines[i + 1].middle - lines[i].middle;
            if (lines[i].goesOn && !lines[i + 1].goesOn && below < above && 5 * below < 6 * lines[i].size) {
                lines[i].goesOn = false;
                lines[i + 1].goesOn = true;
            }
        }
    }

    // Where cells go on at a smaller distance than rows have, the first column does so too.
    static void join_close_lines(std::vector<Line> &lines)
    {
        std::vector<int> inCells, ofRows;
        for (size_t i = 1; i < lines.size(); ++i)
            (lines[i].goesOn ? inCells : ofRows).push_back(lines[i].middle - lines[i - 1].middle);
        if (inCells.empty() || ofRows.empty())
            return;
        std::sort(inCells.begin(), inCells.end());
        std::sort(ofRows.begin(), ofRows.end());
        const int inCell = inCells[inCells.size() / 2], ofRow = ofRows[ofRows.size() * 3 / 5];
        if (8 * ofRow < 9 * inCell)
            return;
        for (size_t i = 1; i < lines.size(); ++i)
            lines[i].goesOn |= 2 * (lines[i].middle - lines[i - 1].middle) < inCell + ofRow;
    }

    // Where labels without numbers stand: above the line with the numbers that they belong to, or below it.
    enum Mode { UNDECIDED, LABELS_ABOVE, LABELS_BELOW };

    Mode judge(const std::vector<Line> &lines, size_t i, const Line &previous)
    {
        const Line &line = lines[i];
        const Line *next = i + 1 < lines.size() ? &lines[i + 1] : nullptr;
        if (line.top > previous.middle) {
            const int above = line.top - previous.middle;
            const int below =
                std::min(line.base + 3 * (line.base - line.top), next ? next->top : INT32_MAX) - line.middle;
            if (above < below - draft_.rowMargin)
                return LABELS_BELOW;
            if (above > below + draft_.rowMargin)
                return LABELS_ABOVE;
        }
        if (!next)
            return UNDECIDED;
        if (next->left > line.left + next->size && std::abs(line.left - previous.left) < next->size)
            return LABELS_ABOVE;
        const int cell = draft_.cell_at(line.lastLeft, line.middle);
        if (cell < 0)
            return UNDECIDED;
        const int left = draft_.place_of(cell).left, indent = line.lastLeft - left;
        const bool hangs =
            indent > line.lastSize && indent < 4 * line.lastSize && std::abs(next->left - left) < next->size;
        return hangs ? LABELS_BELOW : UNDECIDED;
    }

    void walk(const std::vector<Line> &lines)
    {
        Mode mode = lines.front().label ? LABELS_ABOVE : UNDECIDED;
        Line previous = lines.front();
        uint8_t styleBefore = 0;
        draft_.select_none();
        for (size_t i = 1; i < lines.size(); ++i) {
            stop_point();
            const Line &line = lines[i];
            int from = previous.base, to = line.top;
            if (to < from) {
                if (from - to > line.base - previous.base) {
                    previous = line;
                    continue;
                }
                from = to = (from + to) / 2;
            }
            if (mode == UNDECIDED && line.label)
                mode = judge(lines, i, previous);
            const Splitter place = draft_.place_between(from, to, TableDraft::MIDDLE);
            if (mode == UNDECIDED && styleBefore & ON_RULE && !(place.style & ON_RULE) && line.label != previous.label)
                mode = previous.label ? LABELS_ABOVE : LABELS_BELOW;
            styleBefore = place.style;
            const bool joinsLabel = draft_.numbers && !(place.style & (ON_RULE | SHORT_RULE)) &&
                                    ((mode == LABELS_ABOVE && previous.label) || (mode == LABELS_BELOW && line.label));
            if (!joinsLabel && !line.goesOn && !(place.style & ON_RULE)) {
                draft_.split_across(place.at, place.style);
                if (mode == UNDECIDED && line.label)
                    mode = LABELS_ABOVE;
            }
            previous = line;
        }
    }

    TableDraft &draft_;
    std::vector<LETTER> text_;
};

} // namespace

void split_rows(TableDraft &draft) { RowSplitter(draft).split(); }

} // namespace letters
