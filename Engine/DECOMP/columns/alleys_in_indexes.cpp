// White between columns of one width whose lines end in numbers, as those of an index do.
//
// A column shows by the edge at which many of its lines begin, with white before it. Its neighbour on the left is as wide when
// lines of both end as far from where they begin. Where two such columns stand, others stand at the same distance, and they go
// on above and below a heading or a word that is too long, though there they may hold nothing but one long entry.
// Prose stands in such columns, too, but its lines end in words of any length, and other steps find its columns.
#include "DECOMP/columns/searches.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int SAME_EDGE = 3;    // a third of a letter's height
constexpr int SPACE = 70;       // hundredths of a letter's height: wider white may be a gutter
constexpr int FEWEST_LINES = 4; // that begin at a column's left side, and that end at its right one

class Search {
public:
    Search(const Context &c, const PageWords &words)
        : c_(c), words_(words), height_(std::max(words_.height(), 1)), near_(height_ / SAME_EDGE + 1),
          least_(SPACE * height_ / 100)
    {
        find_edges();
    }

    std::vector<RECT> gutters() const
    {
        constexpr int MOST_COLUMNS = 4; // on one side of the pair that was found
        std::vector<RECT> found;
        for (const Edge &right : edges_) {
            stop_point();
            Pair nearest;
            for (const Edge &left : edges_)
                if (const Pair pair = pair_of(left, right);
                    pair.width && (!nearest.width || pair.white.width() < nearest.white.width()))
                    nearest = pair;
            for (int step = -MOST_COLUMNS; nearest.width && step <= MOST_COLUMNS; ++step)
                add_white(found, nearest, step * nearest.pitch);
        }
        return found;
    }

private:
    struct Edge { // where lines begin, between words that lie across
        int x, top, bottom;
    };
    struct Lines { // of a column
        int starts = 0;
        int rows = 0, numbers = 0; // rows, and those whose last word is as short as a number
        RECT begun{};              // those that begin at its edge
        Words first;               // the first words of these
        std::vector<int> ends;     // from there
        int count_at(int end, int near) const
        {
            return int(std::count_if(ends.begin(), ends.end(), [&](int other) { return Near(other, end, near); }));
        }
        bool fit_in(int width) const // but for some that are too long
        {
            constexpr int TOO_LONG = 10; // a tenth of them, and one
            return std::count_if(ends.begin(), ends.end(), [&](int end) { return end > width; }) <=
                   std::ssize(ends) / TOO_LONG + 1;
        }
    };
    struct Pair { // of neighbours
        int pitch = 0, width = 0;
        Span white{};
    };

    bool begins_line(const PageWord &word) const
    {
        return word.before < 0 || word.rect.left - words_[word.before].rect.right >= least_;
    }
    bool ends_line(const PageWord &word) const
    {
        return word.behind < 0 || words_[word.behind].rect.left - word.rect.right >= least_;
    }

    void find_edges()
    {
        std::vector<int> starts;
        for (const PageWord &word : words_)
            if (begins_line(word))
                starts.push_back(word.rect.left);
        std::sort(starts.begin(), starts.end());
        for (size_t first = 0, end = 0; first < starts.size(); first = end) {
            while (end < starts.size() && starts[end] - starts[first] <= near_)
                ++end;
            if (end - first >= FEWEST_LINES)
                add_edges(starts[(first + end) / 2]);
        }
    }

    void add_edges(int x)
    {
        int top = words_.area().top;
        const auto end_at = [&](int bottom) {
            if (bottom - top > FEWEST_LINES * height_)
                edges_.push_back({x, top, bottom});
        };
        for (const PageWord &word : words_)
            if (const RECT &r = word.rect; r.left < x - near_ && r.right > x - least_) {
                end_at(r.top);
                top = std::max(top, int(r.bottom));
            }
        end_at(words_.area().bottom);
    }

    Lines lines_of(int edge, int pitch, int top, int bottom) const
    {
        constexpr int NUMBER = 24; // tenths of a letter's height: three figures are no wider
        Lines lines;
        words_.each_between(top, bottom, [&](const PageWord &word) {
            const RECT &r = word.rect;
            if (r.left < edge - near_ || r.left > edge + pitch - near_)
                return true;
            if (r.left <= edge + near_ && begins_line(word)) {
                ++lines.starts;
                lines.begun = Hull(lines.begun, r);
                lines.first.push_back(r);
            }
            if (ends_line(word))
                lines.ends.push_back(r.right - edge);
            if (word.behind < 0 || words_[word.behind].rect.left >= edge + pitch - near_) {
                ++lines.rows;
                lines.numbers += 10 * Width(r) <= NUMBER * height_;
            }
            return true;
        });
        return lines;
    }

    // Most rows of an index end in a word as short as a number, far fewer rows of most prose.
    static bool are_entries(const Lines &a, const Lines &b)
    {
        constexpr int MOST = 75; // hundredths
        return 100 * (a.numbers + b.numbers) >= MOST * (a.rows + b.rows);
    }

    // Of no width where they are none.
    Pair pair_of(const Edge &left, const Edge &right) const
    {
        constexpr int NARROWEST = 12; // heights of a letter: the fields of most tables are narrower
        constexpr int GUTTER = 4;     // a quarter of the distance between two edges, at most
        const int pitch = right.x - left.x, top = std::max(left.top, right.top),
                  bottom = std::min(left.bottom, right.bottom);
        if (pitch < NARROWEST * height_ || bottom - top < FEWEST_LINES * height_)
            return {};
        const Lines a = lines_of(left.x, pitch, top, bottom), b = lines_of(right.x, pitch, top, bottom);
        if (std::min(a.starts, b.starts) < FEWEST_LINES || !are_entries(a, b))
            return {};
        int width = 0, most = FEWEST_LINES - 1;
        for (const int end : a.ends)
            if (const int count = std::min(a.count_at(end, near_), b.count_at(end, near_));
                count > most && end > NARROWEST * height_ && GUTTER * (pitch - end) < pitch) {
                most = count;
                width = end;
            }
        if (!width || !a.fit_in(width + near_) || !b.fit_in(width + near_) ||
            are_fields(a.begun, left.x, pitch, width) || are_fields(b.begun, right.x, pitch, width) ||
            AreFigures(c_, Column(a.first)) || AreFigures(c_, Column(b.first))) // entries begin with words
            return {};
        return {pitch, width, white_at({left.x + width, right.x}, top, bottom)};
    }

    // The white between the columns of a table is as wide as any: what looks like a column holds several of them. White that
    // dots lead over is none.
    bool are_fields(const RECT &rows, int edge, int pitch, int width) const
    {
        constexpr int NARROWER = 75; // hundredths of a gutter
        std::vector<Span> free = {{edge, edge + width}};
        words_.each_between(rows.top, rows.bottom, [&](const PageWord &word) {
            free = FreeOf(free, {{word.rect.left, word.rect.right}}, height_ / 2);
            return true;
        });
        return std::any_of(free.begin(), free.end(), [&](const Span &gap) {
            return 100 * gap.width() > NARROWER * (pitch - width) &&
                   !is_led({gap.left, rows.top, gap.right, rows.bottom});
        });
    }

    bool is_led(const RECT &gap) const
    {
        constexpr int LEADER = 10; // hundredths of the white
        return 100 * DotsIn(c_, gap) > LEADER * Width(gap) &&
               std::none_of(c_.horizontalRules.begin(), c_.horizontalRules.end(), [&](const RuleLine &rule) {
                   return Overlap({rule.x, rule.y, rule.x + rule.length, rule.y + 1}, gap);
               });
    }

    Span white_at(const Span &gutter, int top, int bottom) const // that all lines leave
    {
        Span white = gutter;
        words_.each_between(top, bottom, [&](const PageWord &word) {
            if (Near(word.rect.right, gutter.left, near_))
                white.left = std::max(white.left, int(word.rect.right));
            if (Near(word.rect.left, gutter.right, near_))
                white.right = std::min(white.right, int(word.rect.left));
            return true;
        });
        return white;
    }

    // Above, below and between words that lie across, as far as lines on both sides reach it.
    void add_white(std::vector<RECT> &gutters, const Pair &pair, int shift) const
    {
        const int left = pair.white.left + shift, right = pair.white.right + shift;
        RECT reach{};
        int top = words_.area().top, begun = 0, ended = 0;
        bool isLeft = !shift, isRight = !shift; // as wide as the others: letters and notes in the margin are no column
        const auto end_at = [&](int bottom) {
            if (begun && ended && begun + ended >= FEWEST_LINES && isLeft && isRight)
                gutters.push_back(with_close_lines({left, reach.top, right, reach.bottom},
                                                   {left - pair.width, top, right + pair.width, bottom}));
            reach = {};
            begun = ended = 0;
            isLeft = isRight = !shift;
        };
        for (const PageWord &word : words_) {
            const RECT &r = word.rect;
            if (r.left < right - near_ && r.right > left + near_) {
                end_at(r.top);
                top = std::max(top, int(r.bottom));
            }
            if (r.top < top)
                continue;
            isLeft |= Near(r.left, left - pair.width, near_);
            isRight |= Near(r.right, right + pair.width, near_);
            const bool begins = Near(r.left, right, near_) && begins_line(word),
                       ends = Near(r.right, left, near_) && ends_line(word);
            begun += begins;
            ended += ends;
            if (begins || ends)
                reach = Hull(reach, r);
        }
        end_at(words_.area().bottom);
    }

    // Lines that end before it follow close to others.
    RECT with_close_lines(RECT gutter, const RECT &columns) const
    {
        constexpr int CLOSE = 125; // hundredths of a letter's height
        const int close = CLOSE * height_ / 100;
        for (int height = 0; height != Height(gutter);) {
            height = Height(gutter);
            words_.each_between(gutter.top - close, gutter.bottom + close, [&](const PageWord &word) {
                if (const RECT &r = word.rect; Contains(Widened(columns, near_, 0), r)) {
                    gutter.top = std::min(gutter.top, r.top);
                    gutter.bottom = std::max(gutter.bottom, r.bottom);
                }
                return true;
            });
        }
        return gutter;
    }

    const Context &c_;
    const PageWords &words_;
    const int height_, near_, least_;
    std::vector<Edge> edges_;
};

} // namespace

std::vector<RECT> FindEvenGutters(const Context &c, const PageWords &singleWords)
{
    return Search(c, singleWords).gutters();
}

void FindAlleysOfIndexes(Context &c)
{
    for (const RECT &gutter : c.words.gutters())
        for (const RECT &part : WithoutTablesAcross(c, gutter))
            AddAlley(c.alleys, {part, c.words.height()});
}

} // namespace decomp
