#include "IMF/bit_input.h"

#include "IMF/bit_order.h"

BitInput::BitInput(CODEC_READ read, void *context, bool lowFirst)
    : m_read(read), m_context(context), m_lowFirst(lowFirst),
      m_buffer(std::make_unique_for_overwrite<uint8_t[]>(8 + BlockSize + Padding))
{
    restart();
}

void BitInput::restart()
{
    m_ended = false;
    m_lastLoad = m_buffer.get();
    m_end = m_lastLoad + 1; // nothing there: the first fill() reads
    window = {0, 0, m_end};
}

// Moves the rest, at most 7 bytes, to the front and appends further data until eight bytes can be loaded. Behind the
// end of the stream stand zeros, and the window stays among them.
BitInput::Window BitInput::more(Window w)
{
    if (m_ended) {
        w.next = m_lastLoad;
        return w;
    }
    uint8_t *data = m_buffer.get();
    size_t size = size_t(m_end - w.next);
    std::memmove(data, w.next, size);
    while (size < 8 && !m_ended) {
        const int32_t got = m_read(m_context, data + size, BlockSize);
        if (got <= 0 || got > BlockSize) {
            m_ended = true;
        } else {
            if (m_lowFirst)
                reverse_bit_order(data + size, size_t(got));
            size += size_t(got);
        }
    }
    w.next = data;
    m_end = data + size;
    m_lastLoad = m_end - 8;
    if (m_ended) {
        std::memset(data + size, 0, Padding);
        m_lastLoad = m_end + Padding - 8;
    }
    return w;
}
