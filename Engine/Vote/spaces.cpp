// Spaces before words, so that plain text looks like the page.
//
// The gap before a word is counted in spaces as wide as its letters are high. Then words that stand in columns over
// several lines get the same column: the one that most of them have already. Only words after wide gaps take part.
#include <algorithm>
#include <set>
#include <vector>

#include "img.h"
#include "qvkit/vote.h"

namespace {

constexpr uint32_t SMALLEST_SPACE = 10; // pixels
constexpr uint32_t MOST_SPACES = 255;
constexpr uint32_t MISSES = 5; // lines in a row without a word of the column end it

bool ends_word(const LETTER *letter, const LETTER *end)
{
    return letter->ends & LETTER_END_LINE || letter + 1 == end || letter[1].spaces;
}

uint32_t right_of(const LETTER &letter) { return uint32_t(letter.left) + letter.width; }

struct Interval {
    uint32_t left, right;

    bool meets(const Interval &other) const { return std::max(left, other.left) < std::min(right, other.right); }
    void widen(const Interval &other) { *this = {std::min(left, other.left), std::max(right, other.right)}; }
};

struct Word {
    LETTER *first, *last;
    uint32_t column; // characters and spaces from the line's start

    Interval first_letter() const { return {first->left, right_of(*first)}; }
    Interval last_letter() const { return {last->left, right_of(*last)}; }
    uint32_t letters() const { return uint32_t(last - first) + 1; }
};

// The words of a line that stand after a wide gap; those before `next` are done.
struct Line {
    std::vector<Word> words;
    size_t next = 0;

    Word *front() { return next < words.size() ? &words[next] : nullptr; }
    uint32_t left() { return front()->first->left; }
};

uint32_t spaces_in(uint32_t gap, uint32_t height)
{
    return std::min(MOST_SPACES, gap / std::max(SMALLEST_SPACE, height * 3 / 4));
}

void raise_spaces(LETTER &letter, uint32_t spaces)
{
    letter.spaces = uint8_t(std::max<uint32_t>(letter.spaces, spaces));
}

// Counts the spaces of one line; `letter` moves to the next one.
Line measure_line(LETTER *&letter, const LETTER *end, bool indented, uint32_t resolution)
{
    Line line;
    LETTER *first = letter;
    uint32_t height = CVoteRes::wordH(&letter, end, resolution), column = 0;
    if (indented) {
        raise_spaces(*first, spaces_in(first->left, height));
        column = first->spaces;
        if (column >= 2)
            line.words.push_back({first, letter - 1, column});
        column += uint32_t(letter - first);
    }
    while (letter != end && !(letter[-1].ends & LETTER_END_LINE)) {
        first = letter;
        uint32_t next = CVoteRes::wordH(&letter, end, resolution);
        uint32_t right = right_of(first[-1]);
        raise_spaces(*first, right < first->left ? spaces_in(first->left - right, std::min(height, next)) : 0);
        column += first->spaces;
        if (first->spaces >= 2)
            line.words.push_back({first, letter - 1, column});
        column += uint32_t(letter - first);
        height = next;
    }
    return line;
}

// The column of words around the first open word of one line.
class Column {
public:
    Column(std::vector<Line> &lines, size_t line)
        : lines_(lines), start_(line), from_(line), to_(line), first_(lines[line].front()->first_letter()),
          last_(lines[line].front()->last_letter())
    {
        for (uint32_t misses = 0; from_ > 0 && goes_on(lines_[from_ - 1], misses); --from_)
            ;
        for (uint32_t misses = 0; to_ + 1 < lines_.size() && goes_on(lines_[to_ + 1], misses); ++to_)
            ;
    }

    // Gives all its words one column; `done` is told every line whose first word is finished.
    template <class Done>
    void align(Done &&done)
    {
        std::vector<size_t> members;
        for (size_t i = from_; i <= to_; ++i)
            if (i == start_ || (lines_[i].front() && belongs(*lines_[i].front())))
                members.push_back(i);
        uint32_t target = most_frequent(members);
        for (size_t i : members) {
            Line &line = lines_[i];
            Word &word = *line.front();
            int32_t old = word.first->spaces;
            int32_t wanted = old + int32_t(target) - int32_t(key(word));
            word.first->spaces = uint8_t(std::clamp<int32_t>(wanted, 1, MOST_SPACES));
            done(i, line);
            for (size_t k = line.next; k < line.words.size(); ++k)
                line.words[k].column += uint32_t(word.first->spaces - old);
        }
    }

private:
    bool belongs(const Word &word) const
    {
        return word.first_letter().meets(first_) || word.last_letter().meets(last_);
    }

    bool goes_on(Line &line, uint32_t &misses)
    {
        if (!line.front() || !belongs(*line.front()))
            return ++misses < MISSES;
        misses = 0;
        const Word &word = *line.front();
        bool left = word.first_letter().meets(first_), right = word.last_letter().meets(last_);
        if (left)
            first_.widen(word.first_letter()), ++leftHits_;
        if (right)
            last_.widen(word.last_letter()), ++rightHits_;
        return true;
    }

    // Words are aligned at the side where more of them agree.
    uint32_t key(const Word &word) const
    {
        return leftHits_ >= rightHits_ ? word.column : word.column + word.letters();
    }

    uint32_t most_frequent(const std::vector<size_t> &members) const
    {
        std::vector<std::pair<uint32_t, uint32_t>> counts; // in the order in which they are met
        for (size_t i : members) {
            uint32_t value = key(*lines_[i].front());
            auto known = std::find_if(counts.begin(), counts.end(), [&](auto &entry) { return entry.first == value; });
            if (known == counts.end())
                counts.push_back({value, 1});
            else
                ++known->second;
        }
        return std::max_element(counts.begin(), counts.end(), [](auto &a, auto &b) { return a.second < b.second; })
            ->first;
    }

    std::vector<Line> &lines_;
    size_t start_, from_, to_;
    Interval first_, last_;
    uint32_t leftHits_ = 0, rightHits_ = 0;
};

void align_columns(std::vector<Line> &lines)
{
    std::set<std::pair<uint32_t, size_t>> open; // left edge of each line's first open word
    for (size_t i = 0; i < lines.size(); ++i)
        if (lines[i].front())
            open.insert({lines[i].left(), i});
    while (!open.empty())
        Column(lines, open.begin()->second).align([&](size_t i, Line &line) {
            open.erase({line.left(), i});
            if (++line.next < line.words.size())
                open.insert({line.left(), i});
        });
}

} // namespace

uint32_t CVoteRes::wordH(LETTER **word, const LETTER *end, uint32_t factor)
{
    uint64_t sum = 0, count = 0;
    bool last = *word == end;
    while (!last) {
        sum += (*word)->size;
        ++count;
        last = ends_word(*word, end);
        ++*word;
    }
    return count ? uint32_t(sum * factor / 100 / count) : 0;
}

void CVoteRes::expSpaces(LETTER *letters, uint32_t count, HIMG handle)
{
    const CImage *image = handle ? CImage::CheckHandle(handle) : nullptr;
    if (!image || !count)
        return;
    const LETTER *end = letters + count;
    std::vector<Line> lines;
    for (bool indented = true; letters != end; indented = letters == end || letters->spaces)
        lines.push_back(measure_line(letters, end, indented, uint32_t(image->YRes())));
    align_columns(lines);
}
