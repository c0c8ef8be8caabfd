#include "digits.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <fstream>
#include <iterator>

static_assert(std::endian::native == std::endian::little); // as the file is

namespace handprint {
namespace {

constexpr float TURN = 0.15f;       // radians; people write on tilted paper
constexpr float OTHER_HAND = 1.15f; // how much farther away the other continent's digits seem
constexpr size_t NEIGHBOURS = 6;
constexpr float VOTES = 0.5f; // what theirs count beside the network's

struct Neighbour {
    float distance;
    uint8_t kind;
};

} // namespace

bool Digits::load(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    const std::vector<char> bytes{std::istreambuf_iterator<char>(stream), {}};
    TableHeader header;
    if (bytes.size() < sizeof header)
        return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    const size_t shapes = (size_t(header.axes) + 1) * sizeof(Shape), sample = size_t(header.axes) + 1;
    if (std::memcmp(header.magic, "QVD2", 4) != 0 || header.features != Shape().size() || !header.axes ||
        header.samples < NEIGHBOURS ||
        bytes.size() != sizeof header + shapes + header.samples * sample + network_.bytes())
        return false;
    const char *at = bytes.data() + sizeof header;
    std::memcpy(mean_.data(), at, sizeof mean_);
    basis_.resize(header.axes);
    std::memcpy(basis_.data(), at + sizeof mean_, basis_.size() * sizeof(Shape));
    at += shapes;
    axes_ = header.axes;
    for (uint32_t i = 0; i < header.samples; ++i, at += sample) {
        kinds_.push_back(uint8_t(at[0]));
        for (int axis = 1; axis <= axes_; ++axis)
            places_.push_back(header.step * float(static_cast<signed char>(at[axis])));
    }
    network_.load(at);
    return true;
}

std::vector<float> Digits::project(const Shape &shape) const
{
    std::vector<float> place;
    for (const Shape &axis : basis_) {
        float sum = 0;
        for (size_t i = 0; i < shape.size(); ++i)
            sum += (shape[i] - mean_[i]) * axis[i];
        place.push_back(sum);
    }
    return place;
}

Guess Digits::recognize(Pix *ink, Hand hand) const
{
    std::vector<Neighbour> neighbours(kinds_.size(), {1e9f, 0});
    std::array<float, KINDS> likely{};
    for (const float turn : {0.0f, TURN, -TURN}) {
        const Shape shape = shape_of(ink, turn);
        const std::array<float, KINDS> answer = network_.answer_of(network_.hidden_of(shape));
        for (size_t kind = 0; kind < KINDS; ++kind)
            likely[kind] += answer[kind] / 3;
        const std::vector<float> place = project(shape);
        const float *sample = places_.data();
        for (size_t i = 0; i < kinds_.size(); ++i, sample += axes_) {
            float sums[4] = {}; // side by side, for the processor's vectors
            for (int axis = 0; axis + 4 <= axes_; axis += 4)
                for (int lane = 0; lane < 4; ++lane) {
                    const float difference = place[size_t(axis + lane)] - sample[axis + lane];
                    sums[lane] += difference * difference;
                }
            const float distance = (sums[0] + sums[1] + sums[2] + sums[3]) * (kinds_[i] >> 4 == hand ? 1 : OTHER_HAND);
            neighbours[i] = {std::min(neighbours[i].distance, distance), kinds_[i]};
        }
    }
    std::partial_sort(neighbours.begin(), neighbours.begin() + NEIGHBOURS, neighbours.end(),
                      [](const Neighbour &a, const Neighbour &b) { return a.distance < b.distance; });
    float votes[10] = {}, all = 0;
    for (size_t i = 0; i < NEIGHBOURS; ++i) {
        const float vote = 1 / (neighbours[i].distance * neighbours[i].distance + 1e-6f);
        votes[neighbours[i].kind & 15] += vote;
        all += vote;
    }
    for (size_t digit = 0; digit < 10; ++digit)
        likely[digit] += VOTES * votes[digit] / all;
    const auto best = std::max_element(likely.begin(), likely.begin() + 10);
    return {int(best - likely.begin()), neighbours[0].distance, 1 - *best / (1 + VOTES)};
}

} // namespace handprint
