// printf with a format of 16-bit characters, where %s and %c take 16-bit texts and characters; %hs and %hc take narrow
// ones in UTF-8.
#pragma once

#include <cstdarg>
#include <string>

std::u16string format_wide(const char16_t *format, va_list values);
