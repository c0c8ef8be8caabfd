// A folder of its own with the file manager started, and the media that tests run on.
#pragma once

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <string>

#include "fm.h"

struct Media {
    std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("qv-fm-" + std::to_string(std::random_device()()));

    Media()
    {
        std::filesystem::create_directories(path);
        CHECK(FMInit() == FM_OK);
        CFMStorage file;
        REQUIRE(file.Open((*this / "x.stg|").c_str(), FM_CREATE | FM_READ_WRITE) == FM_OK);
    }
    ~Media()
    {
        CHECK(FMQuit() == FM_OK);
        std::filesystem::remove_all(path);
    }
    std::string operator/(const std::string &name) const { return path / name; }

    // The name of a stream on each medium.
    std::string stream(int medium, const std::string &name) const
    {
        return medium == FM_PLAIN ? *this / name : medium == FM_COMPOUND ? *this / ("x.stg|" + name) : "*" + name;
    }

    void write(const std::string &name, const std::string &text) const
    {
        CFMStream stream(name.c_str(), FM_CREATE | FM_READ_WRITE);
        uint32_t written = 0;
        CHECK(stream.Write(text.data(), uint32_t(text.size()), written) == FM_OK);
        CHECK(written == text.size());
        CHECK(stream.Close() == FM_OK);
    }

    std::string read(const std::string &name) const
    {
        CFMStream stream(name.c_str(), FM_READ);
        uint32_t size = 0, done = 0;
        if (stream.GetStreamSize(size) != FM_OK)
            return "(none)";
        std::string text(size, 0);
        CHECK(stream.Read(text.data(), size, done) == FM_OK);
        CHECK(done == size);
        return text;
    }
};

inline std::string file_text(const std::string &name)
{
    std::ifstream file(name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}
