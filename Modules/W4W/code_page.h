// The code set that the library writes documents in, as long as a conversion lasts.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "zovtypes.h"

// What each byte stands for.
class CodePage {
public:
    struct Character {
        uint16_t code = 0; // internal
        char16_t unicode = 0;
    };

    CodePage();
    const Character &operator[](uint8_t byte) const { return characters_[byte]; }

private:
    std::array<Character, 256> characters_{};
};

// Writes a text in that code set, with the line ends that belong to it. How many characters the set lacks is the detail of
// the last error then.
ZOVERR write_in_code_page(const char *file, std::string_view utf8);
