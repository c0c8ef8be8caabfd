// Kernels on lines: depths, thresholds, turns, codes, sizes, histograms. Where Leptonica does the same work it is the
// truth; elsewhere a line is short enough to know the answer.
#include <algorithm>
#include <doctest/doctest.h>
#include <numeric>

#include "bitmaps.h"
#include "qvkit/kernels.h"
#include "zovcore.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes random_bytes(std::mt19937 &random, size_t count)
{
    Bytes bytes(count);
    std::generate(bytes.begin(), bytes.end(), [&] { return uint8_t(random()); });
    return bytes;
}

// Calls a kernel that fills `size` bytes; they are preset, so that a kernel that has to keep bits shows it.
template <class Kernel>
Bytes out(size_t size, Kernel kernel, uint8_t preset = 0)
{
    Bytes bytes(size, preset);
    kernel(bytes.data());
    return bytes;
}

} // namespace

TEST_CASE("thresholds cut as Leptonica does, and only inside their span")
{
    std::mt19937 random(7);
    for (int round = 0; round < 200; round++) {
        const int depth = round % 2 ? 8 : 4, width = 1 + int(random() % 70), height = 3;
        Bitmap grey(width, height, depth);
        grey.bits = random_bytes(random, grey.bits.size());
        const int threshold = depth == 8 ? int(random() % 256) : int(random() % 16) * 16;
        PixPtr peer(pixThresholdToBinary(to_pix(grey, depth).get(), depth == 8 ? threshold : threshold / 16));
        const Bitmap expected = from_pix(peer.get());

        const int x = int(random() % width), n = 1 + int(random() % (width - x)), to = int(random() % 20);
        const Bitmap before = noise(random, to + n + int(random() % 9), height, 0.5);
        Bitmap cut = before;
        ThresholdArea(cut.bits.data(), cut.stride, grey.bits.data(), grey.stride, uint32_t(threshold), x, 1, n, 2,
                      depth, to, 1, 0, 0, 0, nullptr);
        for (int y = 0; y < height; y++)
            for (int i = 0; i < cut.stride * 8; i++)
                REQUIRE(cut.black(i, y) ==
                        (y && i >= to && i < to + n ? expected.black(x + i - to, y) : before.black(i, y)));
    }
}

TEST_CASE("thresholds of colours, palettes and groups of pixels")
{
    // The weighted sum is 100 * 256 for the first pixel and one less for the second.
    const Bytes rgb{100, 100, 100, 99, 101, 100, 0, 0, 0};
    uint8_t cut = 0;
    ThresholdArea(&cut, 1, rgb.data(), 9, 100, 0, 0, 3, 1, 24, 0, 0, 78, 77, 101, nullptr);
    CHECK(cut == 0b01100000);

    Bytes palette(768, 255);
    std::fill_n(palette.begin() + 3 * 7, 3, 10);
    const Bytes indices{7, 0, 7, 1};
    cut = 0;
    ThresholdAreaPal(&cut, 1, indices.data(), 4, 128, 0, 0, 4, 1, 8, 2, 0, 77, 150, 29, palette.data());
    CHECK(cut == 0b00101000);

    const Bytes greys{9, 10, 9, 10, 9, 10, 9, 10, 50, 49, 50};
    CHECK(out(2, [&](uint8_t *dst) {
              CutLineByThresholds(dst, greys.data(), 11, Bytes{10, 50}.data());
          }) == Bytes{0b10101010, 0b01000000});
}

TEST_CASE("1-bit lines shrink as Leptonica's rank reductions, and by any other width")
{
    std::mt19937 random(8);
    for (int round = 0; round < 200; round++) {
        const Bitmap page =
            noise(random, 2 + int(random() % 150), 2 + int(random() % 6), std::vector{0.1, 0.6, 0.9}[round % 3]);
        for (int mode : {0, 1}) {
            PixPtr peer(pixReduceRankBinary2(to_pix(page).get(), mode ? 4 : 1, nullptr));
            const Bitmap expected = from_pix(peer.get());
            for (int y = 0; y < expected.height; y++) {
                Bytes merged(page.line(2 * y), page.line(2 * y) + page.stride);
                (mode ? AndLine : OrLine)(merged.data(), page.line(2 * y + 1), page.stride);
                Bitmap shrunk(expected.width, 1);
                ShrinkBitsLine(shrunk.line(0), 0, shrunk.width, merged.data(), 0, 2 * shrunk.width, mode);
                for (int x = 0; x < expected.width; x++)
                    REQUIRE(shrunk.black(x, 0) == expected.black(x, y));
            }
            // Group k ends at the rounded place k * width / n, for 1-bit shrinking and grey sums alike.
            int x0 = int(random() % page.width), width = page.width - x0, n = 1 + int(random() % width),
                to = int(random() % 9);
            if (const int group = 2 << round % 3;
                round % 2 && page.width >= group) { // equal groups from a whole byte on
                x0 = page.width >= 8 + group ? 8 : 0, to = 0;
                n = (page.width - x0) / group, width = n * group;
            }
            const Bitmap before = noise(random, to + n + 5, 1, 0.5);
            Bitmap shrunk = before;
            std::vector<int16_t> sums(n);
            ShrinkBitsLine(shrunk.line(0), to, n, page.line(0), x0, width, mode);
            AccumulateLine(sums.data(), n, page.line(0), x0, width, BitCountTable, 1, nullptr);
            for (int i = 0, x = x0; i < before.stride * 8; i++) {
                if (i < to || i >= to + n) {
                    REQUIRE(shrunk.black(i, 0) == before.black(i, 0));
                    continue;
                }
                const int end = x0 + ((i - to + 1) * width * 2 + n) / (2 * n);
                int black = 0, count = end - x;
                for (; x < end; x++)
                    black += page.black(x, 0);
                REQUIRE(shrunk.black(i, 0) == (mode ? black == count : black > 0));
                REQUIRE(sums[i - to] == -black);
            }
        }
    }
}

TEST_CASE("black and white lines grow by any factor")
{
    std::mt19937 random(5);
    for (int round = 0; round < 200; round++) {
        const int from = 1 + int(random() % 150), width = from + int(random() % 300), x0 = int(random() % 20),
                  to = int(random() % 20);
        const Bitmap page = noise(random, x0 + from, 1, round % 2 ? 0.1 : 0.7),
                     before = noise(random, to + width + 9, 1, 0.5);
        Bitmap grown = before;
        ReplicateLine(grown.line(0), to, width, page.line(0), x0, from, 1);
        for (int i = 0, k = 0; i < to + width + 9; i++) {
            while (i >= to && i < to + width && i - to >= (2 * width * (k + 1) + from) / (2 * from))
                k++;
            REQUIRE(grown.black(i, 0) == (i >= to && i < to + width ? page.black(x0 + k, 0) : before.black(i, 0)));
        }
    }
}

TEST_CASE("lines in another width")
{
    const Bytes ten{0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    CHECK(out(3, [&](uint8_t *dst) { SampleLine(dst, 0, 3, ten.data(), 0, 10, 8); }) == Bytes{1, 4, 8});
    CHECK(out(10, [&](uint8_t *dst) { ReplicateLine(dst, 0, 10, ten.data(), 1, 3, 8); }) ==
          Bytes{1, 1, 1, 2, 2, 2, 2, 3, 3, 3});
    CHECK(out(3, [&](uint8_t *dst) { SampleLine(dst, 0, 1, ten.data(), 0, 2, 25); }) == Bytes{5, 4, 3});
    CHECK(out(
              1, [&](uint8_t *dst) { SampleLine(dst, 0, 1, ten.data(), 0, 2, 7); }, 9) == Bytes{9});
    const uint8_t bits = 0b10110000, nibbles[] = {0x12, 0x34};
    CHECK(out(
              1, [&](uint8_t *dst) { ReplicateLine(dst, 2, 4, &bits, 1, 2, 1); }, 0xFF) == Bytes{0b11001111});
    CHECK(out(
              2, [&](uint8_t *dst) { SampleLine(dst, 1, 2, nibbles, 0, 4, 4); }, 0xFF) == Bytes{0xF2, 0x4F});
}

TEST_CASE("grey lines grow")
{
    const Bytes line{0, 255, 255, 0};
    struct {
        void (*kernel)(uint8_t *, const uint8_t *, int32_t);
        int n;
        Bytes expected;
    } cases[] = {
        {DoubleLine8Interp, 4, {0, 128, 255, 255, 255, 128, 0, 0}},
        {DoubleLine8Interp, 3, {0, 128, 255, 255, 255, 255}},
        {DoubleLine8, 4, {0, 127, 255, 255, 255, 127, 0, 0}},
        {DoubleLine8, 1, {0, 0}},
        {Scale3To2Line8, 4, {0, 128, 255, 255, 128, 0}},
        {Scale3To2Line8, 3, {0, 128, 255, 255}},
        {Scale3To2Line8Linear, 3, {0, 127, 255, 255}},
    };
    for (const auto &c : cases)
        CHECK(out(c.expected.size(), [&](uint8_t *dst) { c.kernel(dst, line.data(), c.n); }) == c.expected);
    const uint8_t black = 0, white = 255, grey = 100;
    CHECK(out(1, [&](uint8_t *dst) { InterpLine8(&white, &black, dst, &black, &white, 1); }) == Bytes{0});
    CHECK(out(1, [&](uint8_t *dst) { InterpLine8(&black, &white, dst, &white, &black, 1); }) == Bytes{255});
    CHECK(out(1, [&](uint8_t *dst) { InterpLine8(&grey, &grey, dst, &grey, &grey, 1); }) == Bytes{100});
    CHECK(out(1, [&](uint8_t *dst) { AverageLine8(&black, dst, &white, 1); }) == Bytes{127});
}

TEST_CASE("lines change their depth")
{
    const uint8_t bits[] = {0b01011010, 0b10000000};
    CHECK(out(8, [&](uint8_t *dst) { Bits1To8Line(bits, dst, 2, 0, 2); }) == Bytes{255, 0, 0, 255, 0, 255, 0, 255});
    CHECK(out(
              3, [&](uint8_t *dst) { Bits1To8Line(bits, dst, 1, -1, 3); }, 7) == Bytes{0, 255, 7});
    CHECK(out(6, [&](uint8_t *dst) { Bits1To24Line(bits, dst, 0, -1, 2); }) == Bytes{255, 255, 255, 0, 0, 0});
    CHECK(out(
              2, [&](uint8_t *dst) { Bits1To4Line(bits, dst, 0, -1, 3); }, 0x33) == Bytes{0xF0, 0xF3});

    const Bytes rgb{255, 255, 255, 100, 0, 0, 0, 0, 100}, wide{9, 255, 255, 255, 9, 100, 0, 0};
    CHECK(out(3, [&](uint8_t *dst) { RgbToGrayLine(rgb.data(), dst, 3, 77, 150, 29); }) == Bytes{255, 30, 11});
    CHECK(out(
              2, [&](uint8_t *dst) { RgbToGray4Line(rgb.data(), dst, 3, 77, 150, 29); }, 0x77) == Bytes{0xF1, 0x07});
    CHECK(out(2, [&](uint8_t *dst) { Rgb32ToGrayLine(wide.data(), dst, 2, 77, 150, 29); }) == Bytes{255, 30});
    CHECK(out(6, [&](uint8_t *dst) { Rgb32To24Line(wide.data(), dst, 2); }) == Bytes{255, 255, 255, 100, 0, 0});
    CHECK(out(6, [&](uint8_t *dst) { SwapRgbLine(rgb.data() + 3, dst, 2); }) == Bytes{0, 0, 100, 100, 0, 0});

    Bytes palette(768), table(256);
    std::iota(palette.begin(), palette.end(), uint8_t(0));
    std::iota(table.rbegin(), table.rend(), uint8_t(0));
    const uint8_t indices[] = {2, 0}, nibbles[] = {0x1F, 0x20};
    CHECK(out(6, [&](uint8_t *dst) { PalToRgbLine(indices, dst, 2, palette.data()); }) == Bytes{6, 7, 8, 0, 1, 2});
    CHECK(out(6, [&](uint8_t *dst) { PalToRgbLine(indices, dst, 2, nullptr); }) == Bytes{2, 2, 2, 0, 0, 0});
    CHECK(out(9, [&](uint8_t *dst) { Pal4ToRgbLine(nibbles, dst, 3, palette.data()); }) ==
          Bytes{3, 4, 5, 45, 46, 47, 6, 7, 8});
    CHECK(out(2, [&](uint8_t *dst) { Gray4To8Line(nibbles, dst, 1, 2); }) == Bytes{255, 34});
    CHECK(out(6, [&](uint8_t *dst) { Gray4To24Line(nibbles, dst, 1, 2); }) == Bytes{255, 255, 255, 34, 34, 34});
    CHECK(out(3, [&](uint8_t *dst) { Split4To8Line(nibbles, dst, 3); }) == Bytes{1, 15, 2});
    CHECK(out(
              2,
              [&](uint8_t *dst) {
                  Gray8To4Line(1, dst, Bytes{0, 0x12, 0x34, 0x56}.data(), 3);
              },
              0x99) == Bytes{0x13, 0x59});
    CHECK(out(2, [&](uint8_t *dst) { LutLine8(indices, dst, 2, table.data()); }) == Bytes{253, 255});
    CHECK(out(3, [&](uint8_t *dst) { Lut4Line(nibbles, dst, 3, table.data()); }) == Bytes{254, 240, 253});

    uint8_t *greys = PaletteToGrayLut(palette.data(), 0, 0, 256);
    REQUIRE(greys);
    CHECK(greys[5] == 17);
    ZovMemFree(greys);
}

TEST_CASE("columns become rows, lines are mirrored and shifted")
{
    std::mt19937 random(9);
    Bytes reversed(256);
    for (int i = 0; i < 256; i++)
        for (int bit = 0; bit < 8; bit++)
            reversed[i] |= uint8_t((i >> bit & 1) << (7 - bit));
    for (int height = 1; height < 40; height++) {
        const Bitmap page = noise(random, 16, height, 0.5);
        Bitmap left(height, 8), right(height, 8);
        BitColumnToRowsLeft(page.bits.data(), page.stride, 9, height, left.bits.data(), left.stride);
        BitColumnToRowsRight(page.bits.data(), page.stride, 9, height, right.bits.data(), right.stride);
        for (int row = 0; row < 8; row++)
            for (int x = 0; x < height; x++) {
                REQUIRE(left.black(x, row) == page.black(15 - row, x));
                REQUIRE(right.black(x, row) == page.black(8 + row, height - 1 - x));
            }

        const int width = height * 5, offset = height % 8;
        const Bitmap line = noise(random, width + offset, 1, 0.5);
        Bitmap mirrored(width, 1), shifted(width, 1);
        ReverseBitsLine(reversed.data(), line.line(0), width, mirrored.line(0));
        ShiftCopyBits(shifted.line(0), line.line(0), width, offset);
        for (int x = 0; x < width; x++) {
            REQUIRE(mirrored.black(x, 0) == line.black(width - 1 - x, 0));
            REQUIRE(shifted.black(x, 0) == line.black(x + offset, 0));
        }
    }
    const Bytes grid{1, 2, 3, 4, 5, 6, 7, 8, 9};
    CHECK(out(3, [&](uint8_t *dst) { Column8ToRow(grid.data() + 1, dst, 3, 3, 0); }) == Bytes{2, 5, 8});
    CHECK(out(3, [&](uint8_t *dst) { Column8ToRow(grid.data() + 1, dst, 3, 3, -1); }) == Bytes{8, 5, 2});
    CHECK(out(5, [&](uint8_t *dst) { Column8ToRow(grid.data(), dst, 3, 3, 2); }) == Bytes{1, 0, 4, 0, 7});
    CHECK(out(6, [&](uint8_t *dst) { Column24ToRow(grid.data(), dst, 2, 5, 1); }) == Bytes{6, 7, 8, 1, 2, 3});
    const Bytes nibbles{0x12, 0x34, 0x56};
    CHECK(out(2, [&](uint8_t *dst) { Column4ToRow(nibbles.data(), 1, 1, 3, dst, 0); }) == Bytes{0x24, 0x60});
    CHECK(out(2, [&](uint8_t *dst) { Column4ToRow(nibbles.data(), 1, 0, 3, dst, 1); }) == Bytes{0x53, 0x10});

    const Bitmap zigzag({"X.......", ".X......", "X.......", ".......X"});
    const int8_t steps[] = {1, 1, -1, 1, 7, 1, 0, -1, -7, -2, 0, 0, 0, 0, 1, 1};
    CHECK(out(2, [&](uint8_t *dst) { ReadBitsAlong(zigzag.bits.data(), 1, 0, 0, steps, 8, dst); }) ==
          Bytes{0b11110111, 0b10000000});
    CHECK(out(1, [&](uint8_t *dst) { ReadBitsAlong(zigzag.bits.data(), 1, 0, 0, steps, 0, dst); }) == Bytes{0x80});
}

namespace {

// A grey image whose lines are packed, as a file that another program reads.
Bytes tiff(int width, int height, const Bytes &packed)
{
    Bytes file{'I', 'I', 42, 0, 8, 0, 0, 0, 8, 0};
    auto put = [&](uint32_t value, int bytes) {
        for (; bytes > 0; bytes--, value >>= 8)
            file.push_back(uint8_t(value));
    };
    const uint32_t data = 10 + 8 * 12 + 4;
    const uint32_t tags[8][2] = {
        {256, uint32_t(width)},  {257, uint32_t(height)},       {258, 8}, {259, 32773}, {262, 1}, {273, data},
        {278, uint32_t(height)}, {279, uint32_t(packed.size())}};
    for (const auto &tag : tags)
        put(tag[0], 2), put(4, 2), put(1, 4), put(tag[1], 4);
    put(0, 4);
    file.insert(file.end(), packed.begin(), packed.end());
    return file;
}

} // namespace

TEST_CASE("packed lines come back, also through another reader")
{
    std::mt19937 random(10);
    const int width = 700, height = 40;
    Bytes all, plain;
    for (int y = 0; y < height; y++) {
        Bytes line;
        while (line.size() < size_t(width)) // runs and noise of all lengths
            if (random() % 2)
                line.insert(line.end(), 1 + random() % (y % 2 ? 5 : 300), uint8_t(random()));
            else
                for (uint32_t n = random() % 200; n > 0; n--)
                    line.push_back(uint8_t(random()));
        line.resize(width);
        Bytes packed(width + width / 127 + 1), unpacked(width);
        packed.resize(PackBitsLine(line.data(), packed.data(), width));
        REQUIRE(UnpackBitsLine(unpacked.data(), width, packed.data()) == int(packed.size()));
        REQUIRE(SkipPackedLine(width, packed.data()) == int(packed.size()));
        REQUIRE(unpacked == line);
        all.insert(all.end(), packed.begin(), packed.end());
        plain.insert(plain.end(), line.begin(), line.end());
    }
    const Bytes file = tiff(width, height, all);
    PixPtr pix(pixReadMem(file.data(), file.size()));
    REQUIRE(pix);
    CHECK(from_pix(pix.get()).bits == plain);

    for (int n : {1, 126, 127, 128, 254, 508}) { // the longest code of lines without a repeat
        Bytes line(n), packed(2 * n);
        std::iota(line.begin(), line.end(), uint8_t(0));
        CHECK(PackBitsLine(line.data(), packed.data(), n) <= n + n / 127 + 1);
    }

    struct {
        Bytes line, packed;
    } cases[] = {
        {Bytes(128, 5), {0x81, 5}}, {Bytes(129, 5), {0x81, 5, 0, 5}}, {{1, 1}, {1, 1, 1}},
        {{1, 1, 1}, {0xFE, 1}},     {{1, 2, 2, 3}, {3, 1, 2, 2, 3}},  {{1, 2, 2, 2}, {0, 1, 0xFE, 2}},
    };
    for (const auto &c : cases) {
        Bytes packed(140);
        packed.resize(PackBitsLine(c.line.data(), packed.data(), int(c.line.size())));
        CHECK(packed == c.packed);
    }
    Bytes longLiteral(130, 3);
    longLiteral[0] = 0x80;
    CHECK(out(130, [&](uint8_t *dst) { UnpackBitsLine(dst, 129, longLiteral.data()); })[128] == 3);
    CHECK(out(4, [&](uint8_t *dst) { UnpackBitsLine(dst, 3, Bytes{0x81, 9}.data()); }) == Bytes{9, 9, 9, 0});
}

TEST_CASE("sums become grey pixels and start again")
{
    const Bytes line{10, 20, 30, 40, 50, 60, 70, 80, 90, 100};
    std::vector<uint32_t> sums(3);
    for (int i = 0; i < 2; i++)
        AccumulateLine(sums.data(), 3, line.data(), 0, 10, BitCountTable, 8, nullptr);
    CHECK(sums == std::vector<uint32_t>{120, 440, 540});
    const std::vector<uint16_t> counts{6, 8, 6}, inverse{256 * 256 / 6, 256 * 256 / 8, 256 * 256 / 6};
    auto again = sums;
    CHECK(out(3, [&](uint8_t *dst) { EmitMeanLine8(dst, sums.data(), counts.data(), 3, 256); }) == Bytes{20, 55, 90});
    CHECK(sums == std::vector<uint32_t>(3));
    CHECK(out(3, [&](uint8_t *dst) { EmitMeanRecipLine8(dst, again.data(), inverse.data(), 3); }) == Bytes{19, 55, 89});

    AccumulateLine(sums.data(), 1, line.data(), 1, 2, BitCountTable, 24, nullptr);
    CHECK(sums == std::vector<uint32_t>{110, 130, 150});
    again = sums;
    CHECK(out(3, [&](uint8_t *dst) { EmitMeanLine24(dst, sums.data(), std::vector<uint16_t>{2}.data(), 1, 256, 1); }) ==
          Bytes{75, 65, 55});
    CHECK(out(3, [&](uint8_t *dst) {
              EmitMeanRecipLine24(dst, again.data(), std::vector<uint16_t>{32768}.data(), 1, 0);
          }) == Bytes{55, 65, 75});
    const uint8_t nibbles[] = {0x12};
    AccumulateLine(sums.data(), 1, nibbles, 0, 2, BitCountTable, 4, nullptr);
    CHECK(sums[0] == 51);

    std::vector<int16_t> black{-1, -4};
    const Bytes table{0, 63, 127, 191, 255}; // of a cell of four pixels
    const uint8_t *ends[] = {table.data() + 4, table.data() + 4};
    auto same = black;
    CHECK(out(2, [&](uint8_t *dst) { EmitLutLine(dst, black.data(), ends, 2); }) == Bytes{191, 0});
    CHECK(out(2, [&](uint8_t *dst) {
              EmitWhiteRatioLine(dst, same.data(), std::vector<uint16_t>{4, 4}.data(), 2, 255);
          }) == Bytes{191, 0});
    CHECK(black == std::vector<int16_t>{0, 0});

    Bytes greys{200, 100, 50};
    ShiftRightLine8(greys.data(), 3, 1);
    CHECK(greys == Bytes{100, 50, 25});
    AddScaledLine8(greys.data(), line.data(), 3, 128);
    CHECK(greys == Bytes{105, 60, 40});
    ReduceLineMin4(greys.data(), line.data(), 10);
    CHECK(greys == Bytes{10, 50, 40});
}

TEST_CASE("histograms")
{
    std::mt19937 random(11);
    Bitmap grey(101, 20, 8);
    grey.bits = random_bytes(random, grey.bits.size());
    std::vector<uint32_t> histogram(256, 9), expected(256);
    Numa *peer = pixGetGrayHistogram(to_pix(grey, 8).get(), 1);
    for (int i = 0; i < 256; i++) {
        l_int32 count;
        numaGetIValue(peer, i, &count);
        expected[i] = uint32_t(count);
    }
    numaDestroy(&peer);
    HistogramArea(histogram.data(), grey.bits.data(), grey.stride, 0, 0, 101, 20, 8, 0, 0, 0, nullptr);
    CHECK(histogram == expected);

    const uint8_t line[] = {50, 40, 60, 200, 220, 210, 30, 90};
    auto counts = [](const std::vector<uint32_t> &bins) {
        std::vector<int> used;
        for (size_t i = 0; i < bins.size(); i++)
            if (bins[i])
                used.insert(used.end(), {int(i), int(bins[i])});
        return used;
    };
    CutGlobalHistogram(100, histogram.data(), line, 8, 0, 0, 8, 1, 1, 8, 0, 0, 0, nullptr);
    CHECK(counts(histogram) == std::vector{30, 1, 40, 1, 220, 1});
    CutGlobalHistogram(100, histogram.data(), line, 8, 0, 0, 3, 1, 1, 8, 0, 0, 0, nullptr);
    CHECK(counts(histogram) == std::vector{40, 1});
    CutGlobalHistogram(100, histogram.data(), line, 3, 0, 0, 1, 2, 1, 24, 256, 0, 0, nullptr);
    CHECK(counts(histogram) == std::vector{50, 1, 200, 1});
    histogram.assign(16, 0);
    const uint8_t nibbles[] = {0x31, 0xF2};
    CutGlobalHistogram(100, histogram.data(), nibbles, 2, 0, 0, 4, 1, 1, 4, 0, 0, 0, nullptr);
    CHECK(counts(histogram) == std::vector{1, 1, 2, 1, 15, 1});
    HistogramAreaStep(histogram.data(), nibbles, 1, 1, 0, 1, 2, 1, 4, 0, 0, 0, nullptr);
    CHECK(counts(histogram) == std::vector{1, 1, 2, 1});

    std::vector<uint16_t> bands(3 * 256);
    LineHistogram8(line, 8, 3, bands.data());
    CHECK(bands[50] + bands[256 + 220] + bands[512 + 30] == 3);
    CHECK(std::accumulate(bands.begin(), bands.end(), 0) == 8);
}

TEST_CASE("a pool hands out its items again")
{
    ObjectPool pool(12, 3);
    std::vector<int *> items;
    for (int i = 0; i < 10; i++) {
        items.push_back(static_cast<int *>(pool.allocate()));
        std::fill_n(items.back(), 3, i);
    }
    for (int i = 0; i < 10; i++)
        CHECK(std::count(items[i], items[i] + 3, i) == 3);
    pool.release(items[4]);
    CHECK(pool.allocate() == items[4]);
    PoolFreeAll(&pool);
    CHECK(pool.allocate() != nullptr);
}
