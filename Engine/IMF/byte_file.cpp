#include "IMF/byte_file.h"

#include <algorithm>
#include <cstring>
#include <utility>

ByteFile::ByteFile(const std::string &path, int32_t mode) : m_owned(true)
{
    if (ZovOpen(path.c_str(), mode, &m_handle))
        throw ZOV_IMF_NO_FILE;
}

ByteFile::ByteFile(ByteFile &&other) noexcept
    : m_handle(other.m_handle), m_base(other.m_base), m_owned(std::exchange(other.m_owned, false)),
      m_position(other.m_position), m_limit(other.m_limit), m_block(std::move(other.m_block)),
      m_blockStart(other.m_blockStart), m_blockSize(other.m_blockSize)
{
}

ByteFile::~ByteFile()
{
    if (m_owned)
        ZovClose(m_handle);
}

size_t ByteFile::read_file(uint32_t position, void *buffer, size_t size)
{
    uint32_t done = 0;
    if (position > INT32_MAX - m_base || size > INT32_MAX ||
        ZovSeek(m_handle, int32_t(m_base + position), ZOV_FROM_START) ||
        ZovRead(m_handle, buffer, uint32_t(size), &done))
        throw ZOV_IMF_READ;
    return done;
}

size_t ByteFile::read_some(void *buffer, size_t size)
{
    size_t done = 0;
    if (size >= BlockSize) {
        done = read_file(m_position, buffer, size);
    } else {
        const uint64_t end = uint64_t(m_position) + size;
        if (m_position < m_blockStart || end > m_blockStart + m_blockSize) {
            m_blockSize = 0;
            m_block.resize(BlockSize);
            m_blockStart = m_position;
            m_blockSize = uint32_t(read_file(m_position, m_block.data(), BlockSize));
        }
        done = std::min<size_t>(size, m_blockStart + m_blockSize - m_position);
        if (done)
            std::memcpy(buffer, m_block.data() + (m_position - m_blockStart), done);
    }
    m_position += uint32_t(done);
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
    m_blockSize = 0;
    if (m_position > INT32_MAX - m_base || size > INT32_MAX ||
        ZovSeek(m_handle, int32_t(m_base + m_position), ZOV_FROM_START) ||
        ZovWrite(m_handle, data, uint32_t(size), &done) || done != size)
        throw ZOV_IMF_WRITE;
    m_position += done;
}

uint32_t ByteFile::size() const
{
    uint32_t size = 0;
    if (ZovGetFileSize(m_handle, &size) || size < m_base || size > INT32_MAX)
        throw ZOV_IMF_READ;
    return size - m_base;
}

uint32_t ByteFile::limit()
{
    if (!m_limit) {
        const uint32_t end = size();
        m_limit = end ? end : INT32_MAX;
    }
    return m_limit;
}
