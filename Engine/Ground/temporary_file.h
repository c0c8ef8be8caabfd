// A name for a temporary file that only this process and its user can open; the file is removed with the object, but not
// with the copy that a forked child has of it.
#pragma once

#include <string>

#include "Platform/forks.h"

class TemporaryFile {
public:
    // The empty file is made in the folder for temporary files; name() is empty when that fails.
    explicit TemporaryFile(const char *prefix, const char *extension = "");
    ~TemporaryFile();
    TemporaryFile(const TemporaryFile &) = delete;
    TemporaryFile &operator=(const TemporaryFile &) = delete;

    const std::string &name() const { return name_; }

private:
    std::string name_;
    const platform::Maker maker_;
};

// The same for a folder, with whatever lies in it then.
class TemporaryFolder {
public:
    explicit TemporaryFolder(const char *prefix);
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder &) = delete;
    TemporaryFolder &operator=(const TemporaryFolder &) = delete;

    const std::string &name() const { return name_; } // empty when it could not be made

private:
    std::string name_;
    const platform::Maker maker_;
};
