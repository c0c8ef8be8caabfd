// Quarter turns, half turns and mirrored copies, of areas and of whole pages with their zones.

#include <algorithm>
#include <span>

#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/lines/line_reader.h"
#include "IMG/lines/turn.h"
#include "IMG/page/own_twin.h"
#include "IMG/page_memory.h"
#include "IMG/shared_bitmap.h"
#include "IMG/text_layer.h"
#include "rects.h"
#include "zovcore.h"

void CImage::RotateZones(int32_t rotation)
{
    if (gray_) // its zones come from there
        return;
    memory_->forget_zones();
    for (CZone &zone : zones_) {
        if (zone.Table())
            zone.Table()->Rotate(rotation);
        zone.rect = turned(zone.rect, width_, height_, rotation);
    }
}

int32_t CImage::RotateImageArea(CImage *source, const RECT *rect, int32_t rotation)
{
    if (rotation == IMG_ROTATE_NO)
        return GetImageArea(source, rect, nullptr, IMG_STRETCH_DELETE);
    const int32_t turn = rotation & ~IMG_ROTATE_MIRROR;
    if (turn < IMG_ROTATE_NO || turn > IMG_ROTATE_LEFT || source == this)
        return SetImgErrorCode(ZOV_PARAMETER);
    const OwnTwin twin(*this, source);
    const bool exchange = (format_ ^ source->format_) & IMG_FORMAT_BGR;
    std::unique_ptr<LineReader> reader = LineReader::open(*source, rect, rotation, exchange);
    if (!reader)
        return 0;
    SIZE resolution = source->Resolution();
    if (swaps_sides(rotation))
        std::swap(resolution.cx, resolution.cy);
    if (!Create({reader->pixels(), reader->lines_left()}, resolution, source->bitsPerPixel_) ||
        (bitsPerPixel_ == 8 && !SetPalette(source->palette_.get())))
        return 0;
    BitmapLock lock(this);
    if (!lock)
        return 0;
    for (int32_t y = 0; y < height_; ++y)
        reader->read(GetLineAddress(y));
    return 1;
}

// Each stays as far above its line.
void turn_letters(CImage &image, int32_t rotation)
{
    int32_t count = 0;
    LETTER *const letters = image.GetText(&count);
    for (LETTER &letter : std::span(letters, size_t(count))) {
        const RECT box = turned({letter.left, letter.top, letter.left + letter.width, letter.top + letter.height},
                                image.Width(), image.Height(), rotation);
        letter.baseline = int16_t(letter.baseline + height_of(box) - letter.height);
        letter.left = uint16_t(std::max(box.left, 0));
        letter.top = uint16_t(std::max(box.top, 0));
        letter.width = uint16_t(width_of(box));
        letter.height = uint16_t(height_of(box));
    }
}

void settle_letters(CImage &page)
{
    int32_t count = 0;
    LETTER *const letters = page.GetText(&count), *const end = letters + count;
    for (LETTER *first = letters, *next; first != end; first = next) {
        RECT word{};
        next = first;
        do {
            word = Hull(word, {next->left, next->top, next->left + next->width, next->top + next->height});
        } while (++next != end && !next->spaces && !(next[-1].ends & LETTER_END_LINE) && next->zone == first->zone);
        const CTable *const table = first->zone < page.ZoneCount() ? page.GetTableInfo(first->zone) : nullptr;
        if (!table)
            continue;
        const RECT &zone = page.Zone(first->zone).rect;
        const int32_t x = (word.left + word.right) / 2 - zone.left, y = (word.top + word.bottom) / 2 - zone.top;
        const auto cell = std::ranges::find_if(table->Cells(), [&](const CELL_INFO &cell) {
            return Contains(cell.rect, {x, y, x, y});
        });
        if (cell != table->Cells().end())
            std::for_each(first, next, [&](LETTER &letter) { letter.cell = uint16_t(cell - table->Cells().begin()); });
    }
}

namespace {

bool turn_down(CImage &image)
{
    const bool turned = image.FlipHorizontal() && image.FlipVertical();
    if (turned) {
        ZovTrace(TRACE_LINE, " - ImageRotate(DOWN)\n");
        image.SetRotation(2);
        image.RotateZones(IMG_ROTATE_DOWN);
        turn_letters(image, IMG_ROTATE_DOWN);
        settle_letters(image);
    }
    image.SetPdfInfo(nullptr);
    return turned;
}

bool turn_sideways(CImage &image, int32_t rotation)
{
    if (image.GetLockCounter() > 0)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    std::unique_ptr<CImage> turned(image.ImageConstructor(0));
    if (!turned)
        return SetImgErrorCode(ZOV_NO_MEMORY);
    if (!turned->RotateImageArea(&image, nullptr, rotation))
        return false;
    image.RotateZones(rotation);
    turn_letters(image, rotation);
    settle_letters(image);
    if (rotation == IMG_ROTATE_RIGHT) {
        ZovTrace(TRACE_LINE, " - ImageRotate(RIGHT)\n");
        image.SetRotation(1);
    } else if (rotation == IMG_ROTATE_LEFT) {
        ZovTrace(TRACE_LINE, " - ImageRotate(LEFT)\n");
        image.SetRotation(3);
    }
    image.SetPdfInfo(nullptr);
    return image.AttachBitmap(*turned);
}

} // namespace

int32_t ImageRotate(CImage *image, int32_t rotation)
{
    return flat([&]() -> ZOVERR {
               if (rotation == IMG_ROTATE_NO)
                   return ZOV_OK;
               if (!own_pixels(*image))
                   return failure();
               return answer(rotation == IMG_ROTATE_DOWN ? turn_down(*image) : turn_sideways(*image, rotation));
           }) == ZOV_OK;
}
