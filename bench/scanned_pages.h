// The scanned pages that several benches measure on: the files and folders named on the command line, or else tests/Pages/set.
// Ends the program, saying so, when there are none.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

namespace bench {

// `first`: which argument names the first of them.
inline std::vector<std::filesystem::path> scanned_pages(int count, char **arguments, int first = 1)
{
    namespace fs = std::filesystem;
    std::vector<fs::path> pages, given(arguments + std::min(first, count), arguments + count);
    if (given.empty())
        given.push_back(QV_TESTS "/Pages/set");
    for (const fs::path &path : given) {
        if (!fs::is_directory(path)) {
            pages.push_back(path);
            continue;
        }
        const size_t before = pages.size();
        for (const auto &entry : fs::directory_iterator(path))
            if (const std::string type = entry.path().extension(); type == ".tif" || type == ".png" || type == ".jpg")
                pages.push_back(entry.path());
        std::sort(pages.begin() + ptrdiff_t(before), pages.end());
    }
    if (pages.empty() || !std::all_of(pages.begin(), pages.end(), [](const fs::path &p) { return fs::exists(p); })) {
        std::fprintf(stderr, "This bench wants scanned pages (.tif, .png, .jpg), or folders that hold some.\n");
        std::exit(2);
    }
    return pages;
}

} // namespace bench
