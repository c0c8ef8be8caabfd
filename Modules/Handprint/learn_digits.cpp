// Learns written digits, and keeps a third of them for tests.
//
//   learn_digits digits.csv digits.png typefaces.png digits.shapes held_out.png
//
// digits.csv: 8 by 8 grey values from 0 to 16 and the digit, a line each, sorted by writer. digits.png: white on black, 20 by
// 20 pixels each, 100 in a row, five rows for each digit. held_out.png has the same cells, 60 in a row: for each digit
// a row of the first and a row of the second source.
#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <png.h>
#include <random>
#include <sstream>
#include <vector>

#include "digits.h"
#include "learn_network.h"

namespace {

using namespace handprint;

// AXES is also the number of bytes that write_table stores for a shape after its kind byte.
constexpr int CELL = 20, AXES = 48, HELD_OUT_PER_ROW = 60;

// A square picture, row by row. Places outside it read as white, so between can blend across the
// edge without checks of its own.
struct Grey {
    int side;
    std::vector<float> values; // 0 white, 1 black
    float at(int x, int y) const { return x < 0 || y < 0 || x >= side || y >= side ? 0 : values[size_t(y * side + x)]; }
    float between(float x, float y) const
    {
        // Rounded down, not towards zero, for places before the first pixel: -0.25 gives column -1
        // and right 0.75, so three quarters come from column 0 and one quarter from the white
        // outside.
        const int column = int(std::floor(x)), row = int(std::floor(y));
        const float right = x - float(column), below = y - float(row);
        return (at(column, row) * (1 - right) + at(column + 1, row) * right) * (1 - below) +
               (at(column, row + 1) * (1 - right) + at(column + 1, row + 1) * right) * below;
    }
};

struct Sample {
    Grey grey;
    int digit;
    Hand hand;
    bool heldOut;
};

// Maps pixel centres to pixel centres, hence the halves. From 8 to 20 pixels with a border of 2
// the step is 0.5: x = 2 reads at -0.25 and x = 17 at 7.25. side must exceed twice the border.
Grey enlarge(const Grey &small, int side, int border)
{
    Grey large{side, {}};
    const float step = float(small.side) / float(side - 2 * border);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            large.values.push_back(
                small.between((float(x - border) + 0.5f) * step - 0.5f, (float(y - border) + 0.5f) * step - 0.5f));
    return large;
}

// A file that cannot be opened gives no samples, which main reports. A field that is no number
// makes std::stof throw.
std::vector<Sample> read_european(const char *file)
{
    std::vector<Sample> samples;
    std::ifstream lines(file);
    for (std::string line; std::getline(lines, line);) {
        std::stringstream fields(line);
        Sample sample{{8, {}}, 0, EUROPEAN, false};
        for (std::string field; std::getline(fields, field, ',');)
            sample.grey.values.push_back(std::stof(field) / 16);
        // The digit is the last field and was divided by 16 like the greys: 7 became 0.4375 and is
        // multiplied back here. Taken off, it leaves the greys alone.
        sample.digit = int(std::lround(16 * sample.grey.values.back()));
        sample.grey.values.pop_back();
        sample.grey = enlarge(sample.grey, CELL, 2);
        samples.push_back(sample);
    }
    // Relies on the order by writer: of 90 samples, those from index 60 on are held out. In a
    // mixed order the same hands would be in both parts.
    for (size_t i = samples.size() * 2 / 3; i < samples.size(); ++i) // other writers
        samples[i].heldOut = true;
    return samples;
}

std::vector<Sample> read_american(const char *file)
{
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    if (!png_image_begin_read_from_file(&image, file))
        return {};
    // The format has to be set between the two calls: PNG_IMAGE_SIZE counts with it, and the
    // reading converts to it, here one byte per pixel.
    image.format = PNG_FORMAT_GRAY;
    std::vector<uint8_t> pixels(PNG_IMAGE_SIZE(image));
    png_image_finish_read(&image, nullptr, pixels.data(), 0, nullptr);
    std::vector<Sample> samples;
    const int columns = int(image.width) / CELL, rows = int(image.height) / CELL;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            // The rows are shared out evenly among ten digits: of 50 rows, row 7 gives 70 / 50 =
            // 1. Columns 2, 5, 8 and so on are held out, 33 of 100.
            Sample sample{{CELL, {}}, row * 10 / rows, AMERICAN, column % 3 == 2};
            for (int y = 0; y < CELL; ++y)
                for (int x = 0; x < CELL; ++x)
                    sample.grey.values.push_back(
                        float(pixels[size_t(row * CELL + y) * image.width + size_t(column * CELL + x)]) / 255);
            samples.push_back(sample);
        }
    return samples;
}

// The threshold comes after the blending, so edges follow the blended greys and not the coarse
// pixels.
PixPtr drawn(const Grey &grey, int side, int border)
{
    const Grey large = enlarge(grey, side, border);
    PixPtr ink = made(pixCreate(side, side, 1));
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            pixSetPixel(ink.get(), x, y, large.at(x, y) >= 0.45f);
    return ink;
}

// A source for the digits, and one for what is none.
std::vector<Source> read_typefaces(const char *file)
{
    constexpr int DIGITS = 15, OTHERS = 10; // their shares
    std::vector<Source> sources = {{{}, DIGITS}, {{}, OTHERS}};
    const PixPtr read(pixRead(file));
    if (!read)
        return {};
    // pixThresholdToBinary sets the pixels darker than 128; inverted, the light ones are the ink.
    const PixPtr grey = made(pixConvertTo8(read.get(), 0)), black = made(pixThresholdToBinary(grey.get(), 128)),
                 sheet = made(pixInvert(nullptr, black.get()));
    for (int y = 0; y + DRAWN_SIDE <= pixGetHeight(sheet.get()); y += DRAWN_SIDE)
        for (int x = 0; x + DRAWN_SIDE <= pixGetWidth(sheet.get()); x += DRAWN_SIDE) {
            const PixPtr cell = made(pixCreate(DRAWN_SIDE, DRAWN_SIDE, 1));
            pixRasterop(cell.get(), 0, 0, DRAWN_SIDE, DRAWN_SIDE, PIX_SRC, sheet.get(), x, y);
            // The column of the sheet tells the kind; columns from NO_DIGIT on are all none. The
            // comparison below then picks source 0 or 1.
            const int kind = std::min(x / DRAWN_SIDE, NO_DIGIT);
            sources[kind == NO_DIGIT].drawn.push_back({Strokes(cell.get()), kind});
        }
    return sources;
}

// Puts the written sources behind those of the typefaces; the index below needs EUROPEAN to be 0
// and AMERICAN 1. Held-out samples are skipped here as in write_table, or tests would run on what
// was learned.
std::vector<Source> sources_of(const std::vector<Sample> &samples, const std::vector<Source> &typefaces)
{
    constexpr int EUROPEANS = 25, AMERICANS = 50; // their shares
    std::vector<Source> sources = typefaces;
    sources.push_back({{}, EUROPEANS});
    sources.push_back({{}, AMERICANS});
    for (const Sample &sample : samples)
        if (!sample.heldOut)
            sources[typefaces.size() + sample.hand].drawn.push_back(
                {Strokes(drawn(sample.grey, DRAWN_SIDE, 6).get()), sample.digit});
    return sources;
}

// The principal axes of the shapes, by repeated multiplication with their covariance.
std::vector<Shape> principal_axes(const std::vector<Shape> &shapes, const Shape &mean)
{
    constexpr int ROUNDS = 60;
    constexpr size_t SIZE = Shape().size();
    // The sum is not divided by the number of shapes: that would change the lengths of the
    // products below, not their directions, and lengths are set to 1 anyway.
    std::vector<Shape> covariance(SIZE), axes(AXES);
    for (const Shape &shape : shapes)
        for (size_t i = 0; i < SIZE; ++i)
            for (size_t j = 0; j < SIZE; ++j)
                covariance[i][j] += (shape[i] - mean[i]) * (shape[j] - mean[j]);
    const auto dot = [](const Shape &a, const Shape &b) {
        double sum = 0;
        for (size_t i = 0; i < SIZE; ++i)
            sum += double(a[i]) * double(b[i]);
        return sum;
    };
    std::mt19937 random(5);
    for (Shape &axis : axes)
        for (float &value : axis)
            value = float(random() % 2001) / 1000 - 1;
    for (int round = 0; round < ROUNDS; ++round)
        for (int i = 0; i < AXES; ++i) {
            Shape next;
            for (size_t row = 0; row < SIZE; ++row)
                next[row] = float(dot(covariance[row], axes[size_t(i)]));
            // Takes out what the axis shares with the earlier ones, already renewed in this round.
            // Without it all axes would turn towards the one direction in which the shapes vary
            // most.
            for (int j = 0; j < i; ++j) {
                const double shared = dot(next, axes[size_t(j)]);
                for (size_t k = 0; k < SIZE; ++k)
                    next[k] -= float(shared) * axes[size_t(j)][k];
            }
            const double length = std::sqrt(dot(next, next));
            for (float &value : next)
                value = float(value / length);
            axes[size_t(i)] = next;
        }
    return axes;
}

// Writes the header, the mean, the axes, then for each shape its kind and its places on the axes,
// and at last the weights. A reader has to follow this order and these types, in the byte order of
// the machine.
void write_table(const char *file, const std::vector<Sample> &samples, const std::vector<Drawn> &typefaces,
                 const Network &network)
{
    constexpr int VARIATIONS = 4; // of each typeface's digits
    std::vector<Shape> shapes;
    std::vector<uint8_t> kinds;
    for (const Sample &sample : samples)
        if (!sample.heldOut) {
            shapes.push_back(shape_of(drawn(sample.grey, 66, 3).get()));
            // The upper four bits hold the source, the lower four the digit: a 7 with hand 1 is 16
            // + 7 = 23.
            kinds.push_back(uint8_t(sample.hand << 4 | sample.digit));
        }
    std::mt19937 random(3);
    for (const Drawn &digit : typefaces)
        for (int i = 0; i < VARIATIONS; ++i) {
            shapes.push_back(shape_of(digit.strokes.varied(random).get()));
            kinds.push_back(uint8_t(EUROPEAN << 4 | digit.kind));
        }
    Shape mean{};
    for (const Shape &shape : shapes)
        for (size_t i = 0; i < mean.size(); ++i)
            mean[i] += shape[i] / float(shapes.size());
    const std::vector<Shape> axes = principal_axes(shapes, mean);
    std::vector<float> places;
    float greatest = 0;
    for (const Shape &shape : shapes)
        for (const Shape &axis : axes) {
            float place = 0;
            for (size_t i = 0; i < mean.size(); ++i)
                place += (shape[i] - mean[i]) * axis[i];
            places.push_back(place);
            greatest = std::max(greatest, std::abs(place));
        }
    // The greatest distance becomes 127, so that all places fit a signed byte. With a greatest of
    // 2.54 the step is 0.02, and a place of -1 is stored as -50.
    const TableHeader header = {
        {'Q', 'V', 'D', '2'}, uint16_t(mean.size()), AXES, uint32_t(shapes.size()), greatest / 127};
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char *>(&header), sizeof header);
    out.write(reinterpret_cast<const char *>(mean.data()), sizeof mean);
    out.write(reinterpret_cast<const char *>(axes.data()), std::streamsize(axes.size() * sizeof(Shape)));
    for (size_t i = 0; i < shapes.size(); ++i) {
        out.put(char(kinds[i]));
        for (int axis = 0; axis < AXES; ++axis)
            out.put(char(std::lround(places[i * AXES + size_t(axis)] / header.step)));
    }
    for (const std::vector<float> *weights : {&network.first, &network.second})
        out.write(reinterpret_cast<const char *>(weights->data()), std::streamsize(sizeof(float) * weights->size()));
    std::printf("%zu samples\n", shapes.size());
}

void write_held_out(const char *file, const std::vector<Sample> &samples)
{
    constexpr int WIDTH = HELD_OUT_PER_ROW * CELL, HEIGHT = 20 * CELL;
    std::vector<uint8_t> pixels(size_t(WIDTH) * HEIGHT);
    int filled[20] = {};
    for (const Sample &sample : samples) {
        // A 3 with hand 1 goes to row 2 * 3 + 1 = 7. Once a row is full, further samples for it
        // are passed over; places without a sample stay black.
        const int row = 2 * sample.digit + sample.hand;
        if (!sample.heldOut || filled[row] == HELD_OUT_PER_ROW)
            continue;
        const int left = CELL * filled[row]++;
        for (int y = 0; y < CELL; ++y)
            for (int x = 0; x < CELL; ++x)
                pixels[size_t(row * CELL + y) * WIDTH + size_t(left + x)] =
                    uint8_t(std::lround(255 * sample.grey.at(x, y)));
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = WIDTH;
    image.height = HEIGHT;
    image.format = PNG_FORMAT_GRAY;
    png_image_write_to_file(&image, file, 0, pixels.data(), 0, nullptr);
}

} // namespace

int main(int count, char **arguments)
{
    if (count != 6)
        return std::fprintf(stderr, "learn_digits digits.csv digits.png typefaces.png digits.shapes held_out.png\n"), 2;
    std::vector<Sample> samples = read_european(arguments[1]);
    const std::vector<Sample> american = read_american(arguments[2]);
    const std::vector<Source> typefaces = read_typefaces(arguments[3]);
    if (samples.empty() || american.empty() || typefaces.empty())
        return std::fprintf(stderr, "A file cannot be read.\n"), 1;
    samples.insert(samples.end(), american.begin(), american.end());
    // The learning ends before write_table opens its file. The table gets the typefaces' digits
    // alone, the network also what is none.
    write_table(arguments[4], samples, typefaces.front().drawn, learn_network(sources_of(samples, typefaces)));
    write_held_out(arguments[5], samples);
}
