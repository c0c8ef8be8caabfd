// How tables look in HTML: their lines and shades, and where the text of a cell stands.

#include <algorithm>

#include "atm.h"
#include "html_writer.h"
#include "tables/cell_places.h"
#include "tables/table_columns.h"

void HtmlWriter::write_table(const TextBlock &block)
{
    if (block.rows.empty())
        return;
    if (level_ == HtmlLevel::HTML_2) {
        write_rows_as_text(block);
        return;
    }
    const TableColumns columns(block.rows);
    if (sheets_)
        html_ += "<table summary=\"Table with " + std::to_string(columns.count()) + " columns\"" +
                 look(0, block.size()) + ">\n";
    else
        html_ += has_lines(block) ? "<table border=\"1\" cellpadding=\"4\">\n" : "<table cellpadding=\"4\">\n";
    int top = in_places() ? in_twips(block.rect, resolution_).top : 0;
    const bool middle = in_places() && fills_rows_in_middle(block.rows, top);
    const std::vector<CellSpaces> spaces = spaces_in_columns(block.rows, in_twips(block.rect, resolution_).left);
    for (const TableRow &row : block.rows) {
        html_ += "<tr>";
        int edge = 0;
        for (size_t i = 0; i < row.cells.size(); ++i) {
            const size_t before = columns.up_to(edge);
            edge += i < row.widths.size() ? row.widths[i] : 0;
            const size_t span = columns.up_to(edge) - before;
            html_ += "<td";
            if (span > 1)
                html_ += " colspan=\"" + std::to_string(span) + "\"";
            html_ += look(row.cells[i].empty() ? 0 : row.cells[i].front().alignment, size_, false,
                          box(row, i, top, middle, row.cells.size() == spaces.size() ? spaces[i] : CellSpaces{})) +
                     ">";
            write_cell(row.cells[i]);
            html_ += "</td>";
        }
        html_ += "</tr>\n";
        top += row.height;
    }
    html_ += "</table>\n";
}

bool HtmlWriter::has_lines(const TextBlock &table)
{
    return std::any_of(table.rows.begin(), table.rows.end(), [](const TableRow &row) {
        return row.rules.empty() ||
               std::any_of(row.rules.begin(), row.rules.end(), [](int sides) { return sides != 0; });
    });
}

// The lines around a cell, and on a page whose parts have their places its size and where its text stands.
std::string HtmlWriter::box(const TableRow &row, size_t cell, int top, bool middle, CellSpaces beside) const
{
    std::string style;
    const int rules = cell < row.rules.size() ? row.rules[cell] : ATM_RULES_ALL;
    if (rules != ATM_RULES_ALL) {
        style = "border-width:";
        for (const int rule : {ATM_RULE_TOP, ATM_RULE_RIGHT, ATM_RULE_BOTTOM, ATM_RULE_LEFT})
            style += rules & rule ? " 1px" : " 0";
    }
    if (cell < row.shades.size() && row.shades[cell] != NO_SHADE)
        style += (style.empty() ? "" : "; ") + ("background: " + shade_name(row.shades[cell]));
    if (!in_places() || !row.height || cell >= row.widths.size())
        return style;
    const auto &text = row.cells[cell];
    const bool isText = !text.empty() && !text.front().picture;
    const int behind = isText && text.front().alignment == RIGHT ? std::max(beside.right, PADDING) : PADDING;
    const int before = isText && text.front().alignment != RIGHT ? std::max(beside.left, PADDING) : PADDING;
    style += (style.empty() ? "" : "; ") + ("padding: 0 " + points(behind)) + " 0 " + points(before) +
             "; width: " + points(std::max(row.widths[cell] - behind - before + 2 * PADDING, 0)) +
             "; height: " + points(row.height) +
             (middle ? "; vertical-align: middle" : "; padding-top: " + points(space_above(text, top)));
    return style;
}

void HtmlWriter::write_cell(const std::vector<TextParagraph> &cell)
{
    for (const TextParagraph &paragraph : cell) {
        if (paragraph.picture) {
            write_picture_in_cell(paragraph);
            continue;
        }
        if (&paragraph != &cell.front() && !(&paragraph)[-1].picture)
            html_ += "<br" + end_;
        write_runs(paragraph.runs, paragraph.size(), false);
    }
}

void HtmlWriter::write_rows_as_text(const TextBlock &block)
{
    html_ += "<pre>\n";
    for (const TableRow &row : block.rows) {
        std::string line;
        for (const auto &cell : row.cells) {
            line += &cell == &row.cells.front() ? "" : "\t";
            for (const TextParagraph &paragraph : cell)
                line += (&paragraph == &cell.front() ? "" : " ") + paragraph.text();
        }
        std::replace(line.begin(), line.end(), '\n', ' ');
        html_ += escape(line) + "\n";
    }
    html_ += "</pre>\n";
}
