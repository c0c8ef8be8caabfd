// Words and letters of a text layer's lines, from left to right.
#include "Vote/TextLayer/steps.h"

namespace voting {
namespace {

using Place = Letters::iterator;

bool by_left(const LETTER &a, const LETTER &b) { return a.left < b.left; }

// Wide gaps inside a word whose letters were out of order part it.
void add_spaces(Place first, Place end, int32_t resolution)
{
    // Whole numbers keep the limits exact, and 64 bits leave room for the products below.
    constexpr int64_t POINTS = 72, SMALL = 30;
    for (Place letter = first + 1; letter < end; ++letter) {
        const int64_t gap = letter->left - right_of(letter[-1]), size = std::max(letter->size, letter[-1].size);
        // The gap in points, gap * 72 / resolution, is held against 0.135 or 0.16 of the larger
        // size. At resolution 300 and size 10 this reads 72000 * gap > 405000, so a gap of 6 parts
        // the word and one of 5 does not.
        if (gap * POINTS * 1000 > (size < SMALL ? 135 : 160) * size * resolution)
            ++letter->spaces;
    }
}

void order_letters(Place first, Place end, int32_t resolution)
{
    Place last = end - 1;
    // Only the two end letters are compared. A word whose first letter is not right of its last
    // stays as it is, whatever lies between.
    if (first->left <= last->left)
        return;
    // The space in front and the ends behind belong to the word, not to the letters that stand
    // there, so they come off before the sort and go to the new first and last letter.
    const uint8_t spaces = first->spaces, ends = last->ends & ENDS;
    first->spaces = 0;
    last->ends &= uint8_t(~ENDS);
    std::stable_sort(first, end, by_left);
    first->spaces = spaces;
    last->ends |= ends;
    add_spaces(first, end, resolution);
}

std::vector<Place> words_of(Place first, Place end)
{
    std::vector<Place> words{first};
    for (Place letter = first + 1; letter < end; ++letter)
        if (letter->spaces)
            words.push_back(letter);
    words.push_back(end);
    return words;
}

void append_ordered(Letters &out, Place first, Place end, int32_t resolution)
{
    std::vector<Place> words = words_of(first, end);
    for (size_t i = 0; i + 1 < words.size(); ++i)
        order_letters(words[i], words[i + 1], resolution);
    // Sorting may have put new spaces into a word, so the bounds have to be found again.
    words = words_of(first, end);
    std::vector<std::pair<Place, Place>> ordered;
    for (size_t i = 0; i + 1 < words.size(); ++i)
        ordered.push_back({words[i], words[i + 1]});
    std::stable_sort(ordered.begin(), ordered.end(), [](auto &a, auto &b) { return by_left(*a.first, *b.first); });
    // The line's last word may move forward, so its line end comes off here and goes to the letter
    // that comes out last.
    end[-1].ends &= uint8_t(~LETTER_END_LINE);
    for (auto [from, to] : ordered) {
        if (from != ordered.front().first)
            ensure_space(*from); // the line's old first word may have none
        out.insert(out.end(), from, to);
    }
    out.back().ends |= LETTER_END_LINE;
}

} // namespace

Letters order_words(const Letters &layer, int32_t resolution)
{
    Letters work = layer, out;
    out.reserve(layer.size());
    for_each_line(work, [&](size_t start, size_t end) {
        append_ordered(out, work.begin() + ptrdiff_t(start), work.begin() + ptrdiff_t(end), resolution);
    });
    return out;
}

} // namespace voting
