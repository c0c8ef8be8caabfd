// What the explanations of a glossary have in common is the place at which all their lines begin: a word begins there on each
// line, whether a term stands before it or not. White tells less, since the longest term may end a space before it.
//
// Sections with a few terms each confirm each other, as those of a reference card do, though their explanations begin at other
// places.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FEWEST_TERMS = 4, FEWEST_IN_COLUMN = 2; // of a section, alone or below others
constexpr int NO_SPACE = 200;                         // hundredths of the usual one
constexpr int LEVEL = 50; // per cent of the lower one's height that two words of a row share

struct Line {
    RECT term{};   // empty where the explanation goes on
    int words = 0; // in the term
    int first;     // word of the explanation
};

// Terms begin at the left, and explanations at the edge.
struct Section {
    int left, edge;
    std::vector<Line> lines;
};

class Search {
public:
    Search(const Context &c, const PageWords &words)
        : c_(c), words_(words), ends_(size_t(words.count())), height_(std::max(words.height(), 1)),
          near_(height_ / 3 + 1)
    {
        std::vector<int> heights;
        for (const PageWord &word : words_)
            heights.push_back(Height(word.rect));
        heightOfLine_ = heights.empty() ? 0 : value_at(heights, heights.size() * 9 / 10);
    }

    std::vector<KnownArea> find()
    {
        find_sections(FEWEST_TERMS);
        std::erase_if(sections_, [this, all = sections_](const Section &s) { return are_of_table(s, all); });
        if (!sections_.empty())
            find_sections(FEWEST_IN_COLUMN);
        std::stable_sort(sections_.begin(), sections_.end(), // of two that share lines the longer one is no chance
                         [](const Section &a, const Section &b) { return a.lines.size() > b.lines.size(); });
        std::vector<KnownArea> found;
        for (const Section &section : sections_)
            if (KnownArea rows = with_whole_lines(section); std::none_of(
                    found.begin(), found.end(), [&](const KnownArea &other) { return Overlap(other.rect, rows.rect); }))
                found.push_back(std::move(rows));
        return found;
    }

private:
    void find_sections(int fewest)
    {
        std::vector<Section> found;
        for (const int edge : edges(fewest)) {
            stop_point();
            for (const std::vector<int> &firsts : runs_at(edge))
                if (std::ssize(firsts) >= fewest)
                    add_sections(firsts, edge, fewest, found);
        }
        sections_.insert(sections_.end(), found.begin(), found.end());
    }

    // Where words begin below each other with far more than a space before them, or nothing.
    std::vector<int> edges(int fewest) const
    {
        std::vector<int> starts, found;
        for (const PageWord &word : words_)
            if (word.before < 0 || 100 * (word.rect.left - words_[word.before].rect.right) > NO_SPACE * words_.space())
                starts.push_back(word.rect.left);
        std::sort(starts.begin(), starts.end());
        for (size_t first = 0, end = 0; first < starts.size(); first = end) {
            while (end < starts.size() && starts[end] - starts[first] <= near_)
                ++end;
            if (int(end - first) >= fewest)
                found.push_back(starts[(first + end) / 2]);
        }
        return found;
    }

    // The words that begin there, from top to bottom, with no line between them that runs across.
    std::vector<std::vector<int>> runs_at(int edge) const
    {
        constexpr int FARTHEST = 3; // heights of a letter from one line to the next
        std::vector<std::vector<int>> runs(1);
        int bottom = INT32_MAX; // no line yet
        for (int i = 0; i < words_.count(); ++i) {
            const RECT &r = words_[i].rect;
            const bool begins = Near(r.left, edge, near_), crosses = !begins && r.left < edge && r.right > edge;
            if (!begins && !crosses)
                continue;
            if (crosses || r.top - bottom > FARTHEST * height_)
                runs.emplace_back();
            if (begins)
                runs.back().push_back(i);
            bottom = r.bottom;
        }
        return runs;
    }

    void add_sections(const std::vector<int> &firsts, int edge, int fewest, std::vector<Section> &found) const
    {
        const int left = left_of_terms(firsts, fewest);
        std::vector<Line> lines;
        std::vector<int> heights;
        int mostWords = 0;
        for (const int first : firsts) {
            lines.push_back(line_at(first, left));
            heights.push_back(height_of(lines.back()));
            if (!ends_at_space(lines.back()))
                mostWords = std::max(mostWords, lines.back().words);
        }
        const int highest = std::max(heightOfLine_, value_at(heights, heights.size() * 3 / 4));
        Section section = {left, edge, {}};
        const auto close = [&] {
            if (are_terms(section, fewest))
                found.push_back(section);
            section.lines.clear();
        };
        for (const Line &line : lines) {
            const bool runsAcross = is_one_text(line, mostWords) || is_heading(line, highest);
            if (!section.lines.empty() &&
                (runsAcross || stands_alone_between(section, line) || stands_apart(section, line)))
                close();
            if (!runsAcross)
                section.lines.push_back(line);
        }
        close();
    }

    // Terms begin at one place, some words before the edge. Where explanations go on, the lines of another column stand before
    // them, and begin farther to the left.
    int left_of_terms(const std::vector<int> &firsts, int fewest) const
    {
        constexpr int MOST_WORDS = 4; // of a term
        std::vector<int> starts;
        for (const int first : firsts)
            for (int n = 0, w = words_[first].before; n < MOST_WORDS && w >= 0; ++n, w = words_[w].before)
                if (const int before = words_[w].before;
                    before < 0 || words_[w].rect.left - words_[before].rect.right > height_) {
                    starts.push_back(words_[w].rect.left);
                    break;
                }
        std::sort(starts.begin(), starts.end(), std::greater<>());
        for (auto first = starts.begin(); first != starts.end(); ++first)
            if (const auto count = std::find_if(first, starts.end(), [&](int x) { return x < *first - near_; }) - first;
                count >= fewest)
                return *(first + count / 2);
        return 0;
    }

    // From the left edge of the terms on; empty where another text stands before the explanation, or none.
    Line line_at(int first, int left) const
    {
        Line line = {{}, 0, first};
        RECT &term = line.term;
        const RECT &explanation = words_[first].rect;
        words_.each_between(explanation.top, explanation.bottom, [&](const PageWord &word) {
            if (word.rect.left >= left - near_ && word.rect.right <= explanation.left &&
                StandLevel(word.rect, explanation, LEVEL)) {
                term = Hull(term, word.rect);
                ++line.words;
            }
            return true;
        });
        return !Empty(term) && Near(term.left, left, near_) ? line : Line{{}, 0, first};
    }

    // Between a term and its explanation, in hundredths of the usual space.
    int spaces_in(const Line &line) const
    {
        return 100 * (words_[line.first].rect.left - line.term.right) / std::max(words_.space(), 1);
    }

    bool ends_at_space(const Line &line) const
    {
        constexpr int SPACE = 130; // hundredths of the usual one
        return !Empty(line.term) && spaces_in(line) <= SPACE;
    }

    // Between two sections, in larger print than all that reaches up and down on a line.
    bool is_heading(const Line &line, int highest) const
    {
        constexpr int LARGER = 118; // hundredths
        return 100 * height_of(line) > LARGER * highest;
    }
    int height_of(const Line &line) const
    {
        return Height(Hull(line.term, words_.line_behind(line.first, ends_).rect));
    }

    // One of its words begins at the edge by chance. The longest term ends a space before its explanation, too, but has no more
    // words than others.
    bool is_one_text(const Line &line, int mostWords) const
    {
        constexpr int WITHIN_WORD = 70; // hundredths of the usual space
        return ends_at_space(line) && (line.words > mostWords || spaces_in(line) < WITHIN_WORD);
    }

    // A heading, or a term without explanation, between the last line and this one.
    bool stands_alone_between(const Section &section, const Line &line) const
    {
        const RECT &above = words_[section.lines.back().first].rect, &below = words_[line.first].rect;
        bool found = false;
        words_.each_between(above.bottom, below.top, [&](const PageWord &word) {
            const RECT &r = word.rect;
            found = r.right > section.left && r.right < section.edge && !StandLevel(r, above, LEVEL) &&
                    !StandLevel(r, below, LEVEL);
            return !found;
        });
        return found;
    }

    // Farther below the last line than any of these from each other.
    bool stands_apart(const Section &section, const Line &line) const
    {
        constexpr int FARTHER = 160;                              // hundredths
        const auto steps = [this](const Line &a, const Line &b) { // with or without letters that reach down or up
            const RECT &above = words_[a.first].rect, &below = words_[b.first].rect;
            return std::minmax({below.top - above.top, below.bottom - above.bottom});
        };
        int most = 0;
        for (size_t l = 1; l < section.lines.size(); ++l)
            most = std::max(most, steps(section.lines[l - 1], section.lines[l]).second);
        return most > 0 && 100 * steps(section.lines.back(), line).first > FARTHER * most;
    }

    // Nothing stands close before it: words of a text begin below each other by chance.
    bool begins_line(const RECT &term) const
    {
        const int middle = (term.top + term.bottom) / 2;
        return !words_.any_in({term.left - height_, middle, term.left, middle + 1});
    }

    // "hammer_window" is one word.
    bool is_joined(const Line &line) const
    {
        constexpr int FILLED = 60; // of a hundred pixels; dots that lead to an explanation have white between them
        const RECT &explanation = words_[line.first].rect;
        const int bottom = std::max(line.term.bottom, explanation.bottom);
        const RECT gap = {line.term.right, bottom - height_ / 2, explanation.left, bottom + height_ / 3};
        return !Empty(gap) && 100 * DotsIn(c_, gap) > FILLED * Width(gap);
    }

    // Ragged on the right, and no numbers, which count paragraphs; nor are figures explanations. Where all end far before these,
    // white alone tells.
    bool are_terms(const Section &section, int fewest) const
    {
        constexpr int WORD = 4; // heights of a letter
        Words terms, explanations;
        int apart = 0, clear = 0, begun = 0, joined = 0;
        for (const Line &line : section.lines) {
            explanations.push_back(words_.line_behind(line.first, ends_).rect);
            if (Empty(line.term))
                continue;
            terms.push_back(line.term);
            begun += begins_line(line.term);
            joined += is_joined(line);
            apart += words_[line.first].rect.left - line.term.right > words_.wide();
            clear += spaces_in(line) > NO_SPACE;
        }
        const int count = int(terms.size());
        const bool isClear = fewest < FEWEST_TERMS
                                 ? clear > 0 && stands_below_others(section) && !are_long(terms, explanations)
                                 : apart < count && 2 * clear >= count && !Column(terms).prose() &&
                                       HaveWidthsOfLabels(c_, Column(terms), Column(explanations));
        return count >= fewest && isClear && 2 * joined < count && 4 * begun >= 3 * count &&
               Width(HullOf(terms)) >= WORD * height_ && !IsNumbers(c_, Column(explanations)) &&
               !(end_together(terms) && end_together(explanations));
    }

    // Narrow columns of a newspaper, set even on both sides, may be as wide as terms are.
    bool end_together(const Words &lines) const
    {
        const int right = HullOf(lines).right;
        return 2 * std::count_if(lines.begin(), lines.end(), [&](const RECT &r) { return right - r.right <= near_; }) >
               std::ssize(lines);
    }

    // Below others, short explanations tell nothing against them.
    bool are_long(const Words &terms, const Words &explanations) const
    {
        constexpr int LONGEST = 150; // hundredths of an inch
        return 100 * Width(HullOf(terms)) > LONGEST * c_.xres || Width(HullOf(terms)) > Width(HullOf(explanations));
    }

    bool share_column(const Section &a, const Section &b) const { return Near(a.left, b.left, 2 * near_); }
    bool stands_below_others(const Section &section) const
    {
        return std::any_of(sections_.begin(), sections_.end(),
                           [&](const Section &other) { return share_column(section, other); });
    }

    // A table has further columns, on the lines with terms alone. Text in another column of the page stands beside any line.
    bool are_of_table(const Section &section, const std::vector<Section> &all) const
    {
        constexpr int EVEN = 80;                                      // of a hundred
        int with = 0, without = 0, beyondWith = 0, beyondWithout = 0; // a term
        std::vector<std::pair<RECT, RECT>> cells;                     // the line of a term, and the text beyond
        for (const Section &other : all)
            for (const Line &line : other.lines)
                if (share_column(section, other)) {
                    const int next = words_.line_behind(line.first, ends_).beyond;
                    const bool beyond = next >= 0;
                    if (beyond && !Empty(line.term))
                        cells.emplace_back(words_[line.first].rect, words_[next].rect);
                    ++(Empty(line.term) ? without : with);
                    (Empty(line.term) ? beyondWithout : beyondWith) += beyond;
                }
        return 2 * beyondWith > with && 2 * beyondWithout * with <= beyondWith * without &&
               EvenPairs(cells, height_) >= EVEN; // as the cells of a row are
    }

    // From the first to the last section of a column.
    Span height_of_column(const Section &column) const
    {
        Span found = {INT32_MAX, 0};
        for (const Section &section : sections_)
            if (share_column(section, column)) {
                found.left = std::min(found.left, int(words_[section.lines.front().first].rect.top));
                found.right = std::max(found.right, int(words_[section.lines.back().first].rect.bottom));
            }
        return found;
    }

    // Where the terms of the next column begin. The white before them may be as narrow as a space.
    int next_column(const Section &section) const
    {
        const Span own = height_of_column(section);
        int left = c_.pageWidth;
        for (const Section &next : sections_)
            if (next.left > section.edge && next.left < left)
                if (const Span other = height_of_column(next); own.left < other.right && other.left < own.right)
                    left = next.left;
        return left - 2 * near_;
    }

    int step_from_line_above(const Section &section, size_t line) const
    {
        const auto middle = [&](size_t l) {
            const RECT r = words_.line_behind(section.lines[l].first, ends_).rect;
            return (r.top + r.bottom) / 2;
        };
        return middle(line) - middle(line - 1);
    }

    // "May 2023" below "Jan 2020 -" is no term of its own. The distance from line to line within an explanation tells where more
    // white stands between two of them; elsewhere the answer is 0.
    int longest_step_in_term(const Section &section) const
    {
        constexpr int APART = 125, TOGETHER = 112; // hundredths
        std::vector<int> within, between;
        for (size_t l = 1; l < section.lines.size(); ++l)
            if (Empty(section.lines[l].term))
                within.push_back(step_from_line_above(section, l));
            else if (Empty(section.lines[l - 1].term))
                between.push_back(step_from_line_above(section, l));
        if (within.empty() || between.empty())
            return 0;
        const int usual = median(within);
        return 100 * *std::min_element(between.begin(), between.end()) > APART * usual ? TOGETHER * usual / 100 : 0;
    }

    KnownArea with_whole_lines(const Section &section) const
    {
        KnownArea found = {.kind = TERMS};
        const int end = next_column(section), longestStep = longest_step_in_term(section);
        int right = section.left; // of the terms
        for (size_t l = 0; l < section.lines.size(); ++l) {
            const Line &line = section.lines[l];
            RECT r = Hull(line.term, words_[line.first].rect);
            for (int w = words_[line.first].behind; w >= 0 && words_[w].rect.left < end && goes_on(w);
                 w = words_[w].behind)
                r = Hull(r, words_[w].rect);
            const bool termGoesOn =
                l && !Empty(section.lines[l - 1].term) && step_from_line_above(section, l) <= longestStep;
            if (l && !Empty(line.term) && !termGoesOn)
                found.rows.push_back(r.top);
            right = std::max(right, int(line.term.right));
            found.rect = Hull(found.rect, r);
        }
        found.gaps = {{right, section.edge}};
        return found;
    }

    // Neither behind wide white nor behind a ruling line.
    bool goes_on(int word) const
    {
        const RECT &r = words_[word].rect, &before = words_[words_[word].before].rect;
        return r.left - before.right <= words_.wide() &&
               std::none_of(c_.verticalRules.begin(), c_.verticalRules.end(), [&](const RuleLine &rule) {
                   return rule.x > before.right - near_ && rule.x < r.left + near_ && rule.y < r.bottom &&
                          rule.y + rule.length > r.top;
               });
    }

    const Context &c_;
    const PageWords &words_;
    const std::vector<bool> ends_; // of lines: none but those that wide spaces make
    const int height_, near_;
    int heightOfLine_ = 0; // from the highest letters to the lowest: few words have both
    std::vector<Section> sections_;
};

} // namespace

void FindTerms(Context &c)
{
    const std::vector<RECT> tables = AreasOf(c, READ_ACROSS);
    const auto is_within_row = [&](const RECT &terms) {
        return std::ranges::any_of(tables, [&](const RECT &table) {
            return Overlap(table, terms) && table.left < terms.left - c.words.height();
        });
    };
    for (KnownArea &terms : Search(c, c.singleWords).find())
        if (!is_within_row(terms.rect))
            c.areas.push_back(std::move(terms));
}

} // namespace decomp
