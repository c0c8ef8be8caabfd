/*
 * Runs pictures through the layers of a network and gives back one grid for each picture, in the
 * same order. Some layers take the pictures one by one, while Memory mixes the rows of all
 * pictures so that several share one way through the weights. Tanh and Memory multiply with a
 * Matrix, which brings its weights into the order that the kernels read, and leave the arithmetic
 * to the kernels of this processor. Turned wraps another layer and changes only the direction in
 * which it sees the picture. Buffers and cell states live within a single run, so the layers
 * themselves stay constant.
 */
#include "layers.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace reading {
namespace {

// In the bytes of a grid, FULL stands for 1.0.
constexpr int BLOCK = 16, GROUP = 4, FULL = 127;

// For values from 0 on: in steps of 16, 17 gives 32 and 16 stays 16.
int rounded_up(int value, int step) { return (value + step - 1) / step * step; }

// Looks at each picture alone.
class PictureLayer : public Layer {
public:
    std::vector<Grid> run(std::vector<Grid> pictures, std::span<Noise> noises) const override
    {
        // Noise i belongs to picture i, so there must be at least as many noises as pictures.
        for (size_t i = 0; i < pictures.size(); ++i)
            pictures[i] = run(pictures[i], noises[i]);
        return pictures;
    }

private:
    virtual Grid run(const Grid &input, Noise &noise) const = 0;
};

// Makes each place deeper: with a reach of 1 both ways and a depth of 1, it gets 9 bytes, the left
// column from top to bottom, then the middle one, then the right one. What lies outside the
// picture is filled with noise.
class Neighbours : public PictureLayer {
public:
    Neighbours(int reachX, int reachY) : reachX_(reachX), reachY_(reachY) {}

private:
    // Where all is inside the picture, the columns around a place lie one behind the other. They are few bytes at each place,
    // which are copied faster by more than there are: the next place covers what is too much.
    Grid run(const Grid &input, Noise &noise) const override
    {
        // A copy can run up to AT_ONCE - 1 bytes past its place. So places must be filled from
        // left to right and rows from top to bottom, and both the columns and the grid need that
        // much room behind their end.
        constexpr int AT_ONCE = Grid::ROOM;
        const int column = (2 * reachY_ + 1) * input.depth, all = (2 * reachX_ + 1) * column;
        Grid output(input.height, input.width, all);
        std::vector<int8_t> columns(size_t(input.width) * size_t(column) + AT_ONCE);
        for (int y = 0; y < input.height; ++y) {
            // Near the upper and lower edge the columns are not filled at all, and each place of
            // such a row goes through copy_at_edge.
            const bool inside = y >= reachY_ && y + reachY_ < input.height;
            // Row i of the window goes to byte i * depth of each column, so that column x is whole
            // from x * column on.
            for (int i = 0; inside && i <= 2 * reachY_; ++i)
                copy_row(input, y - reachY_ + i, &columns[size_t(i * input.depth)], column);
            for (int x = 0; x < input.width; ++x)
                if (inside && x >= reachX_ && x + reachX_ < input.width)
                    for (int done = 0; done < all; done += AT_ONCE)
                        std::copy_n(&columns[size_t((x - reachX_) * column + done)], AT_ONCE, output.at(y, x) + done);
                else
                    copy_at_edge(input, y, x, noise, output.at(y, x));
        }
        return output;
    }

    static void copy_row(const Grid &input, int y, int8_t *to, int distance)
    {
        const int8_t *from = input.at(y, 0);
        if (input.depth == 1)
            for (int x = 0; x < input.width; ++x)
                to[x * distance] = from[x];
        else
            for (int x = 0; x < input.width; ++x)
                std::copy_n(from + x * input.depth, input.depth, to + x * distance);
    }

    // Must write in the same order as the quick way in run: column by column, each from top to
    // bottom. Noise is drawn in this order too, one number for each missing byte, so another order
    // would give other bytes.
    void copy_at_edge(const Grid &input, int y, int x, Noise &noise, int8_t *to) const
    {
        for (int besideX = x - reachX_; besideX <= x + reachX_; ++besideX)
            for (int besideY = y - reachY_; besideY <= y + reachY_; ++besideY, to += input.depth)
                if (besideX >= 0 && besideX < input.width && besideY >= 0 && besideY < input.height)
                    std::copy_n(input.at(besideY, besideX), input.depth, to);
                else
                    std::generate_n(to, input.depth, [&] { return pixel_of(noise); });
    }

    // Rounded, from -FULL to FULL.
    static int8_t pixel_of(Noise &noise) { return int8_t(int(FULL * 2.0 * double(noise()) / INT32_MAX + 0.5) - FULL); }

    const int reachX_, reachY_;
};

class Tanh : public PictureLayer {
public:
    explicit Tanh(Matrix matrix) : matrix_(std::move(matrix)) {}

private:
    Grid run(const Grid &input, Noise &) const override
    {
        const Kernels &best = kernels();
        const int depth = matrix_.outputs(), padded = matrix_.padded_outputs();
        Grid output(input.height, input.width, depth);
        // Multiplying writes whole blocks of 16, so the last place of a row needs room for padded
        // floats, not just for depth.
        std::vector<float> row(size_t(input.width) * size_t(depth) + size_t(padded));
        for (int y = 0; y < input.height; ++y) {
            matrix_.multiply_row(best, input, y, row.data(), depth);
            // Works in whole registers and can write past the end of the row. The next row covers
            // that, so the rows must go downwards.
            best.tanh(input.width * depth, row.data(), output.at(y, 0));
        }
        return output;
    }

    const Matrix matrix_;
};

class Maxima : public PictureLayer {
public:
    Maxima(int width, int height) : width_(width), height_(height) {}

private:
    Grid run(const Grid &input, Noise &) const override
    {
        const Kernels &best = kernels();
        // Fields do not overlap, and what does not fill a whole one is left out: 50 rows in fields
        // of 3 give 16.
        Grid output(input.height / height_, input.width / width_, input.depth);
        std::vector<int8_t> row(size_t(input.width) * size_t(input.depth));
        for (int y = 0; y < output.height; ++y) {
            // First the rows of a field are joined over the whole width, in long runs that suit
            // the kernel, then the few places side by side.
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

    const int width_, height_;
};

class Memory : public Layer {
public:
    // The four gate matrices become one, so a single multiplication gives all gates, one after the
    // other, as remember reads them. Each must have as many outputs as the first.
    Memory(std::span<const Matrix> gates, bool onlyEnds)
        : cells_(gates.front().outputs()), gates_(gates), onlyEnds_(onlyEnds)
    {
    }

    std::vector<Grid> run(std::vector<Grid> pictures, std::span<Noise>) const override
    {
        std::vector<Grid> outputs;
        std::vector<Row> rows;
        for (const Grid &picture : pictures)
            outputs.emplace_back(picture.height, onlyEnds_ ? 1 : picture.width, cells_);
        // Rows keep pointers into both lists, so all outputs must be there before the first row is
        // added: a list that grows moves its grids.
        for (size_t i = 0; i < pictures.size(); ++i)
            for (int y = 0; y < pictures[i].height; ++y)
                rows.push_back({&pictures[i], &outputs[i], y});
        // Rows of similar length then share a batch, and within a batch those that end first stand
        // last, as read needs it.
        std::stable_sort(rows.begin(), rows.end(),
                         [](const Row &a, const Row &b) { return a.input->width > b.input->width; });
        // Used again for each batch. Without rows there are no readers, and the loop below does
        // not run.
        std::vector<Reader> readers(std::min(rows.size(), AT_ONCE));
        for (Reader &reader : readers)
            reader = {std::vector<int8_t>(size_t(gates_.padded_inputs())),
                      std::vector<float>(size_t(gates_.padded_outputs())), std::vector<float>(size_t(cells_))};
        for (size_t first = 0; first < rows.size(); first += AT_ONCE)
            read(std::span(rows).subspan(first, std::min(AT_ONCE, rows.size() - first)), readers);
        return outputs;
    }

private:
    // As many as the widest kernel multiplies together.
    static constexpr size_t AT_ONCE = 4;

    struct Row {
        const Grid *input;
        Grid *output;
        int y;
    };
    struct Reader {
        std::vector<int8_t> seen; // the place, then what came out of the one before
        std::vector<float> results, state;
    };

    // Side by side, the longest first.
    void read(std::span<const Row> rows, std::vector<Reader> &readers) const
    {
        const Kernels &best = kernels();
        const int depth = rows.front().input->depth;
        const int8_t *inputs[AT_ONCE];
        float *results[AT_ONCE];
        for (size_t i = 0; i < rows.size(); ++i) {
            // Clears what the batch before left behind. The bytes after depth + cells_ are never
            // written and keep their 0 from the start, as the padding of the inputs must.
            std::fill(readers[i].state.begin(), readers[i].state.end(), 0.0f);
            std::fill_n(readers[i].seen.begin() + depth, cells_, int8_t(0));
            inputs[i] = readers[i].seen.data();
            results[i] = readers[i].results.data();
        }
        for (int x = 0; x < rows.front().input->width; ++x) {
            // Rows that are at their end drop out at the back. With widths 9, 7, 7 and 4, three
            // are left from x = 4 on and one from x = 7 on. The first is the longest, so the list
            // never gets empty here.
            while (rows.back().input->width <= x)
                rows = rows.first(rows.size() - 1);
            for (size_t i = 0; i < rows.size(); ++i)
                std::copy_n(rows[i].input->at(rows[i].y, x), depth, readers[i].seen.data());
            gates_.multiply(best, int(rows.size()), inputs, results);
            for (size_t i = 0; i < rows.size(); ++i) {
                // The answer is written right behind the place in the input, where the next
                // multiplication finds it.
                int8_t *const last = readers[i].seen.data() + depth;
                best.remember(cells_, results[i], readers[i].state.data(), last);
                if (!onlyEnds_ || x + 1 == rows[i].input->width)
                    std::copy_n(last, cells_, rows[i].output->at(rows[i].y, onlyEnds_ ? 0 : x));
            }
        }
    }

    const int cells_;
    const Matrix gates_;
    const bool onlyEnds_;
};

class Turned : public Layer {
public:
    Turned(Turn turn, std::unique_ptr<const Layer> layer) : turn_(turn), layer_(std::move(layer)) {}

    std::vector<Grid> run(std::vector<Grid> pictures, std::span<Noise> noises) const override
    {
        for (Grid &picture : pictures)
            picture = turned(picture);
        pictures = layer_->run(std::move(pictures), noises);
        for (Grid &picture : pictures)
            picture = turned(picture);
        return pictures;
    }

private:
    // Both turns undo themselves, so the same function serves before and after the layer. It goes
    // by the size of what it gets, since the layer may change it: 48 rows by 200 columns become
    // 200 by 48, and an answer of 200 by 1 comes back as 1 by 200.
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

// All arrays start with 0 and have room for whole blocks and groups, so outputs and inputs that
// only fill these up add nothing.
Matrix::Matrix(int outputs, int columns, std::span<const int8_t> weights, std::span<const double> scales)
    : outputs_(outputs), inputs_(columns - 1), groups_(rounded_up(inputs_, GROUP) / GROUP),
      weights_(size_t(rounded_up(outputs, BLOCK) / BLOCK) * size_t(groups_)),
      constants_(size_t(rounded_up(outputs, BLOCK))), shiftedConstants_(constants_.size()), scales_(constants_.size())
{
    for (int i = 0; i < outputs; ++i) {
        const int8_t *row = &weights[size_t(i) * size_t(columns)];
        const size_t block = size_t(i / BLOCK) * size_t(groups_);
        int sum = 0;
        for (int j = 0; j < inputs_; ++j) {
            // Output 18 and input 6 lie in block 1 and group 1, at byte 2 * 4 + 2 = 10.
            weights_[block + size_t(j / GROUP)].weights[i % BLOCK * GROUP + j % GROUP] = row[j];
            sum += row[j];
        }
        constants_[size_t(i)] = row[inputs_] * FULL;
        // Inputs that are 128 larger make the sum larger by 128 times the weights. A weight of 3
        // and an input of -5 give 123 * 3 = 369, and 369 - 384 is -15 again.
        shiftedConstants_[size_t(i)] = constants_[size_t(i)] - 128 * sum;
        // The inputs, the constant one included, are 127 times what they stand for, which is taken
        // back here.
        scales_[size_t(i)] = float(scales[size_t(i)] / FULL);
    }
}

// Needs at least one part. The blocks are just put one behind the other, so a part whose last
// block is not full would move all outputs after it.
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

void Matrix::multiply_row(const Kernels &with, const Grid &input, int y, float *results, int distance) const
{
    // Keeps the lists of pointers small and on the stack: a width of 70 goes as 32, 32 and 6.
    constexpr int AT_ONCE = 32;
    const int8_t *inputs[AT_ONCE];
    float *outputs[AT_ONCE];
    for (int first = 0; first < input.width; first += AT_ONCE) {
        const int count = std::min(AT_ONCE, input.width - first);
        for (int i = 0; i < count; ++i) {
            inputs[i] = input.at(y, first + i);
            outputs[i] = results + ptrdiff_t(first + i) * distance;
        }
        multiply(with, count, inputs, outputs);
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
