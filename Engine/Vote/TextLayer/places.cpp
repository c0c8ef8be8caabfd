#include "Vote/TextLayer/places.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "Vote/text.h"
#include "joined_numbers.h"

namespace voting {

Words::Words(const CVoteRes &result)
{
    bool ended = true;
    for (uint32_t i = 0; i < result.GetObjNum(); ++i) {
        if (ended)
            starts_.push_back(i);
        ofObject_.push_back(uint32_t(starts_.size() - 1));
        ended = result[i].flags & (VOTE_WORD_END | VOTE_LINE_END);
    }
    starts_.push_back(result.GetObjNum());
}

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

// What the boxes of whole words tell. The letters of a layer that was read may lie beside their ink, so that those of short
// words are linked with nothing, or with a neighbour only. Answers the words that have their equal in the same place.
std::vector<bool> join_boxes(JoinedNumbers &sets, const CVoteSync &sync, const Words &layer, const Words &read)
{
    const CVoteRes &a = *sync.GetResultA(), &b = *sync.GetResultB();
    const std::vector<CVRect> inLayer = boxes_of(a, layer), inRead = boxes_of(b, read);
    std::vector<bool> equal(layer.count() + read.count());
    for (uint32_t i = 0; i < layer.count(); ++i) {
        stop_point();
        const bool linked = is_linked(layer, i, sync.GetArray(&a));
        const Codes text = text_of(a, layer.first(i), layer.size(i));
        for (uint32_t k = 0; k < read.count(); ++k) {
            if (!CVoteSync::IsRectsOverlapped(&inLayer[i], &inRead[k]) &&
                (linked || !CVRect().Intersect(inLayer[i], inRead[k])))
                continue;
            const bool same = voting::same(text, text_of(b, read.first(k), read.size(k)));
            if (same)
                equal[i] = equal[layer.count() + k] = true;
            if (same || (!linked && !is_linked(read, k, sync.GetArray(&b))))
                sets.join(i, layer.count() + k);
        }
    }
    return equal;
}

} // namespace

Places find_places(const CVoteSync &sync, const Words &layer, const Words &read)
{
    JoinedNumbers sets(layer.count() + read.count());
    const CVoteRes &a = *sync.GetResultA(), &b = *sync.GetResultB();
    const Links ofLayer{a, b, sync.GetArray(&a)}, ofRead{b, a, sync.GetArray(&b)};
    const std::vector<bool> equal = join_boxes(sets, sync, layer, read);
    const auto join = [&](uint32_t inLayer, uint32_t inRead) {
        if (!equal[layer.of(inLayer)] && !equal[layer.count() + read.of(inRead)] && ofLayer.allow(inLayer, inRead) &&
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
