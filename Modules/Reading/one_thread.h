// Keeps the recognition library's own threads off.
#pragma once

namespace reading {

// From now on the calling thread does all that the library would divide among threads.
void work_alone();

} // namespace reading
