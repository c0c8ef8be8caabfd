#include "IMF/byte_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

ByteFile::ByteFile(const std::string &path, int32_t mode) : owned_(true)
{
    if (ZovOpen(path.c_str(), mode, &handle_))
        throw ZOV_IMF_NO_FILE;
}

ByteFile::ByteFile(ByteFile &&other) noexcept
    : handle_(other.handle_), base_(other.base_), owned_(std::exchange(other.owned_, false)),
      position_(other.position_), limit_(other.limit_), block_(std::move(other.block_)), blockStart_(other.blockStart_),
      blockSize_(other.blockSize_)
{
}

ByteFile::~ByteFile()
{
    if (owned_)
        ZovClose(handle_);
}

size_t ByteFile::read_file(uint32_t position, void *buffer, size_t size)
{
    uint32_t done = 0;
    if (position > INT32_MAX - base_ || size > INT32_MAX ||
        ZovSeek(handle_, int32_t(base_ + position), ZOV_FROM_START) || ZovRead(handle_, buffer, uint32_t(size), &done))
        throw ZOV_IMF_READ;
    return done;
}

size_t ByteFile::read_some(void *buffer, size_t size)
{
    size_t done = 0;
    if (size >= BLOCK_SIZE) {
        done = read_file(position_, buffer, size);
    } else {
        const uint64_t end = uint64_t(position_) + size;
        if (position_ < blockStart_ || end > blockStart_ + blockSize_) {
            blockSize_ = 0;
            block_.resize(BLOCK_SIZE);
            blockStart_ = position_;
            blockSize_ = uint32_t(read_file(position_, block_.data(), BLOCK_SIZE));
        }
        done = std::min<size_t>(size, blockStart_ + blockSize_ - position_);
        if (done)
            std::memcpy(buffer, block_.data() + (position_ - blockStart_), done);
    }
    position_ += uint32_t(done);
    return done;
}

void ByteFile::read(void *buffer, size_t size)
{
    if (read_some(buffer, size) != size)
        throw ZOV_IMF_READ;
}

void ByteFile::write(const void *data, size_t size)
{
    uint32_t done = 0;
    blockSize_ = 0;
    if (position_ > INT32_MAX - base_ || size > INT32_MAX ||
        ZovSeek(handle_, int32_t(base_ + position_), ZOV_FROM_START) ||
        ZovWrite(handle_, data, uint32_t(size), &done) || done != size)
        throw ZOV_IMF_WRITE;
    position_ += done;
}

uint32_t ByteFile::size() const
{
    uint32_t size = 0;
    if (ZovGetFileSize(handle_, &size) || size < base_ || size > INT32_MAX)
        throw ZOV_IMF_READ;
    return size - base_;
}

uint32_t ByteFile::limit()
{
    if (!limit_) {
        const uint32_t end = size();
        limit_ = end ? end : INT32_MAX;
    }
    return limit_;
}
