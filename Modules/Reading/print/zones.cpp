#include "print/zones.h"

#include <algorithm>
#include <string_view>

namespace reading {

bool is_limited(const std::string &allowed)
{
    constexpr std::string_view COMMON = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    return !allowed.empty() &&
           std::any_of(COMMON.begin(), COMMON.end(), [&](char c) { return allowed.find(c) == allowed.npos; });
}

bool allows_signs(const std::string &allowed) { return allowed.empty() || allowed.find("\u2022") != allowed.npos; }

} // namespace reading
