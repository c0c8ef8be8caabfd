// Catalogues and lists of staff without lines between their cells: a picture in each row, and text and prices beside it.
//
// What stands in a row is set to the middle of the picture. So a price lies between two lines of its text, level with neither,
// and rows of words would mix them. The pictures tell which words make a row.
#include "DECOMP/ink/ink.h"
#include "DECOMP/tables/table_parts.h"
#include "medians.h"

namespace decomp {

namespace {

class PicturedRows {
public:
    PicturedRows(const Context &c, const std::vector<RECT> &pictures)
        : c_(c), height_(c.words.height()), pictures_(pictures), column_(HullOf(pictures)), rows_(pictures.size()),
          touched_(pictures.size())
    {
        for (const PageWord &word : c.words)
            if (const size_t row = row_of(word.rect); row < rows_.size()) {
                if (!is_on_pictures(word.rect))
                    rows_[row].push_back(word.rect);
                else if (word.rect.left < column_.left - height_ || word.rect.right > column_.right + height_)
                    touched_[row] = true;
            }
    }

    KnownArea table() const
    {
        KnownArea table = {.kind = CELLS};
        for (size_t row = 0; row < rows_.size(); ++row) {
            const RECT all = Hull(pictures_[row], HullOf(rows_[row]));
            if (row && all.top < table.rect.bottom)
                return {};
            if (row)
                table.rows.push_back((table.rect.bottom + all.top) / 2);
            table.rect = Hull(table.rect, all);
        }
        if (is_ruled(table.rect))
            return {};
        if (std::any_of(c_.words.begin(), c_.words.end(), [&](const PageWord &word) {
                return Overlap(word.rect, table.rect) && row_of(word.rect) == rows_.size() &&
                       !is_on_pictures(word.rect);
            }))
            return {}; // text that goes on between the rows
        table.gaps = gaps_in(table.rect);
        int withLine = 0;
        for (size_t row = 0; row < rows_.size(); ++row)
            withLine += has_line(rows_[row], table.gaps) || (touched_[row] && !rows_[row].empty());
        return 2 * withLine > std::ssize(rows_) ? table : KnownArea{};
    }

private:
    // Upright lines tell the cells better.
    bool is_ruled(const RECT &table) const
    {
        return std::any_of(c_.verticalRules.begin(), c_.verticalRules.end(), [&](const RuleLine &rule) {
            return rule.length > Height(pictures_.front()) && rule.x > table.left && rule.x < table.right &&
                   rule.y < table.bottom && rule.y + rule.length > table.top;
        });
    }

    bool is_on_pictures(const RECT &word) const { return OverlapAcross(word, Widened(column_, -height_ / 2, 0)); }

    // Text may touch its picture.
    std::vector<Span> gaps_in(const RECT &table) const
    {
        std::vector<Span> gaps = FreeOf({{table.left, table.right}}, {{column_.left, column_.right}}, 1);
        for (const Words &row : rows_)
            for (const RECT &word : row)
                gaps = FreeOf(gaps, {{word.left, word.right}}, 1);
        std::erase_if(gaps, [&](const Span &gap) {
            return 2 * gap.width() < height_ || gap.left == column_.right || gap.right == column_.left;
        });
        std::vector<int> lefts, rights;
        for (const RECT &picture : pictures_) {
            lefts.push_back(picture.left);
            rights.push_back(picture.right);
        }
        for (const int side : {median(lefts), median(rights)})
            if (side > table.left + height_ && side < table.right - height_)
                gaps.push_back({side, side});
        std::sort(gaps.begin(), gaps.end(), [](const Span &a, const Span &b) { return a.left < b.left; });
        return gaps;
    }

    // Heads of columns stand above the first picture, and what follows the list stands below the last.
    size_t row_of(const RECT &word) const
    {
        const auto row = std::find_if(pictures_.begin(), pictures_.end(), [&](const RECT &picture) {
            return word.top > picture.top - height_ && word.bottom < picture.bottom + height_ &&
                   word.top + word.bottom > 2 * picture.top && word.top + word.bottom < 2 * picture.bottom;
        });
        return size_t(row - pictures_.begin());
    }

    // A price, a number or a name in a column of its own. Articles with pictures have texts of several lines.
    bool has_line(const Words &row, const std::vector<Span> &gaps) const
    {
        std::vector<RECT> cells;
        Words rest = row;
        for (const Span &gap : gaps) {
            const auto cell =
                std::partition(rest.begin(), rest.end(), [&](const RECT &r) { return r.left >= gap.left; });
            cells.push_back(HullOf({cell, rest.end()}));
            rest.erase(cell, rest.end());
        }
        cells.push_back(HullOf(rest));
        std::erase_if(cells, [](const RECT &cell) { return Empty(cell); });
        return cells.size() > 1 && std::any_of(cells.begin(), cells.end(),
                                               [this](const RECT &cell) { return Height(cell) <= 2 * height_; });
    }

    const Context &c_;
    const int height_; // of a letter
    const std::vector<RECT> &pictures_;
    const RECT column_;
    std::vector<Words> rows_;
    std::vector<bool> touched_; // by a word beside the picture
};

} // namespace

std::vector<KnownArea> TablesOfPicturedRows(const Context &c)
{
    std::vector<KnownArea> tables;
    for (const std::vector<RECT> &pictures : ColumnsOfPictures(c))
        if (KnownArea table = PicturedRows(c, pictures).table(); table.gaps.size() > 1)
            tables.push_back(std::move(table));
    return tables;
}

} // namespace decomp
