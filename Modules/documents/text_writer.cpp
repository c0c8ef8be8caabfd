// Text: a line for each paragraph, or for each row of a table.

#include <algorithm>
#include <sstream>

#include "tables/table_columns.h"
#include "writers.h"

namespace {

std::string cell_text(const std::vector<TextParagraph> &cell)
{
    std::string text;
    for (const TextParagraph &paragraph : cell)
        text += (text.empty() ? "" : " ") + paragraph.text();
    std::replace(text.begin(), text.end(), '\n', ' '); // a line is a row
    return text;
}

int first_color(const std::vector<TextParagraph> &cell)
{
    for (const TextParagraph &paragraph : cell) {
        for (const TextRun &run : paragraph.runs) {
            if (run.style.color)
                return run.style.color;
        }
    }
    return 0;
}

// As tables are exchanged: a text in quotes may hold separators, and its quotes are doubled.
std::string field(const std::string &text, char separator, bool quotes)
{
    const bool number = !text.empty() && text.find_first_not_of("0123456789.,-+") == text.npos;
    const bool mustQuote = text.find(separator) != text.npos || text.find('"') != text.npos;
    if (!mustQuote && (number || !quotes))
        return text;
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"')
            quoted += '"';
        quoted += c;
    }
    return quoted + '"';
}

} // namespace

std::string write_text(const Document &document, TextForm form)
{
    std::string text;
    auto leaveSpace = [&text, form] {
        if (!text.empty() && form == TextForm::PARAGRAPHS)
            text += '\n';
    };
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            bool first = !block.continues;
            for (const TextParagraph &paragraph : block.paragraphs) {
                if (first || paragraph.apart)
                    leaveSpace();
                first = false;
                text += paragraph.text() + '\n';
            }
            if (!block.rows.empty())
                leaveSpace();
            for (const TableRow &row : block.rows) {
                std::string line;
                for (const auto &cell : row.cells)
                    line += (&cell == &row.cells.front() ? "" : "\t") + cell_text(cell);
                text += line + '\n';
            }
        }
    }
    return text;
}

std::string write_delimited(const Document &document, char separator, bool quotes)
{
    std::string text;
    for (const TextPage &page : document.pages) {
        for (const std::vector<SheetCell> &row : rows_of(page)) {
            for (const SheetCell &cell : row)
                text += (&cell == &row.front() ? "" : std::string(1, separator)) + field(cell.text, separator, quotes);
            text += '\n';
        }
    }
    return text;
}

// What a leader leads to has its own cell.
static std::vector<SheetCell> cells_of(const std::string &line, bool bold)
{
    const size_t leader = line.rfind(LEADER);
    if (leader == line.npos)
        return {{line, bold, 0, 0, false}};
    return {{line.substr(0, leader), bold, 0, 0, true}, {line.substr(leader + 1), bold, 0, 0, true}};
}

std::vector<std::vector<SheetCell>> rows_of(const TextPage &page)
{
    std::vector<std::vector<SheetCell>> rows;
    const auto isBold = [](const TextParagraph &paragraph) {
        return !paragraph.runs.empty() && std::all_of(paragraph.runs.begin(), paragraph.runs.end(),
                                                      [](const TextRun &run) { return run.style.bold; });
    };
    for (const TextBlock &block : page.blocks) {
        for (const TextParagraph &paragraph : block.paragraphs) {
            std::string text;
            for (const TextRun &run : paragraph.runs)
                text += run.text;
            std::istringstream lines(text);
            for (std::string line; std::getline(lines, line);)
                rows.push_back(cells_of(line, isBold(paragraph)));
        }
        const TableColumns columns(block.rows);
        for (const TableRow &row : block.rows) {
            auto &cells = rows.emplace_back();
            int edge = 0;
            for (size_t i = 0; i < row.cells.size(); ++i) {
                const auto &cell = row.cells[i];
                cells.resize(std::max(cells.size(), columns.up_to(edge)));
                cells.push_back({cell_text(cell), !cell.empty() && isBold(cell.front()), first_color(cell),
                                 cell.empty() ? 0 : cell.front().alignment, true});
                edge += i < row.widths.size() ? row.widths[i] : 0;
            }
        }
    }
    return rows;
}
