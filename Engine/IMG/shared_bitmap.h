// Pixels that a page shares with the jobs that read it: a copy of a page takes as long as some lines of text, and megabytes.
//
// A job's image never writes to them, and a lock of it changes nothing. A lock of the page itself may be there for writing, so
// the page takes pixels of its own first, and the job goes on with the old ones.
#pragma once

#include <atomic>
#include <cstdint>

#include "zovcore.h"

struct SharedBitmap {
    SharedBitmap(uint8_t *block, size_t size) : bits(block), bytes(size) {}
    ~SharedBitmap() { ZovMemFree(bits); }
    SharedBitmap(const SharedBitmap &) = delete;
    SharedBitmap &operator=(const SharedBitmap &) = delete;

    uint8_t *bits; // null once an image has them to itself
    const size_t bytes;
    std::atomic<uint64_t> sum{0}; // as pixel_sum() tells it, 0 while nobody has asked
};
