// The small recognition engine that reads test lines. It is loaded by the first reading and kept until
// ImgTestEngineFree; without it nothing is read.
#pragma once

#include "img.h"

struct Reading {
    int letters = 0;
    int doubt = 0; // summed over the letters

    int per_letter() const { return letters ? doubt / letters : 0; }
};

// Reads the zones of a 1-bit image; one reading runs at a time. False when the engine is missing or fails.
bool read_line(CImage &line, Reading &reading);

// The character set that the zones to read name; recognition has the other bits.
constexpr uint32_t LINE_TEST_CHARSET = 0x80000000;
