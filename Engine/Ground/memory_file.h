// A file in memory: one of our own that grows, or a view of the caller's memory that is only read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "zovtypes.h"

class MemoryFile {
public:
    // An empty file.
    MemoryFile() = default;
    ~MemoryFile();
    MemoryFile(const MemoryFile &) = delete;
    MemoryFile &operator=(const MemoryFile &) = delete;

    // The caller's memory that "*address" or "*address,length" names, both decimal; without a length it has no end.
    // False for another name.
    bool view(const std::string &name);
    bool is_view() const { return isView_; }

    ZOVERR read(void *buffer, uint32_t count, uint32_t &done);
    ZOVERR write(const void *data, uint32_t count, uint32_t &done);
    ZOVERR seek(int32_t offset, int32_t origin);
    void rewind() { position_ = 0; }
    uint32_t position() const { return position_; }
    uint32_t size() const { return size_; }
    void *data() const { return data_; }

private:
    bool grow(uint32_t needed);

    uint8_t *data_ = nullptr;
    uint32_t size_ = 0;
    uint32_t capacity_ = 0;
    uint32_t position_ = 0;
    bool isView_ = false;
    bool endless_ = false;
};
