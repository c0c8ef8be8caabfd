// Texts of 16-bit characters (UTF-16) to UTF-8 and back. What is no character becomes U+FFFD.
#pragma once

#include <string>
#include <string_view>

std::string to_utf8(std::u16string_view wide);
std::u16string from_utf8(std::string_view text);
