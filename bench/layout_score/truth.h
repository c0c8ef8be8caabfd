// What stands on a page, as pdftotext tells it.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

struct Edges {
    double left, top, right, bottom;
};
struct Word {
    Edges box;
    std::string text;
};
struct Line {
    Edges box;
    std::vector<Word> words;
    int block;
    bool number = false;
};
struct Truth {
    std::vector<Line> lines;
    std::vector<int> column; // for each block: the blocks of one column share a number, -1 for what is no prose
    std::vector<bool> cell;  // for each line: no prose, with others like it on the same row, or a title with its page
};

Truth read_truth(const std::filesystem::path &file, double resolution);
