// An intermediate file taken apart again, without the library's own reader and writer.
//
// take_apart(bytes) knows how many fields of which kind each record has, and what stands in what: text boxes, tables with
// all cells of every row, styles that end before others begin. What does not fit ends in a std::runtime_error that names
// the place.
#pragma once

#include <string>
#include <vector>

namespace icf_file {

struct Picture {
    int width, height, resolution, depth;
    std::string colours; // blue, green and red of each value
    std::string rows;    // their bytes, without runs
};

struct File {
    // As people see it: "/" ends a line and "\n" a paragraph, "~" is a hyphen that divides a word, "\t" a tab. "{" and
    // "}" are around frames, "[" and "]" around cells; a picture is "#".
    std::string text;
    std::vector<std::vector<std::string>> records; // without pixels: the tag, then the fields
    std::vector<Picture> pictures;

    // The first record with that tag, its fields with a blank between them.
    std::string record(const std::string &tag) const;
};

File take_apart(const std::string &bytes);

} // namespace icf_file
