// Letters and numbers of settings, names and commands.
//
// They mean the same whatever locale the host has set: only A to Z have two cases, and "." parts the decimals. The C
// library's own functions go by the locale: under German settings "0.5" is 0, under Turkish ones "info" is not INFO.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace ascii {

constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }
constexpr char upper(char c) { return c >= 'a' && c <= 'z' ? char(c - ('a' - 'A')) : c; }

// Equal but for upper and lower case.
inline bool same(std::string_view a, std::string_view b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](char x, char y) { return lower(x) == lower(y); });
}

// The number that the text begins with; `text` moves behind it. False, and the text unmoved, when there is none.
// Integers: decimal, 0x hexadecimal or 0 octal, with a sign; out-of-range numbers give the nearest limit.
bool take_int(const char *&text, int &value);
bool take_unsigned(const char *&text, unsigned &value);
bool take_float(const char *&text, float &value);

// Six digits, always with a point: 0.500000, 123456., 1.50000e+10.
std::string float_text(double value);

} // namespace ascii
