// A disk that can be full: this program's writes pass here, also those of its modules.
#pragma once

#include <cstdint>
#include <string>
#include <sys/types.h>
#include <vector>

namespace disk {

// From now on there is room for so many more writes that need some. What a file has already can be written again.
void fill_after(int writes);
// There is room again; whether any was missing.
bool empty();

struct Event {
    enum Kind { WRITE, SIZE, WAIT } kind;
    off_t place; // of a write; the new size
    std::string data;
};
// Notes all that happens to files while it is set.
extern std::vector<Event> *recording;

} // namespace disk
