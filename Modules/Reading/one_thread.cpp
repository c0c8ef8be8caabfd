// The library divides every step of its networks among threads. Kept to one thread by its settings, the OpenMP runtime
// still makes a team of one for each step and wakes it with a system call, which is a sixth of the time to read a page.
// The library calls the runtime through the dynamic linker, which finds the functions here first: for a thread that
// works alone they do no more than the work. Should the library come with another runtime, all that is lost is time.
#include "one_thread.h"

#include <dlfcn.h>
#include <omp.h>

#include "engine_abi.h"

namespace {

thread_local bool alone = false;
thread_local unsigned section = 0, sections = 0; // of the work in hand: the last one given out, and how many

template <class Function>
Function runtime(Function, const char *name)
{
    return reinterpret_cast<Function>(dlsym(RTLD_NEXT, name));
}

} // namespace

namespace reading {

void work_alone()
{
    omp_set_max_active_levels(0); // keeps any runtime to one thread; a thread count of 1 does not
    alone = true;
}

} // namespace reading

extern "C" {

QV_EXPORT void GOMP_parallel(void (*work)(void *), void *data, unsigned threads, unsigned flags)
{
    static const auto team = runtime(&GOMP_parallel, "GOMP_parallel");
    alone ? work(data) : team(work, data, threads, flags);
}

QV_EXPORT void GOMP_parallel_sections(void (*work)(void *), void *data, unsigned threads, unsigned count,
                                      unsigned flags)
{
    static const auto team = runtime(&GOMP_parallel_sections, "GOMP_parallel_sections");
    if (!alone)
        return team(work, data, threads, count, flags);
    const unsigned outerSection = section, outerSections = sections;
    section = 0;
    sections = count;
    work(data);
    section = outerSection;
    sections = outerSections;
}

QV_EXPORT unsigned GOMP_sections_next()
{
    static const auto next = runtime(&GOMP_sections_next, "GOMP_sections_next");
    if (!alone)
        return next();
    return section < sections ? ++section : 0;
}

QV_EXPORT void GOMP_sections_end_nowait()
{
    static const auto end = runtime(&GOMP_sections_end_nowait, "GOMP_sections_end_nowait");
    if (!alone)
        end();
}

} // extern "C"
