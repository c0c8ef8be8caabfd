// An open file of the file layer, for readers and writers of image files.
//
// Failures are thrown as the status of the image-file functions: 515 cannot be opened, 512 cannot be read or ends too
// early, 513 cannot be written. Positions count from `base`, where the image begins in a larger file. The position is
// this object's own: a file in memory has only one for all who have opened it, so it is set anew for every access.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "Ground/byte_order.h"
#include "zovfile.h"

class ByteFile {
public:
    ByteFile(const std::string &path, int32_t mode); // closes the file in the end
    explicit ByteFile(uint32_t handle, uint32_t base = 0) : handle_(handle), base_(base) {}
    ~ByteFile();
    ByteFile(ByteFile &&other) noexcept;
    ByteFile &operator=(ByteFile &&) = delete;

    // Fewer than `size` only at the end of the file.
    size_t read_some(void *buffer, size_t size);
    void read(void *buffer, size_t size);
    void write(const void *data, size_t size);
    void seek(uint32_t position) { position_ = position; }

    uint32_t size() const;
    // Of a file that is only read: no position in it lies behind this one. Memory that was given without its length has
    // no other end.
    uint32_t limit();

    uint32_t handle() const { return handle_; }

private:
    size_t read_file(uint32_t position, void *buffer, size_t size);

    static constexpr size_t BLOCK_SIZE = 4096; // headers are read in many small steps

    uint32_t handle_ = 0, base_ = 0;
    bool owned_ = false;
    uint32_t position_ = 0, limit_ = 0;
    std::vector<uint8_t> block_;
    uint32_t blockStart_ = 0, blockSize_ = 0;
};
