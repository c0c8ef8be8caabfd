#include "free_memory.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>

namespace {

// Of a file that holds one number, or one behind each name. Where there is none, nothing limits.
uint64_t number_in(const std::string &file, const std::string &name = "")
{
    std::ifstream stream(file);
    std::string word;
    while (!name.empty() && stream >> word && word != name) {}
    uint64_t number = 0;
    return stream >> number ? number : UINT64_MAX;
}

// Where the system tells what a group of processes may have and has.
struct Names {
    std::string root, limit, usage, files; // the last without "active_file"
};

// What was read from files counts as used, and goes when its room is needed.
uint64_t free_in_group(const std::string &folder, const Names &names)
{
    const uint64_t most = number_in(folder + names.limit), used = number_in(folder + names.usage);
    if (most == UINT64_MAX || used == UINT64_MAX)
        return UINT64_MAX;
    uint64_t files = 0;
    for (const char *const kind : {"active_file", "inactive_file"})
        if (const uint64_t bytes = number_in(folder + "memory.stat", names.files + kind); bytes != UINT64_MAX)
            files += bytes;
    const uint64_t held = used - std::min(used, files);
    return most - std::min(most, held);
}

// A container is a group, and may lie in others.
uint64_t free_in_container()
{
    const Names first{"/sys/fs/cgroup/memory", "memory.limit_in_bytes", "memory.usage_in_bytes", "total_"},
        second{"/sys/fs/cgroup", "memory.max", "memory.current", ""};
    uint64_t least = UINT64_MAX;
    std::ifstream groups(
        "/proc/self/cgroup"); // each line is number:what is limited:path; nothing in the second version
    for (std::string group; std::getline(groups, group);) {
        const size_t limited = group.find(':') + 1, path = group.find(':', limited) + 1;
        const std::string what = group.substr(limited, path - limited - 1);
        if (!what.empty() && what != "memory")
            continue;
        const Names &names = what.empty() ? second : first;
        for (std::filesystem::path part = group.substr(path);; part = part.parent_path()) {
            least = std::min(least, free_in_group(names.root + part.string() + "/", names));
            if (!part.has_relative_path())
                break;
        }
    }
    return least;
}

} // namespace

uint64_t free_memory()
{
    const uint64_t kilobytes = number_in("/proc/meminfo", "MemAvailable:");
    return std::min(kilobytes == UINT64_MAX ? kilobytes : kilobytes * 1024, free_in_container());
}
