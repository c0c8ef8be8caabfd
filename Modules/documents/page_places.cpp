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
constexpr int TWIPS_PER_POINT = 20;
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

    PlacedPage place(const RECT &text)
    {
        PlacedPage placed{{text.left, text.right, {}}, {}};
        Pieces pieces = pieces_of(page_.blocks, page_.resolution);
        for (const Piece &piece : take_foot(pieces))
            placed.foot.push_back(place_foot(piece));
        int y = text.top;
        for (const Pieces &next : part_at_texts(pieces))
            y = next.front().block->text ? place_text_in_columns(next, placed.text, y) : place(next, placed.text, y);
        return placed;
    }

private:
    // Takes out what stands apart from all else near the paper's lower edge.
    Pieces take_foot(Pieces &pieces) const
    {
        constexpr int GAP = 100, FOOT_SHARE = 8, LINES_SHARE = 16;
        const int paper = page_.paper.cy;
        Pieces foot;
        int textEnd = 0, top = paper;
        const auto isFoot = [&](const Piece &piece) {
            return piece.rect.top > paper - paper / FOOT_SHARE && Height(piece.rect) < paper / LINES_SHARE &&
                   !piece.block->paragraphs.empty() && !piece.block->text;
        };
        for (const Piece &piece : pieces) {
            if (isFoot(piece))
                top = std::min(top, piece.rect.top);
            else
                textEnd = std::max(textEnd, piece.rect.bottom);
        }
        if (textEnd && top - textEnd >= GAP) {
            const auto end =
                std::stable_partition(pieces.begin(), pieces.end(), [&](const Piece &p) { return !isFoot(p); });
            foot.assign(end, pieces.end());
            pieces.erase(end, pieces.end());
        }
        return foot;
    }

    PlacedPage::Foot place_foot(const Piece &piece)
    {
        const int spare = Width(piece.rect) / 10; // in another font it may be wider
        PlacedPage::Foot foot{{piece.rect.left, std::min(piece.rect.right + spare, int(page_.paper.cx)), {}},
                              piece.rect.top};
        place(piece, foot.column, piece.rect.top);
        return foot;
    }

    // What is above, between and below the texts that run through columns, and these.
    std::vector<Pieces> part_at_texts(const Pieces &pieces) const
    {
        std::map<int, int> tops; // of the texts, by their number
        for (const Piece &piece : pieces) {
            if (const int text = piece.block->text)
                tops[text] = std::min(tops.emplace(text, piece.rect.top).first->second, piece.rect.top);
        }
        std::map<std::pair<int, int>, Pieces> parts; // by the top of the text, and what is below it
        for (const Piece &piece : pieces) {
            int above = INT_MIN;
            for (const auto &[text, top] : tops)
                above = top <= piece.rect.top ? std::max(above, top) : above;
            const int text = piece.block->text;
            parts[text ? std::pair(tops[text], 0) : std::pair(above, 1)].push_back(piece);
        }
        std::vector<Pieces> all;
        for (auto &[place, part] : parts)
            all.push_back(std::move(part));
        return all;
    }

    int place_text_in_columns(const Pieces &pieces, PlacedColumn &column, int y)
    {
        PlacedPart text;
        text.flows = true;
        int end = y, start = y;
        for (const RECT &rect : columns_of(pieces.front().block->text)) {
            const int number = int(text.columns.size());
            Pieces part;
            std::copy_if(pieces.begin(), pieces.end(), std::back_inserter(part),
                         [=](const Piece &piece) { return piece.block->column == number; });
            PlacedColumn &next = text.columns.emplace_back(PlacedColumn{rect.left, rect.right, {}});
            endBehind_ = y;
            end = std::max(end, part.empty() ? y : place(part, next, start));
            start = endBehind_;
        }
        column.parts.push_back(std::move(text));
        return end;
    }

    // Also those whose text all belongs to a paragraph of the column before.
    std::vector<RECT> columns_of(int text) const
    {
        std::vector<RECT> columns;
        for (const TextBlock &block : page_.blocks) {
            if (block.text != text)
                continue;
            columns.resize(std::max(columns.size(), size_t(block.column) + 1));
            columns[size_t(block.column)] = Hull(columns[size_t(block.column)], in_twips(block.rect, page_.resolution));
        }
        return columns;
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

PlacedPage place_parts(const TextPage &page, const RECT &text) { return Placer(page).place(text); }
