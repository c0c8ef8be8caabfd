#include "ImgProc/cleaning/punch_holes.h"

#include <algorithm>

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "imgproc.h"

namespace {

// Round, black all over, as large as a punch makes them.
bool is_punch_hole(CImage &page, const RECT &box)
{
    constexpr double SMALLEST = 0.17, LARGEST = 0.33; // inches
    const double width = double(box.right - box.left) / page.XRes(), height = double(box.bottom - box.top) / page.YRes();
    const auto [less, more] = std::minmax(width, height);
    if (less < SMALLEST || more > LARGEST || more > 1.15 * less)
        return false;
    uint32_t pixels[256] = {};
    check(ImageHistogram(&page, &box, pixels));
    const double filled = double(pixels[1]) / (pixels[0] + pixels[1]);
    return filled > 0.70 && filled < 0.86; // a disc fills 0.785 of its box
}

} // namespace

std::vector<RECT> punch_holes(CImage &page)
{
    const int32_t width = page.Width(), height = page.Height();
    const int32_t across = std::min(page.XRes() * 4 / 5, width), down = std::min(page.YRes() * 4 / 5, height);
    std::vector<RECT> boxes;
    for (const RECT &band : {RECT{0, 0, across, height}, RECT{width - across, 0, width, height},
                             RECT{0, 0, width, down}, RECT{0, height - down, width, height}})
        add_marks(&page, &band, boxes);
    std::erase_if(boxes, [&](const RECT &box) { return !is_punch_hole(page, box); });
    return boxes;
}
