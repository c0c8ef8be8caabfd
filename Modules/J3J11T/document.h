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

// A line as it stands on the page; lengths in pixels.
struct TextLine {
    std::vector<TextRun> runs;
    std::u16string start, end; // its first and last word
    int left = 0, right = 0;
    int baseline = 0, height = 0; // of its letters
    int firstWord = 0;            // its width
    int firstGap = 0;             // between its first two words
    uint16_t first = 0, last = 0; // internal codes of its ends
    bool lastApart = false;       // its last word stands far behind the others, as a page number does
    bool divided = false;         // its last word goes on in the next line; the hyphen is not in the text
    bool stopsShort = false;      // far from the end of its column, and not along a picture
    bool hangs = false;           // below the text of an item, to the right of its mark
    bool kept = false;            // the next line stays a line of its own
};

struct TextParagraph {
    int alignment = 0;           // as AtmParagraph
    bool apart = false;          // the page leaves space above it
    int firstIndent = 0;         // twips
    int room = 0;                // how far to the right its lines could go, pixels
    std::vector<TextLine> lines; // until the text flows
    std::vector<TextRun> runs;   // then: its words, with a line feed where a line is kept

    bool empty() const { return lines.empty() && runs.empty(); }
    std::string text() const;
    int size() const; // of most of its text
};

struct TableRow {
    std::vector<std::vector<TextParagraph>> cells;
    std::vector<int> widths; // of the cells, twips
};

// One zone of the page: text, a table when it has rows, or a picture when it has neither.
struct TextBlock {
    RECT rect{}; // pixels
    std::vector<TextParagraph> paragraphs;
    std::vector<TableRow> rows;
    bool continues = false; // its first paragraph belongs to an earlier block and was joined there

    int size() const; // of most of its text
};

struct Document {
    std::vector<std::vector<TextBlock>> pages;
    int size() const; // of most of its text
};

// Makes paragraphs of the lines of a page, as a person would read them: paragraphs that the columns tore apart are
// joined, divided words become whole, and short lines stay lines.
void let_text_flow(std::vector<TextBlock> &page, int language);

// Equal but for the inaccuracy with which sizes are measured.
bool similar_size(int a, int b);

// Reads a result file page by page.
class DocumentReader {
public:
    explicit DocumentReader(const char *file) : reader_(file) {}

    // Reads the next page into the document; false at the end.
    bool read_page(Document &document);
    int percent() const { return reader_.percent(); }

private:
    TextParagraph &paragraph() { return block_->paragraphs.back(); }
    void record(const std::string &tag);
    void text_record(const std::string &tag);
    void add_letter(const LETTER &letter);
    void add_hyphen(const LETTER &hyphen);
    void end_paragraph();
    void start_row(const std::vector<int> &fields);
    void end_cell_line();
    void end_cell(bool row);

    AtmReader reader_;
    std::vector<TextBlock> *page_ = nullptr;
    TextBlock *block_ = nullptr;
    TextStyle style_;
    bool mLineOpen_ = false, mFirstWord_ = false;
};
