// The characters and languages that the library knows, with directories to find them.
//
// characters() -> the one table, made at its first use and never changed.
// index_of_code, index_of_unicode -> place of a character in it; CHR_COUNT when it has none.
//
// Letters that were not read (0x7F7F, U+FFFD) count as the rejected symbol, which hosts may choose; so does the
// symbol that stands for characters which a code set lacks.
#pragma once

#include <array>
#include <atomic>
#include <bitset>
#include <string_view>
#include <vector>

#include "chr.h"

namespace chr {

using CharacterSet = std::bitset<CHR_COUNT>;

enum { MODULE_BITS = 0x7FFE, REPLACEMENT = 0xFFFD, NO_ACCENT = 0x20 };

// For each 16-bit value of a column the first character that has it.
class Directory {
public:
    Directory() : slots_(256, CHR_COUNT) {}

    uint16_t operator[](uint16_t value) const { return slots_[page_[value >> 8] + (value & 0xFF)]; }
    void add(uint16_t value, uint16_t index);

private:
    std::array<uint16_t, 256> page_{}; // where the slots of each high byte begin; 0 is the empty page
    std::vector<uint16_t> slots_;
};

struct Characters {
    Characters();

    std::array<CHRINFO, CHR_COUNT> rows;
    std::array<char16_t, CHR_COUNT> unicode; // once more, close together for texts
    Directory byCode;                        // other forms of a code included
    std::array<Directory, 4> by16;           // by the values of the 16-bit sets
    std::array<CharacterSet, 5> byClass;     // one for each bit of a filter

    std::array<LANGINFO, ZOV_LANGUAGES> languages;
    std::array<CharacterSet, ZOV_LANGUAGES> usable; // with each language
    CharacterSet common;                            // with every language
    CharacterSet financial;
    CharacterSet listedLatin, listedCyrillic; // letters of a script that only some of its languages use

    // Place of the character with just this code, no other form of it.
    uint16_t exact(uint16_t code) const;
    // The recognition modules that can read each character in the enabled languages.
    std::array<uint32_t, CHR_COUNT> modules(const LANG_ENA enabled) const;

private:
    void read_rows();
    void read_languages();
    const uint16_t *codes_of(const char16_t *letters);

    std::vector<std::vector<uint16_t>> lists_;
};

const Characters &characters();

// A character that the table, whose size hosts and stored files rely on, has no room for. It has a code and a Unicode
// value of its own; for all else it counts as one that the table has.
struct Addition {
    uint16_t code;
    char16_t unicode;
    uint16_t like, partner; // codes; the partner is the letter in the other case
};
const Addition *addition_with_code(uint16_t code);
const Addition *addition_with_unicode(char16_t unicode);

inline uint16_t code_of(const CHRINFO &row) { return uint16_t(row.accent << 8 | row.base); }

inline uint16_t Characters::exact(uint16_t code) const
{
    uint16_t index = byCode[code];
    return index < CHR_COUNT && code_of(rows[index]) == code ? index : uint16_t(CHR_COUNT);
}

// Value in a built-in code set, 0 none.
uint16_t value_in(const CHRINFO &row, uint32_t set);

// Characters of the classes in a filter.
CharacterSet of_classes(uint32_t filter);

// Writes the codes of a set as far as they and the closing 0 fit. The size is in bytes.
void write_codes(const CharacterSet &set, uint32_t size, uint16_t *codes);

// Indexes of the symbols in use.
extern std::atomic<uint16_t> rejectedSymbol, missingSymbol;
void reset_symbols();

inline uint16_t index_of_code(uint16_t code)
{
    return code == CHR_REJECTED ? rejectedSymbol.load(std::memory_order_relaxed) : characters().byCode[code];
}

inline uint16_t index_of_unicode(char16_t unicode)
{
    return unicode == REPLACEMENT ? rejectedSymbol.load(std::memory_order_relaxed)
                                  : characters().by16[PREDEF16_UNICODE][unicode];
}

// Accents that look most like an accent, itself first; empty for an unknown one.
std::string_view similar_accents(uint8_t accent);

} // namespace chr
