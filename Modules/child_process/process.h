// A process group of our own: starting it, asking whether it still runs, ending it.
#pragma once

#include "child_process.h"

namespace child_process {

struct Streams {
    int input, output, messages;
};

// The process, which leads its group; -1 leaves the reason in errno. Bound to the thread, it ends when that does.
pid_t start_group(const Program &program, const Streams &streams, bool bound_to_thread);

bool has_ended(pid_t process);

// Ends the whole group and waits for it. False when nobody knows how the process itself ended.
bool end_group(pid_t process, int *status);

} // namespace child_process
