// Code sets defined by text files beside the library.
//
// A header line "set 3: Name of the set  Description     " starts a copy of a built-in set (1 to 9, then ":" and
// on); lines that begin with a space change single bytes:
//
//    128: U 20AC        the character with this Unicode value
//    129: S 6 185       what byte 185 stands for in a built-in set
//    130: [e']          an internal code: base character, accent
//    131: -             nothing
#pragma once

#include <string_view>

#include "CHR/code_sets.h"

namespace chr {

struct SetDefinition {
    CODEPAGEINFO info;
    std::array<uint16_t, CHR_COUNT> codes;
};

class SetFileReader {
public:
    explicit SetFileReader(std::string_view text, size_t position = 0) : text_(text), position_(position) {}

    enum Found { End, Valid, Invalid };
    Found next(SetDefinition &definition);

private:
    std::string_view line();

    std::string_view text_;
    size_t position_;
};

} // namespace chr
