// Blocks of memory behind the names of memory streams.
//
// A block lives until it is removed, whether a stream has it open or not. Its bytes stay where they are while more than
// one stream uses it, so that an address handed out stays good.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "Platform/locks.h"

class CShMemBlock {
public:
    CShMemBlock(); // empty, with room for a first page of bytes
    ~CShMemBlock() { std::free(data_); }
    CShMemBlock(const CShMemBlock &) = delete;
    CShMemBlock &operator=(const CShMemBlock &) = delete;

    uint8_t *Data() { return data_; }
    uint32_t Length() const { return length_; }
    // New bytes are zero. False when another stream keeps the block in place, or there is no memory.
    bool SetLength(uint32_t length);

    int users = 0;

private:
    uint8_t *data_;
    uint32_t capacity_, length_ = 0;
};

class CShMemRegister {
public:
    using BlockPtr = std::shared_ptr<CShMemBlock>;

    BlockPtr FindBlock(const std::string &key) const; // null when there is none
    BlockPtr FindOrAddBlock(const std::string &key);
    void SetBlock(const std::string &key, BlockPtr block);
    void RemoveBlock(const std::string &key);
    void Clear();

private:
    mutable platform::WholeMutex mutex_;
    std::map<std::string, BlockPtr> blocks_;
};
