// Plain files.
//
// The position is ours alone and travels with every read and write, so that moving costs nothing. Small reads take
// from a block that is read ahead; the block grows while a file is read in order and is dropped at every move. It is
// stale as soon as any plain file of the process is written, since that may be the same one under another handle.
#include "Ground/plain_file.h"

#include <algorithm>
#include <climits>
#include <new>

#include "Platform/files.h"
#include "zovfile.h"

namespace {

constexpr uint32_t FIRST_AHEAD = 4096;
constexpr uint32_t MOST_AHEAD = 65536;

} // namespace

std::atomic<uint32_t> PlainFile::sWrites{0};

ZOVERR PlainFile::open(const std::string &name, int32_t mode)
{
    using platform::Open;
    Open access = mode == ZOV_READ ? Open::READ : mode == ZOV_WRITE_CREATE ? Open::WRITE : Open::READ_WRITE;
    bool create = mode & 1;
    file_ = platform::open_file(name, access, create);
    if (file_ < 0 && !create)
        file_ = platform::open_file(platform::existing_name(name), access, false);
    if (file_ < 0)
        return platform::file_error(ZOV_FILE_OPEN);
    hasPositions_ = platform::file_size(file_) >= 0;
    position_ = 0;
    maker_ = {};
    drop_ahead();
    return ZOV_OK;
}

ZOVERR PlainFile::close()
{
    const bool good = file_ < 0 || platform::close_file(file_) == 0;
    const ZOVERR code = good ? ZOV_OK : platform::file_error(ZOV_FILE_WRITE);
    file_ = -1;
    buffer_.reset();
    return code;
}

void PlainFile::drop_ahead()
{
    next_ = end_ = 0;
    aheadSize_ = FIRST_AHEAD;
}

// Without memory for it, reading goes on without.
bool PlainFile::has_room_ahead()
{
    if (!buffer_)
        buffer_.reset(new (std::nothrow) uint8_t[MOST_AHEAD]);
    return buffer_ != nullptr;
}

// False when reading failed.
bool PlainFile::read_ahead()
{
    writesSeen_ = sWrites;
    size_t got;
    bool good = platform::read_file(file_, buffer_.get(), aheadSize_, position_, got);
    next_ = 0;
    end_ = good ? static_cast<uint32_t>(got) : 0;
    aheadSize_ = std::min(MOST_AHEAD, aheadSize_ * 2);
    return good;
}

ZOVERR PlainFile::read_on(void *buffer, uint32_t count, uint32_t &done)
{
    auto *target = static_cast<uint8_t *>(buffer);
    done = 0;
    if (!is_fresh())
        next_ = end_ = 0;
    for (;;) {
        if (uint32_t part = std::min(count - done, end_ - next_)) {
            take(target + done, part);
            done += part;
        }
        uint32_t rest = count - done;
        if (!rest)
            return ZOV_OK;
        if (!hasPositions_ || rest >= aheadSize_ || !has_room_ahead()) { // straight to the caller
            size_t got;
            bool good = platform::read_file(file_, target + done, rest, hasPositions_ ? position_ : -1, got);
            done += static_cast<uint32_t>(got);
            position_ += static_cast<int64_t>(got);
            aheadSize_ = std::min(MOST_AHEAD, aheadSize_ * 2);
            return good ? ZOV_OK : platform::file_error(ZOV_FILE_READ);
        }
        if (!read_ahead())
            return platform::file_error(ZOV_FILE_READ);
        if (next_ == end_)
            return ZOV_OK;
    }
}

ZOVERR PlainFile::write(const void *data, uint32_t count, uint32_t &done)
{
    done = 0;
    if (hasPositions_ && !maker_.is_here())
        return ZOV_FILE_ACCESS;
    if (position_ + count > INT32_MAX)
        return ZOV_FILE_WRITE;
    size_t put;
    bool good = platform::write_file(file_, data, count, hasPositions_ ? position_ : -1, put);
    ZOVERR code = good ? ZOV_OK : platform::file_error(ZOV_FILE_WRITE);
    done = static_cast<uint32_t>(put);
    position_ += static_cast<int64_t>(put);
    ++sWrites;
    drop_ahead();
    return code;
}

ZOVERR PlainFile::seek(int32_t offset, int32_t origin)
{
    int64_t start = origin == ZOV_FROM_END ? platform::file_size(file_) : origin == ZOV_FROM_HERE ? position_ : 0;
    int64_t target = start + offset;
    bool known = origin >= ZOV_FROM_START && origin <= ZOV_FROM_END;
    if (!known || !hasPositions_ || start < 0 || target < 0 || target > INT32_MAX)
        return ZOV_FILE_SEEK;
    position_ = target;
    drop_ahead();
    return ZOV_OK;
}

ZOVERR PlainFile::tell(uint32_t &position) const
{
    if (!hasPositions_ || position_ > INT32_MAX)
        return ZOV_FILE_TELL;
    position = static_cast<uint32_t>(position_);
    return ZOV_OK;
}

ZOVERR PlainFile::size(uint32_t &bytes) const
{
    int64_t size = platform::file_size(file_);
    if (size < 0 || size > INT32_MAX)
        return ZOV_FILE_SEEK;
    bytes = static_cast<uint32_t>(size);
    return ZOV_OK;
}
