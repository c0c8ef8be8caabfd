#include "IMG/text_layer.h"

#include <algorithm>
#include <span>

#include "imgproc.h"

namespace {

enum { TO_PREPARED, TO_READ }; // directions of ImgTransformPoints

std::vector<POINT> middles_of(const PDFINFO &layer)
{
    std::vector<POINT> middles;
    for (const LETTER &letter : std::span(layer.letters, layer.letterCount))
        middles.push_back({letter.left + letter.width / 2, letter.top + letter.height / 2});
    return middles;
}

bool transform(std::vector<POINT> &points, CImage &page, int32_t direction)
{
    return ImgTransformPoints(points.data(), int32_t(points.size()), page.Handle(), direction) == ZOV_OK;
}

uint16_t moved(uint16_t place, int32_t distance) { return uint16_t(std::clamp(place + distance, 0, UINT16_MAX)); }

} // namespace

LayerPlaces::LayerPlaces(CImage &page)
{
    if (!page.GetPdfInfo())
        return;
    middles_ = middles_of(*page.GetPdfInfo());
    if (!transform(middles_, page, TO_READ))
        middles_.clear();
}

void LayerPlaces::lead(CImage &page) const
{
    PDFINFO *const layer = page.GetPdfInfo();
    std::vector<POINT> now = middles_;
    if (!layer || now.size() != layer->letterCount || !transform(now, page, TO_PREPARED))
        return;
    const std::vector<POINT> before = middles_of(*layer);
    for (size_t i = 0; i < now.size(); ++i) {
        LETTER &letter = layer->letters[i];
        letter.left = moved(letter.left, now[i].x - before[i].x);
        letter.top = moved(letter.top, now[i].y - before[i].y);
    }
}
