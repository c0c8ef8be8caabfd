// The dark boxes of the last pages are kept: layout and recognition both ask for them.
#include <algorithm>
#include <array>

#include "Ground/thread_settings.h"
#include "IMG/pixel_sum.h"
#include "ImgProc/black_white/dark_boxes.h"
#include "Platform/locks.h"
#include "img.h"

namespace {

// The black-and-white page of other settings has other grounds.
std::array<int32_t, 4> settings_of_page()
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    return {settings.binarization, settings.brightness, settings.threshold, settings.despeckle};
}

struct PageBoxes {
    uint64_t pixels = 0;
    std::array<int32_t, 4> settings{};
    SIZE size{}; // of the black-and-white page
    std::shared_ptr<const DarkBoxes> boxes{};
};

struct LastPages {
    platform::Mutex mutex;
    std::array<PageBoxes, 3> pages; // while one is read, the next two may be laid out
};

LastPages &last_pages()
{
    static LastPages &last = *new LastPages; // threads may still work when the process ends
    return last;
}

} // namespace

std::shared_ptr<const DarkBoxes> dark_boxes_of(CImage *page, CImage *source, int32_t enhancement)
{
    const uint64_t pixels = pixel_sum(*source);
    const std::array<int32_t, 4> settings = settings_of_page();
    LastPages &last = last_pages();
    {
        const std::lock_guard lock(last.mutex);
        for (const PageBoxes &known : last.pages)
            if (pixels && known.pixels == pixels && known.settings == settings && known.size.cx == page->Width() &&
                known.size.cy == page->Height())
                return known.boxes;
    }
    const auto boxes = std::make_shared<const DarkBoxes>(page, source, enhancement);
    const std::lock_guard lock(last.mutex);
    std::rotate(last.pages.begin(), last.pages.end() - 1, last.pages.end());
    last.pages.front() = {pixels, settings, page->Size(), boxes};
    return boxes;
}
