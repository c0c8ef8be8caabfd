#include <algorithm>
#include <cmath>
#include <cstring>
#include <doctest/doctest.h>
#include <numeric>
#include <random>
#include <vector>

#include "qvkit/stats.h"

namespace {

std::vector<int> shuffled(int first, int last, unsigned seed)
{
    std::vector<int> values(last - first + 1);
    std::iota(values.begin(), values.end(), first);
    std::shuffle(values.begin(), values.end(), std::mt19937(seed));
    return values;
}

struct Record {
    char name[12];
    int key;
};

} // namespace

TEST_CASE("a trimmed mean is exact while at most 32 samples are cut at an end")
{
    for (unsigned seed = 1; seed <= 5; ++seed) {
        CMean mean;
        CMeanf meanf;
        for (int value : shuffled(1, 1000, seed))
            mean.Add(value * value), meanf.Add(value * value);
        auto expect = [](int low, int high) { // cut at the low and the high end
            double sum = 0;
            for (int v = 1 + low; v <= 1000 - high; ++v)
                sum += double(v) * v;
            return sum / (1000 - low - high);
        };
        CHECK(mean.Get(2, 0) == int(expect(20, 20)));
        CHECK(mean.Get(2, 0) == int(expect(20, 20))); // asking changes nothing
        CHECK(mean.Get(1, 0, 0, 30) == int(expect(10, 30)));
        CHECK(meanf.Get(0, 32) == doctest::Approx(expect(32, 32)));
    }
}

TEST_CASE("trimming never takes the last sample")
{
    CMean mean;
    int dispersion = 0, count = 0;
    CHECK(mean.Get(10, 5) == 0);
    CHECK(mean.GetDisp(0, 0, 20, 0, dispersion, count) == 0);
    for (int value : {9, 1, 2, 100, 4, 3, 5, 8, 7, 6})
        mean.Add(value);
    CHECK(mean.Get(0, 40) == 5); // (5 + 6) / 2
    CHECK(mean.Get(50, 0, 50, 0) == 5);
    CHECK(mean.Get(0, 0, 10, 0) == 5); // without the 100

    CHECK(mean.GetDisp(10, 0, dispersion, count) == 5);
    CHECK(dispersion == 2);
    CHECK(count == 8);
}

TEST_CASE("merged means equal one mean over all samples")
{
    CMean all, odd, even;
    for (int value : shuffled(1, 50, 7)) {
        all.Add(value);
        (value % 2 ? odd : even).Add(value);
    }
    odd += even;
    CHECK(odd.Get(10, 0) == all.Get(10, 0));
}

TEST_CASE("the line fit keeps to its band")
{
    CLMS line;
    double slope = 9, intercept = 9;
    line.Add(4, 7);
    CHECK(line.Calc(slope, intercept) == 0);
    CHECK(slope == 0);

    line.Init(2, 1, 0.5);
    for (int x = 0; x < 100; ++x) {
        CHECK(line.Add(double(x), 2 * x + 1 + (x % 2 ? 0.5 : -0.5)) == 1);
        CHECK(line.Add(x, 2 * x + 5) == 0);
    }
    CHECK(line.Sub(99.0, 199.5) == 1);
    CHECK(line.Sub(98.0, 196.5) == 1);
    CHECK(line.Calc(slope, intercept) == 1);
    CHECK(slope == doctest::Approx(2).epsilon(0.001));
    CHECK(intercept == doctest::Approx(1).epsilon(0.02));
}

TEST_CASE("the histogram folds far values into its outer bins")
{
    CHist histogram;
    int bin = 0;
    CHECK(histogram.GetMin(bin) == -1);
    for (int value : {-5, 0, 7, 7, 300, 127, 3})
        histogram.Add(value);
    histogram.Add(3, 0);
    CHECK(histogram.GetMax(bin) == 2);
    CHECK(bin == 0);
    CHECK(histogram.GetMin(bin) == 0);
    CHECK(bin == 1);
}

TEST_CASE("every form of index sorting puts any input in order")
{
    std::mt19937 random(3);
    for (unsigned count : {0u, 1u, 2u, 3u, 17u, 1000u}) {
        for (int range : {1, 5, 1000000}) {
            std::vector<int> values(count);
            for (int &value : values)
                value = int(random() % unsigned(range));
            std::vector<int> expected = values;
            std::sort(expected.begin(), expected.end());

            std::vector<int> byIndex = values;
            QSort(
                count,
                [](unsigned a, unsigned b, void *items) {
                    const auto &v = *static_cast<std::vector<int> *>(items);
                    return v[a] < v[b] ? -1 : v[a] > v[b];
                },
                [](unsigned a, unsigned b, void *items) {
                    auto &v = *static_cast<std::vector<int> *>(items);
                    std::swap(v[a], v[b]);
                },
                &byIndex);
            CHECK(byIndex == expected);

            std::vector<Record> records(count);
            for (unsigned i = 0; i < count; ++i)
                records[i] = {"record", values[i]};
            QSort(records.data(), count, sizeof(Record), [](const void *a, const void *b) {
                return static_cast<const Record *>(a)->key - static_cast<const Record *>(b)->key;
            });
            QSort(values.data(), count, sizeof(int), [](const void *a, const void *b) {
                return *static_cast<const int *>(a) - *static_cast<const int *>(b);
            });
            CHECK(values == expected);
            for (unsigned i = 0; i < count; ++i) {
                CHECK(records[i].key == expected[i]);
                CHECK(std::strcmp(records[i].name, "record") == 0);
            }
        }
    }
}

TEST_CASE("index sorting is as quick with equal items, and with two sorted lists")
{
    static std::vector<int> items(10000);
    static unsigned compared;
    for (const int step : {0, 1}) {
        for (size_t i = 0; i < items.size(); ++i)
            items[i] = int(i % (items.size() / 2)) * step;
        compared = 0;
        QSort(
            unsigned(items.size()), [](unsigned a, unsigned b) { return ++compared, items[a] - items[b]; },
            [](unsigned a, unsigned b) { std::swap(items[a], items[b]); });
        CHECK(compared < 300000);
    }
}
