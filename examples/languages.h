#pragma once

#include <string>

// Has pages read in the languages of a list, such as "german,english". False when it names none, or one that the
// library does not know; the user has been told then.
bool choose_languages(const std::string &names);
