#include "IMF/download.h"

#include <algorithm>
#include <string>
#include <utility>

#include "Ground/guard.h"
#include "Ground/thread_settings.h"
#include "IMG/answers.h"
#include "IMG/grey.h"
#include "imf.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "qvkit/params.h"
#include "zovcore.h"

namespace {

INT_THRESHOLD wholeView("imgload_downsampleoff", 0, "views are as large as the page", "bool");
INT_THRESHOLD keepPalettes("imgload_usepaletteimg", 0, "views of pages with a palette keep it", "bool");
ARRAY_THRESHOLD saveFolder("imgload_saveimages", "", 260,
                           "where the pages are kept before and after they become black and white", "folder");

constexpr int32_t PIXEL_LAYOUTS = CONV_PLANE_LINES | CONV_PLANES | CONV_BGR;

void check_done(int32_t success) { check_code(answer(success)); }

std::unique_ptr<CImage> made(int32_t registered)
{
    std::unique_ptr<CImage> image;
    check_code(new_image(registered, image));
    return image;
}

std::unique_ptr<CImage> owned(HIMG image)
{
    return std::unique_ptr<CImage>(image ? CImage::CheckHandle(image) : nullptr);
}

bool is_grey(const uint8_t *palette)
{
    for (int i = 0; i < 768; i += 3)
        if (palette[i] != palette[i + 1] || palette[i] != palette[i + 2])
            return false;
    return true;
}

void keep_page(CImage &page, const char *name, int32_t format)
{
    std::string folder = static_cast<const char *>(saveFolder);
    if (folder.empty())
        return;
    if (folder.back() != '/')
        folder += '/';
    ImfSave((folder + name).c_str(), format, page.Handle(), 0);
}

bool is_all_black(CImage &image)
{
    const BitmapLock lock(&image);
    for (int32_t y = 0; lock && y < image.Height(); ++y) {
        const uint8_t *const line = image.GetLineAddress(y);
        if (std::any_of(line, line + image.Width(), [](uint8_t pixel) { return pixel != 0; }))
            return false;
    }
    return true;
}

// ---- the finished page ----

// What was done to the page is done to its view too: quarter turns first, then the slope.
void prepare(CImage &page, CImage *view)
{
    const int32_t slope = page.GetSlope(), turns = page.GetRotation();
    check_code(ImgPreprocess(page.Handle()));
    if (!view)
        return;
    if (const int32_t more = (page.GetRotation() - turns) & 3)
        check_code(ImgRotate(view->Handle(), more + IMG_ROTATE_NO));
    if (const int32_t more = page.GetSlope() - slope)
        check_code(ImgDeskewV(view->Handle(), {more, 1000}, 0));
}

void set_preparation(int32_t flags)
{
    ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    settings.deskew = flags & VIEW_NO_DESKEW ? IMG_DESKEW_NO : IMG_DESKEW_AUTO;
    settings.rotation = flags & VIEW_FIND_ROTATION ? IMG_ROTATE_AUTO : IMG_ROTATE_NO;
}

std::unique_ptr<CImage> black_and_white(std::unique_ptr<CImage> page)
{
    if (page->BitsPerPixel() == 1)
        return page;
    keep_page(*page, "downldg.tif", FF_TIFNO);
    CImage *zoned = nullptr;
    ImgBinarizeInZones(page.get(), &zoned);
    std::unique_ptr<CImage> result(zoned);
    if (!result) {
        HIMG whole = nullptr;
        check_code(ImgConvert2BW(page->Handle(), IMG_CONV_AUTO, 50, 0, IMG_RESENH_AUTO, &whole));
        result = owned(whole);
    }
    keep_page(*result, "downldb.tif", FF_TIFG4);
    result->SetSlope(page->GetSlope() - result->GetSlope()); // setters add
    result->SetRotation(uint8_t((page->GetRotation() - result->GetRotation()) & 3));
    result->SetInversion(page->GetInversion());
    return result;
}

void finish_page(std::unique_ptr<CImage> page, std::unique_ptr<CImage> view, int32_t flags, bool isPrepared,
                 DownloadedPages &pages, int place)
{
    set_preparation(flags);
    if (!isPrepared)
        prepare(*page, view.get());
    if (view && page->GetInversion())
        check_done(view->InvertRect(nullptr));
    pages.recognition[place] = black_and_white(std::move(page));
    pages.view[place] = std::move(view);
}

struct Halves {
    std::unique_ptr<CImage> left, right;

    Halves(std::unique_ptr<CImage> image, int32_t x, int32_t side)
    {
        HIMG pages[2] = {};
        if (image)
            check_code(ImgCutInTwo(x, side, image.get(), &pages[0], &pages[1]));
        left = owned(pages[0]);
        right = owned(pages[1]);
        for (CImage *half : {left.get(), right.get()})
            if (half)
                half->SetInversion(image->GetInversion());
    }
};

void mark_side(DownloadedPages &pages, int place, int32_t side)
{
    const uint8_t flag = side == BOOK_LEFT_PAGE ? IMG_FLAG_FIRST_PAGE : IMG_FLAG_SECOND_PAGE;
    for (CImage *image : {pages.recognition[place].get(), pages.view[place].get()})
        if (image)
            image->SetBookSide(flag);
}

void finish_book(std::unique_ptr<CImage> page, std::unique_ptr<CImage> view, int32_t flags, bool isPrepared,
                 DownloadedPages &pages)
{
    set_preparation(flags);
    if (!isPrepared)
        prepare(*page, view.get());
    BOOKSPLIT split{-1, BOOK_BOTH_PAGES};
    check_code(DetectBook(page->Handle(), &split));
    const int32_t later = flags & ~VIEW_FIND_ROTATION; // that was done for the whole spread
    if (split.x < 0)
        return finish_page(std::move(page), std::move(view), later, true, pages, 0);
    pages.isBook = true;
    const int32_t x = split.x, viewX = view ? int32_t(int64_t(x) * view->Width() / page->Width()) : 0;
    Halves halves(std::move(page), x, split.side), views(std::move(view), viewX, split.side);
    int place = 0;
    for (const int32_t side : {BOOK_LEFT_PAGE, BOOK_RIGHT_PAGE}) {
        std::unique_ptr<CImage> &half = side == BOOK_LEFT_PAGE ? halves.left : halves.right;
        if (!half)
            continue;
        finish_page(std::move(half), std::move(side == BOOK_LEFT_PAGE ? views.left : views.right), later, isPrepared,
                    pages, place);
        mark_side(pages, place++, side);
    }
}

} // namespace

int32_t choose_reduction(SIZE resolution, bool hasPalette, int32_t flags)
{
    if (flags & VIEW_WHOLE || wholeView || (keepPalettes && hasPalette))
        return 1;
    const int32_t dots = std::max(resolution.cx, resolution.cy);
    return dots > 450 ? 4 : dots > 300 ? 3 : dots > 150 ? 2 : 1;
}

// ---- the start ----

Download::Download(const IncomingPage &page, int32_t reduction) : page_(page), reduction_(std::clamp(reduction, 1, 4))
{
    const int32_t depth = page.bitsPerPixel;
    if (page.size.cx <= 0 || page.size.cy <= 0 || (depth != 1 && depth != 4 && depth != 8 && depth != 24))
        throw depth != 1 && depth != 4 && depth != 8 && depth != 24 ? ZOV_IMG_DEPTH : ZOV_IMG_DIMENSIONS;
    hasPalette_ = page.palette && (depth == 4 || depth == 8);
    if (hasPalette_)
        std::copy_n(page.palette, palette_.size(), palette_.begin());
    if (depth != 24)
        page_.layout &= ~PIXEL_LAYOUTS;
    page_.palette = nullptr;
    reduction_ = std::min({reduction_, page.size.cx, page.size.cy}); // a narrow page has a view, too
    isInterlaced_ = page_.layout & CONV_INTERLACED && !(page_.layout & PIXEL_LAYOUTS);
    if (!isInterlaced_ && hasPalette_ && !keepPalettes && is_grey(palette_.data())) {
        const std::array<uint8_t, 256> greys = greys_of(palette_.data());
        greyTable_.assign(greys.begin(), greys.end());
        hasPalette_ = false;
    }
    if (hasPalette_ && keepPalettes)
        reduction_ = 1; // indices have no mean
    isPlanar_ = page_.layout & (CONV_PLANE_LINES | CONV_PLANES);
    expected_ = int64_t(page.size.cy) * (isPlanar_ ? 3 : 1);

    const int32_t layout = isInterlaced_                     ? page_.layout
                           : page_.layout & CONV_BGR         ? CONV_BGR
                           : page_.layout & CONV_PLANE_LINES ? CONV_PLANE_LINES
                                                             : page_.layout & CONV_PLANES;
    void *converter = nullptr;
    const bool isWidened = depth == 4 && !hasPalette_ && !isInterlaced_;
    check_code(StartConv(page.size, uint16_t(isWidened ? 8 : depth), page.resolution, layout,
                         isInterlaced_ ? IMG_CONV_NO : IMG_CONV_GRAY, 0, 50, IMG_RESENH_NO,
                         hasPalette_ ? palette_.data() : nullptr, 0, &converter));
    converter_.reset(converter); // which refuses what is too large for an image
    grey_.resize(size_t(page.size.cx) + 8);
    if (!isInterlaced_ && depth != 1)
        start_view(uint16_t(depth == 24 || (hasPalette_ && !keepPalettes) ? 24 : 8));
}

void Download::EndConversion::operator()(void *converter) const
{
    CImage rest;
    StopConv(converter, &rest);
}

void Download::start_view(uint16_t depth)
{
    view_ = made(1);
    check_done(view_->Create(
        {page_.size.cx / reduction_, page_.size.cy / reduction_},
        {std::max(page_.resolution.cx / reduction_, 1), std::max(page_.resolution.cy / reduction_, 1)}, depth));
    if (hasPalette_ && keepPalettes)
        check_done(view_->SetPalette(palette_.data()));
    viewLock_ = std::make_unique<BitmapLock>(view_.get());
    if (!*viewLock_)
        throw tagZOVERR(failure());
    channels_ = depth / 8;
    spare_ = {page_.layout & CONV_FLIP_HORIZONTAL ? page_.size.cx % reduction_ : 0,
              page_.layout & CONV_FLIP_VERTICAL ? page_.size.cy % reduction_ : 0};
    colors_.resize(size_t(page_.size.cx) * 3 + 8);
    sums_.assign(page_.layout & CONV_PLANE_LINES ? 3 : 1,
                 std::vector<uint16_t>(size_t(page_.size.cx) * (isPlanar_ ? 1 : size_t(channels_))));
}

// ---- the lines ----

void Download::line(const uint8_t *pixels)
{
    if (is_complete())
        return;
    if (!pixels)
        throw ZOV_NULL_POINTER;
    const int32_t width = page_.size.cx;
    const uint8_t *grey = pixels;
    if (page_.bitsPerPixel < 24 && page_.bitsPerPixel > 1 && !hasPalette_ && !isInterlaced_) {
        if (!greyTable_.empty() && page_.bitsPerPixel == 8)
            LutLine8(pixels, grey_.data(), width, greyTable_.data());
        else if (!greyTable_.empty())
            Lut4Line(pixels, grey_.data(), width, greyTable_.data());
        else if (page_.bitsPerPixel == 4)
            Gray4To8Line(pixels, grey_.data(), 0, width);
        if (!greyTable_.empty() || page_.bitsPerPixel == 4)
            grey = grey_.data();
    }
    check_code(LineConv(converter_.get(), grey));
    if (view_)
        add_to_view(view_pixels(pixels, grey));
    ++received_;
}

// A line in the pixels of the view; of one colour where they come apart.
const uint8_t *Download::view_pixels(const uint8_t *pixels, const uint8_t *grey)
{
    const int32_t width = page_.size.cx;
    if (page_.bitsPerPixel == 24) {
        if (!(page_.layout & CONV_BGR))
            return pixels;
        SwapRgbLine(pixels, colors_.data(), width);
        return colors_.data();
    }
    if (!hasPalette_)
        return grey;
    if (page_.bitsPerPixel == 4) {
        Split4To8Line(pixels, grey_.data(), width);
        pixels = grey_.data();
    }
    if (keepPalettes)
        return pixels;
    PalToRgbLine(pixels, colors_.data(), width, palette_.data());
    return colors_.data();
}

void Download::add_to_view(const uint8_t *pixels)
{
    const size_t plane = sums_.size() == 3 ? size_t(received_ % 3) : 0;
    const int32_t line = int32_t(sums_.size() == 3 ? received_ / 3 : received_ % page_.size.cy) - spare_.y;
    if (line < 0)
        return;
    std::vector<uint16_t> &sums = sums_[plane];
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] = uint16_t(sums[i] + pixels[i]);
    if (plane + 1 == sums_.size() && ++inRow_ == reduction_)
        put_view_row(line / reduction_);
    if (page_.layout & CONV_PLANES && (received_ + 1) % page_.size.cy == 0 && inRow_) { // the next colour
        inRow_ = 0;
        std::fill(sums.begin(), sums.end(), uint16_t(0));
    }
}

void Download::put_view_row(int32_t row)
{
    inRow_ = 0;
    const int32_t firstPlane = page_.layout & CONV_PLANES ? int32_t(received_ / page_.size.cy) : 0;
    const int32_t blocks = view_->Width(), area = reduction_ * reduction_;
    const size_t step = isPlanar_ ? 1 : size_t(channels_); // from one pixel to the next in the sums
    for (size_t plane = 0; plane < sums_.size(); ++plane) {
        std::vector<uint16_t> &sums = sums_[plane];
        if (row < view_->Height())
            for (size_t channel = 0; channel < step; ++channel) {
                uint8_t *out = view_->GetLineAddress(row) + size_t(firstPlane) + plane + channel;
                const uint16_t *sum = sums.data() + size_t(spare_.x) * step + channel;
                for (int32_t x = 0; x < blocks; ++x, out += channels_) {
                    unsigned total = unsigned(area) / 2;
                    for (int32_t i = 0; i < reduction_; ++i, sum += step)
                        total += *sum;
                    *out = uint8_t(total / unsigned(area));
                }
            }
        std::fill(sums.begin(), sums.end(), uint16_t(0));
    }
}

// ---- the end ----

// A page that broke off is as high as what was received of it; so is its view.
void Download::cut_view(int32_t pageHeight)
{
    const RECT whole = view_->Bounds(), part{0, 0, whole.right, std::max((pageHeight - spare_.y) / reduction_, 1)};
    if (part.bottom >= whole.bottom)
        return;
    CImage top;
    check_done(top.GetImageArea(view_.get(), &part, nullptr, IMG_STRETCH_DELETE));
    check_done(view_->Attach(top));
}

Download::Image Download::take_page()
{
    Image page = made(1);
    check_code(StopConv(converter_.release(), page.get()));
    return page;
}

DownloadedPages Download::finish(int32_t flags, Origin origin)
{
    if (!converter_)
        throw tagZOVERR(ZovSetError(ZOV_PARAMETER, 0, ""));
    Image page = take_page();
    if (isInterlaced_) { // its lines are in order now
        const BitmapLock lock(page.get());
        if (!lock)
            throw tagZOVERR(failure());
        Download second({page->Size(), page->Resolution(), page->BitsPerPixel(),
                         page->IsPalette() ? page->GetPaletteAddress() : nullptr, 0},
                        reduction_);
        for (int32_t y = 0; y < page->Height(); ++y)
            second.line(page->GetLineAddress(y));
        return second.finish(flags, origin);
    }
    if (origin.isLayered && page->BitsPerPixel() == 8 && is_all_black(*page))
        throw ZOV_IMF_LINE;
    viewLock_.reset();
    if (view_)
        cut_view(page->Height());
    Image view = std::move(view_);
    for (CImage *image : {page.get(), view.get()}) {
        if (image && page_.layout & CONV_FLIP_VERTICAL)
            check_done(image->FlipVertical());
        if (image && page_.layout & CONV_FLIP_HORIZONTAL)
            check_done(image->FlipHorizontal());
    }
    DownloadedPages pages;
    if (flags & VIEW_BOOK)
        finish_book(std::move(page), std::move(view), flags, origin.isPrepared, pages);
    else
        finish_page(std::move(page), std::move(view), flags, origin.isPrepared, pages, 0);
    return pages;
}
