// Rows of a table from the lines of words in it, beside those that ruling lines gave.
//
// A line begins a row or goes on in the cells above it. Three things tell, in this order: ruling lines, where they part the
// rows; columns, when a line has words where the one above has none, or in all the same places; and the step from line to
// line, which is shorter within a cell.

#include <map>
#include <set>

#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "img.h"
#include "medians.h"

namespace decomp {

namespace {

struct Line {
    int top, bottom, centre, lowest;
    int64_t weight;
    Words words;

    int free = 0, gap = 0; // where a cut above it may lie
    bool certain = false;  // it stands below all words of the line above
    bool touches = false;  // but for the longest letters

    std::map<size_t, RECT> texts;    // by columns
    std::set<size_t> columns, above; // that it and the line above have words in
    int step = 0;                    // from the line above
    bool ruled = false;              // a ruling line parts it from the line above
    bool across = false;             // a word lies over the border of two columns
    bool onRight = false;            // it ends where the line above does and begins elsewhere: a sum, no wrapped text

    explicit Line(const RECT &r)
        : top(r.top), bottom(r.bottom), centre((r.top + r.bottom) / 2), lowest(r.bottom), weight(Width(r)), words{r}
    {
    }
    void add(const RECT &r)
    {
        const int64_t more = 2 * Width(r);
        const auto mean = [&](int a, int b) { return int(Quotient(a * weight + b * more, weight + more)); };
        centre = mean(centre, (r.top + r.bottom) / 2);
        top = mean(top, r.top);
        bottom = mean(bottom, r.bottom);
        lowest = std::max(lowest, r.bottom);
        weight += Width(r);
        words.push_back(r);
    }

    bool repeats() const { return columns.size() > 1 && columns == above; }
    bool repeats_most() const // a cell here and there may be empty; the second line of all cells has no name
    {
        constexpr size_t MOST = 75; // of a hundred columns
        if (repeats())
            return true;
        std::vector<size_t> both;
        std::set_intersection(columns.begin(), columns.end(), above.begin(), above.end(), std::back_inserter(both));
        return both.size() > 1 && both.front() == 0 &&
               100 * both.size() >= MOST * std::max(columns.size(), above.size());
    }
    bool begins_anew() const
    {
        return repeats() || across || !std::includes(above.begin(), above.end(), columns.begin(), columns.end());
    }
    bool is_name() const { return columns.size() == 1 && columns.contains(0); }
    bool has_name_and_figures() const // as the line above
    {
        return columns.contains(0) && above.contains(0) && std::min(columns.size(), above.size()) > 1;
    }
    bool ends_name() const // that began above, with the figures beside a later line of it
    {
        return above.size() == 1 && above.contains(0) && columns.size() > 1 && columns.contains(0);
    }
    bool is_below_head() const // that has no word for the names
    {
        return above.size() > 1 && !above.contains(0) && columns.contains(0) &&
               std::includes(columns.begin(), columns.end(), above.begin(), above.end());
    }
    bool is_inner() const { return columns.size() == 1 && !columns.contains(0); }
};

class Rows {
public:
    Rows(const Context &context, const Block &block, const std::vector<RECT> &words, const std::vector<ColumnGap> &gaps)
        : c_(context), b_(block), table_(*block.table), words_(words), gaps_(gaps),
          known_(KnownTable(context, block.rect))
    {
    }

    // Lines that overlap are only told apart when there are not more rows than lines.
    void split()
    {
        constexpr int MANY_RULED_ROWS = 4; // with as many, the first one is no head
        constexpr int MOST_ROWS = 11;      // tenths of the lines
        if (known_ && known_->kind == CELLS) {
            for (const int y : known_->rows)
                cut_at(y - b_.rect.top);
            return;
        }
        int32_t rows = 1;
        table_.GetNumRows(rows);
        openRow_ = find_open_row();
        if (is_grid(rows))
            return cut_figures();
        const bool mayBeBoxes = are_boxes(rows), hasGroups = mayBeBoxes && are_groups();
        const bool hasBoxes = is_form() || (mayBeBoxes && !hasGroups);
        rows += cut_records(); // also below the boxes of an invoice
        if (hasBoxes)
            return;
        if (const std::vector<int> known = RowsAroundFigures(b_, words_, gaps_); !known.empty()) {
            cut_below_groups(known.front());
            for (const int y : known)
                cut_at(y - b_.rect.top);
            return;
        }
        if (known_)
            rows += cut_below_groups(known_->rows.front()) + cut_at(known_->rows.front() - b_.rect.top);
        find_lines(known_ ? known_->rows.front() : hasGroups || rows >= MANY_RULED_ROWS ? 0 : end_of_head());
        compare_lines();
        std::erase_if(lines_, [this](const Line &line) { return records_.contains(ruled_row_of(line)); });
        keep_beginnings();
        for (const Line &line : lines_)
            rows += line.certain && cut(line);
        const int doubtful = int(std::count_if(
            lines_.begin(), lines_.end(), [this](const Line &line) { return !line.certain && place_for(line) >= 0; }));
        if (rows >= b_.lineCount || 10 * (rows + doubtful) > MOST_ROWS * b_.lineCount)
            return;
        for (const Line &line : lines_)
            if (!line.certain)
                cut(line);
    }

private:
    // Lines between all cells: the rows are those that they draw, however many lines of text stand in each.
    bool is_grid(int32_t rows)
    {
        constexpr int FEWEST_ROWS = 4, FEWEST_COLUMNS = 2;
        int32_t columns = 1;
        table_.GetNumColumns(columns);
        return columns >= FEWEST_COLUMNS && int(table_.Cells().size()) == rows * columns && openRow_ < 0 &&
               (rows >= FEWEST_ROWS || (rows > 1 && are_cards()));
    }

    // Lines that stand above the sums of a sheet part no rows: between two of them are several lines of figures, each with its
    // name. Where they do part rows, cells have one line beside others with more: a wrapped name, or figures above each other.
    void cut_figures()
    {
        constexpr size_t FEWEST = 4; // columns
        std::map<int, Words> parts;  // by the rows that ruling lines part
        for (const RECT &word : words_)
            parts[ruled_row_of(Line(word))].push_back(word);
        std::vector<PageRows> sheets;
        size_t others = 0;
        for (const auto &[top, words] : parts) {
            const std::vector<Column> columns = columns_of(words);
            const auto figures = std::count_if(columns.begin(), columns.end(), [&](const Column &column) {
                return column.count() > 1 && column.count() <= columns.front().count() && IsNumbers(c_, column);
            });
            if (columns.size() >= FEWEST && 3 * size_t(figures) >= 2 * columns.size())
                sheets.emplace_back(words, 0);
            else
                others += std::any_of(columns.begin(), columns.end(), [](const Column &k) { return k.count() > 1; });
        }
        if (others > sheets.size())
            return;
        for (const PageRows &lines : sheets)
            for (size_t line = 1; line < lines.count(); ++line)
                cut_at((lines[line - 1].rect.bottom + lines[line].rect.top) / 2 - b_.rect.top);
    }

    // As high as each other, and each with a text: below a head or above a sum stands a list, which is higher.
    bool are_cards() const
    {
        constexpr int FEWEST_LINES = 4; // with the white between them
        constexpr int ALIKE = 150;      // hundredths of the lowest
        const auto [least, most] =
            std::minmax_element(table_.Cells().begin(), table_.Cells().end(),
                                [](const auto &a, const auto &b) { return Height(a.rect) < Height(b.rect); });
        return Height(least->rect) >= FEWEST_LINES * b_.lineHeight &&
               100 * Height(most->rect) <= ALIKE * Height(least->rect) && !has_figures_above(b_.rect.bottom);
    }

    // The top of what lies below the last line, when that is much higher than any row between two; else -1. The lines part no
    // rows there, nor above the first one, unless upright lines part its cells.
    int find_open_row() const
    {
        constexpr int HIGHER = 2; // times
        const auto is_ruled = [&](int side) {
            return std::any_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
                return Near(rule.y, side, c_.yres / 10) && 2 * rule.length > Width(b_.rect) && rule.x < b_.rect.right &&
                       rule.x + rule.length > b_.rect.left;
            });
        };
        const int bottom = Height(b_.rect);
        const bool hasTopLine = is_ruled(b_.rect.top);
        int highest = 0, head = 0, top = bottom;
        for (const CELL_INFO &cell : table_.Cells())
            if (cell.rect.bottom == bottom)
                top = std::min(top, int(cell.rect.top));
            else if (int &height = cell.rect.top || cell.rect.left || hasTopLine ? highest : head;
                     height < Height(cell.rect))
                height = Height(cell.rect);
        if (!highest)
            highest = head;
        return !is_ruled(b_.rect.bottom) && highest && bottom - top > HIGHER * highest ? top : -1;
    }

    // A few boxes side by side, such as sender and receiver: an address stands in each, and below a head would be a list, which
    // has figures and is higher.
    bool are_boxes(int32_t rows) const
    {
        constexpr int MOST_ROWS = 3, MOST_LINES = 6; // of a box
        int first = 0, highest = 0;
        for (const CELL_INFO &cell : table_.Cells()) {
            highest = std::max(highest, int(Height(cell.rect)));
            first = cell.rect.top ? first : std::max(first, int(Height(cell.rect)));
        }
        return rows > 1 && rows <= MOST_ROWS && highest - first < b_.lineHeight / 2 && first > 2 * b_.lineHeight &&
               first < 2 * MOST_LINES * b_.lineHeight && !has_figures_above(b_.rect.bottom);
    }

    // Lines across the page only group the rows of a list: it goes on over them with the same step and in the same columns. Boxes
    // have room around their text, or lines beside it.
    bool are_groups()
    {
        constexpr int FARTHER = 110; // hundredths of the step within a group
        if (std::any_of(table_.Cells().begin(), table_.Cells().end(),
                        [](const CELL_INFO &cell) { return cell.rect.left > 0; }))
            return false;
        find_lines(0);
        compare_lines();
        const int usual = usual_step([](const Line &) { return true; });
        const bool goOn = std::all_of(lines_.begin(), lines_.end(), [&](const Line &line) {
            return line.repeats() && 100 * line.step <= FARTHER * usual;
        });
        lines_.clear();
        return goOn;
    }

    // The boxes of a form, each with its label and what was filled in below it: from row to row they have other widths. A list
    // below another table may have them, too, but takes most of the height, and no line parts its rows.
    bool is_form() const
    {
        constexpr int FEWEST_ROWS = 4, MOST_LINES = 6; // of a cell
        constexpr size_t FEWEST_KINDS = 3;             // of rows
        constexpr int MOST_ALIKE = 2;                  // thirds of the rows
        std::map<int, std::vector<int>> rows;          // left edges of the cells, by their tops
        for (const CELL_INFO &cell : table_.Cells()) {
            rows[cell.rect.top].push_back(cell.rect.left);
            if (2 * Height(cell.rect) > Height(b_.rect) && Height(cell.rect) > MOST_LINES * b_.lineHeight)
                return false;
        }
        std::map<std::vector<int>, int> kinds;
        int most = 0;
        for (auto &[top, edges] : rows) {
            std::sort(edges.begin(), edges.end());
            most = std::max(most, ++kinds[edges]);
        }
        return int(rows.size()) >= FEWEST_ROWS && kinds.size() >= FEWEST_KINDS &&
               3 * most < MOST_ALIKE * int(rows.size());
    }

    // Lists whose rows no lines part: each row has one line with words in all columns.
    int cut_records()
    {
        std::map<int, std::vector<Line>> parts; // words with white above and below, by the rows that ruling lines part
        for (const RECT &word : words_) {
            std::vector<Line> &part = parts[ruled_row_of(Line(word))];
            if (part.empty() || word.top > part.back().lowest) {
                Line next(word);
                next.free = part.empty() ? int(word.top) : part.back().lowest;
                next.gap = word.top - next.free;
                part.push_back(std::move(next));
            } else {
                part.back().add(word);
            }
        }
        int cuts = 0;
        for (auto &[top, lines] : parts)
            if (const std::vector<Line> records = records_of(lines); !records.empty()) {
                records_.insert(top);
                for (const Line &record : records)
                    cuts += cut(record);
            }
        return cuts;
    }

    // The lines that begin one; empty if these are none. On pages made for a screen, names go on while figures stand in the middle
    // beside them: there the white between two rows is wider than all white within them. Or lines tell more about the name above.
    std::vector<Line> records_of(std::vector<Line> &lines) const
    {
        constexpr size_t FEWEST_COLUMNS = 4;
        constexpr int WIDER = 140; // hundredths of the white within a row
        std::vector<int> white;
        size_t most = 0;
        for (Line &line : lines) {
            find_columns(line);
            most = std::max(most, line.columns.size());
            white.push_back(line.gap);
        }
        if (most < FEWEST_COLUMNS)
            return {};
        std::sort(white.begin(), white.end());
        const auto within =
            std::adjacent_find(white.begin() + 1, white.end(), [](int a, int b) { return 100 * b > WIDER * a; });
        const auto is_full = [&](const Line &line) { return line.columns.size() + 1 >= most; }; // but for one
        const auto is_known = [&](const Line &line) {
            return is_full(line) || line.is_inner();
        }; // no heading of a group
        if (within != white.end())
            if (std::vector<Line> rows = begun_by(lines, is_full, [&](const Line &line) { return line.gap > *within; });
                !rows.empty())
                return rows;
        return std::all_of(lines.begin(), lines.end(), is_known) ? begun_by(lines, is_full, is_full)
                                                                 : std::vector<Line>();
    }

    // Empty unless each row has one full line, and some have others.
    template <class IsFull, class Begins>
    static std::vector<Line> begun_by(const std::vector<Line> &lines, IsFull isFull, Begins begins)
    {
        constexpr size_t FEWEST = 3, FEWEST_OTHERS = 2; // a single line may belong to the text below
        std::vector<Line> rows;
        std::vector<int> full;
        for (const Line &line : lines) {
            if (rows.empty() || begins(line)) {
                rows.push_back(line);
                full.push_back(0);
            }
            full.back() += isFull(line);
        }
        const bool haveOne = std::all_of(full.begin(), full.end(), [](int count) { return count == 1; });
        return haveOne && rows.size() >= FEWEST && lines.size() >= rows.size() + FEWEST_OTHERS ? rows
                                                                                               : std::vector<Line>();
    }

    // The first row line in the upper third: what stands above it is a head, unless it holds rows of its own.
    int end_of_head()
    {
        constexpr int HIGHEST = 3; // a third of the table
        int32_t y = 0;
        table_.StartNextHSplitter();
        return table_.GetNextHSplitter(y) == ZOV_OK && HIGHEST * y < Height(b_.rect) &&
                       !has_figures_above(b_.rect.top + y, 1)
                   ? b_.rect.top + y
                   : 0;
    }

    // Names, and figures below each other beside them. Each column may begin with lines of its head.
    bool has_figures_above(int y, int heads = 0) const
    {
        Words above;
        std::copy_if(words_.begin(), words_.end(), std::back_inserter(above),
                     [y](const RECT &word) { return word.bottom <= y; });
        bool names = false, figures = false;
        for (const Column &column : columns_of(std::move(above)))
            if (column.count() > 1) {
                const Column rows(Words(column.lines.begin() + heads, column.lines.end()));
                (IsNumbers(c_, rows) ? figures : names) = true;
            }
        return names && figures;
    }

    std::vector<Column> columns_of(Words words) const
    {
        std::vector<Span> gaps;
        for (const ColumnGap &gap : gaps_)
            gaps.push_back({gap.left, gap.right});
        const PageRows rows(std::move(words), 0);
        std::vector<Column> columns;
        for (const Words &column : rows.columns(0, rows.count(), gaps))
            columns.emplace_back(column);
        return columns;
    }

    // A name over several columns has a line of its own below it, and no other cell ends there.
    int cut_below_groups(int endOfHead)
    {
        const int near = c_.yres / 15;
        int cuts = 0;
        for (const RuleLine &rule : c_.horizontalRules)
            if (rule.y < endOfHead - near && rule.x > b_.rect.left - near &&
                rule.x + rule.length < b_.rect.right + near)
                cuts += cut_at(rule.y - b_.rect.top);
        return cuts;
    }

    // Unless a row begins there.
    bool cut_at(int y)
    {
        const int near = c_.yres / 15;
        if (y < near || std::any_of(table_.Cells().begin(), table_.Cells().end(),
                                    [&](const CELL_INFO &cell) { return Near(cell.rect.top, y, near); }))
            return false;
        table_.EndSelection();
        return table_.SplitCells(0, y, 0, 0, nullptr, nullptr) == ZOV_OK;
    }

    void find_lines(int start)
    {
        // What is as low as both begins no line.
        constexpr int LOW = 20;        // a twentieth of an inch
        constexpr int LOW_IN_LINE = 7; // tenths of a line
        constexpr int LEAST_STEP = 8;  // tenths of a line
        int before = 0;
        for (const RECT &word : words_) {
            if (word.top < start)
                continue;
            if (lines_.empty()) {
                lines_.emplace_back(word);
                before = word.top;
                continue;
            }
            if (Height(word) < c_.yres / LOW && 10 * Height(word) <= LOW_IN_LINE * b_.lineHeight)
                continue;
            const Line &line = lines_.back();
            const bool certain = word.top >= line.bottom && word.top >= before + b_.lineHeight;
            before = word.top;
            const bool lower = 10 * (word.top - line.top) > LEAST_STEP * b_.lineHeight &&
                               (word.top > line.centre || (word.top + word.bottom) / 2 >= line.bottom);
            if (certain || lower) {
                Line next(word);
                next.certain = certain;
                next.touches = certain || is_close_print(line, word.top);
                next.free = std::min(next.touches ? line.bottom : line.lowest, int(word.top));
                next.gap = word.top - next.free;
                lines_.push_back(std::move(next));
            } else {
                lines_.back().add(word);
            }
        }
    }

    // Only the longest letters reach into the next line. The text of a column that stands lower than the others would be cut.
    bool is_close_print(Line line, int next) const
    {
        constexpr int LOWER = 4; // a quarter of a line
        find_columns(line);
        return line.lowest >= next && std::none_of(line.texts.begin(), line.texts.end(), [&](const auto &column) {
                   const RECT &text = column.second;
                   const int lower = std::min(text.top - line.top, text.bottom - line.bottom); // low letters are not
                   return text.bottom > next && LOWER * lower > b_.lineHeight;
               });
    }

    void compare_lines()
    {
        for (Line &line : lines_)
            find_columns(line);
        for (size_t i = 1; i < lines_.size(); ++i) {
            lines_[i].above = lines_[i - 1].columns;
            lines_[i].step = step_between(lines_[i - 1], lines_[i]);
            lines_[i].ruled = ruled_row_of(lines_[i]) != ruled_row_of(lines_[i - 1]);
            lines_[i].onRight = stand_on_right(lines_[i - 1], lines_[i]);
        }
        if (!lines_.empty())
            lines_.erase(lines_.begin()); // nothing to cut above the first
        even_steps();
    }

    void find_columns(Line &line) const
    {
        const std::vector<int> borders = borders_at(line.centre);
        const auto column_at = [&](int x) {
            return size_t(std::count_if(borders.begin(), borders.end(), [x](int border) { return border < x; }));
        };
        for (const RECT &word : line.words) {
            RECT &text = line.texts[column_at((word.left + word.right) / 2)];
            text = Hull(text, word);
            line.across |= column_at(word.left) != column_at(word.right);
        }
        for (const auto &[column, text] : line.texts)
            line.columns.insert(column);
    }

    // Of its columns, in gaps and on ruling lines.
    std::vector<int> borders_at(int y) const
    {
        std::vector<int> borders;
        for (const ColumnGap &gap : gaps_)
            borders.push_back((gap.left + gap.right) / 2);
        for (const CELL_INFO &cell : table_.Cells())
            if (const int x = b_.rect.left + cell.rect.left;
                cell.rect.left > 0 && cell.rect.top <= y - b_.rect.top && y - b_.rect.top < cell.rect.bottom &&
                std::none_of(gaps_.begin(), gaps_.end(),
                             [x](const ColumnGap &gap) { return gap.left <= x && x <= gap.right; }))
                borders.push_back(x);
        return borders;
    }

    // In the columns that both have words in: the page may hang a little askew.
    static int step_between(const Line &above, const Line &line)
    {
        std::vector<int> steps;
        for (const auto &[column, text] : line.texts)
            if (const auto same = above.texts.find(column); same != above.texts.end())
                steps.push_back((text.top + text.bottom - same->second.top - same->second.bottom) / 2);
        return steps.empty() ? line.centre - above.centre : median(steps);
    }

    bool stand_on_right(const Line &above, const Line &line) const
    {
        constexpr int INDENTED = 85; // hundredths of a full line that the first of a paragraph has at least
        if (above.texts.empty() || line.texts.empty())
            return false;
        const RECT &a = above.texts.rbegin()->second, &b = line.texts.rbegin()->second;
        return Near(a.right, b.right, b_.lineHeight / 4) &&
               100 * std::min(Width(a), Width(b)) < INDENTED * std::max(Width(a), Width(b));
    }

    // The top of a line's row, from the cells that ruling lines left.
    int ruled_row_of(const Line &line) const
    {
        const int y = line.centre - b_.rect.top;
        for (const CELL_INFO &cell : table_.Cells())
            if (cell.rect.left == 0 && cell.rect.top <= y && y < cell.rect.bottom)
                return cell.rect.top;
        return -1;
    }

    bool stands_below_lines(const Line &line) const { return openRow_ >= 0 && ruled_row_of(line) == openRow_; }

    // Letters that reach below the line make a step longer or shorter by a tenth. Lines in the same columns below lines in the
    // same columns stand alike.
    void even_steps()
    {
        constexpr int UNEVEN = 10; // a tenth of the usual step
        std::map<std::pair<std::set<size_t>, std::set<size_t>>, std::vector<int>> alike;
        for (const Line &line : lines_)
            if (!line.ruled)
                alike[{line.columns, line.above}].push_back(line.step);
        for (Line &line : lines_)
            if (const int usual = median(alike[{line.columns, line.above}]);
                UNEVEN * std::abs(line.step - usual) < usual)
                line.step = usual;
    }

    // What is usual in this table.
    struct Usual {
        bool ruledRows;    // ruling lines part them
        bool notes;        // stand below names
        bool namesOfLines; // "Monday" above "3 May"
        // Steps from line to line, 0 where there are none:
        int ofRows, ofRuled; // to a line that begins anew, or behind a ruling line
        int ofFigures;       // beside names
        int ofWrapped;       // that are shorter than those of rows
        int ofCells;         // within a cell beside the names
    };
    static constexpr int OF_ROWS = 88; // per cent of the step from row to row: lines of a cell are closer

    static bool is_closer(const Line &line, int percent, int step) { return 100 * line.step <= percent * step; }

    Usual find_usual() const
    {
        Usual u{};
        u.ruledRows = rules_part_rows() && (!known_ || rules_part_most());
        u.notes = has_notes_below_names();
        u.ofRows = usual_step([](const Line &line) { return line.begins_anew(); });
        u.ofRuled = usual_step([](const Line &) { return true; }, true);
        u.ofFigures = step_of_figures();
        u.ofWrapped =
            usual_step([&](const Line &line) { return !line.begins_anew() && is_closer(line, OF_ROWS, u.ofRows); });
        u.ofCells = usual_step([](const Line &line) { return line.is_inner() && line.columns == line.above; });
        u.namesOfLines = have_names_of_lines(u.ofCells);
        return u;
    }

    // Only lines that begin a row stay.
    void keep_beginnings()
    {
        usual_ = find_usual();
        int before = 0; // step of the line above, when that goes on
        std::erase_if(lines_, [&](const Line &line) {
            const bool on = goes_on(line, before);
            before = on ? line.step : 0;
            return on;
        });
    }

    bool goes_on(const Line &line, int before) const
    {
        if (line.ruled)
            return false;
        if (usual_.ruledRows && !stands_below_lines(line))
            return goes_on_between_rules(line);
        if (known_ && !usual_.ruledRows && !line.is_name())
            return line.ends_name() && is_closer(line, OF_ROWS, usual_.ofFigures);
        return goes_on_in_cells(line, before);
    }

    // Another line would fit in above it, or nearly so where those that are ruled apart are no farther from each other.
    bool stands_apart(const Line &line) const
    {
        constexpr int LINE_BETWEEN = 12, NEARLY = 8; // tenths of a line
        return 10 * line.gap >= (line.step < usual_.ofRuled || !usual_.ofRuled ? LINE_BETWEEN : NEARLY) * b_.lineHeight;
    }

    // Lines part the rows, and what stands between two of them is one row. But a name as far from the line above as rows are from
    // each other is a heading, with a line below it.
    bool goes_on_between_rules(const Line &line) const
    {
        if (!stands_apart(line))
            return !line.is_below_head() || ruled_row_of(line) != 0;
        return line.is_name() && (!usual_.ofRows || is_closer(line, OF_ROWS, std::max(usual_.ofRows, usual_.ofRuled)));
    }

    // No lines part the rows: steps within a cell are shorter, and as long as each other.
    bool goes_on_in_cells(const Line &line, int before) const
    {
        constexpr int ALL_WRAPPED = 50; // per cent of the step from row to row, where all cells go on at once
        constexpr int AS_BEFORE = 125;  // of the last step within the cell
        constexpr int AS_INNER = 115, AS_USUAL = 105; // of the usual step of such lines, of any other
        if (line.onRight && line.columns == line.above)
            return false;
        if (line.begins_anew()) // all cells may be wrapped at once
            return line.repeats() && !line.onRight &&
                   (is_closer(line, ALL_WRAPPED, usual_.ofRows) || is_closer(line, AS_USUAL, usual_.ofWrapped) ||
                    (usual_.namesOfLines && is_closer(line, AS_INNER, usual_.ofCells)));
        if (before && line.columns == line.above)
            return is_closer(line, AS_BEFORE, before);
        if (line.is_inner())
            return !stands_apart(line) && (usual_.ofCells ? is_closer(line, AS_INNER, usual_.ofCells)
                                                          : is_closer(line, AS_USUAL, usual_.ofRows));
        return !usual_.notes && is_closer(line, OF_ROWS, usual_.ofRows);
    }

    // Where many names have two lines with their figures between, those that ruling lines part may follow each other sooner.
    int step_of_figures() const
    {
        const int free = usual_step([](const Line &line) { return line.has_name_and_figures(); });
        const int ruled = usual_step([](const Line &) { return true; }, true);
        return free && ruled ? std::min(free, ruled) : free;
    }

    template <class Is>
    int usual_step(Is is, bool ruled = false) const
    {
        std::vector<int> steps;
        for (const Line &line : lines_)
            if (line.ruled == ruled && is(line))
                steps.push_back(line.step);
        return median(steps);
    }

    // Of the lines that stand between two ruling lines few repeat most columns of the one above where cells are wrapped: 33 of
    // a hundred at most on known pages, and 50 or more where ruling lines only group the rows.
    bool rules_part_rows() const
    {
        constexpr size_t FEWEST_RULED = 2;  // lines
        constexpr size_t MOST_REPEATED = 2; // fifths of the others
        size_t ruled = 0, others = 0, repeated = 0;
        for (const Line &line : lines_) {
            if (stands_below_lines(line))
                continue;
            ruled += line.ruled;
            others += !line.ruled;
            repeated += !line.ruled && line.repeats_most() && 2 * line.columns.size() > gaps_.size() + 1;
        }
        return ruled >= FEWEST_RULED && 5 * repeated < MOST_REPEATED * others;
    }

    // Others lie above and below the sums alone.
    bool rules_part_most() const
    {
        return 2 * std::count_if(lines_.begin(), lines_.end(), [](const Line &line) { return line.ruled; }) >
               std::ssize(lines_);
    }

    // On a menu most names have a line below them that tells more, and the price stands beside the name. With more columns, as
    // on an invoice, the line belongs to the row.
    bool has_notes_below_names() const
    {
        constexpr int WITH_NOTES = 3;      // a third of the lines
        constexpr size_t MOST_COLUMNS = 2; // names and prices
        const auto lone = std::count_if(lines_.begin(), lines_.end(), [](const Line &line) { return line.is_name(); });
        return WITH_NOTES * lone > std::ssize(lines_) && gaps_.size() < MOST_COLUMNS;
    }

    // "Monday" stands above "3 May", and what happens then beside both: in each row, the first two lines fill both columns, and
    // the rows stand farther apart than their lines.
    bool have_names_of_lines(int ofCells) const
    {
        constexpr int SAME = 115, FARTHER = 125; // per cent of the step within a cell
        constexpr int FEWEST = 3;                // rows
        int rows = 0, second = 0;
        for (const Line &line : lines_) {
            rows += line.begins_anew() && !line.repeats() && 100 * line.step > FARTHER * ofCells;
            second += line.repeats() && 100 * line.step <= SAME * ofCells;
        }
        return ofCells && gaps_.size() == 1 && rows + 1 >= FEWEST && second >= rows;
    }

    // The middle of the free space for a cut above a line; -1 when there is none. Where the letters of two rows touch, or reach
    // into each other because the page slopes, it is a single pixel high.
    int place_for(const Line &line) const
    {
        constexpr int FROM_BORDER = 16; // a sixteenth of an inch
        const int y = line.free - b_.rect.top, end = y + line.gap, margin = c_.yres / FROM_BORDER;
        const bool mayTouch = line.certain || (line.touches && line.repeats_most());
        for (const CELL_INFO &cell : table_.Cells()) {
            const RECT &r = cell.rect;
            if (r.left > 0 || y < r.top || y >= r.bottom)
                continue;
            const int first = std::max(y, r.top + margin), last = std::min(end, r.bottom - margin);
            return first < last + mayTouch && end < r.bottom ? (first + last) / 2 : -1;
        }
        return -1;
    }

    bool cut(const Line &line)
    {
        const int place = place_for(line);
        table_.EndSelection();
        return place >= 0 && table_.SplitCells(0, place, 0, 0, nullptr, nullptr) == ZOV_OK;
    }

    const Context &c_;
    const Block &b_;
    CTable &table_;
    const std::vector<RECT> &words_;
    const std::vector<ColumnGap> &gaps_;
    const KnownArea *const known_; // of a statement each line with figures begins a row
    std::vector<Line> lines_;
    Usual usual_{};
    int openRow_ = -1;
    std::set<int> records_; // tops of what ruling lines leave, where the rows are known
};

} // namespace

void SplitTableRows(const Context &c, const Block &b, const std::vector<RECT> &words,
                    const std::vector<ColumnGap> &gaps)
{
    Rows(c, b, words, gaps).split();
}

} // namespace decomp
