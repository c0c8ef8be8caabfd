// Files in memory.
#include "Ground/memory_file.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdlib>
#include <cstring>

#include "zovfile.h"

namespace {
constexpr uint32_t STEP = 8192;
}

MemoryFile::~MemoryFile()
{
    if (!isView_)
        std::free(data_);
}

bool MemoryFile::view(const std::string &name)
{
    const char *text = name.data() + 1, *end = name.data() + name.size();
    uintptr_t address = 0;
    uint32_t length = 0;
    auto parsed = std::from_chars(text, end, address);
    if (parsed.ec != std::errc{} || !address)
        return false;
    endless_ = parsed.ptr == end;
    if (!endless_) {
        if (*parsed.ptr != ',')
            return false;
        parsed = std::from_chars(parsed.ptr + 1, end, length);
        if (parsed.ec != std::errc{} || parsed.ptr != end || length > INT32_MAX)
            return false;
    }
    data_ = reinterpret_cast<uint8_t *>(address);
    size_ = length;
    isView_ = true;
    return true;
}

ZOVERR MemoryFile::read(void *buffer, uint32_t count, uint32_t &done)
{
    uint32_t left = position_ < size_ ? size_ - position_ : 0;
    done = endless_ ? count : std::min(count, left);
    if (done)
        std::memcpy(buffer, data_ + position_, done);
    position_ += done;
    return ZOV_OK;
}

// Makes room for `needed` bytes, in whole steps and ahead of the need, so that a long file is moved rarely.
bool MemoryFile::grow(uint32_t needed)
{
    uint64_t wanted = std::max<uint64_t>(needed, capacity_ + uint64_t{capacity_} / 2);
    uint64_t capacity = (wanted / STEP + 1) * STEP;
    auto *larger = static_cast<uint8_t *>(std::realloc(data_, capacity));
    if (!larger)
        return false;
    data_ = larger;
    capacity_ = static_cast<uint32_t>(capacity);
    return true;
}

ZOVERR MemoryFile::write(const void *data, uint32_t count, uint32_t &done)
{
    done = 0;
    if (uint64_t{position_} + count > INT32_MAX)
        return ZOV_FILE_WRITE;
    uint32_t end = position_ + count;
    if (end > capacity_ && !grow(end))
        return ZOV_FILE_NO_MEMORY;
    if (!count)
        return ZOV_OK;
    if (position_ > size_)
        std::memset(data_ + size_, 0, position_ - size_);
    std::memcpy(data_ + position_, data, count);
    position_ = end;
    size_ = std::max(size_, end);
    done = count;
    return ZOV_OK;
}

ZOVERR MemoryFile::seek(int32_t offset, int32_t origin)
{
    int64_t start = origin == ZOV_FROM_END ? size_ : origin == ZOV_FROM_HERE ? position_ : 0;
    int64_t target = start + offset;
    if (origin < ZOV_FROM_START || origin > ZOV_FROM_END || target < 0 || target > INT32_MAX)
        return ZOV_FILE_SEEK;
    position_ = static_cast<uint32_t>(target);
    return ZOV_OK;
}
