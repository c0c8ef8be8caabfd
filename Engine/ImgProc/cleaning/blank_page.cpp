// Whether a page is blank: white paper, or paper with nothing but dust and what a scanner leaves at the edges.
//
// The inner part must be nearly white, or nearly black, and hold hardly anything of the size of a letter. Then the
// borders are looked at, after what touches the paper's edge and what lies in noise has been taken out of them. Holes of a
// punch are taken for what they are.
#include <algorithm>
#include <memory>
#include <vector>

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "IMG/registry.h"
#include "ImgProc/page_for_reading.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int32_t ENOUGH = 2; // things of the size of letters that make a page more than blank

struct Sizes {
    explicit Sizes(const CImage &page) : xres(page.XRes()), yres(page.YRes()) {}
    int32_t xres, yres;
    int32_t letter_width() const { return xres / 30; }
    int32_t letter_height() const { return yres / 30; }
};

// Counts what is at least as large as a letter; a blot counts as many.
class LetterCount {
public:
    LetterCount(const Sizes &sizes) : width_(sizes.letter_width()), height_(sizes.letter_height()) {}

    static int32_t component(const RECT *box, int32_t, int32_t, void *user)
    {
        return static_cast<LetterCount *>(user)->add(box->right - box->left, box->bottom - box->top);
    }
    bool enough() const { return count_ >= ENOUGH; }

private:
    int32_t add(int32_t width, int32_t height)
    {
        if (width >= width_ && height >= height_)
            count_ += width > 3 * width_ && height > 3 * height_ ? ENOUGH : 1;
        return !enough();
    }

    int32_t width_, height_, count_ = 0;
};

bool holds_letters(CImage &image, const RECT *area, const Sizes &sizes)
{
    LetterCount letters(sizes);
    ImageSegmentation(&image, area, LetterCount::component, &letters);
    return letters.enough();
}

// Noisy places of a strip in black; null where there are none.
std::unique_ptr<CImage> noise_of(CImage &strip)
{
    constexpr int32_t BLOCK = 8; // pixels for each pixel of the map
    auto cleaned = std::make_unique<CImage>();
    CImage *map = nullptr;
    if (!cleaned->GetImageArea(&strip, nullptr, nullptr, IMG_STRETCH_DELETE) || Despeckle(cleaned.get(), &map) || !map)
        return nullptr;
    const std::unique_ptr<CImage> owned(map);
    CImage blocks;
    if (!ImageCutThreshold(&blocks, map, 1, nullptr) || !blocks.InvertRect(nullptr) || ImgDilatation8(blocks.Handle()))
        return nullptr;
    auto mask = std::make_unique<CImage>();
    if (!mask->Create({strip.Width(), strip.Height()}, {strip.XRes(), strip.YRes()}, 1) || !mask->ClearRect(nullptr))
        return nullptr;
    const LockedPixels from(&blocks), to(mask.get());
    for (int y = 0; y < to.height; ++y)
        for (int x = 0; x < to.width; x += BLOCK)
            if (y / BLOCK < from.height && x / BLOCK < from.width && pBittest(from.line(y / BLOCK), x / BLOCK))
                to.line(y)[x / BLOCK] = 0xFF;
    return mask;
}

enum class Side { TOP, RIGHT, BOTTOM, LEFT };

// Takes out of a strip what touches the paper's edge or lies in noise.
class StripCleaner {
public:
    StripCleaner(CImage &strip, Side side, const Sizes &sizes)
        : strip_(strip), pixels_(&strip), side_(side), sizes_(sizes), noise_(noise_of(strip))
    {
        switch (side) {
        case Side::TOP: dirt_.top = sizes.letter_height(); break;
        case Side::BOTTOM: dirt_.bottom = sizes.letter_height(); break;
        case Side::LEFT: dirt_.left = sizes.letter_width(); break;
        case Side::RIGHT: dirt_.right = sizes.letter_width(); break;
        }
        ImageSegmentation(&strip_, nullptr, add_shadow, this);
    }

    void run()
    {
        const auto look = [](Contour *contour, void *user) -> int32_t {
            static_cast<StripCleaner *>(user)->look(*contour);
            return 0;
        };
        ImageSegmentContour(&strip_, nullptr, 1, look, this);
        for (const Span &span : erased_) // the search reads the strip until now
            for (int32_t x = span.left; x < span.right; ++x)
                pixels_.line(span.y)[x >> 3] &= uint8_t(~(0x80 >> (x & 7)));
    }

private:
    // Along the edges of a sheet that did not lie flat run dark bands, frayed on their inner side.
    static int32_t add_shadow(const RECT *box, int32_t, int32_t, void *user)
    {
        constexpr int32_t WIDEST = 6; // letters; a frame around the page is none
        auto &self = *static_cast<StripCleaner *>(user);
        const int32_t width = self.pixels_.width, height = self.pixels_.height;
        const int32_t x = self.sizes_.letter_width(), y = self.sizes_.letter_height();
        RECT &dirt = self.dirt_;
        if (2 * Height(*box) >= height && Width(*box) <= WIDEST * x) {
            if (box->left < x && self.side_ != Side::RIGHT)
                dirt.left = std::max(dirt.left, box->right + x);
            if (width - box->right < x && self.side_ != Side::LEFT)
                dirt.right = std::max(dirt.right, width - box->left + x);
        }
        if (2 * Width(*box) >= width && Height(*box) <= WIDEST * y) {
            if (box->top < y && self.side_ != Side::BOTTOM)
                dirt.top = std::max(dirt.top, box->bottom + y);
            if (height - box->bottom < y && self.side_ != Side::TOP)
                dirt.bottom = std::max(dirt.bottom, height - box->top + y);
        }
        return 1;
    }

    struct Span {
        int32_t y, left, right;
    };

    void look(const Contour &outline)
    {
        if (is_dirt(outline)) {
            erase(outline);
            return;
        }
        for (const Contour *hole = outline.firstChild; hole; hole = hole->nextSibling)
            for (const Contour *inner = hole->firstChild; inner; inner = inner->nextSibling)
                look(*inner);
    }

    bool is_dirt(const Contour &outline)
    {
        if (outline.left < dirt_.left || outline.top < dirt_.top ||
            (dirt_.right && outline.right >= pixels_.width - dirt_.right) ||
            (dirt_.bottom && outline.bottom >= pixels_.height - dirt_.bottom))
            return true;
        if (!noise_)
            return false;
        bool noisy = false;
        const LockedPixels mask(noise_.get());
        walk(outline, [&](int32_t x, int32_t y, uint8_t) {
            noisy |= x < mask.width && y < mask.height && pBittest(mask.line(y), x);
        });
        return noisy;
    }

    // Calls with each corner and the direction that led there.
    template <class Use>
    static void walk(const Contour &outline, Use use)
    {
        int32_t x = outline.x, y = outline.bottom;
        for (const uint8_t *code = outline.firstCode; code <= outline.lastCode; ++code) {
            x += *code == KONTUR_RIGHT ? 1 : *code == KONTUR_LEFT ? -1 : 0;
            y += *code == KONTUR_DOWN ? 1 : *code == KONTUR_UP ? -1 : 0;
            use(x, y, *code);
        }
    }

    // Everything inside an outline lies between pairs of its upright steps.
    void erase(const Contour &outline)
    {
        std::vector<std::pair<int32_t, int32_t>> crossings; // line, column
        walk(outline, [&](int32_t x, int32_t y, uint8_t direction) {
            if (direction == KONTUR_UP)
                crossings.emplace_back(y, x);
            else if (direction == KONTUR_DOWN)
                crossings.emplace_back(y - 1, x);
        });
        std::sort(crossings.begin(), crossings.end());
        for (size_t i = 0; i + 1 < crossings.size(); i += 2)
            erased_.push_back({crossings[i].first, crossings[i].second, crossings[i + 1].second});
    }

    CImage &strip_;
    const LockedPixels pixels_;
    const Side side_;
    const Sizes sizes_;
    RECT dirt_{}; // how deep it reaches from each side
    const std::unique_ptr<CImage> noise_;
    std::vector<Span> erased_;
};

bool strip_holds_letters(CImage &page, const RECT &area, Side side, const Sizes &sizes)
{
    CImage strip;
    if (!strip.GetImageArea(&page, &area, nullptr, IMG_STRETCH_DELETE))
        return false;
    StripCleaner(strip, side, sizes).run();
    return holds_letters(strip, nullptr, sizes);
}

// Round, black all over, as large as a punch makes them.
bool is_punch_hole(CImage &page, const RECT &box, const Sizes &sizes)
{
    constexpr double SMALLEST = 0.17, LARGEST = 0.33; // inches
    const double width = double(box.right - box.left) / sizes.xres, height = double(box.bottom - box.top) / sizes.yres;
    const auto [less, more] = std::minmax(width, height);
    if (less < SMALLEST || more > LARGEST || more > 1.15 * less)
        return false;
    uint32_t pixels[256] = {};
    check(ImageHistogram(&page, &box, pixels));
    const double filled = double(pixels[1]) / (pixels[0] + pixels[1]);
    return filled > 0.70 && filled < 0.86; // a disc fills 0.785 of its box
}

// False when there are none.
bool take_out_punch_holes(CImage &page, const Sizes &sizes)
{
    const int32_t width = page.Width(), height = page.Height();
    const int32_t across = std::min(sizes.xres * 4 / 5, width), down = std::min(sizes.yres * 4 / 5, height);
    std::vector<RECT> boxes;
    for (const RECT &band : {RECT{0, 0, across, height}, RECT{width - across, 0, width, height},
                             RECT{0, 0, width, down}, RECT{0, height - down, width, height}})
        add_marks(&page, &band, boxes);
    std::erase_if(boxes, [&](const RECT &box) { return !is_punch_hole(page, box, sizes); });
    for (const RECT &box : boxes)
        check(page.ClearRect(&box));
    return !boxes.empty();
}

bool is_white(CImage &page, const RECT &inner, const Sizes &sizes)
{
    const int32_t width = page.Width(), height = page.Height(), across = sizes.xres / 3, down = sizes.yres / 3;
    if (holds_letters(page, &inner, sizes))
        return false;
    if (inner.left == 0) // too small for borders
        return true;
    return !strip_holds_letters(page, {0, 0, width, down}, Side::TOP, sizes) &&
           !strip_holds_letters(page, {0, height - down, width, height}, Side::BOTTOM, sizes) &&
           !strip_holds_letters(page, {0, 0, across, height}, Side::LEFT, sizes) &&
           !strip_holds_letters(page, {width - across, 0, width, height}, Side::RIGHT, sizes);
}

bool is_blank(CImage &page)
{
    const Sizes sizes(page);
    const int32_t width = page.Width(), height = page.Height();
    RECT inner = {0, 0, width, height};
    if (width > sizes.xres && height > sizes.yres) // more than an inch each way
        inner = {sizes.xres / 5, sizes.yres / 5, width - sizes.xres / 5, height - sizes.yres / 5};

    uint32_t pixels[256] = {}; // white, black
    check(ImageHistogram(&page, &inner, pixels));
    const uint64_t white = pixels[0], black = pixels[1];
    if (black > 9 * white)
        check(page.InvertRect(nullptr));
    else if (white <= 9 * black)
        return false;
    return is_white(page, inner, sizes) || (take_out_punch_holes(page, sizes) && is_white(page, inner, sizes));
}

} // namespace

ZOVERR ImgIsEmpty(HIMG handle, int32_t *empty)
{
    if (!empty)
        return ZOV_NULL_POINTER;
    *empty = 1;
    return status_of([&] {
        const ImageTurn turn(handle, PageUse::READS);
        CImage *const image = check(turn.image());
        CImage page;
        if (image->BitsPerPixel() == 1)
            check(page.GetImageArea(image, nullptr, nullptr, IMG_STRETCH_DELETE));
        else
            check_code(ImgConvert2BW(image, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &page));
        bool hasDottedLetters = false; // which are specks to all that follows
        check_code(JoinDots(&page, hasDottedLetters));
        *empty = !hasDottedLetters && is_blank(page);
    });
}
