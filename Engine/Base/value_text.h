// Reading and writing the small texts of typed parameters: numbers, words and whole arrays.
#pragma once

#include <string>
#include <string_view>

#include "Platform/ascii.h"
#include "qvkit/params.h"

namespace value_text {

using ascii::take_float;
using ascii::take_int;
using ascii::take_unsigned;

constexpr std::string_view BLANKS = " \t\n";

inline bool one_of(char c, std::string_view set) { return c && set.find(c) != set.npos; }

inline const char *skip(const char *text, std::string_view set)
{
    while (one_of(*text, set))
        ++text;
    return text;
}

// The word up to one of `ends` or the end of the text; moves behind it.
inline std::string_view take_word(const char *&text, std::string_view ends)
{
    const char *const start = text;
    while (*text && !one_of(*text, ends))
        ++text;
    return {start, size_t(text - start)};
}

// Moves behind `keyword` when the text begins with it, in any case.
bool take_keyword(const char *&text, std::string_view keyword);

// A text for the caller to free with free_value.
char *text_for_caller(const std::string &text);

bool read_array(const char *text, const ARRAY_FORM &form, unsigned char *array, int size);
std::string write_array(const unsigned char *array, const ARRAY_FORM &form, int size);
// Copies a whole array in, texts with their end; null clears it. `array` has room for size + 3 bytes.
void copy_array(const void *from, const ARRAY_FORM &form, unsigned char *array, int size);
// The element type words that arrays and lists of arrays share.
bool take_element_type(const char *&text, ARRAY_FORM &form);

} // namespace value_text
