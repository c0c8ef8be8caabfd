// Reads pictures with the program ocrad, which tells letters by the features of their outline. Its licence (GPL) lets it
// be run, not linked.
#pragma once

#include "readers/reader.h"

namespace glimmrok {

inline constexpr reading::Manner PROGRAM{RM_GLK, 20, false, false, false, 100, 1};

bool has_program();
std::unique_ptr<reading::Reader> program_reader();

} // namespace glimmrok
