// Writes a document as RTF; write_rtf() in writers.h is the way in.
//
// Each file tells one thing of it, and calls only those below it:
//
//   rtf_file.cpp      The file: fonts, colours and styles, then page after page.
//   rtf_places.cpp    Pages whose text stands where it stood on paper, with the panels behind it.
//   rtf_flow.cpp      Pages whose text flows: paragraphs with their indents, and how large the text is.
//   rtf_tables.cpp    How tables look.
//   rtf_pictures.cpp  How large pictures are, and where they go. Those behind text: rtf_shapes.h
//   rtf_sheets.cpp    Paper, margins and sections.
//   rtf_text.cpp      Words with their looks, character by character. Code pages: rtf_code_page.h
#pragma once

#include <array>
#include <map>
#include <span>
#include <string>

#include "headings.h"
#include "measures/letter_widths.h"
#include "rtf_code_page.h"
#include "writers.h"

struct CellSpaces;
struct PagePlaces;
struct PlacedColumn;
struct PlacedPart;
class FlowHeight;
class FittedTable;

class RtfWriter {
public:
    RtfWriter(const Document &document, RtfFor system, const Output &output)
        : document_(document), headings_(document), output_(output), size_(std::max(document.size(), SMALLEST_SIZE)),
          codePage_(document, system)
    {
    }

    void write();

private:
    static constexpr int TWIPS_PER_POINT = 20;
    static constexpr int SMALLEST_SIZE = 4; // of letters, points

    struct Sheet {
        SIZE paper{};
        RECT margins{};
    };

    void write_head();
    void add_color(int color);
    void put_out()
    {
        output_(rtf_, percent_);
        rtf_.clear();
    }
    void command(const char *name, int value) { rtf_ += name + std::to_string(value); }

    // rtf_places.cpp
    void write_in_places(const TextPage &page);
    void write_shapes(const TextPage &page, const PagePlaces &placed);
    std::string write_foot(const PagePlaces &placed, std::string &shapes);
    std::string text_of(const PlacedColumn &column, const std::string &frame);
    static bool ends_with_table(const PlacedPart &part);
    void write_parts(const PlacedColumn &column);
    void write_placed(const PlacedPart &part, const PlacedColumn &column);
    void write_text_in_columns(const PlacedPart &part);
    void write_side_by_side(const PlacedPart &part, const PlacedColumn &column);
    void write_rule(const PlacedPart &part);
    void write_block(const PlacedPart &part, const PlacedColumn &column);

    // rtf_flow.cpp
    void write_flowing(const TextPage &page);
    void write_paragraph(const TextParagraph &paragraph, bool apart, bool aboveTable);
    void write_indents(const TextParagraph &paragraph);
    int width_of(const TextParagraph &paragraph) const;
    void write_line_spacing(const TextParagraph &paragraph);
    static int space_before(const TextParagraph &paragraph, bool apart);
    static bool is_above_table(const TextPage &page, const TextBlock &block);
    int flowing_size(const TextParagraph &paragraph) const;
    int flow_size(std::span<const TextPage> pages) const;
    void reckon(const TextBlock &block, int resolution, FlowHeight &flow) const;
    void reckon_table(const TextBlock &block, FlowHeight &flow) const;

    // rtf_tables.cpp
    void write_table(const TextBlock &block, int left = 0);
    void write_rows(const TextBlock &block, int left);
    int size_in(const FittedTable &table) const;
    int spare_height(const TableRow &row, const std::vector<TextParagraph> &cell, const FittedTable &table) const;
    std::vector<CellSpaces> spaces_in(const TextBlock &block, const FittedTable &table) const;
    std::string row_head(const TextBlock &block, const TableRow &row, const std::vector<int> &edges, int left,
                         bool middle) const;
    void write_cell(const std::vector<TextParagraph> &cell, const FittedTable &table, int width, int space,
                    CellSpaces beside, bool middle);
    void end_row(const std::string &row);
    void end_cell() { rtf_ += depth_ > 1 ? "\\nestcell\n" : "\\cell\n"; }

    // rtf_pictures.cpp
    void write_picture(const TextBlock &block, int room, int left = 0, int top = 0, int height = 0);
    void write_picture_in_cell(const TextParagraph &paragraph, int width, bool middle);
    SIZE fit(const Picture &picture, int across, int top) const;

    // rtf_sheets.cpp
    void begin_page(size_t page);
    Sheet sheet_from(size_t page) const;
    static SIZE paper_of(const TextPage &page);
    static bool same_paper(const TextPage &a, const TextPage &b);
    static bool is_usual_paper(const SIZE &paper);
    void make_room(size_t page, Sheet &sheet) const;
    void write_sheet(const std::array<const char *, 6> &names);
    void write_section();
    void begin_section();
    void write_frame();
    void write_header(const std::string &shapes);
    int text_width() const { return std::max(sheet_.paper.cx - sheet_.margins.left - sheet_.margins.right, 1); }

    // rtf_text.cpp
    void begin_paragraph(int alignment);
    static int line_height(int size) { return size * TWIPS_PER_POINT * SINGLE_LINE / 100; }
    void write_line_height(int percent);
    void write_gap(int height, const std::string &shapes = "");
    void write_runs(const TextParagraph &paragraph, int size, bool exactly = false);
    int letter_size(int size) const;
    void write_text(const std::string &text);
    void write_character(char32_t character);
    void write_unit(uint16_t unit, uint8_t byte);
    // Of the mark behind a paragraph, whose line is as high as it wants.
    void write_mark_size(int size) { command("\\fs", 2 * size * scale_ / 100); }

    const Document &document_;
    const Headings headings_;
    const Output &output_;
    const int size_;
    const RtfCodePage codePage_;
    Sheet sheet_; // in use
    std::string rtf_;
    int resolution_ = 1; // of the page
    int percent_ = 0;
    bool breakBefore_ = false;
    bool hasHeader_ = false;    // the section in use, with the shapes of its page
    bool afterTable_ = false;   // nothing has come behind it
    int depth_ = 0;             // of cells around what is written
    int letterWidth_ = 100;     // per cent
    int lineHeight_ = 100;      // of the cells of a row, per cent of single lines
    int scale_ = 100;           // of text that has to be smaller than on the page, per cent
    std::map<int, int> shades_; // their numbers in the table of colours
    std::string frame_;         // around what is written
};
