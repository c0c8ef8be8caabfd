// Sorting by index: a quicksort that knows its items only through a comparison and an exchange.
//
// The form for arrays may move the elements itself, so it merges instead: fewer comparisons, and no exchange
// byte by byte.

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>

#include "qvkit/stats.h"

namespace {

template <class Compare, class Swap>
void sort_range(unsigned low, unsigned high, const Compare &compare, const Swap &swap)
{
    while (high - low >= 2) {
        const unsigned last = high - 1;
        if (last == low + 1) {
            if (compare(last, low) < 0)
                swap(last, low);
            return;
        }
        // Not the middle item: where two sorted lists lie behind one another, it is the least or the greatest of all. Items
        // equal to the pivot stop both searches, so that many of them are shared out between the sides.
        constexpr double PLACE = 0.618;
        swap(low, low + unsigned(PLACE * (last - low)));
        unsigned i = low, middle = high;
        for (;;) {
            do
                ++i;
            while (i < high && compare(i, low) < 0);
            do
                --middle;
            while (middle > low && compare(low, middle) < 0);
            if (i >= middle)
                break;
            swap(i, middle);
        }
        if (middle != low)
            swap(low, middle);
        // The smaller side recurses, so the stack stays below 32 levels.
        if (middle - low < last - middle) {
            sort_range(low, middle, compare, swap);
            low = middle + 1;
        } else {
            sort_range(middle + 1, high, compare, swap);
            high = middle;
        }
    }
}

template <class Word>
struct alignas(Word) Element {
    unsigned char bytes[sizeof(Word)];
};

using ArrayCompare = int (*)(const void *, const void *);

// Elements as small as a machine word are moved directly.
template <class Word>
bool sort_words(void *base, unsigned count, unsigned size, ArrayCompare compare)
{
    if (size != sizeof(Word) || reinterpret_cast<uintptr_t>(base) % alignof(Word))
        return false;
    auto *first = static_cast<Element<Word> *>(base);
    std::stable_sort(first, first + count,
                     [=](const Element<Word> &a, const Element<Word> &b) { return compare(&a, &b) < 0; });
    return true;
}

// All others stay where they are until their order is known.
void sort_records(unsigned char *base, unsigned count, unsigned size, ArrayCompare compare)
{
    std::vector<const unsigned char *> order(count);
    for (unsigned i = 0; i < count; ++i)
        order[i] = base + size_t(i) * size;
    std::stable_sort(order.begin(), order.end(),
                     [=](const unsigned char *a, const unsigned char *b) { return compare(a, b) < 0; });

    std::vector<unsigned char> sorted(size_t(count) * size);
    for (unsigned i = 0; i < count; ++i)
        std::memcpy(&sorted[size_t(i) * size], order[i], size);
    std::memcpy(base, sorted.data(), sorted.size());
}

} // namespace

extern "C" void QSort(unsigned count, int (*compare)(unsigned, unsigned, void *),
                      void (*swap)(unsigned, unsigned, void *), void *context)
{
    sort_range(
        0, count, [=](unsigned a, unsigned b) { return compare(a, b, context); },
        [=](unsigned a, unsigned b) { swap(a, b, context); });
}

void QSort(unsigned count, int (*compare)(unsigned, unsigned), void (*swap)(unsigned, unsigned))
{
    sort_range(0, count, compare, swap);
}

void QSort(void *base, unsigned count, unsigned size, int (*compare)(const void *, const void *))
{
    if (count < 2 || size == 0)
        return;
    if (!sort_words<uint32_t>(base, count, size, compare) && !sort_words<uint64_t>(base, count, size, compare))
        sort_records(static_cast<unsigned char *>(base), count, size, compare);
}
