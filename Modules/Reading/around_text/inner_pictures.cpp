#include <algorithm>

#include "around_text/around_text.h"
#include "bit_words.h"
#include "img.h"
#include "rects.h"

namespace reading {
namespace {

void clear(Bitmap &page, const Box &area)
{
    for (int y = area.top; y < area.bottom; ++y)
        for (int word = area.left / 64; 64 * word < area.right; ++word)
            page.line(y)[word] &=
                ~(first_bits(std::min(64, area.right - 64 * word)) & ~first_bits(area.left - 64 * word));
}

// Below or above each other, as the pictures of a list are. What a scan has made of print is seldom so.
bool are_in_rows(const RECT &a, const RECT &b)
{
    const int across = std::min(a.right, b.right) - std::max(a.left, b.left);
    return !OverlapDown(a, b) && 3 * across > 2 * std::max(Width(a), Width(b));
}

std::vector<Box> pictures_in_rows(const CImage &image)
{
    constexpr int FEWEST = 3;
    std::vector<RECT> pictures;
    for (int i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).type == ZONE_LARGE_PICTURE)
            pictures.push_back(image.Zone(i).rect);
    std::vector<Box> found;
    for (const RECT &r : pictures)
        if (std::ranges::count_if(pictures, [&](const RECT &other) { return are_in_rows(r, other); }) >= FEWEST - 1)
            found.push_back({r.left, r.top, r.right, r.bottom});
    return found;
}

} // namespace

void clear_inner_pictures(Bitmap &page, const CImage &image, const std::vector<ZoneJob> &jobs)
{
    constexpr int NEAR = 20, EDGE = 100; // a twentieth of an inch; a hundredth, of a blurred edge
    const int near = image.XRes() / NEAR, edge = image.XRes() / EDGE;
    const Box whole = {0, 0, page.width(), page.height()};
    for (const Box &picture : pictures_in_rows(image)) {
        const Box blurred = {picture.left - edge, picture.top - edge, picture.right + edge, picture.bottom + edge};
        const auto meets = [&](const ZoneJob &job) {
            const Box both = common(job.area, picture);
            return both.width() > 0 && both.height() > 0;
        };
        const auto runs_across = [&](const ZoneJob &job) {
            return job.area.left <= picture.left + near && job.area.right >= picture.right - near &&
                   job.area.width() > picture.width() + 4 * near &&
                   (!job.cells.empty() || job.area.height() < picture.height());
        };
        if (std::ranges::all_of(jobs, [&](const ZoneJob &job) { return !meets(job) || runs_across(job); }))
            for (const ZoneJob &job : jobs)
                if (meets(job))
                    clear(page, common(common(blurred, job.area), whole));
    }
}

} // namespace reading
