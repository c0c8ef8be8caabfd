// Reads lines of bytes in which repeats are packed. PackBitsLine of kernels.h writes them.
//
// A control byte up to 127 is followed by one more bytes than it says; from 129 on by a byte that stands for
// 257 - control; 128 means nothing. Every line begins with a control byte.
#pragma once

#include <memory>
#include <vector>

#include "qvkit/codecs.h"

class PackBitsDecoder {
public:
    // lowFirst: the lowest bit of a byte comes first.
    PackBitsDecoder(CODEC_READ read, void *context, bool lowFirst);

    // False when the data ends before the line does.
    bool line(uint8_t *out, size_t length);
    // The data goes on elsewhere.
    void restart();

private:
    bool whole_group();

    CODEC_READ read_;
    void *context_;
    const bool lowFirst_;
    bool ended_ = false;
    std::unique_ptr<uint8_t[]> input_;
    std::vector<uint8_t> line_;
    const uint8_t *next_, *end_;
};
