#include "IMF/block_output.h"

void BlockOutput::start(uint32_t position)
{
    m_position = position;
    m_written = 0;
    m_block.clear();
    m_block.reserve(BlockSize);
}

void BlockOutput::write(const void *data, size_t size)
{
    if (m_block.size() + size > BlockSize)
        flush();
    const auto *bytes = static_cast<const uint8_t *>(data);
    if (size > BlockSize) {
        m_file.seek(m_position);
        m_file.write(data, size);
        m_position += uint32_t(size);
    } else {
        m_block.insert(m_block.end(), bytes, bytes + size);
    }
    m_written += uint32_t(size);
}

void BlockOutput::flush()
{
    if (m_block.empty())
        return;
    m_file.seek(m_position);
    m_file.write(m_block.data(), m_block.size());
    m_position += uint32_t(m_block.size());
    m_block.clear();
}

int32_t BlockOutput::push(void *output, const uint8_t *data, int32_t size) noexcept
{
    try {
        static_cast<BlockOutput *>(output)->write(data, size_t(size));
        return size;
    } catch (...) {
        return -1;
    }
}
