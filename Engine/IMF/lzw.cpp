#include "IMF/lzw.h"

#include <algorithm>

#include "IMF/bit_order.h"

namespace {

constexpr size_t STEP = 32;       // strings are copied in steps and may write up to one behind their end
constexpr uint32_t SINGLES = 256; // the bytes themselves, at the beginning of the window
constexpr size_t FIRST_ROOM = 32768;
constexpr size_t AHEAD = 4096; // decoded at a time, since lines may be short
constexpr int LONGEST_CODE = 12;
constexpr uint32_t HASH_SIZE = 16384;

// GIF has the lowest bit of a code first; the streams here hand out the first bit highest.
uint32_t mirrored(uint32_t code, int width)
{
    return uint32_t(reversed_in_bytes(__builtin_bswap64(code)) >> (64 - width));
}

// The two places may overlap.
void copy_step(const uint8_t *from, uint8_t *to)
{
    using Half [[gnu::vector_size(STEP / 2)]] = uint8_t; // stays in a register, which an array does not
    Half first, second;
    std::memcpy(&first, from, STEP / 2);
    std::memcpy(&second, from + STEP / 2, STEP / 2);
    std::memcpy(to, &first, STEP / 2);
    std::memcpy(to + STEP / 2, &second, STEP / 2);
}

uint32_t slot_of(uint32_t key) { return key * 2654435761u >> 18; }

} // namespace

LzwDecoder::LzwDecoder(CODEC_READ read, void *context, LzwForm form, int codeSize)
    : input_(read, context, form == LzwForm::Gif), form_(form), clearCode_(1u << codeSize),
      table_(std::make_unique_for_overwrite<Entry[]>(CODES))
{
    grow(FIRST_ROOM);
    for (uint32_t i = 0; i < SINGLES; ++i) {
        window_[i] = uint8_t(i);
        table_[i] = {i, 1};
    }
    restart();
}

void LzwDecoder::restart()
{
    input_.restart();
    ended_ = false;
    given_ = end_ = SINGLES;
    clear();
}

void LzwDecoder::clear()
{
    next_ = clearCode_ + 2;
    width_ = std::countr_zero(clearCode_) + 1;
    previous_ = {};
    keep_rest(SINGLES);
}

// Moves the output that the caller does not have yet down to `place`.
void LzwDecoder::keep_rest(size_t place)
{
    std::memmove(window_.get() + place, window_.get() + given_, end_ - given_);
    end_ -= given_ - place;
    given_ = place;
}

void LzwDecoder::grow(size_t room)
{
    auto window = std::make_unique_for_overwrite<uint8_t[]>(room);
    if (window_)
        std::memcpy(window.get(), window_.get(), end_);
    window_ = std::move(window);
    room_ = room;
}

void LzwDecoder::decode_ahead(size_t size)
{
    const size_t wanted = std::max(size, AHEAD);
    while (end_ - given_ < size && !ended_)
        form_ == LzwForm::Tiff ? decode<LzwForm::Tiff>(wanted) : decode<LzwForm::Gif>(wanted);
}

// Goes on until `wanted` bytes are there, the table is cleared or the data ends.
template <LzwForm form>
void LzwDecoder::decode(size_t wanted)
{
    if (next_ == CODES && given_ > tableEnd_)
        keep_rest(tableEnd_); // no string will lie there any more
    const size_t needed = given_ + wanted + CODES + STEP;
    if (room_ < needed)
        grow(2 * needed);

    BitInput::Window w = input_.window;
    uint8_t *const window = window_.get(), *to = window + end_, *const enough = window + given_ + wanted;
    Entry *const table = table_.get();
    Entry previous = previous_;
    uint32_t next = next_;
    int width = width_;
    // The code at which the table is full, or the codes behind it are wider.
    const auto turningPoint = [&] {
        constexpr uint32_t EARLY = form == LzwForm::Tiff;
        return width < LONGEST_CODE ? (1u << width) - EARLY : CODES;
    };
    uint32_t turn = turningPoint();
    bool cleared = false;
    while (to < enough) {
        if (w.count < LONGEST_CODE)
            input_.fill(w);
        uint32_t code = uint32_t(w.bits >> (64 - width));
        if (form == LzwForm::Gif)
            code = mirrored(code, width);
        w.drop(width);
        if (code - clearCode_ < 2) {
            cleared = code == clearCode_;
            ended_ = !cleared || input_.overrun(w);
            break;
        }
        if (previous.length && next < CODES) [[likely]] {
            table[next++] = {previous.position, previous.length + 1};
            if (next == turn) [[unlikely]] {
                if (next == CODES)
                    tableEnd_ = size_t(to + 1 - window);
                else
                    ++width;
                turn = turningPoint();
            }
        }
        if (code >= next || input_.overrun(w)) {
            ended_ = true;
            break;
        }
        const Entry entry = table[code];
        const uint8_t *from = window + entry.position;
        copy_step(from, to); // nearly always enough
        for (uint32_t i = STEP; i < entry.length; i += STEP)
            copy_step(from + i, to + i);
        if (from + entry.length > to) // the string defined just now ends with its own first byte
            to[entry.length - 1] = *to;
        previous = {uint32_t(to - window), entry.length};
        to += entry.length;
    }
    input_.window = w;
    end_ = size_t(to - window);
    previous_ = previous;
    next_ = next;
    width_ = width;
    if (cleared)
        clear();
}

LzwEncoder::LzwEncoder(CODEC_WRITE write, void *context, LzwForm form, int codeSize)
    : write_(write), context_(context), form_(form), clearCode_(1u << codeSize),
      output_(form == LzwForm::Gif ? write_low_first : write, form == LzwForm::Gif ? this : context),
      strings_(HASH_SIZE)
{
}

int32_t LzwEncoder::write_low_first(void *encoder, const uint8_t *data, int32_t size)
{
    auto &self = *static_cast<LzwEncoder *>(encoder);
    self.block_.assign(data, data + size);
    reverse_bit_order(self.block_.data(), self.block_.size());
    return self.write_(self.context_, self.block_.data(), size);
}

void LzwEncoder::put(uint32_t code) { output_.put(form_ == LzwForm::Gif ? mirrored(code, width_) : code, width_); }

void LzwEncoder::clear()
{
    std::fill(strings_.begin(), strings_.end(), 0);
    next_ = clearCode_ + 2;
    width_ = std::countr_zero(clearCode_) + 1;
}

bool LzwEncoder::write(const uint8_t *data, size_t size)
{
    if (!output_.make_room(2 * size + 64)) // two codes a byte at most
        return false;
    size_t i = 0;
    if (prefix_ < 0 && size) {
        clear();
        put(clearCode_);
        prefix_ = data[i++];
    }
    const uint32_t last = form_ == LzwForm::Tiff ? 4094 : 4096;
    for (; i < size; ++i) {
        const uint32_t key = uint32_t(prefix_) << 8 | data[i];
        uint32_t slot = slot_of(key);
        while (strings_[slot] && strings_[slot] >> LONGEST_CODE != key)
            slot = (slot + 1) % HASH_SIZE;
        if (strings_[slot]) {
            prefix_ = int32_t(strings_[slot] & 4095);
            continue;
        }
        put(uint32_t(prefix_));
        prefix_ = data[i];
        strings_[slot] = key << LONGEST_CODE | next_++;
        if (next_ == last) {
            put(clearCode_);
            clear();
        } else if (next_ > 1u << width_ || (form_ == LzwForm::Tiff && next_ == 1u << width_)) {
            ++width_;
        }
    }
    return true;
}

bool LzwEncoder::finish()
{
    if (!output_.make_room(64))
        return false;
    if (prefix_ < 0) {
        clear();
        put(clearCode_);
    } else {
        put(uint32_t(prefix_));
        // The reader defines one more string before it reads the end code.
        if (++next_ > 1u << width_ || (form_ == LzwForm::Tiff && next_ == 1u << width_))
            width_ = std::min(width_ + 1, LONGEST_CODE);
    }
    put(clearCode_ + 1);
    return output_.finish();
}
