#include "figure_shapes.h"

#include <algorithm>
#include <cstdlib>

#include "chr.h"

namespace reading {
namespace {

constexpr int COLUMNS = 8, ROWS = 12;  // parts of a figure
constexpr int LEAST_HEIGHT = 12;       // pixels; smaller figures look too much alike
constexpr int ALIKE = 12, UNLIKE = 24; // two prints of a figure differ by 2 to 6, a five from a nine by 70

struct Figure {
    ReadLetter *letter;
    std::array<uint8_t, size_t(COLUMNS) * ROWS> shape; // how dark each part is
};

using Figures = std::array<std::vector<Figure>, 10>; // by what they were read as

Figure measure(const Bitmap &page, ReadLetter &letter)
{
    Figure figure{&letter, {}};
    const Box &box = letter.box;
    for (int row = 0; row < ROWS; ++row)
        for (int column = 0; column < COLUMNS; ++column) {
            const int left = box.left + column * box.width() / COLUMNS, top = box.top + row * box.height() / ROWS;
            const int right = std::max(left + 1, box.left + (column + 1) * box.width() / COLUMNS);
            const int bottom = std::max(top + 1, box.top + (row + 1) * box.height() / ROWS);
            int black = 0;
            for (int y = top; y < bottom; ++y)
                for (int x = left; x < right; ++x)
                    black += page.is_black(x, y);
            figure.shape[size_t(row * COLUMNS + column)] = uint8_t(255 * black / ((right - left) * (bottom - top)));
        }
    return figure;
}

// Whether two figures have one size, and their parts differ by no more on the mean, 0 to 255.
bool differ_by_at_most(int limit, const Figure &a, const Figure &b)
{
    const Box &one = a.letter->box, &other = b.letter->box;
    if (std::abs(one.height() - other.height()) * 12 > one.height() ||
        std::abs(one.width() - other.width()) * 6 > one.width())
        return false;
    int sum = 0;
    for (size_t i = 0; i < a.shape.size(); ++i)
        sum += std::abs(a.shape[i] - b.shape[i]);
    return sum <= limit * int(a.shape.size());
}

// What it was read as, unless it looks like several of another figure and like none of its own.
size_t right_digit(const Figures &figures, size_t digit, const Figure &figure)
{
    constexpr long SEVERAL = 3;
    if (std::ranges::any_of(figures[digit], [&](const Figure &own) {
            return &own != &figure && differ_by_at_most(UNLIKE, figure, own);
        }))
        return digit;
    for (size_t other = 0; other < figures.size(); ++other)
        if (other != digit && std::ranges::count_if(figures[other], [&](const Figure &like) {
                                  return differ_by_at_most(ALIKE, figure, like);
                              }) >= SEVERAL)
            return other;
    return digit;
}

bool allows_all_figures(const std::string &allowed)
{
    return allowed.empty() ||
           std::ranges::all_of(std::string_view("0123456789"), [&](char c) { return allowed.find(c) != allowed.npos; });
}

} // namespace

void correct_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    const uint16_t zero = U2I(u'0'); // the others follow
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    Figures figures;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (!allows_all_figures(page.jobs[i].allowed))
            continue;
        for (ReadLine &line : zones[i].lines)
            for (ReadLetter &letter : line)
                if (letter.code >= zero && letter.code < zero + 10 && letter.box.height() >= LEAST_HEIGHT &&
                    common(letter.box, all) == letter.box)
                    figures[letter.code - zero].push_back(measure(page.bits, letter));
    }
    for (size_t digit = 0; digit < figures.size(); ++digit)
        for (const Figure &figure : figures[digit])
            figure.letter->code = uint16_t(zero + right_digit(figures, digit, figure));
}

} // namespace reading
