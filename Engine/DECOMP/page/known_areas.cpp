#include "DECOMP/page/known_areas.h"

#include "DECOMP/page/page.h"

namespace decomp {

std::vector<RECT> AreasOf(const Context &c, uint32_t kinds)
{
    std::vector<RECT> found;
    for (const KnownArea &area : c.areas)
        if (area.kind & kinds)
            found.push_back(area.rect);
    return found;
}

void SetAreas(Context &c, AreaKind kind, const std::vector<RECT> &areas)
{
    std::erase_if(c.areas, [&](const KnownArea &area) { return area.kind == kind; });
    for (const RECT &area : areas)
        c.areas.push_back({kind, area});
}

const KnownArea *KnownTable(const Context &c, const RECT &block)
{
    constexpr int NEAR = 10; // a tenth of an inch
    const auto around = [&](const RECT &r) { return Widened(r, c.xres / NEAR, c.yres / NEAR); };
    const auto table = std::find_if(c.areas.begin(), c.areas.end(), [&](const KnownArea &area) {
        return area.kind & OPEN_TABLES && Contains(around(area.rect), block) && Contains(around(block), area.rect);
    });
    return table == c.areas.end() ? nullptr : &*table;
}

} // namespace decomp
