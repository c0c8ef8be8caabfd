#include "print/zones.h"

#include <algorithm>
#include <string_view>

namespace reading {

bool lacks_any_of(const std::string &allowed, std::string_view characters)
{
    return !allowed.empty() &&
           std::any_of(characters.begin(), characters.end(), [&](char c) { return allowed.find(c) == allowed.npos; });
}

bool is_limited(const std::string &allowed)
{
    return lacks_any_of(allowed, LETTERS_AND_DIGITS) || lacks_any_of(allowed, ".,");
}

bool allows_signs(const std::string &allowed) { return allowed.empty() || allowed.find("\u2022") != allowed.npos; }

} // namespace reading
