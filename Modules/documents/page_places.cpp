#include "page_places.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <map>
#include <utility>

#include "letter_widths.h"
#include "line_breaks.h"
#include "page_parts.h"
#include "rects.h"

namespace {

enum { LEFT, RIGHT, CENTRE, JUSTIFIED }; // of TextParagraph::alignment
constexpr int TWIPS_PER_INCH = 1440, TWIPS_PER_POINT = 20;
constexpr int SAME_EDGE = 100; // edges so near each other are meant to be one

// Lines that end on purpose need no edge.
bool is_wrapped(const TextParagraph &paragraph)
{
    const std::string text = paragraph.text();
    return paragraph.place.lines > 1 + std::count(text.begin(), text.end(), '\n');
}

class Placer {
public:
    explicit Placer(const TextPage &page) : page_(page) { find_letter_widths(); }

    PlacedColumn place(const RECT &text)
    {
        PlacedColumn column{text.left, text.right, {}};
        int y = text.top;
        const Pieces pieces = pieces_of(page_.blocks, page_.resolution);
        for (size_t i = 0, end = 0; i < pieces.size(); i = end) {
            const int number = pieces[i].block->text;
            while (end < pieces.size() && pieces[end].block->text == number)
                ++end;
            const Pieces next(pieces.begin() + std::ptrdiff_t(i), pieces.begin() + std::ptrdiff_t(end));
            y = number ? place_text_in_columns(next, column, y) : place(next, column, y);
        }
        return column;
    }

private:
    int place_text_in_columns(const Pieces &pieces, PlacedColumn &column, int y)
    {
        std::vector<Pieces> parts;
        for (const Piece &piece : pieces) {
            parts.resize(std::max(parts.size(), size_t(piece.block->column) + 1));
            parts[size_t(piece.block->column)].push_back(piece);
        }
        PlacedPart text;
        text.flows = true;
        int end = y, start = y;
        for (const Pieces &part : parts) {
            const RECT rect = around(part);
            PlacedColumn &next = text.columns.emplace_back(PlacedColumn{rect.left, rect.right, {}});
            endBehind_ = y;
            end = std::max(end, place(part, next, start));
            start = endBehind_;
        }
        column.parts.push_back(std::move(text));
        return end;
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
        int end = y, left = column.left;
        for (size_t i = 0; i < parts.size(); ++i) {
            const int right = i + 1 < parts.size() ? std::max(around(parts[i + 1]).left, left + SAME_EDGE)
                                                   : std::max(column.right, left + SAME_EDGE);
            PlacedColumn &next = row.columns.emplace_back(PlacedColumn{left, right, {}});
            end = std::max(end, place(parts[i], next, y));
            left = right;
        }
        column.parts.push_back(std::move(row));
        return end;
    }

    int place(const Piece &piece, PlacedColumn &column, int y)
    {
        for (const TextParagraph &paragraph : piece.block->paragraphs)
            y = place(paragraph, piece.rect, column, y);
        if (piece.block->rows.empty() && !piece.block->picture)
            return y;
        PlacedPart part;
        part.block = piece.block;
        part.left = std::max(piece.rect.left - column.left, 0);
        part.space = std::max(piece.rect.top - y, 0);
        column.parts.push_back(part);
        return std::max(y, piece.rect.top) + Height(piece.rect);
    }

    int place(const TextParagraph &paragraph, const RECT &block, PlacedColumn &column, int y)
    {
        const int size = paragraph.size() * TWIPS_PER_POINT, single = size * SINGLE_LINE / 100,
                  below = size * BELOW_BASELINE / 100;
        TextPlace place = paragraph.place;
        if (!place.lines) // only its block is known
            place = {.lines = 1, .left = block.left, .right = block.right, .baseline = y + single - below};
        PlacedPart part;
        part.paragraph = &paragraph;
        part.letterWidth = letter_width(paragraph);
        const int line = place.step ? place.step : std::clamp(place.baseline + below - y, single * 3 / 4, single);
        part.lineHeight = (line * 100 + single / 2) / std::max(single, 1);
        const int space = place.baseline + below - line - y;
        part.space = std::max((space + TWIPS_PER_POINT / 2) / TWIPS_PER_POINT * TWIPS_PER_POINT, 0);
        place_across(part, place, column);
        part.letterWidth = LineBreaks(paragraph).fitting_width(place.lines + place.linesBehind,
                                                               column.right - column.left - part.left - part.right,
                                                               part.firstIndent, part.letterWidth);
        column.parts.push_back(part);
        if (place.linesBehind)
            endBehind_ = place.endBehind + below;
        return y + part.space + place.lines * line;
    }

    static int snapped(int distance) { return std::abs(distance) < SAME_EDGE ? 0 : std::max(distance, 0); }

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
            part.right = is_wrapped(paragraph) ? snapped(behind) : 0;
        }
    }

    // ---- widths of letters ----

    struct Look {
        int font, size;
        bool bold;
        auto operator<=>(const Look &) const = default;
    };

    static Look look_of(const TextParagraph &paragraph)
    {
        const TextStyle &style = paragraph.runs.front().style;
        return {style.font, paragraph.size(), style.bold};
    }

    // Letters of one look are equally wide on the whole page: each paragraph is measured, and most of the text decides.
    void find_letter_widths()
    {
        std::map<Look, std::map<int, size_t>> measured;
        for (const TextBlock &block : page_.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs) {
                if (!paragraph.runs.empty() && paragraph.place.lines)
                    measured[look_of(paragraph)][paragraph.place.letterWidth] += paragraph.text().size();
            }
        }
        for (const auto &[look, widths] : measured) {
            size_t all = 0, narrower = 0;
            for (const auto &[width, letters] : widths)
                all += letters;
            for (const auto &[width, letters] : widths) {
                narrower += letters;
                if (2 * narrower >= all) {
                    letterWidths_[look] = width;
                    break;
                }
            }
        }
    }

    int letter_width(const TextParagraph &paragraph) const
    {
        constexpr int NARROWEST = 70, WIDEST = 140, USUAL = 100, UNSEEN = 1;
        const auto found = paragraph.runs.empty() ? letterWidths_.end() : letterWidths_.find(look_of(paragraph));
        const int width = found == letterWidths_.end() ? USUAL : found->second;
        return std::abs(width - USUAL) <= UNSEEN ? USUAL : std::clamp(width, NARROWEST, WIDEST);
    }

    const TextPage &page_;
    std::map<Look, int> letterWidths_; // per cent
    int endBehind_ = 0;                // where the last paragraph of a column ends in the next one
};

} // namespace

PlacedColumn place_parts(const TextPage &page, const RECT &text) { return Placer(page).place(text); }
