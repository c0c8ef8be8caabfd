// Most letters stand on the baseline, and few hang below it. Above it there are two heights, that of an x and that of a
// capital; a line without either is told by its neighbours, and otherwise has capitals.
#include "lines/line_shape.h"

#include <algorithm>
#include <cmath>

#include "medians.h"

namespace reading {
namespace {

constexpr float TAIL = 0.4f; // of a letter's height, below the baseline

struct Heights {
    float small = 0, tall = 0; // 0: the line has none
};

// The height at which half of all heights, added up, is reached: dots hardly count.
int usual_height(const Ink &ink, std::span<const uint32_t> blobs)
{
    std::vector<int> heights;
    int64_t all = 0, sum = 0;
    for (uint32_t blob : blobs) {
        heights.push_back(ink.blobs[blob].box.height());
        all += heights.back();
    }
    std::sort(heights.begin(), heights.end());
    for (int height : heights)
        if ((sum += height) * 2 >= all)
            return height;
    return 0;
}

// Commas, dots and dashes are left out, and what is too large for a letter of this line.
std::vector<const Box *> letters_of(const Ink &ink, std::span<const uint32_t> blobs)
{
    const int usual = usual_height(ink, blobs);
    std::vector<const Box *> letters;
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box; 2 * box.height() >= usual && box.height() <= 3 * usual)
            letters.push_back(&box);
    std::sort(letters.begin(), letters.end(), [](const Box *a, const Box *b) { return a->left < b->left; });
    return letters;
}

float middle(const Box &box) { return 0.5f * float(box.left + box.right); }

void fit_baseline(const std::vector<const Box *> &letters, LineShape &shape)
{
    constexpr size_t ENOUGH_TO_TELL = 8;
    std::vector<float> values;
    const size_t half = (letters.size() + 1) / 2;
    for (size_t i = 0; letters.size() >= ENOUGH_TO_TELL && i + half < letters.size(); ++i)
        values.push_back(float(letters[i + half]->bottom - letters[i]->bottom) /
                         std::max(1.0f, middle(*letters[i + half]) - middle(*letters[i])));
    shape.slope = median(values);
    values.clear();
    for (const Box *box : letters)
        values.push_back(float(box->bottom) - shape.slope * middle(*box));
    shape.offset = median(values);
}

// Cuts the sorted heights where the two sides differ most.
Heights tell_heights(std::vector<float> heights)
{
    constexpr float LEAST_RATIO = 1.2f, MOST_RATIO = 1.9f;
    std::sort(heights.begin(), heights.end());
    double all = 0, left = 0, best = 0;
    for (float height : heights)
        all += height;
    size_t cut = 0;
    const double count = double(heights.size());
    for (size_t i = 1; i < heights.size(); ++i) {
        left += heights[i - 1];
        const double low = left / double(i), high = (all - left) / (count - double(i));
        if (const double between = double(i) * (count - double(i)) * (high - low) * (high - low); between > best) {
            best = between;
            cut = i;
        }
    }
    const auto usual = [&](size_t from, size_t to) {
        return median(std::vector<float>(heights.begin() + long(from), heights.begin() + long(to)));
    };
    if (cut > 0)
        if (const float small = usual(0, cut), tall = usual(cut, heights.size());
            tall > LEAST_RATIO * small && tall < MOST_RATIO * small)
            return {small, tall};
    return {0, median(heights)};
}

// Of a line with letters of one height.
float capital_of(float height, const std::vector<Heights> &others)
{
    constexpr float ALIKE = 0.12f;
    float nearest = ALIKE, capital = height;
    for (const Heights &other : others) {
        if (other.small == 0)
            continue;
        for (const float own : {other.small, other.tall})
            if (const float distance = std::abs(height / own - 1); distance < nearest) {
                nearest = distance;
                capital = other.tall * height / own;
            }
    }
    return capital;
}

} // namespace

std::vector<LineShape> measure_lines(const Ink &ink, std::span<const TextLine> lines)
{
    std::vector<LineShape> shapes(lines.size());
    std::vector<Heights> heights;
    for (size_t i = 0; i < lines.size(); ++i) {
        LineShape &shape = shapes[i];
        const std::vector<const Box *> letters = letters_of(ink, lines[i].blobs);
        fit_baseline(letters, shape);
        std::vector<float> own;
        for (const Box *box : letters)
            if (const float foot = float(box->bottom) - shape.baseline(middle(*box));
                std::abs(foot) < TAIL * float(box->height()))
                own.push_back(float(box->height()) - foot);
        heights.push_back(tell_heights(std::move(own)));
        for (uint32_t blob : lines[i].blobs) {
            const Box &box = ink.blobs[blob].box;
            const float baseline = shape.baseline(middle(box));
            shape.top = std::min(shape.top, float(box.top) - baseline);
            shape.bottom = std::max(shape.bottom, float(box.bottom) - baseline);
        }
    }
    for (size_t i = 0; i < lines.size(); ++i)
        shapes[i].capital = heights[i].small > 0 ? heights[i].tall : capital_of(heights[i].tall, heights);
    return shapes;
}

namespace {

void add(const Ink &ink, uint32_t blob, TextLine &line)
{
    const auto place = std::find_if(line.blobs.begin(), line.blobs.end(), [&](uint32_t other) {
        return ink.blobs[other].box.left > ink.blobs[blob].box.left;
    });
    line.blobs.insert(place, blob);
    line.box.add(ink.blobs[blob].box);
}

// Whether a blob stands in a gap of that line.
bool lies_within(const Ink &ink, const Box &box, const TextLine &line, const LineShape &shape)
{
    constexpr float ABOVE = 1.15f, BELOW = 0.35f; // heights of a capital
    const float away = 0.5f * float(box.top + box.bottom) - shape.baseline(middle(box));
    return away > -ABOVE * shape.capital && away < BELOW * shape.capital &&
           float(box.height()) < ABOVE * shape.capital &&
           std::none_of(line.blobs.begin(), line.blobs.end(), [&](uint32_t other) {
               const Box &letter = ink.blobs[other].box;
               return 2 * overlap(box.left, box.right, letter.left, letter.right) >
                      std::min(box.width(), letter.width());
           });
}

// Lines among blobs that were given to others, above or below which they stand.
std::vector<TextLine> find_lost_lines(Ink &ink, const std::vector<uint32_t> &lost)
{
    Ink rest{std::move(ink.runs), {}};
    for (uint32_t blob : lost)
        rest.blobs.push_back(ink.blobs[blob]);
    std::vector<TextLine> lines = find_lines(rest);
    ink.runs = std::move(rest.runs);
    std::vector<uint32_t> places = lost; // where some were cut in two, there are more now
    for (size_t i = 0; i < rest.blobs.size(); ++i) {
        if (i < lost.size()) {
            ink.blobs[lost[i]] = rest.blobs[i];
            continue;
        }
        places.push_back(uint32_t(ink.blobs.size()));
        ink.blobs.push_back(rest.blobs[i]);
    }
    for (TextLine &line : lines)
        for (std::vector<uint32_t> *blobs : {&line.blobs, &line.dropCapital})
            for (uint32_t &blob : *blobs)
                blob = places[blob];
    return lines;
}

// Small print beside a title may have been taken for its dots and accents.
void part_rows(Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float ABOVE = 1.25f, BELOW = 0.4f; // heights of a capital
    constexpr size_t ENOUGH_TO_TELL = 6;
    const std::vector<LineShape> shapes = measure_lines(ink, lines);
    std::vector<uint32_t> lost;
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto first = std::stable_partition(lines[i].blobs.begin(), lines[i].blobs.end(), [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const float baseline = shapes[i].baseline(middle(box));
            return float(box.bottom) > baseline - ABOVE * shapes[i].capital &&
                   float(box.top) < baseline + BELOW * shapes[i].capital;
        });
        if (lines[i].blobs.end() - first < long(ENOUGH_TO_TELL))
            continue;
        lost.insert(lost.end(), first, lines[i].blobs.end());
        lines[i].blobs.erase(first, lines[i].blobs.end());
        lines[i].box = {};
        for (uint32_t blob : lines[i].blobs)
            lines[i].box.add(ink.blobs[blob].box);
    }
    if (lost.empty())
        return;
    for (TextLine &line : find_lost_lines(ink, lost)) {
        const auto below = std::find_if(lines.begin(), lines.end(),
                                        [&](const TextLine &other) { return other.box.bottom > line.box.bottom; });
        lines.insert(below, std::move(line));
    }
}

// Quotation marks, and letters beside a taller line, may have been found as a line of their own.
void join_pieces(const Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float LOW = 0.6f;
    const std::vector<LineShape> shapes = measure_lines(ink, lines);
    for (size_t i = 0; i < lines.size(); ++i) {
        std::vector<uint32_t> stay;
        std::vector<std::pair<uint32_t, size_t>> go;
        for (uint32_t blob : lines[i].blobs) {
            const Box &box = ink.blobs[blob].box;
            size_t home = 0;
            while (home < lines.size() && (home == i || lines[home].blobs.size() <= lines[i].blobs.size() ||
                                           !lies_within(ink, box, lines[home], shapes[home])))
                ++home;
            if (home < lines.size())
                go.emplace_back(blob, home);
            if (home == lines.size() || float(box.height()) > LOW * shapes[i].capital)
                stay.push_back(blob);
        }
        if (go.size() < lines[i].blobs.size()) // only what is no letter of this line
            std::erase_if(
                go, [&](const auto &one) { return std::find(stay.begin(), stay.end(), one.first) != stay.end(); });
        else
            stay.clear();
        for (const auto &[blob, home] : go)
            add(ink, blob, lines[home]);
        lines[i].blobs = std::move(stay);
    }
}

} // namespace

void sort_out(Ink &ink, std::vector<TextLine> &lines)
{
    constexpr int THIN = 10; // times as high as wide
    part_rows(ink, lines);
    join_pieces(ink, lines);
    std::erase_if(lines, [&](const TextLine &line) { // strokes of a frame, or of a next column
        return line.dropCapital.empty() && std::all_of(line.blobs.begin(), line.blobs.end(), [&](uint32_t blob) {
                   const Box &box = ink.blobs[blob].box;
                   return box.height() > THIN * box.width();
               });
    });
}

LineShape measure_capital(const Box &letter)
{
    const float height = float(letter.height());
    return {0, float(letter.bottom), height, -height, 0};
}

} // namespace reading
