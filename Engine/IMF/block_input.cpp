#include "IMF/block_input.h"

#include <algorithm>
#include <cstring>

#include "IMF/bit_order.h"

void BlockInput::start(uint32_t offset, uint32_t size, bool lowFirst)
{
    m_offset = offset;
    m_left = size;
    m_lowFirst = lowFirst;
    m_next = m_end = 0;
}

size_t BlockInput::read_file(uint8_t *out, size_t size)
{
    size = std::min<size_t>(size, m_left);
    if (!size)
        return 0;
    m_file.seek(m_offset);
    const size_t got = m_file.read_some(out, size);
    m_offset += uint32_t(got);
    m_left = got ? m_left - uint32_t(got) : 0;
    if (m_lowFirst)
        reverse_bit_order(out, got);
    return got;
}

bool BlockInput::refill()
{
    m_buffer.resize(BlockSize);
    m_next = 0;
    m_end = read_file(m_buffer.data(), BlockSize);
    return m_end > 0;
}

size_t BlockInput::read(uint8_t *out, size_t size)
{
    size_t done = 0;
    while (done < size) {
        if (m_next == m_end && size - done >= BlockSize) {
            const size_t got = read_file(out + done, size - done);
            return done + got;
        }
        if (m_next == m_end && !refill())
            break;
        const size_t part = std::min(size - done, m_end - m_next);
        std::memcpy(out + done, m_buffer.data() + m_next, part);
        m_next += part;
        done += part;
    }
    return done;
}

void BlockInput::skip(size_t size)
{
    const size_t buffered = std::min(size, m_end - m_next);
    m_next += buffered;
    const uint32_t rest = uint32_t(std::min<size_t>(size - buffered, m_left));
    m_offset += rest;
    m_left -= rest;
}

int32_t BlockInput::pull(void *input, uint8_t *buffer, int32_t size) noexcept
{
    try {
        return int32_t(static_cast<BlockInput *>(input)->read_file(buffer, size_t(size)));
    } catch (tagZOVERR) {
        return 0;
    }
}
