// Finds where the lines of a table column stand: at a decimal point, left, right or centred.
//
// The cells of one column are judged together. A rule may settle only some of the lines; the others go through
// the rules again.

#include <algorithm>
#include <array>

#include "ATMTXT/page.h"
#include "chr.h"

namespace atm {

namespace {

enum { TabLeft, TabRight, TabCentre, TabDecimal, TabNone };

constexpr int STEADY_VARIANCE = 30; // pixels squared
constexpr int NEAR_EDGE = 30;
constexpr size_t MOST_LINES = 512; // judged at a time

struct Column {
    int left, right;
    std::vector<Line *> lines;

    int middle() const { return (left + right) / 2; }
};

int centre(const Line &line) { return (line.left + line.right) / 2; }

void set(Line &line, int kind, int position)
{
    line.tabKind = kind;
    line.tabPosition = position;
}

template <class Value>
std::vector<int> values_of(const std::vector<Line *> &lines, const Value &value)
{
    std::vector<int> values;
    for (const Line *line : lines)
        values.push_back(value(*line));
    return values;
}

char plain_character(const LETTER &letter)
{
    uint8_t byte = 0;
    ChrConvToPredefBit8(letter.code, 0, &byte);
    return char(byte);
}

// The left edge of a number's last point (or comma); -1 when the line is no such number.
int decimal_position(const Page &page, const Line &line, char point)
{
    int digits = 0, points = 0, others = 0, position = -1;
    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
        const char c = plain_character(page.letters[i]);
        digits += c >= '0' && c <= '9';
        points += c == '.' || c == ',';
        others += !(c >= '0' && c <= '9');
        if (c == point)
            position = page.letters[i].left;
    }
    return points && digits > others ? position : -1;
}

bool decimal_tabs(const Page &page, Column &column, char point)
{
    std::vector<Line *> numbers;
    std::vector<int> positions;
    for (Line *line : column.lines) {
        if (const int position = decimal_position(page, *line, point); position >= 0) {
            numbers.push_back(line);
            positions.push_back(position);
        }
    }
    if (numbers.size() < 2 || variance(positions) >= STEADY_VARIANCE)
        return false;
    for (Line *line : numbers)
        set(*line, TabDecimal, mean(positions));
    return true;
}

bool single_centred_line(Column &column)
{
    constexpr int NEAR_MIDDLE = 75, CLEAR_OF_LEFT = 31;
    if (column.lines.size() != 1)
        return false;
    Line &line = *column.lines.front();
    if (std::abs(centre(line) - column.middle()) >= NEAR_MIDDLE || line.left - column.left < CLEAR_OF_LEFT)
        return false;
    set(line, TabCentre, centre(line));
    return true;
}

bool common_left(Column &column)
{
    const std::vector<int> lefts = values_of(column.lines, [](const Line &line) { return line.left; });
    if (variance(lefts) >= STEADY_VARIANCE)
        return false;
    for (Line *line : column.lines)
        set(*line, TabLeft, mean(lefts));
    return true;
}

bool near_edges(Column &column)
{
    constexpr int INSIDE = 10;
    bool any = false;
    for (Line *line : column.lines) {
        if (std::abs(line->left - column.left) < NEAR_EDGE) {
            set(*line, TabLeft, column.left + INSIDE);
            any = true;
        }
    }
    for (Line *line : column.lines) {
        if (!any && std::abs(line->right - column.right) < NEAR_EDGE)
            set(*line, TabRight, column.right - INSIDE);
    }
    return std::any_of(column.lines.begin(), column.lines.end(),
                       [](const Line *line) { return line->tabKind != TabNone; });
}

// Several lines that begin at the place where most lines begin.
bool left_peak(Column &column)
{
    constexpr int BINS = 128, MARGIN = 10;
    if (column.lines.size() < 3)
        return false;
    int largest = 0;
    for (const Line *line : column.lines)
        largest = std::max(largest, line->left);
    const double scale = largest > BINS ? double(BINS) / (largest + MARGIN) : 1;
    std::array<int, BINS> histogram{};
    for (const Line *line : column.lines)
        ++histogram[size_t(std::clamp(int(line->left * scale), 0, BINS - 1))];
    const auto fullest = std::max_element(histogram.begin(), histogram.end());
    const int peak = int(double(fullest - histogram.begin()) / scale);
    if (peak >= column.middle())
        return false;

    std::vector<Line *> near;
    std::copy_if(column.lines.begin(), column.lines.end(), std::back_inserter(near),
                 [=](const Line *line) { return std::abs(line->left - peak) < NEAR_EDGE; });
    const std::vector<int> lefts = values_of(near, [](const Line &line) { return line.left; });
    if (variance(lefts) >= STEADY_VARIANCE)
        return false;
    for (Line *line : near)
        set(*line, TabLeft, mean(lefts));
    return true;
}

bool centred_group(Column &column)
{
    constexpr int CLEAR_OF_LEFT = 31;
    const std::vector<int> centres = values_of(column.lines, centre);
    int leftmost = INT_MAX;
    for (const Line *line : column.lines)
        leftmost = std::min(leftmost, line->left);
    if (variance(centres) >= STEADY_VARIANCE || std::abs(mean(centres) - column.middle()) >= NEAR_EDGE ||
        leftmost - column.left < CLEAR_OF_LEFT)
        return false;
    for (Line *line : column.lines)
        set(*line, TabCentre, mean(centres));
    return true;
}

void classify_tabs(const Page &page, Column &column)
{
    const bool settled = single_centred_line(column) || decimal_tabs(page, column, '.') ||
                         decimal_tabs(page, column, ',') || common_left(column) || near_edges(column) ||
                         left_peak(column) || centred_group(column);
    for (Line *line : column.lines) {
        if (!settled)
            set(*line, TabLeft, line->left);
    }
}

// The lines of the column that have no tab yet.
Column gather(Page &page, const std::vector<int> &cells)
{
    Column column{INT_MAX, 0, {}};
    for (int c : cells) {
        const Cell &cell = page.cells[size_t(c)];
        column.left = std::min(column.left, cell.rect.left);
        column.right = std::max(column.right, cell.rect.right);
        for (int p = cell.firstParagraph; p >= 0 && p <= cell.lastParagraph; ++p) {
            const Paragraph &paragraph = page.paragraphs[size_t(p)];
            for (int l = paragraph.firstLine; l <= paragraph.lastLine && column.lines.size() < MOST_LINES; ++l) {
                Line &line = page.lines[size_t(l)];
                if (!line.empty() && line.tabKind == TabNone)
                    column.lines.push_back(&line);
            }
        }
    }
    return column;
}

} // namespace

void find_table_tabs(Page &page)
{
    for (const Zone &zone : page.zones) {
        if (!zone.table())
            continue;
        std::vector<bool> done(page.cells.size());
        for (int first = zone.firstCell; first <= zone.lastCell; ++first) {
            std::vector<int> cells;
            const RECT &top = page.cells[size_t(first)].rect;
            for (int c = first; c <= zone.lastCell; ++c) {
                const RECT &rect = page.cells[size_t(c)].rect;
                if (!done[size_t(c)] && rect.left == top.left && rect.right == top.right) {
                    cells.push_back(c);
                    done[size_t(c)] = true;
                }
            }
            for (Column column = gather(page, cells); !column.lines.empty(); column = gather(page, cells))
                classify_tabs(page, column);
        }
    }
}

} // namespace atm
