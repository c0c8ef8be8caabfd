// A file in memory: one of our own that grows, or a view of the caller's memory that is only read.
//
// A MemoryFile is one opening of it, with a place of its own: open_again() makes another, which shares the bytes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "Platform/locks.h"
#include "zovtypes.h"

class MemoryFile {
public:
    // An empty file.
    MemoryFile() = default;
    MemoryFile(const MemoryFile &) = delete;
    MemoryFile &operator=(const MemoryFile &) = delete;

    std::unique_ptr<MemoryFile> open_again() const;

    // The caller's memory that "*address" or "*address,length" names, both decimal; without a length it has no end.
    // False for another name.
    bool view(const std::string &name);
    bool is_view() const { return bytes_->isView; }

    ZOVERR read(void *buffer, uint32_t count, uint32_t &done);
    ZOVERR write(const void *data, uint32_t count, uint32_t &done);
    ZOVERR seek(int32_t offset, int32_t origin);
    void rewind() { position_ = 0; }
    uint32_t position() const { return position_; }
    uint32_t size() const;
    void *data() const;

private:
    struct Bytes {
        ~Bytes();
        bool grow(uint32_t needed);

        platform::Mutex mutex; // they move while they grow
        uint8_t *data = nullptr;
        uint32_t size = 0;
        uint32_t capacity = 0;
        bool isView = false, isEndless = false;
    };

    std::shared_ptr<Bytes> bytes_ = std::make_shared<Bytes>();
    uint32_t position_ = 0;
};
