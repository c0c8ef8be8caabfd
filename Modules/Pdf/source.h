// The file of a document: opened, and told from others.
#pragma once

#include <cstdint>
#include <string>

#include "zovtypes.h"

// Equal only for the same file in the same state; for a file that had to be copied, when the name is the same.
struct FileState {
    uint64_t device = 0, number = 0;
    int64_t size = 0, changed = 0; // nanoseconds
    std::string copied;

    bool operator==(const FileState &) const = default;
};

// A descriptor of the system's. Files in memory, and those that only the host's file manager knows, are copied.
// -1, with the status in `code`, for a file that cannot be opened.
int open_source(const char *path, ZOVERR &code);
FileState state_of(const char *path);
