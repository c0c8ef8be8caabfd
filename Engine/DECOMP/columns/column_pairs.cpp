// Columns that stand side by side, prose or not, and how they are read.
//
// Gaps between neighbouring words that share a strip of white make a pair. Lines that stand alone on one side belong to it
// as far as they go on close by.
#include "DECOMP/columns/searches.h"
#include "medians.h"

namespace decomp {

namespace {

class Search {
public:
    explicit Search(const Context &c) : words_(c.words), gaps_(c.gaps), height_(std::max(words_.height(), 1))
    {
        end_lines_at(c.alleys);
    }

    std::vector<ColumnPair> pairs()
    {
        constexpr int NARROWEST = 80; // hundredths of a letter's height, of the white that a run shares
        std::vector<bool> narrow;
        for (size_t g = 0; g < gaps_.count(); ++g)
            narrow.push_back(is_narrow(g));
        const std::vector<GapRun> runs =
            gaps_.runs(narrow, {(NARROWEST * height_ + 99) / 100, height_, &ends_}, [&](const GapRun &run) {
                const auto wide = std::count_if(run.gaps.begin(), run.gaps.end(), [&](size_t g) { return is_wide(g); });
                return run.gaps.size() > 1 &&
                       2 * wide >= std::ssize(run.gaps) + words_.typed(); // typists may leave three spaces
            });
        for (const GapRun &run : runs)
            for (const size_t g : run.gaps)
                ends_[size_t(gaps_[g].before)] = true;
        std::vector<ColumnPair> found;
        for (const GapRun &run : runs)
            for (const GapRun &part : parts_of(run))
                add_pair(part, found);
        return found;
    }

private:
    // A table, and below it texts side by side that leave the same white.
    std::vector<GapRun> parts_of(const GapRun &run) const
    {
        std::vector<int> steps;
        for (size_t i = 1; i < run.gaps.size(); ++i)
            steps.push_back(gaps_[run.gaps[i]].white.bottom - gaps_[run.gaps[i - 1]].white.bottom);
        for (size_t s = 0; s < steps.size(); ++s)
            if (BeginsAnew(steps, s)) {
                GapRun above = run, below = run;
                above.gaps.resize(s + 1);
                below.gaps.erase(below.gaps.begin(), below.gaps.begin() + ptrdiff_t(s) + 1);
                above.strip.bottom = gaps_[above.gaps.back()].white.bottom;
                below.strip.top = gaps_[below.gaps.front()].white.top;
                return {above, below};
            }
        return {run};
    }

    int usual_height(size_t gap) const
    {
        return std::max({Height(words_[gaps_[gap].before].rect), Height(words_[gaps_[gap].behind].rect), height_});
    }

    // As a space may be.
    bool is_narrow(size_t gap) const
    {
        constexpr int OF_HEIGHT = 80, OF_SPACE = 140; // hundredths of a letter's height, and of a usual space
        return 100 * Width(gaps_[gap].white) <= std::max(OF_HEIGHT * usual_height(gap), OF_SPACE * words_.space());
    }

    // Wider than any space.
    bool is_wide(size_t gap) const
    {
        constexpr int WIDE = 150; // hundredths of a letter's height
        return 100 * Width(gaps_[gap].white) > WIDE * usual_height(gap) && Width(gaps_[gap].white) > words_.wide();
    }

    // However narrow they are: else the numbers of one list and the names of the next would be one column.
    void end_lines_at(const std::vector<Alley> &alleys)
    {
        ends_.assign(size_t(words_.count()), false);
        for (int i = 0; i < words_.count(); ++i)
            if (const int n = words_[i].behind; n >= 0) {
                const RECT &a = words_[i].rect, &b = words_[n].rect;
                ends_[size_t(i)] = std::any_of(alleys.begin(), alleys.end(), [&](const Alley &alley) {
                    return Overlap(alley.rect, {a.right, a.top, b.left, a.bottom});
                });
            }
    }

    void add_pair(const GapRun &run, std::vector<ColumnPair> &found) const
    {
        constexpr int FEWEST_ROWS = 2;
        constexpr int ASKEW = 25; // hundredths of a letter's height: lines further down may begin a little farther out
        std::vector<RECT> before, behind;
        for (const size_t g : run.gaps) {
            before.push_back(words_.line_before(gaps_[g].before, ends_).rect);
            behind.push_back(words_.line_behind(gaps_[g].behind, ends_).rect);
        }
        const RECT l = usual(before), r = usual(behind);
        RECT left{}, right{}, strip{0, 0, INT32_MAX, 1};
        int rows = 0;
        for (size_t i = 0; i < before.size(); ++i) {
            const bool counts = OverlapAcross(before[i], l) && OverlapAcross(behind[i], r);
            if (!counts && !is_wide(run.gaps[i]))
                continue; // a space of a longer line, which ends in the white
            const RECT &white = gaps_[run.gaps[i]].white;
            strip = {std::max(strip.left, white.left), 0, std::min(strip.right, white.right), 1};
            if (counts) { // else something stands in between elsewhere
                left = Hull(left, before[i]);
                right = Hull(right, behind[i]);
                ++rows;
            }
        }
        if (rows < FEWEST_ROWS)
            return;
        const RECT all = extended(Hull(left, right), strip);
        const int askew = ASKEW * height_ / 100;
        const Words a = words_.in({left.left - askew, all.top, strip.left + 1, all.bottom}),
                    b = words_.in({strip.right - 1, all.top, right.right, all.bottom});
        if (!a.empty() && !b.empty())
            found.push_back({Column(a), Column(b)});
    }

    // The middle one of all left and right edges.
    static RECT usual(const std::vector<RECT> &lines)
    {
        std::vector<int> left, right;
        for (const RECT &line : lines) {
            left.push_back(line.left);
            right.push_back(line.right);
        }
        return {median(left), 0, median(right), 1};
    }

    // Up and down, as far as lines go on close by without crossing the white.
    RECT extended(RECT all, const RECT &strip) const
    {
        for (bool grown = true; grown;) {
            RECT more = all;
            bool crossedAbove = false, crossedBelow = false;
            words_.each_between(all.top - height_, all.bottom + height_, [&](const PageWord &word) {
                const RECT &r = word.rect;
                if (!OverlapAcross(r, all) || (r.top >= all.top && r.bottom <= all.bottom))
                    return true;
                (r.bottom > all.bottom ? crossedBelow : crossedAbove) |= OverlapAcross(r, strip);
                more = {all.left, std::min(more.top, r.top), all.right, std::max(more.bottom, r.bottom)};
                return true;
            });
            const RECT next = {all.left, crossedAbove ? all.top : more.top, all.right,
                               crossedBelow ? all.bottom : more.bottom};
            grown = !SameRect(next, all);
            all = next;
        }
        return all;
    }

    const PageWords &words_;
    const PageGaps &gaps_;
    const int height_;
    std::vector<bool> ends_; // words that a run follows
};

// Pairs that share a column are one table.
void add_rows(std::vector<RECT> &rows, RECT area)
{
    for (size_t i = 0; i < rows.size();)
        if (Overlap(rows[i], area)) {
            area = Hull(area, rows[i]);
            rows.erase(rows.begin() + ptrdiff_t(i));
            i = 0;
        } else {
            ++i;
        }
    rows.push_back(area);
}

// Columns that are read in rows with this one, and itself.
int count_in_rows(const std::vector<ColumnPair> &pairs, const Column &column, Column ColumnPair::*here,
                  Column ColumnPair::*next)
{
    for (const ColumnPair &p : pairs)
        if (p.reading.likely_across() && Overlap((p.*here).rect, column.rect) && !Overlap((p.*next).rect, column.rect))
            return 1 + count_in_rows(pairs, p.*next, here, next);
    return 1;
}

// A table has any number of columns on both sides of such a white, lists side by side have the same, or one of them is two.
bool may_be_lists(const std::vector<ColumnPair> &pairs, const ColumnPair &middle)
{
    const auto [few, many] = std::minmax({count_in_rows(pairs, middle.left, &ColumnPair::right, &ColumnPair::left),
                                          count_in_rows(pairs, middle.right, &ColumnPair::left, &ColumnPair::right)});
    return many % few == 0;
}

bool has_few_lines(const ColumnPair &pair)
{
    constexpr int MANY_LINES = 12;
    return std::max(pair.left.count(), pair.right.count()) < MANY_LINES;
}

// Columns of as many lines that stand level, as at the foot of a letter, are alike: all or none of them are read down.
std::vector<Reading> readings_of_alike(const std::vector<ColumnPair> &pairs)
{
    std::vector<Reading> readings;
    for (const ColumnPair &pair : pairs) {
        const auto is_alike = [&](const Column &column) {
            return column.count() == pair.left.count() &&
                   Near(column.rect.top, pair.left.rect.top, pair.left.line_height() / 2);
        };
        std::vector<Reading> alike;
        for (const ColumnPair &p : pairs)
            if (is_alike(p.left) && is_alike(p.right))
                alike.push_back(p.reading);
        const bool isOneOfThem =
            has_few_lines(pair) && is_alike(pair.right) && std::ranges::none_of(alike, &Reading::rather_across);
        readings.push_back(isOneOfThem ? Reading::MeanOf(alike) : pair.reading);
    }
    return readings;
}

// Rows, and beside them rows again: indexes and price lists in two columns. The white in the middle parts two lists where
// reading across it is not likely, and much less so than on both sides.
bool parts_lists(const std::vector<ColumnPair> &pairs, const ColumnPair &middle)
{
    const RECT &left = middle.left.rect, &right = middle.right.rect;
    bool rowsBefore = false, rowsBehind = false;
    for (const ColumnPair &p : pairs)
        if (p.reading.likely_across() && p.reading.much_more_across(middle.reading)) {
            rowsBefore |= Overlap(p.right.rect, left) && p.left.rect.right <= left.left;
            rowsBehind |= Overlap(p.left.rect, right) && p.right.rect.left >= right.right;
        }
    return !middle.reading.likely_across() && rowsBefore && rowsBehind && may_be_lists(pairs, middle);
}

// Many columns that begin and end together, line by line, are one table. Where its rows stand close, some of the white in it looks like
// that between texts. White between lists has as many columns on both sides, or a multiple.
bool lies_in_table(const std::vector<ColumnPair> &pairs, const ColumnPair &pair)
{
    constexpr size_t FEWEST_COLUMNS = 5;
    const int near = pair.left.line_height() / 2;
    const auto is_alike = [&](const Column &column) {
        return Near(column.rect.top, pair.left.rect.top, near) &&
               Near(column.rect.bottom, pair.left.rect.bottom, near) &&
               LevelLines(column.lines, pair.left.lines) == 100;
    };
    std::vector<RECT> columns;
    std::vector<Reading> readings;
    for (const ColumnPair &p : pairs) {
        if (!is_alike(p.left) || !is_alike(p.right))
            continue;
        readings.push_back(p.reading);
        for (const RECT &column : {p.left.rect, p.right.rect})
            if (std::ranges::none_of(columns, [&](const RECT &r) { return Overlap(r, column); }))
                columns.push_back(column);
    }
    if (!is_alike(pair.right) || columns.size() < FEWEST_COLUMNS || Reading::MeanOf(readings).surely_down())
        return false;
    const int middle = pair.left.rect.right + pair.right.rect.left;
    const auto before = std::ranges::count_if(columns, [&](const RECT &r) { return r.left + r.right < middle; });
    const auto [few, many] = std::minmax({before, std::ssize(columns) - before});
    return !few || many % few || !parts_lists(pairs, pair);
}

// Opening hours beside a text: reading across is unlikely here, and much less likely than to the other side. Where each line has
// its like, as on an itinerary, it is the third column of the rows.
bool stands_beside_rows(const std::vector<ColumnPair> &pairs, const ColumnPair &pair)
{
    return pair.reading.likely_down() && LevelLines(pair.left.lines, pair.right.lines) < 100 &&
           std::any_of(pairs.begin(), pairs.end(), [&](const ColumnPair &p) {
               return p.reading.likely_across() && p.reading.much_more_across(pair.reading) &&
                      (Overlap(p.right.rect, pair.left.rect) || Overlap(p.left.rect, pair.right.rect));
           });
}

// Each word has its like on the same line. Figures may be of one length by chance: these words are not.
bool are_repeated(const Words &words, const Words &before, int height)
{
    constexpr int LEVEL = 50;                              // per cent of the lower one's height
    constexpr int NARROWEST = 150, SAME = 20, UNLIKE = 25; // hundredths of a letter's height
    const auto is_repeated = [&](const RECT &word) {
        return 100 * Width(word) > NARROWEST * height && std::any_of(before.begin(), before.end(), [&](const RECT &r) {
                   return StandLevel(r, word, LEVEL) && 100 * std::abs(Width(r) - Width(word)) <= SAME * height;
               });
    };
    const auto [narrow, wide] = std::minmax_element(words.begin(), words.end(),
                                                    [](const RECT &a, const RECT &b) { return Width(a) < Width(b); });
    return 100 * (Width(*wide) - Width(*narrow)) > UNLIKE * height &&
           std::all_of(words.begin(), words.end(), is_repeated);
}

// "Name", "Street" and "Town" with their values, and beside them once more: two parties to a contract.
bool parts_parties(const Context &c, const ColumnPair &middle)
{
    constexpr int FEWEST_LABELS = 3;
    return !middle.reading.surely_across() && middle.right.count() >= FEWEST_LABELS && may_be_lists(c.pairs, middle) &&
           std::any_of(c.pairs.begin(), c.pairs.end(), [&](const ColumnPair &p) {
               return p.reading.rather_across() && Overlap(p.right.rect, middle.left.rect) &&
                      !Overlap(p.left.rect, middle.left.rect) &&
                      are_repeated(middle.right.lines, p.left.lines, c.words.height()) &&
                      !are_repeated(middle.left.lines, p.left.lines, c.words.height());
           });
}

// Addresses, notices: a later step cannot tell what a few lines are, as it can with long columns. More than three of them side by
// side are a table, and so is a column with the neighbour that it is read with.
bool are_notes(const std::vector<ColumnPair> &pairs, const ColumnPair &pair)
{
    constexpr int MOST_PAIRS = 2; // side by side: three columns
    const auto share_column = [&](const ColumnPair &p) {
        return Overlap(p.right.rect, pair.left.rect) || Overlap(p.left.rect, pair.right.rect);
    };
    const auto level = std::count_if(pairs.begin(), pairs.end(),
                                     [&](const ColumnPair &p) { return OverlapDown(p.left.rect, pair.left.rect); });
    return has_few_lines(pair) && level <= MOST_PAIRS &&
           std::none_of(pairs.begin(), pairs.end(),
                        [&](const ColumnPair &p) { return p.reading.rather_across() && share_column(p); });
}

// Labels that end where their values begin, each on its own line, as a curriculum vitae has them.
bool meet_at_gap(const Context &c, const ColumnPair &pair)
{
    constexpr int FEWEST_ROWS = 4;
    constexpr int MOST = 80; // of a hundred lines
    const auto share = [](const std::vector<RECT> &lines, auto is) {
        return 100 * std::count_if(lines.begin(), lines.end(), is) / std::ssize(lines);
    };
    const int near = c.words.height() / 2;
    return std::min(pair.left.count(), pair.right.count()) >= FEWEST_ROWS &&
           share(pair.left.lines, [&](const RECT &r) { return pair.left.rect.right - r.right <= near; }) >= MOST &&
           share(pair.right.lines, [&](const RECT &r) { return r.left - pair.right.rect.left <= near; }) >= MOST &&
           LevelLines(pair.left.lines, pair.right.lines) >= MOST && !BeginTogether(pair.left.lines, 2 * near);
}

// Prose, or words of a list that end close before the next ones; labels of one length stand farther from their values.
bool is_full(const ColumnPair &pair)
{
    constexpr int CLOSE = 3; // heights of a line
    return pair.left.prose() ||
           (pair.left.is_paragraph() && pair.right.rect.left - pair.left.rect.right < CLOSE * pair.left.line_height());
}

// Whether the one stands in the columns of the other, and no further from it than lines of these lead.
bool share_columns(const Context &c, const ColumnPair &a, const ColumnPair &b)
{
    if (Overlap(a.left.rect, b.left.rect) && Overlap(a.right.rect, b.right.rect))
        return true;
    constexpr int FARTHEST = 4; // heights of a letter
    const int height = c.words.height(), top = std::min(a.left.rect.bottom, b.left.rect.bottom),
              bottom = std::max(a.left.rect.top, b.left.rect.top);
    return Near(a.left.rect.left, b.left.rect.left, height) && Near(a.right.rect.left, b.right.rect.left, height) &&
           bottom - top < FARTHEST * height &&
           (bottom < top || c.words.any_in({a.left.rect.left, top, a.left.rect.right, bottom}));
}

// The first lines of two columns may look like rows: "Work" and "Contact", with a line below each. More of both columns tells.
bool belongs_to_texts(const Context &c, const ColumnPair &pair)
{
    return pair.reading.rather_across() && !pair.reading.surely_across() &&
           std::any_of(c.pairs.begin(), c.pairs.end(),
                       [&](const ColumnPair &p) { return p.reading.surely_down() && share_columns(c, p, pair); });
}

// The last column of one list and the first of the next: each of the two has rows of its own.
bool belong_to_lists(const std::vector<RECT> &lists, const ColumnPair &pair)
{
    const auto only = [&](const Column &in, const Column &notIn) {
        return std::any_of(lists.begin(), lists.end(),
                           [&](const RECT &list) { return Overlap(list, in.rect) && !Overlap(list, notIn.rect); });
    };
    return only(pair.left, pair.right) && only(pair.right, pair.left);
}

// The rows that a pair makes, empty for none. Of a longer list the pair would be torn off: later steps find all of it. A title
// over the rows may have counted as the first line of the pair.
RECT label_rows_of(const std::vector<RECT> &labelRows, const ColumnPair &pair)
{
    constexpr int MOST = 75; // per cent of the height
    const RECT all = Hull(pair.left.rect, pair.right.rect);
    for (const RECT &rows : labelRows)
        if (const RECT common = Intersect(rows, all); rows.left <= all.left && rows.right >= all.right &&
                                                      !Empty(common) &&
                                                      100 * Height(common) > MOST * std::max(Height(rows), Height(all)))
            return common;
    return {};
}

// Some rows of a longer list, maybe with the heading of the next one: the white between its dates and entries parts no texts.
bool is_part_of_labels(const Context &c, const std::vector<RECT> &labelRows, const ColumnPair &pair)
{
    const RECT all = Widened(Hull(pair.left.rect, pair.right.rect), -c.words.height(), 0);
    return !pair.reading.surely_down() && std::any_of(labelRows.begin(), labelRows.end(), [&](const RECT &rows) {
        return rows.left <= all.left && rows.right >= all.right && Overlap(rows, all);
    });
}

// Entries of an index end in numbers on both sides, whatever a few of them look like.
bool parts_index(const Context &c, const RECT &gap)
{
    const auto overlaps = [&](const RECT &white) { return Overlap(white, gap); };
    return std::ranges::any_of(c.words.gutters(), overlaps) && std::ranges::any_of(c.alleys, overlaps, &Alley::rect);
}

// Dots lead over the white within an index, and rules below headlines over that within lists. The rule below the head of a page
// crosses the white between its columns, too.
bool has_leaders_below_head(const Context &c, const RECT &gap)
{
    constexpr int HEAD = 3; // heights of a letter
    return HasLeaders(c, {gap.left, gap.top + HEAD * c.words.height(), gap.right, gap.bottom});
}

// Prose was seen on both sides of an alley, as long names of things have it; the rule knows more of them. Beside a few labels
// and their values it goes on above and below them. Other rows as few as these are parted by it: two lists side by side.
void take_out_of_alleys(Context &c, const RECT &rows, const RECT &gap, bool areLabels)
{
    std::vector<Alley> alleys;
    for (Alley &alley : c.alleys) {
        const RECT whole = alley.rect;
        const int common = Height(Intersect(whole, rows));
        const bool areFew = 2 * common <= Height(whole);
        if (!OverlapAcross(whole, gap) || common <= 0 || (areFew && !areLabels)) {
            alleys.push_back(alley);
        } else if (areFew) {
            for (const auto &[top, bottom] : {std::pair(whole.top, rows.top), std::pair(rows.bottom, whole.bottom)})
                if (bottom - top > c.words.height()) {
                    alley.rect = {whole.left, top, whole.right, bottom};
                    alleys.push_back(alley);
                }
        }
    }
    c.alleys = std::move(alleys);
}

} // namespace

void DecideColumnPairs(Context &c)
{
    std::vector<ColumnPair> apart;
    const std::vector<RECT> labelRows = FindLabelRows(c, c.words.rows());
    c.pairs = Search(c).pairs();
    for (ColumnPair &pair : c.pairs) {
        pair.measures = MeasurePair(c, pair.left, pair.right);
        pair.reading = ReadingOf(pair.measures);
    }
    for (size_t i = 0; const Reading &reading : readings_of_alike(c.pairs))
        c.pairs[i++].reading = reading;
    const std::vector<RECT> lists = AreasOf(c, READ_ACROSS);
    std::vector<RECT> across = lists;
    for (const ColumnPair &pair : c.pairs) {
        const RECT labelled = label_rows_of(labelRows, pair);
        const RECT all = Empty(labelled) ? Hull(pair.left.rect, pair.right.rect) : labelled;
        if (belongs_to_texts(c, pair) || belong_to_lists(lists, pair))
            continue;
        if (std::ranges::any_of(AreasOf(c, INSERTS), [&](const RECT &q) { return Overlap(q, all); }))
            continue; // between large letters are wide spaces
        const RECT gap = {pair.left.rect.right + 1, all.top, pair.right.rect.left - 1, all.bottom};
        // A full column may end there by itself: prose, or the prices before the names of the next list. What stands in the
        // gap is another column.
        const Reading reading = pair.reading;
        const bool labels = !reading.surely_down() && (meet_at_gap(c, pair) || !Empty(labelled));
        const bool rows = labels || (is_full(pair) ? reading.surely_across() : reading.likely_across()) ||
                          !QuestionsIn(c, pair).empty() ||
                          (!reading.surely_down() && AreRightNotes(c, pair.left, pair.right));
        if (parts_parties(c, pair)) {
            apart.push_back(pair);
        } else if (rows && !c.words.any_in(gap) && !parts_index(c, gap) &&
                   (reading.surely_across() || !HeadsText(c, pair.left, pair.right))) {
            add_rows(across, all);
            take_out_of_alleys(c, all, gap, labels);
        } else if (!is_part_of_labels(c, labelRows, pair) && !lies_in_table(c.pairs, pair) &&
                   ((are_notes(c.pairs, pair) ? reading.likely_down() : reading.surely_down()) ||
                    parts_lists(c.pairs, pair) || stands_beside_rows(c.pairs, pair)) &&
                   !has_leaders_below_head(c, gap)) {
            apart.push_back(pair);
        }
    }
    std::sort(across.begin(), across.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
    SetAreas(c, READ_ACROSS, across);
    const bool known = !c.alleys.empty(); // of a page with columns of prose; notices beside them end no column
    const auto lengthens_one = [&](const RECT &white) { // through two it would run past a heading between articles
        const auto overlaps = [&](const Alley &alley) { return Overlap(alley.rect, white); };
        const auto first = std::find_if(c.alleys.begin(), c.alleys.end(), overlaps);
        return first != c.alleys.end() && std::none_of(first + 1, c.alleys.end(), overlaps) &&
               white.top <= first->rect.top + Height(first->rect) / 2 &&
               white.bottom >= first->rect.bottom - Height(first->rect) / 2;
    };
    for (const ColumnPair &pair : apart) {
        const RECT white = WhiteBetween(c, pair);
        if (!Empty(white) && (!known || lengthens_one(white)))
            for (const RECT &part : WithoutTablesAcross(c, white))
                AddAlley(c.alleys, {part, c.words.height()});
    }
}

} // namespace decomp
