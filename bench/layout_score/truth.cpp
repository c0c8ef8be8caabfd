/*
 * Reads blocks, lines and words with their boxes from a text file and works out which blocks are
 * columns of prose and which lines stand side by side like cells. Reading goes by order alone: a
 * word belongs to the latest line, a line to the latest block. Columns must be settled before
 * cells, since the cell test asks whether a line is prose. The column list runs parallel to the
 * blocks, the cell list to the lines that are kept.
 */
#include "layout_score/truth.h"

#include <algorithm>
#include <cctype>
#include <cstdio>
#include <cstring>
#include <fstream>

namespace {

bool parse_box(const std::string &text, const char *tag, double resolution, Edges &b)
{
    // Finds one tag of a kind in a line of text, so each needs a line of its own. On failure the
    // box may be half filled.
    const size_t at = text.find(tag);
    if (at == std::string::npos ||
        std::sscanf(text.c_str() + at + std::strlen(tag), " xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"",
                    &b.left, &b.top, &b.right, &b.bottom) != 4)
        return false;
    // From points, 72 to the inch, to pixels: at 300 dots per inch 36 becomes 150.
    for (double *v : {&b.left, &b.top, &b.right, &b.bottom})
        *v *= resolution / 72;
    return true;
}

} // namespace

Truth read_truth(const std::filesystem::path &file, double resolution)
{
    Truth truth;
    std::vector<Edges> blocks;
    std::ifstream in(file);
    Edges b;
    for (std::string text; std::getline(in, text);) {
        if (parse_box(text, "<block", resolution, b)) {
            blocks.push_back(b);
        } else if (parse_box(text, "<line", resolution, b)) {
            truth.lines.push_back({b, {}, int(blocks.size()) - 1});
        } else if (parse_box(text, "<word", resolution, b)) {
            // Leaders, accents and rotated text are no words of a line.
            const size_t start = text.find('>') + 1, end = text.find('<', start);
            bool letters = false;
            for (size_t i = start; i < end; ++i)
                letters |= std::isalnum(static_cast<unsigned char>(text[i])) || text[i] < 0;
            // At 300 dots per inch the height must be over 15.8 pixels and below three widths plus
            // 60. A turned word 20 wide and 200 high fails, as 120 is its limit; a narrow letter
            // 10 by 50 passes.
            if (letters && b.bottom - b.top > resolution / 19 &&
                b.bottom - b.top < 3 * (b.right - b.left) + resolution / 5)
                truth.lines.back().words.push_back({b, text.substr(start, end - start)});
            // The last word decides, even one that was dropped above: "17" and "xiv" are numbers.
            truth.lines.back().number = text.find_first_not_of("0123456789ivx", start) == end;
        }
    }
    // Blocks keep their places, so the block index of the remaining lines still holds.
    std::erase_if(truth.lines, [](const Line &l) { return l.words.empty(); });

    std::vector<int> lineCount(blocks.size()), wordCount(blocks.size());
    for (const Line &l : truth.lines) {
        ++lineCount[size_t(l.block)];
        wordCount[size_t(l.block)] += int(l.words.size());
    }
    // Four lines with twelve words are just enough. The column's number is the block's own index
    // until the loop below joins it to an earlier block.
    for (size_t i = 0; i < blocks.size(); ++i)
        truth.column.push_back(lineCount[i] >= 4 && wordCount[i] >= 3 * lineCount[i] ? int(i) : -1);
    // Prose blocks one above the other are one column.
    for (size_t i = 0; i < blocks.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (truth.column[i] >= 0 && truth.column[j] >= 0 && blocks[i].left < blocks[j].right &&
                blocks[j].left < blocks[i].right)
                truth.column[i] = truth.column[j];

    const auto prose = [&](const Line &l) { return truth.column[size_t(l.block)] >= 0; };
    const auto entry = [&](const Line &title, const Line &page) { // of a table of contents
        return page.words.size() == 1 && page.number && !prose(page) && title.box.right < page.box.left;
    };
    for (const Line &l : truth.lines)
        truth.cell.push_back(std::any_of(truth.lines.begin(), truth.lines.end(), [&](const Line &other) {
            // The other line's middle must lie within this line's height, so a tall line can be a
            // cell beside a small one that is not.
            const double middle = (other.box.top + other.box.bottom) / 2;
            return &other != &l && l.box.top < middle && middle < l.box.bottom &&
                   ((!prose(l) && !prose(other)) || entry(l, other) || entry(other, l));
        }));
    return truth;
}
