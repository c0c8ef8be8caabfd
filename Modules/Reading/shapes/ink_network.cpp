#include "shapes/ink_network.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "medians.h"

namespace reading {
namespace {

// ---- What it sees ----

// With paper around it, for what looks at each part and those beside it.
Grid picture_of(const PageShades &shades, std::span<const InkNetwork::Window> windows)
{
    constexpr float PAPER = -127, INK = 127;
    std::vector<std::vector<float>> all;
    for (const auto &[left, top, width, height] : windows)
        all.push_back(shades.parts(left, top, width, height, InkNetwork::COLUMNS, InkNetwork::ROWS));
    std::vector<float> parts = all.front();
    const float ink = value_at(parts, parts.size() / 20), paper = value_at(parts, parts.size() * 9 / 10);

    Grid picture(InkNetwork::ROWS + 2, InkNetwork::COLUMNS + 2, int(windows.size()));
    std::fill_n(picture.values.get(), picture.size(), int8_t(PAPER));
    for (int y = 0; y < InkNetwork::ROWS; ++y)
        for (int x = 0; x < InkNetwork::COLUMNS; ++x)
            for (size_t i = 0; i < all.size(); ++i) {
                const float dark = (paper - all[i][size_t(y * InkNetwork::COLUMNS + x)]) / std::max(1.0f, paper - ink);
                picture.at(y + 1, x + 1)[i] = int8_t(std::lround(std::lerp(PAPER, INK, std::clamp(dark, 0.0f, 1.0f))));
            }
    return picture;
}

// ---- What it has learnt ----

constexpr size_t STROKES = 16, CURVES = 32;

int8_t weight(std::string_view digits)
{
    const auto value = [](char digit) { return digit <= '9' ? digit - '0' : digit - 'a' + 10; };
    return int8_t(uint8_t(16 * value(digits[0]) + value(digits[1])));
}

Matrix matrix_of(std::span<const InkNetwork::Unit> units)
{
    std::vector<int8_t> weights;
    std::vector<double> scales;
    for (const InkNetwork::Unit &unit : units) {
        for (size_t i = 0; i < unit.weights.size(); i += 2)
            weights.push_back(weight(unit.weights.substr(i)));
        scales.push_back(unit.scale);
    }
    return Matrix(int(units.size()), int(units.front().weights.size() / 2), weights, scales);
}

// Behind the curves come the forms, which look at all of them, and then the answers.
size_t answers_from(std::span<const InkNetwork::Unit> units)
{
    const size_t first = STROKES + CURVES;
    return size_t(std::ranges::find_if(units.subspan(first),
                                       [&](const InkNetwork::Unit &unit) {
                                           return unit.weights.size() != units[first].weights.size();
                                       }) -
                  units.begin());
}

// Each place with those around it, row by row; those at the edge have none of their own.
Grid windows_of(const Grid &picture)
{
    constexpr int SIDE = 3;
    const int row = SIDE * picture.depth;
    Grid windows(picture.height - SIDE + 1, picture.width - SIDE + 1, SIDE * row);
    for (int y = 0; y < windows.height; ++y)
        for (int x = 0; x < windows.width; ++x)
            for (int i = 0; i < SIDE; ++i)
                std::copy_n(picture.at(y + i, x), row, windows.at(y, x) + i * row);
    return windows;
}

Grid run(const Layer &layer, Grid picture)
{
    Noise none[1];
    std::vector<Grid> pictures;
    pictures.push_back(std::move(picture));
    return std::move(layer.run(std::move(pictures), none).front());
}

} // namespace

InkNetwork::Window InkNetwork::around(const Box &letter)
{
    constexpr float RIM = 2, NARROWEST = 0.5f; // parts; of the height
    const float height = float(letter.height());
    const float width = std::max(float(letter.width()), NARROWEST * height) * COLUMNS / (COLUMNS - 2 * RIM);
    return {float(letter.left + letter.right) / 2 - width / 2, float(letter.top) - height * RIM / (ROWS - 2 * RIM),
            width, height * ROWS / (ROWS - 2 * RIM)};
}

InkNetwork::Window InkNetwork::in_line(const Box &letter, const LineMeasures &line)
{
    constexpr float ABOVE = 1.35f, BELOW = 0.45f, WIDTH = 2.2f; // heights of a capital
    const float capital = line.capital();
    return {float(letter.left + letter.right) / 2 - WIDTH / 2 * capital, line.baseline_at(letter) - ABOVE * capital,
            WIDTH * capital, (ABOVE + BELOW) * capital};
}

InkNetwork::InkNetwork(std::span<const Unit> units)
    : strokes_(make_tanh(matrix_of(units.first(STROKES)))),
      curves_(make_tanh(matrix_of(units.subspan(STROKES, CURVES)))),
      forms_(make_tanh(matrix_of(units.subspan(STROKES + CURVES, answers_from(units) - STROKES - CURVES)))),
      maxima_(make_maxima(2, 2)), answers_(matrix_of(units.subspan(answers_from(units))))
{
}

std::vector<float> InkNetwork::look_at(const PageShades &shades, std::span<const Window> windows) const
{
    Grid picture = run(*maxima_, run(*strokes_, windows_of(picture_of(shades, windows))));
    picture = run(*maxima_, run(*curves_, windows_of(picture)));
    picture.depth *= picture.height * picture.width;
    picture.height = picture.width = 1;
    picture = run(*forms_, std::move(picture));

    std::vector<float> likely(size_t(answers_.padded_outputs()));
    const int8_t *const inputs[] = {picture.values.get()};
    float *const results[] = {likely.data()};
    answers_.multiply(kernels(), 1, inputs, results);
    likely.resize(size_t(answers_.outputs()));
    const float most = std::ranges::max(likely);
    for (float &answer : likely)
        answer = std::exp(answer - most);
    const float sum = std::accumulate(likely.begin(), likely.end(), 0.0f);
    for (float &answer : likely)
        answer /= sum;
    return likely;
}

} // namespace reading
