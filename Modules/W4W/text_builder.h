// Makes the text blocks of a page from characters and line ends.
//
// An intermediate file tells how paragraphs are indented and where their lines end, not how long the lines are; but who
// reads a page needs that to see which lines end on purpose. finish() estimates it from the letters' usual widths, so
// that the lines of a block fill its width.
#pragma once

#include "atm.h"
#include "code_page.h"
#include "document.h"

struct ParagraphLayout {
    int alignment = 0, lineSpacing = 1;
    int left = 0, first = 0, right = 0; // indents, twips
    int spaceBefore = 0;                // twips
};

class TextBuilder {
public:
    // Blocks go into the page.
    explicit TextBuilder(std::vector<TextBlock> &page) : page_(page) {}

    void start_block(const RECT &area); // twips; empty when nobody knows
    void end_block();                   // the next text starts another one
    bool in_block() const { return open_; }
    TextBlock &block();
    bool is_empty() const; // the block, or there is none
    bool between_paragraphs() const { return !paragraphOpen_; }

    void add(CodePage::Character character, const TextStyle &style, const ParagraphLayout &layout);
    void add_hyphen(CodePage::Character hyphen, const TextStyle &style, const ParagraphLayout &layout);
    void end_line() { lineOpen_ = false; }
    void end_paragraph();

    // In tables. A cell takes the paragraphs since the last one.
    void start_row() { block().rows.emplace_back(); }
    void end_cell_line();
    void end_cell(int width, int rules = ATM_RULES_ALL); // the lines around it: a sum of ATM_RULE

    // When the page is complete.
    void finish();

private:
    TextParagraph &paragraph() { return page_.back().paragraphs.back(); }

    std::vector<TextBlock> &page_;
    bool open_ = false, lineOpen_ = false, paragraphOpen_ = false, firstWord_ = false;
    int color_ = 0; // of the last character
};
