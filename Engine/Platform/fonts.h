// The fonts that are installed.
#pragma once

#include <string>
#include <vector>

namespace platform {

struct FontWish {
    const char *family; // or "serif", "sans-serif", "monospace"; null any
    char32_t character; // that the font must have; 0 any
    bool bold, italic;
};

bool has_font(const char *family, char32_t character);
// Family of the font that fits best; empty when none is installed.
std::string best_font(const FontWish &wish);

// Full paths of all TrueType files.
std::vector<std::string> truetype_files();

} // namespace platform
