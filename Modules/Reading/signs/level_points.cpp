// In small or blurred print a point grows, and the networks see a comma. But in the shades it still ends where its figures do. Of 1,400
// drawn points in 15 typefaces 99 of 100 reached less than 0.03 of a figure's height below them, and of 800 commas more than 0.06.
#include <algorithm>
#include <cmath>
#include <optional>

#include "figures/amounts.h"
#include "medians.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

// Where the ink of these columns ends, between two rows; none where it goes on below them.
std::optional<float> find_foot(const Shades &shades, const Box &area)
{
    std::vector<int> rows; // the darkest shade of each
    for (int y = area.top; y < area.bottom; ++y)
        rows.push_back(*std::min_element(shades.line(y) + area.left, shades.line(y) + area.right));
    const auto darkest = std::ranges::min_element(rows);
    const int edge = (*darkest + 3 * *std::ranges::max_element(rows)) / 4; // tails are pale
    const auto white = std::find_if(darkest, rows.end(), [=](int shade) { return shade > edge; });
    if (white == darkest || white == rows.end())
        return std::nullopt;
    return float(area.top + (white - rows.begin())) - float(*white - edge) / float(*white - white[-1]);
}

// How far the mark before the cents reaches below the figures beside it, in heights of a figure. None for small print, where a tail has
// a pixel or two.
std::optional<float> measure_depth(const Shades &shades, const ReadLine &line, size_t mark)
{
    constexpr float READABLE = 13.5f;            // pixels of a figure
    constexpr float ABOVE = 0.3f, BELOW = 0.35f; // heights of a figure
    const float by = shades.enlarged();
    const Box &last = line[mark - 1].box, &next = line[mark + 1].box;
    const float height = float(std::max(last.height(), next.height())) / by;
    const float foot = float(last.bottom + next.bottom) / 2 / by;
    if (height < READABLE)
        return std::nullopt;
    const auto foot_of = [&](const Box &box) -> std::optional<float> {
        const Box area = common({int(float(box.left) / by), int(foot - ABOVE * height),
                                 int(std::ceil(float(box.right) / by)), int(foot + BELOW * height) + 1},
                                shades.page());
        return area.empty() ? std::nullopt : find_foot(shades, area);
    };
    const std::optional<float> feet[] = {foot_of(line[mark].box), foot_of(last), foot_of(next)};
    if (!feet[0] || !feet[1] || !feet[2])
        return std::nullopt;
    return (*feet[0] - (*feet[1] + *feet[2]) / 2) / height;
}

} // namespace

void read_level_points(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float LEVEL = 0.05f, TAIL = 0.1f; // below the page's points, in heights of a figure
    constexpr size_t ENOUGH = 2, MOST = 4;      // points; commas for each amount with a point
    struct Comma {
        ReadLetter *letter;
        float depth;
    };
    std::vector<Comma> commas;
    std::vector<float> points;  // how deep they are
    size_t amountsWith[2] = {}; // a point, a comma
    for (size_t zone = 0; zone < zones.size() && !page.shades.empty(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = 1; i < line.size(); ++i)
                    if (const auto amount = amount_at(line, i)) {
                        const std::optional<float> depth = measure_depth(page.shades, line, i);
                        const bool isComma = line[i].code == U2I(u',');
                        amountsWith[isComma] += !is_in_sentence(line, *amount);
                        if (depth && isComma)
                            commas.push_back({&line[i], *depth});
                        else if (depth)
                            points.push_back(*depth);
                    }
    if (points.size() < ENOUGH || amountsWith[true] > MOST * amountsWith[false])
        return;
    const float usual = lower_median(points); // commas that were taken for points reach far below the line
    if (usual > LEVEL || std::ranges::any_of(commas, [=](const Comma &comma) { return comma.depth > usual + TAIL; }))
        return;
    for (const Comma &comma : commas)
        if (comma.depth <= usual + LEVEL)
            comma.letter->code = U2I(u'.');
}

} // namespace reading
