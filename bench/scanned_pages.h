// The scanned pages that several benches measure on. They lie in a folder beside the checkout; ends the program, saying so,
// when there are none.
#pragma once

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <system_error>
#include <vector>

namespace bench {

inline std::vector<std::filesystem::path> scanned_pages(const std::filesystem::path &folder = QV_SHARED_PAGES)
{
    std::vector<std::filesystem::path> pages;
    std::error_code missing;
    for (const auto &entry : std::filesystem::directory_iterator(folder, missing))
        if (const std::string type = entry.path().extension(); type == ".tif" || type == ".png" || type == ".jpg")
            pages.push_back(entry.path());
    if (pages.empty()) {
        std::fprintf(stderr, "This bench wants scanned pages (.tif, .png, .jpg) in %s.\n", folder.c_str());
        std::exit(2);
    }
    std::sort(pages.begin(), pages.end());
    return pages;
}

} // namespace bench
