// Lists of words as the model files hold them: graphs, in which a word is a way from the root, letter by letter. They are
// read where they lie, so that only what is looked up costs time and memory.
//
// A text is followed sign by sign: follow() tells where the places of a word so far lead with one more. Around
// a word or a number there may be punctuation, of which the model has patterns: "(#)," with # for the word.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace reading {

class WordGraph {
public:
    static constexpr int32_t ROOT = 0, NONE = -1;

    WordGraph() = default;
    explicit WordGraph(std::span<const char> file); // empty when it is none

    bool empty() const { return count_ == 0; }
    // The edge with this letter that leaves a node; NONE when there is none.
    int32_t find(int32_t node, int letter) const;
    // The node where an edge leads; NONE when no word goes on.
    int32_t node_behind(int32_t edge) const;
    bool ends_word(int32_t edge) const;

private:
    uint64_t edge(int32_t index) const;
    int letter_of(uint64_t edge) const { return int(edge & ((uint64_t{1} << letterBits_) - 1)); }
    bool is_last(uint64_t edge) const { return edge >> letterBits_ & 1; }

    const char *edges_ = nullptr;
    int32_t count_ = 0, rootEdges_ = 0;
    int letterBits_ = 0;
};

enum class KnownAs : uint8_t { NOTHING, PUNCTUATION, NUMBER, WORD }; // the better the later

struct WordPlace {
    static constexpr int8_t NO_LIST = -1;

    int8_t list = NO_LIST;             // not chosen as long as there is only punctuation
    bool closed = false;               // punctuation came after the word
    int32_t edge = WordGraph::NONE;    // of that list
    int32_t pattern = WordGraph::NONE; // edge of the punctuation; NONE at its root

    bool operator==(const WordPlace &) const = default;
};

class WordLists {
public:
    struct Step {
        KnownAs known = KnownAs::NOTHING;
        bool mayEnd = false;
    };

    WordLists() = default;
    WordLists(WordGraph punctuation, WordGraph words, WordGraph numbers);

    bool empty() const { return start_.empty(); }
    const std::vector<WordPlace> &start() const { return start_; }
    // Appends where the places lead.
    Step follow(std::span<const WordPlace> places, int sign, bool isDigit, std::vector<WordPlace> &next) const;

private:
    WordGraph punctuation_;
    WordGraph lists_[2]; // words, numbers
    std::vector<WordPlace> start_;
};

} // namespace reading
