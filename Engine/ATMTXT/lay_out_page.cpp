// Rebuilds the lines and paragraphs of sorted letters and measures the formatting of each paragraph.
//
// All distances are pixels, letter sizes points. The shape of a paragraph is judged by how much the left ends,
// right ends and centres of its lines vary.

#include <algorithm>
#include <array>
#include <span>

#include "ATMTXT/page.h"

namespace atm {

namespace {

// The cell that the letter names, within its zone.
int cell_of(const Page &page, const LETTER &letter)
{
    const Zone &zone = page.zones[letter.zone];
    return std::min(zone.firstCell + letter.cell, zone.lastCell);
}

// The host may have changed the zones since the letters were sorted. Those of a cell have to stand together.
void follow_zones(Page &page)
{
    const std::span letters(page.letters, size_t(page.letterCount));
    for (LETTER &letter : letters)
        letter.zone = uint16_t(std::min<size_t>(letter.zone, page.zones.size() - 1));
    std::ranges::stable_sort(letters, {}, [&](const LETTER &letter) { return cell_of(page, letter); });
}

void build_layout(Page &page)
{
    LineBuilder builder(page);
    Paragraph paragraph;
    int cell = -1, linesInCell = 0;
    follow_zones(page);
    for (int i = 0; i < page.letterCount; ++i) {
        LETTER &letter = page.letters[i];
        if (const int own = cell_of(page, letter); own != cell) {
            cell = own;
            linesInCell = 0;
            page.cells[size_t(cell)].firstParagraph = int(page.paragraphs.size());
        }
        if (!builder.open()) {
            if (paragraph.firstLine < 0) {
                paragraph.firstLine = int(page.lines.size());
                paragraph.zone = letter.zone;
                paragraph.cell = cell;
            }
            // Empty lines keep a cell's text beside the same lines of its row.
            for (; page.zones[letter.zone].table() && linesInCell < row_line_of(letter); ++linesInCell) {
                Line empty;
                empty.cell = cell;
                page.lines.push_back(empty);
            }
            builder.start(i, cell);
        }
        builder.add(i);

        const bool last = i + 1 == page.letterCount || cell_of(page, page.letters[i + 1]) != cell;
        if (last)
            letter.ends |= LETTER_END_PARAGRAPH;
        if (letter.ends & LETTER_END_PARAGRAPH)
            letter.ends |= LETTER_END_LINE;
        if (letter.ends & LETTER_END_LINE) {
            page.lines.push_back(builder.close());
            ++linesInCell;
        }
        if (letter.ends & LETTER_END_PARAGRAPH) {
            paragraph.lastLine = int(page.lines.size()) - 1;
            page.cells[size_t(cell)].lastParagraph = int(page.paragraphs.size());
            page.paragraphs.push_back(paragraph);
            paragraph = Paragraph();
        }
    }
}

// What the lines of one paragraph measure, empty lines left out.
struct Measures {
    std::vector<int> left, right, centre, baseline, height;
};

Measures measure(const Page &page, const Paragraph &paragraph)
{
    Measures measures;
    for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
        const Line &line = page.lines[size_t(l)];
        if (line.empty())
            continue;
        measures.left.push_back(line.left);
        measures.right.push_back(line.right);
        measures.centre.push_back((line.left + line.right) / 2);
        measures.baseline.push_back(line.baseline);
        measures.height.push_back(page.capital_height(line.size));
    }
    return measures;
}

std::vector<int> without_first(std::vector<int> values)
{
    values.erase(values.begin());
    return values;
}

std::vector<int> without_last(std::vector<int> values)
{
    values.pop_back();
    return values;
}

enum { AlignLeft, AlignRight, AlignCentre, AlignJustified };

int find_alignment(const Measures &lines)
{
    constexpr int SAME_CENTRE = 20, SAME_EDGE = 33, STEADY_EDGE = 100, STEADY_CENTRE = 99;
    if (lines.left.size() < 2)
        return AlignLeft;
    if (lines.left.size() == 2) {
        const bool centred = std::abs(lines.centre[0] - lines.centre[1]) < SAME_CENTRE &&
                             (std::abs(lines.left[0] - lines.left[1]) > SAME_EDGE ||
                              std::abs(lines.right[0] - lines.right[1]) > SAME_EDGE);
        return centred ? AlignCentre : AlignJustified;
    }
    const bool left = variance(without_first(lines.left)) < STEADY_EDGE;
    const bool right = variance(without_last(lines.right)) < STEADY_EDGE;
    if (left)
        return right ? AlignJustified : AlignLeft;
    if (right)
        return AlignRight;
    return variance(lines.centre) <= STEADY_CENTRE ? AlignCentre : AlignLeft;
}

void find_indents(Paragraph &paragraph, const Measures &lines, const RECT &zone)
{
    const auto least = [](const std::vector<int> &values) { return *std::min_element(values.begin(), values.end()); };
    const int first = lines.left.front() - zone.left;
    const bool oneLine = lines.left.size() == 1, centred = paragraph.alignment == AlignCentre;
    paragraph.firstIndent = centred ? 0 : first;
    paragraph.leftIndent = oneLine ? first : least(centred ? lines.left : without_first(lines.left)) - zone.left;
    paragraph.rightIndent = zone.right - *std::max_element(lines.right.begin(), lines.right.end());
}

// Classes of the distance between baselines, in tenths of the letters' height.
int find_line_spacing(const Measures &lines)
{
    int distance = 3, height = 2;
    if (lines.baseline.size() > 1) {
        distance = (lines.baseline.back() - lines.baseline.front()) / int(lines.baseline.size() - 1);
        height = std::max(mean(without_last(lines.height)), 1);
    }
    const int tenths = 10 * distance / height;
    return tenths < 13 ? 0 : tenths < 20 ? 1 : tenths < 30 ? 2 : 3;
}

int find_space_before(const Page &page, const Paragraph &paragraph, const Paragraph *previous, const Measures &lines)
{
    const int above =
        previous ? page.lines[size_t(previous->lastLine)].baseline : page.zones[size_t(paragraph.zone)].rect.top;
    const int space = lines.baseline.front() - lines.height.front() - above - paragraph.lineHeight / 2;
    return space < 1 ? 0 : space / 10 * 10;
}

// The size that as many letters exceed as stay below it.
int median_size(const LETTER *first, const LETTER *end)
{
    std::array<int64_t, 256> sizes{};
    for (const LETTER *letter = first; letter != end; ++letter)
        ++sizes[letter->size];
    int size = 0;
    for (int64_t below = sizes[0]; 2 * below < end - first; below += sizes[size_t(size)])
        ++size;
    return size;
}

// Font flags by majority; sizes close to the paragraph's own become that size. A heading above its text may be part of
// the paragraph and keeps its size.
void settle_letters(const Page &page, Paragraph &paragraph)
{
    constexpr int CLOSE_SHARE = 12;
    LETTER *first = nullptr, *end = nullptr;
    for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
        const Line &line = page.lines[size_t(l)];
        if (line.empty())
            continue;
        if (!first)
            first = page.letters + line.firstLetter;
        end = page.letters + line.lastLetter + 1;
    }
    const int64_t count = end - first;
    const int size = median_size(first, end), close = std::max(size / CLOSE_SHARE, 1);
    int64_t serif = 0, proportional = 0;
    for (LETTER *letter = first; letter != end; ++letter) {
        serif += (letter->style & LETTER_STYLE_SERIF) != 0;
        proportional += (letter->style & LETTER_STYLE_PROPORTIONAL) != 0;
        if (std::abs(size - letter->size) <= close)
            letter->size = uint8_t(size);
    }
    paragraph.serif = 4 * serif > count;
    paragraph.proportional = 2 * proportional > count;
}

void format_paragraphs(Page &page)
{
    const Paragraph *previous = nullptr;
    for (Paragraph &paragraph : page.paragraphs) {
        const Zone &zone = page.zones[size_t(paragraph.zone)];
        const Measures lines = measure(page, paragraph);
        paragraph.lineHeight = mean(lines.height);
        if (!zone.table()) {
            paragraph.alignment = find_alignment(lines);
            find_indents(paragraph, lines, zone.rect);
            paragraph.lineSpacing = find_line_spacing(lines);
            const bool sameZone = previous && previous->zone == paragraph.zone;
            paragraph.spaceBefore = find_space_before(page, paragraph, sameZone ? previous : nullptr, lines);
        }
        settle_letters(page, paragraph);
        previous = &paragraph;
    }
}

} // namespace

void lay_out_page(Page &page)
{
    build_layout(page);
    format_paragraphs(page);
}

} // namespace atm
