// The program allocator, the clock and the marks around guarded calls.
//
// Large blocks are handed out as the system's own zero pages, so that a cleared bitmap costs nothing until it is written.
// All others come from the heap.
#include "Platform/memory.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>

#include "Platform/large_blocks.h"
#include "zovcore.h"

namespace {

constexpr uint32_t ZERO_FLAGS = ZOV_MEM_ZERO | 0x40;

size_t usable_size(void *block)
{
    const size_t large = platform::size_of_large_block(block);
    return large ? large : platform::usable_size(block);
}

void *move_block(void *block, size_t size, uint32_t flags)
{
    void *const moved = ZovMemAlloc(flags, size);
    if (moved) {
        std::memcpy(moved, block, std::min(size, usable_size(block)));
        ZovMemFree(block);
    }
    return moved;
}

} // namespace

void *ZovMemAlloc(uint32_t flags, size_t size)
{
    if (void *large = size >= platform::LARGE_BLOCK ? platform::take_large_block(size) : nullptr)
        return large;
    size_t atLeastOne = size ? size : 1;
    return flags & ZERO_FLAGS ? std::calloc(1, atLeastOne) : std::malloc(atLeastOne);
}

void *ZovMemRealloc(void *block, size_t size, uint32_t flags)
{
    if (!block)
        return ZovMemAlloc(flags, size);
    const size_t large = platform::size_of_large_block(block), old = usable_size(block);
    const bool stays = size <= large && size > large / 2;
    if (!stays && (large || (size > old && size >= platform::LARGE_BLOCK)))
        return move_block(block, size, flags);
    auto *resized = static_cast<char *>(stays ? block : std::realloc(block, size ? size : 1));
    if (resized && flags & ZERO_FLAGS) {
        // The slack behind the asked size is cleared too: it is what the next growth takes for old content.
        const size_t kept = std::min(old, size);
        std::memset(resized + kept, 0, usable_size(resized) - kept);
    }
    return resized;
}

int32_t ZovMemFree(void *block)
{
    if (!platform::free_large_block(block))
        std::free(block);
    return 1;
}

int32_t RmMemCheckHeap(void) { return 0; }

int32_t RmMemCheckPtr(const void *block)
{
    return block && reinterpret_cast<uintptr_t>(block) % alignof(std::max_align_t) == 0;
}

ZOVERR RmMemGetStat(ZOV_MEM_STAT *stat)
{
    if (!stat)
        return ZOV_NULL_POINTER;
    platform::HeapUse use = platform::heap_use();
    const size_t large = platform::size_of_all_large_blocks();
    *stat = {use.used + large, use.reserved + large};
    return ZOV_OK;
}

uint32_t ZovGetTimeMSec(void)
{
    using namespace std::chrono;
    return static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void really_try(void) {}

void Zov2SetGPFFlag(int32_t place) { ZovTrace(TRACE_LINE + TRACE_DETAIL, "GPF at %d\n", place); }
