// Pixels that a page shares with the jobs that read it: a copy of a page takes as long as some lines of text, and megabytes.
//
// A job that changes them has own_pixels() first; a lock of its image does nothing about it. A lock of the page itself may be
// there for writing, so the page then takes pixels of its own, and the job goes on with the old ones.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "img.h"
#include "zovcore.h"

// Before a job changes them. False when there is no memory.
bool own_pixels(CImage &image);

// For a job that writes all of them anew: the image has a bitmap with anything in it from then on, and the answer has the old one.
// Null, and nothing has changed, where pixels cannot be shared.
std::unique_ptr<CImage> take_pixels_out(CImage &image);

// Where the sum of such pixels is kept, 0 while nobody has asked; null for an image that has its pixels to itself.
std::atomic<uint64_t> *kept_sum(const CImage &image);

struct SharedBitmap {
    SharedBitmap(uint8_t *block, size_t size) : bits(block), bytes(size) {}
    ~SharedBitmap() { ZovMemFree(bits); }
    SharedBitmap(const SharedBitmap &) = delete;
    SharedBitmap &operator=(const SharedBitmap &) = delete;

    uint8_t *bits; // null once an image has them to itself
    const size_t bytes;
    std::atomic<uint64_t> sum{0};
};
