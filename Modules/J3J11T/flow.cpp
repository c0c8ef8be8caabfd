// Makes flowing text of the lines of a page.
//
// A paragraph goes on in the next one when its last line is full or its sentence unfinished and the next one begins
// in the middle of a sentence; captions and headlines of another size may stand between the two. Lines that end
// although the next word would have fitted are meant to be lines: addresses, lists, signatures.

#include "document.h"

#include <algorithm>

#include "chr.h"

namespace {

bool is_any_of(uint16_t code, const char16_t *characters)
{
    char16_t character = 0;
    ChrConv2Unicode(code, &character);
    return std::u16string_view(characters).find(character) != std::u16string_view::npos;
}

bool ends_in_sentence(const TextLine &line) { return ChrIsAlNum(line.last) || is_any_of(line.last, u",-–—&"); }

// Whether most of the text of both is bold, and italic, or of neither.
bool look_alike(const TextParagraph &a, const TextParagraph &b)
{
    auto most = [](const TextParagraph &paragraph, bool TextStyle::*style) {
        std::ptrdiff_t more = 0;
        for (const TextLine &line : paragraph.lines) {
            for (const TextRun &run : line.runs)
                more += run.style.*style ? std::ssize(run.text) : -std::ssize(run.text);
        }
        return more > 0;
    };
    return most(a, &TextStyle::bold) == most(b, &TextStyle::bold) && most(a, &TextStyle::italic) == most(b, &TextStyle::italic);
}

// The next line's first word would not have fitted.
bool is_full(const TextParagraph &paragraph, const TextLine &next)
{
    int edge = paragraph.zone_right;
    if (paragraph.lines.size() > 1) {
        edge = 0;
        for (const TextLine &line : paragraph.lines)
            edge = std::max(edge, line.right);
    }
    return paragraph.lines.back().right + next.first_word > edge;
}

// "a)" and "b." begin items of a list.
bool is_item(const TextLine &line)
{
    const std::string &text = line.runs.front().text;
    return text.size() > 1 && (text[1] == ')' || text[1] == '.');
}

// `nearby`: nothing but a column's end lies between the two.
bool goes_on(const TextParagraph &paragraph, const TextParagraph &next, bool nearby)
{
    constexpr int TwipsPerPoint = 20;
    const TextLine &last = paragraph.lines.back(), &first = next.lines.front();
    const int size = paragraph.size(), next_size = next.size();
    const bool small = ChrIsLower(first.first) != 0, several = paragraph.lines.size() > 1;
    const bool same_size = similar_size(size, next_size) || (nearby && small && 4 * std::abs(size - next_size) <= next_size);
    if (!same_size || is_item(first) || paragraph.lines.front().kept || first.kept)
        return false;
    if (last.divided)
        return small;
    if (!ends_in_sentence(last) || !(several || (nearby && look_alike(paragraph, next))))
        return false;
    const bool full = is_full(paragraph, first);
    if (small)
        return full || several || next.lines.size() > 1;
    const bool letter = ChrIsUpper(first.first) || ChrIsDigit(first.first);
    return nearby && letter && full && several && (ChrIsLower(last.last) || is_any_of(last.last, u","))
           && next.first_indent < next_size * TwipsPerPoint / 2 && look_alike(paragraph, next);
}

void append(TextParagraph &paragraph, TextParagraph &next)
{
    std::move(next.lines.begin(), next.lines.end(), std::back_inserter(paragraph.lines));
    next.lines.clear();
}

// The next word would clearly have fitted into the zone.
bool ends_early(const TextParagraph &paragraph, const TextLine &line, const TextLine &next)
{
    return !line.divided && line.right + next.first_word * 5 / 4 < paragraph.zone_right;
}

// Most lines of a list or an address end early, and hardly any goes on in the next one.
bool is_list(const std::vector<TextParagraph> &paragraphs)
{
    constexpr int FewestLines = 3, LinesPerLongItem = 4;
    const TextLine *above = nullptr;
    int lines = 0, early = 0, going_on = 0;
    for (const TextParagraph &paragraph : paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            early += above && ends_early(paragraph, *above, line);
            going_on += above && (above->divided || ChrIsLower(line.first));
            above = &line;
            ++lines;
        }
    }
    return lines >= FewestLines && 2 * early >= lines - 1 && LinesPerLongItem * going_on <= lines;
}

// One line below the other, without space between them.
bool is_next_line(const TextParagraph &paragraph, const TextParagraph &next, bool in_list)
{
    const TextLine &above = paragraph.lines.back(), &below = next.lines.front();
    const bool single = next.lines.size() == 1 && (paragraph.lines.size() == 1 || paragraph.lines.front().kept)
                        && std::abs(above.left - below.left) < below.first_word && ends_early(paragraph, above, below);
    return (in_list || single) && next.space_before == 0 && similar_size(paragraph.size(), next.size())
           && !is_any_of(below.first, u"“„\"'‘«") && look_alike(paragraph, next)
           && !goes_on(paragraph, next, true);
}

void keep_short_lines(std::vector<TextParagraph> &paragraphs)
{
    const bool in_list = is_list(paragraphs);
    for (TextParagraph &paragraph : paragraphs) {
        for (size_t i = 0; in_list && i + 1 < paragraph.lines.size(); ++i)
            paragraph.lines[i].kept = !paragraph.lines[i].divided && !ChrIsLower(paragraph.lines[i + 1].first);
    }
    for (size_t p = 0; p + 1 < paragraphs.size();) {
        if (is_next_line(paragraphs[p], paragraphs[p + 1], in_list)) {
            paragraphs[p].lines.back().kept = true;
            append(paragraphs[p], paragraphs[p + 1]);
            paragraphs.erase(paragraphs.begin() + std::ptrdiff_t(p) + 1);
        } else {
            ++p;
        }
    }
}

// Where the last paragraph of a block goes on in a later block: that block, or null.
TextBlock *continuation(std::vector<TextBlock> &page, size_t block)
{
    const TextParagraph &paragraph = page[block].paragraphs.back();
    bool nearby = true;
    for (size_t b = block + 1; b < page.size(); ++b) {
        if (page[b].paragraphs.empty())
            continue; // a picture or a table
        const TextParagraph &next = page[b].paragraphs.front();
        if (goes_on(paragraph, next, nearby))
            return &page[b];
        if (similar_size(paragraph.size(), next.size()))
            return nullptr;
        nearby = false;
    }
    return nullptr;
}

void join_paragraphs(std::vector<TextBlock> &page)
{
    for (size_t b = 0; b < page.size(); ++b) {
        auto &paragraphs = page[b].paragraphs;
        for (size_t p = 0; p + 1 < paragraphs.size();) {
            if (goes_on(paragraphs[p], paragraphs[p + 1], true)) {
                append(paragraphs[p], paragraphs[p + 1]);
                paragraphs.erase(paragraphs.begin() + std::ptrdiff_t(p) + 1);
            } else {
                ++p;
            }
        }
        while (!paragraphs.empty()) {
            TextBlock *next = continuation(page, b);
            if (!next)
                break;
            append(paragraphs.back(), next->paragraphs.front());
            next->paragraphs.erase(next->paragraphs.begin());
            next->continues = true;
            if (!next->paragraphs.empty())
                break;
        }
    }
}

// Lines set to the right or the middle end where they are meant to when there was room for the next word. Text
// beside a picture or a drop capital looks as if it were set to the right, but most of its lines are full.
void check_alignment(TextParagraph &paragraph)
{
    enum { Left, Right, Centre };
    auto &lines = paragraph.lines;
    if (paragraph.alignment != Right && paragraph.alignment != Centre)
        return;
    std::vector<int> widths;
    for (const TextLine &line : lines)
        widths.push_back(line.right - line.left);
    std::sort(widths.rbegin(), widths.rend());
    const int widest = widths[widths.size() > 3 ? 1 : 0]; // a stray mark may lengthen one line
    size_t early = 0;
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        early += !lines[i].divided && lines[i].right - lines[i].left + lines[i + 1].first_word * 5 / 4 < widest;
    if (2 * early >= lines.size() - 1) {
        for (size_t i = 0; i + 1 < lines.size(); ++i)
            lines[i].kept = !lines[i].divided;
    } else if (paragraph.alignment == Right) {
        paragraph.alignment = Left;
    }
}

// A hyphen at a line end belongs to the word when a name or a number follows ("Smith-Jones").
bool keeps_hyphen(const TextLine &line, const TextLine &next)
{
    return !ChrIsLower(next.first) && !(ChrIsUpper(line.last) && ChrIsUpper(next.first));
}

// The words of a paragraph, each with the style of most of its letters.
class WordBuilder {
public:
    void add(const TextRun &run)
    {
        for (char c : run.text) {
            m_text += c;
            if (c == ' ' || c == '\n') {
                end_word();
            } else {
                m_bold += run.style.bold ? 1 : -1;
                m_italic += run.style.italic ? 1 : -1;
                m_underlined += run.style.underlined ? 1 : -1;
            }
        }
    }

    std::vector<TextRun> take(int size)
    {
        end_word();
        for (TextRun &word : m_words)
            word.style.size = size;
        return std::move(m_words);
    }

private:
    void end_word()
    {
        if (!m_text.empty())
            m_words.push_back({{m_bold > 0, m_italic > 0, m_underlined > 0, 0}, m_text});
        m_text.clear();
        m_bold = m_italic = m_underlined = 0;
    }

    std::vector<TextRun> m_words;
    std::string m_text;
    int m_bold = 0, m_italic = 0, m_underlined = 0;
};

void make_words(TextParagraph &paragraph)
{
    const int size = paragraph.size();
    WordBuilder words;
    for (size_t i = 0; i < paragraph.lines.size(); ++i) {
        const TextLine &line = paragraph.lines[i];
        const bool last = i + 1 == paragraph.lines.size();
        for (const TextRun &run : line.runs)
            words.add(run);
        if (line.divided && (last || keeps_hyphen(line, paragraph.lines[i + 1])))
            words.add({line.runs.back().style, "-"});
        if (!line.divided && !last)
            words.add({{}, line.kept ? "\n" : " "});
    }
    paragraph.runs = words.take(size);
    paragraph.lines.clear();
}

using Words = std::vector<TextRun *>;

int count_changes(const Words &words, bool TextStyle::*style)
{
    int changes = 0;
    for (size_t i = 1; i < words.size(); ++i)
        changes += words[i]->style.*style != words[i - 1]->style.*style;
    return changes;
}

bool flickers(const Words &words, bool TextStyle::*style)
{
    constexpr int FewChanges = 4, WordsPerChange = 4;
    const int changes = count_changes(words, style);
    return changes >= FewChanges && changes * WordsPerChange > int(words.size());
}

void use_most_frequent(const Words &words, bool TextStyle::*style)
{
    const auto with = std::count_if(words.begin(), words.end(), [=](const TextRun *word) { return word->style.*style; });
    for (TextRun *word : words)
        word->style.*style = 2 * size_t(with) > words.size();
}

constexpr bool TextStyle::*Styles[] = {&TextStyle::bold, &TextStyle::italic, &TextStyle::underlined};

Words words_of(TextParagraph &paragraph)
{
    Words words;
    for (TextRun &word : paragraph.runs)
        words.push_back(&word);
    return words;
}

// Style is measured letter by letter. A short word says little about it and follows its neighbours, and a paragraph
// whose style changes all the time has one style.
void settle_styles(TextParagraph &paragraph)
{
    constexpr size_t ShortWord = 4; // with the space behind it
    const Words words = words_of(paragraph);
    for (const auto style : Styles) {
        for (size_t i = 0; i < words.size(); ++i) {
            const bool before = words[i ? i - 1 : std::min<size_t>(1, words.size() - 1)]->style.*style;
            const bool after = i + 1 < words.size() ? words[i + 1]->style.*style : before;
            if (words[i]->text.size() <= ShortWord && before == after)
                words[i]->style.*style = before;
        }
        if (flickers(words, style))
            use_most_frequent(words, style);
    }
}

// A table may set its head or a column apart: its style flickers when it does so along rows and columns.
void settle_styles(std::vector<TableRow> &rows)
{
    size_t columns = 0;
    for (const TableRow &row : rows)
        columns = std::max(columns, row.cells.size());
    Words along_rows, along_columns;
    auto collect = [&rows](Words &all, size_t row, size_t column) {
        if (column >= rows[row].cells.size())
            return;
        for (TextParagraph &paragraph : rows[row].cells[column]) {
            const Words words = words_of(paragraph);
            all.insert(all.end(), words.begin(), words.end());
        }
    };
    for (size_t row = 0; row < rows.size(); ++row) {
        for (size_t column = 0; column < columns; ++column)
            collect(along_rows, row, column);
    }
    for (size_t column = 0; column < columns; ++column) {
        for (size_t row = 0; row < rows.size(); ++row)
            collect(along_columns, row, column);
    }
    for (const auto style : Styles) {
        if (flickers(along_rows, style) && flickers(along_columns, style))
            use_most_frequent(along_rows, style);
    }
}

} // namespace

bool similar_size(int a, int b) { return std::abs(a - b) * 7 <= std::max(a, b); }

void let_text_flow(std::vector<TextBlock> &page)
{
    for (TextBlock &block : page) {
        std::for_each(block.paragraphs.begin(), block.paragraphs.end(), check_alignment);
        keep_short_lines(block.paragraphs);
    }
    join_paragraphs(page);
    for (TextBlock &block : page) {
        for (TextParagraph &paragraph : block.paragraphs) {
            make_words(paragraph);
            settle_styles(paragraph);
        }
        for (TableRow &row : block.rows) {
            for (auto &cell : row.cells)
                std::for_each(cell.begin(), cell.end(), make_words);
        }
        settle_styles(block.rows);
    }
}
