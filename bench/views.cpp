// A page with its view beside leptonica's reading, averaging and threshold.
//
//   bench_views PAGE...     grey or colour pages
#include <leptonica/allheaders.h>

#include "imgapi.h"
#include "rounds.h"

// Passes bench::compare two ways of turning a picture file into a page with a half-size view,
// ImgLoadImage and a chain of leptonica calls, with deskewing and then with VIEW_NO_DESKEW. Both
// read the file anew on each call.
int main(int count, char **arguments)
{
    for (int i = 1; i < count; ++i) {
        const char *const file = arguments[i];
        const auto ours = [&](uint32_t flags) {
            HIMG page = nullptr, view = nullptr;
            ImgLoadImage(file, 0, flags, &page, &view, nullptr, nullptr);
            ImgFree(page);
            ImgFree(view);
        };
        // The threshold is found for tiles of 32 by 32 pixels; only the black and white result is
        // asked for.
        const auto theirs = [&] {
            PIX *page = pixRead(file), *view = pixScaleAreaMap(page, 0.5f, 0.5f), *grey = pixConvertTo8(page, 0);
            PIX *black = nullptr;
            pixOtsuAdaptiveThreshold(grey, 32, 32, 0, 0, 0.1f, nullptr, &black);
            for (PIX **pix : {&page, &view, &grey, &black})
                pixDestroy(pix);
        };
        bench::compare(
            file, [&] { ours(0); }, theirs);
        bench::compare(
            "  without deskewing", [&] { ours(VIEW_NO_DESKEW); }, theirs);
    }
}
