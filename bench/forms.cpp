// Forms: how long the engine for marks takes for a page of 200 boxes, and how many it tells rightly when boxes, pens,
// resolution and skew vary.
//
//   bench_forms
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <random>
#include <vector>

#include "img.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

// Draws pages of boxes in memory, puts pen strokes in some, and counts how many boxes the engine
// answers as they were drawn. main() goes through resolutions, box sides and skews, and read()
// does one page: a Form turns strokes in millimetres into pixels, image() hands them to the
// engine, each box gets a zone, and the letters that come back are held against what was drawn.
// One generator with a fixed seed serves the whole run, so one more or one fewer draw anywhere
// changes all later pages.
constexpr int COLUMNS = 20, ROWS = 10;

struct Point {
    double x, y; // millimetres
};

class Form {
public:
    Form(int resolution, double degrees) : scale_(resolution / 25.4), resolution_(resolution)
    {
        width_ = int(210 * scale_);
        height_ = int(297 * scale_);
        // Lines are filled up to four bytes: at 150 dpi the width is 1240 pixels, which need 155
        // bytes, and the stride becomes 156.
        stride_ = (width_ + 31) / 32 * 4;
        bits_.resize(size_t(stride_) * size_t(height_));
        cos_ = std::cos(degrees * M_PI / 180);
        sin_ = std::sin(degrees * M_PI / 180);
    }

    void line(const std::vector<Point> &points, double width)
    {
        for (size_t i = 1; i < points.size(); ++i) {
            const Point a = points[i - 1], b = points[i];
            // Two dots for each pixel of length leave no gaps. At least one step keeps the
            // division by `steps` defined when both points are the same.
            const int steps = std::max(1, int(2 * scale_ * std::hypot(b.x - a.x, b.y - a.y)));
            for (int s = 0; s <= steps; ++s)
                dot({a.x + (b.x - a.x) * s / steps, a.y + (b.y - a.y) * s / steps}, width);
        }
    }
    void specks(int count, std::mt19937 &random)
    {
        for (int i = 0; i < count; ++i)
            set(int(random() % unsigned(width_)), int(random() % unsigned(height_)));
    }
    // Turns about the page's top left corner, then scales to pixels. Strokes and zone middles both
    // pass through here, which keeps zones on their boxes at any skew.
    Point turned(Point p) const { return {scale_ * (p.x * cos_ - p.y * sin_), scale_ * (p.x * sin_ + p.y * cos_)}; }

    HIMG image() const
    {
        HIMG image = nullptr;
        IMG_INFO info{width_, height_, resolution_, resolution_, stride_, 1};
        SIZE size{width_, height_};
        if (ZovCreateImg(width_, height_, resolution_, resolution_, 1, &image) != ZOV_OK ||
            ZovPutImgArea(&info, const_cast<uint8_t *>(bits_.data()), image, 0, 0, &size) != ZOV_OK)
            std::exit(1);
        return image;
    }

private:
    void dot(Point p, double width)
    {
        const Point at = turned(p);
        // A pixel's half diagonal is about 0.707, so a radius of 0.71 reaches some pixel centre
        // wherever the dot lies. A line of 0.15 mm at 150 dpi would have a radius of 0.44 and
        // could vanish in places.
        const double radius = std::max(0.71, width * scale_ / 2);
        for (int y = int(std::ceil(at.y - radius)); y <= at.y + radius; ++y)
            for (int x = int(std::ceil(at.x - radius)); x <= at.x + radius; ++x)
                if (std::hypot(x - at.x, y - at.y) <= radius)
                    set(x, y);
    }
    void set(int x, int y)
    {
        // Strokes may leave the page, and what lies outside is dropped. The highest bit is the
        // leftmost pixel: x = 10 sets 0x20 in the second byte.
        if (x >= 0 && y >= 0 && x < width_ && y < height_)
            bits_[size_t(y) * size_t(stride_) + size_t(x / 8)] |= uint8_t(0x80 >> x % 8);
    }

    std::vector<uint8_t> bits_;
    double scale_, cos_, sin_;
    int resolution_, width_, height_, stride_;
};

using Pen = std::vector<Point>; // in parts of the box

Pen scribble()
{
    Pen pen;
    for (int i = 0; i <= 12; ++i)
        pen.push_back({i % 2 ? 1.1 : -0.1, i / 12.0});
    return pen;
}

// `isMark` is the answer expected. The empty pen draws nothing, as line() starts at the second
// point. The last stroke only pokes a tenth of the side into the box from the left and must count
// as no mark, while the third runs far out of the box and still is one.
const struct {
    Pen pen;
    bool isMark;
} MARKS[] = {{{}, false},
             {{{0.2, 0.5}, {0.4, 0.85}, {0.85, 0.15}}, true},
             {{{0.1, 0.5}, {0.4, 0.95}, {1.5, -0.5}}, true},
             {{{0.1, 0.1}, {0.9, 0.9}, {0.5, 0.5}, {0.9, 0.1}, {0.1, 0.9}}, true},
             {scribble(), true},
             {{{-0.5, 1.2}, {0.1, 0.85}, {-0.4, 0.6}}, false}};

struct Result {
    int right = 0, all = 0;
    double milliseconds = 0;
};

Result read(int resolution, double side, double degrees, double line, double pen, std::mt19937 &random)
{
    Form form(resolution, degrees);
    std::vector<RECT> zones;
    std::vector<bool> marks;
    for (int row = 0; row < ROWS; ++row)
        for (int column = 0; column < COLUMNS; ++column) {
            const Point at = {15 + 9.0 * column, 30 + 24.0 * row};
            form.line({at, {at.x + side, at.y}, {at.x + side, at.y + side}, {at.x, at.y + side}, at}, line);
            const auto &mark = MARKS[random() % std::size(MARKS)];
            Pen drawn = mark.pen;
            for (Point &p : drawn)
                p = {at.x + side * p.x, at.y + side * p.y};
            form.line(drawn, pen);
            marks.push_back(mark.isMark);
            const Point middle = form.turned({at.x + side / 2, at.y + side / 2});
            // Half the side and a margin of 1.2 mm: a box of 2.5 mm at 150 dpi gives 14 pixels.
            // With 6 mm boxes a zone is 8.4 mm wide, which still fits the distance of 9 mm between
            // columns, so a larger margin would soon take in the neighbour's lines.
            const int reach = int((side / 2 + 1.2) * resolution / 25.4);
            zones.push_back(
                {int(middle.x) - reach, int(middle.y) - reach, int(middle.x) + reach, int(middle.y) + reach});
        }
    form.specks(2000, random);
    const HIMG image = form.image();
    for (size_t i = 0; i < zones.size(); ++i) {
        ZONE zone{};
        zone.rect = zones[i];
        zone.fm = FM_OMR;
        zone.rm = RM_OMR;
        zone.type = '1';
        ZovInsertZone(image, &zone, int32_t(i));
    }
    Result result;
    result.milliseconds = 1e9;
    // The same page is read three times and the shortest time kept, which leaves out most of what
    // other processes add.
    for (int round = 0; round < 3; ++round) {
        STATISTIC statistics{};
        const auto start = std::chrono::steady_clock::now();
        OcrOmrPass(image, &statistics, nullptr);
        const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
        result.milliseconds = std::min(result.milliseconds, time.count());
    }
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(image, &letters, &count);
    std::vector<int> found(zones.size());
    // No expected answer is '?', so a zone without a letter counts as wrong.
    std::vector<char> answers(zones.size(), '?');
    for (int32_t i = 0; i < count; ++i) {
        answers[letters[i].zone] = char(letters[i].code);
        ++found[letters[i].zone];
    }
    // A zone must have exactly one letter; two are wrong even if the last of them fits.
    for (size_t i = 0; i < zones.size(); ++i)
        result.right += found[i] == 1 && answers[i] == (marks[i] ? '1' : '0');
    result.all = int(zones.size());
    ZovFreeLetters(image, letters);
    ZovFreeImg(image);
    return result;
}

} // namespace

int main()
{
    ZovInit(0);
    std::mt19937 random(7);
    std::printf("dpi   box mm  skew  line mm  pen mm  right of 200  ms\n");
    for (int resolution : {150, 200, 300, 600})
        for (double side : {2.5, 4.0, 6.0})
            for (double degrees : {0.0, 1.5}) {
                // Lines are 0.15 to 0.35 mm wide and pens 0.3 to 0.6 mm. Both are drawn before
                // read() takes its own numbers from the generator.
                const double line = 0.15 + 0.05 * double(random() % 5), pen = 0.3 + 0.1 * double(random() % 4);
                const Result result = read(resolution, side, degrees, line, pen, random);
                std::printf("%3d %7.1f %6.1f %7.2f %8.1f %8d %11.1f\n", resolution, side, degrees, line, pen,
                            result.right, result.milliseconds);
            }
    ZovQuit();
}
