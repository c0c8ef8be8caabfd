// HTML: headings, paragraphs, tables and pictures, with the sizes and styles of their text.
//
// Level 4 and electronic books tell looks in style sheets, 3.2 in elements and attributes of its time, and 2 knows neither tables nor
// sizes. Pictures stand in the file itself, which stays one file that can be sent and replaced as a whole.

#include <algorithm>
#include <map>

#include "html_writer.h"

namespace {

int usual_font(const Document &document)
{
    std::map<int, size_t> letters;
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs) {
                for (const TextRun &run : paragraph.runs)
                    letters[run.style.font] += run.text.size();
            }
        }
    }
    const auto most = std::max_element(letters.begin(), letters.end(),
                                       [](const auto &a, const auto &b) { return a.second < b.second; });
    return most == letters.end() ? 0 : most->first;
}

constexpr const char *PLACES =
    "div > table { margin: 0; }\n"
    "table.places { border-collapse: collapse; margin: 0; table-layout: fixed; }\n"
    "table.places > tbody > tr > td { border: none; padding: 0; }\n"
    ".stretch { display: inline-block; text-indent: 0; }\n"
    ".end { float: right; }\n"
    ".blank { display: inline-block; border-bottom: 1px solid; }\n"
    ".led { display: table; }\n"
    ".led > span { display: table-cell; white-space: nowrap; }\n"
    ".led > .dots { width: 100%; border-bottom: 1px dotted; position: relative; top: -0.3em; }\n";

} // namespace

HtmlWriter::HtmlWriter(const Document &document, HtmlLevel level, const Output &output)
    : document_(document), headings_(document), level_(level), output_(output), sheets_(level >= HtmlLevel::HTML_4),
      end_(level == HtmlLevel::EBOOK ? " />" : ">"), size_(document.size()), font_(usual_font(document))
{
}

void HtmlWriter::write()
{
    write_head();
    const auto &pages = document_.pages;
    for (size_t page = 0; page < pages.size(); ++page) {
        percent_ = int(page * 100 / pages.size());
        begin_page(page);
        if (is_in_places(pages[page])) {
            write_in_places(pages[page]);
        } else {
            write_flowing(pages[page]);
        }
        if (sheets_)
            html_ += "</div>\n";
        put_out();
    }
    html_ += "</body>\n</html>\n";
    percent_ = 100;
    put_out();
}

void HtmlWriter::write_flowing(const TextPage &page)
{
    for (const TextBlock &block : page.blocks) {
        for (const TextParagraph &paragraph : block.paragraphs)
            write_paragraph(paragraph);
        write_table(block);
        write_picture(block);
    }
}

void HtmlWriter::write_paragraph(const TextParagraph &paragraph)
{
    const Headings::Heading heading = headings_[paragraph];
    const std::string element = heading.level ? "h" + std::to_string(heading.level) : "p";
    const int size = heading.level ? heading.size : paragraph.size();
    html_ += "<" + element + look(paragraph.alignment, size, heading.level && !heading.bold) + ">";
    write_runs(paragraph.runs, paragraph.size(), heading.level != 0);
    html_ += "</" + element + ">\n";
}

void HtmlWriter::write_head()
{
    static constexpr const char *TYPES[] = {
        "\"-//IETF//DTD HTML 2.0//EN\"", "\"-//W3C//DTD HTML 3.2 Final//EN\"",
        "\"-//W3C//DTD HTML 4.01//EN\" \"http://www.w3.org/TR/html4/strict.dtd\"",
        "\"+//ISBN 0-9673008-1-9//DTD OEB 1.0 Document//EN\" \"http://openebook.org/dtds/oeb-1.0/oebdoc1.dtd\""};
    const bool ebook = level_ == HtmlLevel::EBOOK;
    html_ = ebook ? "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE html PUBLIC " : "<!DOCTYPE HTML PUBLIC ";
    html_ += std::string(TYPES[int(level_)]) +
             ">\n<html>\n<head>\n<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\"" + end_ +
             "\n<title>" + escape(title_of(document_, headings_)) + "</title>\n";
    if (sheets_) {
        html_ += "<style type=\"text/css\">\nbody { font: " + std::to_string(size_) + "pt " + family(font_) +
                 (in_places() ? "; margin: 0; }\np, h1, h2, h3 { margin: 0; }\n" + std::string(PLACES)
                              : "; max-width: 50em; margin: 2em auto; }\n" + rule_for_paragraphs()) +
                 "table { border-collapse: collapse; margin: 1em 0; }\n"
                 "td { border: 1px solid #888; padding: 0.2em 0.5em; vertical-align: top; }\n"
                 "img { max-width: 100%; }\n</style>\n";
    }
    html_ += "</head>\n<body>\n";
}

// A browser has its own measures, unless the host gives some.
std::string HtmlWriter::rule_for_paragraphs() const
{
    const OUTPARAGRAPH &wanted = document_.paragraphs;
    std::string looks;
    if (wanted.SpaceBefore == OUT_PREDEFINED)
        looks += " margin-top: " + points(std::max(wanted.nSpaceBefore, 0)) + ";";
    if (wanted.ParagraphIndent == OUT_PREDEFINED)
        looks += " text-indent: " + points(wanted.nFirstLineIndent) + ";";
    if (wanted.LineSpacing == OUT_PREDEFINED && wanted.nLineSpacing >= 2)
        looks += wanted.nLineSpacing == 2 ? " line-height: 1.5;" : " line-height: 2;";
    return looks.empty() ? "" : "p {" + looks + " }\n";
}

void HtmlWriter::begin_page(size_t page)
{
    const bool breakBefore = document_.pageBreaks && page > 0;
    if (is_in_places(document_.pages[page]))
        html_ += std::string("<div style=\"") + (breakBefore ? "page-break-before: always; " : "") +
                 "position: relative; padding-top: 1px; width: " + points(document_.pages[page].paper.cx) +
                 "; min-height: " + points(document_.pages[page].paper.cy) + "\">\n";
    else if (sheets_)
        html_ += breakBefore ? "<div style=\"page-break-before: always\">\n" : "<div>\n";
    else if (breakBefore)
        html_ += "<hr" + end_ + "\n";
}

void write_html(const Document &document, HtmlLevel level, const Output &output)
{
    HtmlWriter(document, level, output).write();
}
