// Forms, drawn and filled in by the test.
#pragma once

#include <cmath>

#include "page.h"

// A pen line; points in pixels.
inline void stroke(Sheet &sheet, std::vector<POINT> points, int width)
{
    for (size_t i = 1; i < points.size(); ++i) {
        const double dx = points[i].x - points[i - 1].x, dy = points[i].y - points[i - 1].y;
        const int steps = std::max(1, int(2 * std::hypot(dx, dy)));
        for (int s = 0; s <= steps; ++s) {
            const int x = int(points[i - 1].x + dx * s / steps), y = int(points[i - 1].y + dy * s / steps);
            sheet.rule(x - width / 2, y - width / 2, width, width);
        }
    }
}

inline void frame(Sheet &sheet, RECT box, int line)
{
    sheet.rule(box.left, box.top, box.right - box.left, line);
    sheet.rule(box.left, box.bottom - line, box.right - box.left, line);
    sheet.rule(box.left, box.top, line, box.bottom - box.top);
    sheet.rule(box.right - line, box.top, line, box.bottom - box.top);
}

inline void add_zone(Page &page, RECT rect, int32_t method, int32_t module = RM_AUTO, int32_t filter = 0)
{
    page.add_zone(rect, filter);
    int32_t count = 0;
    ZovGetZoneCount(page, &count);
    CImage::CheckHandle(page)->SetZoneFM(count - 1, method);
    CImage::CheckHandle(page)->SetZoneRM(count - 1, module);
}
