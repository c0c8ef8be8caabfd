// Photographed pages beside OpenCV and Leptonica: an A4 page at 300 dpi, one thread.

#include "geometry.h"

#include "Geometry/camera.h"
#include "IMG/pages.h"
#include "ImgProc/set_text.h"
#include "imgapi.h"
#include "rounds.h"

namespace {

// Sets the engine's perspective transform beside OpenCV's warpPerspective, in grey and colour, and
// its page flattening beside Leptonica's dewarpSinglePage. All inputs come from one drawn text
// page; for the second job a camera view of it is rendered into `seen` and copied to a Pix, so
// both sides get the same pixels.
constexpr int WIDTH = 2480, HEIGHT = 3508;

// The matrix shares the image's memory, so the image must outlive it and writing to one changes
// the other. Any depth but 8 bits is taken as three channels.
cv::Mat view_of(CImage &image)
{
    return {image.Height(), image.Width(), image.BitsPerPixel() == 8 ? CV_8UC1 : CV_8UC3, image.GetLineAddress(0),
            size_t(image.BytesPerLine())};
}

} // namespace

int main()
{
    cv::setNumThreads(1);
    const PixPtr text = set_text(WIDTH, HEIGHT), scanned = scan(text.get(), 0.1);
    CImage grey, colour;
    fill_page(grey, from_pix(scanned.get()), 8);
    colour.ConvertImageArea(&grey, 24, nullptr);

    CTransform t;
    t.Rot3DStretch({0, 14000, 900}, {0, 1500, -16000}, {0, WIDTH / 2, HEIGHT / 2});
    const CTMap &f = t.forward;
    // OpenCV wants the constant term last in each row, hence a1, a2, a0. With WARP_INVERSE_MAP the
    // matrix leads from an output pixel to its source.
    const cv::Mat map = (cv::Mat_<double>(3, 3) << f.a1, f.a2, f.a0, f.b1, f.b2, f.b0, f.c1, f.c2, 1);
    for (CImage *page : {&grey, &colour}) {
        CImage out;
        out.Create(page->Size(), page->Resolution(), page->BitsPerPixel());
        cv::Mat theirs;
        bench::compare(
            page == &grey ? "Image3DTransform, grey / warpPerspective" : "Image3DTransform, colour / warpPerspective",
            [&] { Image3DTransform(page->Handle(), out.Handle(), nullptr, &t); },
            [&] {
                cv::warpPerspective(view_of(*page), theirs, map, {WIDTH, HEIGHT},
                                    cv::INTER_LINEAR | cv::WARP_INVERSE_MAP);
            });
    }

    const Camera camera(cv::Size(WIDTH, HEIGHT), 0.15, 0.15, 2);
    CImage seen;
    seen.Create({camera.size.width, camera.size.height}, {300, 300}, 8);
    cv::Mat photo = view_of(seen);
    // `photo` already has the size and type asked for, so OpenCV writes straight into `seen`
    // instead of allocating.
    cv::warpPerspective(view_of(grey), photo, camera.map, camera.size, cv::INTER_LINEAR, cv::BORDER_CONSTANT, 235);
    const PixPtr pix(pixCreate(seen.Width(), seen.Height(), 8));
    // Leptonica keeps pixels in 32-bit words, whose bytes lie in another order on little-endian
    // machines, so lines can't be copied as they are.
    for (int y = 0; y < seen.Height(); ++y)
        for (int x = 0; x < seen.Width(); ++x)
            SET_DATA_BYTE(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()), x, seen.GetLineAddress(y)[x]);
    setMsgSeverity(L_SEVERITY_NONE);
    bench::compare(
        "Img3DDeskew, grey / dewarpSinglePage",
        [&] {
            HIMG out = nullptr;
            Img3DDeskew(seen.Handle(), &out);
            ImgFree(out);
        },
        [&] {
            Pix *out = nullptr;
            dewarpSinglePage(pix.get(), 0, 1, 1, 0, &out, nullptr, 0);
            pixDestroy(&out);
        });
}
