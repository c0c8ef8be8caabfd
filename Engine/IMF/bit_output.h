// Packs codes into bytes, the first bit highest, and hands them to a callback in blocks.
//
// make_room() says how much the next codes need at most; put() then has nothing to check.
#pragma once

#include <vector>

#include "IMF/bit_input.h"

class BitOutput {
public:
    BitOutput(CODEC_WRITE write, void *context) : write_(write), context_(context), buffer_(BLOCK_SIZE) {}

    // False when the bytes before could not be written.
    bool make_room(size_t bytes);
    // Up to 56 bits.
    void put(uint64_t code, int length)
    {
        bits_ |= code << (64 - count_ - length);
        count_ += length;
        store_word(buffer_.data() + used_, bits_);
        used_ += size_t(count_) >> 3;
        bits_ <<= count_ & ~7;
        count_ &= 7;
    }
    void fill_byte()
    {
        if (count_)
            put(0, 8 - count_);
    }
    // Bits of the byte begun.
    int open_bits() const { return count_; }

    // Writes what is left; false when that fails.
    bool finish();
    int32_t written() const { return written_; }

private:
    bool flush();

    static constexpr size_t BLOCK_SIZE = 16384;

    CODEC_WRITE write_;
    void *context_;
    std::vector<uint8_t> buffer_;
    size_t used_ = 0;
    uint64_t bits_ = 0;
    int count_ = 0;
    int32_t written_ = 0;
};
