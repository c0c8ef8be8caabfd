// A page needs much memory, for a short time and in many threads. A program that does nothing else takes it from the system
// once, in large pages, and keeps it from page to page. Threads that share a heap wait for each other; more than four heaps take more
// memory and save next to nothing.
#pragma once

#include <climits>
#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

inline void keep_heaps()
{
    constexpr int STEP = 64 << 20, LARGE_PAGE = 2 << 20; // bytes
    mallopt(M_ARENA_MAX, 4);
    mallopt(M_MMAP_THRESHOLD, STEP / 2);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_TOP_PAD, STEP);
    auto *const before = static_cast<char *>(sbrk(0));
    void *volatile block = std::malloc(STEP / 4); // the heap grows; a compiler would see no sense in it
    std::free(block);
    const size_t room = size_t(static_cast<char *>(sbrk(0)) - before),
                 odd = reinterpret_cast<uintptr_t>(before) % LARGE_PAGE;
    madvise(before + (LARGE_PAGE - odd), room - LARGE_PAGE, MADV_HUGEPAGE);
}
