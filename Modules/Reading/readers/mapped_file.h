// A file as it lies on the disk: only what is looked at is loaded, and all processes share it.
#pragma once

#include <span>
#include <string>

namespace reading {

class MappedFile {
public:
    explicit MappedFile(const std::string &path); // no bytes when it cannot be read
    ~MappedFile();
    MappedFile(const MappedFile &) = delete;
    MappedFile &operator=(const MappedFile &) = delete;

    std::span<const char> bytes() const { return bytes_; }

private:
    std::span<const char> bytes_;
};

} // namespace reading
