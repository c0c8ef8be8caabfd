#include "figures/figure_network.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <string_view>

#include "figures/page_shades.h"
#include "layers.h"

namespace reading {
namespace {

// ---- What it sees ----

// The figure's box with a rim, in so many parts; a 1 is narrow, and is not widened to fill it.
constexpr int COLUMNS = 16, ROWS = 24, RIM = 2;
constexpr float NARROWEST = 0.5f; // of the height
constexpr float PAPER = -127, INK = 127;

// From paper to ink, however pale it is, with paper around it for the windows at the edge.
Grid picture_of(const PageShades &shades, const Box &box)
{
    const float height = float(box.height()) / (ROWS - 2 * RIM);
    const float width = std::max(float(box.width()), NARROWEST * float(box.height())) / (COLUMNS - 2 * RIM);
    const float left = float(box.left + box.right) / 2 - width * COLUMNS / 2, top = float(box.top) - height * RIM;
    std::array<float, size_t(ROWS) * COLUMNS> parts;
    for (int y = 0; y < ROWS; ++y)
        for (int x = 0; x < COLUMNS; ++x)
            parts[size_t(y * COLUMNS + x)] =
                shades.mean(left + float(x) * width, top + float(y) * height, width, height);
    auto sorted = parts;
    std::ranges::sort(sorted);
    const float ink = sorted[sorted.size() / 20], paper = sorted[sorted.size() * 9 / 10];

    Grid picture(ROWS + 2, COLUMNS + 2, 1);
    std::fill_n(picture.values.get(), picture.size(), int8_t(PAPER));
    for (int y = 0; y < ROWS; ++y)
        for (int x = 0; x < COLUMNS; ++x) {
            const float dark = (paper - parts[size_t(y * COLUMNS + x)]) / std::max(1.0f, paper - ink);
            *picture.at(y + 1, x + 1) = int8_t(std::lround(std::lerp(PAPER, INK, std::clamp(dark, 0.0f, 1.0f))));
        }
    return picture;
}

// ---- What it has learnt ----

struct Unit {
    double scale;
    std::string_view weights; // a byte in two digits for each input, and one for 1
};

constexpr Unit UNITS[] = {
#include "figure_network.inc"
};

int8_t weight(std::string_view digits)
{
    const auto value = [](char digit) { return digit <= '9' ? digit - '0' : digit - 'a' + 10; };
    return int8_t(uint8_t(16 * value(digits[0]) + value(digits[1])));
}

Matrix matrix_of(std::span<const Unit> units)
{
    std::vector<int8_t> weights;
    std::vector<double> scales;
    for (const Unit &unit : units) {
        for (size_t i = 0; i < unit.weights.size(); i += 2)
            weights.push_back(weight(unit.weights.substr(i)));
        scales.push_back(unit.scale);
    }
    return Matrix(int(units.size()), int(units.front().weights.size() / 2), weights, scales);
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

class FigureNetwork {
public:
    FigureLikelihoods look_at(Grid picture) const
    {
        picture = run(*maxima_, run(*strokes_, windows_of(picture)));
        picture = run(*maxima_, run(*curves_, windows_of(picture)));
        picture.depth *= picture.height * picture.width;
        picture.height = picture.width = 1;
        picture = run(*forms_, std::move(picture));

        std::vector<float> answers(size_t(figures_.padded_outputs()));
        const int8_t *const inputs[] = {picture.values.get()};
        float *const results[] = {answers.data()};
        figures_.multiply(kernels(), 1, inputs, results);
        FigureLikelihoods likely;
        const float most = *std::max_element(answers.begin(), answers.begin() + likely.size());
        std::transform(answers.begin(), answers.begin() + likely.size(), likely.begin(),
                       [&](float answer) { return std::exp(answer - most); });
        const float sum = std::accumulate(likely.begin(), likely.end(), 0.0f);
        for (float &value : likely)
            value /= sum;
        return likely;
    }

private:
    static Grid run(const Layer &layer, Grid picture)
    {
        Noise none[1];
        std::vector<Grid> pictures;
        pictures.push_back(std::move(picture));
        return std::move(layer.run(std::move(pictures), none).front());
    }
    static std::span<const Unit> units(size_t first, size_t count) { return std::span(UNITS).subspan(first, count); }

    const std::unique_ptr<Layer> strokes_ = make_tanh(matrix_of(units(0, 16)));
    const std::unique_ptr<Layer> curves_ = make_tanh(matrix_of(units(16, 32)));
    const std::unique_ptr<Layer> forms_ = make_tanh(matrix_of(units(48, 48)));
    const std::unique_ptr<Layer> maxima_ = make_maxima(2, 2);
    const Matrix figures_ = matrix_of(units(96, std::tuple_size_v<FigureLikelihoods>));
};

} // namespace

std::vector<FigureLikelihoods> see_figures(const PageToRead &page, std::span<const Box> places)
{
    static const FigureNetwork &network = *new FigureNetwork; // threads may still read when the process ends
    std::vector<FigureLikelihoods> seen;
    for (const Box &place : places)
        seen.push_back(network.look_at(picture_of({page, place}, place)));
    return seen;
}

} // namespace reading
