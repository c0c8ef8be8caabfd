#include "page_parts.h"

#include <algorithm>
#include <cstdlib>

#include "atm.h"
#include "rects.h"

namespace {

// Boxes around text may touch each other a little.
constexpr int TOUCH = 70;
constexpr int LINE = 200; // columns that run around pictures and quotations may pass each other's ends by one

bool is_above(const RECT &a, const RECT &b) { return a.bottom <= b.top + TOUCH; }
bool is_about_above(const RECT &a, const RECT &b) { return a.bottom <= b.top + LINE; }

// Wherever all that comes before stands apart from all that follows.
std::vector<Pieces> part(const Pieces &pieces, bool (*apart)(const RECT &, const RECT &))
{
    std::vector<RECT> behind(pieces.size() + 1);
    for (size_t i = pieces.size(); i-- > 0;)
        behind[i] = Hull(pieces[i].rect, behind[i + 1]);
    std::vector<Pieces> parts;
    RECT before{};
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (i == 0 || apart(before, behind[i]))
            parts.emplace_back();
        parts.back().push_back(pieces[i]);
        before = Hull(before, pieces[i].rect);
    }
    return parts;
}

template <class Less>
Pieces sorted(Pieces pieces, const Less &less)
{
    std::stable_sort(pieces.begin(), pieces.end(), less);
    return pieces;
}

bool is_higher(const Piece &a, const Piece &b) { return a.rect.top < b.rect.top; }
bool is_further_left(const Piece &a, const Piece &b) { return a.rect.left < b.rect.left; }

} // namespace

bool is_beside(const RECT &a, const RECT &b) { return a.right <= b.left + TOUCH || b.right <= a.left + TOUCH; }

RECT around(const Pieces &pieces)
{
    RECT all{};
    for (const Piece &piece : pieces)
        all = Hull(all, piece.rect);
    return all;
}

Pieces pieces_of(const std::vector<TextBlock> &page, int resolution)
{
    Pieces pieces;
    for (const TextBlock &block : page) {
        if (!block.paragraphs.empty() || !block.rows.empty() || (block.picture && !block.behind) || block.rule)
            pieces.push_back({&block, in_twips(block.rect, resolution)});
    }
    return pieces;
}

Pieces take_foot(Pieces &pieces, int paper)
{
    constexpr int GAP = 160, FOOT_SHARE = 8, LINES_SHARE = 16;
    const auto isLow = [&](const Piece &piece) {
        return piece.rect.top > paper - paper / FOOT_SHARE && Height(piece.rect) < paper / LINES_SHARE &&
               (!piece.block->paragraphs.empty() || piece.block->rule) && !piece.block->text;
    };
    Pieces sorted = pieces;
    std::stable_sort(sorted.begin(), sorted.end(),
                     [](const Piece &a, const Piece &b) { return a.rect.top < b.rect.top; });
    size_t from = sorted.size();
    while (from > 0 && isLow(sorted[from - 1]))
        --from;
    int end = around({sorted.begin(), sorted.begin() + std::ptrdiff_t(from)}).bottom;
    for (; from < sorted.size() && sorted[from].rect.top < end + GAP; ++from)
        end = std::max(end, sorted[from].rect.bottom);
    if (end == 0)
        return {};
    sorted.erase(sorted.begin(), sorted.begin() + std::ptrdiff_t(from));
    std::erase_if(pieces, [&](const Piece &piece) {
        return std::any_of(sorted.begin(), sorted.end(), [&](const Piece &p) { return p.block == piece.block; });
    });
    return sorted;
}

// Whether a panel stands between texts of its column, whose upper one may grow. Those between the bars of a form may be short.
static bool interrupts_text(const RECT &panel, const Pieces &pieces)
{
    constexpr int WIDER_SHARE = 10, HIGHEST_BAR = 700; // twips
    const bool isBar = Height(panel) <= HIGHEST_BAR;
    bool above = false, below = false;
    for (const auto &[block, rect] : pieces) {
        const bool asWide = std::abs(Width(rect) - Width(panel)) < Width(panel) / WIDER_SHARE,
                   inside = rect.left >= panel.left - TOUCH && rect.right <= panel.right + TOUCH;
        const bool inColumn = OverlapAcross(rect, panel) && ((asWide && !block->paragraphs.empty()) ||
                                                             (isBar && inside && !block->picture && !block->rule));
        above |= inColumn && is_above(rect, panel);
        below |= inColumn && is_above(panel, rect);
    }
    return above && below;
}

std::vector<PanelPart> find_panel_parts(const TextPage &page)
{
    const Pieces all = pieces_of(page.blocks, page.resolution);
    const auto touch = [](const RECT &a, const RECT &b) { return Overlap(Widened(a, -TOUCH), b); };
    std::vector<PanelPart> parts;
    for (const Panel &panel : page.panels) {
        PanelPart part{&panel, in_twips(panel.rect, page.resolution), {}};
        if (panel.inTable || !interrupts_text(part.rect, all))
            continue;
        std::copy_if(all.begin(), all.end(), std::back_inserter(part.pieces),
                     [&](const Piece &piece) { return touch(part.rect, piece.rect); });
        const bool isCrossed =
            std::any_of(part.pieces.begin(), part.pieces.end(),
                        [&](const Piece &piece) { return !Contains(Widened(part.rect, TOUCH), piece.rect); }) ||
            std::any_of(page.panels.begin(), page.panels.end(),
                        [&](const Panel &other) { return &other != &panel && Overlap(other.rect, panel.rect); }) ||
            std::any_of(page.blocks.begin(), page.blocks.end(),
                        [&](const TextBlock &block) { return block.behind && Overlap(block.rect, panel.rect); });
        if (!isCrossed && !part.pieces.empty())
            parts.push_back(std::move(part));
    }
    return parts;
}

// A title above columns, or a page number below them, may come anywhere in the order.
static std::vector<Pieces> cut_off_edges(const Pieces &pieces)
{
    constexpr int HIGHEST = 700, GAP = 120; // twips
    const std::vector<Pieces> parts = part(sorted(pieces, is_higher), is_above);
    if (parts.size() < 2)
        return {pieces};
    const auto stands_off = [&](const Pieces &edge, int gap) { return Height(around(edge)) <= HIGHEST && gap >= GAP; };
    const bool first = stands_off(parts.front(), around(parts[1]).top - around(parts[0]).bottom);
    const bool last = stands_off(parts.back(), around(parts.back()).top - around(parts[parts.size() - 2]).bottom) &&
                      (parts.size() > 2 || !first);
    Pieces rest = pieces;
    const auto is_in = [](const Pieces &edge) {
        return [&edge](const Piece &piece) {
            return std::any_of(edge.begin(), edge.end(),
                               [&](const Piece &other) { return other.block == piece.block; });
        };
    };
    std::vector<Pieces> cut;
    if (first) {
        std::erase_if(rest, is_in(parts.front()));
        cut.push_back(parts.front());
    }
    if (last)
        std::erase_if(rest, is_in(parts.back()));
    cut.push_back(std::move(rest));
    if (last)
        cut.push_back(parts.back());
    return cut;
}

// Within the sides of a column. A picture shrinks to them, and keeps its shape.
static Piece fitted(Piece piece, const RECT &column)
{
    RECT &rect = piece.rect;
    const int width = Width(rect);
    rect.left = std::clamp(rect.left, column.left, column.right - 1);
    rect.right = std::clamp(rect.right, rect.left + 1, column.right);
    if (piece.block->picture)
        rect.bottom = rect.top + int(int64_t(Height(rect)) * Width(rect) / std::max(width, 1));
    return piece;
}

// Columns with something that lies across the space between them, as a picture or a quotation does: it goes into the one that
// it covers most of. The highest pieces tell where the columns are.
static std::vector<Pieces> part_around_insets(const Pieces &pieces)
{
    const auto columns_of = [](const Pieces &some) { return part(sorted(some, is_further_left), is_beside); };
    Pieces text, insets;
    for (const Piece &piece :
         sorted(pieces, [](const Piece &a, const Piece &b) { return Height(a.rect) > Height(b.rect); })) {
        Pieces more = text;
        more.push_back(piece);
        const bool joins = columns_of(more).size() < columns_of(text).size();
        (joins ? insets : text).push_back(piece);
    }
    std::vector<Pieces> columns = columns_of(text);
    const auto isText = [](const Pieces &column) {
        return Height(around(column)) >= LOWEST_COLUMN &&
               std::any_of(column.begin(), column.end(), [](const Piece &piece) { return !piece.block->picture; });
    };
    if (columns.size() < 2 || !std::all_of(columns.begin(), columns.end(), isText))
        return {};
    std::vector<RECT> rects;
    for (Pieces &column : columns) {
        rects.push_back(around(column));
        column.clear();
    }
    for (const Piece &piece : pieces) { // in the order in which they are read
        const auto common = [&](const RECT &rect) {
            return std::min(rect.right, piece.rect.right) - std::max(rect.left, piece.rect.left);
        };
        const auto most = std::max_element(rects.begin(), rects.end(),
                                           [&](const RECT &a, const RECT &b) { return common(a) < common(b); });
        columns[size_t(most - rects.begin())].push_back(fitted(piece, *most));
    }
    return columns;
}

// The order in which the page is read tells whether its columns are read down or its rows across. Where it does neither,
// the places alone decide, and what overlaps stands one below the other.
Parting part_page(const Pieces &pieces)
{
    std::vector<Pieces> parts = part(pieces, is_above);
    if (parts.size() > 1)
        return {std::move(parts), false};
    parts = cut_off_edges(pieces);
    if (parts.size() > 1)
        return {std::move(parts), false};
    parts = part(pieces, is_beside);
    if (parts.size() == 1) {
        const Pieces down = sorted(pieces, is_higher);
        parts = part(down, is_above);
        if (parts.size() > 1)
            return {std::move(parts), false};
        parts = part(sorted(pieces, is_further_left), is_beside);
        if (parts.size() == 1)
            parts = part_around_insets(pieces);
        if (parts.empty()) {
            parts = part(down, is_about_above);
            if (parts.size() > 1)
                return {std::move(parts), false};
            parts.clear();
            for (const Piece &piece : down)
                parts.push_back({piece});
            return {std::move(parts), false};
        }
    }
    std::sort(parts.begin(), parts.end(),
              [](const Pieces &a, const Pieces &b) { return around(a).left < around(b).left; });
    return {std::move(parts), true};
}
