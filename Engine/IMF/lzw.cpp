#include "IMF/lzw.h"

#include <algorithm>

#include "IMF/bit_order.h"

namespace {

constexpr size_t Step = 32; // strings are copied in steps and may write up to one behind their end
constexpr uint32_t Singles = 256; // the bytes themselves, at the beginning of the window
constexpr size_t FirstRoom = 32768;
constexpr size_t Ahead = 4096; // decoded at a time, since lines may be short
constexpr int LongestCode = 12;
constexpr uint32_t HashSize = 16384;

// GIF has the lowest bit of a code first; the streams here hand out the first bit highest.
uint32_t mirrored(uint32_t code, int width)
{
    return uint32_t(reversed_in_bytes(__builtin_bswap64(code)) >> (64 - width));
}

// The two places may overlap.
void copy_step(const uint8_t *from, uint8_t *to)
{
    using Half [[gnu::vector_size(Step / 2)]] = uint8_t; // stays in a register, which an array does not
    Half first, second;
    std::memcpy(&first, from, Step / 2);
    std::memcpy(&second, from + Step / 2, Step / 2);
    std::memcpy(to, &first, Step / 2);
    std::memcpy(to + Step / 2, &second, Step / 2);
}

uint32_t slot_of(uint32_t key) { return key * 2654435761u >> 18; }

} // namespace

LzwDecoder::LzwDecoder(CODEC_READ read, void *context, LzwForm form, int codeSize)
    : m_input(read, context, form == LzwForm::Gif), m_form(form), m_clearCode(1u << codeSize),
      m_table(std::make_unique_for_overwrite<Entry[]>(Codes))
{
    grow(FirstRoom);
    for (uint32_t i = 0; i < Singles; ++i) {
        m_window[i] = uint8_t(i);
        m_table[i] = {i, 1};
    }
    restart();
}

void LzwDecoder::restart()
{
    m_input.restart();
    m_ended = false;
    m_given = m_end = Singles;
    clear();
}

void LzwDecoder::clear()
{
    m_next = m_clearCode + 2;
    m_width = std::countr_zero(m_clearCode) + 1;
    m_previous = {};
    keep_rest(Singles);
}

// Moves the output that the caller does not have yet down to `place`.
void LzwDecoder::keep_rest(size_t place)
{
    std::memmove(m_window.get() + place, m_window.get() + m_given, m_end - m_given);
    m_end -= m_given - place;
    m_given = place;
}

void LzwDecoder::grow(size_t room)
{
    auto window = std::make_unique_for_overwrite<uint8_t[]>(room);
    if (m_window)
        std::memcpy(window.get(), m_window.get(), m_end);
    m_window = std::move(window);
    m_room = room;
}

void LzwDecoder::decode_ahead(size_t size)
{
    const size_t wanted = std::max(size, Ahead);
    while (m_end - m_given < size && !m_ended)
        m_form == LzwForm::Tiff ? decode<LzwForm::Tiff>(wanted) : decode<LzwForm::Gif>(wanted);
}

// Goes on until `wanted` bytes are there, the table is cleared or the data ends.
template <LzwForm form>
void LzwDecoder::decode(size_t wanted)
{
    if (m_next == Codes && m_given > m_tableEnd)
        keep_rest(m_tableEnd); // no string will lie there any more
    const size_t needed = m_given + wanted + Codes + Step;
    if (m_room < needed)
        grow(2 * needed);

    BitInput::Window w = m_input.window;
    uint8_t *const window = m_window.get(), *to = window + m_end, *const enough = window + m_given + wanted;
    Entry *const table = m_table.get();
    Entry previous = m_previous;
    uint32_t next = m_next;
    int width = m_width;
    // The code at which the table is full, or the codes behind it are wider.
    const auto turning_point = [&] {
        constexpr uint32_t early = form == LzwForm::Tiff;
        return width < LongestCode ? (1u << width) - early : Codes;
    };
    uint32_t turn = turning_point();
    bool cleared = false;
    while (to < enough) {
        if (w.count < LongestCode)
            m_input.fill(w);
        uint32_t code = uint32_t(w.bits >> (64 - width));
        if (form == LzwForm::Gif)
            code = mirrored(code, width);
        w.drop(width);
        if (code - m_clearCode < 2) {
            cleared = code == m_clearCode;
            m_ended = !cleared || m_input.overrun(w);
            break;
        }
        if (previous.length && next < Codes) [[likely]] {
            table[next++] = {previous.position, previous.length + 1};
            if (next == turn) [[unlikely]] {
                if (next == Codes)
                    m_tableEnd = size_t(to + 1 - window);
                else
                    ++width;
                turn = turning_point();
            }
        }
        if (code >= next || m_input.overrun(w)) {
            m_ended = true;
            break;
        }
        const Entry entry = table[code];
        const uint8_t *from = window + entry.position;
        copy_step(from, to); // nearly always enough
        for (uint32_t i = Step; i < entry.length; i += Step)
            copy_step(from + i, to + i);
        if (from + entry.length > to) // the string defined just now ends with its own first byte
            to[entry.length - 1] = *to;
        previous = {uint32_t(to - window), entry.length};
        to += entry.length;
    }
    m_input.window = w;
    m_end = size_t(to - window);
    m_previous = previous;
    m_next = next;
    m_width = width;
    if (cleared)
        clear();
}

LzwEncoder::LzwEncoder(CODEC_WRITE write, void *context, LzwForm form, int codeSize)
    : m_write(write), m_context(context), m_form(form), m_clearCode(1u << codeSize),
      m_output(form == LzwForm::Gif ? write_low_first : write, form == LzwForm::Gif ? this : context),
      m_strings(HashSize)
{
}

int32_t LzwEncoder::write_low_first(void *encoder, const uint8_t *data, int32_t size)
{
    auto &self = *static_cast<LzwEncoder *>(encoder);
    self.m_block.assign(data, data + size);
    reverse_bit_order(self.m_block.data(), self.m_block.size());
    return self.m_write(self.m_context, self.m_block.data(), size);
}

void LzwEncoder::put(uint32_t code)
{
    m_output.put(m_form == LzwForm::Gif ? mirrored(code, m_width) : code, m_width);
}

void LzwEncoder::clear()
{
    std::fill(m_strings.begin(), m_strings.end(), 0);
    m_next = m_clearCode + 2;
    m_width = std::countr_zero(m_clearCode) + 1;
}

bool LzwEncoder::write(const uint8_t *data, size_t size)
{
    if (!m_output.make_room(2 * size + 64)) // two codes a byte at most
        return false;
    size_t i = 0;
    if (m_prefix < 0 && size) {
        clear();
        put(m_clearCode);
        m_prefix = data[i++];
    }
    const uint32_t last = m_form == LzwForm::Tiff ? 4094 : 4096;
    for (; i < size; ++i) {
        const uint32_t key = uint32_t(m_prefix) << 8 | data[i];
        uint32_t slot = slot_of(key);
        while (m_strings[slot] && m_strings[slot] >> LongestCode != key)
            slot = (slot + 1) % HashSize;
        if (m_strings[slot]) {
            m_prefix = int32_t(m_strings[slot] & 4095);
            continue;
        }
        put(uint32_t(m_prefix));
        m_prefix = data[i];
        m_strings[slot] = key << LongestCode | m_next++;
        if (m_next == last) {
            put(m_clearCode);
            clear();
        } else if (m_next > 1u << m_width || (m_form == LzwForm::Tiff && m_next == 1u << m_width)) {
            ++m_width;
        }
    }
    return true;
}

bool LzwEncoder::finish()
{
    if (!m_output.make_room(64))
        return false;
    if (m_prefix < 0) {
        clear();
        put(m_clearCode);
    } else {
        put(uint32_t(m_prefix));
        // The reader defines one more string before it reads the end code.
        if (++m_next > 1u << m_width || (m_form == LzwForm::Tiff && m_next == 1u << m_width))
            m_width = std::min(m_width + 1, LongestCode);
    }
    put(m_clearCode + 1);
    return m_output.finish();
}
