// A folder that goes with the test.
#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdlib.h>
#include <string>

struct Folder {
    std::filesystem::path path;

    Folder()
    {
        // mkdtemp overwrites the six X's in place, so the template must be a writable string of
        // its own.
        std::string name = (std::filesystem::temp_directory_path() / "qvkit-XXXXXX").string();
        path = mkdtemp(name.data());
    }
    ~Folder() { std::filesystem::remove_all(path); }
    // A copy would hold the same path, and the first destructor to run would remove the folder
    // under the other.
    Folder(const Folder &) = delete;
    Folder &operator=(const Folder &) = delete;
    std::string operator/(const char *name) const { return (path / name).string(); }
    // Counts direct entries, subfolders included, without descending into them.
    auto files() const { return std::distance(std::filesystem::directory_iterator(path), {}); }
};

inline std::string content_of(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(stream), {});
}
