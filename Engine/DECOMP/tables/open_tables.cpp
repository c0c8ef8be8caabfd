// Tables without upright lines: ruling lines of one length below each other, with rows between them.
//
// They are found before the page is cut into blocks. A step that sees only blocks takes the head for the end of the text
// above, a numbered first column for a list, and prose below for further rows.
#include "DECOMP/columns/columns.h"
#include "DECOMP/tables/table_parts.h"
#include "DECOMP/tables/tables.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr size_t FEWEST_RULES = 2, FEWEST_ROWS = 3;

class OpenTables {
public:
    explicit OpenTables(const Context &c) : c_(c)
    {
        for (const RuleLine &rule : c.horizontalRules)
            if (rule.length >= c.xres && !is_edge_of_band(rule))
                rules_.push_back(
                    {rule.x, std::min(rule.y1, rule.y2), rule.x + rule.length, std::max(rule.y1, rule.y2)});
        std::sort(rules_.begin(), rules_.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    }

    std::vector<RECT> find()
    {
        std::vector<bool> taken(rules_.size());
        for (size_t first = 0; first < rules_.size(); ++first) {
            stop_point();
            if (taken[first])
                continue;
            std::vector<RECT> stack = {rules_[first]};
            for (size_t next = first + 1; next < rules_.size(); ++next) {
                const bool goesOn = same_ends(stack.back(), rules_[next]);
                if (!goesOn && !reaches_over(rules_[next], stack.back()))
                    continue;
                if (!goesOn || !holds_its_words(Bounds(stack.back(), rules_[next])))
                    break;
                stack.push_back(rules_[next]);
                taken[next] = true;
            }
            add(stack);
        }
        return tables_;
    }

private:
    // Bands at the head and the foot of a page that was designed on a screen go from one side of the sheet to the other.
    bool is_edge_of_band(const RuleLine &rule) const
    {
        constexpr int NEAR = 10; // a tenth of an inch
        const int near = c_.xres / NEAR;
        return rule.x < near && rule.x + rule.length > c_.pageWidth - near;
    }

    // On a page that hangs askew, each begins a little beside the one above.
    int slack(const RECT &a, const RECT &b) const
    {
        constexpr int ASKEW = 50; // a fiftieth of the way down
        return c_.xres / 20 + std::abs(a.top - b.top) / ASKEW;
    }

    // Words may hang out over the ends of the lines by as much.
    int overhang() const { return c_.xres / 15; }

    bool same_ends(const RECT &a, const RECT &b) const
    {
        return Near(a.left, b.left, slack(a, b)) && Near(a.right, b.right, slack(a, b));
    }

    // A line of another table: what stood above it beside an address, as the number of an invoice, is a table of its own.
    bool reaches_over(const RECT &rule, const RECT &last) const
    {
        return OverlapAcross(rule, last) &&
               (rule.left < last.left - slack(rule, last) || rule.right > last.right + slack(rule, last));
    }

    // No word reaches over an end of the lines; a sign may hang out.
    bool holds_its_words(const RECT &area) const
    {
        const int near = overhang();
        bool holds = true;
        c_.words.each_between(area.top, area.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            return holds = (r.left > area.left - near && r.right < area.right + near) || r.right <= area.left ||
                           r.left >= area.right;
        });
        return holds;
    }

    struct Rows {
        PageRows rows;             // with those above and below
        size_t first = 0, end = 0; // between the lines
        int step = 0;              // usual room between two rows
    };

    Rows rows_of(const RECT &area) const
    {
        Rows found;
        found.rows = c_.words.rows_of(c_.words.in({area.left - overhang(), 0, area.right + overhang(), c_.pageHeight}));
        for (size_t r = 0; r < found.rows.count(); ++r) {
            found.first += found.rows.middle(r) < area.top;
            found.end += found.rows.middle(r) < area.bottom;
        }
        std::vector<int> steps;
        for (size_t r = found.first + 1; r < found.end; ++r)
            steps.push_back(found.rows.white_above(r));
        found.step = median(steps);
        return found;
    }

    // The last line lies at the foot of the page, or is the upper side of a frame.
    bool ends_above_last(const std::vector<RECT> &stack, int row) const
    {
        const int last = stack.back().top, before = stack[stack.size() - 2].top;
        const int doubleLine = c_.yres / 15; // high at most
        return last - row > c_.yres || (stack.size() > FEWEST_RULES && row < before && last - before > doubleLine);
    }

    // A row without columns, apart from the one above, with other columns above it than below.
    bool parts_columns(const Rows &all, size_t r) const
    {
        constexpr int APART = 125; // hundredths of the usual room between two rows
        return all.rows[r].fields.size() <= 1 && 100 * all.rows.white_above(r) >= APART * all.step &&
               !have_same_gaps(gaps_of(all, all.first, r), gaps_of(all, r + 1, all.end));
    }

    // The head of a table follows, with a line below it, or the row is much nearer to what follows, as in a notice in a frame.
    static bool is_title(const Rows &all, size_t r, const std::vector<RECT> &rulesBelow)
    {
        constexpr size_t HEAD_ROWS = 3; // from the title to the line at most
        constexpr int NEARER = 3;       // times
        return (rulesBelow.size() >= FEWEST_RULES && r + HEAD_ROWS < all.end &&
                rulesBelow.front().top < all.rows[r + HEAD_ROWS].rect.top) ||
               all.rows.white_above(r) > NEARER * all.rows.white_above(r + 1);
    }

    // As contents have them around their links: a line of words in each, and nothing between two.
    static bool are_frames(const std::vector<RECT> &stack, const Rows &all)
    {
        for (size_t i = 0; i + 1 < stack.size(); ++i) {
            const auto between = std::count_if(all.rows.begin(), all.rows.end(), [&](const Row &row) {
                const int middle = (row.rect.top + row.rect.bottom) / 2;
                return middle > stack[i].top && middle < stack[i + 1].top;
            });
            if (size_t(between) != (i + 1) % 2)
                return false;
        }
        return stack.size() % 2 == 0;
    }

    // Another table may begin below, with its title and other columns.
    void add(const std::vector<RECT> &stack)
    {
        const int paleLine = c_.yres / 60; // what is left of it would be read
        if (stack.size() < FEWEST_RULES)
            return;
        RECT area = Bounds(stack.front(), stack.back());
        area.top = stack.front().bottom + paleLine;
        area.bottom = stack.back().top - paleLine;
        const Rows all = rows_of(area);
        if (all.end > all.first && ends_above_last(stack, all.rows[all.end - 1].rect.bottom)) {
            add({stack.begin(), stack.end() - 1});
            return;
        }
        for (size_t r = all.first + 1; r + 1 < all.end; ++r) {
            const auto below = std::find_if(stack.begin(), stack.end(),
                                            [&](const RECT &rule) { return rule.top > all.rows[r].rect.top; });
            if (below == stack.begin() || below == stack.end()) // a large word reaches over the lines
                continue;
            if (all.rows.white_above(r) > c_.yres ||
                (parts_columns(all, r) && is_title(all, r, {below, stack.end()}))) {
                add({stack.begin(), below});
                add({below, stack.end()});
                return;
            }
        }
        if (!AlleyAcross(c_, area) && !are_frames(stack, all) && is_table(all, area) && !cuts_known_rows(area) &&
            !are_over_sums(area))
            tables_.push_back(area);
    }

    // They reach over the figures alone, and the names of the rows stand before them.
    bool are_over_sums(const RECT &area) const
    {
        constexpr int LEVEL = 70; // of a hundred rows
        constexpr int TALL = 70;  // of a hundred letters: thin digits come in pieces, and of words half are at most
        int left = 0;             // of the column of text that they stand in
        for (const Alley &alley : c_.alleys)
            if (OverlapDown(alley.rect, area) && alley.rect.right < area.left + overhang())
                left = std::max(left, int(alley.rect.right));
        const Column figures(c_.words.in(area)), names(c_.words.in({left, area.top, area.left, area.bottom}));
        const LetterCount letters = CountLetters(c_, figures);
        return names.count() && 100 * letters.tall > TALL * letters.letters &&
               EvenLines(figures.lines, names.lines) > LEVEL;
    }

    // The lines around the addresses of an invoice end where those of its table do. Rows of totals are narrower.
    bool cuts_known_rows(const RECT &area) const
    {
        constexpr int WIDER = 150; // hundredths of the rows' width
        const int near = c_.yres / 3;
        const RECT around = Widened(area, 0, near);
        return std::ranges::any_of(AreasOf(c_, READ_ACROSS), [&](const RECT &rows) {
            return Overlap(rows, area) && WIDER * Width(rows) > 100 * Width(area) &&
                   (rows.top < around.top || rows.bottom > around.bottom);
        });
    }

    static bool have_same_gaps(const std::vector<Span> &a, const std::vector<Span> &b)
    {
        return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](const Span &x, const Span &y) {
                   return x.left < y.right && y.left < x.right;
               });
    }

    // Grows over a head without a line above it and a sum without one below.
    bool is_table(const Rows &all, RECT &area) const
    {
        constexpr size_t FEWEST_BETWEEN = 2; // lines: a single one may be the head of a page with columns
        constexpr int MARGIN = 5;            // eighths of the usual room between two rows
        if (all.end < all.first + FEWEST_BETWEEN)
            return false;
        const std::vector<Span> gaps = gaps_of(all, all.first, all.end);
        if (gaps.empty() || has_leaders(all))
            return false;
        const size_t first = end_of_table(all, gaps, area, false), end = end_of_table(all, gaps, area, true);
        if (end < first + FEWEST_ROWS)
            return false;
        const RECT found = all.rows.area(first, end);
        area.left = std::min(area.left, found.left);
        area.right = std::max(area.right, found.right);
        const int margin = std::max(c_.yres / 50, all.step * MARGIN / 8); // a pale line may lie there
        if (first < all.first)
            area.top =
                std::max(all.rows[first].rect.top - margin, first ? int(all.rows[first - 1].rect.bottom) + 1 : 0);
        if (end > all.end)
            area.bottom = above_next_line(all.rows[end - 1].rect, all.rows[end - 1].rect.bottom + margin);
        return true;
    }

    // A line that is cut is read on neither side.
    int above_next_line(const RECT &row, int bottom) const
    {
        c_.words.each_between(row.bottom, bottom, [&](const PageWord &word) {
            if (word.rect.top + word.rect.bottom > 2 * row.bottom && OverlapAcross(word.rect, row))
                bottom = std::min(bottom, int(word.rect.top) - 1);
            return true;
        });
        return bottom;
    }

    // Above or below the lines, as far as rows stand close to each other and leave the gaps free; the last has several
    // fields. Words over a paragraph that begins there are nearer to it, unless they fill the columns as a head does.
    size_t end_of_table(const Rows &all, const std::vector<Span> &gaps, const RECT &area, bool below) const
    {
        constexpr int LETTERS = 2; // heights of a letter that rows may stand apart
        constexpr int STEPS = 150; // and hundredths of the usual room between them
        const auto &rows = all.rows;
        const size_t start = below ? all.end : all.first, count = below ? rows.count() - start : start;
        const auto row = [&](size_t i) -> const Row & { return rows[below ? start + i : start - 1 - i]; };
        const auto fits = [&](size_t i) { return 2 * FreeOf(gaps, row(i).fields, 1).size() >= gaps.size(); };
        const auto leaves_free = [&](size_t i) { return FreeOf(gaps, row(i).fields, 1).size() == gaps.size(); };
        const auto fills = [&](size_t i) {
            return gaps.size() > 1 && row(i).fields.size() >= gaps.size() && leaves_free(i);
        };
        const auto room = [&](size_t i) { // between a row and what lies before it
            const int edge = i       ? (below ? row(i - 1).rect.bottom : row(i - 1).rect.top)
                             : below ? area.bottom
                                     : area.top;
            return below ? row(i).rect.top - edge : edge - row(i).rect.bottom;
        };
        const int most = std::max(LETTERS * c_.words.height(), all.step * STEPS / 100);
        const auto leads_to_other_table = [&](size_t i) { // a heading
            return row(i).fields.size() == 1 && row(i).fields[0].left < gaps[0].left && i + 1 < count &&
                   !leaves_free(i + 1);
        };
        size_t taken = 0;
        for (size_t i = 0; i < count && room(i) < most && fits(i) && !leads_to_other_table(i); ++i)
            if (row(i).fields.size() > 1 && (i + 1 == count || fits(i + 1) || room(i + 1) >= room(i) || fills(i)))
                taken = i + 1;
        return below ? start + taken : start - taken;
    }

    // Contents, with their page numbers.
    bool has_leaders(const Rows &all) const
    {
        constexpr int MOST = 20; // of a hundred rows of a table
        const auto led = std::count_if(
            all.rows.begin() + ptrdiff_t(all.first), all.rows.begin() + ptrdiff_t(all.end), [&](const Row &row) {
                const std::vector<Span> gaps = row.gaps(c_.words.height());
                return std::any_of(gaps.begin(), gaps.end(), [&](const Span &gap) {
                    return HasLeader(c_, {gap.left, row.rect.top, gap.right, row.rect.bottom});
                });
            });
        return 100 * led > MOST * ptrdiff_t(all.end - all.first);
    }

    std::vector<Span> gaps_of(const Rows &all, size_t first, size_t end) const
    {
        constexpr int WITH_BOTH_SIDES = 50; // of a hundred rows
        return all.rows.free_gaps(first, end, c_.words.height() / 2, WITH_BOTH_SIDES);
    }

    const Context &c_;
    std::vector<RECT> rules_; // from top to bottom
    std::vector<RECT> tables_;
};

} // namespace

void FindOpenTables(Context &c)
{
    const auto is_free = [&](const RECT &table) {
        return std::none_of(c.blocks.begin(), c.blocks.begin() + c.blockCount,
                            [&](const Block &b) { return Overlap(b.rect, table); });
    };
    for (KnownArea &table : TablesOfPicturedRows(c))
        if (is_free(table.rect)) // of ruling lines
            c.areas.push_back(std::move(table));
    std::vector<RECT> tables = AreasOf(c, OPEN_TABLES);
    const std::vector<RECT> more = OpenTables(c).find();
    tables.insert(tables.end(), more.begin(), more.end());
    for (const RECT &table : tables)
        if (is_free(table))
            AddTableBlock(c, table, 1);
}

} // namespace decomp
