// Where points, rectangles and zones lie after a page was straightened, and back.

#include <algorithm>
#include <cmath>

#include "IMG/image_calls.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/slope.h"
#include "ImgProc/turning/blend_rotation.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

// The column from which a shear measures.
int shear_middle(int width, int depth) { return depth == 1 ? ((width + 7) / 8 + 1) / 2 * 8 : width / 2; }

int away_from_zero(int slope) { return slope < 0 ? -1 : 1; }

void deskew_point(POINT &point, const CImage &image, const POINT &slope, int limit)
{
    const Residual residual = checked_slope(slope);
    if (std::abs(1000 * int64_t(residual.x)) < std::abs(int64_t(limit < 0 ? SMALLEST_SLOPE : limit) * residual.y))
        return;
    const int64_t x = residual.x, y = residual.y;
    const double tangent = double(x) / double(y);
    const auto across = int64_t(double(y) * tangent / (tangent * tangent + 1));
    const int middle = shear_middle(image.Width(), image.BitsPerPixel());
    int64_t px = point.x, py = point.y;
    if (px < middle)
        py += (middle - px - 1) * x / y + away_from_zero(residual.x);
    else
        py -= (px - middle) * x / y;
    px += py * across / y - across * image.Height() / (2 * y);
    point = {int32_t(std::clamp<int64_t>(px, 0, image.Width())), int32_t(std::clamp<int64_t>(py, 0, image.Height()))};
}

// The upright box around a slanting block is larger than the block itself, which fills this one once it stands straight.
RECT straight_box(const RECT &box, const Residual &slope, const POINT &middle)
{
    const double steep = std::abs(double(slope.x) / slope.y), halves = 2 * (1 - steep * steep);
    const double width = box.right - box.left, height = box.bottom - box.top;
    const auto across = int32_t(std::max(0., (width - steep * height) / halves));
    const auto down = int32_t(std::max(0., (height - steep * width) / halves));
    return {middle.x - across, middle.y - down, middle.x + across, middle.y + down};
}

struct TurnedZone {
    RECT rect;  // with all that the zone held
    RECT block; // what it held if that filled it
};

// Zones that run into each other after the turn are parted between their blocks, where these lie apart.
void part(TurnedZone &a, TurnedZone &b)
{
    RECT common;
    if (!RIntersectRect(&common, &a.rect, &b.rect))
        return;
    TurnedZone &upper = a.block.top < b.block.top ? a : b, &lower = a.block.top < b.block.top ? b : a;
    TurnedZone &left = a.block.left < b.block.left ? a : b, &right = a.block.left < b.block.left ? b : a;
    const int down = lower.block.top - upper.block.bottom, across = right.block.left - left.block.right;
    if (down >= 0 && down >= across)
        upper.rect.bottom = lower.rect.top =
            std::clamp((common.top + common.bottom) / 2, upper.block.bottom, lower.block.top);
    else if (across >= 0)
        left.rect.right = right.rect.left =
            std::clamp((common.left + common.right) / 2, left.block.right, right.block.left);
}

POINT turned_point(POINT p, int rotation, int width, int height) // width and height of the turned page
{
    switch (rotation) {
    case IMG_ROTATE_RIGHT: return {width - 1 - p.y, p.x};
    case IMG_ROTATE_DOWN: return {width - 1 - p.x, height - 1 - p.y};
    case IMG_ROTATE_LEFT: return {p.y, height - 1 - p.x};
    default: return p;
    }
}

int turn_back(int rotation)
{
    return rotation == IMG_ROTATE_RIGHT  ? int(IMG_ROTATE_LEFT)
           : rotation == IMG_ROTATE_LEFT ? int(IMG_ROTATE_RIGHT)
                                         : rotation;
}

int32_t rounded(double value) { return int32_t(value > 0 ? value + 0.5 : value - 0.5); }

// A point that lies far outside ends at the page's edge, from wherever it comes.
POINT near_page(POINT p)
{
    constexpr int32_t FAR = 1 << 24;
    return {std::clamp(p.x, -FAR, FAR), std::clamp(p.y, -FAR, FAR)};
}

// Maps between the page as it was read and the prepared one.
class PageMap {
public:
    explicit PageMap(const CImage &image)
        : rotation_(IMG_ROTATE_NO + image.GetRotation()), slope_(image.GetSlope()), fax_(image.GetFaxCorrection()),
          prepared_(image.Size()), original_(image.Size()), blended_(is_blended(image)),
          middle_(shear_middle(image.Width(), image.BitsPerPixel())), tangent_(slope_ * 0.001),
          across_(tangent_ / (1 + tangent_ * tangent_))
    {
        if (rotation_ == IMG_ROTATE_RIGHT || rotation_ == IMG_ROTATE_LEFT)
            std::swap(original_.cx, original_.cy);
    }

    POINT forward(POINT p) const
    {
        if (!blended_ && fax_)
            p.y *= 2;
        p = turned_point(p, rotation_, prepared_.cx, prepared_.cy);
        if (blended_)
            blend_forward(p);
        else
            shear_forward(p);
        return inside(p, prepared_);
    }

    POINT backward(POINT p) const
    {
        if (blended_)
            blend_backward(p);
        else
            shear_backward(p);
        p = turned_point(p, turn_back(rotation_), original_.cx, original_.cy);
        if (!blended_ && fax_)
            p.y /= 2;
        return inside(p, original_);
    }

private:
    static POINT inside(POINT p, SIZE size)
    {
        return {std::clamp(p.x, 0, std::max(size.cx - 1, 0)), std::clamp(p.y, 0, std::max(size.cy - 1, 0))};
    }

    double from_middle_x(const POINT &p) const { return p.x - prepared_.cx / 2; }
    double from_middle_y(const POINT &p) const { return p.y - prepared_.cy / 2; }

    // The three shears of a larger angle: lines, columns, lines.
    double sine() const { return tangent_ / std::sqrt(1 + tangent_ * tangent_); }
    double line_slope() const { return (1 / std::sqrt(1 + tangent_ * tangent_) - 1) / sine(); }

    void blend_forward(POINT &p) const
    {
        if (std::abs(tangent_) < STEEPEST_TWO_SHEARS) {
            p.y -= rounded(from_middle_x(p) * tangent_);
            p.x += rounded(from_middle_y(p) * across_);
        } else {
            p.x -= rounded(from_middle_y(p) * line_slope());
            p.y -= rounded(from_middle_x(p) * sine());
            p.x -= rounded(from_middle_y(p) * line_slope());
        }
    }

    void blend_backward(POINT &p) const
    {
        if (std::abs(tangent_) < STEEPEST_TWO_SHEARS) {
            p.x -= rounded(from_middle_y(p) * across_);
            p.y += rounded(from_middle_x(p) * tangent_);
        } else {
            p.x += rounded(from_middle_y(p) * line_slope());
            p.y += rounded(from_middle_x(p) * sine());
            p.x += rounded(from_middle_y(p) * line_slope());
        }
    }

    int down(int x) const
    {
        return x < middle_ ? int(int64_t(middle_ - x - 1) * slope_ / 1000) + away_from_zero(slope_)
                           : -int(int64_t(x - middle_) * slope_ / 1000);
    }

    int right(int y) const
    {
        const auto across = int64_t(1000 * across_);
        return int(y * across / 1000 - prepared_.cy * across / 2000);
    }

    void shear_forward(POINT &p) const
    {
        p.y += down(p.x);
        p.x += right(p.y);
    }

    void shear_backward(POINT &p) const
    {
        p.x -= right(p.y);
        p.y -= down(p.x);
    }

    int rotation_, slope_;
    bool fax_;
    SIZE prepared_, original_;
    bool blended_;
    int middle_;
    double tangent_, across_;
};

} // namespace

int32_t DeskewPoint(POINT *point, const CImage *image, const POINT *slope, int32_t limit)
{
    ImgSetFpuControl();
    return success_of([&] { deskew_point(*point, *image, *slope, limit); });
}

int32_t DeskewRect(RECT *rect, const CImage *image, const POINT *slope, int32_t limit)
{
    POINT corners[] = {
        {rect->left, rect->top}, {rect->right, rect->top}, {rect->left, rect->bottom}, {rect->right, rect->bottom}};
    for (POINT &corner : corners) {
        if (!DeskewPoint(&corner, image, slope, limit))
            return 0;
    }
    *rect = {std::min(corners[0].x, corners[2].x), std::min(corners[0].y, corners[1].y),
             std::max(corners[1].x, corners[3].x), std::max(corners[2].y, corners[3].y)};
    return 1;
}

int32_t CImage::DeskewZones(const POINT *slope, int32_t limit)
{
    const Residual residual = split_slope(*slope);
    if (residual.y == 0) // a point that is no slope
        return 1;
    // On a page that is turned back, blocks slant again and reach beside each other.
    const bool straightens = std::abs(slope_ + residual.per_mille()) >= std::abs(slope_);
    const RECT page = Bounds();
    std::vector<TurnedZone> zones;
    for (const CZone &zone : zones_) {
        TurnedZone turned = {zone.rect, zone.rect};
        POINT middle = {(zone.rect.left + zone.rect.right) / 2, (zone.rect.top + zone.rect.bottom) / 2};
        if (DeskewRect(&turned.rect, this, slope, limit) && DeskewPoint(&middle, this, slope, limit))
            turned.block = straight_box(zone.rect, residual, middle);
        RECT seen;
        if (straightens && (zone.Table() || is_picture(zone)) && RIntersectRect(&seen, &turned.block, &page))
            turned.rect = seen; // these fill their zones
        zones.push_back(turned);
    }
    for (size_t i = 0; straightens && i < zones.size(); ++i) {
        for (size_t j = i + 1; j < zones.size(); ++j)
            part(zones[i], zones[j]);
    }
    memory_->forget_zones();
    for (size_t i = 0; i < zones.size(); ++i)
        RescaleZone(int32_t(i), &zones[i].rect); // cells go with their table
    return 1;
}

ZOVERR ImgTransformPoints(POINT *points, int32_t count, HIMG handle, int32_t direction)
{
    ImgSetFpuControl();
    const ImageTurn turn(handle, PageUse::READS);
    const CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    if (!points && count > 0)
        return RetImgErrorCode(ZOV_NULL_POINTER);
    const PageMap map(*image);
    for (int i = 0; i < count; ++i)
        points[i] = direction == 0 ? map.forward(near_page(points[i])) : map.backward(near_page(points[i]));
    return ZOV_OK;
}

int32_t PointRotateA(const SIZE *size, POINT *point, double degrees)
{
    const SplitAngle angle(degrees);
    int width = size->cx, height = size->cy;
    POINT p = *point;
    switch (angle.quarters) {
    case 1: p = {p.y, width - p.x}; break;
    case 2: p = {width - p.x, height - p.y}; break;
    case 3: p = {height - p.y, p.x}; break;
    }
    if (angle.quarters % 2)
        std::swap(width, height);
    const double x = p.x - width / 2, y = p.y - height / 2;
    const double sine = std::sin(angle.rest), cosine = std::cos(angle.rest);
    *point = {int32_t(x * cosine + y * sine) + width / 2, int32_t(y * cosine - x * sine) + height / 2};
    return 1;
}
