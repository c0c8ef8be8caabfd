// HTML 4: headings, paragraphs and tables, with the sizes and styles of their text.
//
// A short paragraph in letters larger than the document's own is a heading.

#include <algorithm>
#include <cctype>
#include <cstdlib>

#include "writers.h"

namespace {

constexpr const char *ALIGNMENTS[] = {"left", "right", "center", "justify"};

std::string escape(const std::string &text)
{
    std::string safe;
    for (char c : text) {
        if (c == '&')
            safe += "&amp;";
        else if (c == '<')
            safe += "&lt;";
        else if (c == '>')
            safe += "&gt;";
        else if (c == '\n')
            safe += "<br>\n";
        else
            safe += c;
    }
    return safe;
}

// The columns of a table: their right edges. Rows may join some of them into one cell.
class Columns {
public:
    explicit Columns(const std::vector<TableRow> &rows)
    {
        for (const TableRow &row : rows) {
            int edge = 0;
            for (int width : row.widths)
                edges_.push_back(edge += width);
        }
        std::sort(edges_.begin(), edges_.end());
        edges_.erase(std::unique(edges_.begin(), edges_.end(), same), edges_.end());
    }

    size_t count() const { return edges_.size(); }
    // Of those that end at or left of an edge.
    size_t up_to(int edge) const
    {
        return size_t(std::count_if(edges_.begin(), edges_.end(), [=](int e) { return e < edge || same(e, edge); }));
    }

private:
    static bool same(int a, int b) { return std::abs(a - b) < 100; } // twips
    std::vector<int> edges_;
};

class HtmlWriter {
public:
    HtmlWriter(const Document &document) : document_(document), size_(document.size()) {}

    std::string write(bool pageBreaks)
    {
        html_ = "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.01//EN\" \"http://www.w3.org/TR/html4/strict.dtd\">\n"
                "<html>\n<head>\n<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\">\n<title>" +
                escape(title()) + "</title>\n<style type=\"text/css\">\nbody { font-size: " + std::to_string(size_) +
                "pt; max-width: 50em; margin: 2em auto; }\n"
                "table { border-collapse: collapse; margin: 1em 0; }\n"
                "td { border: 1px solid #888; padding: 0.2em 0.5em; vertical-align: top; }\n"
                "</style>\n</head>\n<body>\n";
        for (const auto &page : document_.pages) {
            const bool breakBefore = pageBreaks && &page != &document_.pages.front();
            html_ += breakBefore ? "<div style=\"page-break-before: always\">\n" : "<div>\n";
            for (const TextBlock &block : page) {
                for (const TextParagraph &paragraph : block.paragraphs)
                    write_paragraph(paragraph);
                write_table(block);
            }
            html_ += "</div>\n";
        }
        return html_ + "</body>\n</html>\n";
    }

private:
    // The first heading, else the first words.
    std::string title() const
    {
        constexpr size_t LONGEST = 80;
        std::string first;
        for (const auto &page : document_.pages) {
            for (const TextBlock &block : page) {
                for (const TextParagraph &paragraph : block.paragraphs) {
                    std::string text = paragraph.text();
                    std::replace(text.begin(), text.end(), '\n', ' ');
                    if (heading_level(paragraph))
                        return text;
                    if (first.empty())
                        first = text;
                }
            }
        }
        if (first.size() > LONGEST)
            first.resize(first.find_last_of(' ', LONGEST) == first.npos ? 0 : first.find_last_of(' ', LONGEST));
        return first.empty() ? "Document" : first;
    }

    // 1 to 3, 0 for ordinary text.
    int heading_level(const TextParagraph &paragraph) const
    {
        constexpr size_t LONGEST_HEADING = 200;
        constexpr std::ptrdiff_t FEWEST_LETTERS = 3;
        const int percent = paragraph.size() * 100 / std::max(size_, 1);
        const std::string text = paragraph.text();
        const auto letters =
            std::count_if(text.begin(), text.end(), [](unsigned char c) { return c >= 0x80 || std::isalpha(c); });
        if (percent < 120 || text.size() > LONGEST_HEADING || letters < FEWEST_LETTERS)
            return 0;
        return percent >= 180 ? 1 : percent >= 140 ? 2 : 3;
    }

    void write_paragraph(const TextParagraph &paragraph)
    {
        const int level = heading_level(paragraph), size = paragraph.size();
        const std::string element = level ? "h" + std::to_string(level) : "p";
        std::string style;
        if (paragraph.alignment > 0 && paragraph.alignment < 3)
            style = std::string("text-align: ") + ALIGNMENTS[paragraph.alignment];
        if (!similar_size(size, size_))
            style += (style.empty() ? "" : "; ") + ("font-size: " + std::to_string(size)) + "pt";
        html_ += "<" + element + (style.empty() ? "" : " style=\"" + style + "\"") + ">";
        write_runs(paragraph, level != 0);
        html_ += "</" + element + ">\n";
    }

    // Words of one style together.
    void write_runs(const TextParagraph &paragraph, bool heading)
    {
        const auto &runs = paragraph.runs;
        for (size_t i = 0; i < runs.size();) {
            const TextStyle &style = runs[i].style;
            std::string text;
            for (; i < runs.size() && runs[i].style == style; ++i)
                text += escape(runs[i].text);
            const bool space = text.back() == ' '; // looks odd when underlined
            if (space)
                text.pop_back();
            if (style.underlined)
                text = "<span style=\"text-decoration: underline\">" + text + "</span>";
            if (style.italic)
                text = "<em>" + text + "</em>";
            if (style.bold && !heading)
                text = "<strong>" + text + "</strong>";
            html_ += space ? text + ' ' : text;
        }
    }

    void write_table(const TextBlock &block)
    {
        if (block.rows.empty())
            return;
        const Columns columns(block.rows);
        html_ += "<table summary=\"Table with " + std::to_string(columns.count()) + " columns\"";
        if (const int size = block.size(); !similar_size(size, size_))
            html_ += " style=\"font-size: " + std::to_string(size) + "pt\"";
        html_ += ">\n";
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
                if (!row.cells[i].empty() && row.cells[i].front().alignment > 0)
                    html_ += std::string(" style=\"text-align: ") + ALIGNMENTS[row.cells[i].front().alignment] + "\"";
                html_ += ">";
                write_cell(row.cells[i]);
                html_ += "</td>";
            }
            html_ += "</tr>\n";
        }
        html_ += "</table>\n";
    }

    void write_cell(const std::vector<TextParagraph> &cell)
    {
        for (const TextParagraph &paragraph : cell) {
            if (&paragraph != &cell.front())
                html_ += "<br>";
            write_runs(paragraph, false);
        }
    }

    const Document &document_;
    int size_;
    std::string html_;
};

} // namespace

std::string write_html(const Document &document, bool pageBreaks) { return HtmlWriter(document).write(pageBreaks); }
