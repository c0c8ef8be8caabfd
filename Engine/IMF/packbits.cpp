#include "IMF/packbits.h"

#include <algorithm>
#include <cstring>

#include "IMF/bit_order.h"

namespace {

constexpr size_t BlockSize = 16384;
constexpr size_t LongestGroup = 129; // with its control byte
constexpr size_t Step = 16;          // groups are copied in steps and may write up to one behind their end

} // namespace

PackBitsDecoder::PackBitsDecoder(CODEC_READ read, void *context, bool lowFirst)
    : m_read(read), m_context(context), m_lowFirst(lowFirst),
      m_input(std::make_unique_for_overwrite<uint8_t[]>(LongestGroup + BlockSize + Step))
{
    restart();
}

void PackBitsDecoder::restart()
{
    m_ended = false;
    m_next = m_end = m_input.get();
}

// Moves the rest to the front and appends, until the next group lies in the buffer; false when the data ends before.
bool PackBitsDecoder::whole_group()
{
    uint8_t *const data = m_input.get();
    size_t size = size_t(m_end - m_next);
    if (!m_ended)
        std::memmove(data, m_next, size), m_next = data;
    while (size < LongestGroup && !m_ended) {
        const int32_t got = m_read(m_context, data + size, int32_t(BlockSize));
        m_ended = got <= 0 || size_t(got) > BlockSize;
        if (!m_ended) {
            if (m_lowFirst)
                reverse_bit_order(data + size, size_t(got));
            size += size_t(got);
        }
    }
    m_end = m_next + size;
    return size > 0 && (*m_next == 128 || size > (*m_next < 128 ? *m_next + size_t(1) : 1));
}

bool PackBitsDecoder::line(uint8_t *out, size_t length)
{
    if (m_line.size() < length + LongestGroup + Step)
        m_line.resize(length + LongestGroup + Step);
    uint8_t *to = m_line.data(), *const end = to + length;
    const uint8_t *next = m_next, *inputEnd = m_end;
    while (to < end) {
        if (inputEnd - next < ptrdiff_t(LongestGroup)) [[unlikely]] {
            m_next = next;
            if (!whole_group())
                return false;
            next = m_next;
            inputEnd = m_end;
        }
        const unsigned control = *next++;
        if (control < 128) {
            for (unsigned i = 0; i <= control; i += Step)
                std::memcpy(to + i, next + i, Step);
            next += control + 1;
            to += control + 1;
        } else if (control > 128) {
            const uint64_t word = *next++ * 0x0101010101010101u;
            const uint64_t words[2] = {word, word};
            const unsigned count = 257 - control;
            for (unsigned i = 0; i < count; i += Step)
                std::memcpy(to + i, words, Step);
            to += count;
        }
    }
    m_next = next;
    std::memcpy(out, m_line.data(), length);
    return true;
}
