#include "ImgProc/turning/letter_boxes.h"

#include <algorithm>
#include <list>

#include "Ground/recognition_settings.h"
#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "imgproc.h"
#include "rects.h"

namespace {

class LetterBoxes {
public:
    LetterBoxes(CImage &bin, int xres, int yres) : bin_(bin), xres_(xres), yres_(yres)
    {
        const int x = std::min(xres / 10, bin.Width()) / 30, y = std::min(yres / 10, bin.Height()) / 30;
        inner_ = {x, y, bin.Width() - x, bin.Height() - y};
    }

    std::vector<Glyph> collect()
    {
        if (recognitionSettings.defaultMethod == FM_DOT9)
            collect_joined_dots();
        else
            search(std::max(yres_ / 25, 1), [](const RECT *box, int32_t, int32_t, void *self) {
                static_cast<LetterBoxes *>(self)->add(*box);
                return 1;
            });
        return std::move(glyphs_);
    }

private:
    void search(int lineStep, SegmentCallback callback)
    {
        if (!ImageSegmentationStep(&bin_, nullptr, callback, lineStep, 0, this))
            fail_as_image();
    }

    void add(const RECT &box)
    {
        const int width = box.right - box.left, height = box.bottom - box.top;
        const int64_t wide = int64_t(width) * yres_, high = int64_t(height) * xres_;
        const bool letterSize = width >= xres_ / 50 && height >= yres_ / 50 && width <= xres_ && height <= yres_;
        if (!letterSize || wide > 4 * high || high > 4 * wide || !RContainsRect(&inner_, &box))
            return;
        Glyph glyph{(box.left + box.right) / 2, (box.top + box.bottom) / 2, width, height};
        glyph.id = int(glyphs_.size());
        glyphs_.push_back(glyph);
    }

    // Letters of dot-matrix print fall apart into dots, which lie closer together than letters do.
    void collect_joined_dots()
    {
        search(1, [](const RECT *box, int32_t, int32_t, void *self) {
            static_cast<LetterBoxes *>(self)->join_dot(*box);
            return 1;
        });
        for (const RECT &box : open_)
            add(box);
    }

    void join_dot(RECT dot)
    {
        const int x = xres_ / 60, y = yres_ / 60;
        for (auto open = open_.begin(); open != open_.end();) {
            if (open->bottom + y < dot.top) {
                add(*open);
                open = open_.erase(open);
            } else if (open->left - x < dot.right && dot.left < open->right + x && open->top - y < dot.bottom) {
                RUnionRect(&dot, &dot, &*open);
                open = open_.erase(open);
            } else {
                ++open;
            }
        }
        open_.push_front(dot);
    }

    CImage &bin_;
    int xres_, yres_;
    RECT inner_;
    std::vector<Glyph> glyphs_;
    std::list<RECT> open_;
};

} // namespace

SIZE resolution_of_letters(CImage &bin)
{
    const SIZE own = bin.Resolution(), likely = likely_resolution(bin);
    const SIZE resolution = 2 * likely.cy < own.cy ? likely : own;
    return {plausible_resolution(resolution.cx), plausible_resolution(resolution.cy)};
}

std::vector<Glyph> letter_boxes(CImage &bin, SIZE resolution)
{
    return LetterBoxes(bin, resolution.cx, resolution.cy).collect();
}

std::vector<Glyph> exchanged(std::vector<Glyph> glyphs)
{
    for (Glyph &glyph : glyphs) {
        std::swap(glyph.x, glyph.y);
        std::swap(glyph.width, glyph.height);
    }
    return glyphs;
}
