// The pixels of a page as they lie in a file, and back.
#pragma once

#include <cstdint>
#include <vector>

struct PageShape {
    uint32_t type, code, width, height, resolution;

    uint32_t bits_per_pixel() const { return type == 1 ? 1 : type == 2 ? 8 : 24; }
    uint32_t line_bytes() const { return uint32_t((uint64_t(width) * bits_per_pixel() + 7) / 8); }
    uint64_t bytes() const { return uint64_t(line_bytes()) * height; }
};

using Bytes = std::vector<uint8_t>;

// Empty when that fails. Lines follow each other without gaps.
Bytes packed(const PageShape &page, const Bytes &pixels);
// Answers how many lines could be read, from the top.
uint32_t unpack(const PageShape &page, const Bytes &data, Bytes &pixels);
