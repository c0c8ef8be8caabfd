// The tables of the standards as texts, from which all others are computed at compile time.

#include "IMF/fax_codes.h"

#include <cstddef>

namespace fax {
namespace {

constexpr int OWN_WORDS = 64 + 27; // of one colour: runs of 0 to 63, then 64 to 1728 in steps of 64

constexpr const char *WHITE[OWN_WORDS] = {
    "00110101",  "000111",    "0111",      "1000",      "1011",      "1100",      "1110",      "1111",      "10011",
    "10100",     "00111",     "01000",     "001000",    "000011",    "110100",    "110101",    "101010",    "101011",
    "0100111",   "0001100",   "0001000",   "0010111",   "0000011",   "0000100",   "0101000",   "0101011",   "0010011",
    "0100100",   "0011000",   "00000010",  "00000011",  "00011010",  "00011011",  "00010010",  "00010011",  "00010100",
    "00010101",  "00010110",  "00010111",  "00101000",  "00101001",  "00101010",  "00101011",  "00101100",  "00101101",
    "00000100",  "00000101",  "00001010",  "00001011",  "01010010",  "01010011",  "01010100",  "01010101",  "00100100",
    "00100101",  "01011000",  "01011001",  "01011010",  "01011011",  "01001010",  "01001011",  "00110010",  "00110011",
    "00110100",  "11011",     "10010",     "010111",    "0110111",   "00110110",  "00110111",  "01100100",  "01100101",
    "01101000",  "01100111",  "011001100", "011001101", "011010010", "011010011", "011010100", "011010101", "011010110",
    "011010111", "011011000", "011011001", "011011010", "011011011", "010011000", "010011001", "010011010", "011000",
    "010011011",
};

constexpr const char *BLACK[OWN_WORDS] = {
    "0000110111",
    "010",
    "11",
    "10",
    "011",
    "0011",
    "0010",
    "00011",
    "000101",
    "000100",
    "0000100",
    "0000101",
    "0000111",
    "00000100",
    "00000111",
    "000011000",
    "0000010111",
    "0000011000",
    "0000001000",
    "00001100111",
    "00001101000",
    "00001101100",
    "00000110111",
    "00000101000",
    "00000010111",
    "00000011000",
    "000011001010",
    "000011001011",
    "000011001100",
    "000011001101",
    "000001101000",
    "000001101001",
    "000001101010",
    "000001101011",
    "000011010010",
    "000011010011",
    "000011010100",
    "000011010101",
    "000011010110",
    "000011010111",
    "000001101100",
    "000001101101",
    "000011011010",
    "000011011011",
    "000001010100",
    "000001010101",
    "000001010110",
    "000001010111",
    "000001100100",
    "000001100101",
    "000001010010",
    "000001010011",
    "000000100100",
    "000000110111",
    "000000111000",
    "000000100111",
    "000000101000",
    "000001011000",
    "000001011001",
    "000000101011",
    "000000101100",
    "000001011010",
    "000001100110",
    "000001100111",
    "0000001111",
    "000011001000",
    "000011001001",
    "000001011011",
    "000000110011",
    "000000110100",
    "000000110101",
    "0000001101100",
    "0000001101101",
    "0000001001010",
    "0000001001011",
    "0000001001100",
    "0000001001101",
    "0000001110010",
    "0000001110011",
    "0000001110100",
    "0000001110101",
    "0000001110110",
    "0000001110111",
    "0000001010010",
    "0000001010011",
    "0000001010100",
    "0000001010101",
    "0000001011010",
    "0000001011011",
    "0000001100100",
    "0000001100101",
};

constexpr const char *BOTH[MAKE_UPS - 27] = {
    // 1792 to 2560
    "00000001000",  "00000001100",  "00000001101",  "000000010010", "000000010011", "000000010100", "000000010101",
    "000000010110", "000000010111", "000000011100", "000000011101", "000000011110", "000000011111",
};

constexpr int LINE_END_ZEROS = 11;

constexpr CodeWord parse(const char *text)
{
    CodeWord word = {0, 0};
    for (; *text; ++text, ++word.length)
        word.code = uint16_t(word.code << 1 | (*text - '0'));
    return word;
}

constexpr RunWords words_of(const char *const (&own)[OWN_WORDS])
{
    RunWords words = {};
    for (int i = 0; i < 64 + MAKE_UPS; ++i)
        words.word[i] = parse(i < OWN_WORDS ? own[i] : BOTH[i - OWN_WORDS]);
    return words;
}

constexpr void enter(RunTable &table, CodeWord word, RunCode meaning)
{
    const int below = LONGEST_RUN_CODE - word.length;
    for (int rest = 0; rest < 1 << below; ++rest)
        table.all[(word.code << below) + rest] = meaning;
}

constexpr RunTable table_of(const RunWords &words)
{
    RunTable table = {};
    for (RunCode &code : table.all)
        code = {BadCode, 1};
    for (int i = 0; i < 64 + MAKE_UPS; ++i)
        enter(table, words.word[i], {int16_t(i < 64 ? i : (i - 63) * 64), words.word[i].length});
    enter(table, {0, LINE_END_ZEROS}, {LineEnd, LINE_END_ZEROS});
    enter(table, UNCOMPRESSED_WORD, {Uncompressed, UNCOMPRESSED_WORD.length});
    for (int i = 0; i < 256; ++i) {
        const RunCode code = table.all[i << (LONGEST_RUN_CODE - 8)];
        table.first[i] = code.run >= 0 && code.length <= 8 ? code : RunCode{LongerCode, 0};
    }
    return table;
}

constexpr std::array<RunPair, 1 << PAIR_BITS> pairs(const RunTable &whites, const RunTable &blacks)
{
    std::array<RunPair, 1 << PAIR_BITS> table = {};
    for (int bits = 0; bits < 1 << PAIR_BITS; ++bits) {
        const RunCode white = whites.first[bits >> (PAIR_BITS - 8)];
        if (white.run <= 0 || white.run >= 64)
            continue;
        const RunCode black = blacks.first[(bits << white.length >> (PAIR_BITS - 8)) & 255];
        if (black.run > 0 && black.run < 64 && white.length + black.length <= PAIR_BITS)
            table[std::size_t(bits)] = {uint8_t(white.run), uint8_t(black.run), uint16_t(white.length + black.length)};
    }
    return table;
}

constexpr std::array<ModeCode, 1 << LONGEST_MODE> modes()
{
    std::array<ModeCode, 1 << LONGEST_MODE> table = {};
    auto enterMode = [&](CodeWord word, ModeCode meaning) {
        const int below = LONGEST_MODE - word.length;
        for (int rest = 0; rest < 1 << below; ++rest)
            table[(word.code << below) + rest] = meaning;
    };
    table[0] = {0, 7, Other}; // a line end, or nothing that exists
    enterMode({1, 7}, {0, 7, Extension});
    enterMode(PASS_WORD, {0, 4, Pass});
    enterMode(HORIZONTAL_WORD, {0, 3, Horizontal});
    for (int i = 0; i < 7; ++i)
        enterMode(VERTICAL_WORDS[i], {int8_t(i - 3), uint8_t(VERTICAL_WORDS[i].length), Vertical});
    return table;
}

} // namespace

constexpr RunWords WHITE_WORDS = words_of(WHITE), BLACK_WORDS = words_of(BLACK);
const RunWords WhiteWords = WHITE_WORDS, BlackWords = BLACK_WORDS;
constexpr RunTable WHITE_TABLE = table_of(WHITE_WORDS), BLACK_TABLE = table_of(BLACK_WORDS);
const RunTable WhiteTable = WHITE_TABLE, BlackTable = BLACK_TABLE;
const std::array<RunPair, 1 << PAIR_BITS> PAIR_TABLE = pairs(WHITE_TABLE, BLACK_TABLE);
const std::array<ModeCode, 1 << LONGEST_MODE> MODE_TABLE = modes();

} // namespace fax
