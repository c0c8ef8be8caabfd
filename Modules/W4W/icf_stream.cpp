#include "icf_stream.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "zovcore.h"
#include "zovfile.h"

namespace {

enum Control : char { ESC = 0x1B, GS = 0x1D, RS = 0x1E, US = 0x1F };

constexpr size_t BUFFER_SIZE = 1 << 16;
constexpr size_t LONGEST_FIELD = 1024, MOST_FIELDS = 1 << 16;

[[noreturn]] void damaged() { throw IcfError{ZovSetError(ZOV_TXT_RESULT_FILE, 0, "The intermediate file is damaged")}; }

unsigned digit(char c)
{
    if (c >= '0' && c <= '9')
        return unsigned(c - '0');
    if (c >= 'A' && c <= 'F')
        return unsigned(c - 'A' + 10);
    damaged();
}

} // namespace

IcfStream::IcfStream(const char *file, uint64_t start) : buffer_(BUFFER_SIZE)
{
    if (const ZOVERR code = ZovOpen(file, ZOV_READ, &handle_); code != ZOV_OK)
        throw IcfError{code};
    ZovGetFileSize(handle_, &size_);
    skip_to(start);
}

IcfStream::~IcfStream() { ZovClose(handle_); }

// In steps, since colour pictures make files larger than one step can be.
void IcfStream::skip_to(uint64_t place)
{
    constexpr uint64_t LARGEST_STEP = 1 << 30;
    while (read_ < place) {
        const uint64_t step = std::min(place - read_, LARGEST_STEP);
        if (const ZOVERR code = ZovSeek(handle_, int32_t(step), ZOV_FROM_HERE); code != ZOV_OK) {
            ZovClose(handle_);
            throw IcfError{code};
        }
        read_ += step;
    }
}

bool IcfStream::fill()
{
    uint32_t count = 0;
    if (const ZOVERR code = ZovRead(handle_, buffer_.data(), BUFFER_SIZE, &count); code != ZOV_OK)
        throw IcfError{code};
    position_ = 0;
    end_ = count;
    read_ += count;
    return count != 0;
}

char IcfStream::byte()
{
    if (position_ == end_ && !fill())
        damaged(); // it ends inside a record
    return buffer_[position_++];
}

IcfStream::Item IcfStream::next()
{
    if (position_ == end_ && !fill())
        return END;
    const char first = byte();
    if (first != ESC) {
        character_ = uint8_t(first);
        return CHARACTER;
    }
    if (byte() != GS)
        damaged();
    read_record();
    return RECORD;
}

void IcfStream::read_record()
{
    tag_.clear();
    for (int i = 0; i < 3; ++i)
        tag_ += byte();
    fields_.clear();
    pixels_ = read_ - (end_ - position_);
    if (tag_ == "PCT" || tag_ == "NTB") { // tab stops have been told by then
        skip_record();
        return;
    }
    std::string field;
    for (char c = byte(); c != RS; c = byte()) {
        if (c == US) {
            fields_.push_back(std::move(field));
            field.clear();
        } else {
            field += c;
        }
        if (field.size() > LONGEST_FIELD || fields_.size() > MOST_FIELDS)
            damaged();
    }
}

void IcfStream::skip_record()
{
    const char *end = nullptr;
    while (!end) {
        if (position_ == end_ && !fill())
            damaged();
        end = static_cast<const char *>(std::memchr(buffer_.data() + position_, RS, end_ - position_));
        position_ = end ? size_t(end + 1 - buffer_.data()) : end_;
    }
}

int IcfStream::number(size_t field) const
{
    constexpr long MOST = 1000000; // twips, more than any paper has
    return int(std::clamp(std::strtol(text(field).c_str(), nullptr, 10), -MOST, MOST));
}

unsigned IcfStream::hex(size_t field) const { return unsigned(std::strtoul(text(field).c_str(), nullptr, 16)); }

const std::string &IcfStream::text(size_t field) const
{
    static const std::string none;
    return field < fields_.size() ? fields_[field] : none;
}

uint8_t IcfStream::hex_byte()
{
    const unsigned high = digit(byte());
    return uint8_t(high << 4 | digit(byte()));
}

int IcfStream::percent() const { return size_ ? int(uint64_t(read_ - (end_ - position_)) * 100 / size_) : 0; }
