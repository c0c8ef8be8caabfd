// The records that result files and intermediate files are made of: ESC GS, a tag of three characters, fields, RS.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

#include "atm.h"

class Records {
public:
    void begin(const char *tag) { ((bytes_ += ATM_ESC) += ATM_GS) += tag; }
    void end() { bytes_ += ATM_RS; }

    // Fields; a text must not hold control bytes.
    void text(std::string_view value) { (bytes_ += value) += ATM_US; }
    void number(int value) { text(std::to_string(value)); }
    void hex8(unsigned value) { hex(value, 2); }
    void hex16(unsigned value) { hex(value, 4); }

    void empty(const char *tag) { numbers(tag, {}); }
    void numbers(const char *tag, std::initializer_list<int> values)
    {
        begin(tag);
        for (int value : values)
            number(value);
        end();
    }

    // As they are, without a separator.
    void raw(std::string_view bytes) { bytes_ += bytes; }
    void raw_hex(std::string_view bytes)
    {
        const size_t start = bytes_.size();
        bytes_.resize(start + 2 * bytes.size());
        char *to = bytes_.data() + start;
        for (const char c : bytes) {
            const auto byte = static_cast<unsigned char>(c);
            *to++ = DIGITS[byte >> 4];
            *to++ = DIGITS[byte & 15];
        }
    }

    size_t size() const { return bytes_.size(); }
    std::string take() { return std::exchange(bytes_, {}); }

private:
    static constexpr char DIGITS[] = "0123456789ABCDEF";

    void digits(unsigned value, int count)
    {
        while (count--)
            bytes_ += DIGITS[value >> (4 * count) & 15];
    }
    void hex(unsigned value, int count)
    {
        digits(value, count);
        bytes_ += ATM_US;
    }

    std::string bytes_;
};
