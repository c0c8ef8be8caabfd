// The words of a paragraph.

#include <algorithm>
#include <iterator>
#include <map>
#include <utility>

#include "hyphens.h"
#include "lines/lines.h"
#include "steps.h"

namespace {

// The words of a paragraph, each with the style of most of its letters.
class WordBuilder {
public:
    void add(const TextRun &run)
    {
        length_ += run.text.size();
        if (run.text.find_first_not_of(" \n") != run.text.npos) {
            color_ = run.style.color;
            ground_ = run.style.ground;
        }
        for (char c : run.text) {
            text_ += c;
            if (c == ' ' || c == '\n' || c == LEADER) {
                end_word();
            } else {
                bold_ += run.style.bold ? 1 : -1;
                italic_ += run.style.italic ? 1 : -1;
                underlined_ += run.style.underlined ? 1 : -1;
            }
        }
    }

    size_t length() const { return length_; }

    std::vector<TextRun> take(int size, int font)
    {
        end_word();
        for (TextRun &word : words_) {
            word.style.size = size;
            word.style.font = font;
        }
        return std::move(words_);
    }

private:
    void end_word()
    {
        if (!text_.empty())
            words_.push_back({{bold_ > 0, italic_ > 0, underlined_ > 0, TextStyle().size, 0, color_, ground_}, text_});
        text_.clear();
        bold_ = italic_ = underlined_ = 0;
    }

    std::vector<TextRun> words_;
    std::string text_;
    size_t length_ = 0;
    int bold_ = 0, italic_ = 0, underlined_ = 0;
    int color_ = 0, ground_ = NO_SHADE; // of the last text
};

void put_apart(std::vector<TextRun> &words, const std::vector<TextGap> &gaps)
{
    size_t at = 0;
    for (TextRun &word : words) {
        for (const TextGap &gap : gaps)
            word.place = gap.at == at ? gap.place : word.place;
        at += word.text.size();
    }
}

// What stands apart may be smaller or larger than the text before it, as a date beside a title.
void size_apart(std::vector<TextRun> &words, const TextLine &line)
{
    std::map<size_t, std::map<int, size_t>> sizes; // by where the stretch begins
    for (const TextGap &gap : line.gaps)
        sizes[gap.at];
    size_t at = 0;
    for (const TextRun &run : line.runs) {
        if (const auto behind = sizes.upper_bound(at); behind != sizes.begin())
            std::prev(behind)->second[run.style.size] += run.text.size();
        at += run.text.size();
    }
    at = 0;
    for (TextRun &word : words) {
        const auto behind = sizes.upper_bound(at);
        at += word.text.size();
        if (behind == sizes.begin() || std::prev(behind)->second.empty())
            continue;
        const auto &found = std::prev(behind)->second;
        const int size = std::max_element(found.begin(), found.end(), [](const auto &a, const auto &b) {
                             return a.second < b.second;
                         })->first;
        word.style.size = similar_size(size, word.style.size) ? word.style.size : size;
    }
}

} // namespace

void make_words(TextParagraph &paragraph, Hyphens &hyphens, bool inTable)
{
    if (paragraph.lines.empty())
        return;
    const int size = paragraph.size(), font = paragraph.lines.front().runs.front().style.font;
    WordBuilder words;
    for (size_t i = 0; i < paragraph.lines.size(); ++i) {
        TextLine &line = paragraph.lines[i];
        const bool last = i + 1 == paragraph.lines.size();
        const bool first = i == 0 || paragraph.lines[i - 1].kept;
        shorten_leaders(line, inTable, !first || !(last || line.kept));
        const size_t start = words.length();
        for (const TextRun &run : line.runs)
            words.add(run);
        for (const TextMark &mark : line.marks)
            paragraph.marks.push_back({std::min(start + mark.at, words.length()), mark.color, mark.text, mark.zone});
        if (line.divided)
            words.add({line.runs.back().style, last ? "-" : hyphens.between(line, paragraph.lines[i + 1])});
        if (!line.divided && !last)
            words.add({{}, line.kept ? "\n" : " "});
    }
    paragraph.runs = words.take(size, font);
    if (!inTable && paragraph.lines.size() == 1) {
        put_apart(paragraph.runs, paragraph.lines.front().gaps);
        size_apart(paragraph.runs, paragraph.lines.front());
    }
    paragraph.lines.clear();
}
