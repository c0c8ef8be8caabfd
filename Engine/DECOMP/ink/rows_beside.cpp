#include "DECOMP/ink/rows_beside.h"

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/picture_column.h"
#include "medians.h"

namespace decomp {

namespace {

constexpr int FEWEST = 3;                       // rows
constexpr double LEAST = 0.3;                   // inches, of a row
constexpr double LOWEST = 0.05, HIGHEST = 0.25; // inches, of a line
constexpr int SPOT = 3;                         // pixels, across and down

class Parting {
public:
    Parting(const Context &c, const ReducedBitmap &page, const RECT &pictures)
        : page_(page), pictures_(pictures), inch_(double(c.unit) / c.reduceX), greys_(c, pictures)
    {
        for (int y = 0; y + 2 * SPOT <= greys_.height(); ++y)
            edges_.push_back(edge_at(y));
        usual_ = median(edges_);
    }

    std::vector<RECT> parts(const std::vector<RECT> &texts) const
    {
        if (is_chart())
            return {};
        std::vector<RECT> lines, best;
        std::copy_if(texts.begin(), texts.end(), std::back_inserter(lines), [this](const RECT &r) {
            return Height(r) >= LOWEST * inch_ && Height(r) <= HIGHEST * inch_ && OverlapDown(r, pictures_) &&
                   !OverlapAcross(r, pictures_);
        });
        std::sort(lines.begin(), lines.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        for (const auto side : {&RECT::left, &RECT::right})
            for (std::vector<RECT> rest = lines; rest.size() > 1;)
                if (std::vector<RECT> found = parts_at(tops_of(take_column(rest, side))); found.size() > best.size())
                    best = std::move(found);
        return best;
    }

private:
    // Rows of text stand beside charts and columns of dates, too. But the bars of a chart are pale, or most of what lies around them,
    // as around letters, is white.
    bool is_chart() const
    {
        constexpr int LEAST_CONTRAST = 100, WHITE = 8, TAIL = 50; // levels; a part of all that may lie outside
        std::vector<int> levels;
        for (int y = 0; y + SPOT <= greys_.height(); y += SPOT)
            for (int x = 0; x + SPOT <= Width(pictures_); x += SPOT) {
                int sum = 0;
                for (int i = 0; i < SPOT * SPOT; ++i)
                    sum += greys_.level(x + i % SPOT, y + i / SPOT);
                levels.push_back(sum / (SPOT * SPOT));
            }
        std::sort(levels.begin(), levels.end());
        const size_t tail = levels.size() / TAIL;
        if (levels.empty())
            return true;
        const int lightest = levels[levels.size() - 1 - tail];
        return lightest - levels[tail] < LEAST_CONTRAST || levels[levels.size() / 2] > lightest - WHITE;
    }

    std::vector<RECT> take_column(std::vector<RECT> &lines, int32_t RECT::*side) const
    {
        constexpr double NEAR = 0.04; // inches
        const int place = lines.front().*side;
        const auto others = std::stable_partition(
            lines.begin(), lines.end(), [&](const RECT &r) { return std::abs(r.*side - place) > NEAR * inch_; });
        std::vector<RECT> column(others, lines.end());
        lines.erase(others, lines.end());
        return column;
    }

    // Lines close below each other are one row.
    static std::vector<int> tops_of(const std::vector<RECT> &column)
    {
        std::vector<int> tops;
        int bottom = INT32_MIN / 2;
        for (const RECT &line : column) {
            if (line.top - bottom > Height(line))
                tops.push_back(line.top);
            bottom = line.bottom;
        }
        return tops;
    }

    // Pictures that stand so close are as high as their rows.
    std::vector<RECT> parts_at(const std::vector<int> &tops) const
    {
        constexpr double UNEVEN = 0.06; // inches
        constexpr int APART = 1;        // on each side of a seam: blocks that touch become one
        if (tops.size() < size_t(FEWEST))
            return {};
        const int pitch = int((tops.back() - tops.front()) / (tops.size() - 1));
        const int last = pictures_.bottom - pictures_.top - (tops.back() - tops.front());
        if (pitch < LEAST * inch_ || 10 * last < 6 * pitch || last > pitch + UNEVEN * inch_)
            return {};
        std::vector<RECT> parts;
        RECT part = pictures_;
        for (size_t i = 1; i < tops.size(); ++i) {
            if (std::abs(tops[i] - tops[i - 1] - pitch) > UNEVEN * inch_)
                return {};
            const int seam = seam_near(pictures_.top + tops[i] - tops.front(), pitch);
            if (seam < 0)
                return {};
            part.bottom = seam - APART;
            parts.push_back(part);
            part.top = seam + APART;
        }
        part.bottom = pictures_.bottom;
        parts.push_back(part);
        for (RECT &r : parts)
            r = inked(r);
        return parts;
    }

    bool is_white(int y) const { return CountInk(page_, {pictures_.left, y, pictures_.right, y + 1}) == 0; }

    // Between the rows above and below, whose dots even out.
    int edge_at(int y) const
    {
        int sum = 0;
        for (int x = 0; x + SPOT <= Width(pictures_); x += SPOT) {
            int difference = 0;
            for (int i = 0; i < SPOT * SPOT; ++i)
                difference +=
                    greys_.level(x + i % SPOT, y + i / SPOT) - greys_.level(x + i % SPOT, y + SPOT + i / SPOT);
            sum += std::abs(difference);
        }
        return sum;
    }

    // White, or an edge from side to side; -1 for none.
    int seam_near(int place, int pitch) const
    {
        constexpr int REACH = 5; // a fifth of a row
        constexpr int CLEAR = 2; // times the usual edge
        for (int away = 0; away < pitch / REACH; ++away)
            for (const int y : {place - away, place + away})
                if (y > pictures_.top && y < pictures_.bottom && is_white(y))
                    return y;
        int seam = -1, edge = CLEAR * usual_;
        for (int y = place - pitch / REACH; y < place + pitch / REACH; ++y)
            if (const int row = y - pictures_.top; row >= 0 && row < int(edges_.size()) && edges_[size_t(row)] > edge) {
                seam = y + SPOT;
                edge = edges_[size_t(row)];
            }
        return seam;
    }

    RECT inked(RECT r) const
    {
        while (r.top < r.bottom && is_white(r.top))
            ++r.top;
        while (r.top < r.bottom && is_white(r.bottom - 1))
            --r.bottom;
        const auto is_empty = [&](int x) { return CountInk(page_, {x, r.top, x + 1, r.bottom}) == 0; };
        while (r.left < r.right && is_empty(r.left))
            ++r.left;
        while (r.left < r.right && is_empty(r.right - 1))
            --r.right;
        return r;
    }

    const ReducedBitmap &page_;
    const RECT pictures_;
    const double inch_;
    const Greys greys_;
    std::vector<int> edges_; // of the rows
    int usual_ = 0;
};

} // namespace

std::vector<RECT> PartByRows(const Context &c, const ReducedBitmap &page, const RECT &pictures,
                             const std::vector<RECT> &texts)
{
    return Parting(c, page, pictures).parts(texts);
}

} // namespace decomp
