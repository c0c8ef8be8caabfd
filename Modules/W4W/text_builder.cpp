#include "text_builder.h"

#include "line_lengths.h"
#include "utf8.h"

namespace {

constexpr int TWIPS_PER_INCH = 1440;

size_t length_of(const TextLine &line)
{
    size_t length = 0;
    for (const TextRun &run : line.runs)
        length += run.text.size();
    return length;
}

int pixels(int twips) { return int(int64_t(twips) * PIXELS_PER_INCH / TWIPS_PER_INCH); }

} // namespace

void TextBuilder::start_block(const RECT &area)
{
    page_.emplace_back();
    page_.back().rect = {pixels(area.left), pixels(area.top), pixels(area.right), pixels(area.bottom)};
    page_.back().paragraphs.emplace_back();
    open_ = true;
    lineOpen_ = paragraphOpen_ = false;
}

void TextBuilder::end_block() { open_ = false; }

TextBlock &TextBuilder::block()
{
    if (!open_)
        start_block({});
    return page_.back();
}

bool TextBuilder::is_empty() const
{
    if (!open_)
        return true;
    const TextBlock &block = page_.back();
    return block.paragraphs.size() == 1 && block.paragraphs.front().empty() && block.rows.empty() && !block.picture;
}

void TextBuilder::add(CodePage::Character character, const TextStyle &style, const ParagraphLayout &layout)
{
    block();
    TextParagraph &into = paragraph();
    if (!paragraphOpen_) {
        into.alignment = layout.alignment;
        into.lineSpacing = layout.lineSpacing;
        into.firstIndent = layout.first;
        into.spaceBefore = layout.spaceBefore;
        into.apart = layout.spaceBefore > 0;
        into.room = pixels(layout.right);
        paragraphOpen_ = true;
    }
    if (!lineOpen_) {
        into.lines.emplace_back();
        into.lines.back().left = pixels(into.lines.size() == 1 ? layout.first : layout.left);
        into.lines.back().first = character.code;
        lineOpen_ = firstWord_ = true;
    }
    TextLine &line = into.lines.back();
    if (style.color != color_ || (style.color && line.runs.empty()))
        line.marks.push_back({length_of(line), style.color, ""});
    color_ = style.color;
    if (line.runs.empty() || !(line.runs.back().style == style))
        line.runs.push_back({style, ""});
    append_utf8(line.runs.back().text, character.unicode);
    if (character.unicode == ' ') {
        line.end.clear();
        firstWord_ = false;
        return;
    }
    if (firstWord_)
        line.start += character.unicode;
    line.last = character.code;
    line.end += character.unicode;
}

void TextBuilder::add_hyphen(CodePage::Character hyphen, const TextStyle &style, const ParagraphLayout &layout)
{
    TextLine *line = lineOpen_ ? &paragraph().lines.back() : nullptr;
    const bool divides = line && line->last != hyphen.code && line->runs.back().text.back() != ' ';
    if (divides)
        line->divided = true;
    else
        add(hyphen, style, layout); // a dash
}

void TextBuilder::end_paragraph()
{
    lineOpen_ = paragraphOpen_ = false;
    if (open_ && !paragraph().empty())
        page_.back().paragraphs.emplace_back();
}

// A hyphen that divides a word is a character like others there.
void TextBuilder::end_cell_line()
{
    lineOpen_ = false;
    if (!open_ || paragraph().lines.empty())
        return;
    TextLine &line = paragraph().lines.back();
    std::string &text = line.runs.back().text;
    line.divided = line.end.size() > 1 && text.size() > 1 && text.back() == '-';
    if (line.divided) {
        text.pop_back();
        line.end.pop_back();
    }
}

void TextBuilder::end_cell(int width, int rules)
{
    TextBlock &table = block();
    end_paragraph();
    table.paragraphs.pop_back(); // the open one is empty
    if (table.rows.empty())      // in a damaged file
        start_row();
    table.rows.back().cells.push_back(std::move(table.paragraphs));
    table.rows.back().widths.push_back(width);
    table.rows.back().rules.push_back(rules);
    table.paragraphs.assign(1, {});
}

void TextBuilder::finish()
{
    int top = 0;
    for (TextBlock &block : page_) { // what stayed open is empty
        if (!block.paragraphs.empty() && block.paragraphs.back().empty())
            block.paragraphs.pop_back();
        if (!block.rows.empty() && block.rows.back().cells.empty())
            block.rows.pop_back();
        estimate_lines(block, top);
        top = block.rect.bottom;
    }
    open_ = false;
}
