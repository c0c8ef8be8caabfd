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

LineShape measure_capital(const Box &letter)
{
    const float height = float(letter.height());
    return {0, float(letter.bottom), height, -height, 0};
}

} // namespace reading
