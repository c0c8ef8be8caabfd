// A layer begins with its kind, its switches and its sizes; those that hold others name their number and follow with
// them. After the last comes what the network was trained with, of which only the seed of its noise counts here.
#include "network.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <optional>
#include <string>

#include "layers.h"

namespace reading {
namespace {

// Thrown for what is not known here.
struct Unknown {};

void demand(bool known)
{
    if (!known)
        throw Unknown{};
}

struct Head {
    std::string kind;
    int32_t switches, inputs, outputs;
};

} // namespace

class NetworkFile {
public:
    explicit NetworkFile(std::span<const char> bytes) : rest_(bytes) {}

    std::shared_ptr<const Network> read()
    {
        const Head all = read_head();
        demand(all.kind == "Series");
        const auto network = std::make_shared<Network>();
        const auto count = take<uint32_t>();
        for (uint32_t i = 0; i + 1 < count; ++i)
            read_layer(network->layers_);
        const Head last = read_head();
        demand(last.kind == "Softmax");
        network->codes_ = std::make_unique<Matrix>(read_matrix());
        skip_rates(all);
        take_text(); // how the network was described
        take<int32_t>();
        take<int32_t>();
        const uint64_t round = uint64_t(int64_t(take<int32_t>()));
        network->noise_.seed(round * 0x10000001);
        network->noise_();
        network->noCode_ = take<int32_t>();
        network->height_ = height_;
        network->columns_ = columns_;
        return network;
    }

private:
    using Layers = std::vector<std::unique_ptr<const Layer>>;

    template <class Value>
    Value take()
    {
        Value value;
        demand(rest_.size() >= sizeof value);
        std::memcpy(&value, rest_.data(), sizeof value);
        rest_ = rest_.subspan(sizeof value);
        return value;
    }

    template <class Value>
    std::vector<Value> take_all(size_t count)
    {
        demand(count <= rest_.size() / sizeof(Value));
        std::vector<Value> values(count);
        std::memcpy(values.data(), rest_.data(), count * sizeof(Value));
        rest_ = rest_.subspan(count * sizeof(Value));
        return values;
    }

    std::string take_text()
    {
        const std::vector<char> letters = take_all<char>(take<uint32_t>());
        return {letters.begin(), letters.end()};
    }

    Head read_head()
    {
        demand(take<int8_t>() == 0); // else the kind is a number
        Head head;
        head.kind = take_text();
        take<int8_t>(); // both are for training
        take<int8_t>();
        head.switches = take<int32_t>();
        head.inputs = take<int32_t>();
        head.outputs = take<int32_t>();
        take<int32_t>(); // the number of weights
        take_text();     // its name
        return head;
    }

    void skip_rates(const Head &head)
    {
        constexpr int32_t OWN_RATES = 64;
        if (head.switches & OWN_RATES)
            take_all<float>(take<uint32_t>());
    }

    Matrix read_matrix()
    {
        constexpr uint8_t BYTES = 1, DOUBLES = 128;
        constexpr uint32_t MOST = 0xFFFF;
        const auto mode = take<uint8_t>();
        demand(mode & DOUBLES);
        const auto outputs = take<uint32_t>(), columns = take<uint32_t>();
        demand(outputs > 0 && outputs <= MOST && columns > 1 && columns <= MOST);
        if (!(mode & BYTES))
            return read_exact_matrix(outputs, columns);
        take<int8_t>(); // stands for missing weights
        const std::vector<int8_t> weights = take_all<int8_t>(size_t(outputs) * columns);
        const std::vector<double> scales = take_all<double>(take<uint32_t>());
        demand(scales.size() >= outputs);
        return Matrix(int(outputs), int(columns), weights, scales);
    }

    // The larger models, made for training. 8 bits for each weight serve them as well.
    Matrix read_exact_matrix(uint32_t outputs, uint32_t columns)
    {
        constexpr double FULL = 127;
        take<double>(); // stands for missing weights
        const std::vector<double> exact = take_all<double>(size_t(outputs) * columns);
        std::vector<int8_t> weights(exact.size());
        std::vector<double> scales(outputs);
        for (size_t row = 0; row < outputs; ++row) {
            double most = 0;
            for (size_t i = row * columns; i < (row + 1) * columns; ++i)
                most = std::max(most, std::abs(exact[i]));
            scales[row] = most > 0 ? most / FULL : 1;
            for (size_t i = row * columns; i < (row + 1) * columns; ++i)
                weights[i] = int8_t(std::lround(exact[i] / scales[row]));
        }
        return Matrix(int(outputs), int(columns), weights, scales);
    }

    std::unique_ptr<const Layer> read_memory(const Head &head)
    {
        const auto inputs = take<int32_t>();
        std::vector<Matrix> gates;
        for (int i = 0; i < 4; ++i)
            gates.push_back(read_matrix());
        for (const Matrix &gate : gates) // others look at the row above, too
            demand(gate.outputs() == head.outputs && gate.outputs() % 16 == 0 && gate.inputs() == inputs &&
                   inputs == head.inputs + head.outputs);
        return make_memory(gates, head.kind == "SummLSTM");
    }

    // Within a turned layer there is one.
    std::unique_ptr<const Layer> read_only_layer(const Head &around)
    {
        demand(take<uint32_t>() == 1);
        Layers layers;
        read_layer(layers);
        demand(layers.size() == 1);
        skip_rates(around);
        return std::move(layers.front());
    }

    void read_layer(Layers &layers)
    {
        const Head head = read_head();
        if (head.kind == "Input") {
            const std::vector<int32_t> shape = take_all<int32_t>(5); // one grey picture, of any width
            demand(shape[0] == 1 && shape[1] > 1 && shape[2] == 0 && shape[3] == 1);
            height_ = shape[1];
        } else if (head.kind == "Series") {
            for (auto count = take<uint32_t>(); count > 0; --count)
                read_layer(layers);
            skip_rates(head);
        } else if (head.kind == "Convolve") {
            const auto x = take<int32_t>(), y = take<int32_t>();
            demand(x >= 0 && x <= 8 && y >= 0 && y <= 8);
            layers.push_back(make_neighbours(x, y));
        } else if (head.kind == "Tanh") {
            demand(head.outputs % 16 == 0);
            Matrix matrix = read_matrix();
            demand(matrix.outputs() == head.outputs);
            layers.push_back(make_tanh(std::move(matrix)));
        } else if (head.kind == "Maxpool") {
            const auto x = take<int32_t>(), y = take<int32_t>();
            demand(x > 0 && y > 0 && x <= 8);
            columns_ *= x;
            layers.push_back(make_maxima(x, y));
        } else if (head.kind == "LSTM" || head.kind == "SummLSTM") {
            layers.push_back(read_memory(head));
        } else if (head.kind == "RTLReversed") {
            layers.push_back(make_turned(Turn::LEFT_RIGHT, read_only_layer(head)));
        } else if (head.kind == "XYTranspose") {
            layers.push_back(make_turned(Turn::ROWS_COLUMNS, read_only_layer(head)));
        } else {
            throw Unknown{};
        }
    }

    std::span<const char> rest_;
    int height_ = 0, columns_ = 1;
};

namespace {

// The sum is built up in the order of the codes, as the library does it.
void make_likelihoods(std::span<float> values)
{
    constexpr float LEAST = -86; // what is smaller would come to nothing
    const float most = *std::max_element(values.begin(), values.end());
    float sum = 0;
    for (float &value : values) {
        value = std::exp(std::max(value - most, LEAST));
        sum += value;
    }
    for (float &value : values)
        value /= sum;
}

} // namespace

std::shared_ptr<const Network> Network::read(std::span<const char> bytes)
{
    try {
        return NetworkFile(bytes).read();
    } catch (const Unknown &) {
        return nullptr;
    }
}

int Network::codes() const { return codes_->outputs(); }

Likelihoods Network::run(Grid pixels) const
{
    std::vector<Grid> one;
    one.push_back(std::move(pixels));
    return run(std::move(one)).front();
}

std::vector<Likelihoods> Network::run(std::vector<Grid> pictures) const
{
    std::vector<Noise> noises(pictures.size(), noise_);
    for (const auto &layer : layers_)
        pictures = layer->run(std::move(pictures), noises);
    std::vector<Likelihoods> all;
    for (const Grid &picture : pictures)
        all.push_back(likelihoods_of(picture));
    return all;
}

Likelihoods Network::likelihoods_of(const Grid &last) const
{
    if (last.size() == 0 || last.height != 1 || last.depth != codes_->inputs())
        return {};
    const size_t codes = size_t(codes_->outputs()), padded = size_t(codes_->padded_outputs());
    Likelihoods result{last.width, codes_->outputs(), std::vector<float>(size_t(last.width) * codes)};
    std::vector<float> rows(size_t(last.width) * padded);
    codes_->multiply_row(kernels(), last, 0, rows.data(), int(padded));
    for (size_t x = 0; x < size_t(last.width); ++x) {
        make_likelihoods({&rows[x * padded], codes});
        std::copy_n(&rows[x * padded], codes, &result.values[x * codes]);
    }
    return result;
}

} // namespace reading
