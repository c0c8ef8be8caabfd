#include "IMF/packbits.h"

#include <algorithm>
#include <cstring>

#include "IMF/bit_order.h"

namespace {

constexpr size_t BLOCK_SIZE = 16384;
constexpr size_t LONGEST_GROUP = 129; // with its control byte
constexpr size_t STEP = 16;           // groups are copied in steps and may write up to one behind their end

} // namespace

PackBitsDecoder::PackBitsDecoder(CODEC_READ read, void *context, bool lowFirst)
    : read_(read), context_(context), lowFirst_(lowFirst),
      input_(std::make_unique_for_overwrite<uint8_t[]>(LONGEST_GROUP + BLOCK_SIZE + STEP))
{
    restart();
}

void PackBitsDecoder::restart()
{
    ended_ = false;
    next_ = end_ = input_.get();
}

// Moves the rest to the front and appends, until the next group lies in the buffer; false when the data ends before.
bool PackBitsDecoder::whole_group()
{
    uint8_t *const data = input_.get();
    size_t size = size_t(end_ - next_);
    if (!ended_)
        std::memmove(data, next_, size), next_ = data;
    while (size < LONGEST_GROUP && !ended_) {
        const int32_t got = read_(context_, data + size, int32_t(BLOCK_SIZE));
        ended_ = got <= 0 || size_t(got) > BLOCK_SIZE;
        if (!ended_) {
            if (lowFirst_)
                reverse_bit_order(data + size, size_t(got));
            size += size_t(got);
        }
    }
    end_ = next_ + size;
    return size > 0 && (*next_ == 128 || size > (*next_ < 128 ? *next_ + size_t(1) : 1));
}

bool PackBitsDecoder::line(uint8_t *out, size_t length)
{
    if (line_.size() < length + LONGEST_GROUP + STEP)
        line_.resize(length + LONGEST_GROUP + STEP);
    uint8_t *to = line_.data(), *const end = to + length;
    const uint8_t *next = next_, *inputEnd = end_;
    while (to < end) {
        if (inputEnd - next < ptrdiff_t(LONGEST_GROUP)) [[unlikely]] {
            next_ = next;
            if (!whole_group())
                return false;
            next = next_;
            inputEnd = end_;
        }
        const unsigned control = *next++;
        if (control < 128) {
            for (unsigned i = 0; i <= control; i += STEP)
                std::memcpy(to + i, next + i, STEP);
            next += control + 1;
            to += control + 1;
        } else if (control > 128) {
            const uint64_t word = *next++ * 0x0101010101010101u;
            const uint64_t words[2] = {word, word};
            const unsigned count = 257 - control;
            for (unsigned i = 0; i < count; i += STEP)
                std::memcpy(to + i, words, STEP);
            to += count;
        }
    }
    next_ = next;
    std::memcpy(out, line_.data(), length);
    return true;
}
