// The base library and the file layer beside their peers: small blocks, sorting by index, sorting lists, reading.
//
// Prints the time of each in milliseconds, the best of several rounds, and how many times as fast ours is.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <list>
#include <random>

#include "Ground/temporary_file.h"
#include "qvkit/baselib.h"
#include "qvkit/lists.h"
#include "qvkit/stats.h"
#include "rounds.h"
#include "zovfile.h"

namespace {

constexpr unsigned ITEMS = 200000;

std::vector<int> random_items()
{
    std::mt19937 random(1);
    std::vector<int> items(ITEMS);
    for (int &item : items)
        item = int(random() >> 1);
    return items;
}

int compare_items(const void *a, const void *b)
{
    const int x = *static_cast<const int *>(a), y = *static_cast<const int *>(b);
    return (x > y) - (x < y);
}

int compare_with_context(const void *a, const void *b, void *) { return compare_items(a, b); }

struct Element : DLIST_PTR {
    int value = 0;
};

int compare_elements(const DLIST_PTR **a, const DLIST_PTR **b)
{
    return compare_items(&static_cast<const Element *>(*a)->value, &static_cast<const Element *>(*b)->value);
}

void bench_blocks()
{
    std::mt19937 random(2);
    std::vector<int> sizes(ITEMS);
    for (int &size : sizes)
        size = int(random() % 128) + 1;
    std::vector<void *> blocks(ITEMS);
    auto run = [&](auto take, auto give) {
        for (int repeat = 0; repeat < 5; ++repeat) {
            for (unsigned i = 0; i < ITEMS; ++i)
                blocks[i] = take(sizes[i]);
            for (unsigned i = 0; i < ITEMS; ++i)
                give(blocks[i], sizes[i]);
        }
    };
    bench::compare(
        "alloc_small / malloc",
        [&] {
            run([](int size) { return alloc_small(size, "bench"); },
                [](void *p, int size) { free_small(p, size, "bench"); });
        },
        [&] { run([](int size) { return std::malloc(size_t(size)); }, [](void *p, int) { std::free(p); }); });
}

void bench_sorting()
{
    const std::vector<int> unsorted = random_items();
    std::vector<int> items;
    bench::compare(
        "QSort / qsort_r",
        [&] {
            items = unsorted;
            QSort(items.data(), ITEMS, sizeof(int), compare_items);
        },
        [&] {
            items = unsorted;
            qsort_r(items.data(), ITEMS, sizeof(int), compare_with_context, nullptr);
        });
}

void bench_lists()
{
    const std::vector<int> unsorted = random_items();
    std::vector<Element> elements(ITEMS);
    DLIST list;
    DLIST_ITERATOR at(&list);
    for (Element &element : elements)
        at.append_at_end(&element);
    std::list<int> peer(ITEMS);
    bench::compare(
        "DLIST::sort / std::list::sort",
        [&] {
            at.begin();
            for (int value : unsorted) {
                static_cast<Element *>(*at)->value = value;
                at.next();
            }
            list.sort(compare_elements);
        },
        [&] {
            std::copy(unsorted.begin(), unsorted.end(), peer.begin());
            peer.sort([](const int &a, const int &b) { return compare_items(&a, &b) < 0; });
        });
    for (at.begin(); !at.at_end();)
        at.remove();
}

// A file of 16 MB from start to end, in pieces of one size.
void bench_reading()
{
    const TemporaryFile name("bench");
    {
        std::vector<char> bytes(16 << 20, 'x');
        FILE *file = std::fopen(name.name().c_str(), "wb");
        std::fwrite(bytes.data(), 1, bytes.size(), file);
        std::fclose(file);
    }
    std::vector<char> piece(1 << 20);
    for (uint32_t size : {1u, 36u, 512u, 4096u, 65536u, 1u << 20}) {
        char row[64];
        std::snprintf(row, sizeof(row), "ZovRead / fread, pieces of %u", size);
        bench::compare(
            row,
            [&] {
                uint32_t file, got;
                ZovOpen(name.name().c_str(), ZOV_READ, &file);
                do
                    ZovRead(file, piece.data(), size, &got);
                while (got == size);
                ZovClose(file);
            },
            [&] {
                FILE *file = std::fopen(name.name().c_str(), "rb");
                while (std::fread(piece.data(), 1, size, file) == size) {}
                std::fclose(file);
            });
    }
}

} // namespace

int main()
{
    bench_reading();
    bench_blocks();
    bench_sorting();
    bench_lists();
}
