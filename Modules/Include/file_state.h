// Tells whether a file has changed since somebody looked.
#pragma once

#include <filesystem>
#include <string>
#include <system_error>

// Its time and size; empty where there is no such file, as for files in memory.
inline std::string file_state(const std::string &path)
{
    std::error_code unknown;
    const auto changed = std::filesystem::last_write_time(path, unknown);
    const auto size = unknown ? 0 : std::filesystem::file_size(path, unknown);
    return unknown ? "" : std::to_string(changed.time_since_epoch().count()) + ' ' + std::to_string(size);
}
