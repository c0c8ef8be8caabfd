#include "FileMan/memory_blocks.h"

#include <cstring>
#include <new>

namespace {
constexpr uint32_t FIRST_CAPACITY = 4096;
}

CShMemBlock::CShMemBlock() : data_(static_cast<uint8_t *>(std::malloc(FIRST_CAPACITY))), capacity_(FIRST_CAPACITY)
{
    if (!data_)
        throw std::bad_alloc();
}

bool CShMemBlock::SetLength(uint32_t length)
{
    if (length > capacity_) {
        if (users > 1)
            return false;
        void *const grown = std::realloc(data_, length);
        if (!grown)
            return false;
        data_ = static_cast<uint8_t *>(grown);
        capacity_ = length;
    }
    if (length > length_)
        std::memset(data_ + length_, 0, length - length_);
    length_ = length;
    return true;
}

CShMemRegister::BlockPtr CShMemRegister::FindBlock(const std::string &key) const
{
    const std::lock_guard guard(mutex_);
    const auto block = blocks_.find(key);
    return block == blocks_.end() ? nullptr : block->second;
}

CShMemRegister::BlockPtr CShMemRegister::FindOrAddBlock(const std::string &key)
{
    const std::lock_guard guard(mutex_);
    const auto block = blocks_.find(key);
    return block != blocks_.end() ? block->second : blocks_[key] = std::make_shared<CShMemBlock>();
}

void CShMemRegister::SetBlock(const std::string &key, BlockPtr block)
{
    const std::lock_guard guard(mutex_);
    blocks_[key] = std::move(block);
}

void CShMemRegister::RemoveBlock(const std::string &key)
{
    const std::lock_guard guard(mutex_);
    blocks_.erase(key);
}

void CShMemRegister::Clear()
{
    const std::lock_guard guard(mutex_);
    blocks_.clear();
}
