// Packs codes into bytes, the first bit highest, and hands them to a callback in blocks.
//
// make_room() says how much the next codes need at most; put() then has nothing to check.
#pragma once

#include <vector>

#include "IMF/bit_input.h"

class BitOutput {
public:
    BitOutput(CODEC_WRITE write, void *context) : m_write(write), m_context(context), m_buffer(BlockSize) {}

    // False when the bytes before could not be written.
    bool make_room(size_t bytes);
    // Up to 56 bits.
    void put(uint64_t code, int length)
    {
        m_bits |= code << (64 - m_count - length);
        m_count += length;
        store_high_first(m_buffer.data() + m_used, m_bits);
        m_used += size_t(m_count) >> 3;
        m_bits <<= m_count & ~7;
        m_count &= 7;
    }
    void fill_byte()
    {
        if (m_count)
            put(0, 8 - m_count);
    }
    // Bits of the byte begun.
    int open_bits() const { return m_count; }

    // Writes what is left; false when that fails.
    bool finish();
    int32_t written() const { return m_written; }

private:
    bool flush();

    static constexpr size_t BlockSize = 16384;

    CODEC_WRITE m_write;
    void *m_context;
    std::vector<uint8_t> m_buffer;
    size_t m_used = 0;
    uint64_t m_bits = 0;
    int m_count = 0;
    int32_t m_written = 0;
};
