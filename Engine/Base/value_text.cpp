// Words and numbers of parameter texts.

#include "Base/value_text.h"

#include <algorithm>
#include <cctype>
#include <climits>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace value_text {

bool same_word(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](unsigned char x, unsigned char y) {
               return std::tolower(x) == std::tolower(y);
           });
}

bool take_keyword(const char *&text, std::string_view keyword)
{
    if (!same_word({text, strnlen(text, keyword.size())}, keyword))
        return false;
    text += keyword.size();
    return true;
}

namespace {

bool take_number(const char *&text, long long low, long long high, long long &value)
{
    const char *digits = *text == '+' || *text == '-' ? text + 1 : text;
    if (!std::isdigit(static_cast<unsigned char>(*digits)))
        return false;
    char *end = nullptr;
    value = std::clamp(std::strtoll(text, &end, 0), low, high);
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
    char *end = nullptr;
    const float number = std::strtof(text, &end);
    if (end == text || !std::isfinite(number))
        return false;
    value = number;
    text = end;
    return true;
}

char *text_for_caller(const std::string &text)
{
    auto *copy = static_cast<char *>(std::malloc(text.size() + 1));
    if (!copy)
        return const_cast<char *>(STR_SMALL_MEMORY);
    std::memcpy(copy, text.c_str(), text.size() + 1);
    return copy;
}

} // namespace value_text
