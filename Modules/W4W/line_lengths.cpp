#include "line_lengths.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr int POINTS_PER_INCH = 72, TWIPS_PER_INCH = 1440;
constexpr int LOWEST = 1 << 24; // place that a damaged file can give, pixels
constexpr int LINE_STEP = 50;   // where nothing tells it, pixels
enum { LEFT, RIGHT, CENTRE, JUSTIFIED };

// Of a serif letter, in thousandths of its size.
int usual_width(char c)
{
    constexpr std::string_view NARROW = "ijlt.,:;'|!/()[]-fr I", WIDE = "mwMWOQGDNHKU";
    if (NARROW.find(c) != NARROW.npos)
        return 290;
    if (WIDE.find(c) != WIDE.npos)
        return 760;
    return c >= 'A' && c <= 'Z' ? 640 : 480;
}

// Widths of a line, its first word and the space behind that, in pixels.
struct Widths {
    double line = 0, word = 0, gap = 0;
};

Widths measure(const TextLine &line)
{
    Widths widths;
    bool first = true;
    for (const TextRun &run : line.runs) {
        const double size = double(run.style.size) * PIXELS_PER_INCH / POINTS_PER_INCH / 1000;
        for (const char c : run.text) {
            if ((c & 0xC0) == 0x80) // goes on with a character
                continue;
            const double width = usual_width(c) * size;
            if (c == ' ' && first) {
                first = false;
                widths.gap = width;
            }
            if (first)
                widths.word += width;
            widths.line += width;
        }
    }
    return widths;
}

int letter_height(const TextLine &line)
{
    int size = 1;
    for (const TextRun &run : line.runs)
        size = std::max(size, run.style.size);
    return size * PIXELS_PER_INCH / POINTS_PER_INCH * 7 / 10;
}

// The longest line fills the block, however wide its letters are.
double stretch(const TextBlock &block)
{
    constexpr double NARROWEST = 0.6, WIDEST = 1.6;
    const int width = block.rect.right - block.rect.left;
    double fullest = 0;
    for (const TextParagraph &paragraph : block.paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            const int room = width - line.left - paragraph.room;
            if (room > 0)
                fullest = std::max(fullest, measure(line).line / room);
        }
    }
    return fullest > 0 ? std::clamp(1 / fullest, NARROWEST, WIDEST) : 1;
}

// A line that nearly fills its room is full. In a paragraph with straight edges one that goes on in the next line is too,
// unless it is clearly short.
bool is_full(const TextLine &line, const TextParagraph &paragraph, int width, int room)
{
    constexpr int NEARLY = 87, CLEARLY_SHORT = 50; // per cent
    if (paragraph.alignment == RIGHT || paragraph.alignment == CENTRE)
        return false;
    const bool straight = paragraph.alignment == JUSTIFIED && &line != &paragraph.lines.back();
    return 100 * width > (straight ? CLEARLY_SHORT : NEARLY) * room;
}

void place(TextLine &line, const TextParagraph &paragraph, int width, const RECT &block)
{
    const int left = block.left + line.left, right = block.right - paragraph.room;
    line.left = paragraph.alignment == RIGHT    ? right - width
                : paragraph.alignment == CENTRE ? (block.left + block.right - width) / 2
                                                : left;
    line.right = is_full(line, paragraph, width, right - left) ? right : line.left + width;
}

// The distance between the lines of a paragraph, so that all of them fill the block.
int line_step(const TextBlock &block)
{
    int steps = 0, size = 1, spaces = 0;
    for (const TextParagraph &paragraph : block.paragraphs) {
        if (paragraph.lines.empty())
            continue;
        size = letter_height(paragraph.lines.front());
        steps += int(paragraph.lines.size()) - 1;
        if (&paragraph != &block.paragraphs.front())
            spaces += size * 3 / 2 + paragraph.spaceBefore * PIXELS_PER_INCH / TWIPS_PER_INCH;
    }
    const int height = block.rect.bottom - block.rect.top - size - spaces;
    return steps > 0 ? std::clamp(height / steps, size * 5 / 4, size * 3) : size * 7 / 4;
}

void estimate(std::vector<TextParagraph> &paragraphs, const RECT &rect, double stretched, int step)
{
    int baseline = rect.top;
    for (TextParagraph &paragraph : paragraphs) {
        for (TextLine &line : paragraph.lines) {
            line.height = letter_height(line);
            const bool apart = &line == &paragraph.lines.front() && paragraph.spaceBefore > 0;
            const int space = apart ? paragraph.spaceBefore * PIXELS_PER_INCH / TWIPS_PER_INCH : 0;
            baseline += apart ? std::max(step, line.height * 3 / 2 + space) : step;
            baseline = std::min(baseline, LOWEST);
            line.baseline = baseline;
            Widths widths = measure(line);
            for (double *width : {&widths.line, &widths.word, &widths.gap})
                *width *= stretched;
            place(line, paragraph, int(widths.line), rect);
            line.firstWord = std::min(int(widths.word), line.right - line.left);
            line.firstGap = int(widths.gap);
        }
    }
}

// Without a frame a block is as large as its text.
RECT around(const TextBlock &block)
{
    constexpr int STEPS[] = {6, 8, 12, 17}; // by line spacing, in fifths of a letter's height
    RECT rect{0, 0, 0, 0};
    for (const TextParagraph &paragraph : block.paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            rect.right = std::max(rect.right, line.left + int(measure(line).line));
            rect.bottom += letter_height(line) * STEPS[std::clamp(paragraph.lineSpacing, 0, 3)] / 5;
        }
    }
    return rect;
}

} // namespace

void estimate_lines(TextBlock &block, int top)
{
    if (block.rect.right <= block.rect.left) {
        block.rect = around(block);
        block.rect.top += top;
        block.rect.bottom += top;
    }
    estimate(block.paragraphs, block.rect, stretch(block), line_step(block));
    for (TableRow &row : block.rows) {
        for (auto &cell : row.cells)
            estimate(cell, {}, 1, LINE_STEP);
    }
}
