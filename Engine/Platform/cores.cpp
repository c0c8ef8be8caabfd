/*
 * Compares the number of cores that the scheduler lets this process use with the threads running
 * now in the whole system.
 */
#include "Platform/cores.h"

#include <cstdio>
#include <fcntl.h>
#include <sched.h>
#include <unistd.h>

namespace platform {

int usable_cores()
{
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 ? CPU_COUNT(&cores) : 1;
}

bool has_idle_core()
{
    char load[128] = "";
    const int file = open("/proc/loadavg", O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return usable_cores() > 1;
    const ssize_t size = read(file, load, sizeof load - 1);
    close(file);
    int running = 1; // threads of the whole system, with this one
    // The fourth field reads like 2/345; unread, `running` stays 1.
    if (size > 0)
        std::sscanf(load, "%*s %*s %*s %d/", &running);
    return running < usable_cores();
}

} // namespace platform
