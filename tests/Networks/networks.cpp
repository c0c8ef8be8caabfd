// The networks beside the recognition library's own: the same answers, whatever the processor.
#include <algorithm>
#include <cstring>
#include <dlfcn.h>
#include <doctest/doctest.h>
#include <fstream>
#include <leptonica/allheaders.h>
#include <random>
#include <tesseract/baseapi.h>
#include <tesseract/resultiterator.h>

#include "decoder.h"
#include "layers.h"
#include "library_types.h"
#include "network.h"
#include "qvkit/kernels.h"
#include "utf8.h"

using namespace reading;

namespace {

constexpr const char *LINES = QV_TEST_DATA "/../OCRMGR/host/lines.png";

std::vector<char> file_of(const std::string &model)
{
    std::ifstream file(std::string(QV_MODELS) + "/" + model + ".traineddata", std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The part of a model file that holds its network.
std::vector<char> network_of(const std::string &model)
{
    constexpr size_t PART = 17;
    const std::vector<char> bytes = file_of(model);
    REQUIRE(bytes.size() > 4 + 8 * (PART + 2));
    int64_t places[2];
    std::memcpy(places, bytes.data() + 4 + 8 * PART, sizeof places);
    return {bytes.begin() + places[0], bytes.begin() + places[1]};
}

std::shared_ptr<const Network> ours;
int compared = 0, alike = 0, depth = 0;
std::vector<Likelihoods> pieces;

} // namespace

// The library finds this function before its own, and each line comes by here.
void tesseract::Series::Forward(bool debug, const NetworkIO &input, const TransposedArray *turned,
                                NetworkScratch *scratch, NetworkIO *output)
{
    using Function =
        void (*)(Series *, bool, const NetworkIO &, const TransposedArray *, NetworkScratch *, NetworkIO *);
    static const auto forward = reinterpret_cast<Function>(dlsym(
        RTLD_NEXT, "_ZN9tesseract6Series7ForwardEbRKNS_9NetworkIOEPKNS_15TransposedArrayEPNS_14NetworkScratchEPS1_"));
    ++depth;
    forward(this, debug, input, turned, scratch, output);
    if (--depth > 0) // a series within the network
        return;
    Grid picture(input.map.height, input.map.width, 1);
    std::copy_n(input.bytes.values, picture.size(), picture.values.get());
    const Likelihoods read = ours->run(std::move(picture));
    const Array<float> &truth = output->floats;
    pieces.push_back(
        {truth.rows, truth.columns, {truth.values, truth.values + size_t(truth.rows) * size_t(truth.columns)}});
    ++compared;
    alike += read.steps == truth.rows && read.codes == truth.columns &&
             std::equal(read.values.begin(), read.values.end(), truth.values);
}

TEST_CASE("lines are read as the library reads them, to the last bit")
{
    ours = Network::read(network_of("eng"));
    REQUIRE(ours);
    tesseract::TessBaseAPI engine;
    REQUIRE(engine.Init(QV_MODELS, "eng", tesseract::OEM_LSTM_ONLY) == 0);
    Pix *page = pixRead(LINES);
    REQUIRE(page);
    engine.SetImage(page);
    CHECK(engine.Recognize(nullptr) == 0);
    pixDestroy(&page);
    CHECK(compared > 0);
    CHECK(alike == compared);

    // And what the library makes of them, sign by sign.
    const std::vector<char> file = file_of("eng");
    const std::shared_ptr<const Model> model = Model::read(file);
    REQUIRE(model);
    const std::unique_ptr<tesseract::ResultIterator> truth(engine.GetIterator());
    int count = 0;
    for (const Likelihoods &piece : pieces)
        for (const ReadSign &sign : decode(*model, piece, {})) {
            const std::unique_ptr<char[]> text(truth->GetUTF8Text(tesseract::RIL_SYMBOL));
            REQUIRE(text);
            std::string own;
            for (char32_t character : model->signs[size_t(sign.sign)].text)
                append_utf8(own, character);
            CHECK(own == text.get());
            CHECK(100 + 5 * sign.certainty == doctest::Approx(truth->Confidence(tesseract::RIL_SYMBOL)));
            CHECK(sign.afterSpace == truth->IsAtBeginningOf(tesseract::RIL_WORD));
            truth->Next(tesseract::RIL_SYMBOL);
            ++count;
        }
    CHECK(count > 40);
}

TEST_CASE("a damaged or unknown network is left to the library")
{
    const std::vector<char> bytes = network_of("eng");
    CHECK_FALSE(Network::read({}));
    for (const size_t size : {10, 100, 1000, 100000})
        CHECK_FALSE(Network::read({bytes.data(), size}));
    std::vector<char> other = bytes;
    const std::string_view kind = "Softmax";
    *std::search(other.begin(), other.end(), kind.begin(), kind.end()) = 'X';
    CHECK_FALSE(Network::read(other));
}

TEST_CASE("all processors compute the same")
{
    std::mt19937 random(7);
    const auto bytes = [&](size_t count) {
        std::vector<int8_t> values(count);
        for (int8_t &value : values)
            value = int8_t(int(random() % 255) - 127);
        return values;
    };
    for (const auto &[outputs, inputs] : {std::pair{16, 9}, {111, 192}, {4 * 48, 64}, {4 * 192, 288}}) {
        CAPTURE(outputs);
        const std::vector<double> scales(size_t(outputs), 0.004);
        const Matrix matrix(outputs, inputs + 1, bytes(size_t(outputs) * size_t(inputs + 1)), scales);
        std::vector<int8_t> place = bytes(size_t(inputs));
        std::vector<int8_t> other = bytes(size_t(inputs));
        place.resize(size_t(matrix.padded_inputs()));
        other.resize(place.size());
        std::vector<std::vector<float>> sums, states;
        std::vector<std::vector<int8_t>> answers;
        for (const Kernels *kernels : usable_kernels()) {
            std::vector<float> results(size_t(matrix.padded_outputs())), beside(results.size());
            const int8_t *const inputs[] = {other.data(), place.data(), other.data(), place.data(), place.data()};
            float *const outputsOfAll[] = {beside.data(), beside.data(), beside.data(), beside.data(), results.data()};
            matrix.multiply(*kernels, 5, inputs, outputsOfAll);
            CHECK(results == beside); // the same alone and with others
            std::vector<float> state(results.size() / 4 / 16 * 16, 0.25f);
            std::vector<int8_t> outputs(results.size());
            kernels->tanh(int(results.size()), results.data(), outputs.data());
            kernels->remember(int(state.size()), results.data(), state.data(), outputs.data());
            sums.push_back(results);
            states.push_back(state);
            answers.push_back(outputs);
        }
        for (size_t i = 1; i < sums.size(); ++i) {
            CHECK(sums[i] == sums[0]);
            CHECK(states[i] == states[0]);
            CHECK(answers[i] == answers[0]);
        }
    }
}
