// Texts above and below white that goes across the page, side by side both here and there, may be two columns, which are
// read one after the other, or two rows of cards, which are not.
//
// They are rows where other columns begin below the white, or where it is two fifths of an inch wide and wider than all
// other white across these columns. Where only one column stands above or below it, less will do: a sum at the right edge
// is read before what follows on the left.
//
// Narrow texts that begin level below a blank line and more are cards, too, if those above it end at different heights,
// since text that goes on in its column begins where it can, or if headings stand over all of them. So are the articles of a
// newspaper below others, whose columns may be others, too.
//
// Wide columns that end level above the widest white in any of them are complete; short notices follow below.
#include <algorithm>
#include <cmath>

#include "DECOMP/order/order.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr double LEAST_WHITE = 2;       // of a section's end, in fifths of an inch
constexpr double BESIDE_ONE_TEXT = 1.5; // the same, where a column ends there or begins
constexpr double OF_OTHERS = 1.1;       // of other white across the columns
constexpr double BETWEEN_CARDS = 0.9;   // fifths of an inch: a blank line
constexpr double OF_CARDS = 0.7;        // of other white across the columns
constexpr double UNEVEN = 0.65;         // fifths of an inch: a line
constexpr double ABOVE_HEADINGS = 1.25; // of the white below them
constexpr double BELOW_ARTICLE = 1.1;   // fifths of an inch
constexpr double OF_ALL = 5;            // fifths of an inch: nothing goes on below so much white, as above a footer
constexpr double LEVEL = 0.25;          // fifths of an inch
constexpr double NEARLY_LEVEL = 0.5;    // fifths of an inch: enough below headings
constexpr double HEADLINE = 0.9; // fifths of an inch: more than 14 points; headings within wide columns are lower
constexpr int WIDE_COLUMN = 14;  // fifths of an inch; columns of this width go on below the end of the next one,
                                 // and have a blank line at one height by chance: rows of cards begin level

struct White {
    int from, to;
    int size() const { return to - from; }
};

using Texts = std::vector<RECT>;

class Sections {
public:
    Sections(const Texts &pictures, int fifth) : pictures_(pictures), fifth_(fifth) {}

    void part(const Texts &texts, int whiteAbove = 0)
    {
        stop_point();
        whiteAbove_ = whiteAbove;
        rows_ = white_between(texts, true);
        strips_.assign(rows_.size() + 1, {});
        for (const RECT &text : texts) {
            const auto is_above = [&](const White &w) { return w.from + w.to < text.top + text.bottom; };
            strips_[size_t(std::count_if(rows_.begin(), rows_.end(), is_above))].push_back(text);
        }
        const auto [end, strength] = strongest_end();
        if (!end)
            return;
        const Texts upper = between(0, end), lower = between(end, strips_.size());
        RECT all{};
        for (const RECT &text : texts)
            all = Hull(all, text);
        const int y = (rows_[end - 1].from + rows_[end - 1].to) / 2;
        ends.push_back({{all.left, y, all.right, y}, strength.columns});
        const int white = rows_[end - 1].size();
        part(upper, whiteAbove);
        part(lower, white);
    }

    std::vector<SectionEnd> ends;

private:
    // White that goes through all texts, down the page or across it. They may lie in each other's way by a little.
    std::vector<White> white_between(const Texts &texts, bool across) const
    {
        constexpr int GIVE = 8; // an eighth of a text, or of a fifth of an inch
        std::vector<White> spans, white;
        RECT all{};
        for (const RECT &r : texts) {
            const auto [from, to] = across ? std::pair(r.top, r.bottom) : std::pair(r.left, r.right);
            const int give = std::min(fifth_, int(to - from)) / GIVE;
            spans.push_back({from + give, to - give});
            all = Hull(all, r);
        }
        for (const RECT &picture : pictures_)
            if (across && Overlap(picture, all))
                spans.push_back({picture.top, picture.bottom});
        std::sort(spans.begin(), spans.end(), [](const White &a, const White &b) { return a.from < b.from; });
        int end = spans.empty() ? 0 : spans.front().to;
        for (const White &span : spans) {
            if (span.from > end + (across ? 0 : fifth_ / 2)) // words may stand as far apart as that
                white.push_back({end, span.from});
            end = std::max(end, span.to);
        }
        return white;
    }

    Texts between(size_t first, size_t end) const
    {
        Texts all;
        for (size_t i = first; i < end; ++i)
            all.insert(all.end(), strips_[i].begin(), strips_[i].end());
        return all;
    }

    bool has_columns(size_t first, size_t end) const { return !white_between(between(first, end), false).empty(); }

    // Headings stand closer to what is below them.
    size_t below_headings(size_t strip) const
    {
        while (strip + 1 < strips_.size() && !has_columns(strip, strip + 1) &&
               rows_[strip].size() < rows_[strip - 1].size())
            ++strip;
        return strip;
    }

    struct Strength {
        double size = 0;      // above 1 the white ends a section
        bool columns = false; // side by side above it and below it
        bool article = false; // ends above it, and heads nothing
    };

    // The strip below the white that parts most, 0 for none.
    std::pair<size_t, Strength> strongest_end() const
    {
        std::pair<size_t, Strength> strongest{0, {1}};
        const auto judge = [&](size_t strip, const Strength &strength) {
            const int before = strip > 1 ? rows_[strip - 2].size() : whiteAbove_;
            const bool heads =
                before > ABOVE_HEADINGS * rows_[strip - 1].size() && !strength.article; // what stands below
            if (strength.size > strongest.second.size && !heads)
                strongest = {strip, strength};
        };
        for (size_t first = 0, end; first < strips_.size(); first = end) {
            for (end = first + 1; end < strips_.size() && has_columns(first, end + 1);)
                ++end;
            for (size_t strip = first + 1; strip < end; ++strip)
                judge(strip, strength(first, strip, end));
            if (end < strips_.size() && has_columns(first, end))
                if (const size_t next = below_headings(end); has_columns(next, next + 1))
                    judge(end, begin_anew(first, end)
                                   ? Strength{rows_[end - 1].size() / (BETWEEN_CARDS * fifth_), true, true}
                                   : Strength{double(rows_[end - 1].size()) / fifth_});
        }
        for (size_t strip = 1; strip < strips_.size(); ++strip)
            judge(strip, {rows_[strip - 1].size() / (OF_ALL * fifth_)});
        return strongest;
    }

    // Texts side by side begin level, and those above them end at different heights.
    bool begin_anew(size_t first, size_t strip) const
    {
        const Texts upper = between(first, strip), &lower = strips_[strip];
        std::vector<int> tops, ends;
        const auto lowest_above = [](const Texts &texts, const RECT &text) {
            int end = 0;
            for (const RECT &r : texts)
                if (OverlapAcross(r, text) && r.top < text.top)
                    end = std::max(end, int(r.bottom));
            return end;
        };
        for (const RECT &text : lower)
            if (const int end = lowest_above(upper, text); end && !lowest_above(lower, text)) {
                tops.push_back(text.top);
                ends.push_back(end);
            }
        const auto differ = [](const std::vector<int> &heights) {
            const auto [least, most] = std::minmax_element(heights.begin(), heights.end());
            return *most - *least;
        };
        return ends.size() > 1 && differ(tops) <= LEVEL * fifth_ && differ(ends) > UNEVEN * fifth_;
    }

    // Of the white above a strip, among strips that have columns in common.
    Strength strength(size_t first, size_t strip, size_t end) const
    {
        const Texts texts = between(first, end);
        Strength most;
        for (const White &alley : white_between(texts, false))
            if (const Strength here = strength(texts, first, strip, end, alley); here.size > most.size)
                most = here;
        return most;
    }

    // Of all white within the columns on both sides of an alley, but for what goes across both.
    int widest_in_columns(const Texts &texts, const White &alley, const White &across) const
    {
        Texts columns[2];
        RECT all[2] = {};
        for (const RECT &text : texts) {
            const bool right = text.left + text.right > alley.from + alley.to;
            columns[right].push_back(text);
            all[right] = Hull(all[right], text);
        }
        const int top = std::max(all[0].top, all[1].top); // what stands higher is their title
        int widest = 0;
        for (const Texts &column : columns)
            for (const White &white : white_between(column, true))
                if (white.from > top && (white.to <= across.from || white.from >= across.to))
                    widest = std::max(widest, white.size());
        return widest;
    }

    // What stands on both sides of an alley, above and below white that crosses it.
    struct Crossing {
        RECT upper[2] = {}, lower[2] = {};
        int widths[2] = {};
        int other = 0;         // widest of the other white across both columns
        int belowHeadings = 0; // white below the first lines of the lower ones
    };

    Crossing crossing(size_t first, size_t strip, size_t end, const White &alley) const
    {
        constexpr int HEADINGS = 2; // fifths of an inch, from top to bottom
        Crossing all;
        bool both = false;
        for (size_t i = first; i < end; ++i) {
            bool here[2] = {};
            for (const RECT &text : strips_[i]) {
                const bool right = text.left + text.right > alley.from + alley.to;
                RECT &column = (i < strip ? all.upper : all.lower)[right];
                column = Hull(column, text);
                here[right] = true;
                all.widths[right] = std::max(all.widths[right], int(Width(text)));
            }
            if (i != strip && both && here[0] && here[1]) {
                all.other = std::max(all.other, rows_[i - 1].size());
                if (i == strip + 1 && rows_[i - 1].from - rows_[strip - 1].to <= HEADINGS * fifth_)
                    all.belowHeadings = rows_[i - 1].size();
            }
            both = here[0] && here[1];
        }
        return all;
    }

    // Whether a headline stands alone between two articles.
    bool heads(size_t strip) const
    {
        return strip + 1 < strips_.size() && strips_[strip].size() == 1 &&
               rows_[strip].size() < rows_[strip - 1].size();
    }

    Strength strength(const Texts &texts, size_t first, size_t strip, size_t end, const White &alley) const
    {
        constexpr int ONE_WIDTH = 80; // hundredths of the wider column
        constexpr int OF_NOTICES = 4; // times their height
        const auto [upper, lower, widths, other, belowHeadings] = crossing(first, strip, end, alley);
        if (Empty(upper[1]) || Empty(lower[0])) // either way the same order
            return {};
        const White &white = rows_[strip - 1];
        const auto [narrow, wide] = std::minmax(widths[0], widths[1]);
        const bool columns = !Empty(upper[0]) && !Empty(lower[1]);
        const bool wideColumns = narrow > WIDE_COLUMN * fifth_;
        const int uneven = std::abs(upper[0].bottom - upper[1].bottom), step = std::abs(lower[0].top - lower[1].top);
        const bool level = columns && step <= LEVEL * fifth_;
        const bool headed = columns && step <= NEARLY_LEVEL * fifth_ && 100 * narrow > ONE_WIDTH * wide &&
                            belowHeadings && white.size() > ABOVE_HEADINGS * belowHeadings;
        const bool headline = heads(strip) && (!wideColumns || Height(strips_[strip].front()) > HEADLINE * fifth_);
        const bool endsLevel = columns && uneven <= LEVEL * fifth_ && headline; // the next article begins below
        if ((endsLevel || (!wideColumns && ((level && uneven > UNEVEN * fifth_) || headed))) &&
            white.size() > std::max(BETWEEN_CARDS * fifth_, OF_CARDS * other))
            return {white.size() / (BETWEEN_CARDS * fifth_), true};
        const int article = std::min(Height(upper[0]), Height(upper[1]));
        if (wideColumns && uneven <= LEVEL * fifth_ &&
            article > OF_NOTICES * std::max(Height(lower[0]), Height(lower[1])) &&
            white.size() > std::max(BELOW_ARTICLE * fifth_, OF_OTHERS * widest_in_columns(texts, alley, white)))
            return {white.size() / (BELOW_ARTICLE * fifth_), true, true};
        if (wideColumns && !level)
            return {};
        return {white.size() / std::max((columns ? LEAST_WHITE : BESIDE_ONE_TEXT) * fifth_, OF_OTHERS * other),
                columns && (other || heads(strip))};
    }

    const Texts &pictures_;
    const int fifth_;
    int whiteAbove_ = 0;        // the texts
    std::vector<White> rows_;   // white across them
    std::vector<Texts> strips_; // what stands between
};

} // namespace

std::vector<SectionEnd> EndsOfSections(const std::vector<RECT> &texts, const std::vector<RECT> &pictures, int fifth)
{
    Sections sections(pictures, fifth);
    sections.part(texts);
    return std::move(sections.ends);
}

} // namespace decomp
