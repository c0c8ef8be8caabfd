// light NUMBER PAGE OUT: a set page (a file that Leptonica reads) as a photograph in uneven light.
// light 0 PHOTO OUT RESOLUTION: a real photograph.
//
// Writes OUT.photo.png and, in black and white, OUT.auto.png (ImgConvert2BW), OUT.camera.png (ImgCamera2BW) and
// OUT.sauvola.png (Leptonica's tiled Sauvola). The number decides on shading, shadow, blur, noise and compression, the
// same in every run; light_pages.py has the files read.

#include <cmath>
#include <cstring>
#include <opencv2/imgproc.hpp>
#include <random>
#include <string>

#include "IMG/pages.h"
#include "imgapi.h"
#include "imgproc.h"

namespace {

// Makes an 8-bit grey photograph, real or simulated, and runs three black-and-white conversions on
// that same picture so that their results can be compared. A page goes through mat_of into OpenCV,
// then either straight back through pix_of or through photograph, which ends in compressed. From
// there fill copies it into a CImage for the two library calls, and write saves what they give.
// The resolution travels with the Pix and decides whether enhancement is asked for, so steps that
// make a new Pix have to set it again.
constexpr int COARSE = 150; // dots per inch; such a photograph is doubled by all three

cv::Mat mat_of(Pix *pix)
{
    const PixPtr grey(pixConvertTo8(pix, 0));
    cv::Mat mat(pixGetHeight(grey.get()), pixGetWidth(grey.get()), CV_8U);
    // Leptonica packs pixels into 32-bit words, whose bytes are swapped on little-endian machines.
    // Hence the byte macro, where copying whole rows would scramble the pixels; the line length
    // counts words, not bytes.
    for (int y = 0; y < mat.rows; ++y)
        for (int x = 0; x < mat.cols; ++x)
            mat.at<uint8_t>(y, x) = GET_DATA_BYTE(pixGetData(grey.get()) + size_t(y) * pixGetWpl(grey.get()), x);
    return mat;
}

PixPtr pix_of(const cv::Mat &mat, int resolution)
{
    PixPtr pix(pixCreate(mat.cols, mat.rows, 8));
    pixSetResolution(pix.get(), resolution, resolution);
    for (int y = 0; y < mat.rows; ++y)
        for (int x = 0; x < mat.cols; ++x)
            SET_DATA_BYTE(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()), x, mat.at<uint8_t>(y, x));
    return pix;
}

// A round trip through JPEG in memory, which leaves real compression marks in the pixels. The
// resolution is copied over by hand because main reads it from the result.
PixPtr compressed(const PixPtr &pix, int quality)
{
    l_uint8 *data = nullptr;
    size_t size = 0;
    if (pixWriteMemJpeg(&data, &size, pix.get(), quality, 0))
        throw std::bad_alloc();
    PixPtr result(pixReadMemJpeg(data, size, 0, 1, nullptr, 0));
    lept_free(data);
    pixSetResolution(result.get(), pixGetXRes(pix.get()), pixGetYRes(pix.get()));
    return result;
}

// Light falls off to one side and to the corners; over every second page lies a shadow with an edge.
PixPtr photograph(const cv::Mat &page, int number)
{
    // One generator, seeded with the number, feeds the draws below and the noise. Adding, dropping
    // or moving a draw changes what follows it, and so the picture that belongs to a number.
    std::mt19937 random(number);
    auto between = [&](double low, double high) { return std::uniform_real_distribution<double>(low, high)(random); };
    const double paper = between(170, 245), ink = between(15, 0.4 * paper), blur = between(0.6, 1.7);
    const double angle = between(0, 2 * CV_PI), slope = between(0.1, 0.6), corners = between(0, 0.4);
    // Without a shadow the strength is 1, which turns the shadow factor below into 1. That case
    // also draws one value less, so the later values come from another place in the sequence.
    const double shadow = random() % 2 ? between(0.45, 0.8) : 1, shadowAngle = between(0, 2 * CV_PI),
                 shadowPlace = between(-0.3, 0.3), shadowWidth = between(0.002, 0.02);
    const double grain = between(1, 8);
    // Numbers 2, 5, 8 and so on give 200 dpi, the others 300.
    const int quality = int(between(50, 92)), resolution = number % 3 == 2 ? 200 : 300;

    cv::Mat seen;
    // Black becomes ink and white becomes paper: with paper 200 and ink 50, 0 turns into 50 and
    // 255 into 200. Floats keep the fractions until the last step.
    page.convertTo(seen, CV_32F, (paper - ink) / 255, ink);
    cv::GaussianBlur(seen, seen, {0, 0}, blur);
    // The page is taken to have 300 dpi, so 200 dpi shrinks 2400 pixels to 1600. The blur comes
    // first and is therefore measured in pixels of the unreduced page.
    cv::resize(seen, seen, {}, resolution / 300.0, resolution / 300.0, cv::INTER_AREA);
    std::normal_distribution<double> noise(0, grain);
    for (int y = 0; y < seen.rows; ++y)
        for (int x = 0; x < seen.cols; ++x) {
            const double u = double(x) / seen.cols - 0.5, v = double(y) / seen.rows - 0.5;
            // Signed distance from the shadow's edge, in shares of the page: negative on the lit
            // side, positive in the shadow.
            const double edge = u * std::cos(shadowAngle) + v * std::sin(shadowAngle) - shadowPlace;
            // Three factors: the slope, 1 - slope / 2 in the centre; the corners, where u * u + v
            // * v is 0.5 and 1 - corners remains; and a smooth step from 1 down to shadow. On the
            // edge itself a shadow of 0.6 gives 0.8.
            const double light = (1 - slope * (0.5 + u * std::cos(angle) + v * std::sin(angle))) *
                                 (1 - 2 * corners * (u * u + v * v)) *
                                 (1 - (1 - shadow) / (1 + std::exp(-edge / shadowWidth)));
            // Noise is added after the light, so it weighs more in dark parts. The lower limit
            // matters where slope, corner and shadow meet.
            seen.at<float>(y, x) = float(seen.at<float>(y, x) * std::clamp(light, 0.1, 1.0) + noise(random));
        }
    // The conversion rounds and saturates, so noise beyond 0 or 255 is cut off and does not wrap
    // round.
    seen.convertTo(seen, CV_8U);
    return compressed(pix_of(seen, resolution), quality);
}

void fill(CImage &image, const Bitmap &grey, int resolution)
{
    if (!image.Create({grey.width, grey.height}, {resolution, resolution}, 8))
        throw std::bad_alloc();
    // Row by row, as the two images need not have the same line length in memory.
    for (int y = 0; y < grey.height; ++y)
        std::memcpy(image.GetLineAddress(y), grey.line(y), size_t(grey.width));
}

void write(const std::string &name, CImage &image)
{
    const PixPtr pix = to_pix(bitmap_of(image));
    pixSetResolution(pix.get(), image.XRes(), image.YRes());
    pixWrite(name.c_str(), pix.get(), IFF_PNG);
}

} // namespace

int main(int count, char **arguments)
{
    if (count < 4) {
        std::fputs("This bench is run by bench/light_pages.py.\n", stderr);
        return 2;
    }
    cv::setNumThreads(1);
    const int number = std::atoi(arguments[1]);
    const std::string out = arguments[3];
    const PixPtr page(pixRead(arguments[2]));
    if (!page)
        return 1;
    // With a fourth argument the number has no effect: the photograph is only made grey and given
    // the stated resolution.
    const PixPtr photo =
        count > 4 ? pix_of(mat_of(page.get()), std::atoi(arguments[4])) : photograph(mat_of(page.get()), number);
    pixWrite((out + ".photo.png").c_str(), photo.get(), IFF_PNG);

    const int resolution = pixGetXRes(photo.get());
    CImage grey, cut;
    fill(grey, from_pix(photo.get()), resolution);
    HIMG camera = nullptr;
    // Simulated photographs have 200 or 300 dpi, so only a real one can ask for enhancement.
    const int enhancement = resolution <= COARSE ? IMG_RESENH_YES : IMG_RESENH_NO;
    if (ImgConvert2BW(&grey, IMG_CONV_AUTO, 50, 0, enhancement, &cut) ||
        ImgCamera2BW(grey.Handle(), 0, enhancement, &camera))
        return 1;
    write(out + ".auto.png", cut);
    write(out + ".camera.png", *CImage::CheckHandle(camera));
    // Taken from the result's width: 2 if the conversion doubled the picture, 1 if not. Sauvola's
    // input is then enlarged to match.
    const int scale = cut.Width() / grey.Width();
    ImgFree(camera);

    // The clone is a further reference to the same pixels, so both owners can release theirs.
    const PixPtr source(scale > 1 ? pixScaleGray2xLI(photo.get()) : pixClone(photo.get()));
    Pix *sauvola = nullptr;
    // Tiles of about 300 pixels, at least one each way: a width of 2480 gives 8. The half-width of
    // 8 makes a window of 17 by 17.
    if (pixSauvolaBinarizeTiled(source.get(), 8, 0.34f, std::max(1, pixGetWidth(source.get()) / 300),
                                std::max(1, pixGetHeight(source.get()) / 300), nullptr, &sauvola))
        return 1;
    pixSetResolution(sauvola, resolution * scale, resolution * scale);
    pixWrite((out + ".sauvola.png").c_str(), sauvola, IFF_PNG);
    pixDestroy(&sauvola);
    return 0;
}
