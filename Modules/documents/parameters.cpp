// What of the page's look the host wants to keep.

#include <algorithm>
#include <iterator>

#include "document_numbers.h"
#include "writers.h"

namespace {

void apply(TextPage &page, const OUTDOCUMENT &wanted)
{
    if (wanted.PaperSize == OUT_NONE) {
        page.paper = {};
    } else if (wanted.PaperSize == OUT_PREDEFINED) {
        if (wanted.nPaperSize >= 0 && wanted.nPaperSize < int(std::size(DOCUMENT_PAPERS))) { // else its own fits
            page.paper = DOCUMENT_PAPERS[wanted.nPaperSize];
            if (wanted.nOrientation)
                std::swap(page.paper.cx, page.paper.cy);
        }
    }
    const int32_t *margins = wanted.nMargins;
    if (wanted.Margins != OUT_AUTO)
        page.margins = wanted.Margins == OUT_PREDEFINED ? RECT{margins[0], margins[1], margins[2], margins[3]} : RECT{};
    if (!wanted.RetainGraphics) {
        for (TextBlock &block : page.blocks)
            block.picture = nullptr;
    }
}

void apply(TextParagraph &paragraph, const OUTPARAGRAPH &wanted, const OUTCHARACTER &characters)
{
    if (wanted.Alignment != OUT_AUTO)
        paragraph.alignment = wanted.Alignment == OUT_PREDEFINED ? std::clamp(wanted.nAlignment, 0, 3) : 0;
    if (wanted.ParagraphIndent != OUT_AUTO) {
        paragraph.firstIndent = wanted.ParagraphIndent == OUT_PREDEFINED ? wanted.nFirstLineIndent : 0;
        paragraph.leftIndent = 0;
        paragraph.item = false;
    }
    if (wanted.SpaceBefore != OUT_AUTO)
        paragraph.spaceBefore = wanted.SpaceBefore == OUT_PREDEFINED ? std::max(wanted.nSpaceBefore, 0) : 0;
    if (wanted.LineSpacing != OUT_AUTO)
        paragraph.lineSpacing = wanted.LineSpacing == OUT_PREDEFINED ? wanted.nLineSpacing : 1;
    for (TextRun &run : paragraph.runs) {
        run.style.bold &= characters.RetainBold != 0;
        run.style.italic &= characters.RetainItalic != 0;
        run.style.underlined &= characters.RetainUnderline != 0;
        if (characters.OutPutFont != OUT_AUTO) {
            run.style.size = characters.nCharacterSize;
            run.style.font = 0;
        }
    }
}

} // namespace

void apply_parameters(Document &document, const OUTDOCUMENT &output, const OUTPARAGRAPH &paragraphs,
                      const OUTCHARACTER &characters)
{
    constexpr size_t PREDEFINED_FONT = 4;
    document.pageBreaks = output.RetainpageBreaks != 0;
    document.sizeIsGiven = characters.OutPutFont != OUT_AUTO;
    document.paragraphs = paragraphs;
    if (output.Language != OUT_AUTO) {
        const bool known = output.Language == OUT_PREDEFINED && output.nLanguage >= 0 &&
                           output.nLanguage < int(std::size(DOCUMENT_LANGUAGES));
        document.language = known ? DOCUMENT_LANGUAGES[output.nLanguage] : 0;
    }
    document.fonts.clear();
    for (const char *name : characters.FontNames)
        document.fonts.push_back(name ? name : "");
    if (characters.OutPutFont != OUT_AUTO)
        document.fonts = {document.fonts[PREDEFINED_FONT]};
    for (TextPage &page : document.pages) {
        apply(page, output);
        for (TextBlock &block : page.blocks) {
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
