#include <atomic>
#include <cmath>
#include <doctest/doctest.h>
#include <opencv2/imgproc.hpp>
#include <thread>

#include "Geometry/camera.h"
#include "Ground/job_worker.h"
#include "IMG/pages.h"
#include "ImgProc/set_text.h"
#include "geometry.h"
#include "imgapi.h"
#include "zovcore.h"

namespace {

constexpr int WIDTH = 1700, HEIGHT = 2200;

struct View {
    const char *name;
    double upper, left, turn;
    double width = 1;         // of what the camera saw, when its picture was squeezed
    double inaccuracy = 0.04; // of the proportions
    double lean = 0;          // of the print: each line begins farther aside than the one above

    Camera camera() const
    {
        Camera camera({WIDTH, HEIGHT}, upper, left, turn);
        camera.map = cv::Matx33d(width, lean, 0, 0, 1, 0, 0, 0, 1) * camera.map;
        camera.size.width = int(camera.size.width * width + lean * camera.size.height);
        return camera;
    }
};

const View VIEWS[] = {
    {"from below", 0.25, 0, 0},
    {"from the left", 0, -0.2, 1},
    {"from a corner", 0.2, 0.2, -3},
    {"turned", 0, 0, 9},
    {"squeezed", 0, 0.2, 0, 0.55, 0.1}, // only its letters tell
    {"squeezed, hardly from the left", 0, 0.05, 0, 0.55, 0.12},
};

void photograph(const View &view, int depth, CImage &image)
{
    static const PixPtr text = set_text(WIDTH, HEIGHT);
    CImage bits, page;
    fill_page(bits, from_pix(text.get()));
    REQUIRE(page.ConvertImageArea(&bits, 8, nullptr));
    const cv::Mat flat(HEIGHT, WIDTH, CV_8U, page.GetLineAddress(0), size_t(page.BytesPerLine()));
    cv::setNumThreads(0); // its threads are none that a sanitizer understands
    const Camera camera = view.camera();
    CImage seen;
    REQUIRE(seen.Create({camera.size.width, camera.size.height}, {200, 200}, 8));
    cv::Mat photo(camera.size, CV_8U, seen.GetLineAddress(0), size_t(seen.BytesPerLine()));
    cv::warpPerspective(flat, photo, camera.map, photo.size(), cv::INTER_LINEAR, cv::BORDER_CONSTANT, 255);
    REQUIRE(image.ConvertImageArea(&seen, uint16_t(depth), nullptr));
}

// How much too wide things in the middle of the page are.
double stretched(const View &view, const CTransform &correction)
{
    const Camera camera = view.camera();
    auto corrected = [&](double x, double y) {
        const cv::Point2d p = camera.see({x, y});
        CTVector q;
        correction.UV2XY(p.x, p.y, q.x, q.y);
        return q;
    };
    const CTVector middle = corrected(WIDTH / 2, HEIGHT / 2), right = corrected(WIDTH / 2 + 100, HEIGHT / 2),
                   below = corrected(WIDTH / 2, HEIGHT / 2 + 100);
    return (right.x - middle.x) / (below.y - middle.y) - 1;
}

// The slopes, in per mille, that level and upright lines of the flat page have after the correction.
std::pair<double, double> worst_slopes(const View &view, const CTransform &correction)
{
    const Camera camera = view.camera();
    auto corrected = [&](double x, double y) {
        const cv::Point2d p = camera.see({x, y});
        double u, v;
        correction.UV2XY(p.x, p.y, u, v);
        return cv::Point2d(u, v);
    };
    double level = 0, upright = 0;
    for (int i = 1; i < 10; ++i) {
        const cv::Point2d across = corrected(WIDTH * 0.9, HEIGHT * i / 10) - corrected(WIDTH * 0.1, HEIGHT * i / 10);
        const cv::Point2d down = corrected(WIDTH * i / 10, HEIGHT * 0.9) - corrected(WIDTH * i / 10, HEIGHT * 0.1);
        level = std::max(level, std::abs(across.y / across.x));
        upright = std::max(upright, std::abs(down.x / down.y));
    }
    return {1000 * level, 1000 * upright};
}

double flat_slope(const View &view, const CTSection &seen)
{
    Camera back = view.camera();
    back.map = back.map.inv();
    const cv::Point2d way = back.see({seen.end.x, seen.end.y}) - back.see({seen.start.x, seen.start.y});
    return way.y / way.x;
}

} // namespace

TEST_CASE("photographed pages become flat")
{
    for (const View &view : VIEWS)
        for (const int depth : {1, 8, 24}) {
            CAPTURE(depth);
            INFO(view.name);
            CImage photo, page;
            photograph(view, depth, photo);
            CTransform correction;
            IMG3D record{};
            record.transform = &correction;
            REQUIRE(Img3DDeskew(&photo, &page, &record) == ZOV_OK);
            REQUIRE(record.uncorrected == 0);
            CHECK(record.letters == nullptr);
            const auto [level, upright] = worst_slopes(view, correction);
            CHECK(level <= 3);
            CHECK(upright <= 30);
            CHECK(std::abs(stretched(view, correction)) < view.inaccuracy);
            CHECK(page.BitsPerPixel() == depth);
            CHECK(page.XRes() == 200);
            // What the page shows beyond the photograph is paper.
            CHECK(page.GetLineAddress(0)[0] == (depth == 1 ? 0 : 255));

            HIMG corrected = nullptr;
            REQUIRE(Img3DDeskew(photo.Handle(), &corrected) == ZOV_OK);
            REQUIRE(corrected != nullptr);
            CHECK(pixels_of(*CImage::CheckHandle(corrected)) == pixels_of(page));
            CHECK(ImgFree(corrected) == ZOV_OK);
        }
}

TEST_CASE("letters that are printed narrow stay so")
{
    CImage photo, page;
    photograph({"nearly from above", 0, 0.02, 0, 0.55}, 8, photo);
    IMG3D record{};
    REQUIRE(Img3DDeskew(&photo, &page, &record) == ZOV_OK);
    REQUIRE(record.uncorrected == 0);
    CHECK(page.Width() < 1.1 * photo.Width());
}

TEST_CASE("a crooked sheet on its side becomes flat")
{
    CImage photo, page;
    photograph({"on its side", 0.2, 0, 107}, 8, photo);
    IMG3D record{};
    REQUIRE(Img3DDeskew(&photo, &page, &record) == ZOV_OK);
    CHECK(record.uncorrected == 0);
}

TEST_CASE("a page without text, or without need, stays as it is")
{
    std::mt19937 random(5);
    struct Case {
        const char *name;
        Bitmap page;
    };
    std::vector<Case> cases = {
        {"blank", Bitmap(800, 600)}, {"noise", noise(random, 800, 600, 0.5)}, {"dust", noise(random, 800, 600, 0.01)}};
    Bitmap black(800, 600), halftone(800, 600);
    std::fill(black.bits.begin(), black.bits.end(), uint8_t(255));
    for (int y = 0; y < 600; ++y)
        for (int x = 0; x < 800; ++x)
            if (std::hypot(x % 9 - 4, y % 9 - 4) < 2 + x * 0.003)
                halftone.set(x, y);
    cases.push_back({"black", black});
    cases.push_back({"a halftone", halftone});
    for (const int width : {1, 2, 7, 40, 200})
        cases.push_back({"narrow", noise(random, width, 700, 0.3)});
    for (const Case &c : cases) {
        INFO(c.name);
        CImage image;
        fill_page(image, c.page);
        HIMG out = image.Handle();
        CHECK(Img3DDeskew(image.Handle(), &out) == ZOV_OK);
        if (out)
            ImgFree(out);
    }
    CImage blank;
    fill_page(blank, Bitmap(800, 600));
    HIMG out = blank.Handle();
    CHECK(Img3DDeskew(blank.Handle(), &out) == ZOV_OK);
    CHECK(out == nullptr);

    CImage indexed;
    fill_page(indexed, Bitmap(80, 60, 8), 8);
    indexed.SetPalette(CImage::GreyRamp());
    CHECK(Img3DDeskew(indexed.Handle(), &out) == ZOV_IMG_DEPTH);
    CHECK(Img3DDeskew(nullptr, &out) == ZOV_IMG_HANDLE);
    CHECK(Img3DDeskew(blank.Handle(), nullptr) == ZOV_NULL_POINTER);
    IMG3D nothing{};
    CHECK(SearchPageEdges(nothing) == ZOV_NULL_POINTER);

    for (const double turn : {0.0, 1.2, -2.0, 90.0, -88.0}) { // text, but nothing to mend; such a scan is turned later
        CImage flat;
        photograph({"from above", 0, 0, turn}, 8, flat);
        CHECK(Img3DDeskew(flat.Handle(), &out) == ZOV_OK);
        CHECK(out == nullptr);
    }
    CImage ragged;
    photograph({"from above", 0, 0, 0, 1, 0, 0.035}, 8, ragged);
    CHECK(Img3DDeskew(ragged.Handle(), &out) == ZOV_OK);
    CHECK(out == nullptr);
}

TEST_CASE("a measurement keeps what was asked for and makes no page")
{
    CImage photo;
    photograph(VIEWS[2], 1, photo);
    for (const uint32_t keep :
         {IMG3D_KEEP_SHAPES, IMG3D_KEEP_LETTERS, IMG3D_KEEP_LINES, IMG3D_KEEP_FITTED_LINES, IMG3D_KEEP_EDGES}) {
        CAPTURE(keep);
        CImage page;
        IMG3D record{};
        record.keep = keep;
        REQUIRE(Img3DDeskew(&photo, &page, &record) == ZOV_OK);
        CHECK(!page.IsBitmap());
        CHECK(record.skew != 0);
        CHECK((record.shapes != nullptr) == (keep == IMG3D_KEEP_SHAPES));
        CHECK((record.letters != nullptr) == (keep == IMG3D_KEEP_LETTERS));
        CHECK((record.nodes != nullptr) == (keep == IMG3D_KEEP_LETTERS));
        CHECK((record.lines != nullptr) == (keep == IMG3D_KEEP_LINES || keep == IMG3D_KEEP_FITTED_LINES));
        CHECK((record.edges != nullptr) == (keep == IMG3D_KEEP_EDGES));
        int slanting = 0; // on the flat page
        for (int i = 0; i < record.lineCount; ++i)
            slanting += std::abs(flat_slope(VIEWS[2], record.lines[i])) > 0.01;
        CHECK(slanting <= record.lineCount / 10);
        int upwards = 0; // links are read downwards: 0 to pi
        for (int i = 0; i < record.shapeCount; ++i)
            upwards += record.shapes[i].kind == 4 && std::signbit(record.shapes[i].linkAngle);
        CHECK(upwards == 0);
        for (int i = 0; i < record.edgeCount; ++i)
            if (const IMG3D_EDGE &edge = record.edges[i]; edge.support > 10)
                CHECK(edge.side == (edge.start.x > photo.Width() / 2));
        for (void *block :
             {static_cast<void *>(record.shapes), static_cast<void *>(record.letters),
              static_cast<void *>(record.nodes), static_cast<void *>(record.lines), static_cast<void *>(record.edges)})
            ZovMemFree(block);
    }
}

TEST_CASE("the text lines of an area are handed out as pixels of the image, with a transform that makes them level")
{
    CImage photo;
    photograph(VIEWS[1], 1, photo);
    const RECT area = {0, 0, photo.Width(), 1100};
    CTransform page;
    int32_t *sections = nullptr, count = 0;
    REQUIRE(BaseLines(&photo, &area, page, sections, count));
    CHECK(count > 20);
    for (const int32_t *s = sections; s < sections + 4 * count; s += 4) {
        CHECK(s[3] < 1110);
        double x1, y1, x2, y2;
        page.UV2XY(s[0], s[1], x1, y1);
        page.UV2XY(s[2], s[3], x2, y2);
        CHECK(std::abs(y2 - y1) < 2 + 0.01 * (x2 - x1));
    }
    ZovMemFree(sections);
    CImage blank;
    fill_page(blank, Bitmap(800, 600));
    const RECT all = blank.Bounds();
    CHECK(!BaseLines(&blank, &all, page, sections, count));
    CHECK(sections == nullptr);
}

TEST_CASE("a correction in work stops at once, and several run side by side")
{
    CImage photos[4];
    for (int i = 0; i < 4; ++i)
        photograph(VIEWS[i], 8, photos[i]);
    std::vector<std::thread> threads;
    std::atomic<int> corrected = 0;
    for (CImage &photo : photos)
        threads.emplace_back([&] {
            HIMG out = nullptr;
            corrected += Img3DDeskew(photo.Handle(), &out) == ZOV_OK && out;
            ImgFree(out);
        });
    for (std::thread &thread : threads)
        thread.join();
    CHECK(corrected == 4);

    JobWorker worker;
    std::atomic<bool> ended = false;
    ZOVERR stopped = ZOV_OK;
    const ZOVERR code = worker.run(
        [&] {
            while (!stop_requested())
                std::this_thread::yield();
            HIMG out = nullptr;
            stopped = Img3DDeskew(photos[0].Handle(), &out);
            ended = true;
            return stopped;
        },
        50);
    CHECK(code == ZOV_TIMEOUT);
    worker.stop();
    REQUIRE(ended);
    CHECK(stopped == ZOV_STOPPED);
}
