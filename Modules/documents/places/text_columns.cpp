#include "text_columns.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <map>
#include <utility>

#include "atm.h"
#include "rects.h"

namespace {

bool is_like(int a, int b, int tolerance) { return std::abs(a - b) <= tolerance; }

// Whether its parts only follow each other.
bool is_one_column(const Pieces &column)
{
    return std::none_of(column.begin(), column.end(), [&](const Piece &a) {
        return std::any_of(column.begin(), column.end(),
                           [&](const Piece &b) { return is_beside(a.rect, b.rect) && OverlapDown(a.rect, b.rect); });
    });
}

bool has_table(const Pieces &column)
{
    return std::any_of(column.begin(), column.end(), [](const Piece &piece) { return !piece.block->rows.empty(); });
}

// Larger than the text below it.
bool begins_with_title(const Pieces &column)
{
    constexpr int LARGER = 120; // per cent
    const auto text = std::max_element(column.begin(), column.end(),
                                       [](const Piece &a, const Piece &b) { return Height(a.rect) < Height(b.rect); });
    const std::vector<TextParagraph> &first = column.front().block->paragraphs;
    return !first.empty() && first.front().size() * 100 >= LARGER * text->block->size();
}

// Only what fills its columns: they are filled anew when somebody changes the text. Tables do not go on in the next one: word
// processors send them to another sheet. Columns that all have a title are texts of their own.
bool hold_one_text(const std::vector<Pieces> &columns)
{
    constexpr int SAME_WIDTH_SHARE = 10, SAME_END = 600; // twips
    const RECT first = around(columns.front());
    return !std::all_of(columns.begin(), columns.end(), begins_with_title) &&
           std::all_of(columns.begin(), columns.end(), [&](const Pieces &column) {
               const RECT rect = around(column);
               return is_one_column(column) && !has_table(column) && Height(rect) >= LOWEST_COLUMN &&
                      is_like(Width(rect), Width(first), Width(first) / SAME_WIDTH_SHARE) &&
                      is_like(rect.top, first.top, SAME_END) && is_like(rect.bottom, first.bottom, SAME_END);
           });
}

// As those of a document do. They reach no further out than to the next column.
bool begin_at_margin(const std::vector<Pieces> &columns, int margin)
{
    int gap = INT_MAX;
    for (size_t i = 1; i < columns.size(); ++i)
        gap = std::min<int>(gap, around(columns[i]).left - around(columns[i - 1]).right);
    return around(columns.front()).left - margin <= gap;
}

// A document's columns fill the room between its margins. All of them reach as much further to a side as the outermost
// one, so that a paragraph has one indent in all.
std::vector<RECT> between_margins(std::vector<RECT> columns, int start, int end)
{
    constexpr int LEAST_GAP = 120; // a line between them may count with one of them
    int gap = end - start;
    for (size_t i = 1; i < columns.size(); ++i) {
        const int lacking = LEAST_GAP - (columns[i].left - columns[i - 1].right);
        if (lacking > 0) {
            columns[i].left += lacking / 2;
            columns[i - 1].right -= lacking - lacking / 2;
        }
        gap = std::min<int>(gap, columns[i].left - columns[i - 1].right - SAME_EDGE);
    }
    gap = std::max(gap, 0);
    const int left = std::clamp(columns.front().left - start, 0, gap),
              right = std::clamp(end - columns.back().right, 0, gap - left);
    for (RECT &column : columns) {
        column.left -= left;
        column.right += right;
    }
    return columns;
}

// Also those whose text all belongs to a paragraph of the column before.
std::vector<RECT> columns_of(const TextPage &page, int text)
{
    std::vector<RECT> columns;
    for (const TextBlock &block : page.blocks) {
        if (block.text != text)
            continue;
        columns.resize(std::max(columns.size(), size_t(block.column) + 1));
        columns[size_t(block.column)] = Hull(columns[size_t(block.column)], in_twips(block.rect, page.resolution));
    }
    return columns;
}

} // namespace

void find_text_columns(std::vector<TextBlock> &page, int resolution)
{
    int texts = 0;
    const Pieces all = pieces_of(page, resolution);
    if (all.size() < 2)
        return;
    const auto note = [&](const std::vector<Pieces> &columns) {
        if (!hold_one_text(columns) || !begin_at_margin(columns, around(all).left))
            return;
        ++texts;
        for (size_t column = 0; column < columns.size(); ++column) {
            for (const Piece &piece : columns[column]) {
                TextBlock &block = page[size_t(piece.block - page.data())];
                block.text = texts;
                block.column = int(column);
            }
        }
    };
    const Parting whole = part_page(all);
    if (whole.sideBySide)
        return note(whole.parts);
    for (const Pieces &part : whole.parts) {
        if (part.size() < 2)
            continue;
        if (const Parting inner = part_page(part); inner.sideBySide)
            note(inner.parts);
    }
}

std::vector<Pieces> part_at_texts(const Pieces &pieces)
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

std::vector<RECT> columns_of_text(const TextPage &page, int text, int start, int end)
{
    return between_margins(columns_of(page, text), start, end);
}
