// For whoever works on the corrections: a program that defines these functions and exports them is asked before each correction
// whether it may run, and is told what it left (bench/letter_corrections.cpp prints it). In all other programs they are null.
//
// They are called by the threads that read. A correction has the name of its function.
#pragma once

#include <string_view>

#include "corrections.h"

namespace reading {

[[gnu::weak]] QV_EXPORT bool correction_runs(std::string_view name);
[[gnu::weak]] QV_EXPORT void correction_ran(std::string_view name, const std::vector<PlacedLetter> &before,
                                            const LineRead &);
[[gnu::weak]] QV_EXPORT void correction_ran(std::string_view name, const std::vector<ReadZone> &before,
                                            const std::vector<ReadZone> &after);

} // namespace reading
