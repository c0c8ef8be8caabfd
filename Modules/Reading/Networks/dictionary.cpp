// A file begins with a mark, the number of signs and the number of edges, 64 bits each: the letter, three flags (last of its
// node, backwards, end of a word), and the node behind, which is the number of its first edge.
#include "dictionary.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace reading {
namespace {

constexpr int ANY_WORD = 0; // stands for the word in patterns of punctuation, and for each digit in those of numbers
constexpr KnownAs KNOWN[] = {KnownAs::WORD, KnownAs::NUMBER};

int32_t node_after(const WordGraph &graph, int32_t edge)
{
    return edge == WordGraph::NONE ? WordGraph::ROOT : graph.node_behind(edge);
}

} // namespace

WordGraph::WordGraph(std::span<const char> file)
{
    constexpr int16_t MARK = 42;
    constexpr size_t HEAD = sizeof(int16_t) + 2 * sizeof(int32_t);
    int16_t mark = 0;
    int32_t signs = 0, count = 0;
    if (file.size() < HEAD)
        return;
    std::memcpy(&mark, file.data(), sizeof mark);
    std::memcpy(&signs, file.data() + sizeof mark, sizeof signs);
    std::memcpy(&count, file.data() + sizeof mark + sizeof signs, sizeof count);
    if (mark != MARK || signs <= 0 || count <= 0 || size_t(count) > (file.size() - HEAD) / sizeof(uint64_t))
        return;
    edges_ = file.data() + HEAD;
    count_ = count;
    letterBits_ = std::bit_width(uint32_t(signs)); // the number itself stands for no letter
    while (rootEdges_ < count_ && !is_last(edge(rootEdges_)))
        ++rootEdges_;
    rootEdges_ = std::min(rootEdges_ + 1, count_);
}

uint64_t WordGraph::edge(int32_t index) const
{
    uint64_t value;
    std::memcpy(&value, edges_ + size_t(index) * sizeof value, sizeof value);
    return value;
}

// The root has an edge for nearly every letter, in their order.
int32_t WordGraph::find(int32_t node, int letter) const
{
    if (node == ROOT) {
        int32_t first = 0, last = rootEdges_;
        while (first < last) {
            const int32_t middle = (first + last) / 2, found = letter_of(edge(middle));
            if (found == letter)
                return middle;
            found < letter ? first = middle + 1 : last = middle;
        }
        return NONE;
    }
    for (int32_t i = node; i >= 0 && i < count_; ++i) {
        const uint64_t candidate = edge(i);
        if (letter_of(candidate) == letter)
            return i;
        if (is_last(candidate))
            break;
    }
    return NONE;
}

int32_t WordGraph::node_behind(int32_t index) const
{
    const uint64_t node = edge(index) >> (letterBits_ + 3);
    return node == 0 || node >= uint64_t(count_) ? NONE : int32_t(node);
}

bool WordGraph::ends_word(int32_t index) const { return edge(index) >> (letterBits_ + 2) & 1; }

WordLists::WordLists(WordGraph punctuation, WordGraph words, WordGraph numbers)
    : punctuation_(punctuation), lists_{words, numbers}
{
    if (!punctuation_.empty() && punctuation_.find(WordGraph::ROOT, ANY_WORD) != WordGraph::NONE) {
        start_.push_back({});
        return;
    }
    punctuation_ = {};
    for (int8_t i = 0; i < 2; ++i)
        if (!lists_[i].empty())
            start_.push_back({.list = i});
}

WordLists::Step WordLists::follow(std::span<const WordPlace> places, int sign, bool isDigit,
                                  std::vector<WordPlace> &next) const
{
    constexpr int32_t NONE = WordGraph::NONE;
    Step step;
    const size_t first = next.size();
    const auto go = [&](const WordPlace &place, KnownAs known, bool mayEnd) {
        if (std::find(next.begin() + long(first), next.end(), place) == next.end())
            next.push_back(place);
        step.known = std::max(step.known, known);
        step.mayEnd |= mayEnd;
    };
    const auto letter_in = [&](int8_t list) { return list == 1 && isDigit ? ANY_WORD : sign; };
    const auto find_pattern = [&](int32_t after, int letter) {
        const int32_t node = punctuation_.empty() ? NONE : node_after(punctuation_, after);
        return node == NONE ? NONE : punctuation_.find(node, letter);
    };
    for (const WordPlace &place : places) {
        if (place.list == WordPlace::NO_LIST) {
            if (const int32_t around = find_pattern(place.pattern, ANY_WORD); around != NONE)
                for (int8_t i = 0; i < 2; ++i)
                    if (const int32_t edge = lists_[i].empty() ? NONE : lists_[i].find(WordGraph::ROOT, letter_in(i));
                        edge != NONE)
                        go({i, false, edge, around}, KNOWN[i],
                           lists_[i].ends_word(edge) && punctuation_.ends_word(around));
            if (const int32_t mark = find_pattern(place.pattern, sign); mark != NONE)
                go({.pattern = mark}, KnownAs::PUNCTUATION, punctuation_.ends_word(mark));
            continue;
        }
        const WordGraph &list = lists_[place.list];
        const bool hasPattern = place.pattern != NONE;
        if (hasPattern && place.edge != NONE && list.ends_word(place.edge))
            if (const int32_t mark = find_pattern(place.pattern, sign); mark != NONE)
                go({place.list, true, place.edge, mark}, KNOWN[place.list], punctuation_.ends_word(mark));
        if (place.closed)
            continue;
        const int32_t node = node_after(list, place.edge);
        const int32_t edge = node == NONE ? NONE : list.find(node, letter_in(place.list));
        if (edge != NONE)
            go({place.list, false, edge, place.pattern}, KNOWN[place.list],
               list.ends_word(edge) && (!hasPattern || punctuation_.ends_word(place.pattern)));
    }
    return step;
}

} // namespace reading
