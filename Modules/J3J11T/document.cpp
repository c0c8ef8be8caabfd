#include "document.h"

#include <algorithm>
#include <map>

#include "chr.h"
#include "utf8.h"

namespace {

void count_sizes(const TextParagraph &paragraph, std::map<int, size_t> &sizes)
{
    for (const TextRun &run : paragraph.runs)
        sizes[run.style.size] += run.text.size();
    for (const TextLine &line : paragraph.lines) {
        for (const TextRun &run : line.runs)
            sizes[run.style.size] += run.text.size();
    }
}

void count_sizes(const TextBlock &block, std::map<int, size_t> &sizes)
{
    for (const TextParagraph &paragraph : block.paragraphs)
        count_sizes(paragraph, sizes);
    for (const TableRow &row : block.rows) {
        for (const auto &cell : row.cells) {
            for (const TextParagraph &paragraph : cell)
                count_sizes(paragraph, sizes);
        }
    }
}

int most_frequent(const std::map<int, size_t> &sizes)
{
    int size = TextStyle().size;
    size_t most = 0;
    for (const auto &[candidate, count] : sizes) {
        if (count > most) {
            most = count;
            size = candidate;
        }
    }
    return size;
}

// Of the text at a tab stop: left, right, centred, decimal.
int alignment_of_tab(int kind)
{
    static constexpr int ALIGNMENTS[] = {0, 1, 2, 1};
    return kind >= 0 && kind < 4 ? ALIGNMENTS[kind] : 0;
}

} // namespace

std::string TextParagraph::text() const
{
    std::string text;
    for (const TextRun &run : runs)
        text += run.text;
    return text;
}

int TextParagraph::size() const
{
    std::map<int, size_t> sizes;
    count_sizes(*this, sizes);
    return most_frequent(sizes);
}

int TextBlock::size() const
{
    std::map<int, size_t> sizes;
    count_sizes(*this, sizes);
    return most_frequent(sizes);
}

int Document::size() const
{
    std::map<int, size_t> sizes;
    for (const auto &page : pages) {
        for (const TextBlock &block : page)
            count_sizes(block, sizes);
    }
    return most_frequent(sizes);
}

void DocumentReader::add_letter(const LETTER &letter)
{
    auto &lines = paragraph().lines;
    if (!mLineOpen_) {
        lines.emplace_back();
        lines.back().left = letter.left;
        lines.back().first = letter.code;
    }
    TextLine &line = lines.back();
    mFirstWord_ = (mFirstWord_ || !mLineOpen_) && letter.code != CHR_SPACE;
    mLineOpen_ = true;
    if (letter.code != CHR_SPACE) {
        if (!line.runs.empty() && line.runs.back().text.back() == ' ') {
            const int gap = letter.left - line.right;
            line.lastApart = gap > 2 * letter.height;
            if (line.right == line.left + line.firstWord)
                line.firstGap = gap;
        }
        line.right = letter.left + letter.width;
        line.baseline = letter.top + letter.baseline;
        line.height = std::max<int>(line.height, letter.height);
        line.last = letter.code;
        if (mFirstWord_)
            line.firstWord = line.right - line.left;
    }
    if (line.runs.empty() || !(line.runs.back().style == style_))
        line.runs.push_back({style_, ""});
    char16_t character = 0;
    ChrConv2Unicode(letter.code, &character);
    append_utf8(line.runs.back().text, character);
    if (mFirstWord_)
        line.start += character;
    if (letter.code == CHR_SPACE)
        line.end.clear();
    else
        line.end += character;
}

void DocumentReader::add_hyphen(const LETTER &hyphen)
{
    if (!mLineOpen_ || paragraph().lines.back().last == CHR_HYPHEN) { // a dash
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
    mLineOpen_ = false;
    if (!paragraph().empty())
        block_->paragraphs.emplace_back();
}

void DocumentReader::start_row(const std::vector<int> &fields)
{
    if (block_->rows.empty())
        block_->rows.emplace_back();
    if (fields.size() > 2)
        block_->rows.back().widths.assign(fields.begin() + 2, fields.end());
}

// In tables a hyphen that divides a word is a letter like others.
void DocumentReader::end_cell_line()
{
    mLineOpen_ = false;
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
    } else {
        record(tag);
    }
}

void DocumentReader::record(const std::string &tag)
{
    const std::vector<int> fields = reader_.GetNumbers();
    if (tag == "BBT" || tag == "EBT")
        style_.bold = tag == "BBT";
    else if (tag == "ITO" || tag == "ITF")
        style_.italic = tag == "ITO";
    else if (tag == "BUL" || tag == "EUL")
        style_.underlined = tag == "BUL";
    else if (tag == "SFS" && !fields.empty())
        style_.size = std::clamp(fields[0], 0, 255);
    else if (tag == "SNL")
        mLineOpen_ = false;
    else if (tag == "HNL")
        block_->rows.empty() ? end_paragraph() : end_cell_line();
    else if (tag == "CEL")
        start_row(fields);
    else if (tag == "NTB" && fields.size() > 2 && paragraph().lines.empty())
        paragraph().alignment = alignment_of_tab(fields[2]);
    else if ((tag == "NEC" || tag == "NCR") && !block_->rows.empty())
        end_cell(tag == "NCR");
}

bool DocumentReader::read_page(Document &document)
{
    std::string tag = reader_.GetTag();
    if (tag.empty())
        return false;
    if (tag != "PDT")
        throw AtmError{ZOV_TXT_RESULT_FILE};
    const AtmPage header = reader_.GetPage();
    page_ = &document.pages.emplace_back();
    block_ = nullptr;
    for (tag = reader_.GetTag(); tag != "EOP"; tag = reader_.GetTag()) {
        if (tag == "APO") {
            const RECT rect = reader_.GetZone().rect;
            block_ = &page_->emplace_back();
            const auto pixels = [&header](int twips) { return TwipsToPixels(twips, header.resolution); };
            block_->rect = {pixels(rect.left), pixels(rect.top), pixels(rect.right), pixels(rect.bottom)};
            block_->paragraphs.emplace_back();
            style_ = TextStyle();
            mLineOpen_ = false;
        } else if (tag.empty() || !block_) {
            throw AtmError{ZOV_TXT_RESULT_FILE};
        } else {
            text_record(tag);
        }
    }
    reader_.SkipRecord();
    for (TextBlock &block : *page_) { // what stayed open is empty
        if (!block.paragraphs.empty() && block.paragraphs.back().empty())
            block.paragraphs.pop_back();
        if (!block.rows.empty() && block.rows.back().cells.empty())
            block.rows.pop_back();
    }
    let_text_flow(*page_, header.language);
    return true;
}
