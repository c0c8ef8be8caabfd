// A recognised document as people see it: pages, text blocks, paragraphs and tables in reading order.
#pragma once

#include <string>
#include <vector>

#include "atm.h"

struct TextStyle {
    bool bold = false, italic = false, underlined = false;
    int size = 10; // points

    bool operator==(const TextStyle &) const = default;
};

struct TextRun {
    TextStyle style;
    std::string text; // UTF-8
};

struct TextParagraph {
    int alignment = 0; // as AtmParagraph
    int space_before = 0; // twips
    std::vector<TextRun> runs;

    bool empty() const { return runs.empty(); }
    std::string text() const;
    int size() const; // of most of its text
};

struct TableRow {
    std::vector<std::vector<TextParagraph>> cells;
};

// One zone of the page: text, or a table when it has rows.
struct TextBlock {
    std::vector<TextParagraph> paragraphs;
    std::vector<TableRow> rows;
};

struct Document {
    std::vector<std::vector<TextBlock>> pages;
    int size() const; // of most of its text
};

// Lines become flowing text, and words that were divided at a line end become whole.
class DocumentReader {
public:
    explicit DocumentReader(const char *file) : m_reader(file) {}

    // Reads the next page into the document; false at the end.
    bool read_page(Document &document);
    int percent() const { return m_reader.percent(); }

private:
    TextParagraph &paragraph() { return m_block->paragraphs.back(); }
    void record(const std::string &tag);
    void text_record(const std::string &tag);
    void add(char16_t character);
    void add_letter(const LETTER &letter);
    void end_line();
    void end_paragraph();
    void end_cell(bool row);

    AtmReader m_reader;
    std::vector<TextBlock> *m_page = nullptr;
    TextBlock *m_block = nullptr;
    TextStyle m_style;
    bool m_divided = false; // the line before ended with a hyphen
    bool m_line_end = false;
};
