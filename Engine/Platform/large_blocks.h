// Memory for the pixels of pages, straight from the system. It is asked for in large pages, which come many times faster than
// the usual ones of 4 kB: without them a page's bitmap takes longer to get than to fill.
#pragma once

#include <cstddef>

namespace platform {

inline constexpr size_t LARGE_BLOCK = 2 << 20; // bytes; a black-and-white page would take twice its size

// Cleared. Null when there is none, or when a sanitizer wants to watch all blocks: take it from the heap then.
void *take_large_block(size_t size);
// All of it may be used. 0 when the block comes from elsewhere.
size_t size_of_large_block(const void *block);
size_t size_of_all_large_blocks();
// False when the block comes from elsewhere.
bool free_large_block(void *block);

} // namespace platform
