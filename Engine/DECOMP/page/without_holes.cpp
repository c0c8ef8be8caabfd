#include "DECOMP/page/without_holes.h"

#include "IMG/image_calls.h"
#include "IMG/pixel_rows.h"
#include "ImgProc/cleaning/punch_holes.h"
#include "img.h"

namespace decomp {

namespace {

// A white number on a black disc is print.
bool is_solid(const BitmapView &page, const RECT &hole)
{
    constexpr int BLACK = 95; // hundredths of the square in it
    const RECT inner = Widened(hole, -Width(hole) / 5, -Height(hole) / 5);
    return 100 * int64_t(black_pixels(page, inner)) >= BLACK * Area(inner);
}

} // namespace

WithoutHoles::WithoutHoles(Context &context) : c_(context), page_(context.image)
{
    std::vector<RECT> holes = punch_holes(*page_);
    if (!holes.empty()) {
        const LockedPixels pixels(page_);
        std::erase_if(holes, [&](const RECT &hole) { return !is_solid(pixels, hole); });
    }
    if (holes.empty())
        return;
    copy_.reset(ImageNew());
    if (!copy_ || !copy_->GetImageArea(page_, nullptr, nullptr, IMG_STRETCH_DELETE))
        return;
    for (const RECT &hole : holes)
        copy_->ClearRect(&hole);
    c_.image = copy_.get();
}

} // namespace decomp
