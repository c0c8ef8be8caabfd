// How many letters a black-and-white image shows, and how many of them stand in lines: the better of two conversions shows
// more.
#pragma once

#include <compare>
#include <memory>
#include <utility>
#include <vector>

#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/black_white/print_lines.h"
#include "imgproc.h"

struct Letters {
    int inLines = 0, all = 0; // where no three stand side by side, all of them tell

    auto operator<=>(const Letters &) const = default;
    Letters &operator+=(const Letters &other)
    {
        inLines += other.inLines;
        all += other.all;
        return *this;
    }
};

// Takes components between a part of an inch, usually a twentieth, and an inch for letters.
class LetterCount {
public:
    explicit LetterCount(const CImage *image, int part = 20)
        : xres_(plausible_resolution(image->XRes())), yres_(plausible_resolution(image->YRes())), part_(part)
    {
    }

    std::vector<RECT> boxes_on(CImage *image, const RECT *rect)
    {
        boxes_.clear();
        check(ImageSegmentationStep(image, rect, visit, yres_ / part_, 0, this));
        return std::move(boxes_);
    }

    Letters on(CImage *image, const RECT *rect)
    {
        const PrintLines lines(boxes_on(image, rect));
        return {lines.inLines, lines.letters};
    }

    // Those of which another image of the same page shows next to nothing.
    std::vector<RECT> boxes_on_but_not_on(CImage *image, CImage *other)
    {
        constexpr int LEFT = 4; // part of their ink
        std::vector<RECT> boxes = boxes_on(image, nullptr);
        const LockedPixels with(image), without(other);
        std::erase_if(boxes,
                      [&](const RECT &box) { return LEFT * black_pixels(without, box) >= black_pixels(with, box); });
        return boxes;
    }

    Letters on_inverted(CImage *image, const RECT *rect)
    {
        const std::unique_ptr<CImage> copy(check(ImageNew()));
        check(copy->GetImageArea(image, rect, nullptr, IMG_STRETCH_DELETE));
        check(copy->InvertRect(nullptr));
        return on(copy.get(), nullptr);
    }

private:
    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto *self = static_cast<LetterCount *>(user);
        const int width = Width(*box), height = Height(*box);
        if (width >= self->xres_ / self->part_ && width <= self->xres_ && height >= self->yres_ / self->part_ &&
            height <= self->yres_)
            self->boxes_.push_back(*box);
        return 1;
    }

    const int xres_, yres_, part_;
    std::vector<RECT> boxes_;
};
