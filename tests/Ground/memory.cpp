// Blocks of the program allocator: small ones from the heap, those of pages from the system.
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <doctest/doctest.h>

#include "zovcore.h"

TEST_CASE("a block is cleared and keeps its content, from whatever it grows or shrinks to what")
{
    constexpr size_t KEPT_AT_HAND = 100000; // small blocks that the heap counts though they were freed
    const size_t sizes[] = {1, 1000, (1 << 20) - 1, 1 << 20, 8713872, 30000001};
    for (const size_t size : sizes) {
        for (const size_t next : sizes) {
            ZOV_MEM_STAT before{}, meanwhile{}, after{};
            RmMemGetStat(&before);
            const bool isCounted = before.used > 0; // not by a sanitizer's heap
            auto *block = static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_ZERO, size));
            REQUIRE(block);
            CHECK(std::all_of(block, block + size, [](uint8_t byte) { return byte == 0; }));
            std::fill_n(block, size, uint8_t(7));
            RmMemGetStat(&meanwhile);
            CHECK((!isCounted || meanwhile.used + KEPT_AT_HAND >= before.used + size));
            block = static_cast<uint8_t *>(ZovMemRealloc(block, next, ZOV_MEM_ZERO));
            REQUIRE(block);
            CHECK(std::all_of(block, block + std::min(size, next), [](uint8_t byte) { return byte == 7; }));
            block[next - 1] = 1;
            block = static_cast<uint8_t *>(ZovMemRealloc(block, size, ZOV_MEM_ZERO));
            REQUIRE(block);
            CHECK(std::all_of(block + std::min(size, next), block + size, [](uint8_t byte) { return byte == 0; }));
            ZovMemFree(block);
            RmMemGetStat(&after);
            CHECK((!isCounted || after.used < before.used + KEPT_AT_HAND)); // no page stays behind
        }
    }
    void *ofTheHeap = std::aligned_alloc(2 << 20, 4 << 20); // begins where large blocks do
    ZovMemFree(ofTheHeap);
}
