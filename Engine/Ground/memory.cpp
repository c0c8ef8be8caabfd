// The program allocator, the clock and the marks around guarded calls.
//
// Blocks come from the heap as it is, so large ones are handed out as the system's own zero pages and a cleared
// bitmap costs nothing until it is written.
#include "Platform/memory.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <cstring>

#include "zovcore.h"

namespace {
constexpr uint32_t ZERO_FLAGS = ZOV_MEM_ZERO | 0x40;
}

void *ZovMemAlloc(uint32_t flags, size_t size)
{
    size_t atLeastOne = size ? size : 1;
    return flags & ZERO_FLAGS ? std::calloc(1, atLeastOne) : std::malloc(atLeastOne);
}

void *ZovMemRealloc(void *block, size_t size, uint32_t flags)
{
    if (!block)
        return ZovMemAlloc(flags, size);
    size_t old = platform::usable_size(block);
    auto *resized = static_cast<char *>(std::realloc(block, size ? size : 1));
    if (resized && flags & ZERO_FLAGS) {
        // The slack behind the asked size is cleared too: it is what the next growth takes for old content.
        size_t usable = platform::usable_size(resized);
        if (usable > old)
            std::memset(resized + old, 0, usable - old);
    }
    return resized;
}

int32_t ZovMemFree(void *block)
{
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
    *stat = {use.used, use.reserved};
    return ZOV_OK;
}

uint32_t ZovGetTimeMSec(void)
{
    using namespace std::chrono;
    return static_cast<uint32_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void really_try(void) {}

void Zov2SetGPFFlag(int32_t place) { ZovTrace(TRACE_LINE + TRACE_DETAIL, "GPF at %d\n", place); }
