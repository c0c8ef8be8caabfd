// Names as parts of addresses.
#pragma once

#include <cstdio>
#include <cstring>
#include <string>

// `kept` beside letters, digits and "-._~".
inline std::string address_of(const std::string &name, const char *kept = "")
{
    std::string address;
    for (const char c : name) {
        const bool plain = (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') ||
                           (c && (std::strchr("-._~", c) || std::strchr(kept, c)));
        char code[4];
        std::snprintf(code, sizeof(code), "%%%02X", unsigned(uint8_t(c)));
        address += plain ? std::string(1, c) : code;
    }
    return address;
}
