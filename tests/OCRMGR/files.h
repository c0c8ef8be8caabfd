// Small files of the tests.
#pragma once

#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

inline std::string read(const std::string &name)
{
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void write(const std::string &name, const std::string &bytes) { std::ofstream(name, std::ios::binary) << bytes; }

// A folder that goes with its test.
struct Folder {
    std::string name = (std::filesystem::temp_directory_path() / "qvtest_XXXXXX").string();
    Folder() { REQUIRE(mkdtemp(name.data())); }
    ~Folder() { std::filesystem::remove_all(name); }
};
