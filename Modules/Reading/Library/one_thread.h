// Keeps the recognition library's own threads off, which gain nothing on top of ours.
#pragma once

#include <omp.h>

namespace reading {

// From now on the calling thread does all that the library would divide among threads; a thread count of 1 would not do.
inline void work_alone() { omp_set_max_active_levels(0); }

} // namespace reading
