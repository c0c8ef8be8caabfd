// One region with the whole page, coded with 16 pixels around each: five of the line before the last, seven of the last one,
// and the four before it. Where all is white, as most of a page, the coder goes on by whole words.

#include "pdf_black_white.h"

#include <algorithm>

#include "bit_words.h"

namespace {

// How likely the rarer bit is, and where to go after the likely one and after the rare one, which may change sides.
struct State {
    uint16_t rare;
    uint8_t afterLikely, afterRare, changes;
};

constexpr State STATES[] = {
    {0x5601, 1, 1, 1},   {0x3401, 2, 6, 0},   {0x1801, 3, 9, 0},   {0x0AC1, 4, 12, 0},  {0x0521, 5, 29, 0},
    {0x0221, 38, 33, 0}, {0x5601, 7, 6, 1},   {0x5401, 8, 14, 0},  {0x4801, 9, 14, 0},  {0x3801, 10, 14, 0},
    {0x3001, 11, 17, 0}, {0x2401, 12, 18, 0}, {0x1C01, 13, 20, 0}, {0x1601, 29, 21, 0}, {0x5601, 15, 14, 1},
    {0x5401, 16, 14, 0}, {0x5101, 17, 15, 0}, {0x4801, 18, 16, 0}, {0x3801, 19, 17, 0}, {0x3401, 20, 18, 0},
    {0x3001, 21, 19, 0}, {0x2801, 22, 19, 0}, {0x2401, 23, 20, 0}, {0x2201, 24, 21, 0}, {0x1C01, 25, 22, 0},
    {0x1801, 26, 23, 0}, {0x1601, 27, 24, 0}, {0x1401, 28, 25, 0}, {0x1201, 29, 26, 0}, {0x1101, 30, 27, 0},
    {0x0AC1, 31, 28, 0}, {0x09C1, 32, 29, 0}, {0x08A1, 33, 30, 0}, {0x0521, 34, 31, 0}, {0x0441, 35, 32, 0},
    {0x02A1, 36, 33, 0}, {0x0221, 37, 34, 0}, {0x0141, 38, 35, 0}, {0x0111, 39, 36, 0}, {0x0085, 40, 37, 0},
    {0x0049, 41, 38, 0}, {0x0025, 42, 39, 0}, {0x0015, 43, 40, 0}, {0x0009, 44, 41, 0}, {0x0005, 45, 42, 0},
    {0x0001, 45, 43, 0}, {0x5601, 46, 46, 0},
};

constexpr uint32_t HALF = 0x8000; // the interval stays at least as wide

constexpr int WORD = 8; // bytes

void append(std::vector<uint8_t> &to, std::initializer_list<uint32_t> numbers)
{
    for (const uint32_t number : numbers)
        for (int shift = 24; shift >= 0; shift -= 8)
            to.push_back(uint8_t(number >> shift));
}

enum Segment : uint8_t { REGION = 38, PAGE = 48 };

void append_head(std::vector<uint8_t> &to, uint32_t number, Segment kind, size_t size)
{
    append(to, {number});
    to.insert(to.end(), {kind, 0, 1}); // refers to no other, and is of page 1
    append(to, {uint32_t(size)});
}

} // namespace

void BitCoder::byte_out()
{
    constexpr uint32_t CARRY = 1 << 27;
    if (bytes_.back() != 0xFF && code_ >= CARRY) {
        ++bytes_.back();
        code_ &= CARRY - 1;
    }
    const int bits = bytes_.back() == 0xFF ? 7 : 8; // a byte of ones is followed by room for what is carried over
    const int shift = 27 - bits;
    bytes_.push_back(uint8_t(code_ >> shift));
    code_ &= (1U << shift) - 1;
    room_ = bits;
}

void BitCoder::renormalize()
{
    do {
        interval_ <<= 1;
        code_ <<= 1;
        if (--room_ == 0)
            byte_out();
    } while (interval_ < HALF);
}

void BitCoder::add(unsigned context, unsigned bit)
{
    uint8_t &state = states_[context], &likely = likely_[context];
    const State &now = STATES[state];
    interval_ -= now.rare;
    const bool isLikely = bit == likely;
    if (isLikely && interval_ >= HALF) {
        code_ += now.rare;
        return;
    }
    if (isLikely == (interval_ < now.rare)) // the larger part goes to the likely bit
        interval_ = now.rare;
    else
        code_ += now.rare;
    state = isLikely ? now.afterLikely : now.afterRare;
    likely ^= uint8_t(!isLikely && now.changes);
    renormalize();
}

void BitCoder::add_white(uint32_t count)
{
    while (count > 0) {
        const uint32_t rare = STATES[states_[0]].rare;
        const uint32_t steps = likely_[0] ? 0 : std::min(count, (interval_ - HALF) / rare);
        interval_ -= steps * rare;
        code_ += steps * rare;
        count -= steps;
        if (count > 0) {
            add(0, 0);
            --count;
        }
    }
}

std::vector<uint8_t> BitCoder::end()
{
    const uint32_t most = code_ + interval_;
    code_ |= 0xFFFF;
    if (code_ >= most)
        code_ -= HALF;
    for (int i = 0; i < 2; ++i) {
        code_ <<= room_;
        byte_out();
    }
    if (bytes_.back() != 0xFF)
        bytes_.push_back(0xFF);
    bytes_.push_back(0xAC);
    bytes_.erase(bytes_.begin());
    return std::move(bytes_);
}

Jbig2Picture::Jbig2Picture(int width, int height)
    : width_(width), height_(height), line_(size_t(width + 7) / 8 + 2 * WORD), above_(line_), second_(line_)
{
}

void Jbig2Picture::add(const uint8_t *line)
{
    std::swap(second_, above_);
    std::swap(above_, line_);
    const int bytes = (width_ + 7) / 8;
    std::copy_n(line, bytes, line_.begin());
    if (width_ % 8)
        line_[size_t(bytes - 1)] &= uint8_t(0xFF00 >> width_ % 8);

    unsigned context = unsigned(second_[0] >> 5 << 11 | above_[0] >> 4 << 4);
    for (int i = 0; i < bytes;) {
        const uint8_t *const now = &line_[size_t(i)], *const above = &above_[size_t(i)],
                             *const second = &second_[size_t(i)];
        // All of the pixels around those of seven bytes lie in eight.
        if (!context && i + WORD <= bytes && !(load_word(now) | load_word(above) | load_word(second))) {
            coder_.add_white(8 * (WORD - 1));
            i += WORD - 1;
            continue;
        }
        const int above4 = (above[0] << 8 | above[1]) >> 4, second3 = (second[0] << 8 | second[1]) >> 5;
        for (int bit = 7; bit >= std::max(0, 8 * (i + 1) - width_); --bit) {
            const unsigned pixel = unsigned(now[0] >> bit & 1);
            coder_.add(context, pixel);
            context =
                (context & 0x7BF7) << 1 | unsigned(second3 >> bit & 1) << 11 | unsigned(above4 >> bit & 1) << 4 | pixel;
        }
        ++i;
    }
}

std::vector<uint8_t> Jbig2Picture::end()
{
    const std::vector<uint8_t> data = coder_.end();
    const uint32_t width = uint32_t(width_), height = uint32_t(height_);
    std::vector<uint8_t> file;
    append_head(file, 0, PAGE, 19);
    append(file, {width, height, 0, 0});
    file.insert(file.end(), 3, 0);
    constexpr uint8_t AROUND[] = {0, 3, 0xFF, 0xFD, 0xFF, 2, 0xFE, 0xFE, 0xFE}; // the usual pixels
    append_head(file, 1, REGION, 17 + sizeof AROUND + data.size());
    append(file, {width, height, 0, 0});
    file.push_back(0);
    file.insert(file.end(), std::begin(AROUND), std::end(AROUND));
    file.insert(file.end(), data.begin(), data.end());
    return file;
}
