#include "IMF/block_output.h"

void BlockOutput::start(uint32_t position)
{
    position_ = position;
    written_ = 0;
    block_.clear();
    block_.reserve(BLOCK_SIZE);
}

void BlockOutput::write(const void *data, size_t size)
{
    if (block_.size() + size > BLOCK_SIZE)
        flush();
    const auto *bytes = static_cast<const uint8_t *>(data);
    if (size > BLOCK_SIZE) {
        file_.seek(position_);
        file_.write(data, size);
        position_ += uint32_t(size);
    } else {
        block_.insert(block_.end(), bytes, bytes + size);
    }
    written_ += uint32_t(size);
}

void BlockOutput::flush()
{
    if (block_.empty())
        return;
    file_.seek(position_);
    file_.write(block_.data(), block_.size());
    position_ += uint32_t(block_.size());
    block_.clear();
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
