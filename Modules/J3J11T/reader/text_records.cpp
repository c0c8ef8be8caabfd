// The records of a result file that make text: letters, lines, paragraphs, cells, and marks around what may be misread.

#include <algorithm>
#include <utility>

#include "chr.h"
#include "document_reader.h"
#include "lines/lines.h"
#include "looks.h"
#include "rules/rules.h"
#include "utf8.h"

namespace {

constexpr int WIDE_GAP = 3; // heights of a letter

// Of the text at a tab stop: left, right, centred, decimal.
int alignment_of_tab(int kind)
{
    static constexpr int ALIGNMENTS[] = {0, 1, 2, 1};
    return kind >= 0 && kind < 4 ? ALIGNMENTS[kind] : 0;
}

} // namespace

// ---- marks ----

void DocumentReader::add_mark(char16_t character)
{
    add_color();
    append_utf8((lineOpen_ ? paragraph().lines.back().marks : marks_).back().text, character);
}

// Makes sure that the last mark stands here and has the colour of now.
void DocumentReader::add_color()
{
    hasMarks_ = true;
    std::vector<TextMark> &marks = lineOpen_ ? paragraph().lines.back().marks : marks_;
    size_t at = 0;
    if (lineOpen_) {
        for (const TextRun &run : paragraph().lines.back().runs)
            at += run.text.size();
    }
    const int color = colors_.empty() ? 0 : colors_.back();
    if (marks.empty() || marks.back().at != at || marks.back().color != color)
        marks.push_back({at, color, ""});
}

// Gives the paragraph the texts that no line came for; false when there are none.
bool DocumentReader::take_marks(TextParagraph &paragraph)
{
    paragraph.marks = std::exchange(marks_, {});
    std::erase_if(paragraph.marks, [](const TextMark &mark) { return mark.text.empty(); });
    return !paragraph.marks.empty();
}

// The first ones in the text of a zone tell where it begins.
void DocumentReader::note_zone(std::vector<TextMark> &marks)
{
    const int zone = int(page_->size());
    if (std::exchange(begun_, zone) != zone)
        marks.front().zone = zone;
}

// ---- text ----

void DocumentReader::add_letter(const LETTER &letter)
{
    if (IsAtmMark(letter)) {
        add_mark(I2U(letter.code));
        return;
    }
    auto &lines = paragraph().lines;
    if (!lineOpen_) {
        lines.emplace_back();
        if (hasMarks_) {
            add_color();
            lines.back().marks = std::exchange(marks_, {});
            note_zone(lines.back().marks);
        }
        lines.back().left = letter.left;
        lines.back().first = letter.code;
    }
    TextLine &line = lines.back();
    firstWord_ = (firstWord_ || !lineOpen_) && letter.code != CHR_SPACE;
    lineOpen_ = true;
    if (letter.code != CHR_SPACE) {
        if (!line.runs.empty() && line.runs.back().text.back() == ' ') {
            const int gap = letter.left - line.right;
            line.lastApart = gap > 2 * letter.height;
            line.spaces.push_back({text_of(line).size(), letter.left, line.right});
            if (gap > WIDE_GAP * line.height)
                line.gaps.push_back(line.spaces.back());
            if (line.right == line.left + line.firstWord)
                line.firstGap = gap;
        }
        line.right = letter.left + letter.width;
        line.baseline = letter.top + letter.baseline;
        line.height = std::max<int>(line.height, letter.height);
        line.last = letter.code;
        ++line.letters;
        line.suspect += (letter.doubt & LETTER_DOUBT_WORD) != 0;
        if (firstWord_)
            line.firstWord = line.right - line.left;
    }
    if (line.runs.empty() || !(line.runs.back().style == style_))
        line.runs.push_back({style_, ""});
    char16_t character = 0;
    ChrConv2Unicode(letter.code, &character);
    append_utf8(line.runs.back().text, character);
    if (firstWord_)
        line.start += character;
    if (letter.code == CHR_SPACE)
        line.end.clear();
    else
        line.end += character;
}

void DocumentReader::add_hyphen(const LETTER &hyphen)
{
    if (!lineOpen_ || paragraph().lines.back().last == CHR_HYPHEN) { // a dash
        add_letter(hyphen);
        return;
    }
    TextLine &line = paragraph().lines.back();
    line.divided = line.runs.back().text.back() != ' ';
    if (!line.divided)
        add_letter(hyphen);
    line.right = hyphen.left + hyphen.width;
}

void DocumentReader::end_paragraph()
{
    lineOpen_ = false;
    if (!paragraph().empty())
        block_->paragraphs.emplace_back();
}

void DocumentReader::start_row(const std::vector<int> &fields)
{
    if (block_->rows.empty())
        block_->rows.emplace_back();
    constexpr int WIDEST = 100000; // twips; no paper is wider
    if (fields.size() > 1)
        block_->rows.back().height = std::clamp(fields[1], 0, WIDEST);
    std::vector<int> &widths = block_->rows.back().widths;
    widths.clear();
    for (size_t i = 2; i < fields.size(); ++i)
        widths.push_back(std::clamp(fields[i], 0, WIDEST));
}

// In tables a hyphen that divides a word is a letter like others.
void DocumentReader::end_cell_line()
{
    lineOpen_ = false;
    if (paragraph().lines.empty())
        return;
    TextLine &line = paragraph().lines.back();
    std::string &text = line.runs.back().text;
    line.divided = line.last == CHR_HYPHEN && line.end.size() > 1 && text.size() > 1 && text.back() == '-';
    if (line.divided) {
        text.pop_back();
        line.end.pop_back();
    }
}

void DocumentReader::end_cell(bool row)
{
    end_paragraph();
    if (take_marks(paragraph()))
        note_zone(paragraph().marks);
    else
        block_->paragraphs.pop_back(); // the open one is empty
    block_->rows.back().cells.push_back(std::move(block_->paragraphs));
    block_->paragraphs.assign(1, {});
    if (row)
        block_->rows.emplace_back();
}

void DocumentReader::text_record(const std::string &tag)
{
    if (tag == "ZOV") {
        add_letter(reader_.GetLetter());
    } else if (tag == "SHL") {
        add_hyphen(reader_.GetHyphen());
    } else if (tag == "BNP") {
        const AtmParagraph layout = reader_.GetParagraph();
        end_paragraph();
        paragraph().alignment = layout.alignment;
        paragraph().apart = layout.spaceBefore > 0;
        paragraph().firstIndent = layout.firstIndent;
        paragraph().lineSpacing = layout.lineSpacing;
    } else {
        record(tag);
    }
}

RECT DocumentReader::pixels(const RECT &twips) const
{
    const auto pixels = [this](int length) { return TwipsToPixels(length, header_->resolution); };
    return {pixels(twips.left), pixels(twips.top), pixels(twips.right), pixels(twips.bottom)};
}

// The thinnest ones may have lost their thickness on the way.
void DocumentReader::add_rule(const RECT &rule)
{
    rules_.push_back({rule.left, rule.top, std::max(rule.right, rule.left + 1), std::max(rule.bottom, rule.top + 1)});
}

void DocumentReader::record(const std::string &tag)
{
    const std::vector<int> fields = reader_.GetNumbers();
    if (tag == "BCL" || tag == "ECL") {
        if (tag == "BCL")
            colors_.push_back(fields.empty() ? 0 : fields[0] & 15);
        else if (!colors_.empty())
            colors_.pop_back();
        add_color();
        return;
    }
    if (take_look(style_, tag, fields))
        return;
    if (tag == "SFF" && fields.size() > 1)
        style_.font = font_of(fields[0] == 1, fields[1] == 1);
    else if (tag == "SNL")
        lineOpen_ = false;
    else if (tag == "HNL" || tag == "FNL")
        block_->rows.empty() ? end_paragraph() : end_cell_line();
    else if (tag == "CEL")
        start_row(fields);
    else if (tag == ATM_RULES && !block_->rows.empty())
        block_->rows.back().rules = fields;
    else if (tag == ATM_PAGE_RULE && fields.size() == 4)
        add_rule(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_SHADE && fields.size() > 4)
        shades_.push_back(panel_of(pixels({fields[0], fields[1], fields[2], fields[3]}), fields));
    else if (tag == "NTB" && fields.size() > 2 && paragraph().lines.empty())
        paragraph().alignment = alignment_of_tab(fields[2]);
    else if (tag == ATM_DRAWING && fields.size() == 4)
        drawings_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_TEXT_ON_DRAWING && fields.size() == 4)
        textsOnDrawings_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_STAMP && fields.size() == 4)
        stamps_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if ((tag == "NEC" || tag == "NCR") && !block_->rows.empty())
        end_cell(tag == "NCR");
}
