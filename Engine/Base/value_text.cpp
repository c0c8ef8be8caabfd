// Keywords and texts handed out.

#include "Base/value_text.h"

#include <cstdlib>
#include <cstring>

namespace value_text {

bool take_keyword(const char *&text, std::string_view keyword)
{
    if (!ascii::same({text, strnlen(text, keyword.size())}, keyword))
        return false;
    text += keyword.size();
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
