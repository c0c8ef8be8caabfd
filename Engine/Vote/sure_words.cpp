// Words that stand in both texts, letter by letter in the same place, part them into stretches that differ. Of each stretch one
// side stays, as a whole.
//
// The agents change letters one by one, and on copies full of noise they break a word for every two that they mend. A side that
// stays as a whole has no words of which each engine read a part.
#include "Vote/sure_words.h"

#include <algorithm>
#include <unordered_map>

#include "Vote/word_bounds.h"
#include "Vote/word_looks.h"
#include "qvkit/voteexperts.h"

namespace voting {
namespace {

constexpr uint8_t ENDS = VOTE_WORD_END | VOTE_LINE_END;

struct Text {
    const CVoteRes &result;
    const Words words{result};

    Codes codes(uint32_t word) const { return text_of(result, words.first(word), words.size(word)); }
    const CVoteObj &first(uint32_t word) const { return result[words.first(word)]; }
    const CVoteObj &last(uint32_t word) const { return result[words.end(word) - 1]; }
    CVRect box(uint32_t word) const
    {
        CVRect box = first(word);
        for (uint32_t i = words.first(word) + 1; i < words.end(word); ++i)
            box.Union(box, result[i]);
        return box;
    }
};

bool is_same(const Text &a, uint32_t wordA, const Text &b, uint32_t wordB)
{
    return a.first(wordA).SameBox(b.first(wordB)) && a.last(wordA).SameBox(b.last(wordB)) &&
           !((a.last(wordA).flags ^ b.last(wordB).flags) & ENDS) && same(a.codes(wordA), b.codes(wordB));
}

// Some words of one text, side by side.
class Stretch {
public:
    Stretch(const Text &text, uint32_t first, uint32_t end)
        : text_(text), first_(first), end_(end), from_(text.words.first(first)), to_(text.words.first(end))
    {
        for (uint32_t i = from_; i < to_; ++i) {
            doubts_ += text.result[i].ownDoubt;
            most_ = std::max<uint32_t>(most_, text.result[i].ownDoubt);
        }
    }

    bool empty() const { return from_ == to_; }
    uint32_t size() const { return to_ - from_; }
    uint32_t words() const { return end_ - first_; }
    Codes codes() const { return text_of(text_.result, from_, size()); }

    uint32_t doubt() const { return doubts_ / std::max(size(), 1u); } // on average
    bool is_sure() const { return most_ < SURE; }
    bool is_suspect() const { return most_ >= LETTER_DOUBT_SUSPECT; }

    // Letters of words that a dictionary knows.
    uint32_t known() const
    {
        uint32_t count = 0;
        for (uint32_t word = first_; word < end_; ++word)
            if (const uint32_t size = text_.words.size(word);
                size > 1 && CVSpellExpert(text_.result).CheckHyphenWord(text_.result, text_.words.first(word), size))
                count += size;
        return count;
    }
    bool has_code() const
    {
        for (uint32_t word = first_; word < end_; ++word)
            if (is_code(text_.codes(word)))
                return true;
        return false;
    }

    // Whether one of the words stands in another place of a text too: it was moved, or two engines read it.
    bool is_elsewhere(const Text &text, uint32_t from, uint32_t to) const
    {
        for (uint32_t word = first_; word < end_; ++word) {
            const CVRect box = text_.box(word);
            for (uint32_t other = 0; other < text.words.count(); ++other) {
                const CVRect otherBox = text.box(other);
                if ((other < from || other >= to) && CVoteSync::IsRectsOverlapped(&box, &otherBox))
                    return true;
            }
        }
        return false;
    }

    void append_to(CVoteRes &out) const { out.AddObjs(text_.result, from_, size()); }
    bool ends_line() const { return !empty() && text_.result[to_ - 1].Has(VOTE_LINE_END); }

private:
    const Text &text_;
    const uint32_t first_, end_; // words
    const uint32_t from_, to_;   // objects
    uint32_t doubts_ = 0, most_ = 0;
};

bool is_better(const Stretch &voted, const Stretch &read)
{
    if (voted.empty())
        return read.doubt() >= LETTER_DOUBT_SUSPECT && !read.known();
    if (read.empty())
        return voted.doubt() < LETTER_DOUBT_SUSPECT && 2 * voted.known() >= voted.size();
    if (read.is_sure() || !are_alike(voted.codes(), read.codes()))
        return false;
    const bool surer = voted.doubt() < read.doubt();
    if (read.has_code() || voted.has_code())
        return read.is_suspect() && surer;
    const bool known = voted.known() == voted.size(), wasKnown = read.known() == read.size();
    return known != wasKnown ? known : voted.words() == read.words() && surer;
}

// For each word of `voted` the one of `read` that it still is, or VOTE_NONE: the longest row of words in their old order.
std::vector<uint32_t> kept_words(const Text &read, const Text &voted)
{
    const auto place = [](const CVoteObj &object) { return uint64_t(object.left) << 32 | object.top; };
    std::unordered_map<uint64_t, uint32_t> places;
    for (uint32_t word = 0; word < read.words.count(); ++word)
        places.emplace(place(read.first(word)), word);
    std::vector<uint32_t> old(voted.words.count(), VOTE_NONE), before = old, kept = old;
    std::vector<uint32_t> lasts; // of the best row of each length
    for (uint32_t word = 0; word < old.size(); ++word) {
        const auto found = places.find(place(voted.first(word)));
        if (found == places.end() || !is_same(read, found->second, voted, word))
            continue;
        old[word] = found->second;
        const auto longer = std::lower_bound(lasts.begin(), lasts.end(), old[word],
                                             [&](uint32_t last, uint32_t value) { return old[last] < value; });
        before[word] = longer == lasts.begin() ? VOTE_NONE : longer[-1];
        if (longer == lasts.end())
            lasts.push_back(word);
        else
            *longer = word;
    }
    for (uint32_t word = lasts.empty() ? VOTE_NONE : lasts.back(); word != VOTE_NONE; word = before[word])
        kept[word] = old[word];
    return kept;
}

} // namespace

CVoteRes keep_sure_words(const CVoteRes &read, const CVoteRes &voted)
{
    if (!has_doubts(read))
        return voted;
    const Text before{read}, after{voted};
    CVoteRes out = voted; // with its names
    out.RemoveObjs(0, out.GetObjNum());
    uint32_t next = 0, nextVoted = 0; // the first words of the stretch in hand
    const auto settle = [&](uint32_t end, uint32_t endVoted) {
        const Stretch own(before, next, end), change(after, nextVoted, endVoted);
        const bool changes = is_better(change, own) && !change.is_elsewhere(before, next, end);
        (changes ? change : own).append_to(out);
        if (own.ends_line() && out.GetObjNum())
            out[out.GetObjNum() - 1].flags |= ENDS;
        next = end, nextVoted = endVoted;
    };
    const std::vector<uint32_t> kept = kept_words(before, after);
    for (uint32_t word = 0; word < kept.size(); ++word) {
        if (kept[word] == VOTE_NONE)
            continue;
        settle(kept[word], word);
        Stretch(after, word, word + 1).append_to(out);
        next = kept[word] + 1, nextVoted = word + 1;
    }
    settle(before.words.count(), after.words.count());
    return out;
}

} // namespace voting
