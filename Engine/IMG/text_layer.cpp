#include "IMG/text_layer.h"

#include <algorithm>
#include <span>

#include "imgproc.h"

namespace {

enum { TO_PREPARED, TO_READ }; // directions of ImgTransformPoints

std::vector<LETTER *> letters_of(const CImage &page)
{
    std::vector<LETTER *> letters;
    if (const PDFINFO *const layer = page.GetPdfInfo())
        for (LETTER &letter : std::span(layer->letters, layer->letterCount))
            letters.push_back(&letter);
    int32_t count = 0;
    LETTER *const read = page.GetText(&count);
    for (LETTER &letter : std::span(read, size_t(count)))
        letters.push_back(&letter);
    return letters;
}

POINT middle_of(const LETTER &letter) { return {letter.left + letter.width / 2, letter.top + letter.height / 2}; }

bool transform(std::vector<POINT> &points, CImage &page, int32_t direction)
{
    return ImgTransformPoints(points.data(), int32_t(points.size()), page.Handle(), direction) == ZOV_OK;
}

uint16_t moved(uint16_t place, int32_t distance) { return uint16_t(std::clamp(place + distance, 0, UINT16_MAX)); }

} // namespace

LetterPlaces::LetterPlaces(CImage &page)
{
    for (const LETTER *letter : letters_of(page))
        middles_.push_back(middle_of(*letter));
    if (!transform(middles_, page, TO_READ))
        middles_.clear();
}

void LetterPlaces::lead(CImage &page) const
{
    const std::vector<LETTER *> letters = letters_of(page);
    std::vector<POINT> now = middles_;
    if (now.size() != letters.size() || !transform(now, page, TO_PREPARED))
        return;
    for (size_t i = 0; i < now.size(); ++i) {
        LETTER &letter = *letters[i];
        const POINT before = middle_of(letter);
        letter.left = moved(letter.left, now[i].x - before.x);
        letter.top = moved(letter.top, now[i].y - before.y);
    }
}
