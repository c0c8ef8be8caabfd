#include "page_places.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <utility>

#include "measures/letter_widths.h"
#include "measures/line_breaks.h"
#include "page_parts.h"
#include "rects.h"
#include "tables/fitted_table.h"
#include "text_columns.h"
#include "usual_looks.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;

// Lines that end on purpose need no edge.
bool is_wrapped(const TextParagraph &paragraph)
{
    const std::string text = paragraph.text();
    return paragraph.place.lines > 1 + std::count(text.begin(), text.end(), '\n');
}

// Whether something stands at the end of its line, as a page number does.
bool reaches_right(const TextParagraph &paragraph)
{
    return paragraph.has_leader() || std::any_of(paragraph.runs.begin(), paragraph.runs.end(),
                                                 [](const TextRun &run) { return run.place == AT_RIGHT_MARGIN; });
}

constexpr int SMALLEST_PRINT = 60; // of the letters' size on the page, per cent

// What is left of text that needs more room than on the page, per cent.
struct Shares {
    int lines = 100;        // of their distance, where they got too low
    int wrappedPrint = 100; // of the size of letters, where they take more lines than on the page
    int lowPrint = 100;     // and where they got too low
};

class Placer {
public:
    explicit Placer(const TextPage &page) : page_(page), looks_(page), panelParts_(find_panel_parts(page)) {}

    PagePlaces place(const RECT &text, const Shares &shares)
    {
        shares_ = shares;
        textRight_ = text.right;
        textBottom_ = text.bottom;
        PagePlaces placed{{text.left, text.right, {}}, {}, 0};
        Pieces pieces = pieces_of(page_.blocks, page_.resolution);
        for (const PanelPart &part : panelParts_)
            put_in(part, pieces);
        for (const Panel &panel : page_.panels) {
            if (!panel.inTable && std::none_of(panelParts_.begin(), panelParts_.end(),
                                               [&](const PanelPart &part) { return part.panel == &panel; }))
                placed.panels.push_back(&panel);
        }
        for (const Piece &piece : take_foot(pieces, page_.paper.cy))
            placed.foot.push_back(place_foot(piece));
        int y = text.top;
        for (const Pieces &next : part_at_texts(pieces))
            y = next.front().block->text ? place_text_in_columns(next, placed.text, y) : place(next, placed.text, y);
        placed.end = y;
        return placed;
    }

private:
    static void put_in(const PanelPart &part, Pieces &pieces)
    {
        const auto isOn = [&part](const Piece &piece) {
            return std::any_of(part.pieces.begin(), part.pieces.end(),
                               [&](const Piece &own) { return own.block == piece.block; });
        };
        *std::find_if(pieces.begin(), pieces.end(), isOn) = {&part.block, part.rect};
        std::erase_if(pieces, isOn);
    }

    // Its text may stand lower than on the page, and takes the panel along.
    int place(const PanelPart &part, PlacedColumn &column, int y)
    {
        PlacedPart placed;
        placed.panel = part.panel;
        placed.space = std::max(part.rect.top - y, 0);
        PlacedColumn &inside = placed.columns.emplace_back(PlacedColumn{part.rect.left, part.rect.right, {}});
        const bool before = std::exchange(onPanel_, true);
        const int end = place(part.pieces, inside, part.rect.top);
        onPanel_ = before;
        placed.height = Height(part.rect);
        column.parts.push_back(std::move(placed));
        return std::max(y, part.rect.top) + std::max(end - part.rect.top, Height(part.rect));
    }

    PagePlaces::Foot place_foot(const Piece &piece)
    {
        constexpr int LEAST = 90;
        const int spare =
            piece.block->rule ? 0 : std::max(Width(piece.rect) / 10, LEAST); // in another font it may be wider
        PagePlaces::Foot foot{{piece.rect.left, std::min(piece.rect.right + spare, int(page_.paper.cx)), {}},
                              piece.rect.top,
                              piece.rect.bottom};
        place(piece, foot.column, piece.rect.top);
        return foot;
    }

    int place_text_in_columns(const Pieces &pieces, PlacedColumn &column, int y)
    {
        PlacedPart text;
        text.flows = true;
        int end = y, start = y;
        for (const RECT &rect : columns_of_text(page_, pieces.front().block->text, column.left, column.right)) {
            const int number = int(text.columns.size());
            Pieces part;
            std::copy_if(pieces.begin(), pieces.end(), std::back_inserter(part),
                         [=](const Piece &piece) { return piece.block->column == number; });
            PlacedColumn &next = text.columns.emplace_back(PlacedColumn{rect.left, rect.right, {}});
            endBehind_ = y;
            next.begins = number > 0 && !part.empty() && !continues(pieces.front().block->text, number);
            end = std::max(end, part.empty() ? y : place(part, next, start));
            // All columns begin below what the first one leaves above it.
            if (start == y && !next.parts.empty()) {
                int &space = next.parts.front().space;
                text.space = number == 0 ? space : text.space;
                space = std::max(space - text.space, 0);
            }
            start = endBehind_;
        }
        // Lines that find no room in a column take that of the next one, which then has to make way.
        constexpr int SPARE = 8; // a part of the columns' height
        if (end + (end - y) / SPARE > textBottom_)
            for (PlacedColumn &next : text.columns)
                next.begins = false;
        column.parts.push_back(std::move(text));
        return end;
    }

    // Whether a paragraph of the column before goes on in it.
    bool continues(int text, int column) const
    {
        return std::any_of(page_.blocks.begin(), page_.blocks.end(), [=](const TextBlock &block) {
            return block.text == text && block.column == column && block.continues;
        });
    }

    // Puts them into the column from `y` on; returns where they end.
    int place(const Pieces &pieces, PlacedColumn &column, int y)
    {
        if (pieces.size() == 1)
            return place(pieces.front(), column, y);
        const auto [parts, sideBySide] = part_page(pieces);
        if (sideBySide)
            return place_side_by_side(parts, column, y);
        for (const Pieces &next : parts)
            y = place(next, column, y);
        return y;
    }

    int place_side_by_side(const std::vector<Pieces> &parts, PlacedColumn &column, int y)
    {
        PlacedPart row;
        int end = y;
        const std::vector<int> edges = cell_edges(parts, column);
        for (size_t i = 0; i < parts.size(); ++i) {
            PlacedColumn &next = row.columns.emplace_back(PlacedColumn{edges[i], edges[i + 1], {}});
            const bool before = std::exchange(besideNext_, besideNext_ || i + 1 < parts.size());
            end = std::max(end, place(parts[i], next, y));
            besideNext_ = before;
        }
        column.parts.push_back(std::move(row));
        return end;
    }

    // Each cell ends where the next part begins. A line that is wider in the document's fonts than on the page gets its room
    // where nothing stands: else a page number would be broken in two.
    std::vector<int> cell_edges(const std::vector<Pieces> &parts, const PlacedColumn &column) const
    {
        std::vector<int> edges = {column.left};
        for (size_t i = 1; i < parts.size(); ++i)
            edges.push_back(std::max(around(parts[i]).left, edges.back() + SAME_EDGE));
        edges.push_back(std::max(column.right, edges.back() + SAME_EDGE));
        for (size_t i = 1; i < parts.size(); ++i) {
            const int middle = (around(parts[i - 1]).right + edges[i]) / 2;
            edges[i] -=
                std::clamp(lacking_room(parts[i], edges[i], edges[i + 1]).left, 0, std::max(edges[i] - middle, 0));
        }
        if (column.right == textRight_) {
            const int lacking = lacking_room(parts.back(), edges[parts.size() - 1], edges.back()).right;
            edges.back() += std::clamp(lacking, 0, std::max(int(page_.paper.cx) - edges.back(), 0) / 2);
        }
        return edges;
    }

    struct Room {
        int left = 0, right = 0;
    };

    // What the widest line of a cell needs beyond its edges.
    Room lacking_room(const Pieces &cell, int left, int right) const
    {
        constexpr int SPARE = 40; // no two programs set a line equally wide
        Room lacking;
        for (const Piece &piece : cell) {
            for (const TextParagraph &paragraph : piece.block->paragraphs) {
                const TextPlace &place = paragraph.place;
                if (!place.lines || is_wrapped(paragraph))
                    continue;
                const int width = LineBreaks(paragraph).longest_line() * looks_.letter_width(paragraph) / 100 + SPARE;
                if (paragraph.alignment == RIGHT)
                    lacking.left = std::max(lacking.left, width - (place.right - left));
                else
                    lacking.right = std::max(lacking.right, width - (right - place.left));
            }
        }
        return lacking;
    }

    int place(const Piece &piece, PlacedColumn &column, int y)
    {
        for (const PanelPart &part : panelParts_) {
            if (&part.block == piece.block)
                return place(part, column, y);
        }
        for (const TextParagraph &paragraph : piece.block->paragraphs)
            y = place(paragraph, piece.rect, column, y);
        if (piece.block->rows.empty() && !piece.block->picture && !piece.block->rule)
            return y;
        PlacedPart part;
        part.block = piece.block;
        part.left = std::max(piece.rect.left - column.left, 0);
        part.right = std::max(column.right - piece.rect.right, 0);
        part.space = std::max(piece.rect.top - y, 0);
        part.top = std::max(y, piece.rect.top);
        part.height = Height(piece.rect);
        column.parts.push_back(part);
        return part.top + std::max(Height(piece.rect), table_height(*piece.block));
    }

    int table_height(const TextBlock &block)
    {
        const auto [found, isNew] = tableHeights_.emplace(&block, 0);
        if (isNew && !block.rows.empty()) {
            const FittedTable table(block);
            for (const TableRow &row : block.rows)
                found->second += table.height(row);
        }
        return found->second;
    }

    int place(const TextParagraph &paragraph, const RECT &block, PlacedColumn &column, int y)
    {
        const int size = paragraph.largest() * TWIPS_PER_POINT, single = size * SINGLE_LINE / 100,
                  below = size * BELOW_BASELINE / 100;
        TextPlace place = paragraph.place;
        if (!place.lines) // only its block is known
            place = {.lines = 1, .left = block.left, .right = block.right, .baseline = y + single - below};
        PlacedPart part;
        part.paragraph = &paragraph;
        part.letterWidth = looks_.letter_width(paragraph);
        int line = looks_.line_step(paragraph, single, place.baseline + below - y);
        const bool isLow = place.baseline + below - line < y - SAME_EDGE; // lower than on the page
        if (isLow)
            line = line * shares_.lines / 100;
        part.lineHeight = (line * 100 + single / 2) / std::max(single, 1);
        const int space = place.baseline + below - line - y;
        part.space = std::max((space + TWIPS_PER_POINT / 2) / TWIPS_PER_POINT * TWIPS_PER_POINT, 0);
        place_across(part, place, column);
        const LineBreaks breaks(paragraph);
        const int width = column.right - column.left - part.left - part.right;
        part.letterWidth =
            breaks.fitting_width(place.lines + place.linesBehind, width, part.firstIndent, part.letterWidth);
        const auto lines = [&] {
            return place.linesBehind ? place.lines
                                     : breaks.lines(width, part.firstIndent, part.letterWidth * part.letterSize / 100);
        };
        if (isLow)
            part.letterSize = shares_.lowPrint;
        if (lines() > place.lines)
            part.letterSize = std::min(part.letterSize, shares_.wrappedPrint);
        part.letterSize = print_size(paragraph, breaks.widest_word() * part.letterWidth / 100, width, part.letterSize);
        column.parts.push_back(part);
        if (place.linesBehind)
            endBehind_ = place.endBehind + below;
        return y + part.space + std::max(place.lines, lines()) * line * part.letterSize / 100;
    }

    // As wanted, but no word is broken in two, and all can be read.
    static int print_size(const TextParagraph &paragraph, int widestWord, int width, int wanted)
    {
        constexpr int SMALLEST = 6, USUAL = 100; // points, per cent
        const int whole = USUAL * width / std::max(widestWord, 1),
                  least = std::min(USUAL, USUAL * SMALLEST / std::max(paragraph.size(), 1));
        return std::max(whole >= SMALLEST_PRINT ? std::min(wanted, whole) : wanted, least);
    }

    // Text keeps its distance from the edge of a panel, however small.
    int snapped(int distance) const { return !onPanel_ && std::abs(distance) < SAME_EDGE ? 0 : std::max(distance, 0); }

    void place_across(PlacedPart &part, const TextPlace &place, const PlacedColumn &column) const
    {
        const TextParagraph &paragraph = *part.paragraph;
        const int before = place.left - column.left, behind = column.right - place.right;
        switch (paragraph.alignment) {
        case RIGHT: part.right = snapped(behind); break;
        case CENTRE:
            part.left = snapped(std::max(before - behind, 0));
            part.right = snapped(std::max(behind - before, 0));
            break;
        default:
            part.left = snapped(before);
            part.firstIndent = std::abs(place.firstIndent) < SAME_EDGE ? 0 : place.firstIndent;
            part.right = !is_wrapped(paragraph) && !reaches_right(paragraph) ? 0
                         : besideNext_                                       ? std::max(behind, 0)
                                                                             : snapped(behind);
        }
        // What stood across the space between two columns moves into its own.
        const int width = column.right - column.left, spare = width - std::min(width, place.right - place.left);
        part.left = std::min(part.left, spare);
        part.right = std::min(part.right, spare - part.left);
    }

    const TextPage &page_;
    const UsualLooks looks_;
    const std::vector<PanelPart> panelParts_;
    std::map<const TextBlock *, int> tableHeights_; // with their text, twips
    Shares shares_;
    int textRight_ = 0, textBottom_ = 0; // where the page's text may end
    int endBehind_ = 0;                  // where the last paragraph of a column ends in the next one
    bool onPanel_ = false;
    bool besideNext_ = false; // text follows on the right, and keeps its distance
};

} // namespace

// Text that needs more room than on the page has its lines nearer to each other, or smaller print, rather than the last ones on
// another sheet.
PagePlaces place_parts(const TextPage &page, const RECT &text, Squeeze squeeze)
{
    constexpr int NEAREST = 88, STEP = 3; // per cent
    constexpr int PRINT_STEP = 5;         // per cent
    constexpr int BEHIND_CELLS = 320;     // twips: a line more than reckoned sends a part of the row to another sheet
    Placer placer(page);
    Shares shares;
    PagePlaces placed = placer.place(text, shares);
    const bool endsInCells =
        !placed.text.parts.empty() && !placed.text.parts.back().columns.empty() && !placed.text.parts.back().flows;
    const int room = text.bottom - (endsInCells ? BEHIND_CELLS : 0);
    const auto fits = [&](int &share, int least, int step) {
        while (placed.end > room && share - step >= least) {
            share -= step;
            placed = placer.place(text, shares);
        }
        return placed.end <= room;
    };
    if (fits(shares.lines, NEAREST, STEP) || squeeze == Squeeze::LINES)
        return placed;
    const PagePlaces readable = placed;
    const bool isOne =
        fits(shares.wrappedPrint, SMALLEST_PRINT, PRINT_STEP) || fits(shares.lowPrint, SMALLEST_PRINT, PRINT_STEP);
    return isOne ? placed : readable;
}
