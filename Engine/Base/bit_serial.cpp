// Streams of bits.
#include <algorithm>
#include <string>

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "Ground/whole_file.h"
#include "qvkit/baselib.h"
#include "qvkit/bitserial.h"

namespace {

constexpr size_t MOST_WAITING = 1 << 16; // bytes

int failed(int line)
{
    global_log.log_action(-1, LOG_NOTE, __FILE__, line);
    return -1;
}

// Memory that runs out is a failure like any other.
template <class Work>
int answer(int line, Work work)
{
    return guarded(work) == ZOV_OK ? 0 : failed(line);
}

uint64_t low_bits(uint64_t value, int bits) { return value & ((uint64_t{1} << bits) - 1); }

} // namespace

BIT_SERIAL::BIT_SERIAL() = default;
BIT_SERIAL::~BIT_SERIAL() { close(); }

BIT_SERIAL::BIT_SERIAL(const BIT_SERIAL &other)
    : input_(other.input_), position_(other.position_), pending_(other.pending_), inputBits_(other.inputBits_)
{
}

BIT_SERIAL &BIT_SERIAL::operator=(const BIT_SERIAL &other)
{
    if (this != &other) {
        close();
        input_ = other.input_;
        position_ = other.position_;
        pending_ = other.pending_;
        inputBits_ = other.inputBits_;
    }
    return *this;
}

int BIT_SERIAL::create(const char *path)
{
    end_file();
    const int created = answer(__LINE__, [&]() -> ZOVERR {
        if (!path)
            return ZOV_NULL_POINTER;
        written_.reserve(MOST_WAITING);
        file_ = std::make_unique<FileReplacement>(path);
        return file_->open();
    });
    if (created != 0)
        file_ = nullptr;
    return created;
}

bool BIT_SERIAL::put(uint8_t byte)
{
    if (!file_)
        return false;
    written_.push_back(byte);
    return written_.size() < MOST_WAITING || flush();
}

bool BIT_SERIAL::flush()
{
    damaged_ |= ZovWrite(file_->handle(), written_.data(), uint32_t(written_.size()), nullptr) != ZOV_OK;
    written_.clear();
    return !damaged_;
}

// Without the bits that do not fill a byte.
bool BIT_SERIAL::end_file()
{
    const bool complete = !file_ || (flush() && guarded([&] { return file_->commit(); }) == ZOV_OK);
    file_ = nullptr;
    damaged_ = false;
    written_.clear();
    output_ = 0;
    outputBits_ = 0;
    return complete;
}

int BIT_SERIAL::write_bits(uint32_t value, int bits)
{
    bits = std::clamp(bits, 0, 32);
    output_ |= low_bits(value, bits) << outputBits_;
    for (outputBits_ += bits; outputBits_ >= 8; outputBits_ -= 8, output_ >>= 8)
        if (!put(uint8_t(output_)))
            return -1;
    return 0;
}

int BIT_SERIAL::write_bytes(const void *data, int bits)
{
    const auto *byte = static_cast<const uint8_t *>(data);
    for (; bits > 0; bits -= 8)
        if (write_bits(*byte++, 8))
            return -1;
    return 0;
}

int BIT_SERIAL::close()
{
    input_.clear();
    restart();
    const bool filled = !file_ || !outputBits_ || put(uint8_t(output_));
    return end_file() && filled ? 0 : failed(__LINE__);
}

void BIT_SERIAL::restart()
{
    position_ = 0;
    pending_ = 0;
    inputBits_ = 0;
}

int BIT_SERIAL::open(const char *path)
{
    input_.clear();
    restart();
    return answer(__LINE__, [&]() -> ZOVERR {
        std::string content;
        if (!path)
            return ZOV_NULL_POINTER;
        check_code(read_whole_file(path, content));
        input_.assign(content.begin(), content.end());
        return ZOV_OK;
    });
}

int BIT_SERIAL::open_array(const unsigned char *data, int bytes)
{
    restart();
    return answer(__LINE__, [&] {
        input_.assign(data, data + std::max(bytes, 0));
        return ZOV_OK;
    });
}

uint32_t BIT_SERIAL::read_bits(int bits)
{
    bits = std::clamp(bits, 0, 32);
    for (; inputBits_ < bits && position_ < input_.size(); inputBits_ += 8)
        pending_ |= uint64_t{input_[position_++]} << inputBits_;
    const uint64_t value = low_bits(pending_, bits);
    pending_ >>= bits;
    inputBits_ = std::max(inputBits_ - bits, 0);
    return uint32_t(value);
}

// False at the end of the input, where the last bits stay for read_bits().
bool BIT_SERIAL::take_byte(uint8_t &byte)
{
    if (position_ >= input_.size())
        return false;
    pending_ |= uint64_t{input_[position_++]} << inputBits_;
    byte = uint8_t(pending_);
    pending_ >>= 8;
    return true;
}

int BIT_SERIAL::read_bytes(void *data, int bits)
{
    auto *out = static_cast<uint8_t *>(data);
    uint8_t byte = 0;
    int rest = bits;
    for (; rest > 0 && take_byte(byte); rest -= 8)
        if (out)
            *out++ = byte;
    return rest == 0 ? 0 : -1;
}

int BIT_SERIAL::skip_bytes(int bits) { return read_bytes(nullptr, bits); }

int BIT_SERIAL::convert_to_cpp(const char *input_path, const char *array_name)
{
    if (open(input_path) || !array_name)
        return -1;
    return answer(__LINE__, [&] {
        constexpr size_t IN_A_LINE = 16;
        const std::string name = std::string(array_name) + ".cpp";
        std::string text = "//" + name + ": Created by bitserial\n//The bytes of " + input_path +
                           "\n\nuint1\t\t\t\t\t\t" + array_name + "[" + std::to_string(input_.size()) + "]={\n";
        for (size_t i = 1; i <= input_.size(); ++i) {
            text += std::to_string(input_[i - 1]) + (i < input_.size() ? "," : "");
            if (i % IN_A_LINE == 0)
                text += '\n';
        }
        text += "};\n";
        return write_whole_file(name, text);
    });
}
