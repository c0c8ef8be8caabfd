// bench_read_across IMAGE...: the measures of all columns that stand side by side, for read_across.py.
//
// A line for each pair: the image, the boxes of its lines on the left and on the right in shares of the page, the measures.
#include <cstdio>

#include "DECOMP/columns/columns.h"
#include "DECOMP/flow.h"
#include "img.h"
#include "zovapi.h"

namespace {

void print_lines(const decomp::Context &c, const decomp::Column &column)
{
    std::fputc('\t', stdout);
    for (const RECT &r : column.lines)
        std::printf("%.4f,%.4f,%.4f,%.4f ", double(r.left) / c.pageWidth, double(r.top) / c.pageHeight,
                    double(r.right) / c.pageWidth, double(r.bottom) / c.pageHeight);
}

void print_pairs(const char *file, const decomp::Context &c)
{
    for (const decomp::ColumnPair &pair : c.pairs) {
        std::fputs(file, stdout);
        print_lines(c, pair.left);
        print_lines(c, pair.right);
        std::fputc('\t', stdout);
        for (const float measure : pair.measures)
            std::printf("%.4g ", double(measure));
        std::fputc('\n', stdout);
    }
}

} // namespace

int main(int count, char **files)
{
    std::fputs("image\tleft\tright\t", stdout);
    for (const char *name : decomp::PAIR_MEASURES)
        std::printf("%s ", name);
    std::fputc('\n', stdout);
    ZovInit(0);
    for (int i = 1; i < count; ++i) {
        HIMG image = nullptr;
        if (ZovLoadImgFilePage(files[i], 0, &image) != ZOV_OK)
            continue;
        ZovPreprocessImg(image);
        decomp::LocateZones(image, false, nullptr, [&](const decomp::Context &c) { print_pairs(files[i], c); });
        ZovFreeImg(image);
    }
    return int(ZovQuit());
}
