// Files in memory.
#include "Ground/memory_file.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "zovfile.h"

namespace {
constexpr uint32_t STEP = 8192;
}

MemoryFile::Bytes::~Bytes()
{
    if (!isView)
        std::free(data);
}

std::unique_ptr<MemoryFile> MemoryFile::open_again() const
{
    auto file = std::make_unique<MemoryFile>();
    file->bytes_ = bytes_;
    return file;
}

bool MemoryFile::view(const std::string &name)
{
    const char *text = name.data() + 1, *end = name.data() + name.size();
    uintptr_t address = 0;
    uint32_t length = 0;
    auto parsed = std::from_chars(text, end, address);
    if (parsed.ec != std::errc{} || !address)
        return false;
    const bool isEndless = parsed.ptr == end;
    if (!isEndless) {
        if (*parsed.ptr != ',')
            return false;
        parsed = std::from_chars(parsed.ptr + 1, end, length);
        if (parsed.ec != std::errc{} || parsed.ptr != end || length > INT32_MAX)
            return false;
    }
    bytes_->data = reinterpret_cast<uint8_t *>(address);
    bytes_->size = length;
    bytes_->isView = true;
    bytes_->isEndless = isEndless;
    return true;
}

ZOVERR MemoryFile::read(void *buffer, uint32_t count, uint32_t &done)
{
    std::lock_guard lock(bytes_->mutex);
    const uint32_t left = position_ < bytes_->size ? bytes_->size - position_ : 0;
    done = bytes_->isEndless ? count : std::min(count, left);
    if (done)
        std::memcpy(buffer, bytes_->data + position_, done);
    position_ += done;
    return ZOV_OK;
}

// Makes room for `needed` bytes, in whole steps and ahead of the need, so that a long file is moved rarely.
bool MemoryFile::Bytes::grow(uint32_t needed)
{
    uint64_t wanted = std::max<uint64_t>(needed, capacity + uint64_t{capacity} / 2);
    uint64_t room = (wanted / STEP + 1) * STEP;
    auto *larger = static_cast<uint8_t *>(std::realloc(data, room));
    if (!larger)
        return false;
    data = larger;
    capacity = static_cast<uint32_t>(room);
    return true;
}

ZOVERR MemoryFile::write(const void *data, uint32_t count, uint32_t &done)
{
    done = 0;
    if (uint64_t{position_} + count > INT32_MAX)
        return ZOV_FILE_WRITE;
    std::lock_guard lock(bytes_->mutex);
    uint32_t end = position_ + count;
    if (end > bytes_->capacity && !bytes_->grow(end))
        return ZOV_FILE_NO_MEMORY;
    if (!count)
        return ZOV_OK;
    if (position_ > bytes_->size)
        std::memset(bytes_->data + bytes_->size, 0, position_ - bytes_->size);
    std::memcpy(bytes_->data + position_, data, count);
    position_ = end;
    bytes_->size = std::max(bytes_->size, end);
    done = count;
    return ZOV_OK;
}

uint32_t MemoryFile::size() const
{
    std::lock_guard lock(bytes_->mutex);
    return bytes_->size;
}

void *MemoryFile::data() const
{
    std::lock_guard lock(bytes_->mutex);
    return bytes_->data;
}

ZOVERR MemoryFile::seek(int32_t offset, int32_t origin)
{
    int64_t start = origin == ZOV_FROM_END ? size() : origin == ZOV_FROM_HERE ? position_ : 0;
    int64_t target = start + offset;
    if (origin < ZOV_FROM_START || origin > ZOV_FROM_END || target < 0 || target > INT32_MAX)
        return ZOV_FILE_SEEK;
    position_ = static_cast<uint32_t>(target);
    return ZOV_OK;
}
