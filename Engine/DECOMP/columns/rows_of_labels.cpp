// Labels and their values: rows that are read across, however far the two stand apart.
//
// "Born" and a date, a year and what happened then, an item and its price. All sections of a page that share the edge at
// which their values begin are judged together, so one of a single row is found as well, and headings may stand in between.
//
// Two columns of text are as level as labels and values where both are set in the same lines. What tells them apart is
// where things begin: a label stands beside the first line of its value, a line of a column beside any other.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FARTHEST = 3; // heights of a row from one to the next of the same section

// Fields that begin no farther apart than this begin at one edge.
int reach_of(const Context &c) { return c.xres / 25; }

class LabelRows {
public:
    LabelRows(const Context &c, const PageRows &rows, int edge) : c_(c), rows_(rows), edge_(edge), reach_(reach_of(c))
    {
        std::vector<int> heights;
        for (const Row &row : rows)
            heights.push_back(Height(row.rect));
        height_ = std::max(median(heights), 1);
        for (size_t r = 0; r < rows.count(); ++r)
            sides_.push_back(sides_of(rows[r]));
        find_sections();
    }

    // Three labels and a value of two lines, or four labels, will do.
    bool found() const
    {
        constexpr size_t FEWEST = 3; // labels
        constexpr int APART = 150;   // hundredths of a row's height
        constexpr size_t LEVEL = 60; // of a hundred labels that stand beside the first line of a value
        const Column labels(side(&Sides::label)), values(side(&Sides::value));
        size_t both = 0, begins = 0, holes = 0;
        size_t apart = 0; // "IV." before a heading stands so close that nothing parts the two
        for (const Section &s : sections_)
            for (size_t r = s.start; r < s.end; ++r) {
                both += is_both(r);
                begins += is_both(r) && value_begins(s, r);
                apart += is_both(r) && 100 * (sides_[r].value.left - sides_[r].label.right) > APART * height_;
                holes += !is_both(r) && !Empty(sides_[r].value) && r + 1 < s.end;
            }
        if (both < FEWEST || 100 * begins < LEVEL * both || 2 * apart < both || have_own_lines())
            return false;
        return (both > FEWEST || holes) && (HaveWidthsOfLabels(c_, labels, values) ||
                                            ((sections_.size() > 1 || holes > 1) && are_shorter(labels, values)));
    }

    // Notes in a margin are level with the text here and there by chance, and between its lines elsewhere.
    bool have_own_lines() const
    {
        constexpr int REACHING_IN = 4; // a quarter of a row's height
        constexpr int BY_CHANCE = 1;   // rows
        int between = 0;
        for (size_t r = 1; r < rows_.count(); ++r) {
            const Sides &a = sides_[r - 1], &b = sides_[r];
            const bool alternate = (Empty(a.label) && Empty(b.value)) || (Empty(a.value) && Empty(b.label));
            between +=
                alternate && !is_neither(r - 1) && !is_neither(r) && -REACHING_IN * rows_.white_above(r) > height_;
        }
        return between > BY_CHANCE;
    }

    std::vector<RECT> areas() const
    {
        std::vector<RECT> found;
        for (const Section &s : sections_) {
            RECT all{};
            for (size_t r = s.start; r < s.end; ++r)
                all = Hull(all, Hull(sides_[r].label, sides_[r].value));
            if (!found.empty() && goes_on(found.back(), all))
                found.back() = Hull(found.back(), all);
            else
                found.push_back(all);
        }
        return found;
    }

private:
    // What of a row stands before the edge and behind it. Neither where it runs across.
    struct Sides {
        RECT label{}, value{};
    };
    struct Section {
        size_t start, end; // rows
    };

    // The lines of an address beside them stand between their rows.
    bool goes_on(const RECT &above, const RECT &below) const
    {
        const RECT all = Hull(above, below);
        return below.top - above.bottom < FARTHEST * height_ &&
               !c_.words.any_in({all.left, above.bottom, all.right, below.top});
    }

    Sides sides_of(const Row &row) const
    {
        Sides sides;
        for (const Span &field : row.fields) {
            const RECT r = {field.left, row.rect.top, field.right, row.rect.bottom};
            if (field.right <= edge_ - height_ / 2) {
                const RECT gap = {sides.label.right, r.top, r.left, r.bottom};
                if (Empty(sides.label) || Width(gap) >= c_.xres) // what stands far before it is another text
                    sides.label = r;
                else if (joined_by_dash(gap))
                    sides.label = Hull(sides.label, r);
                else
                    return {}; // columns of a table
            } else if (field.left >= edge_ - reach_) {
                sides.value = Hull(sides.value, r);
            } else {
                return {};
            }
        }
        if (!Empty(sides.value) && !Empty(sides.label) && sides.value.left > edge_ + reach_)
            return {};
        return sides;
    }

    // "May 2011 - June": a dash that stands alone counts as no word.
    bool joined_by_dash(const RECT &gap) const
    {
        constexpr int WIDEST = 2; // heights of a row
        constexpr int DASH = 6;   // a sixth of the gap, which spaces widen
        return Width(gap) < WIDEST * height_ && DASH * DotsIn(c_, gap) > Width(gap);
    }

    bool is_both(size_t r) const { return !Empty(sides_[r].label) && !Empty(sides_[r].value); }
    bool is_neither(size_t r) const { return Empty(sides_[r].label) && Empty(sides_[r].value); }
    int step(size_t r) const { return rows_[r].rect.bottom - rows_[r - 1].rect.bottom; }

    // A section begins with a label and its value. What stands alone before the edge heads the next one.
    void find_sections()
    {
        for (size_t r = 0; r < rows_.count(); ++r) {
            if (!is_both(r))
                continue;
            Section s = {r, r + 1};
            while (s.end < rows_.count() && !Empty(sides_[s.end].value) &&
                   rows_.white_above(s.end) < FARTHEST * height_)
                ++s.end;
            if (!runs_on(r, r - 1) && !runs_on(s.end - 1, s.end))
                sections_.push_back(s);
            r = s.end - 1;
        }
    }

    // A line of running text across the edge, close to a row: its words merely stand far apart.
    bool runs_on(size_t row, size_t next) const
    {
        constexpr int HIGHER = 150; // hundredths of the white between the two that a row is high
        if (next >= rows_.count() || !is_neither(next))
            return false;
        const RECT &a = rows_[row].rect, &b = rows_[next].rect;
        return HIGHER * std::max(a.top - b.bottom, b.top - a.bottom) < 100 * height_;
    }

    // The line above ends early or stands farther away than lines of one text do.
    bool value_begins(const Section &s, size_t r) const
    {
        constexpr int FARTHER = 120; // hundredths of the step from line to line
        if (r == s.start)
            return true;
        const RECT &above = sides_[r - 1].value;
        int right = 0;
        for (const Sides &other : sides_)
            right = std::max(right, int(other.value.right));
        const int text = step_of_text();
        return !IsFullLine(above.right - edge_, right - edge_) || (text && 100 * step(r) > FARTHER * text);
    }

    // Sections with a heading each, as in a data sheet, and values of several lines confirm each other, so longer labels will do.
    bool are_shorter(const Column &labels, const Column &values) const
    {
        constexpr int WIDEST = 2;   // inches
        constexpr int SHORTER = 85; // hundredths of the values
        return edge_ - labels.rect.right < c_.xres && Width(labels.rect) < WIDEST * c_.xres &&
               100 * labels.mean_width() < SHORTER * values.mean_width();
    }

    // From one line of a value to the next, 0 when all have one. Rows in which two lines do not stand level say nothing about it.
    int step_of_text() const
    {
        std::vector<int> steps;
        for (const Section &s : sections_)
            for (size_t r = s.start + 1; r < s.end; ++r)
                if (!is_both(r))
                    steps.push_back(step(r));
        return median(steps);
    }

    Words side(RECT Sides::*which) const
    {
        Words words;
        for (const Section &s : sections_)
            for (size_t r = s.start; r < s.end; ++r)
                if (!Empty(sides_[r].*which))
                    words.push_back(sides_[r].*which);
        return words;
    }

    const Context &c_;
    const PageRows &rows_;
    const int edge_, reach_;
    int height_ = 0;
    std::vector<Sides> sides_;
    std::vector<Section> sections_;
};

// Where fields begin that have another one before them, on two rows and more.
std::vector<int> edges_of(const Context &c, const PageRows &rows)
{
    std::vector<int> edges;
    for (const Row &row : rows)
        for (size_t f = 1; f < row.fields.size(); ++f)
            edges.push_back(row.fields[f].left);
    std::sort(edges.begin(), edges.end());
    std::vector<int> found;
    for (size_t i = 0, end = 0; i < edges.size(); i = end) {
        for (end = i + 1; end < edges.size() && edges[end] - edges[i] < reach_of(c);)
            ++end;
        if (end > i + 1)
            found.push_back(edges[(i + end) / 2]);
    }
    return found;
}

// Numbered steps side by side, each with its text: every one is read for itself.
bool are_lists(const Context &c, const RECT &area)
{
    const PageRows rows = c.words.rows_of(c.words.in(area));
    std::vector<Span> gaps = {{area.left, area.right}};
    for (const Row &row : rows)
        gaps = FreeOf(gaps, row.fields, c.words.height() / 2);
    return AreLists(WidthsOf(rows.columns(0, rows.count(), gaps)), c.words.height());
}

void add_label_rows(const Context &c, const PageRows &rows, std::vector<RECT> &found)
{
    for (const int edge : edges_of(c, rows)) {
        stop_point();
        const LabelRows labels(c, rows, edge);
        if (!labels.found())
            continue;
        for (const RECT &area : labels.areas())
            if (!are_lists(c, area) &&
                std::none_of(found.begin(), found.end(), [&](const RECT &r) { return Overlap(r, area); }))
                found.push_back(area);
    }
}

} // namespace

std::vector<RECT> FindLabelRows(const Context &c, const PageRows &rows)
{
    std::vector<RECT> found;
    add_label_rows(c, rows, found);
    for (const Alley &alley : c.alleys) // the lines of a column beside them are no labels
        if (const RECT &r = alley.rect; alley.sideBar)
            add_label_rows(c, c.words.rows_of(c.words.in({r.right, r.top, c.area.right, r.bottom})), found);
    return found;
}

} // namespace decomp
