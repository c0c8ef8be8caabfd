// A result file taken apart again, without the library's own reader and writer.
//
// take_apart(bytes) follows the format record by record. It insists on what every page must keep: the records in
// their order, style and size announced before the letter that has them, a space before every later word. What does
// not fit ends in a std::runtime_error that names the place.
#pragma once

#include <array>
#include <string>
#include <vector>

namespace result_file {

struct Letter {
    std::array<unsigned char, 36> bytes;
    bool divides; // a hyphen that goes when the word is joined
    int word(int offset) const { return bytes[size_t(offset)] | bytes[size_t(offset) + 1] << 8; }
};

struct Line {
    std::vector<Letter> letters;
    std::vector<int> tab; // position and kind
};

struct Paragraph {
    std::vector<int> layout, font;
    std::vector<Line> lines;
};

struct Cell {
    int width;
    std::vector<Paragraph> paragraphs;
};

struct Row {
    int height;
    std::vector<Cell> cells;
};

struct Zone {
    std::vector<int> header;
    std::vector<Paragraph> paragraphs; // of a text zone
    std::vector<Row> rows;             // of a table
};

struct Page {
    std::vector<std::string> header;
    std::vector<Zone> zones;
};

std::vector<Page> take_apart(const std::string &bytes);

} // namespace result_file
