// One style for each stretch of words.
//
// Styles are measured letter by letter and scatter. A short word says little about its style and follows its
// neighbours, and where the style changes all the time there is only one.

#include <algorithm>
#include <map>

#include "steps.h"

namespace {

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
    constexpr int FEW_CHANGES = 4, WORDS_PER_CHANGE = 4;
    const int changes = count_changes(words, style);
    return changes >= FEW_CHANGES && changes * WORDS_PER_CHANGE > int(words.size());
}

void use_most_frequent(const Words &words, bool TextStyle::*style)
{
    const auto with =
        std::count_if(words.begin(), words.end(), [=](const TextRun *word) { return word->style.*style; });
    for (TextRun *word : words)
        word->style.*style = 2 * size_t(with) > words.size();
}

// Short texts say little about their font, and each cell was judged by itself.
void use_one_font(const Words &words)
{
    std::map<int, size_t> letters;
    for (const TextRun *word : words)
        letters[word->style.font] += word->text.size();
    const auto most = std::max_element(letters.begin(), letters.end(),
                                       [](const auto &a, const auto &b) { return a.second < b.second; });
    for (TextRun *word : words)
        word->style.font = most->first;
}

constexpr bool TextStyle::*STYLES[] = {&TextStyle::bold, &TextStyle::italic, &TextStyle::underlined};

Words words_of(TextParagraph &paragraph)
{
    Words words;
    for (TextRun &word : paragraph.runs)
        words.push_back(&word);
    return words;
}

} // namespace

void settle_styles(TextParagraph &paragraph)
{
    constexpr size_t SHORT_WORD = 4; // with the space behind it
    const Words words = words_of(paragraph);
    for (const auto style : STYLES) {
        for (size_t i = 0; i < words.size(); ++i) {
            const bool before = words[i ? i - 1 : std::min<size_t>(1, words.size() - 1)]->style.*style;
            const bool after = i + 1 < words.size() ? words[i + 1]->style.*style : before;
            if (words[i]->text.size() <= SHORT_WORD && before == after)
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
    Words alongRows, alongColumns;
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
            collect(alongRows, row, column);
    }
    for (size_t column = 0; column < columns; ++column) {
        for (size_t row = 0; row < rows.size(); ++row)
            collect(alongColumns, row, column);
    }
    for (const auto style : STYLES) {
        if (flickers(alongRows, style) && flickers(alongColumns, style))
            use_most_frequent(alongRows, style);
    }
    use_one_font(alongRows);
}
