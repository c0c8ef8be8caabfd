/*
 * Trains a network with one hidden layer by small steps, one example at a time. learn_network
 * begins with first_guess; in each round, threads draw and vary the examples side by side, then
 * learn goes through them in order on the calling thread, as each step changes the weights that
 * the next one reads. The generators have fixed seeds and each example has a fixed place, so the
 * order in which threads finish does not matter.
 */
#include "learn_network.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <thread>

namespace handprint {
namespace {

constexpr int ROUNDS = 80, EXAMPLES = 16'000; // in each
constexpr float FIRST_STEP = 0.012f, LAST_STEP = 0.0002f;

struct Example {
    Shape shape;
    int kind;
};

// The source must hold at least one drawing, or the remainder would be taken by zero.
const Drawn &any_of(const Source &source, std::mt19937 &random) { return source.drawn[random() % source.drawn.size()]; }

// Picks a source as often as its share says. With shares 15, 10, 25 and 50, a draw of 30 falls to
// 15, 5 and -20, so the third is taken.
const Source &any_source(const std::vector<Source> &sources, std::mt19937 &random)
{
    int all = 0;
    for (const Source &source : sources)
        all += source.share;
    int left = int(random() % unsigned(all));
    for (const Source &source : sources)
        if ((left -= source.share) < 0)
            return source;
    return sources.back();
}

// Lays the second over the first, moved right by 45 to 64 hundredths of the side and up or down by
// at most 3 pixels. With a side of 80 that is 36 to 51 pixels.
PixPtr beside(const PixPtr &a, const PixPtr &b, std::mt19937 &random)
{
    const int side = pixGetWidth(a.get()), apart = side * int(45 + random() % 20) / 100;
    PixPtr both = made(pixCreate(2 * side, std::max(side, pixGetHeight(b.get())), 1));
    pixRasterop(both.get(), 0, 0, side, side, PIX_SRC, a.get(), 0, 0);
    pixRasterop(both.get(), apart, int(random() % 7) - 3, pixGetWidth(b.get()), pixGetHeight(b.get()),
                PIX_SRC | PIX_DST, b.get(), 0, 0);
    return both;
}

PixPtr half_of(PixPtr digit, std::mt19937 &random)
{
    const int side = pixGetWidth(digit.get()), cut = side * int(40 + random() % 20) / 100;
    const bool first = random() % 2;
    pixRasterop(digit.get(), first ? 0 : cut, 0, first ? cut : side - cut, side, PIX_CLR, nullptr, 0, 0);
    return digit;
}

// Chances 0 to 4 give a pair and 5 to 7 a half, both taught as no digit. A 1 that draws 5 to 7
// stays whole.
Example any_example(const std::vector<Source> &sources, std::mt19937 &random)
{
    constexpr unsigned PAIRS = 5, HALVES = 3; // of 100
    const Drawn &drawn = any_of(any_source(sources, random), random);
    PixPtr digit = drawn.strokes.varied(random);
    const unsigned chance = random() % 100;
    if (chance < PAIRS)
        return {
            shape_of(beside(digit, any_of(any_source(sources, random), random).strokes.varied(random), random).get()),
            NO_DIGIT};
    if (chance < PAIRS + HALVES && drawn.kind != 1) // half a 1 is one as well
        return {shape_of(half_of(std::move(digit), random).get()), NO_DIGIT};
    return {shape_of(digit.get()), drawn.kind};
}

std::vector<Example> examples_of_round(const std::vector<Source> &sources, int round)
{
    constexpr int THREADS = 4;
    std::vector<Example> examples(EXAMPLES);
    std::vector<std::thread> threads;
    for (int thread = 0; thread < THREADS; ++thread)
        threads.emplace_back([&, thread] {
            // The seed differs for each thread and round: round 2, thread 3 has 11. Each thread
            // writes only every fourth example, from its own number on, so no lock is needed.
            std::mt19937 random(unsigned(round * THREADS + thread));
            for (int i = thread; i < EXAMPLES; i += THREADS)
                examples[size_t(i)] = any_example(sources, random);
        });
    for (std::thread &thread : threads)
        thread.join();
    return examples;
}

Network first_guess()
{
    std::mt19937 random(7);
    const auto fill = [&](std::vector<float> &weights, int units, float spread) {
        // Stops before the last row of weights, which learn treats as the constant terms; they
        // stay as Network made them.
        for (size_t i = 0; i + size_t(units) < weights.size(); ++i)
            weights[i] = spread * (float(random() % 2001) / 1000 - 1);
    };
    Network network;
    fill(network.first, Network::HIDDEN, 0.1f);
    fill(network.second, KINDS, 0.12f);
    return network;
}

// One step down the slope of the error. Answers whether the network had been right.
bool learn(Network &network, const Example &example, float step)
{
    const auto hidden = network.hidden_of(example.shape);
    auto error = network.answer_of(hidden);
    const bool wasRight = std::max_element(error.begin(), error.end()) - error.begin() == example.kind;
    error[size_t(example.kind)] -= 1;
    std::array<float, Network::HIDDEN> change{};
    for (size_t unit = 0; unit < hidden.size(); ++unit) {
        // A silent unit gets no change, neither in its weights to the answers nor, as change stays
        // 0, in those from the inputs.
        if (hidden[unit] <= 0)
            continue;
        float *weights = &network.second[unit * KINDS];
        for (size_t kind = 0; kind < KINDS; ++kind) {
            // Has to read the weight before the next line alters it.
            change[unit] += step * error[kind] * weights[kind];
            weights[kind] -= step * error[kind] * hidden[unit];
        }
    }
    for (size_t kind = 0; kind < KINDS; ++kind)
        network.second[hidden.size() * KINDS + kind] -= step * error[kind];
    for (size_t input = 0; input <= example.shape.size(); ++input) {
        // The place after the last input stands for a constant 1, which moves the constant terms.
        const float value = input < example.shape.size() ? Network::SCALE * example.shape[input] : 1;
        float *weights = &network.first[input * hidden.size()];
        if (value != 0)
            for (size_t unit = 0; unit < hidden.size(); ++unit)
                weights[unit] -= value * change[unit];
    }
    return wasRight;
}

} // namespace

Network learn_network(const std::vector<Source> &sources)
{
    Network network = first_guess();
    for (int round = 0; round < ROUNDS; ++round) {
        // Shrinks by the same factor each round: 0.012 at first, about 0.0015 after half of the
        // rounds.
        const float step = FIRST_STEP * std::pow(LAST_STEP / FIRST_STEP, float(round) / ROUNDS);
        int right = 0;
        for (const Example &example : examples_of_round(sources, round))
            right += learn(network, example, step);
        std::printf("round %d of %d: %.3f right\n", round + 1, ROUNDS, double(right) / EXAMPLES);
        std::fflush(stdout);
    }
    return network;
}

} // namespace handprint
