#include "IMF/block_input.h"

#include <algorithm>
#include <cstring>

#include "IMF/bit_order.h"

void BlockInput::start(uint32_t offset, uint32_t size, bool lowFirst)
{
    offset_ = offset;
    left_ = size;
    lowFirst_ = lowFirst;
    next_ = end_ = 0;
}

size_t BlockInput::read_file(uint8_t *out, size_t size)
{
    size = std::min<size_t>(size, left_);
    if (!size)
        return 0;
    file_.seek(offset_);
    const size_t got = file_.read_some(out, size);
    offset_ += uint32_t(got);
    left_ = got ? left_ - uint32_t(got) : 0;
    if (lowFirst_)
        reverse_bit_order(out, got);
    return got;
}

bool BlockInput::refill()
{
    buffer_.resize(BLOCK_SIZE);
    next_ = 0;
    end_ = read_file(buffer_.data(), BLOCK_SIZE);
    return end_ > 0;
}

size_t BlockInput::read(uint8_t *out, size_t size)
{
    size_t done = 0;
    while (done < size) {
        if (next_ == end_ && size - done >= BLOCK_SIZE) {
            const size_t got = read_file(out + done, size - done);
            return done + got;
        }
        if (next_ == end_ && !refill())
            break;
        const size_t part = std::min(size - done, end_ - next_);
        std::memcpy(out + done, buffer_.data() + next_, part);
        next_ += part;
        done += part;
    }
    return done;
}

uint8_t BlockInput::next_byte()
{
    const int value = byte();
    if (value < 0)
        throw ZOV_IMF_READ;
    return uint8_t(value);
}

void BlockInput::skip(size_t size)
{
    const size_t buffered = std::min(size, end_ - next_);
    next_ += buffered;
    const uint32_t rest = uint32_t(std::min<size_t>(size - buffered, left_));
    offset_ += rest;
    left_ -= rest;
}

int32_t BlockInput::pull(void *input, uint8_t *buffer, int32_t size) noexcept
{
    try {
        return int32_t(static_cast<BlockInput *>(input)->read_file(buffer, size_t(size)));
    } catch (...) {
        return 0;
    }
}
