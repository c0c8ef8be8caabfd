#include "IMF/bit_output.h"

bool BitOutput::make_room(size_t bytes)
{
    if (m_used + bytes + 8 <= m_buffer.size())
        return true;
    if (!flush())
        return false;
    if (m_buffer.size() < bytes + 8)
        m_buffer.resize(bytes + 8);
    return true;
}

bool BitOutput::flush()
{
    const auto size = int32_t(m_used);
    m_used = 0;
    if (size && m_write(m_context, m_buffer.data(), size) != size)
        return false;
    m_written += size;
    return true;
}

bool BitOutput::finish()
{
    fill_byte();
    return flush();
}
