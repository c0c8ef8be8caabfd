// Makes flowing text of the lines of a page.
//
// Lines that end although the next word would have fitted are meant to be lines: addresses, lists, signatures. All others
// are parts of a paragraph.

#include "flow.h"

#include "hyphens.h"
#include "lines/line_ends.h"
#include "rules/rules.h"
#include "steps.h"

namespace {

void finish_tables(std::vector<TextBlock> &page, Hyphens &hyphens, int resolution)
{
    for (TextBlock &block : page) {
        find_line_ends(block.rows);
        align_numbers(block.rows);
        if (resolution > 0)
            align_columns(block.rows);
        for (TableRow &row : block.rows) {
            for (auto &cell : row.cells) {
                for (TextParagraph &paragraph : cell) {
                    if (!paragraph.lines.empty() && resolution > 0) {
                        keep_lines_that_begin_anew(paragraph);
                        find_place(paragraph, resolution);
                    }
                    make_words(paragraph, hyphens, true);
                }
            }
        }
        settle_styles(block.rows);
        mend_row_lines(block.rows);
    }
}

} // namespace

void let_text_flow(std::vector<TextBlock> &page, int language, int resolution, Blocks blocks)
{
    Hyphens hyphens(language, blocks);
    find_line_ends(page);
    join_paragraphs(page, resolution, blocks);
    for (TextBlock &block : page) {
        for (TextParagraph &paragraph : block.paragraphs) {
            find_place(paragraph, resolution);
            make_words(paragraph, hyphens);
            settle_styles(paragraph);
        }
    }
    finish_tables(page, hyphens, blocks == Blocks::IN_PLACE ? resolution : 0);
}

void keep_page_lines(std::vector<TextBlock> &page, int language)
{
    Hyphens hyphens(language);
    for (TextBlock &block : page) {
        for (TextParagraph &paragraph : block.paragraphs) {
            for (TextLine &line : paragraph.lines) {
                if (line.divided)
                    line.runs.back().text += '-';
                line.divided = false;
                line.kept = true;
            }
            make_words(paragraph, hyphens);
            settle_styles(paragraph);
        }
    }
    finish_tables(page, hyphens, 0);
}
