// Names of elements inside compound files: UTF-16 there, UTF-8 here.
#pragma once

#include <string>
#include <string_view>

// Both keep what is no proper text, so that every name that a foreign file holds can be given back to it.
std::u16string AnsiToWide(std::string_view text);
std::string WideToAnsi(std::u16string_view text);

// "*" and "?" in the name and, apart from it, in what follows its first dot: "*" finds names without a dot, "*.*" all.
// Letters of A to Z may differ in case.
bool MatchName(std::string_view name, std::string_view pattern);
