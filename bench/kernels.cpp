// The bitmap kernels beside Leptonica, one thread, on a page of 300 dpi.
//
// bench_kernels PAGE measures on a page file, without it on a drawn one.
#include <cstdlib>
#include <cstring>
#include <vector>

#include <leptonica/allheaders.h>

#include "kernels.h"
#include "rounds.h"

namespace {

struct Page {
    int width, height, stride;
    std::vector<uint8_t> bits;
    RECT all() const { return {0, 0, width, height}; }
};

Page copy_of(Pix *pix)
{
    Page page{pixGetWidth(pix), pixGetHeight(pix), 4 * pixGetWpl(pix), {}};
    page.bits.resize(size_t(page.stride) * page.height);
    for (int y = 0; y < page.height; y++)
        for (int i = 0; i < page.stride; i++)
            page.bits[size_t(y) * page.stride + i] = GET_DATA_BYTE(pixGetData(pix) + size_t(y) * pixGetWpl(pix), i);
    return page;
}

void bench_components(Pix *pix)
{
    const Page page = copy_of(pix);
    const RECT all = page.all();
    int ours = 0, theirs = 0;
    std::vector<RUN> runs(page.width + 6);
    bench::compare(
        "components of a page",
        [&] {
            ours = 0;
            SegmentRuns(page.bits.data(), page.stride, runs.data(), int(runs.size() / 2), &all,
                        [](const RECT *, int32_t, int32_t, void *user) { return ++*static_cast<int *>(user); }, &ours);
        },
        [&] {
            Boxa *boxes = pixConnCompBB(pix, 8);
            theirs = boxaGetCount(boxes);
            boxaDestroy(&boxes);
        });
    if (ours != theirs)
        std::printf("  %d components, the peer has %d\n", ours, theirs);
}

} // namespace

int main(int argc, char **argv)
{
    Pix *page = pixRead(argv[1]);
    page = pixConvertTo1(page, 128);
    bench_components(page);
}
