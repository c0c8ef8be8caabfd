// Bits of a compressed stream, the first one highest, from bytes that a callback delivers.
//
// A Window holds the next bits. Loops keep it in a local variable and the rest here:
//
//   BitInput::Window w = input.window;
//   input.fill(w);                     // at least 56 bits; zeros behind the end
//   ... look at w.bits, w.drop(n) ...
//   input.window = w;
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <memory>

#include "bit_words.h"
#include "qvkit/codecs.h"

class BitInput {
public:
    struct Window {
        uint64_t bits = 0; // below the valid ones stand the same bits as in the stream, or zeros
        int count = 0;
        const uint8_t *next = nullptr;

        void drop(int n)
        {
            bits <<= n;
            count -= n;
        }
        void drop_to_byte() { drop(count & 7); }
        int zeros() const { return std::countl_zero(bits); }
    };

    // lowFirst: the lowest bit of a byte comes first.
    BitInput(CODEC_READ read, void *context, bool lowFirst);
    BitInput(const BitInput &) = delete;
    BitInput &operator=(const BitInput &) = delete;

    void fill(Window &w)
    {
        if (w.next > lastLoad_) [[unlikely]]
            w = more(w);
        w.bits |= load_word(w.next) >> w.count;
        w.next += (63 - w.count) >> 3;
        w.count |= 56;
    }
    // More bits were taken than there are.
    bool overrun(const Window &w) const { return w.next > end_ && (w.next - end_) * 8 > w.count; }
    // Forgets what was read but not used; the next bit comes from a new call.
    void restart();

    Window window;

private:
    Window more(Window w);

    static constexpr int BLOCK_SIZE = 16384, PADDING = 16;

    CODEC_READ read_;
    void *context_;
    bool lowFirst_, ended_ = false;
    std::unique_ptr<uint8_t[]> buffer_;
    const uint8_t *end_, *lastLoad_; // of the data; where eight bytes can still be loaded
};
