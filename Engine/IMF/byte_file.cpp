#include "IMF/byte_file.h"

#include <utility>

ByteFile::ByteFile(const std::string &path, int32_t mode) : m_owned(true)
{
    if (ZovOpen(path.c_str(), mode, &m_handle))
        throw ZOV_IMF_NO_FILE;
}

ByteFile::ByteFile(ByteFile &&other) noexcept
    : m_handle(other.m_handle), m_base(other.m_base), m_owned(std::exchange(other.m_owned, false))
{
}

ByteFile::~ByteFile()
{
    if (m_owned)
        ZovClose(m_handle);
}

size_t ByteFile::read_some(void *buffer, size_t size)
{
    uint32_t done = 0;
    if (size > INT32_MAX || ZovRead(m_handle, buffer, uint32_t(size), &done))
        throw ZOV_IMF_READ;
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
    if (size > INT32_MAX || ZovWrite(m_handle, data, uint32_t(size), &done) || done != size)
        throw ZOV_IMF_WRITE;
}

void ByteFile::seek(uint32_t position)
{
    if (position > INT32_MAX - m_base || ZovSeek(m_handle, int32_t(m_base + position), ZOV_FROM_START))
        throw ZOV_IMF_READ;
}

uint32_t ByteFile::position() const
{
    uint32_t position = 0;
    if (ZovTell(m_handle, &position) || position < m_base)
        throw ZOV_IMF_READ;
    return position - m_base;
}

uint32_t ByteFile::size() const
{
    uint32_t size = 0;
    if (ZovGetFileSize(m_handle, &size) || size < m_base || size > INT32_MAX)
        throw ZOV_IMF_READ;
    return size - m_base;
}

uint32_t ByteFile::seek_end()
{
    const uint32_t end = size();
    seek(end);
    return end;
}
