#include "document.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>

#include "atm.h"

namespace {

void count_sizes(const TextParagraph &paragraph, std::map<int, size_t> &sizes)
{
    for (const TextRun &run : paragraph.runs)
        sizes[run.style.size] += run.text.size();
    for (const TextLine &line : paragraph.lines) {
        for (const TextRun &run : line.runs)
            sizes[run.style.size] += run.text.size();
    }
}

void count_sizes(const TextBlock &block, std::map<int, size_t> &sizes)
{
    for (const TextParagraph &paragraph : block.paragraphs)
        count_sizes(paragraph, sizes);
    for (const TableRow &row : block.rows) {
        for (const auto &cell : row.cells) {
            for (const TextParagraph &paragraph : cell)
                count_sizes(paragraph, sizes);
        }
    }
}

int most_frequent(const std::map<int, size_t> &sizes)
{
    int size = TextStyle().size;
    size_t most = 0;
    for (const auto &[candidate, count] : sizes) {
        if (count > most) {
            most = count;
            size = candidate;
        }
    }
    return size;
}

} // namespace

std::string color_name(int color)
{
    const int on = color & 8 ? 255 : 127;
    return shade_name((color & 4 ? on << 16 : 0) | (color & 2 ? on << 8 : 0) | (color & 1 ? on : 0));
}

std::string shade_name(int color)
{
    char name[8];
    std::snprintf(name, sizeof(name), "#%06x", unsigned(color) & 0xFFFFFF);
    return name;
}

std::string TextParagraph::text() const
{
    std::string text;
    for (const TextRun &run : runs)
        text += run.text;
    return spell_out_leaders(std::move(text));
}

bool TextParagraph::has_leader() const
{
    return std::any_of(runs.begin(), runs.end(),
                       [](const TextRun &run) { return run.text.find(LEADER) != run.text.npos; });
}

int TextParagraph::size() const
{
    std::map<int, size_t> sizes;
    count_sizes(*this, sizes);
    return most_frequent(sizes);
}

int TextParagraph::largest() const
{
    int largest = 0;
    for (const TextRun &run : runs)
        largest = std::max(largest, run.style.size);
    return largest ? largest : size();
}

int TextBlock::size() const
{
    std::map<int, size_t> sizes;
    count_sizes(*this, sizes);
    return most_frequent(sizes);
}

int TextPage::size() const
{
    std::map<int, size_t> sizes;
    for (const TextBlock &block : blocks)
        count_sizes(block, sizes);
    return most_frequent(sizes);
}

int Document::size() const
{
    std::map<int, size_t> sizes;
    for (const TextPage &page : pages) {
        for (const TextBlock &block : page.blocks)
            count_sizes(block, sizes);
    }
    return most_frequent(sizes);
}

std::string spell_out_leaders(std::string text)
{
    for (size_t at = text.find(LEADER); at != text.npos; at = text.find(LEADER, at)) {
        const bool last = at + 1 == text.size() || text[at + 1] == '\n';
        text.replace(at, 1, last ? " ....." : " ..... ");
    }
    for (size_t at = text.find(BLANK); at != text.npos; at = text.find(BLANK, at))
        text.replace(at, 1, "_____");
    std::erase(text, DIVISION);
    return text;
}

bool similar_size(int a, int b) { return std::abs(a - b) * 7 <= std::max(a, b); }

RECT in_twips(const RECT &rect, int resolution)
{
    const auto twips = [resolution](int pixels) { return PixelsToTwips(pixels, resolution); };
    return {twips(rect.left), twips(rect.top), twips(rect.right), twips(rect.bottom)};
}
