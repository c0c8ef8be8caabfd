// A folder among the temporary files for what only this process works on. Whoever holds it keeps it; the last one removes it
// with all that lies in it.
//
// A process that is killed leaves its folder behind. The next one that needs such a folder removes it: the folders of living
// processes are locked.
#pragma once

#include <memory>
#include <string>

#include "Platform/descriptor.h"

namespace platform {

class PrivateFolder {
public:
    // That of this process. Null when none can be made (errno).
    static std::shared_ptr<PrivateFolder> hold();
    ~PrivateFolder();
    PrivateFolder(const PrivateFolder &) = delete;
    PrivateFolder &operator=(const PrivateFolder &) = delete;

    const std::string &path() const { return path_; } // ends in "/"

private:
    PrivateFolder() = default;
    bool make(const std::string &place);

    std::string path_;
    LastingDescriptor lock_;
    const Maker maker_{};
};

} // namespace platform
