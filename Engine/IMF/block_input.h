// A stretch of a file, read in blocks. Each block is looked up anew, since a file in memory has one position for all
// who have opened it.
#pragma once

#include <vector>

#include "IMF/byte_file.h"

class BlockInput {
public:
    explicit BlockInput(ByteFile &file) : file_(file) {}

    // lowFirst: the bytes come with their bits in reverse order.
    void start(uint32_t offset, uint32_t size, bool lowFirst = false);

    // Fewer than `size` only at the end.
    size_t read(uint8_t *out, size_t size);
    int byte() // -1 at the end
    {
        return next_ < end_ || refill() ? buffer_[next_++] : -1;
    }
    uint8_t next_byte(); // throws 512 at the end
    void skip(size_t size);

    // For codecs, which keep blocks themselves: CODEC_READ with this object as context.
    static int32_t pull(void *input, uint8_t *buffer, int32_t size) noexcept;

private:
    size_t read_file(uint8_t *out, size_t size);
    bool refill();

    static constexpr size_t BLOCK_SIZE = 32768;

    ByteFile &file_;
    uint32_t offset_ = 0, left_ = 0;
    bool lowFirst_ = false;
    std::vector<uint8_t> buffer_;
    size_t next_ = 0, end_ = 0;
};
