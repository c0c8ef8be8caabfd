// Writes a document as HTML; write_html() in writers.h is the way in.
//
// Each file tells one thing of it, and calls only those below it:
//
//   html_file.cpp      The file: its head with the style sheet, page after page, and paragraphs of flowing text.
//   html_places.cpp    Pages whose text stands where it stood on paper, with the panels behind it.
//   html_tables.cpp    How tables look.
//   html_pictures.cpp  How large pictures are, and where they go.
//   html_text.cpp      Words with their looks, and places as style sheets tell them.
//
// Electronic books are HTML as well, with a file beside it that ebook_package.cpp writes.
#pragma once

#include <span>
#include <string>

#include "headings.h"
#include "writers.h"

struct CellSpaces;
struct PlacedColumn;
struct PlacedPart;

class HtmlWriter {
public:
    HtmlWriter(const Document &document, HtmlLevel level, const Output &output);

    void write();

private:
    static constexpr const char *ALIGNMENTS[] = {"left", "right", "center", "justify"};
    static constexpr int PADDING = 60; // of cells on a page whose parts have their places, twips

    void write_flowing(const TextPage &page);
    void write_paragraph(const TextParagraph &paragraph);
    void write_head();
    std::string rule_for_paragraphs() const;
    void begin_page(size_t page);
    void put_out()
    {
        output_(html_, percent_);
        html_.clear();
    }
    bool in_places() const { return document_.inPlaces && level_ == HtmlLevel::HTML_4; }
    bool is_in_places(const TextPage &page) const { return in_places() && page.resolution > 0; }

    // html_places.cpp
    void write_in_places(const TextPage &page);
    void write_parts(const PlacedColumn &column);
    void write_placed(const PlacedPart &part, const PlacedColumn &column);
    void write_stretches(const TextParagraph &paragraph, int left, bool heading);
    void write_led(const TextParagraph &paragraph, bool heading);
    void write_text_in_columns(const PlacedPart &part);
    void write_side_by_side(const PlacedPart &part, const PlacedColumn &column);
    void write_block(const PlacedPart &part);

    // html_tables.cpp
    void write_table(const TextBlock &block);
    static bool has_lines(const TextBlock &table);
    std::string box(const TableRow &row, size_t cell, int top, bool middle, CellSpaces beside) const;
    void write_cell(const std::vector<TextParagraph> &cell);
    void write_rows_as_text(const TextBlock &block);

    // html_pictures.cpp
    void write_picture(const TextBlock &block);
    void write_picture_behind(const TextBlock &block);
    void write_picture_in_cell(const TextParagraph &paragraph);
    static std::string source_of(const Picture &picture);
    std::string width_of(const Picture &picture) const;

    // html_text.cpp
    void write_runs(std::span<const TextRun> runs, int size, bool heading);
    static std::string escape(const std::string &text);
    static std::string points(int twips) { return std::to_string(twips / 20) + "pt"; }
    static std::string placed_at(const RECT &place);
    std::string look(int alignment, int size, bool light = false, const std::string &more = "") const;
    std::string family(int font) const;
    std::string lines(const std::string &text) const;
    std::string in_style(std::string text, const TextStyle &style, bool heading, int size) const;
    static int width_of(std::span<const TextRun> runs, int size); // twips

    const Document &document_;
    const Headings headings_;
    const HtmlLevel level_;
    const Output &output_;
    const bool sheets_;     // knows style sheets
    const std::string end_; // of an element without content
    const int size_, font_;
    std::string html_;
    int resolution_ = 1; // of the page
    int percent_ = 0;
};
