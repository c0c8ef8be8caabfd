// Model files without their lists of words, which fill nine tenths of them.
#pragma once

#include <vector>

namespace reading {

// The same file where it is none that this knows how to read.
std::vector<char> without_word_lists(const std::vector<char> &model);

} // namespace reading
