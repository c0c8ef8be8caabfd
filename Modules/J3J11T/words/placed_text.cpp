// Words whose letters stand on one line make a line of text, also across columns. One character is as wide as most of
// the page's letters are. Words of a sentence stand one space apart, and the next gap takes up what they gained or lost.

#include "placed_text.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "medians.h"
#include "utf8.h"

namespace {

struct Row {
    int baseline;
    std::vector<const PlacedWord *> words;
};

template <class Measure>
int median_of(const std::vector<PlacedWord> &words, const Measure &measure)
{
    std::vector<int> values;
    for (const PlacedWord &word : words)
        values.push_back(measure(word));
    return std::max(median(std::move(values)), 1);
}

int height_of(const PlacedWord &word) { return word.box.bottom - word.box.top; }

std::vector<Row> rows_of_words(const PlacedPage &page, int letterHeight)
{
    std::vector<const PlacedWord *> words;
    for (const PlacedWord &word : page.words)
        words.push_back(&word);
    std::stable_sort(words.begin(), words.end(), [](auto *a, auto *b) { return a->baseline < b->baseline; });
    std::vector<Row> rows;
    for (const PlacedWord *word : words) {
        const int near = std::max(height_of(*word), letterHeight) / 2; // a dash is low
        if (rows.empty() || word->baseline - rows.back().baseline > near)
            rows.push_back({word->baseline, {}});
        rows.back().words.push_back(word);
    }
    for (Row &row : rows)
        std::sort(row.words.begin(), row.words.end(), [](auto *a, auto *b) { return a->box.left < b->box.left; });
    return rows;
}

size_t most_frequent_step(const std::vector<Row> &rows, int letterHeight)
{
    std::vector<int> steps;
    for (size_t i = 1; i < rows.size(); ++i)
        steps.push_back(rows[i].baseline - rows[i - 1].baseline);
    if (steps.empty())
        return size_t(2 * letterHeight);
    return size_t(std::max(lower_median(std::move(steps)), 1));
}

// A leader fills its space with as many dots as fit there.
std::u16string as_wide_as_printed(const PlacedWord &word, int character)
{
    constexpr size_t FEWEST_DOTS = 7;
    if (word.text.size() < FEWEST_DOTS || word.text.find_first_not_of(u'.') != word.text.npos)
        return word.text;
    return std::u16string(size_t(std::max((word.box.right - word.box.left) / character, 1)), u'.');
}

} // namespace

std::string place_text(const PlacedPage &page)
{
    constexpr size_t MOST_EMPTY_LINES = 5;
    if (page.words.empty())
        return "";
    const int character = median_of(page.words, [](const PlacedWord &word) {
        return (word.box.right - word.box.left) / int(std::max<size_t>(word.text.size(), 1));
    });
    int left = page.words.front().box.left;
    for (const PlacedWord &word : page.words)
        left = std::min(left, word.box.left);
    const int letterHeight = median_of(page.words, height_of);
    const std::vector<Row> rows = rows_of_words(page, letterHeight);
    const size_t step = most_frequent_step(rows, letterHeight);

    std::string text;
    for (const Row &row : rows) {
        if (&row != &rows.front()) {
            const size_t lines = (size_t(row.baseline - (&row - 1)->baseline) + step / 2) / step;
            text.append(std::clamp<size_t>(lines, 1, MOST_EMPTY_LINES + 1) - 1, '\n');
        }
        size_t column = 0;
        const PlacedWord *before = nullptr;
        for (const PlacedWord *word : row.words) {
            const auto place = size_t((word->box.left - left + character / 2) / character);
            const bool nextWord = before && word->box.left - before->box.right < 2 * character;
            const size_t start = nextWord ? column + 1 : before ? std::max(place, column + 2) : place;
            text.append(start - column, ' ');
            const std::u16string letters = as_wide_as_printed(*word, character);
            for (const char16_t letter : letters)
                append_utf8(text, letter);
            column = start + letters.size();
            before = word;
        }
        text += '\n';
    }
    return text;
}
