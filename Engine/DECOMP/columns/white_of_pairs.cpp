// How far the white between two columns that are read down reaches.
//
// Texts and pictures go on above and below the pair, on either side of the white, and it ends where one lies across it. A
// longer line of the left column may only make it narrower: the sender's address stands beside the address of a letter,
// and beside its paragraphs. Whether these longer columns are read down, too, is asked again.
#include "DECOMP/columns/searches.h"
#include "img.h"
#include "imgproc.h"

namespace decomp {

namespace {

constexpr int SPACE = 150;     // hundredths of a letter's height: wider white parts two words
constexpr int PARAGRAPHS = 75; // hundredths of a letter's height that part them
constexpr int LEAST_WHITE = 3; // a third of a letter's height

class White {
public:
    White(const Context &c, const ColumnPair &pair, bool narrows)
        : height_(std::max(c.words.height(), 1)), column_(pair.left.rect.left), narrows_(narrows)
    {
        const RECT all = Hull(pair.left.rect, pair.right.rect);
        white_ = {pair.left.rect.right, all.top, pair.right.rect.left, all.bottom};
        around_ = c.photographs;
        const std::vector<RECT> rows = AreasOf(c, READ_ACROSS);
        around_.insert(around_.end(), rows.begin(), rows.end());
        for (const RECT &panel : TurnedAreas(c))
            if (!Overlap(panel, all))
                around_.push_back(panel);
        add_lines_with_notes(c, all, pair.right.rect.right);
        const std::vector<bool> ends(size_t(c.words.count()));
        for (int i = 0; i < c.words.count(); ++i) { // with the space behind it
            RECT text = narrows_ ? c.words.line_before(i, ends).rect : c.words[i].rect;
            if (const int next = c.words[i].behind;
                next >= 0 && 100 * (c.words[next].rect.left - text.right) < SPACE * height_)
                text.right = std::max(text.right, c.words[next].rect.left);
            around_.push_back(text);
        }
        std::erase_if(around_, [&](const RECT &r) { return !OverlapAcross(r, all); });
    }

    RECT reach()
    {
        std::sort(around_.begin(), around_.end(), [](const RECT &a, const RECT &b) { return a.top < b.top; });
        extend(false);
        std::sort(around_.begin(), around_.end(), [](const RECT &a, const RECT &b) { return a.bottom > b.bottom; });
        extend(true);
        return white_;
    }

private:
    // Places and dates of a list below two addresses are read with its lines.
    void add_lines_with_notes(const Context &c, const RECT &pair, int edge)
    {
        constexpr size_t FEWEST = 3;
        std::vector<RECT> lines = LinesWithNotes(c, edge);
        std::erase_if(lines, [&](const RECT &line) { return OverlapDown(line, pair); });
        if (lines.size() >= FEWEST)
            around_.insert(around_.end(), lines.begin(), lines.end());
    }

    void extend(bool up)
    {
        const RECT known = white_;
        RECT paragraph = white_; // up to the last one
        for (const RECT &r : around_) {
            if (up ? r.top >= known.top : r.bottom <= known.bottom)
                continue;
            const int gap = up ? white_.top - r.bottom : r.top - white_.bottom;
            if (100 * gap > PARAGRAPHS * height_)
                paragraph = white_;
            if (gap > FARTHEST_LINE * height_)
                return;
            if (lies_across(r)) {
                if (narrows_) // the lines before may be the short ones of the same paragraph
                    white_ = paragraph;
                else if (up) // what stands level with it is its line
                    white_.top = std::clamp(r.bottom, white_.top, known.top);
                else
                    white_.bottom = std::clamp(r.top, known.bottom, white_.bottom);
                return;
            }
            white_ = {white_.left, std::min(white_.top, r.top), white_.right, std::max(white_.bottom, r.bottom)};
        }
    }

    bool lies_across(const RECT &r)
    {
        const int slack = height_ / 4;
        if (r.left >= white_.right - slack || r.right <= white_.left + slack)
            return false;
        if (!narrows_ || !Near(r.left, column_, height_) || LEAST_WHITE * (white_.right - r.right) < height_)
            return true;
        white_.left = r.right;
        return false;
    }

    const int height_, column_; // left edge of the left column
    const bool narrows_;
    RECT white_{};
    std::vector<RECT> around_;
};

bool is_read_down(const Context &c, const ColumnPair &pair, const RECT &white)
{
    constexpr int LONGER = 3; // heights of a letter by which lines of the right column may be
    const int height = c.words.height(), slack = height / 4;
    const Words left = c.words.in({pair.left.rect.left - height, white.top, white.left + 1, white.bottom}),
                right =
                    c.words.in({white.right - slack, white.top, pair.right.rect.right + LONGER * height, white.bottom});
    return !left.empty() && !right.empty() && ReadingOf(MeasurePair(c, Column(left), Column(right))).likely_down();
}

// Dashes behind prices are no words, and belong to their column all the same. Lines across the white part nothing. Below each
// other in a text, dashes have a space on both sides, and no white is left.
RECT without_marks(const Context &c, const RECT &white)
{
    std::vector<uint16_t> ink(size_t(std::max(Width(white), 0)) + 1);
    if (Empty(white) || ImageRowHist(c.image, &white, ink.data()) != ZOV_OK)
        return white;
    ink.pop_back();
    Span widest = {}, free = {};
    for (int x = 0; x < Width(white); ++x) {
        free = {ink[size_t(x)] ? x + 1 : free.left, x + 1};
        if (free.width() > widest.width())
            widest = free;
    }
    if (2 * widest.width() >= Width(white))
        return {white.left + widest.left, white.top, white.left + widest.right, white.bottom};
    constexpr int DUST = 3,
                  UPRIGHT_LINE = 50; // hundredths of the white's height; between them are dashes in most lines
    const int most = 100 * *std::max_element(ink.begin(), ink.end()) / Height(white);
    const bool areDashes = most >= DUST && most < UPRIGHT_LINE && !ink.front() && !ink.back();
    return areDashes && widest.width() < c.words.wide() ? RECT{} : white;
}

} // namespace

RECT WhiteBetween(const Context &c, const ColumnPair &pair)
{
    const RECT white = White(c, pair, false).reach(), longer = White(c, pair, true).reach();
    return Height(longer) > Height(white) && is_read_down(c, pair, longer) ? longer : without_marks(c, white);
}

} // namespace decomp
