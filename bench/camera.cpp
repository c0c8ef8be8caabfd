// camera FOLDER [FIRST STEP [OUT]]: photographs of set pages through known cameras, and what Img3DDeskew makes of them.
//
// FOLDER is what layout_pages.py writes. Every page is seen with one edge up to 30 per cent shorter than the opposite one,
// in either direction or in both, and turned by up to 10 degrees. A line for each page tells how far its text lines are
// from parallel, in per mille, before and after. With OUT, pictures are written there for camera_pages.py,
// which has them read: the flat page, the same taken once more, the photograph, the photograph with its own camera undone
// by OpenCV, the page corrected by Img3DDeskew and by Leptonica.

#include "Geometry/camera.h"

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <opencv2/imgproc.hpp>
#include <string>

#include "IMG/pages.h"
#include "geometry.h"
#include "imgproc.h"
#include "rounds.h"

namespace {

using Matrix = cv::Matx33d;

struct Pose {
    double upper = 0, left = 0, turn = 0;
};

// The same for every run.
Pose pose_of(int number)
{
    std::mt19937 random(number);
    auto unit = [&] { return std::uniform_real_distribution<double>(0, 1)(random); };
    const uint32_t kind = random() % 4; // flat, tilted, turned aside, both
    auto shortened = [&](bool wanted) { return wanted ? (0.05 + 0.25 * unit()) * (random() % 2 ? 1 : -1) : 0; };
    Pose pose;
    pose.upper = shortened(kind & 1), pose.left = shortened(kind & 2);
    pose.turn = kind ? 20 * unit() - 10 : 4 * unit() - 2;
    return pose;
}

Matrix matrix_of(const CTMap &m) { return {m.a1, m.a2, m.a0, m.b1, m.b2, m.b0, m.c1, m.c2, 1}; }

struct Lines {
    double spread, slope, upright; // per mille: how far from parallel, their mean slope, and that of the margins
};

// The lines of the flat page within its print, seen through a map.
Lines lines_after(const Matrix &map, const cv::Rect &print)
{
    auto point = [&](double x, double y) {
        const cv::Vec3d p = map * cv::Vec3d(x, y, 1);
        return cv::Point2d(p[0] / p[2], p[1] / p[2]);
    };
    double least = 1e9, most = -1e9;
    for (int i = 0; i <= 10; ++i) {
        const double y = print.y + print.height * i / 10.0;
        const cv::Point2d d = point(print.x + print.width, y) - point(print.x, y);
        least = std::min(least, d.y / d.x), most = std::max(most, d.y / d.x);
    }
    const double x = print.x + print.width / 2.0;
    const cv::Point2d down = point(x, print.y + print.height) - point(x, print.y);
    return {1000 * (most - least), 500 * (most + least), 1000 * down.x / down.y};
}

cv::Mat to_mat(Pix *grey)
{
    cv::Mat page(pixGetHeight(grey), pixGetWidth(grey), CV_8U);
    for (int y = 0; y < page.rows; ++y)
        for (int x = 0; x < page.cols; ++x)
            page.at<uint8_t>(y, x) = GET_DATA_BYTE(pixGetData(grey) + size_t(y) * pixGetWpl(grey), x);
    return page;
}

cv::Mat read_page(const std::string &name)
{
    PixPtr pix(pixRead(name.c_str())), grey(pixConvertTo8(pix.get(), 0));
    return to_mat(grey.get());
}

// Grey paper, slightly out of focus, with noise and less light at one side.
cv::Mat photograph(const cv::Mat &page, const Camera &c, int number)
{
    cv::Mat soft, seen;
    page.convertTo(soft, CV_8U, 195 / 255.0, 40);
    cv::GaussianBlur(soft, soft, {3, 3}, 0.7);
    cv::warpPerspective(soft, seen, c.map, c.size, cv::INTER_LINEAR, cv::BORDER_CONSTANT, 235);
    std::mt19937 random(number);
    for (int y = 0; y < seen.rows; ++y)
        for (int x = 0; x < seen.cols; ++x) {
            const double light = 1 - 0.25 * x / seen.cols;
            seen.at<uint8_t>(y, x) =
                uint8_t(std::clamp(seen.at<uint8_t>(y, x) * light + int(random() % 13) - 6, 0.0, 255.0));
        }
    return seen;
}

// Kind 0: grey, 1: colour, 2: black and white.
void make_image(const cv::Mat &grey, int kind, CImage &image)
{
    CImage plain;
    plain.Create({grey.cols, grey.rows}, {300, 300}, 8);
    for (int y = 0; y < grey.rows; ++y)
        std::memcpy(plain.GetLineAddress(y), grey.ptr(y), grey.cols);
    if (kind == 2)
        ImgConvert2BW(&plain, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &image);
    else
        image.ConvertImageArea(&plain, kind == 1 ? 24 : 8, nullptr);
}

PixPtr to_grey_pix(CImage &image)
{
    CImage grey;
    grey.ConvertImageArea(&image, 8, nullptr);
    PixPtr pix(pixCreate(grey.Width(), grey.Height(), 8));
    pixSetResolution(pix.get(), 300, 300);
    for (int y = 0; y < grey.Height(); ++y)
        for (int x = 0; x < grey.Width(); ++x)
            SET_DATA_BYTE(pixGetData(pix.get()) + size_t(y) * pixGetWpl(pix.get()), x, grey.GetLineAddress(y)[x]);
    return pix;
}

// What the photograph still tells of the page: its own camera undone by another library.
PixPtr undone(CImage &seen, const Camera &c, cv::Size size)
{
    const PixPtr photo = to_grey_pix(seen);
    cv::Mat page;
    cv::warpPerspective(to_mat(photo.get()), page, c.map, size, cv::INTER_LINEAR | cv::WARP_INVERSE_MAP,
                        cv::BORDER_CONSTANT, 255);
    if (seen.BitsPerPixel() == 1)
        cv::threshold(page, page, 127, 255, cv::THRESH_BINARY);
    CImage image;
    make_image(page, 0, image);
    return to_grey_pix(image);
}

void write(const std::string &name, Pix *pix) { pixWrite(name.c_str(), pix, IFF_PNG); }

} // namespace

int main(int count, char **arguments)
{
    if (count < 2) {
        std::fputs("Usage: bench_camera FOLDER [FIRST STEP [OUT]]; FOLDER is what bench/layout_pages.py writes.\n",
                   stderr);
        return 2;
    }
    cv::setNumThreads(1);
    setLeptDebugOK(0);
    setMsgSeverity(L_SEVERITY_NONE);
    const std::string folder = arguments[1], out = count > 4 ? arguments[4] : "";
    const int first = count > 2 ? std::atoi(arguments[2]) : 0, step = count > 3 ? std::atoi(arguments[3]) : 1;
    std::ifstream list(folder + "/list.txt");
    std::string name, line;
    int number = 0, good = 0, pages = 0, corrected = 0;
    std::printf("page  kind  shorter edges    turn   lines before  after  slope  margins   ms\n");
    for (; std::getline(list, line); ++number) {
        if (number < first || (number - first) % step)
            continue;
        name = line.substr(0, 3);
        const cv::Mat page = read_page(folder + "/" + name + ".pbm");
        const int kind = number * 7 / 3 % 3;
        const Pose pose = pose_of(number);
        const Camera c(page.size(), pose.upper, pose.left, pose.turn);
        CImage seen, flat, straight;
        make_image(photograph(page, c, number), kind, seen);
        CTransform t;
        IMG3D record{};
        record.transform = &t;
        ZOVERR code = ZOV_OK;
        const double ms = bench::milliseconds([&] { code = Img3DDeskew(&seen, &straight, &record); });
        cv::Mat ink;
        cv::findNonZero(page < 128, ink);
        const cv::Rect print = cv::boundingRect(ink);
        const bool done = !code && !record.uncorrected;
        const Lines before = lines_after(c.map, print);
        const Lines after = done ? lines_after(matrix_of(t.backward) * c.map, print) : before;
        ++pages, corrected += done, good += after.spread <= 3;
        std::printf("%s   %s  %4.0f%% %4.0f%%  %6.1f      %7.1f  %5.1f  %5.1f  %5.1f  %5.0f%s\n", name.c_str(),
                    kind == 2 ? "1"
                    : kind    ? "24"
                              : "8",
                    100 * pose.upper, 100 * pose.left, pose.turn, before.spread, after.spread, after.slope,
                    after.upright, ms,
                    code   ? " failed"
                    : done ? ""
                           : " as it was");
        std::fflush(stdout);
        if (out.empty())
            continue;
        const std::string start = out + "/" + name;
        const PixPtr photo = to_grey_pix(seen);
        make_image(photograph(page, Camera(page.size()), number), kind, flat);
        write(start + ".flat.png", to_grey_pix(flat).get());
        Camera shifted(page.size());
        shifted.map = {1, 0, 0.4, 0, 1, -0.3, 0, 0, 1};
        make_image(photograph(page, shifted, number + 1000), kind, flat);
        write(start + ".again.png", to_grey_pix(flat).get());
        write(start + ".seen.png", photo.get());
        write(start + ".ours.png", done ? to_grey_pix(straight).get() : photo.get());
        Pix *theirs = nullptr;
        if (dewarpSinglePage(photo.get(), 0, 1, 1, 0, &theirs, nullptr, 0) || !theirs)
            theirs = pixClone(photo.get());
        write(start + ".peer.png", theirs);
        write(start + ".undone.png", undone(seen, c, page.size()).get());
        pixDestroy(&theirs);
    }
    std::printf("%d pages, %d corrected, %d with lines parallel to 3 per mille\n", pages, corrected, good);
}
