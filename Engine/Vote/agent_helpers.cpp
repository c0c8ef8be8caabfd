// Small questions that several agents ask.
#include <algorithm>

#include "qvkit/vote.h"

bool IsElement(const uint32_t *items, uint32_t count, uint32_t value)
{
    return std::find(items, items + count, value) != items + count;
}

bool IsElement(const uint16_t *const *texts, uint32_t count, const uint16_t *text, uint32_t length)
{
    return std::any_of(texts, texts + count, [&](const uint16_t *known) {
        uint32_t i = 0;
        // `known` ends with a zero while `text` has a length. Both must end together: "ab" does
        // not match "abc", nor the other way round. An empty text matches only an empty entry.
        while (i < length && known[i] && known[i] == text[i])
            ++i;
        return i == length && !known[i];
    });
}

// Partners far from those at the ends of the run belong to something else.
bool GetSyncObjs(const CVSyncArray *links, uint32_t first, uint32_t count, uint32_t *partner, uint32_t *partners)
{
    constexpr uint32_t MOST = 64, FAR = 8;
    // The sum is taken in 64 bits so that it cannot wrap around. The run may end at the last
    // object, and then the entry behind it is read below.
    if (uint64_t(first) + count > links->objects)
        throw VOTE_ARRAYINDEX_INVALID;
    // `high` belongs to the object behind the run, so the two values enclose the partners to be
    // expected.
    const uint32_t low = *links->GetFirstItem(first), high = *links->GetFirstItem(first + count);
    *partner = low;
    // One object out of order spoils the whole run. `*partner` is already set by then, but
    // `*partners` is not.
    for (uint32_t i = first; i < first + count; ++i)
        if (links->GetDiff(i) & DIFF_ORDER)
            return false;
    uint32_t found[MOST], number = 0;
    bool any = false;
    for (uint32_t k = links->ranges[first].first; k < links->ranges[first + count].first; ++k) {
        const uint32_t item = links->items[k];
        if (!any)
            *partner = item;
        any = true;
        // With `low` 100 and `high` 104, items from 92 to 112 count, each once and no more than 64
        // in all. Adding FAR to the item instead of taking it from `low` avoids an underflow near
        // 0.
        if (number < MOST && uint64_t(item) + FAR >= low && item <= uint64_t(high) + FAR &&
            !IsElement(found, number, item))
            found[number++] = item;
    }
    *partners = number;
    return true;
}

bool GetSyncObjs(const CVSyncArray *links, uint32_t *partner, uint32_t *partners, uint32_t first, uint32_t count)
{
    return GetSyncObjs(links, first, count, partner, partners);
}

uint32_t averageHeighinLine(uint32_t &lowest, uint32_t &highest, const CVoteObj *objects, uint32_t count)
{
    constexpr uint32_t FEW = 5;
    lowest = 0xFFFFFFFF, highest = 0;
    for (uint32_t i = 0; i < count; ++i) {
        lowest = std::min<uint32_t>(lowest, objects[i].height);
        highest = std::max<uint32_t>(highest, objects[i].height);
    }
    // In lines of more than five objects an eighth of the span is cut off at both ends. Heights
    // from 10 to 26 give a margin of 2, so only 12 to 24 enter the average. The caller still gets
    // the uncut extremes.
    const uint32_t margin = count > FEW ? (highest - lowest) / 8 : 0;
    uint64_t sum = 0, counted = 0;
    for (uint32_t i = 0; i < count; ++i)
        if (objects[i].height >= lowest + margin && objects[i].height <= highest - margin) {
            sum += objects[i].height;
            ++counted;
        }
    // No objects give 0, with `lowest` at 0xFFFFFFFF and `highest` at 0.
    return counted ? uint32_t(sum / counted) : 0;
}

bool collectLCindexes(const std::vector<uint32_t> &objects, std::vector<uint32_t> &partners, const tagHASH *ranges,
                      const uint32_t *items)
{
    const size_t before = partners.size();
    for (uint32_t object : objects)
        for (uint32_t k = ranges[object].first; k < ranges[object + 1].first; ++k) {
            // `partners` must come in sorted and without duplicates; inserting at the lower bound
            // keeps it so.
            auto at = std::lower_bound(partners.begin(), partners.end(), items[k]);
            if (at == partners.end() || *at != items[k])
                partners.insert(at, items[k]);
        }
    // True only if at least one new partner came in, so a caller can repeat the step until nothing
    // is added.
    return partners.size() > before;
}
