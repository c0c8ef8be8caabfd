// What the system's allocator knows about its blocks.
#pragma once

#include <cstddef>
#include <malloc.h>

namespace platform {

// At least the size that the block was asked with; all of it may be used.
inline size_t usable_size(void *block) { return malloc_usable_size(block); }

struct HeapUse {
    size_t used, reserved;
};

inline HeapUse heap_use()
{
    struct mallinfo2 info = mallinfo2();
    return {info.uordblks + info.hblkhd, info.arena + info.hblkhd};
}

} // namespace platform
