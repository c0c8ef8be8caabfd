// What of the page's look the host wants to keep.

#include <algorithm>

#include "writers.h"

namespace {

void apply(TextParagraph &paragraph, const OUTPARAGRAPH &wanted, const OUTCHARACTER &characters)
{
    if (wanted.Alignment != OUT_AUTO)
        paragraph.alignment = wanted.Alignment == OUT_PREDEFINED ? std::clamp(wanted.nAlignment, 0, 3) : 0;
    for (TextRun &run : paragraph.runs) {
        run.style.bold &= characters.RetainBold != 0;
        run.style.italic &= characters.RetainItalic != 0;
        run.style.underlined &= characters.RetainUnderline != 0;
        if (characters.OutPutFont != OUT_AUTO)
            run.style.size = characters.nCharacterSize;
    }
}

} // namespace

void apply_parameters(Document &document, const OUTPARAGRAPH &paragraphs, const OUTCHARACTER &characters)
{
    for (auto &page : document.pages) {
        for (TextBlock &block : page) {
            for (TextParagraph &paragraph : block.paragraphs)
                apply(paragraph, paragraphs, characters);
            for (TableRow &row : block.rows) {
                for (auto &cell : row.cells) {
                    for (TextParagraph &paragraph : cell)
                        apply(paragraph, paragraphs, characters);
                }
            }
        }
    }
}
