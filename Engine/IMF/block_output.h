// Writes to a file in blocks and counts the bytes. Throws 513 when they cannot be written.
#pragma once

#include <vector>

#include "IMF/byte_file.h"

class BlockOutput {
public:
    explicit BlockOutput(ByteFile &file) : file_(file) {}

    // Goes on at a place in the file and counts from 0.
    void start(uint32_t position);
    void write(const void *data, size_t size);
    void byte(uint8_t value) { write(&value, 1); }
    void flush();
    uint32_t written() const { return written_; }

    // For codecs and foreign libraries: CODEC_WRITE with this object as context.
    static int32_t push(void *output, const uint8_t *data, int32_t size) noexcept;

private:
    static constexpr size_t BLOCK_SIZE = 65536;

    ByteFile &file_;
    uint32_t position_ = 0, written_ = 0;
    std::vector<uint8_t> block_;
};
