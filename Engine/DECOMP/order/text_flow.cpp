// How a text begins and ends, and how well it goes on in another.
//
// A sentence that breaks off at the end of a full line goes on with a small letter and without an indent; behind a short last
// line and a full stop a paragraph begins.
#include "DECOMP/order/order.h"
#include "IMG/marks.h"
#include "medians.h"

namespace decomp {

namespace {

// The marks of a line from left to right, and how high its letters are.
class Letters {
public:
    Letters(const Context &c, const RECT &line)
    {
        constexpr int DUST = 10; // a tenth of the line's height
        const int height = Height(line);
        const RECT area = Intersect(Widened(line, height / 3, height / 8), {0, 0, c.pageWidth, c.pageHeight});
        add_marks(c.image, &area, marks_);
        std::erase_if(marks_, [&](const RECT &r) { return DUST * Height(r) < height; });
        std::sort(marks_.begin(), marks_.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        for (const RECT &r : marks_)
            tallest_ = std::max(tallest_, Height(r));
        std::vector<int> feet, heights;
        for (const RECT &r : marks_)
            if (is_letter(r))
                feet.push_back(r.bottom);
        foot_ = median(feet);
        for (const RECT &r : marks_)
            if (is_letter(r))
                heights.push_back(foot_ - r.top);
        usual_ = median(heights);
        tall_ = heights.empty() ? 0 : value_at(heights, heights.size() * TALL / 100);
    }

    TextEnds::Begin begin() const
    {
        constexpr int LOW = 112, HIGH = 122; // hundredths of a usual letter's height
        if (marks_.empty())
            return TextEnds::CAPITAL;
        RECT first = marks_.front(); // with its dot
        for (const RECT &r : marks_)
            if (r.left < first.right - Width(first) / 3)
                first = Bounds(first, r);
        if (2 * (foot_ - first.bottom) > tallest_)
            return TextEnds::QUOTE;
        const bool small = is_letter(first) && 100 * (foot_ - first.top) < LOW * usual_ && 100 * tall_ > HIGH * usual_;
        return small ? TextEnds::SMALL : TextEnds::CAPITAL;
    }

    bool ends_with_stop() const
    {
        constexpr int DOT = 3, ON_FOOT = 10; // a third of a tall letter, a tenth
        const auto raised = [&](const RECT &r) { return 2 * (foot_ - r.bottom) > tallest_; }; // a quotation mark
        const auto last =
            std::find_if(marks_.rbegin(), marks_.rend(), [&](const RECT &r) { return is_letter(r) || !raised(r); });
        return last != marks_.rend() && DOT * std::max(Height(*last), Width(*last) / 2) < tallest_ &&
               ON_FOOT * std::abs(foot_ - last->bottom) < tallest_;
    }

private:
    static constexpr int TALL = 90; // of a hundred letters are no taller

    bool is_letter(const RECT &r) const { return 2 * Height(r) > tallest_; }

    std::vector<RECT> marks_;
    int tallest_ = 0, foot_ = 0, usual_ = 0, tall_ = 0;
};

// The lines next to the last one tell how far it could reach: a text may run along the edge of a picture.
TextEnds::Fill fill_of_last(const std::vector<RECT> &lines, int width)
{
    constexpr size_t NEXT = 3;
    constexpr int FULL = 6, NEARLY_FULL = 20; // hundredths of the text's width that may be white
    if (lines.size() < 2)
        return TextEnds::UNKNOWN;
    int right = 0;
    for (size_t i = lines.size() - 1 - std::min(NEXT, lines.size() - 1); i + 1 < lines.size(); ++i)
        right = std::max(right, int(lines[i].right));
    const int white = 100 * (right - lines.back().right) / std::max(width, 1);
    return white < FULL ? TextEnds::FULL : white < NEARLY_FULL ? TextEnds::NEARLY_FULL : TextEnds::SHORT;
}

bool is_indented(const std::vector<RECT> &lines, int height)
{
    constexpr int LEAST = 25, MOST = 250; // hundredths of a letter's height
    int left = INT32_MAX;
    for (size_t i = 1; i < std::min<size_t>(lines.size(), 4); ++i)
        left = std::min(left, int(lines[i].left));
    const int indent = lines.size() < 2 ? 0 : 100 * (lines.front().left - left) / std::max(height, 1);
    return indent >= LEAST && indent < MOST;
}

} // namespace

TextEnds EndsOf(const Context &c, const std::vector<RECT> &lines)
{
    TextEnds ends;
    if (lines.empty())
        return ends;
    ends.lastLine = fill_of_last(lines, Width(HullOf(lines)));
    ends.begin = is_indented(lines, c.words.height()) ? TextEnds::INDENTED : Letters(c, lines.front()).begin();
    ends.stop = Letters(c, lines.back()).ends_with_stop();
    return ends;
}

double GoesOn(const TextEnds &text, const TextEnds &next)
{
    // How much more often such ends meet in a text and the one that it goes on in than in any other two on a page with columns:
    // logarithms, so 0 tells nothing.
    constexpr double OPEN[4][4] = {{0, -2.1, .7, -1.3}, {-.1, -.7, .6, -.7}, {0, -.1, .1, .5}, {0, -.5, .4, -.5}};
    constexpr double STOPPED[4][4] = {{.2, -.4, -1.2, 0}, {0, 0, -2.1, 1.2}, {0, -.3, -1.9, 1.2}, {0, 0, -1.5, .5}};
    return (text.stop ? STOPPED : OPEN)[text.lastLine][next.begin];
}

} // namespace decomp
