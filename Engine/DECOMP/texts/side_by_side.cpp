// Text set side by side in one block: two addresses, the authors of a paper, notices, the columns of an index.
//
// The longest run of rows that leave gaps free makes columns; what stands above and below it is looked at in turn. Whether they
// are texts or a table, columns/table_or_texts.cpp tells.
#include <climits>
#include <functional>

#include "DECOMP/columns/columns.h"
#include "DECOMP/ink/ink.h"
#include "DECOMP/texts/texts.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int LOWEST_LETTER = 20; // a twentieth of an inch; lower print is taken for as high

class Sides {
public:
    Sides(const Context &c, const Block &b)
        : c_(c), words_(c.words.in(b.rect)), height_(std::max(UsualHeight(words_), c.yres / LOWEST_LETTER)),
          rows_(c.words.rows_of(words_))
    {
    }

    std::vector<RECT> parts()
    {
        const std::vector<RECT> found = columns();
        return found.empty() && !isGrid_ ? far_apart() : found;
    }

    std::vector<RECT> columns()
    {
        add_parts(0, rows_.count());
        return divided_ ? std::move(parts_) : std::vector<RECT>();
    }

private:
    struct Run {
        size_t start = 0, end = 0; // rows
        std::vector<Span> gaps;
    };

    // Half an inch of white goes through the few lines of a text: a name in large print beside an address, a heading and a remark.
    std::vector<RECT> far_apart() const
    {
        constexpr size_t MOST_ROWS = 12; // more are a table
        if (rows_.count() > MOST_ROWS)
            return {};
        Words words = words_;
        std::sort(words.begin(), words.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        Span widest = {0, c_.xres / 2};
        int end = words.empty() ? 0 : words.front().left; // of the words so far
        for (const RECT &word : words) {
            if (word.left - end > widest.width())
                widest = {end, word.left};
            end = std::max(end, int(word.right));
        }
        if (!widest.left)
            return {};
        const auto behind =
            std::partition(words.begin(), words.end(), [&](const RECT &r) { return r.left < widest.right; });
        const Words left(words.begin(), behind), right(behind, words.end());
        return ReadApart(c_, left, right) ? std::vector<RECT>{HullOf(left), HullOf(right)} : std::vector<RECT>();
    }

    void add_parts(size_t from, size_t to)
    {
        const Run run = best_run(from, to);
        if (run.gaps.empty() || !add_run(run, from, to))
            add_whole(from, to);
    }

    void add_whole(size_t from, size_t to)
    {
        if (const RECT all = rows_.area(from, to); !Empty(all))
            parts_.push_back(all);
    }

    // False when the rows are to be read line by line.
    bool add_run(Run run, size_t from, size_t to)
    {
        std::vector<Column> columns = columns_of(run);
        ColumnKind kind = KindOf(c_, columns);
        if (kind == ColumnKind::Table && (keep_widest_gap(run) || join_labels(run, columns))) {
            columns = columns_of(run);
            kind = KindOf(c_, columns);
        } else if (kind != ColumnKind::Table && join_labels(run, columns)) {
            columns = columns_of(run);
        }
        if (kind == ColumnKind::Table) {
            isGrid_ |= columns.size() > 3;
            return false;
        }
        add_whole_or_parts(from, run.start);
        const size_t band = kind == ColumnKind::Blocks ? end_of_band(run) : run.end;
        if (band < run.end) {
            add_parts(run.start, band);
            add_parts(band, run.end);
        } else {
            for (const Column &column : columns)
                parts_.push_back(column.rect);
            divided_ = true;
        }
        add_whole_or_parts(run.end, to);
        return true;
    }

    std::vector<Column> columns_of(const Run &run) const
    {
        const std::vector<Words> words = rows_.columns(run.start, run.end, run.gaps);
        return {words.begin(), words.end()};
    }

    // An address may stand beside a small table: names and values of an invoice. The gap between the two is much wider
    // than those of the table.
    bool keep_widest_gap(Run &run) const
    {
        constexpr int MUCH_WIDER = 250; // hundredths of the next one, and an inch at least
        std::vector<Span> gaps = run.gaps;
        std::sort(gaps.begin(), gaps.end(), [](const Span &a, const Span &b) { return a.width() > b.width(); });
        if (gaps.size() < 2 || gaps[0].width() < c_.xres || 100 * gaps[0].width() < MUCH_WIDER * gaps[1].width())
            return false;
        run.gaps = {gaps[0]};
        return true;
    }

    // Beside an address, labels stay with their values: they stand closer together than the two texts do.
    bool join_labels(Run &run, const std::vector<Column> &columns) const
    {
        const size_t count = run.gaps.size();
        int widest = 0;
        for (const Span &gap : run.gaps)
            widest = std::max(widest, gap.width());
        for (size_t k = count; k--;)
            if (2 * run.gaps[k].width() < widest && AreLabels(c_, columns[k], columns[k + 1]))
                run.gaps.erase(run.gaps.begin() + ptrdiff_t(k));
        return run.gaps.size() < count;
    }

    void add_whole_or_parts(size_t from, size_t to)
    {
        if (from < to)
            add_parts(from, to);
    }

    // ---- runs ----

    int least_gap() const // a space is none
    {
        constexpr int SPACE = 80; // hundredths of a letter's height
        return std::max((SPACE * height_ + 99) / 100, c_.words.least_gutter());
    }

    std::vector<Span> free_of(const std::vector<Span> &gaps, size_t row) const
    {
        return FreeOf(gaps, rows_[row].fields, least_gap());
    }

    // Rows on which two lines and more stand on either side of each gap; the more rows and gaps the better.
    Run best_run(size_t from, size_t to) const
    {
        Run best;
        for (size_t start = from; start < to; ++start) {
            std::vector<Span> gaps = free_of({{0, c_.pageWidth}}, start);
            for (size_t end = start + 1; end < to; ++end) {
                gaps = free_of(gaps, end);
                Run run = {start, end + 1, gaps};
                std::erase_if(run.gaps, [&](const Span &gap) { return !divides(gap, run); });
                if (run.gaps.size() * (run.end - run.start) > best.gaps.size() * (best.end - best.start))
                    best = std::move(run);
                if (gaps.size() < 3) // before the first word and behind the last
                    break;
            }
        }
        trim(best);
        return best;
    }

    // Over a few rows, spaces may fall below each other.
    bool divides(const Span &gap, const Run &run) const
    {
        constexpr size_t MANY_ROWS = 6;
        constexpr int WIDE = 150;      // hundredths of a letter's height
        constexpr size_t FEW_ROWS = 3; // of which two have text on both sides
        if (run.end - run.start < MANY_ROWS && 100 * gap.width() < WIDE * height_)
            return false;
        int left = 0, right = 0, both = 0;
        for (size_t r = run.start; r < run.end; ++r) {
            left += rows_[r].rect.left < gap.left;
            right += rows_[r].rect.right > gap.right;
            both += rows_[r].stands_on_both_sides(gap);
        }
        return left > 1 && right > 1 && (both > 1 || run.end - run.start > FEW_ROWS);
    }

    int step(size_t row) const { return rows_[row].rect.top - rows_[row - 1].rect.top; }

    int usual_step(const Run &run) const
    {
        std::vector<int> steps;
        for (size_t r = run.start + 1; r < run.end; ++r)
            steps.push_back(step(r));
        return median(steps);
    }

    // A short line at the end of the paragraph above leaves the gaps free as well.
    void trim(Run &run) const
    {
        constexpr size_t FEWEST_ROWS = 2;
        constexpr int OF_STEP = 125; // hundredths of the usual one; a paragraph above stands farther away
        if (run.gaps.empty())
            return;
        const int most = usual_step(run) * OF_STEP / 100;
        const auto inOneColumn = [&](size_t r) {
            return std::all_of(run.gaps.begin(), run.gaps.end(), [&](const Span &gap) {
                return rows_[r].rect.right <= gap.left || rows_[r].rect.left >= gap.right;
            });
        };
        run.start = below_middle(run);
        while (run.end - run.start > FEWEST_ROWS && inOneColumn(run.start) && step(run.start + 1) > most)
            ++run.start;
        while (run.end - run.start > FEWEST_ROWS && inOneColumn(run.end - 1) && step(run.end - 1) > most)
            --run.end;
    }

    // The last line of a certificate stands in the middle, farther above the signatures than their lines from each other. One of
    // these stands below it: a name above two addresses stays with them.
    size_t below_middle(const Run &run) const
    {
        constexpr int FARTHER = 2; // times
        const size_t next = run.start + 1;
        const auto in_middle = [&](const Span &field) {
            return field.left >= run.gaps.front().right && field.right <= run.gaps.back().left;
        };
        const auto &first = rows_[run.start].fields, &below = rows_[next].fields;
        return next + 1 < run.end && step(next) > FARTHER * step(next + 1) &&
                       std::all_of(first.begin(), first.end(), in_middle) &&
                       std::any_of(below.begin(), below.end(), in_middle)
                   ? next
                   : run.start;
    }

    // Where the blocks of a few lines end that others stand below.
    size_t end_of_band(const Run &run) const
    {
        constexpr size_t FEWEST_ROWS = 2;
        constexpr int OF_STEP = 140; // hundredths of the usual one
        const int most = usual_step(run) * OF_STEP / 100;
        size_t row = run.start + FEWEST_ROWS;
        while (row + 1 < run.end && step(row) <= most)
            ++row;
        return row + 1 < run.end ? row : run.end;
    }

    const Context &c_;
    const Words words_;
    const int height_; // of a usual one
    const PageRows rows_;
    std::vector<RECT> parts_;
    bool divided_ = false;
    bool isGrid_ = false; // a table with two columns and more on either side of any white
};

} // namespace

std::vector<RECT> PartsSideBySide(const Context &c, const Block &b) { return Sides(c, b).parts(); }

std::vector<RECT> ColumnsSideBySide(const Context &c, const Block &b) { return Sides(c, b).columns(); }

} // namespace decomp
