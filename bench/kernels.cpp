// The bitmap kernels beside Leptonica, in one thread.
//
//   bench_kernels [page file]     without one on an A4 page of 300 dpi, full of small text
#include "qvkit/kernels.h"

#include <cstdio>
#include <cstring>
#include <leptonica/allheaders.h>
#include <vector>

#include "rounds.h"

namespace {

// A bitmap as the kernels get it: rows from top to bottom, bytes from left to right, each row
// filled up to whole 32-bit words as in Leptonica.
struct Page {
    explicit Page(Pix *pix)
        : width(pixGetWidth(pix)), height(pixGetHeight(pix)), stride(4 * pixGetWpl(pix)), bits(size_t(stride) * height)
    {
        // Leptonica keeps the leftmost pixels in the top bits of 32-bit words, so on a
        // little-endian machine a plain copy would reverse each four bytes; GET_DATA_BYTE picks
        // them from left to right.
        for (int y = 0; y < height; y++)
            for (int i = 0; i < stride; i++)
                line(y)[i] = GET_DATA_BYTE(pixGetData(pix) + size_t(y) * pixGetWpl(pix), i);
    }
    // A width of 1240 needs 155 bytes a row and gets (1240 + 31) / 32 * 4 = 156. The pixels start
    // as zeros.
    Page(int width, int height)
        : width(width), height(height), stride((width + 31) / 32 * 4), bits(size_t(stride) * height)
    {
    }

    uint8_t *line(int y) { return bits.data() + size_t(y) * stride; }
    const uint8_t *line(int y) const { return bits.data() + size_t(y) * stride; }

    // These have to be declared before bits: members are initialised in the order of declaration,
    // and the size of bits is computed from stride.
    int width, height, stride;
    std::vector<uint8_t> bits;
};

Pix *text_page()
{
    Pix *page = pixCreate(2480, 3508, 1);
    L_Bmf *font = bmfCreate(nullptr, 10);
    for (int y = 150; y < 3350; y += 45)
        for (int x = 150; x < 2200; x += 400)
            pixSetTextline(page, font, "Sphinx of black quartz, judge", 1, x, y, nullptr, nullptr);
    bmfDestroy(&font);
    return page;
}

int32_t count(const RECT *, int32_t, int32_t, void *user) { return ++*static_cast<int *>(user); }

void bench_components(Pix *pix)
{
    const Page page(pix);
    const RECT all{0, 0, page.width, page.height};
    // No more than every second pixel can begin a black run, so a row of 2480 has at most 1240;
    // the limit passed below is (2480 + 6) / 2 = 1243.
    std::vector<RUN> runs(page.width + 6);
    int ours = 0, theirs = 0;
    bench::compare(
        "connected components",
        [&] {
            // count adds to ours at every call, so each round has to begin at 0 again.
            ours = 0;
            SegmentRuns(page.bits.data(), page.stride, runs.data(), int(runs.size() / 2), &all, count, &ours);
        },
        [&] {
            Boxa *boxes = pixConnCompBB(pix, 8);
            theirs = boxaGetCount(boxes);
            boxaDestroy(&boxes);
        });
    if (ours != theirs)
        std::printf("  %d components, the peer finds %d\n", ours, theirs);
}

// Merges groups of factor x factor pixels, as an image does when it is made smaller.
void shrink(const Page &page, Page &out, int factor, int mode)
{
    // Rows are merged first, then columns. With factor 4, row 3 of the result joins rows 12 to 15
    // in merged, a copy because page must stay as it is. out.height * factor must not exceed
    // page.height, which the caller ensures by a division that rounds down.
    std::vector<uint8_t> merged(page.stride);
    for (int y = 0; y < out.height; y++) {
        std::memcpy(merged.data(), page.line(y * factor), page.stride);
        for (int i = 1; i < factor; i++)
            (mode ? AndLine : OrLine)(merged.data(), page.line(y * factor + i), page.stride);
        ShrinkBitsLine(out.line(y), 0, out.width, merged.data(), 0, out.width * factor, mode);
    }
}

void bench_reductions(Pix *pix)
{
    const Page page(pix);
    l_uint8 *table = makeSubsampleTab2x();
    for (int factor : {2, 4})
        for (int mode : {0, 1}) {
            Page out(page.width / factor, page.height / factor);
            char name[60];
            std::snprintf(name, sizeof name, "1-bit reduction by %d, %s", factor, mode ? "all black" : "any black");
            // Of four pixels at least this many must be black: 1 matches the OR of shrink, 4 its
            // AND. Halving twice equals one step by 4, since any of any is any of 16, and all of
            // all is all 16.
            const int level = mode ? 4 : 1;
            bench::compare(
                name, [&] { shrink(page, out, factor, mode); },
                [&] {
                    Pix *half = pixReduceRankBinary2(pix, level, table);
                    if (factor == 4) {
                        Pix *quarter = pixReduceRankBinary2(half, level, table);
                        pixDestroy(&half);
                        half = quarter;
                    }
                    pixDestroy(&half);
                });
        }
    LEPT_FREE(table);
}

void bench_threshold(Pix *pix)
{
    Pix *grey = pixConvertTo8(pix, 0);
    // Grey made from one bit has only two values; averaging over 5 x 5 pixels gives the threshold
    // and the histogram values in between to work on.
    Pix *blurred = pixBlockconv(grey, 2, 2);
    const Page page(blurred);
    Page out(page.width, page.height);
    bench::compare(
        "fixed threshold",
        [&] {
            ThresholdArea(out.bits.data(), out.stride, page.bits.data(), page.stride, 128, 0, 0, page.width,
                          page.height, 8, 0, 0, 0, 0, 0, nullptr);
        },
        [&] {
            Pix *cut = pixThresholdToBinary(blurred, 128);
            pixDestroy(&cut);
        });
    std::vector<uint32_t> histogram(256);
    bench::compare(
        "grey histogram",
        [&] {
            HistogramArea(histogram.data(), page.bits.data(), page.stride, 0, 0, page.width, page.height, 8, 0, 0, 0,
                          nullptr);
        },
        [&] {
            Numa *counts = pixGetGrayHistogram(blurred, 1);
            numaDestroy(&counts);
        });
    pixDestroy(&grey);
    pixDestroy(&blurred);
}

void bench_count(Pix *pix)
{
    const Page page(pix);
    int32_t ours = 0, theirs = 0;
    bench::compare(
        "black pixels",
        [&] { ours = CountBlackPixels(BitCountTable, page.bits.data(), page.stride, 0, 0, page.width, page.height); },
        [&] { pixCountPixels(pix, &theirs, nullptr); });
    if (ours != theirs)
        std::printf("  %d pixels, the peer counts %d\n", ours, theirs);
}

} // namespace

int main(int argc, char **argv)
{
    Pix *read = argc > 1 ? pixRead(argv[1]) : text_page();
    if (!read) {
        std::fprintf(stderr, "%s cannot be read\n", argv[1]);
        return 1;
    }
    Pix *page = pixConvertTo1(read, 128);
    bench_components(page);
    bench_reductions(page);
    bench_threshold(page);
    bench_count(page);
    pixDestroy(&page);
    pixDestroy(&read);
}
