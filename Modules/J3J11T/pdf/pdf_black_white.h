// JBIG2 as PDF files hold it: a black-and-white picture without loss, about half as large as a fax.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

// Codes bits one by one, each by what was found in the same surroundings before.
class BitCoder {
public:
    void add(unsigned context, unsigned bit);
    // The same as so many bits of 0 in context 0, in a few steps.
    void add_white(uint32_t count);
    std::vector<uint8_t> end();

private:
    void renormalize();
    void byte_out();

    uint32_t code_ = 0, interval_ = 0x8000;
    int room_ = 12;
    std::vector<uint8_t> bytes_{0}; // one before the first, for what is carried over
    std::array<uint8_t, 1 << 16> states_{}, likely_{};
};

class Jbig2Picture {
public:
    Jbig2Picture(int width, int height);
    // The next line; a set bit is black.
    void add(const uint8_t *line);
    std::vector<uint8_t> end();

private:
    const int width_, height_;
    std::vector<uint8_t> line_, above_, second_; // above that
    BitCoder coder_;
};
