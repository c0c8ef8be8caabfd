// A stretch of a file, read in blocks. Each block is looked up anew, since a file in memory has one position for all
// who have opened it.
#pragma once

#include <vector>

#include "IMF/byte_file.h"

class BlockInput {
public:
    explicit BlockInput(ByteFile &file) : m_file(file) {}

    // lowFirst: the bytes come with their bits in reverse order.
    void start(uint32_t offset, uint32_t size, bool lowFirst = false);

    // Fewer than `size` only at the end.
    size_t read(uint8_t *out, size_t size);
    int byte() // -1 at the end
    {
        return m_next < m_end || refill() ? m_buffer[m_next++] : -1;
    }
    void skip(size_t size);

    // For codecs, which keep blocks themselves: CODEC_READ with this object as context.
    static int32_t pull(void *input, uint8_t *buffer, int32_t size) noexcept;

private:
    size_t read_file(uint8_t *out, size_t size);
    bool refill();

    static constexpr size_t BlockSize = 32768;

    ByteFile &m_file;
    uint32_t m_offset = 0, m_left = 0;
    bool m_lowFirst = false;
    std::vector<uint8_t> m_buffer;
    size_t m_next = 0, m_end = 0;
};
