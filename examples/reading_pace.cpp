#include "reading_pace.h"

#include <algorithm>
#include <sched.h>

#include "free_memory.h"
#include "zovapi.h"

namespace {

size_t usable_cores()
{
    cpu_set_t cores;
    return sched_getaffinity(0, sizeof cores, &cores) == 0 ? size_t(CPU_COUNT(&cores)) : 1;
}

// What a process needs, with all that it runs, for pages like the first one.
uint64_t memory_for_pages(const char *file)
{
    constexpr uint64_t ALWAYS = 60 << 20, FOR_PIXEL = 5; // bytes
    IMG_INFO page{};
    int32_t format = 0, paletted = 0;
    ZovGetImgFilePageInfo(file, 0, &page, &format, &paletted);
    return ALWAYS + FOR_PIXEL * uint64_t(page.width) * uint64_t(page.height);
}

} // namespace

ReadingPace pace_for(const char *file, int pages)
{
    constexpr int LONG = 12;                             // pages; fewer are read before a further process has begun
    constexpr size_t CORES_BUSY = 2, MOST_PROCESSES = 4; // the first by a process
    if (pages == 1)
        return {1, 0};
    const uint64_t room = free_memory(), need = memory_for_pages(file);
    if (room < need + need / 2)
        return {1, 0};
    const size_t processes =
        pages < LONG ? 1 : std::min({usable_cores() / CORES_BUSY, size_t(room / need), MOST_PROCESSES});
    return processes < 2 ? ReadingPace{1, 3} : ReadingPace{processes, 2};
}
