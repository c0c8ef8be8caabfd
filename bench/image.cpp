// The image object beside Leptonica, in one thread: quarter turns and reductions to grey of an A4 page of 300 dpi.
#include <cstdio>
#include <cstdlib>
#include <leptonica/allheaders.h>
#include <malloc.h>

#include "img.h"
#include "rounds.h"

namespace {

constexpr int WIDTH = 2480, HEIGHT = 3508;

// The same pixels for both: noise, which no shortcut helps with.
Pix *noise(int depth)
{
    Pix *pix = pixCreate(WIDTH, HEIGHT, depth == 24 ? 32 : depth);
    std::srand(1);
    l_uint32 *words = pixGetData(pix);
    for (int i = 0; i < pixGetWpl(pix) * HEIGHT; ++i)
        words[i] = l_uint32(std::rand()) << 1 ^ l_uint32(std::rand());
    pixSetPadBits(pix, 0);
    return pix;
}

void fill(CImage &image, Pix *pix, int depth)
{
    if (!image.Create({WIDTH, HEIGHT}, {300, 300}, uint16_t(depth)))
        std::exit(1);
    for (int y = 0; y < HEIGHT; ++y) {
        l_uint32 *words = pixGetData(pix) + size_t(y) * pixGetWpl(pix);
        uint8_t *line = image.GetLineAddress(y);
        for (int i = 0; i < (WIDTH * depth + 7) / 8; ++i) // colours lie in the upper three bytes of a word
            line[i] = depth == 24 ? GET_DATA_BYTE(words, i / 3 * 4 + i % 3) : GET_DATA_BYTE(words, i);
    }
}

void bench_turn(int depth)
{
    Pix *pix = noise(depth);
    CImage page, turned;
    fill(page, pix, depth);
    char name[64];
    std::snprintf(name, sizeof name, "quarter turn, %d bits", depth);
    bench::compare(
        name, [&] { turned.RotateImageArea(&page, nullptr, IMG_ROTATE_RIGHT); },
        [&] {
            Pix *out = pixRotate90(pix, 1);
            pixDestroy(&out);
        });
    pixDestroy(&pix);
}

void bench_grey(int depth, int dpi)
{
    Pix *pix = noise(depth);
    CImage page, grey;
    fill(page, pix, depth);
    const SIZE size = {WIDTH * dpi / 300, HEIGHT * dpi / 300};
    const float factor = dpi / 300.0f;
    char name[64];
    std::snprintf(name, sizeof name, "reduction to grey, %d bits, %d dpi", depth, dpi);
    bench::compare(
        name, [&] { grey.GetImageArea(&page, nullptr, &size, IMG_STRETCH_GRAY); },
        [&] {
            // The area map takes grey and colour only; black and white has its own function.
            Pix *out = depth == 1 ? pixScaleToGray(pix, factor) : pixScaleAreaMap(pix, factor, factor);
            pixDestroy(&out);
        });
    pixDestroy(&pix);
}

} // namespace

int main()
{
    // Freed pages stay with the process, or the system's clearing of new ones would outweigh the work of both.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    for (int depth : {1, 8, 24})
        bench_turn(depth);
    for (int depth : {1, 8, 24})
        for (int dpi : {150, 100, 75, 50, 110})
            bench_grey(depth, dpi);
}
