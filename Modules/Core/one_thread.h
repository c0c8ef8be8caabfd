// Keeps the recognition library's own threads off.
#pragma once

namespace core {

// From now on the calling thread does all that the library would divide among threads.
void work_alone();

} // namespace core
