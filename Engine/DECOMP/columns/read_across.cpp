// Two columns side by side: are they read across, row by row, or down, one after the other?
//
// Labels and values, names and prices, a table are read across; addresses, notices, prose, two lists with a heading each
// down. No single measure tells the two apart, so the rule is learnt from many pages with known text: bench/read_across.py
// makes it anew. Lengths are measured in heights of the pair's own lines, and lengths and counts as powers of two: it matters how
// many times larger one is.
#include <cmath>

#include "DECOMP/columns/read_across_rule.h"
#include "DECOMP/columns/searches.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int LEVEL = 50; // per cent of the lower one's height that two words of a row share

float times(float value)
{
    constexpr float LEAST = .05f; // nothing has no logarithm
    return std::log2(std::max(value, LEAST));
}
float ratio(int a, int b) { return float(a) / float(std::max(b, 1)); }

class Pair {
public:
    Pair(const Context &c, const Column &left, const Column &right)
        : c_(c), left_(left), right_(right),
          all_(Hull(left.rect, right.rect)), gap_{left.rect.right, all_.top, right.rect.left, all_.bottom},
          ends_(size_t(c.words.count()))
    {
        std::vector<int> heights, steps;
        for (const Column *column : {&left, &right})
            for (const RECT &line : column->lines)
                heights.push_back(Height(line));
        height_ = std::max(median(heights), 1);
        find_rows();
        for (size_t r = 1; r < rows_.size(); ++r)
            steps.push_back(rows_[r].bottom - rows_[r - 1].bottom);
        constexpr int COMMON_STEP = 2; // heights of a line
        step_ = steps.empty() ? COMMON_STEP * height_ : median(steps);
        for (int &step : steps)
            step = std::abs(step - step_);
        uneven_ = steps.empty() ? 0 : value_at(steps, steps.size() * 3 / 4);
    }

    PairMeasures measures() const
    {
        constexpr int LEAST_STEP = 50;   // hundredths of a word's height
        constexpr float COMMON_STEP = 2; // heights of a word
        const LetterCount left = CountLetters(c_, left_), right = CountLetters(c_, right_);
        const float tallLeft = ratio(left.tall, left.letters), tallRight = ratio(right.tall, right.letters);
        const int widthLeft = Width(left_.rect), widthRight = Width(right_.rect);
        const int meanLeft = left_.mean_width(), meanRight = right_.mean_width();
        const float stepOfPage = c_.words.step() ? float(std::max(c_.words.step(), LEAST_STEP)) / 100 : COMMON_STEP;
        const RECT text = Hull(c_.words.area(), all_);
        const Beyond before = beyond(true), behind = beyond(false);
        const int middle = (gap_.left + gap_.right) / 2;
        const RECT gap = Intersect(gap_, {0, 0, c_.pageWidth, c_.pageHeight});
        return {
            ratio(LevelLines(left_.lines, right_.lines), 100),
            size(offset()),
            times(float(std::min(left_.count(), right_.count()))),
            times(float(count_rows(is_both))),
            times(size(step_)),
            times(size(step_) / stepOfPage),
            times(size(Width(gap_))),
            times(size(white())),
            times(size(widthLeft)),
            times(size(widthRight)),
            times(size(meanLeft)),
            times(size(meanRight)),
            ratio(CountFullLines(left_.lines, widthLeft), left_.count()),
            ratio(CountFullLines(right_.lines, widthRight), right_.count()),
            share(left_, [&](const RECT &line) { return 2 * (line.left - left_.rect.left) < height_; }),
            share(right_, [&](const RECT &line) { return 2 * (right_.rect.right - line.right) < height_; }),
            tallRight,
            ratio(DotsIn(c_, gap), Width(gap)),
            times(ratio(left_.line_height(), right_.line_height())),
            size(room_to_text_across(true)),
            size(room_to_text_across(false)),
            before.gap,
            behind.share,
            behind.gap,
            ratio(middle - text.left, Width(text)),
            ratio(Width(all_), Width(text)),
            begins(),
            ratio(count_rows([](const Line &row) { return !row.right; }), int(rows_.size())),
            ratio(count_rows([](const Line &row) { return !row.left; }), int(rows_.size())),
            size(uneven_),
            ratio(rules_across(), int(rows_.size())),
            times(size(std::min(widthLeft, widthRight))),
            std::abs(times(ratio(widthLeft, widthRight))),
            std::abs(times(ratio(meanLeft, meanRight))),
            std::abs(tallLeft - tallRight),
            std::max(tallLeft, tallRight),
            size(std::abs(left_.pitch() - right_.pitch())),
            repeats(),
            share(left_, [&](const RECT &line) { return 2 * (left_.rect.right - line.right) < height_; }),
            share(right_, [&](const RECT &line) { return 2 * (line.left - right_.rect.left) < height_; }),
            ratio(left.names, left_.count()),
            ratio(right.names, right_.count()),
            ratio(left.numbers, left_.count()),
            ratio(right.numbers, right_.count()),
            ratio(left.colons, left_.count()),
            ratio(left.hyphens, left_.count()),
            ratio(right.hyphens, right_.count()),
            share_of_alley(),
        };
    }

private:
    struct Line { // of one column or of both
        const RECT *left, *right;
        int bottom;
    };

    static bool is_both(const Line &row) { return row.left && row.right; }
    float size(int length) const { return ratio(length, height_); }

    void find_rows()
    {
        auto right = right_.lines.begin();
        const auto add_right = [&] {
            rows_.push_back({nullptr, &*right, right->bottom});
            ++right;
        };
        for (const RECT &line : left_.lines) {
            while (right != right_.lines.end() && !StandLevel(line, *right, LEVEL) && right->top < line.top)
                add_right();
            if (right != right_.lines.end() && StandLevel(line, *right, LEVEL)) {
                rows_.push_back({&line, &*right, std::max(line.bottom, right->bottom)});
                ++right;
            } else {
                rows_.push_back({&line, nullptr, line.bottom});
            }
        }
        while (right != right_.lines.end())
            add_right();
    }

    template <class Is>
    int count_rows(Is is) const
    {
        return int(std::count_if(rows_.begin(), rows_.end(), is));
    }

    template <class Is>
    static float share(const Column &column, Is is)
    {
        return ratio(int(std::count_if(column.lines.begin(), column.lines.end(), is)), column.count());
    }

    template <class Length>
    int usual(Length length) const // over the rows with both
    {
        std::vector<int> found;
        for (const Line &row : rows_)
            if (is_both(row))
                found.push_back(length(*row.left, *row.right));
        return median(found);
    }

    int white() const
    {
        return usual([](const RECT &left, const RECT &right) { return right.left - left.right; });
    }

    // How far the heads or the feet of neighbouring lines lie apart.
    int offset() const
    {
        return usual([](const RECT &left, const RECT &right) {
            return std::min(std::abs(left.bottom - right.bottom), std::abs(left.top - right.top));
        });
    }

    // Up or down to a text that runs over the gap, as far as one looks.
    int room_to_text_across(bool above) const
    {
        constexpr int FARTHEST = 8; // heights of a line
        constexpr int SPACE = 3;    // half heights of a line
        const int reach = FARTHEST * height_, middle = (gap_.left + gap_.right) / 2;
        const int from = above ? gap_.top - reach : gap_.bottom, to = above ? gap_.top : gap_.bottom + reach;
        int nearest = reach;
        c_.words.each_between(from, to, [&](const PageWord &word) {
            const RECT &r = word.rect;
            const int next = word.behind >= 0 ? c_.words[word.behind].rect.left : r.right;
            if (r.left < middle && (next - r.right < SPACE * height_ / 2 ? next : int(r.right)) > middle)
                nearest = std::min(nearest, above ? gap_.top - r.bottom : r.top - gap_.bottom);
            return true;
        });
        return std::max(nearest, 0);
    }

    // The next text on the outer side of a line; empty for none.
    RECT text_beyond(const RECT &own, bool left) const
    {
        const int edge = left ? left_.rect.left : right_.rect.right;
        int nearest = -1, white = INT32_MAX;
        c_.words.each_between(own.top, own.bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            const int here = left ? own.left - r.right : r.left - own.right;
            if (StandLevel(r, own, LEVEL) && (left ? r.right <= edge : r.left >= edge) && here < white) {
                white = here;
                nearest = int(&word - &c_.words[0]);
            }
            return true;
        });
        return nearest < 0 ? RECT{}
               : left      ? c_.words.line_before(nearest, ends_).rect
                           : c_.words.line_behind(nearest, ends_).rect;
    }

    struct Beyond {
        float share = 0, gap = 0; // of the rows that go on there, and the white against that between the two
    };
    Beyond beyond(bool left) const
    {
        constexpr float FAR = 3; // doublings: eight times as wide, or an eighth
        std::vector<int> whites;
        for (const Line &row : rows_)
            if (is_both(row))
                if (const RECT text = text_beyond(left ? *row.left : *row.right, left); !Empty(text))
                    whites.push_back(left ? row.left->left - text.right : text.left - row.right->right);
        if (whites.empty())
            return {};
        return {ratio(int(whites.size()), count_rows(is_both)),
                std::clamp(times(ratio(median(whites), white())), -FAR, FAR)};
    }

    // Two lists of names and prices side by side are alike: from name to name it is as far as from price to price.
    float repeats() const
    {
        constexpr float FAR = 6;     // heights of a line: nothing repeats
        constexpr size_t FEWEST = 2; // rows
        std::vector<int> off;
        for (const Line &row : rows_) {
            if (!is_both(row))
                continue;
            const RECT before = text_beyond(*row.left, true), behind = text_beyond(*row.right, false);
            const int distance = row.right->left - before.left;
            if (!Empty(before) && !Empty(behind))
                off.push_back(std::min(std::abs(distance - (behind.left - row.left->left)),
                                       std::abs(distance - (behind.right - row.left->right))));
        }
        return off.size() < FEWEST ? FAR : std::min(size(median(off)), FAR);
    }

    // Of the rows with both, those at which something new begins on the right: the line above ends early or stands far away.
    float begins() const
    {
        constexpr int FAR_AWAY = 12; // tenths of the step from row to row
        int begin = 0;
        for (size_t r = 0; r < rows_.size(); ++r) {
            const RECT *above = r ? rows_[r - 1].right : nullptr;
            begin += is_both(rows_[r]) &&
                     (!above || 100 * (above->right - right_.rect.left) < FULL_LINE * Width(right_.rect) ||
                      10 * (rows_[r].right->top - above->top) > FAR_AWAY * step_);
        }
        return ratio(begin, count_rows(is_both));
    }

    // How far down the gap runs an alley that prose beside it made.
    float share_of_alley() const
    {
        int longest = 0;
        for (const Alley &alley : c_.alleys)
            longest = std::max(longest, Height(Intersect(alley.rect, gap_)));
        return ratio(longest, Height(gap_));
    }

    int rules_across() const
    {
        return int(std::count_if(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
            return rule.y > gap_.top - height_ && rule.y < gap_.bottom + height_ && rule.x < gap_.left &&
                   rule.x + rule.length > gap_.right;
        }));
    }

    const Context &c_;
    const Column &left_, &right_;
    const RECT all_, gap_;
    const std::vector<bool> ends_; // of lines: none but those that wide spaces make
    std::vector<Line> rows_;
    int height_ = 1, step_ = 0, uneven_ = 0;
};

} // namespace

PairMeasures MeasurePair(const Context &c, const Column &left, const Column &right)
{
    return Pair(c, left, right).measures();
}

Reading ReadingOf(const PairMeasures &measures)
{
    float sum = BEFORE_ALL_TREES;
    for (const Tree &tree : TREES) {
        size_t place = 0;
        while (place < QUESTIONS)
            place = 2 * place + (measures[tree.measure[place]] > tree.limit[place] ? 2 : 1);
        sum += tree.answer[place - QUESTIONS];
    }
    return Reading(sum);
}

bool ReadTogether(const Context &c, const Words &left, const Words &right)
{
    const Column before(left), behind(right);
    return AreRowsBelowHeading(c, before, behind) || ReadingOf(MeasurePair(c, before, behind)).rather_across();
}

bool ReadApart(const Context &c, const Words &left, const Words &right)
{
    return ReadingOf(MeasurePair(c, Column(left), Column(right))).surely_down();
}

} // namespace decomp
