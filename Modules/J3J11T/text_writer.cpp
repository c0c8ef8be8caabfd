// Plain text: a line for each paragraph, an empty line where the page leaves space; table cells between tabs.

#include <algorithm>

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

} // namespace

std::string write_text(const Document &document)
{
    std::string text;
    auto leaveSpace = [&text] {
        if (!text.empty())
            text += '\n';
    };
    for (const auto &page : document.pages) {
        for (const TextBlock &block : page) {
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
