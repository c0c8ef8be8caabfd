#include "IMF/bit_input.h"

#include "IMF/bit_order.h"

BitInput::BitInput(CODEC_READ read, void *context, bool lowFirst)
    : read_(read), context_(context), lowFirst_(lowFirst),
      buffer_(std::make_unique_for_overwrite<uint8_t[]>(8 + BLOCK_SIZE + PADDING))
{
    restart();
}

void BitInput::restart()
{
    ended_ = false;
    lastLoad_ = buffer_.get();
    end_ = lastLoad_ + 1; // nothing there: the first fill() reads
    window = {0, 0, end_};
}

// Moves the rest, at most 7 bytes, to the front and appends further data until eight bytes can be loaded. Behind the
// end of the stream stand zeros, and the window stays among them.
BitInput::Window BitInput::more(Window w)
{
    if (ended_) {
        w.next = lastLoad_;
        return w;
    }
    uint8_t *data = buffer_.get();
    size_t size = size_t(end_ - w.next);
    std::memmove(data, w.next, size);
    while (size < 8 && !ended_) {
        const int32_t got = read_(context_, data + size, BLOCK_SIZE);
        if (got <= 0 || got > BLOCK_SIZE) {
            ended_ = true;
        } else {
            if (lowFirst_)
                reverse_bit_order(data + size, size_t(got));
            size += size_t(got);
        }
    }
    w.next = data;
    end_ = data + size;
    lastLoad_ = end_ - 8;
    if (ended_) {
        std::memset(data + size, 0, PADDING);
        lastLoad_ = end_ + PADDING - 8;
    }
    return w;
}
