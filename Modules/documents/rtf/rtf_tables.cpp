// How tables look in RTF: their lines and shades, how high their rows are, and where the text of a cell stands.

#include <algorithm>
#include <climits>
#include <utility>

#include "atm.h"
#include "rtf_writer.h"
#include "tables/cell_places.h"
#include "tables/fitted_table.h"

namespace {

constexpr std::pair<int, char> SIDES[] = {
    {ATM_RULE_TOP, 't'}, {ATM_RULE_LEFT, 'l'}, {ATM_RULE_BOTTOM, 'b'}, {ATM_RULE_RIGHT, 'r'}}; // of a cell

} // namespace

void RtfWriter::write_table(const TextBlock &block, int left)
{
    if (block.rows.empty())
        return;
    if (afterTable_)
        write_gap(0); // else both would be one
    ++depth_;
    write_rows(block, left);
    --depth_;
    afterTable_ = true;
}

void RtfWriter::write_rows(const TextBlock &block, int left)
{
    const FittedTable table(block, document_.inPlaces ? INT_MAX : text_width());
    int top = in_twips(block.rect, resolution_).top;
    const bool middle = document_.inPlaces && fills_rows_in_middle(block.rows, top);
    const std::vector<CellSpaces> spaces = spaces_in(block, table);
    const int size = size_in(table);
    for (const TableRow &row : block.rows) {
        top += row.height;
        if (row.cells.empty())
            continue;
        const std::vector<int> edges = table.edges(row);
        const std::string head = row_head(block, row, edges, left, middle);
        lineHeight_ = document_.inPlaces ? line_height_in(row, size) : 100;
        if (depth_ == 1)
            rtf_ += head;
        for (size_t i = 0; i < row.cells.size(); ++i) {
            const int space = document_.inPlaces && !middle ? std::min(space_above(row.cells[i], top - row.height),
                                                                       spare_height(row, row.cells[i], table))
                                                            : 0;
            const bool inPlace = document_.inPlaces && row.cells.size() == spaces.size();
            write_cell(row.cells[i], table, edges[i] - (i ? edges[i - 1] : 0), space,
                       inPlace ? spaces[i] : CellSpaces{}, middle);
            end_cell();
        }
        end_row(head);
    }
    lineHeight_ = 100;
}

// Of its letters as they are written.
int RtfWriter::size_in(const FittedTable &table) const
{
    return table.has_smaller_letters() ? table.size() : letter_size(table.size());
}

// Above the text of a cell: a row grows with it, and the last ones of a long table would go to another sheet.
int RtfWriter::spare_height(const TableRow &row, const std::vector<TextParagraph> &cell, const FittedTable &table) const
{
    const int text = lines_in(cell) * line_height(size_in(table)) * lineHeight_ / 100;
    return row.height ? std::max(row.height - text, 0) : INT_MAX;
}

// As on the page, where the text of all cells has room enough.
std::vector<CellSpaces> RtfWriter::spaces_in(const TextBlock &block, const FittedTable &table) const
{
    std::vector<CellSpaces> spaces = spaces_in_columns(block.rows, in_twips(block.rect, resolution_).left);
    for (const TableRow &row : block.rows) {
        const std::vector<int> edges = table.edges(row);
        for (size_t i = 0; row.cells.size() == spaces.size() && i < edges.size(); ++i) {
            const int room = FittedTable::CELL_GAP + table.spare_room(row.cells[i], edges[i] - (i ? edges[i - 1] : 0));
            spaces[i] = {std::min(spaces[i].left, room), std::min(spaces[i].right, room)};
        }
    }
    return spaces;
}

std::string RtfWriter::row_head(const TextBlock &block, const TableRow &row, const std::vector<int> &edges, int left,
                                bool middle) const
{
    std::string head = "\\trowd\\trgaph" + std::to_string(FittedTable::CELL_GAP);
    if (document_.inPlaces && row.height)
        head += "\\trrh" + std::to_string(row.height);
    head += block.alignment == CENTRE && !document_.inPlaces ? "\\trqc" : "\\trleft" + std::to_string(left);
    for (size_t i = 0; i < edges.size(); ++i) {
        const int rules = i < row.rules.size() ? row.rules[i] : row.rules.empty() ? ATM_RULES_ALL : 0;
        for (const auto &[rule, side] : SIDES) {
            if (rules & rule)
                head += std::string("\\clbrdr") + side + "\\brdrs\\brdrw10";
        }
        if (middle)
            head += "\\clvertalc";
        if (const auto shade = shades_.find(i < row.shades.size() ? row.shades[i] : NO_SHADE); shade != shades_.end())
            head += "\\clcbpat" + std::to_string(shade->second);
        head += "\\cellx" + std::to_string(left + edges[i]);
    }
    return head + '\n';
}

void RtfWriter::write_cell(const std::vector<TextParagraph> &cell, const FittedTable &table, int width, int space,
                           CellSpaces beside, bool middle)
{
    if (cell.empty()) {
        begin_paragraph(LEFT);
        write_line_height(lineHeight_);
        write_mark_size(table.size());
    }
    for (const TextParagraph &paragraph : cell) {
        if (&paragraph != &cell.front())
            rtf_ += "\\par\n";
        if (paragraph.picture) {
            write_picture_in_cell(paragraph, width, middle);
            continue;
        }
        begin_paragraph(paragraph.alignment);
        if (space >= TWIPS_PER_POINT && &paragraph == &cell.front())
            command("\\sb", space);
        const bool right = paragraph.alignment == RIGHT, left = !right && paragraph.alignment != CENTRE;
        if (right && beside.right > 2 * FittedTable::CELL_GAP)
            command("\\ri", beside.right - FittedTable::CELL_GAP);
        const int indent = left && beside.left > 2 * FittedTable::CELL_GAP ? beside.left - FittedTable::CELL_GAP : 0;
        if (indent)
            command("\\li", indent);
        write_line_height(lineHeight_);
        letterWidth_ = table.letter_width(paragraph, width - indent);
        if (document_.inPlaces) // they take the room that they have on the page
            letterWidth_ = letterWidth_ * table.size() / size_in(table);
        write_runs(paragraph, table.size(), table.has_smaller_letters());
        letterWidth_ = 100;
    }
}

// A row inside a cell is described behind its text.
void RtfWriter::end_row(const std::string &row)
{
    if (depth_ > 1)
        rtf_ += "{\\*\\nesttableprops" + row + "\\nestrow}{\\nonesttables\\par}\n";
    else
        rtf_ += "\\row\n";
}
