#include "Vote/TextLayer/places.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "Vote/text.h"
#include "joined_numbers.h"

namespace voting {

namespace {

struct Links {
    const CVoteRes &result, &other;
    const CVSyncArray &links;

    template <class Call>
    void for_each(Call &&call) const
    {
        for (uint32_t i = 0; i < result.GetObjNum(); ++i)
            for (uint32_t k = 0; k < links.GetSyncNum(i); ++k)
                call(i, links.GetFirstItem(i)[k]);
    }

    // A letter whose box holds another letter's ink, too, belongs to its own character only.
    bool allow(uint32_t object, uint32_t partner) const
    {
        const uint32_t *const items = links.GetFirstItem(object);
        return same_text(object, partner) ||
               std::none_of(items, items + links.GetSyncNum(object), [&](uint32_t k) { return same_text(object, k); });
    }
    bool same_text(uint32_t object, uint32_t partner) const
    {
        return same(text_of(result, object, 1), text_of(other, partner, 1));
    }
};

std::vector<CVRect> boxes_of(const CVoteRes &result, const Words &words)
{
    std::vector<CVRect> boxes;
    for (uint32_t word = 0; word < words.count(); ++word) {
        boxes.push_back(result[words.first(word)]);
        for (uint32_t i = words.first(word) + 1; i < words.end(word); ++i)
            boxes.back().Union(boxes.back(), result[i]);
    }
    return boxes;
}

bool is_linked(const Words &words, uint32_t word, const CVSyncArray &links)
{
    for (uint32_t i = words.first(word); i < words.end(word); ++i)
        if (links.GetSyncNum(i))
            return true;
    return false;
}

// The word of the other side that a word covers most, and how much.
struct Cover {
    uint32_t word = VOTE_NONE;
    uint64_t area = 0;

    void see(uint32_t other, uint64_t shared)
    {
        if (shared > area)
            *this = {other, shared};
    }
};

// Half as wide and half as high as the smaller side at least. The dots that lead to a page number are low, and what a layer makes
// of them is not.
bool is_covered(const CVRect &shared, const CVRect &a, const CVRect &b)
{
    return 2 * (shared.right - shared.left) >= std::min(a.right - a.left, b.right - b.left) &&
           2 * (shared.bottom - shared.top) >= std::min(a.bottom - a.top, b.bottom - b.top);
}

// What the boxes of whole words tell, whatever the links of their characters say: those lead far away where a layer that was
// read is full of mistakes. Its letters may lie beside their ink, so words without any link need only touch each other.
// Answers the words that have found their place.
std::vector<bool> join_boxes(JoinedNumbers &sets, const CVoteSync &sync, const Words &layer, const Words &read)
{
    const CVoteRes &a = *sync.GetResultA(), &b = *sync.GetResultB();
    const std::vector<CVRect> inLayer = boxes_of(a, layer), inRead = boxes_of(b, read);
    std::vector<Cover> covers(layer.count() + read.count());
    for (uint32_t i = 0; i < layer.count(); ++i) {
        stop_point();
        const bool linked = is_linked(layer, i, sync.GetArray(&a));
        const Codes text = text_of(a, layer.first(i), layer.size(i));
        for (uint32_t k = 0; k < read.count(); ++k) {
            CVRect shared;
            if (!shared.Intersect(inLayer[i], inRead[k]))
                continue;
            const bool same = voting::same(text, text_of(b, read.first(k), read.size(k)));
            if (!same && !is_covered(shared, inLayer[i], inRead[k]) &&
                (linked || is_linked(read, k, sync.GetArray(&b))))
                continue;
            const uint64_t area = same ? UINT64_MAX : shared.GetArea();
            covers[i].see(layer.count() + k, area);
            covers[layer.count() + k].see(i, area);
        }
    }
    std::vector<bool> placed(covers.size());
    for (uint32_t i = 0; i < covers.size(); ++i)
        if (covers[i].word != VOTE_NONE) {
            sets.join(i, covers[i].word);
            placed[i] = placed[covers[i].word] = true;
        }
    return placed;
}

} // namespace

Places find_places(const CVoteSync &sync, const Words &layer, const Words &read)
{
    JoinedNumbers sets(layer.count() + read.count());
    const CVoteRes &a = *sync.GetResultA(), &b = *sync.GetResultB();
    const Links ofLayer{a, b, sync.GetArray(&a)}, ofRead{b, a, sync.GetArray(&b)};
    const std::vector<bool> placed = join_boxes(sets, sync, layer, read);
    const auto join = [&](uint32_t inLayer, uint32_t inRead) {
        if (!placed[layer.of(inLayer)] && !placed[layer.count() + read.of(inRead)] && ofLayer.allow(inLayer, inRead) &&
            ofRead.allow(inRead, inLayer))
            sets.join(layer.of(inLayer), layer.count() + read.of(inRead));
    };
    ofLayer.for_each(join);
    ofRead.for_each([&](uint32_t inRead, uint32_t inLayer) { join(inLayer, inRead); });

    Places found;
    std::vector<uint32_t> number(layer.count() + read.count(), VOTE_NONE);
    const auto place_of = [&](uint32_t item) {
        uint32_t &place = number[sets.find(item)];
        if (place == VOTE_NONE) {
            place = uint32_t(found.places.size());
            found.places.emplace_back();
        }
        return place;
    };
    for (uint32_t i = 0; i < layer.count(); ++i) {
        found.ofLayer.push_back(place_of(i));
        found.places[found.ofLayer.back()].layer.push_back(i);
    }
    for (uint32_t i = 0; i < read.count(); ++i) {
        found.ofRead.push_back(place_of(layer.count() + i));
        found.places[found.ofRead.back()].read.push_back(i);
    }
    return found;
}

} // namespace voting
