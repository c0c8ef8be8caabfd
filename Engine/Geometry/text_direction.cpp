// The first stage of a photographed page: which way its text runs, and where its text lines meet.
//
// Letters are linked with their nearest neighbour of the same size; most links follow the text. Along that direction the
// text lines are searched (text_lines.h). On a page seen at an angle their tilt grows evenly from the first to the last,
// and where it would reach the direction of the lines themselves, there they meet.

#include <utility>
#include <vector>

#include "Geometry/angles.h"
#include "Geometry/kept_arrays.h"
#include "Geometry/letter_outlines.h"
#include "Geometry/text_lines.h"
#include "IMG/answers.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

using Shapes = std::vector<IMG3D_SHAPE>;

enum { SINGLE = 1, LINKED = 4 };

Shapes letter_shapes(CImage &image)
{
    Shapes shapes;
    const SegmentCountCallback visit = [](const RECT *box, int32_t x, int32_t y, int32_t steps, void *user) -> int32_t {
        constexpr int LONGEST = 13, SMALL = 7; // times as long as wide; pixels
        const int32_t width = box->right - box->left, height = box->bottom - box->top;
        if (!letter_sized(*box) || width / height > LONGEST || height / width > LONGEST)
            return 1;
        IMG3D_SHAPE shape{};
        shape.bounds = *box;
        shape.seedX = x, shape.seedY = y, shape.steps = steps;
        shape.centreX = (box->left + box->right) / 2, shape.centreY = (box->top + box->bottom) / 2;
        shape.width = width, shape.height = height, shape.weight = 1;
        shape.linkDistance = INT32_MAX, shape.linkAngle = NO_ANGLE;
        shape.kind = width >= SMALL || height >= SMALL ? LINKED : SINGLE;
        static_cast<Shapes *>(user)->push_back(shape);
        return 1;
    };
    if (!ImageSegmentation(&image, nullptr, visit, &shapes))
        throw failure();
    std::sort(shapes.begin(), shapes.end(), [](const IMG3D_SHAPE &a, const IMG3D_SHAPE &b) {
        return a.bounds.left != b.bounds.left ? a.bounds.left < b.bounds.left : a.seedY < b.seedY;
    });
    return shapes;
}

bool same_size(const IMG3D_SHAPE &a, const IMG3D_SHAPE &b)
{
    constexpr double ALIKE = 1.3;
    return a.width < ALIKE * b.width && b.width < ALIKE * a.width && a.height < ALIKE * b.height &&
           b.height < ALIKE * a.height;
}

// Shapes lie in the order of their left edges, so that only a few have to be looked at.
void link_neighbours(Shapes &shapes)
{
    auto reach = [](const IMG3D_SHAPE &s) { return s.bounds.left + 3 * (s.height + s.width) / 2; };
    size_t start = 0;
    for (size_t i = 0; i < shapes.size(); ++i) {
        IMG3D_SHAPE &shape = shapes[i];
        if (shape.kind == SINGLE)
            continue;
        while (start < shapes.size() && reach(shapes[start]) <= shape.bounds.left)
            ++start;
        int64_t best = INT32_MAX;
        for (size_t j = start; j < shapes.size(); ++j) {
            const IMG3D_SHAPE &other = shapes[j];
            if (other.bounds.left > shape.bounds.left + 3 * (shape.height + shape.width) / 2)
                break;
            if (j == i || other.kind == SINGLE)
                continue;
            const int64_t dx = shape.centreX - other.centreX, dy = shape.centreY - other.centreY;
            const int64_t w = shape.width + other.width, h = shape.height + other.height, far = dx * dx + dy * dy;
            if (far >= best || far > w * w + h * h)
                continue;
            best = far;
            shape.linkDistance = same_size(shape, other) ? int32_t(std::sqrt(double(far))) : INT32_MAX;
            shape.link = int32_t(j);
        }
    }
    for (IMG3D_SHAPE &shape : shapes) {
        if (shape.kind == SINGLE)
            continue;
        const IMG3D_SHAPE &other = shapes[shape.link];
        if (shape.linkDistance > (other.width + other.height + shape.width + shape.height) / 2) {
            shape.kind = SINGLE;
            continue;
        }
        const bool below = other.centreY > shape.centreY; // read downwards; whole numbers have no -0
        const int32_t dx = other.centreX - shape.centreX, dy = other.centreY - shape.centreY;
        shape.linkAngle = below ? std::atan2(dy, dx) : std::atan2(-dy, -dx);
        shape.display = {
            {0, double((other.bounds.left + other.centreX) / 2), double((other.bounds.top + other.centreY) / 2)},
            {0, double(shape.centreX), double(shape.centreY)}};
    }
}

struct Group {
    double sum = 0;
    int count = 0;
    void add(double angle, int weight) { sum += angle * weight, count += weight; }
    double mean() const { return count ? sum / count : 0; }
};

double joined(const Group &a, const Group &b, double turn)
{
    return (a.count * a.mean() + b.count * (b.mean() + turn)) / (a.count + b.count);
}

// The directions fall into a low, a middle and a high group; the largest decides, with what lies close to it.
double dominant_angle(const Shapes &shapes)
{
    constexpr double CLOSE = 0.523, CLEAR = 2;
    constexpr int ROUNDS = 8;
    double least = NO_ANGLE, most = 0;
    Group all;
    for (const IMG3D_SHAPE &shape : shapes)
        if (shape.linkAngle != NO_ANGLE) {
            all.add(shape.linkAngle, shape.weight);
            least = std::min(least, shape.linkAngle), most = std::max(most, shape.linkAngle);
        }
    if (!all.count)
        return 0;
    double low = (all.mean() + least) / 2, high = (all.mean() + most) / 2;
    Group groups[3];
    auto split = [&] {
        std::fill_n(groups, 3, Group{});
        for (const IMG3D_SHAPE &shape : shapes)
            if (shape.linkAngle != NO_ANGLE)
                groups[shape.linkAngle < low ? 0 : shape.linkAngle <= high ? 1 : 2].add(shape.linkAngle, shape.weight);
    };
    auto border = [](const Group &outer, const Group &middle, double end) {
        return !outer.count ? end : !middle.count ? outer.mean() : (outer.mean() + middle.mean()) / 2;
    };
    for (int round = 0; round < ROUNDS; ++round) {
        const double oldLow = low, oldHigh = high;
        split();
        low = border(groups[0], groups[1], least);
        split();
        high = border(groups[2], groups[1], most);
        if (low == oldLow && high == oldHigh)
            break;
    }
    std::stable_sort(groups, groups + 3, [](const Group &a, const Group &b) { return a.count > b.count; });
    const auto &[first, second, third] = groups;
    if (first.count > CLEAR * second.count)
        return first.mean();
    for (const double turn : {0.0, -PI, PI})
        if (std::abs(first.mean() - (second.mean() + turn)) < CLOSE)
            return joined(first, second, turn);
    if (second.count + third.count >= first.count)
        for (const double turn : {-PI, PI})
            if (std::abs(second.mean() - (third.mean() + turn)) < CLOSE)
                return joined(second, third, turn);
    return first.mean();
}

// A text line where it crosses the upright through the middle of the page: how far across the lines, and its tilt. Long
// lines count for more, by the square of their length.
struct Crossing {
    double place, tilt;
    int32_t weight;
};

std::vector<Crossing> crossings_of(const IMG3D &record)
{
    constexpr double HEAVIEST = 100; // its square
    double longest = 1;
    for (int i = 0; i < record.lineCount; ++i)
        longest = std::max(longest, Distance(record.lines[i].start, record.lines[i].end));
    const double sine = std::sin(record.skew), cosine = std::cos(record.skew);
    const CTPoint &q = record.centre;
    const CTLine across = Line(CTPoint{1, std::tan(record.skew), -1}, q);
    std::vector<Crossing> crossings;
    for (int i = 0; i < record.lineCount; ++i) {
        const CTLine line = Line(record.lines[i]);
        const CTPoint x = Intersection(across, line);
        const double angle = line.b == 0 ? PI / 2 : std::atan(-line.a / line.b);
        const double length = Distance(record.lines[i].start, record.lines[i].end) / longest * HEAVIEST;
        crossings.push_back({(x.y - q.y) * cosine - (x.x - q.x) * sine, std::tan(angle - record.skew),
                             std::max(1, whole(length * length))});
    }
    return crossings;
}

// False when the lines say nothing about the page.
bool fit_vanishing_point(IMG3D &record)
{
    constexpr double STEEP = 0.3, BAND = 0.1, NARROWEST = 0.002, SCATTER = 0.07, SHORTEST = 77;
    constexpr int ROUNDS = 5;
    const double sine = std::sin(record.skew), cosine = std::cos(record.skew);
    const CTPoint &q = record.centre;
    const std::vector<Crossing> crossings = crossings_of(record);
    CLMSX fit;
    fit.Init(0, 0, STEEP);
    for (const Crossing &c : crossings)
        fit.Add(c.place, c.tilt, c.weight);
    double m = 0, c = 0, least = 0, most = 0, band = BAND;
    fit.Calc(m, c);
    for (int round = 0; round < ROUNDS; ++round) { // closer and closer to the lines that agree
        fit.Init(m, c, band);
        least = DBL_MAX, most = -DBL_MAX;
        for (size_t i = 0; i < crossings.size(); ++i) {
            record.lines[i].start.infinite = !fit.Add(crossings[i].place, crossings[i].tilt, crossings[i].weight);
            if (!record.lines[i].start.infinite)
                least = std::min(least, crossings[i].place), most = std::max(most, crossings[i].place);
        }
        m = 0;
        fit.Calc(m, c);
        band = std::clamp(3 * std::sqrt(std::max(0.0, fit.Dispersion())), NARROWEST, band);
    }
    if (record.keep & IMG3D_KEEP_FITTED_LINES)
        return false;
    if (m == 0 || fit.Dispersion() > SCATTER)
        return false;
    if (most - least < SHORTEST) { // too near to each other to tell: parallel
        const double tilt = m * fit.MeanX() + c;
        record.baseVanishing.Infinite(cosine - tilt * sine, sine + tilt * cosine);
        record.skew = std::atan(record.baseVanishing.y / record.baseVanishing.x);
        return true;
    }
    const double along = -1 / m, aside = -c / m;
    record.baseVanishing.Init(q.x + along * cosine - aside * sine, q.y + along * sine + aside * cosine);
    record.skew = std::atan((record.baseVanishing.y - q.y) / (record.baseVanishing.x - q.x));
    return true;
}

CTSection seen(const CTransform &page, const IMG3D_SEGMENT &s)
{
    CTSection section;
    page.XY2UV(s.x1, s.y1, section.start.x, section.start.y);
    page.XY2UV(s.x2, s.y2, section.end.x, section.end.y);
    return section;
}

std::vector<CTSection> sections_of(const TextLineSearch &search)
{
    std::vector<CTSection> sections;
    for (const FittedTextLine &line : search.lines)
        for (const auto &part : {line.top, line.base})
            if (part && part->x2 > part->x1)
                sections.push_back(seen(search.transform, *part));
    return sections;
}

// Fills lines, letters, nodes and text size; false when the lines meet nowhere.
bool find_lines(IMG3D &record)
{
    drop(record.lines, record.lineCount);
    drop(record.letters, record.letterCount);
    int32_t nodes = 0;
    drop(record.nodes, nodes);
    TextLineSearch search(*record.work, *record.transform);
    for (int i = 0; i < record.shapeCount; ++i)
        search.add(record.shapes[i].seedX, record.shapes[i].seedY, record.shapes[i].steps);
    search.run();
    if (!search.vanishing)
        return false;
    hand_out(sections_of(search), &record.lines, &record.lineCount);
    hand_out(search.letters, &record.letters, &record.letterCount);
    hand_out(search.nodes, &record.nodes, &nodes);
    *record.transform = search.transform;
    record.textSize = search.textSize;
    return true;
}

// On a page whose letters are small or torn only a few are linked, by chance and in any direction.
bool agree(const Shapes &shapes)
{
    constexpr int64_t FEWEST_LINKED = 20, LEAST_SHARE = 20; // letters; one in so many
    const int64_t linked =
        std::count_if(shapes.begin(), shapes.end(), [](const IMG3D_SHAPE &shape) { return shape.kind == LINKED; });
    return linked >= FEWEST_LINKED && linked * LEAST_SHARE >= int64_t(shapes.size());
}

// False when there is nothing to correct, or nothing to measure it by.
bool find_direction(IMG3D &record)
{
    constexpr double WINDOW = 0.349;
    CImage &image = *record.work;
    record.centre.Init(image.Width() / 2, image.Height() / 2);
    drop(record.shapes, record.shapeCount);
    Shapes shapes = letter_shapes(image);
    link_neighbours(shapes);
    const auto skew = mean_angle_near(dominant_angle(shapes), WINDOW, shapes, &IMG3D_SHAPE::linkAngle);
    for (IMG3D_SHAPE &shape : shapes)
        if (shape.linkAngle == NO_ANGLE)
            shape.kind = SINGLE;
    const bool isClear = skew && agree(shapes);
    hand_out(shapes, &record.shapes, &record.shapeCount);
    record.shapeCapacity = record.shapeCount;
    if (!isClear)
        return false;
    record.skew = *skew;
    if (record.keep & IMG3D_KEEP_SHAPES)
        return false;
    record.horizontal = std::abs(*skew) < PI / 4;
    record.baseVanishing.Infinite(std::cos(*skew), std::sin(*skew));
    record.transform->Rot3D(record.baseVanishing, record.centre);
    return find_lines(record) && !(record.keep & (IMG3D_KEEP_LETTERS | IMG3D_KEEP_LINES)) &&
           fit_vanishing_point(record);
}

} // namespace

ZOVERR SearchBaseLines(IMG3D &record)
{
    if (const ZOVERR code = need(record.work, record.transform))
        return code;
    return flat([&] {
        ImgSetFpuControl();
        record.uncorrected = !find_direction(record);
        return ZOV_OK;
    });
}

int32_t BaseLines(IMG3D &record)
{
    if (need(record.work, record.transform))
        return 0;
    const ZOVERR code = flat([&] {
        ImgSetFpuControl();
        record.uncorrected = !find_lines(record);
        return ZOV_OK;
    });
    return code == ZOV_OK;
}

int32_t BaseLines(CImage *image, const RECT *area, CTransform &transform, int32_t *&sections, int32_t &count)
{
    sections = nullptr;
    count = 0;
    if (need(image, area))
        return 0;
    const ZOVERR code = flat([&]() -> ZOVERR {
        ImgSetFpuControl();
        if (image->BitsPerPixel() != 1)
            return RetImgErrorCode(ZOV_IMG_DEPTH);
        TextLineSearch search(*image, transform);
        search.segment(*area);
        search.run();
        std::vector<int32_t> points;
        for (const CTSection &s : sections_of(search))
            for (const double v : {s.start.x, s.start.y, s.end.x, s.end.y})
                points.push_back(whole(v + 0.5));
        if (points.empty())
            return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
        hand_out(points, &sections, &count);
        count /= 4;
        transform = search.transform;
        if (search.vanishing)
            transform.Rot3D(*search.vanishing, {0, double(image->Width()), double(image->Height())});
        return ZOV_OK;
    });
    return code == ZOV_OK;
}
