#include <cmath>
#include <doctest/doctest.h>
#include <opencv2/imgproc.hpp>
#include <random>

#include "IMG/pages.h"
#include "geometry.h"
#include "imgapi.h"

namespace {

cv::Mat view_of(CImage &image)
{
    return {image.Height(), image.Width(), image.BitsPerPixel() == 8 ? CV_8UC1 : CV_8UC3, image.GetLineAddress(0),
            size_t(image.BytesPerLine())};
}

// A smooth picture, so that the coarser fractions of the peer make no difference.
Bitmap waves(int width, int height, int depth)
{
    Bitmap picture(width, height, depth);
    const int channels = depth / 8;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width * channels; ++x)
            picture.line(y)[x] = uint8_t(128 + 100 * std::sin(x / channels * 0.11 + x % channels) * std::cos(y * 0.07));
    return picture;
}

CTransform slanting_page()
{
    CTransform t;
    REQUIRE(t.Rot3D({0, 4000, 300}, {0, 250, -3000}, {0, 300, 200}));
    return t;
}

cv::Mat matrix_with_origin(const CTransform &t, POINT origin)
{
    const CTMap &f = t.forward;
    const cv::Mat map = (cv::Mat_<double>(3, 3) << f.a1, f.a2, f.a0, f.b1, f.b2, f.b0, f.c1, f.c2, 1);
    return map * (cv::Mat_<double>(3, 3) << 1, 0, -origin.x, 0, 1, -origin.y, 0, 0, 1);
}

} // namespace

TEST_CASE("a page seen through a transform equals OpenCV's")
{
    CTransform turn;
    turn.Rot2D(std::cos(0.2), std::sin(0.2), {0, 200, 200});
    for (const CTransform &t : {slanting_page(), turn})
        for (const int depth : {8, 24}) {
            const POINT origin = {40, 30};
            const cv::Size size(700, 500);
            CImage source, out;
            fill_page(source, waves(600, 400, depth), depth);
            REQUIRE(out.Create({size.width, size.height}, {300, 300}, uint16_t(depth)));
            REQUIRE(Image3DTransform(source.Handle(), out.Handle(), nullptr, origin, &t));
            cv::Mat theirs, inside;
            const int flags = cv::INTER_LINEAR | cv::WARP_INVERSE_MAP;
            cv::warpPerspective(view_of(source), theirs, matrix_with_origin(t, origin), size, flags);
            cv::warpPerspective(cv::Mat(400, 600, CV_8U, cv::Scalar(255)), inside, matrix_with_origin(t, origin), size,
                                flags);
            cv::erode(inside == 255, inside, cv::Mat::ones(5, 5, CV_8U));
            CHECK(cv::norm(view_of(out), theirs, cv::NORM_INF, inside) <= 2);
            CHECK(cv::countNonZero(inside) > 100000);
        }
}

TEST_CASE("black and white pages keep the shapes of their letters, in place")
{
    std::mt19937 random(4);
    CImage bits, grey, out;
    fill_page(bits, text_like(random, 601, 400)); // bits behind the width are no ink
    REQUIRE(grey.ConvertImageArea(&bits, 8, nullptr));
    REQUIRE(out.Create({500, 450}, {300, 300}, 1));
    const RECT area = {103, 60, 900, 301};
    const POINT origin = {-20, 33};
    const CTransform t = slanting_page();
    REQUIRE(Image3DTransform(bits.Handle(), out.Handle(), &area, origin, &t));
    cv::Mat theirs;
    cv::warpPerspective(view_of(grey), theirs, matrix_with_origin(t, origin), {500, 450},
                        cv::INTER_CUBIC | cv::WARP_INVERSE_MAP, cv::BORDER_CONSTANT, 255);
    int black = 0, other = 0;
    for (int y = 0; y < 450; ++y)
        for (int x = 0; x < 500; ++x) {
            const bool inside = x >= area.left && y >= area.top && y < area.bottom;
            const bool ours = out.GetPixel(x, y) != 0;
            black += ours;
            other += inside && ours != (theirs.at<uint8_t>(y, x) < 128);
            REQUIRE((inside || !ours));
        }
    CHECK(black > 5000);
    CHECK(other < black / 200);
}

TEST_CASE("what the transform does not show stays as it was")
{
    CImage source, out;
    fill_page(source, waves(100, 80, 8), 8);
    REQUIRE(out.Create({100, 80}, {300, 300}, 8));
    const CTransform same;
    REQUIRE(Image3DTransform(source.Handle(), out.Handle(), nullptr, &same));
    for (int y = 0; y < 80; ++y)
        for (int x = 0; x < 100; ++x) // the last column and line have no neighbours
            REQUIRE(out.GetLineAddress(y)[x] == (x < 99 && y < 79 ? source.GetLineAddress(y)[x] : 0));

    // The horizon runs through the destination; beyond it the page would appear once more, mirrored.
    for (const CTMap &map : {CTMap{0, 1, 0, 0, 0, 1, -0.02, 0}, CTMap{0, 1, 0, 0, 0, 1, 0, -0.02}}) {
        struct Directly : CTransform {
            using CTransform::Inverse;
        } t;
        t.forward = map;
        t.xyAnchors[0] = t.uvAnchors[0] = CTPoint{0, 0, 0};
        REQUIRE(t.Inverse());
        CImage white;
        fill_page(white, Bitmap(100, 80, 8), 8);
        const RECT all = white.Bounds();
        white.SetRect(&all);
        REQUIRE(out.Create({200, 200}, {300, 300}, 8));
        REQUIRE(Image3DTransform(white.Handle(), out.Handle(), nullptr, &t));
        for (int y = 0; y < 200; ++y)
            for (int x = 0; x < 200; ++x)
                REQUIRE((out.GetLineAddress(y)[x] == 0 || t.CheckXY({0, double(x), double(y)})));
        CHECK(out.GetLineAddress(10)[10] == 255);
    }
}

TEST_CASE("depths that cannot be resampled are refused")
{
    const CTransform t;
    struct Case {
        int source, out;
        bool palette;
    };
    for (const Case &c : {Case{8, 24, false}, Case{4, 4, false}, Case{8, 8, true}}) {
        CImage source, out;
        REQUIRE(source.Create({20, 20}, {300, 300}, uint16_t(c.source)));
        REQUIRE(out.Create({20, 20}, {300, 300}, uint16_t(c.out)));
        if (c.palette)
            source.SetPalette(CImage::GreyRamp());
        CHECK(Image3DTransform(source.Handle(), out.Handle(), nullptr, &t) == 0);
        CHECK(GetImgErrorCode() == ZOV_IMG_DEPTH);
    }
}
