// The dark boxes of the last pages are kept: layout and recognition both ask for them.
#include "Ground/thread_settings.h"
#include "IMG/likely_resolution.h"
#include "IMG/pixel_sum.h"
#include "ImgProc/black_white/last_pages.h"
#include "ImgProc/white_print/dark_boxes.h"
#include "img.h"

namespace {

struct Key {
    uint64_t pixels = 0;
    // The black-and-white page of other settings has other grounds.
    std::array<int32_t, 4> settings{};
    std::array<int32_t, 2> size{}; // of the black-and-white page

    bool operator==(const Key &) const = default;
};

Key key_of(const CImage &page, CImage &source)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    return {pixel_sum(source),
            {settings.binarization, settings.brightness, settings.threshold, settings.despeckle},
            {page.Width(), page.Height()}};
}

LastPages<Key, const DarkBoxes> &last_pages()
{
    static auto &last = *new LastPages<Key, const DarkBoxes>; // threads may still work when the process ends
    return last;
}

} // namespace

std::shared_ptr<const DarkBoxes> dark_boxes_of(CImage *page, CImage *source, int32_t enhancement)
{
    return last_pages().get(key_of(*page, *source),
                            [=] { return std::make_shared<const DarkBoxes>(page, source, enhancement); });
}

std::shared_ptr<const DarkBoxes> dark_boxes_as_laid_out(CImage *page, CImage *source, int32_t enhancement)
{
    return last_pages().get(key_of(*page, *source), [=] {
        const InSizeOfPrint view(*page);
        return std::make_shared<const DarkBoxes>(&view.image(), source, enhancement);
    });
}
