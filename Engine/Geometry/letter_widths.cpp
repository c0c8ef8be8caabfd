// The strokes of a letter tell its width better than its sides: m and n, capitals and figures have them equally far apart, and so
// have letters that touch.

#include "Geometry/letter_widths.h"

#include <algorithm>
#include <optional>

#include "Geometry/angles.h"
#include "IMG/answers.h"
#include "medians.h"

namespace {

struct LetterBox {
    double left = DBL_MAX, top = DBL_MAX, right = -DBL_MAX, bottom = -DBL_MAX;
};

LetterBox box_on_page(const IMG3D &record, const IMG3D_LETTER &letter, const CTransform &t)
{
    LetterBox box;
    for (int32_t i = letter.hull; i >= 0; i = record.nodes[i].next) {
        double x, y;
        t.UV2XY(record.nodes[i].x, record.nodes[i].y, x, y);
        box.left = std::min(box.left, x), box.right = std::max(box.right, x);
        box.top = std::min(box.top, y), box.bottom = std::max(box.bottom, y);
    }
    return box;
}

bool is_black(const CImage &image, double u, double v)
{
    const int x = whole(u), y = whole(v);
    return u >= 0 && v >= 0 && x < image.Width() && y < image.Height() &&
           image.GetLineAddress(y)[x / 8] >> (7 - x % 8) & 1;
}

// From one upright stroke of a letter to the next, in heights of the letter.
std::optional<double> stroke_distance(const CImage &image, const CTransform &t, const LetterBox &letter)
{
    constexpr double AT = 0.4; // of the height: there the fewest letters have a bar
    const double height = letter.bottom - letter.top, y = letter.bottom - AT * height;
    double first = 0, last = 0;
    int strokes = 0;
    bool wasBlack = false;
    for (double x = letter.left - 1; x <= letter.right + 1; ++x) {
        double u, v;
        t.XY2UV(x, y, u, v);
        const bool isBlack = is_black(image, u, v);
        if (isBlack && !wasBlack) {
            last = x;
            first = strokes++ ? first : x;
        }
        wasBlack = isBlack;
    }
    return strokes > 1 ? std::optional((last - first) / (strokes - 1) / height) : std::nullopt;
}

} // namespace

double missing_width(const IMG3D &record, const CTransform &t)
{
    constexpr double COMMON = 0.54, NARROW = 0.38; // 0.45 to 0.66 on photographs of everyday pages
    constexpr size_t ENOUGH_TO_TELL = 20;
    const BitmapLock lock(record.work);
    if (!lock)
        throw failure();
    std::vector<double> distances;
    for (int i = 0; i < record.letterCount; ++i) {
        const LetterBox box = box_on_page(record, record.letters[i], t);
        if (2 * (box.bottom - box.top) > record.textSize) // no dot or dash
            if (const auto distance = stroke_distance(*record.work, t, box))
                distances.push_back(*distance);
    }
    const double usual = median(distances);
    return distances.size() >= ENOUGH_TO_TELL && usual < NARROW ? COMMON / usual : 1;
}
