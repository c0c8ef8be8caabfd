// Writes documents, wherever their text comes from.
//
// A writer hands out the document in parts, in order, so that pictures pass through and do not pile up:
//
//   write_file(name, [&](const Output &output) { write_rtf(document, RtfFor::WINDOWS, output); })
//
// Text without pictures comes as one string. All text is UTF-8.
//
// document.h tells what a document holds, headings.h which of its paragraphs are headings. How it looks lies in five rooms. Each
// decides one thing, and includes only those above it:
//
//   measures  How much room text takes in a document's fonts: letters, lines, and all that flows on a page.
//   tables    How wide the columns of a table are, how high its rows, and where the text stands in its cells.
//   places    Where the parts of a page stand in a document that looks like it.
//   html      What HTML and electronic books look like: html_writer.h names the file for tables, pictures, words and so on.
//   rtf       What Word and others show: rtf_writer.h names the files in the same way.
//
// text_writer.cpp writes text, also between commas or tabs, and makes the rows of spreadsheets, which sheet_writer.cpp writes.
// pictures.h makes the files of pictures. What the host wants to keep of the look decides parameters.cpp. office.h makes .doc and
// .xls of what is written here.
#pragma once

#include <string_view>

#include "convmodule.h"
#include "document.h"

// Takes the next part; `percent` of the document are done with it. May throw to end the writing.
using Output = std::function<void(std::string_view part, int percent)>;

enum class TextForm {
    PARAGRAPHS, // a line for each, empty lines where the page leaves space; table cells between tabs
    LINES,      // the same without empty lines
};
std::string write_text(const Document &document, TextForm form = TextForm::PARAGRAPHS);

// A line for each row of a table, and for each paragraph outside tables. `quotes`: around every text that is no number,
// else only where a spreadsheet needs them.
std::string write_delimited(const Document &document, char separator, bool quotes = false);

// The same rows as a spreadsheet in XML: numbers are numbers there, and each page is a sheet when the document has page
// breaks.
std::string write_sheets(const Document &document);

struct SheetCell {
    std::string text;
    bool bold = false;
    int color = 0;      // of the first mark in a table's cell
    int alignment = 0;  // as of a paragraph
    bool table = false; // not a paragraph that has the row for itself
};
// With empty cells where one spans several columns.
std::vector<std::vector<SheetCell>> rows_of(const TextPage &page);

enum class HtmlLevel {
    HTML_2,   // without tables: their cells between tabs
    HTML_3_2, // without style sheets
    HTML_4,
    EBOOK // as well-formed XML, for electronic books
};
void write_html(const Document &document, HtmlLevel level, const Output &output);

// What makes a book of the file with its text, which is named without its folder.
std::string write_ebook_package(const Document &document, const std::string &text);

// For programs that know no Unicode: whose code pages they expect.
enum class RtfFor { WINDOWS, DOS };
void write_rtf(const Document &document, RtfFor system, const Output &output);

// What the host wants to keep of the look: styles, sizes, alignment, paper and margins.
void apply_parameters(Document &document, const OUTDOCUMENT &output, const OUTPARAGRAPH &paragraphs,
                      const OUTCHARACTER &characters);

// Writes a whole file. `progress` may stop the writing; it hears percents from `from` on.
ZOVERR write_file(const char *name, const std::function<void(const Output &)> &write, CONV_PROGRESS progress = nullptr,
                  int from = 0);
ZOVERR write_file(const char *name, std::string_view text);

// The document is complete but for letters that its code set lacks, so it is no failure: a host that asks for the last error
// hears how many.
void report_lost_letters(int count, const char *codeSet);
