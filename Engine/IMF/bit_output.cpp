#include "IMF/bit_output.h"

bool BitOutput::make_room(size_t bytes)
{
    if (used_ + bytes + 8 <= buffer_.size())
        return true;
    if (!flush())
        return false;
    if (buffer_.size() < bytes + 8)
        buffer_.resize(bytes + 8);
    return true;
}

bool BitOutput::flush()
{
    const auto size = int32_t(used_);
    used_ = 0;
    if (size && write_(context_, buffer_.data(), size) != size)
        return false;
    written_ += size;
    return true;
}

bool BitOutput::finish()
{
    fill_byte();
    return flush();
}
