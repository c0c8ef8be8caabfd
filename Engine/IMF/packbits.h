// Reads lines of bytes in which repeats are packed. PackBitsLine of kernels.h writes them.
//
// A control byte up to 127 is followed by one more bytes than it says; from 129 on by a byte that stands for
// 257 - control; 128 means nothing. Every line begins with a control byte.
#pragma once

#include <memory>
#include <vector>

#include "codecs.h"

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

    CODEC_READ m_read;
    void *m_context;
    const bool m_lowFirst;
    bool m_ended = false;
    std::unique_ptr<uint8_t[]> m_input;
    std::vector<uint8_t> m_line;
    const uint8_t *m_next, *m_end;
};
