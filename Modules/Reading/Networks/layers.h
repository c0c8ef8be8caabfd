// The layers that the networks are made of.
#pragma once

#include "kernels.h"
#include "network.h"

namespace reading {

class Matrix {
public:
    // Row by row, one for each output; the last column is for the input that is always 127.
    Matrix(int outputs, int columns, std::span<const int8_t> weights, std::span<const double> scales);
    // Several matrices over the same inputs, their outputs in a row. All have a multiple of 16.
    explicit Matrix(std::span<const Matrix> parts);

    int outputs() const { return outputs_; }
    int inputs() const { return inputs_; }
    int padded_inputs() const { return groups_ * 4; }
    int padded_outputs() const { return int(scales_.size()); }
    void multiply(const Kernels &with, int count, const int8_t *const *inputs, float *const *results) const
    {
        with.multiply({padded_outputs() / 16, groups_, reinterpret_cast<const int8_t *>(weights_.data()),
                       constants_.data(), shiftedConstants_.data(), scales_.data()},
                      count, inputs, results);
    }
    // Of neighbours in a row.
    void multiply_row(const Kernels &with, const Grid &input, int y, float *results, int distance) const;

private:
    struct alignas(64) Part {
        int8_t weights[64]; // of 16 outputs for 4 inputs
    };
    int outputs_, inputs_, groups_;
    std::vector<Part> weights_;
    std::vector<int32_t> constants_, shiftedConstants_;
    std::vector<float> scales_;
};

// Each place with those around it, column by column.
std::unique_ptr<Layer> make_neighbours(int reachX, int reachY);
std::unique_ptr<Layer> make_tanh(Matrix matrix);
// The largest values of each field.
std::unique_ptr<Layer> make_maxima(int width, int height);
// Reads each row from left to right and remembers what it saw; tells so at each place, or only at the end of the row.
// The gates of its cells: input, its gate, what is kept, output.
std::unique_ptr<Layer> make_memory(std::span<const Matrix> gates, bool onlyEnds);

enum class Turn { LEFT_RIGHT, ROWS_COLUMNS };
// The picture is turned for the layer, and its answer is turned back.
std::unique_ptr<Layer> make_turned(Turn turn, std::unique_ptr<const Layer> layer);

} // namespace reading
