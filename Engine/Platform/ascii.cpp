// Numbers as texts that no locale changes.
#include "Platform/ascii.h"

#include <charconv>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace ascii {
namespace {

bool take_number(const char *&text, long long low, long long high, long long &value)
{
    const char *digits = *text == '+' || *text == '-' ? text + 1 : text;
    if (*digits < '0' || *digits > '9')
        return false;
    char *end = nullptr;
    value = std::clamp(std::strtoll(text, &end, 0), low, high); // whole numbers are the same in all locales
    text = end;
    return true;
}

} // namespace

bool take_int(const char *&text, int &value)
{
    long long number = 0;
    if (!take_number(text, INT_MIN, INT_MAX, number))
        return false;
    value = int(number);
    return true;
}

bool take_unsigned(const char *&text, unsigned &value)
{
    long long number = 0;
    if (!take_number(text, INT_MIN, UINT_MAX, number))
        return false;
    value = unsigned(number);
    return true;
}

bool take_float(const char *&text, float &value)
{
    const char *start = *text == '+' ? text + 1 : text;
    const char *end = start + std::strspn(start, "+-.0123456789eE");
    double number = 0;
    const auto [rest, error] = std::from_chars(start, end, number);
    if (error != std::errc() || !std::isfinite(float(number)))
        return false;
    value = float(number);
    text = rest;
    return true;
}

std::string float_text(double value)
{
    constexpr int DIGITS = 6;
    char text[64] = {}; // to_chars writes no end
    char *end = std::to_chars(text, std::end(text), value, std::chars_format::scientific, DIGITS - 1).ptr;
    if (!std::isfinite(value))
        return {text, end};
    const int exponent = std::atoi(std::find(text, end, 'e') + 1);
    if (exponent < -4 || exponent >= DIGITS)
        return {text, end};
    const int decimals = DIGITS - 1 - exponent;
    end = std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr;
    return std::string(text, end) + (decimals ? "" : ".");
}

} // namespace ascii
