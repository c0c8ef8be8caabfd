// Letters to words, line by line from the top.
//
// A free letter of ordinary size is the seed of a line: what stands in its rows is taken in order of left edges until
// a gap is too wide. Dots are kept apart from letters, so a dotted leader is a word of its own.
#include "DECOMP/words/letter_text.h"
#include "DECOMP/words/words.h"
#include "Ground/stop_point.h"
#include "qvkit/stats.h"

namespace decomp {

void LetterText::insert(Word &word, int letter)
{
    const int left = letters[size_t(letter)].rect.left;
    word.letters.insert(std::upper_bound(word.letters.begin(), word.letters.end(), left,
                                         [&](int x, int other) { return x < letters[size_t(other)].rect.left; }),
                        letter);
}

int LetterText::words_over(const RECT &r) const
{
    int count = 0;
    for (const Word &word : words)
        count += word.active && Overlap(word.rect, r);
    return count;
}

void LetterPitch::add_chain(const std::vector<int> &distances)
{
    CMean mean;
    for (int distance : distances) {
        mean.Add(distance);
        ++histogram_[std::clamp(distance, 0, 127)];
        ++count_;
    }
    if (distances.size() >= 5) {
        sum_ += mean.Get(25, 3);
        ++chains_;
    }
}

int LetterPitch::find(int xres) const
{
    const int pitch = chains_ > 4 ? sum_ / chains_ : 0;
    if (pitch < std::max(1, xres / 25) || pitch >= 127)
        return 0;
    return 2 * (histogram_[pitch - 1] + histogram_[pitch] + histogram_[pitch + 1]) > count_ ? pitch : 0;
}

namespace {

class Chaining {
public:
    Chaining(LetterText &letters, int pitch, LetterPitch *pitches)
        : text_(letters), reach_(pitch ? pitch * 3 / 2 : 0), pitches_(pitches)
    {
    }

    void run()
    {
        for (int seed; (seed = next_seed()) >= 0;) {
            stop_point();
            std::vector<int> chain = stretch(line_of(seed), seed);
            keep_off_words(chain);
            if (pitches_)
                pitches_->add_chain(distances(chain));
            make_word(std::move(chain));
        }
    }

private:
    const RECT &rect(int letter) const { return text_.letters[size_t(letter)].rect; }
    bool is_free(int letter) const { return text_.letters[size_t(letter)].state == FREE; }
    bool is_dot(const RECT &r) const { return Width(r) < text_.xres / 23 && Height(r) < text_.yres / 23; }

    bool makes_seed(int letter) const
    {
        const RECT &r = rect(letter);
        const int w = Width(r), h = Height(r), x = text_.xres / 10, y = text_.yres / 10;
        if (!is_free(letter) || h < text_.yres / 25 || h > text_.yres || std::max(w, h) > 3 * std::min(w, h))
            return false;
        return (w <= text_.xres / 2 && h <= text_.yres / 4) ||
               (r.left >= x && r.top >= y && r.right <= text_.pageWidth - x && r.bottom <= text_.pageHeight - y);
    }

    int next_seed()
    {
        fromDots_ = dots_ >= 0 && is_free(dots_);
        if (fromDots_)
            return dots_;
        dots_ = -1;
        for (; seedStart_ < int(text_.letters.size()); ++seedStart_)
            if (makes_seed(seedStart_))
                return seedStart_;
        return -1;
    }

    // Everything in the rows of the seed, by left edge.
    std::vector<int> line_of(int seed)
    {
        const RECT s = rect(seed);
        const int h = Height(s), middle = (s.top + s.bottom) / 2, count = int(text_.letters.size());
        while (lineStart_ < count && (text_.letters[size_t(lineStart_)].state == IN_WORD ||
                                      rect(lineStart_).top < s.top - h - text_.yres / 3))
            ++lineStart_;
        std::vector<int> line = {seed}, tall;
        RECT reach = s;
        for (int i = lineStart_; i < count && rect(i).bottom <= s.bottom + h + h / 4; ++i) {
            const RECT &r = rect(i);
            if (i == seed || !is_free(i) || r.bottom <= s.top || r.top >= s.bottom || 8 * Height(r) < h ||
                Width(r) > 8 * Height(r))
                continue;
            if (r.bottom < s.bottom + h && r.top > s.top - h) {
                line.push_back(i);
                reach = Bounds(reach, r);
            } else if (r.top > s.top - h - h / 4 && r.bottom > middle && r.top < middle) {
                tall.push_back(i);
            }
        }
        for (int i : tall)
            if (rect(i).left > reach.left && rect(i).right < reach.right)
                line.push_back(i);
        std::stable_sort(line.begin(), line.end(), [&](int a, int b) { return rect(a).left < rect(b).left; });
        return line;
    }

    bool gap_ends(const RECT &before, const RECT &r) const
    {
        const int distance = (r.left + r.right) / 2 - (before.left + before.right) / 2;
        const bool beyond = reach_ && distance > reach_ && Width(before) < reach_;
        if (is_dot(r))
            return r.left - before.right > text_.xres / 10 || beyond;
        return r.left - before.right > text_.xres / 12 || (beyond && Width(r) < reach_);
    }

    // The part of the line around the seed without a wide gap. Three dots in a row end a run of letters before them
    // and are the next seed; a letter ends a run of dots.
    std::vector<int> stretch(const std::vector<int> &line, int seed)
    {
        const auto part = [&](size_t from, size_t to) {
            return std::vector<int>(line.begin() + std::ptrdiff_t(from), line.begin() + std::ptrdiff_t(to));
        };
        size_t start = 0, firstDot = 0;
        int dots = 0;
        bool seen = false, ofDots = false;
        for (size_t k = 0; k < line.size(); ++k) {
            const RECT &r = rect(line[k]);
            if (k > start && gap_ends(rect(line[k - 1]), r)) {
                if (seen) {
                    dots_ = -1;
                    return part(start, k);
                }
                start = k;
                dots = 0;
            }
            if (k == start)
                ofDots = fromDots_ || is_dot(r);
            seen |= line[k] == seed;
            if (!is_dot(r)) {
                if (ofDots && dots > 2) {
                    dots_ = -1;
                    return part(start, k);
                }
                dots = 0;
                continue;
            }
            if (++dots == 1)
                firstDot = k;
            if (dots == 3 && !ofDots) {
                dots_ = line[firstDot];
                return part(start, firstDot);
            }
        }
        dots_ = -1;
        return part(start, line.size());
    }

    // A letter that reaches up into the words of the line above would tie both lines: the chain ends before it.
    void keep_off_words(std::vector<int> &chain)
    {
        RECT all{}, others{}, over{};
        size_t highest = 0;
        for (size_t k = 0; k < chain.size(); ++k) {
            all = Hull(all, rect(chain[k]));
            if (rect(chain[k]).top < rect(chain[highest]).top)
                highest = k;
        }
        size_t letters = 0;
        for (const Word &word : text_.words)
            if (Overlap(word.rect, all)) {
                over = Hull(over, word.rect);
                letters += word.letters.size();
            }
        const int common = over.bottom - all.top;
        if (letters < 5 || letters < chain.size() / 5 || common < text_.yres / 50 || common < Height(over) / 4)
            return;
        for (size_t k = 0; k < chain.size(); ++k)
            if (k != highest)
                others = Hull(others, rect(chain[k]));
        if (Overlap(others, over))
            return;
        seedStart_ = std::min(seedStart_, chain[highest]);
        chain.resize(std::max<size_t>(highest, 1));
    }

    // Between the middles of letters; letters one above the other are one.
    std::vector<int> distances(const std::vector<int> &chain) const
    {
        std::vector<int> result;
        RECT cell = rect(chain[0]);
        int before = -1;
        const auto close = [&] {
            const int middle = (cell.left + cell.right) / 2;
            if (before >= 0)
                result.push_back(middle - before);
            before = middle;
        };
        for (int letter : chain) {
            const RECT &r = rect(letter);
            if (r.left >= cell.right) {
                close();
                cell = r;
            } else {
                cell.right = r.right;
            }
        }
        close();
        return result;
    }

    void make_word(std::vector<int> chain)
    {
        Word word;
        for (int letter : chain) {
            text_.letters[size_t(letter)].state = IN_WORD;
            word.rect = Hull(word.rect, rect(letter));
        }
        word.letters = std::move(chain);
        for (int i = lineStart_; i < int(text_.letters.size()) && rect(i).bottom <= word.rect.bottom; ++i)
            if (text_.letters[size_t(i)].state != IN_WORD && Contains(word.rect, rect(i))) {
                text_.letters[size_t(i)].state = IN_WORD;
                text_.insert(word, i);
            }
        const auto place = std::upper_bound(text_.words.begin(), text_.words.end(), word.rect.bottom,
                                            [](int bottom, const Word &other) { return bottom < other.rect.bottom; });
        text_.words.insert(place, std::move(word));
    }

    LetterText &text_;
    int reach_; // one and a half pitches, 0 for proportional text
    LetterPitch *pitches_;
    int seedStart_ = 0, lineStart_ = 0;
    int dots_ = -1;         // first letter of a run of dots that was cut off
    bool fromDots_ = false; // the seed is one
};

} // namespace

void ChainLetters(LetterText &text, int pitch, LetterPitch *pitches) { Chaining(text, pitch, pitches).run(); }

} // namespace decomp
