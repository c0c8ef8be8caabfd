#include "line_breaks.h"

#include <algorithm>
#include <cctype>
#include <climits>

#include "letter_widths.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;

constexpr char ENDS[] = {' ', '\n', '-', DIVISION, 0};

// The end of the word, or of the part of it behind which a line may end: not behind a minus.
size_t find_end(std::string_view text, size_t start)
{
    size_t at = text.find_first_of(ENDS, start);
    while (at != text.npos && text[at] == '-' &&
           (at == start || (at + 1 < text.size() && std::isdigit(uint8_t(text[at + 1])))))
        at = text.find_first_of(ENDS, at + 1);
    return std::min(at, text.size() - 1) + 1;
}

} // namespace

LineBreaks::LineBreaks(const TextParagraph &paragraph, int points)
{
    const int64_t size = int64_t(points ? points : paragraph.size()) * TWIPS_PER_POINT;
    bool open = false; // the last word goes on
    for (const TextRun &run : paragraph.runs) {
        const std::string_view text = run.text;
        for (size_t start = 0, end = 0; start < text.size(); start = end) {
            end = find_end(text, start);
            const char last = text[end - 1];
            const bool gap = last == ' ' || last == '\n';
            if (!open)
                words_.push_back({});
            words_.back().width += text_width(text.substr(start, end - start - gap), run.style) * size;
            words_.back().space = last == ' ' ? text_width(" ", run.style) * size : 0;
            words_.back().hyphen = last == DIVISION ? text_width("-", run.style) * size : 0;
            words_.back().endsLine = last == '\n';
            open = !gap && last != '-' && last != DIVISION;
        }
    }
}

int LineBreaks::lines(int width, int firstIndent, int letterWidth) const
{
    const int64_t room = int64_t(width) * 1000 * 100 / letterWidth;
    int64_t used = int64_t(firstIndent) * 1000 * 100 / letterWidth;
    int lines = 1;
    for (const Word &word : words_) {
        if (used + word.width + word.hyphen > room && used > 0) {
            ++lines;
            used = 0;
        }
        used += word.width + word.space;
        if (word.endsLine && &word != &words_.back()) {
            ++lines;
            used = 0;
        }
    }
    return lines;
}

int LineBreaks::widest_word() const
{
    int64_t widest = 0;
    for (const Word &word : words_)
        widest = std::max(widest, word.width + word.hyphen);
    return int(std::min<int64_t>(widest / 1000, INT_MAX));
}

int LineBreaks::longest_line() const
{
    int64_t longest = 0, width = 0;
    for (const Word &word : words_) {
        longest = std::max(longest, width + word.width);
        width = word.endsLine ? 0 : width + word.width + word.space;
    }
    return int(std::min<int64_t>(longest / 1000, INT_MAX));
}

int LineBreaks::fitting_width(int lines, int width, int firstIndent, int letterWidth) const
{
    constexpr int MOST_WIDENED = 3;               // per cent
    const int mostNarrowed = lines == 1 ? 14 : 6; // nothing looks as odd as a last word below its line
    const int now = this->lines(width, firstIndent, letterWidth), step = now > lines ? -1 : 1;
    const int end = now > lines ? letterWidth - mostNarrowed : letterWidth + MOST_WIDENED;
    for (int other = letterWidth; now != lines && other != end;) {
        other += step;
        if (this->lines(width, firstIndent, other) == lines)
            return other;
    }
    return letterWidth;
}
