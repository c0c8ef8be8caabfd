#include "layers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace reading {
namespace {

constexpr int BLOCK = 16, GROUP = 4, FULL = 127;

int rounded_up(int value, int step) { return (value + step - 1) / step * step; }

class Neighbours : public Layer {
public:
    Neighbours(int reachX, int reachY) : reachX_(reachX), reachY_(reachY) {}

    // Where all is inside the picture, the columns around a place lie one behind the other.
    Grid run(const Grid &input, Noise &noise) const override
    {
        const int column = (2 * reachY_ + 1) * input.depth, all = (2 * reachX_ + 1) * column;
        Grid output(input.height, input.width, all);
        std::vector<int8_t> columns(size_t(input.width) * size_t(column));
        for (int y = 0; y < input.height; ++y) {
            const bool inside = y >= reachY_ && y + reachY_ < input.height;
            for (int x = 0; inside && x < input.width; ++x)
                for (int i = 0; i <= 2 * reachY_; ++i)
                    std::copy_n(input.at(y - reachY_ + i, x), input.depth,
                                &columns[size_t(x * column + i * input.depth)]);
            for (int x = 0; x < input.width; ++x)
                if (inside && x >= reachX_ && x + reachX_ < input.width)
                    std::copy_n(&columns[size_t((x - reachX_) * column)], all, output.at(y, x));
                else
                    copy_at_edge(input, y, x, noise, output.at(y, x));
        }
        return output;
    }

private:
    void copy_at_edge(const Grid &input, int y, int x, Noise &noise, int8_t *to) const
    {
        for (int besideX = x - reachX_; besideX <= x + reachX_; ++besideX)
            for (int besideY = y - reachY_; besideY <= y + reachY_; ++besideY, to += input.depth)
                if (besideX >= 0 && besideX < input.width && besideY >= 0 && besideY < input.height)
                    std::copy_n(input.at(besideY, besideX), input.depth, to);
                else
                    std::generate_n(to, input.depth, [&] { return pixel_of(noise); });
    }

    static int8_t pixel_of(Noise &noise)
    {
        return int8_t(std::lround(FULL * 2.0 * double(noise()) / INT32_MAX - FULL));
    }

    const int reachX_, reachY_;
};

class Tanh : public Layer {
public:
    explicit Tanh(Matrix matrix) : matrix_(std::move(matrix)) {}

    Grid run(const Grid &input, Noise &) const override
    {
        const Kernels &best = kernels();
        const int depth = matrix_.outputs(), padded = matrix_.padded_outputs();
        Grid output(input.height, input.width, depth);
        std::vector<float> row(size_t(input.width) * size_t(depth) + size_t(padded));
        for (int y = 0; y < input.height; ++y) {
            for (int x = 0; x < input.width; ++x)
                matrix_.multiply(best, input.at(y, x), &row[size_t(x) * size_t(depth)]);
            best.tanh(input.width * depth, row.data(), output.at(y, 0));
        }
        return output;
    }

private:
    const Matrix matrix_;
};

class Maxima : public Layer {
public:
    Maxima(int width, int height) : width_(width), height_(height) {}

    Grid run(const Grid &input, Noise &) const override
    {
        const Kernels &best = kernels();
        Grid output(input.height / height_, input.width / width_, input.depth);
        std::vector<int8_t> row(size_t(input.width) * size_t(input.depth));
        for (int y = 0; y < output.height; ++y) {
            std::copy_n(input.at(y * height_, 0), row.size(), row.begin());
            for (int i = 1; i < height_; ++i)
                best.raise(int(row.size()), input.at(y * height_ + i, 0), row.data());
            for (int x = 0; x < output.width; ++x) {
                const int8_t *field = &row[size_t(x) * size_t(width_) * size_t(input.depth)];
                std::copy_n(field, input.depth, output.at(y, x));
                for (int i = 1; i < width_; ++i)
                    best.raise(input.depth, field + i * input.depth, output.at(y, x));
            }
        }
        return output;
    }

private:
    const int width_, height_;
};

class Memory : public Layer {
public:
    Memory(std::span<const Matrix> gates, bool onlyEnds)
        : cells_(gates.front().outputs()), gates_(gates), onlyEnds_(onlyEnds)
    {
    }

    Grid run(const Grid &input, Noise &) const override
    {
        const Kernels &best = kernels();
        Grid output(input.height, onlyEnds_ ? 1 : input.width, cells_);
        std::vector<int8_t> seen(size_t(gates_.padded_inputs())); // the place, then what came out of the one before
        std::vector<float> results(size_t(gates_.padded_outputs())), state(size_t(cells_), 0);
        int8_t *last = seen.data() + input.depth;
        for (int y = 0; y < input.height; ++y) {
            std::fill(state.begin(), state.end(), 0.0f);
            std::fill_n(last, cells_, int8_t(0));
            for (int x = 0; x < input.width; ++x) {
                std::copy_n(input.at(y, x), input.depth, seen.data());
                gates_.multiply(best, seen.data(), results.data());
                best.remember(cells_, results.data(), state.data(), last);
                if (!onlyEnds_)
                    std::copy_n(last, cells_, output.at(y, x));
            }
            if (onlyEnds_)
                std::copy_n(last, cells_, output.at(y, 0));
        }
        return output;
    }

private:
    const int cells_;
    const Matrix gates_;
    const bool onlyEnds_;
};

class Turned : public Layer {
public:
    Turned(Turn turn, std::unique_ptr<const Layer> layer) : turn_(turn), layer_(std::move(layer)) {}

    Grid run(const Grid &input, Noise &noise) const override { return turned(layer_->run(turned(input), noise)); }

private:
    Grid turned(const Grid &input) const
    {
        const bool mirrored = turn_ == Turn::LEFT_RIGHT;
        Grid output(mirrored ? input.height : input.width, mirrored ? input.width : input.height, input.depth);
        for (int y = 0; y < input.height; ++y)
            for (int x = 0; x < input.width; ++x)
                std::copy_n(input.at(y, x), input.depth,
                            mirrored ? output.at(y, input.width - 1 - x) : output.at(x, y));
        return output;
    }

    const Turn turn_;
    const std::unique_ptr<const Layer> layer_;
};

} // namespace

Matrix::Matrix(int outputs, int columns, std::span<const int8_t> weights, std::span<const double> scales)
    : outputs_(outputs), inputs_(columns - 1), groups_(rounded_up(inputs_, GROUP) / GROUP),
      weights_(size_t(rounded_up(outputs, BLOCK)) * size_t(groups_ * GROUP)),
      constants_(size_t(rounded_up(outputs, BLOCK))), shiftedConstants_(constants_.size()), scales_(constants_.size())
{
    for (int i = 0; i < outputs; ++i) {
        const int8_t *row = &weights[size_t(i) * size_t(columns)];
        const size_t block = size_t(i / BLOCK) * size_t(groups_);
        int sum = 0;
        for (int j = 0; j < inputs_; ++j) {
            weights_[((block + size_t(j / GROUP)) * BLOCK + size_t(i % BLOCK)) * GROUP + size_t(j % GROUP)] = row[j];
            sum += row[j];
        }
        constants_[size_t(i)] = row[inputs_] * FULL;
        shiftedConstants_[size_t(i)] = constants_[size_t(i)] - 128 * sum;
        scales_[size_t(i)] = float(scales[size_t(i)] / FULL);
    }
}

Matrix::Matrix(std::span<const Matrix> parts) : outputs_(0), inputs_(parts[0].inputs_), groups_(parts[0].groups_)
{
    const auto append = [](auto &all, const auto &part) { all.insert(all.end(), part.begin(), part.end()); };
    for (const Matrix &part : parts) {
        outputs_ += part.outputs_;
        append(weights_, part.weights_);
        append(constants_, part.constants_);
        append(shiftedConstants_, part.shiftedConstants_);
        append(scales_, part.scales_);
    }
}

std::unique_ptr<Layer> make_neighbours(int reachX, int reachY) { return std::make_unique<Neighbours>(reachX, reachY); }
std::unique_ptr<Layer> make_tanh(Matrix matrix) { return std::make_unique<Tanh>(std::move(matrix)); }
std::unique_ptr<Layer> make_maxima(int width, int height) { return std::make_unique<Maxima>(width, height); }
std::unique_ptr<Layer> make_memory(std::span<const Matrix> gates, bool onlyEnds)
{
    return std::make_unique<Memory>(gates, onlyEnds);
}
std::unique_ptr<Layer> make_turned(Turn turn, std::unique_ptr<const Layer> layer)
{
    return std::make_unique<Turned>(turn, std::move(layer));
}

} // namespace reading
