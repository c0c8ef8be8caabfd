// Settings of the spell module that its other files ask for.
#pragma once

#include <string>

namespace spell {

std::string user_dictionary_setting(); // file name
std::string user_section_setting();

} // namespace spell
