/*
 * Hands out zeroed memory mapped straight from the system, starting at multiples of 2 MB so that
 * large pages can back it. Taking a block enters its address and size in one map under a mutex;
 * asking for a size reads that map, and freeing removes the entry before the mapping goes. A
 * pointer that the map lacks gets 0 or false, so callers can try here first and then turn to the
 * heap.
 */
#include "Platform/large_blocks.h"

#include <cstdint>
#include <map>
#include <mutex>
#include <numeric>
#include <sys/mman.h>

#include "Platform/forks.h"
#include "Platform/locks.h"

#ifndef __has_feature
#define __has_feature(feature) 0
#endif

namespace platform {
namespace {

#if defined(__SANITIZE_ADDRESS__) || __has_feature(address_sanitizer)
constexpr bool HEAP_IS_WATCHED = true;
#else
constexpr bool HEAP_IS_WATCHED = false;
#endif

constexpr size_t LARGE_PAGE = 2 << 20, SMALL_PAGE = 4 << 10; // bytes
constexpr size_t SHORT_END = LARGE_PAGE / 8;                 // behind the last large page; more gets one of its own

size_t up_to(size_t size, size_t page) { return (size + page - 1) / page * page; }

struct Blocks {
    Mutex mutex;
    std::map<const void *, size_t> sizes;
};

Blocks &blocks()
{
    static Blocks &all = *new Blocks;
    return all;
}

// Blocks of the heap never begin there, since it keeps their size in front of them.
bool may_be_large(const void *block) { return block && reinterpret_cast<uintptr_t>(block) % LARGE_PAGE == 0; }

} // namespace

void *take_large_block(size_t asked)
{
    // The limit also keeps the rounding and the extra large page below from wrapping around.
    if (HEAP_IS_WATCHED || asked > SIZE_MAX / 2)
        return nullptr;
    // 5 MB leaves a rest of 1 MB, more than 256 kB, and becomes 6 MB; 4 MB and 10 kB becomes 4 MB
    // and 12 kB.
    const size_t size = up_to(asked, asked % LARGE_PAGE > SHORT_END ? LARGE_PAGE : SMALL_PAGE);
    void *const room = mmap(nullptr, size + LARGE_PAGE, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (room == MAP_FAILED)
        return nullptr;
    auto *const start = static_cast<char *>(room);
    // The spare large page leaves room for an aligned start wherever the mapping lies: at 3 MB, 1
    // MB goes in front and 1 MB behind the block. `before` stays under 2 MB, so the tail is never
    // empty.
    const size_t before = up_to(reinterpret_cast<uintptr_t>(start), LARGE_PAGE) - reinterpret_cast<uintptr_t>(start);
    char *const block = start + before;
    if (before)
        munmap(start, before);
    munmap(block + size, LARGE_PAGE - before);
    madvise(block, size, MADV_HUGEPAGE); // where there are none, the usual pages serve
    // The map may get no memory for its entry, and an unlisted block could never be freed.
    try {
        const Undivided changing; // a child needs the list whole
        Blocks &all = blocks();
        const std::lock_guard lock(all.mutex);
        all.sizes[block] = size;
    } catch (...) {
        munmap(block, size);
        return nullptr;
    }
    return block;
}

size_t size_of_large_block(const void *block)
{
    if (!may_be_large(block))
        return 0;
    Blocks &all = blocks();
    const std::lock_guard lock(all.mutex);
    const auto found = all.sizes.find(block);
    return found == all.sizes.end() ? 0 : found->second;
}

size_t size_of_all_large_blocks()
{
    Blocks &all = blocks();
    const std::lock_guard lock(all.mutex);
    return std::accumulate(all.sizes.begin(), all.sizes.end(), size_t(0),
                           [](size_t sum, const auto &block) { return sum + block.second; });
}

bool free_large_block(void *block)
{
    if (!may_be_large(block))
        return false;
    Blocks &all = blocks();
    size_t size;
    {
        const Undivided changing;
        const std::lock_guard lock(all.mutex);
        const auto found = all.sizes.find(block);
        if (found == all.sizes.end())
            return false;
        size = found->second;
        all.sizes.erase(found); // before the system can give its place to another
    }
    munmap(block, size);
    return true;
}

} // namespace platform
