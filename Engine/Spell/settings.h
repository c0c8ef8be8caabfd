// Settings of the spell module that its other files ask for.
#pragma once

#include <string>

#include "zovtypes.h"

namespace spell {

std::string user_dictionary_setting(); // file name
std::string user_section_setting();
void set_current_context(uint16_t handle);
LPCALLBACKFN progress_callback();

// Words corrected by the last pass over a page.
struct CorrectionCounts {
    uint32_t alternatives = 0, confusions = 0, wildcards = 0;
};
void set_correction_counts(const CorrectionCounts &counts);
CorrectionCounts correction_counts();

} // namespace spell
