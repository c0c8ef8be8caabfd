// The code words of fax machines (Groups 3 and 4), for writing and as tables for reading.
//
// Reading: the next bits index a table that answers what the code there means and how long it is. Most codes are short,
// so each colour has a small table for the first 8 bits, which stays in the cache, and a complete one for the rest.
#pragma once

#include <array>
#include <cstdint>

namespace fax {

// A code word to write; `length` bits, the last one in bit 0.
struct CodeWord {
    uint16_t code;
    uint16_t length;
};

// Runs of 0 to 63 pixels, then of 64, 128, ... 2560.
constexpr int MAKE_UPS = 40;
struct RunWords {
    std::array<CodeWord, 64 + MAKE_UPS> word;
};
extern const RunWords WhiteWords, BlackWords;

// What the next bits mean. Runs of 64 and more are followed by another run of the same colour.
struct RunCode {
    int16_t run; // or one of the marks below
    uint16_t length;
};
enum RunMark : int16_t {
    LongerCode = -1, // only in the small tables: look into the large one
    BadCode = -2,
    LineEnd = -3, // eleven zeros or more
    Uncompressed = -4
};

constexpr int LONGEST_RUN_CODE = 13;
struct RunTable {
    RunCode first[256];
    RunCode all[1 << LONGEST_RUN_CODE];
};
extern const RunTable WhiteTable, BlackTable;

// A white run and the black one behind it, neither empty, where both codes fit into the bits of the index; else the
// length is 0. In print most runs are this short.
struct RunPair {
    uint8_t white, black;
    uint16_t length;
};
constexpr int PAIR_BITS = 12;
extern const std::array<RunPair, 1 << PAIR_BITS> PAIR_TABLE;

// Two-dimensional modes, in 7 bits.
enum Mode : uint8_t { Vertical, Horizontal, Pass, Extension, Other };
struct ModeCode {
    int8_t offset; // of the vertical modes
    uint8_t length;
    Mode mode;
};
constexpr int LONGEST_MODE = 7;
extern const std::array<ModeCode, 1 << LONGEST_MODE> MODE_TABLE;

// What follows is not coded. In one dimension, and the short form in two.
constexpr CodeWord UNCOMPRESSED_WORD = {15, 12}, SHORT_UNCOMPRESSED_WORD = {15, 10};
constexpr CodeWord PASS_WORD = {1, 4}, HORIZONTAL_WORD = {1, 3};
constexpr CodeWord VERTICAL_WORDS[7] = {{2, 7}, {2, 6}, {2, 3}, {1, 1}, {3, 3}, {3, 6}, {3, 7}}; // -3 to 3

} // namespace fax
