// Words from letters, and how they stand to each other on their lines.
#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"
#include "Letters/zones/letter_box.h"
#include "chr.h"

namespace letters {

namespace {

// A word ends where the engine says so; without its word, where a letter lies too far off.
class WordReader {
public:
    explicit WordReader(TextPage &page) : page_(page), across_(page.resolution.cx / 6), down_(page.resolution.cy / 6) {}

    void read()
    {
        int zone = -1, line = 0;
        for (int i = 0; i < page_.letterCount;) {
            stop_point();
            const LETTER &first = page_.letters[i];
            const bool newZone = first.zone != zone;
            line = newZone ? 0 : line;
            zone = first.zone;
            Word word = read_word(i);
            word.line = line;
            i += word.letterCount;
            line += (page_.letters[i - 1].ends & LETTER_END_LINE) != 0;
            append(std::move(word), newZone);
        }
    }

private:
    void count(Word &word, const LETTER &letter) const
    {
        ++word.letterCount;
        word.alphabetic += ChrIsAlpha(letter.code) != 0;
        word.separators += is_separator(letter.code);
    }

    Word read_word(int i) const
    {
        Word word;
        word.firstLetter = i;
        word.rect = box(page_.letters[i]);
        count(word, page_.letters[i]);
        while (!(page_.letters[i].ends & (LETTER_END_WORD | LETTER_END_LINE)) && ++i < page_.letterCount &&
               joins(word.rect, box(page_.letters[i]))) {
            word.rect = Bounds(word.rect, box(page_.letters[i]));
            count(word, page_.letters[i]);
        }
        return word;
    }

    bool joins(const RECT &word, const RECT &letter) const
    {
        const int down = std::max(4 * std::max(Height(word), Height(letter)), down_);
        const int across = std::max({Width(word), Width(letter), across_});
        return letter.left >= word.left && letter.bottom >= word.top - down && letter.top <= word.bottom + down &&
               letter.left <= word.right + across;
    }

    void append(Word &&word, bool newZone)
    {
        const int i = int(page_.words.size());
        if (!newZone && page_.words.back().line == word.line && !rule_between(page_.words.back().rect, word.rect)) {
            word.previous = i - 1;
            page_.words.back().next = i;
        }
        page_.words.push_back(std::move(word));
    }

    bool rule_between(const RECT &before, const RECT &word) const
    {
        return std::any_of(page_.rules.vertical.begin(), page_.rules.vertical.end(), [&](const Rule &rule) {
            return rule.overlap(word.top, word.bottom) >= 0 && word.left >= rule.low && before.right <= rule.high;
        });
    }

    TextPage &page_;
    const int across_, down_;
};

} // namespace

void build_words(TextPage &page) { WordReader(page).read(); }

// Counts the words over each column of the page. The outermost column on the left is left out: dirt of the edge.
void measure_text_width(TextPage &page)
{
    constexpr int BIN = 16;
    const int bins = page.size.cx / BIN;
    std::vector<int> change(size_t(bins) + 1);
    for (const Word &word : page.words)
        if (word.rect.left >= 0 && word.rect.right <= page.size.cx) {
            ++change[size_t(word.rect.left / BIN)];
            --change[size_t(word.rect.right / BIN)];
        }
    page.textLeft = 0;
    page.textRight = page.size.cx;
    int first = -1, last = -1;
    for (int bin = 0, covering = 0; bin < bins; ++bin) {
        covering += change[size_t(bin)];
        if (bin == 0 || covering == 0)
            continue;
        first = first < 0 ? bin : first;
        last = bin;
    }
    if (first >= 0) {
        page.textLeft = BIN * first;
        page.textRight = BIN * (last + 2);
    }
}

// Words above and below each other on neighbouring lines of a zone.
void link_lines(TextPage &page)
{
    std::vector<Word> &words = page.words;
    const int count = int(words.size());
    const auto zone = [&](int i) { return page.first_letter(words[size_t(i)]).zone; };
    const auto same_line = [&](int a, int b) {
        return words[size_t(a)].line == words[size_t(b)].line && zone(a) == zone(b);
    };
    for (int start = 0, next; start < count; start = next) {
        for (next = start; next < count && same_line(start, next);)
            ++next;
        int end = next;
        if (next == count || zone(next) != zone(start) || words[size_t(next)].line != words[size_t(start)].line + 1)
            continue;
        while (end < count && same_line(next, end))
            ++end;
        for (int i = start; i < next; ++i) {
            stop_point();
            Word &word = words[size_t(i)];
            for (int below = next; below < end && words[size_t(below)].rect.left <= word.rect.right; ++below)
                if (words[size_t(below)].rect.right >= word.rect.left) {
                    word.below.push_back(below);
                    words[size_t(below)].above.push_back(i);
                }
        }
    }
}

// Lines under words, and strokes of letters, rule nothing.
void drop_strokes(TextPage &page)
{
    constexpr int SLACK = 9; // pixels
    std::vector<RECT> phrases;
    for (const Word &word : page.words) {
        const int gap = Height(word.rect);
        if (word.previous >= 0 && word.rect.left - page.word(word.previous).rect.right < gap)
            phrases.back() = Bounds(phrases.back(), word.rect);
        else
            phrases.push_back(word.rect);
    }
    const auto underlines = [&](const Rule &rule) {
        stop_point();
        return std::any_of(phrases.begin(), phrases.end(), [&](const RECT &text) {
            return rule.start >= text.left - SLACK && rule.end <= text.right + SLACK && rule.low > text.top &&
                   rule.high < text.bottom + Height(text) / 3;
        });
    };
    const auto is_stroke = [&](const Rule &rule) {
        stop_point();
        return std::any_of(phrases.begin(), phrases.end(), [&](const RECT &text) {
            return rule.start >= text.top - SLACK && rule.end <= text.bottom + SLACK && rule.low >= text.left &&
                   rule.high <= text.right;
        });
    };
    std::vector<Rule> &across = page.rules.horizontal, &down = page.rules.vertical;
    across.erase(std::remove_if(across.begin(), across.end(), underlines), across.end());
    down.erase(std::remove_if(down.begin(), down.end(), is_stroke), down.end());
}

} // namespace letters
