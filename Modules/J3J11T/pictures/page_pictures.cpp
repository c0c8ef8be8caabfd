#include "page_pictures.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

#include "document_numbers.h"
#include "img.h"
#include "imgapi.h"
#include "medians.h"
#include "pictures.h"
#include "rects.h"
#include "stamp_pictures.h"

void PagePictures::FreeImage::operator()(HIMG image) const { ImgFree(image); }

void PagePictures::load(const std::shared_ptr<const AtmPage> &page)
{
    if (page_ == page)
        return;
    image_.reset();
    page_ = page;
    HIMG image = nullptr;
    if (AtmLoadImage(*page, resultFile_, retained_depth(retainGraphics_), &image) == ZOV_OK)
        image_.reset(image);
}

bool PagePictures::can_cut(const std::shared_ptr<const AtmPage> &page)
{
    load(page);
    return image_ != nullptr;
}

// As large as on the page: its host may have told another resolution than the file does.
static Picture in_size_of(const AtmPage &page, Picture picture)
{
    picture.widthTwips = PixelsToTwips(picture.width, page.resolution);
    picture.heightTwips = PixelsToTwips(picture.height, page.resolution);
    return picture;
}

Picture PagePictures::cut_stamp(const std::shared_ptr<const AtmPage> &page, const RECT &place)
{
    load(page);
    const std::shared_ptr<CImage> ink = stamp_of_page(*page, resultFile_, place, image_.get());
    const Picture picture = ink ? encode_picture(ink->Handle(), nullptr) : Picture();
    incomplete_ |= picture.file.empty();
    return picture;
}

// Each byte becomes the mean of those around it that tell of the same colour.
static void blur(uint8_t *row, int width, int bytesPerPixel, int reach)
{
    const std::vector<uint8_t> sharp(row, row + ptrdiff_t(width) * bytesPerPixel);
    for (int channel = 0; channel < bytesPerPixel; ++channel) {
        const auto at = [&](int x) { return int(sharp[size_t(x * bytesPerPixel + channel)]); };
        int sum = 0, from = 0, to = 0;
        for (int x = 0; x < width; ++x) {
            for (; to < std::min(x + reach + 1, width); ++to)
                sum += at(to);
            for (; from < x - reach; ++from)
                sum -= at(from);
            row[x * bytesPerPixel + channel] = uint8_t(sum / (to - from));
        }
    }
}

std::vector<uint8_t> PagePictures::shades_of(const RECT &rect) const
{
    HIMG copy = nullptr;
    if (!image_ || Empty(rect) || ImgTransform(image_.get(), &rect, nullptr, 8, &copy) != ZOV_OK)
        return {};
    const std::unique_ptr<tagZOVIMGSTRUCT, FreeImage> grey(copy);
    IMG_INFO info{};
    void *bits = nullptr;
    if (ImgGetInfo(copy, &info) != ZOV_OK || ImgLockBitmap(copy, &bits) != ZOV_OK)
        return {};
    std::vector<uint8_t> shades;
    for (int y = 0; y < info.height; ++y) {
        const uint8_t *line = static_cast<const uint8_t *>(bits) + ptrdiff_t(y) * info.bytesPerLine;
        shades.insert(shades.end(), line, line + info.width);
    }
    ImgUnlockBitmap(copy);
    return shades;
}

// How much each row of a text's place differs from what most of it has, in grey.
static std::vector<int> differences(const std::vector<uint8_t> &shades, int width)
{
    constexpr int LEVELS = 16;
    std::array<std::vector<uint8_t>, 256 / LEVELS> alike;
    for (const uint8_t shade : shades)
        alike[shade / LEVELS].push_back(shade);
    const int ground = median(*std::ranges::max_element(alike, {}, std::ranges::size));
    const auto add = [ground](int sum, uint8_t shade) { return sum + std::abs(shade - ground); };
    std::vector<int> rows;
    for (auto row = shades.begin(); row != shades.end(); row += width)
        rows.push_back(std::accumulate(row, row + width, 0, add) / width);
    return rows;
}

// With the row of pixels above it, without the dots of a printed grey: they would make stripes. Where a photograph ends
// close above the letters, it stays, and a row of their paper is taken.
void PagePictures::fill(const RECT &text)
{
    constexpr int SAME = 10, LETTERS_SHARE = 4; // grey; of the height: they begin there
    RECT rect = Intersect(text, {0, 1, page_->width, page_->height});
    if (Empty(rect))
        return;
    RECT source{rect.left, rect.top - 1, rect.right, rect.top};
    const RECT place = Hull(source, rect);
    if (const std::vector<uint8_t> shades = shades_of(place); int64_t(shades.size()) == Area(place)) {
        const std::vector<int> rows = differences(shades, Width(place));
        const auto paper = std::ranges::min_element(rows), letters = rows.begin() + Height(place) / LETTERS_SHARE;
        if (rows.front() > SAME && *paper <= SAME) {
            source.top += int(paper - rows.begin());
            source.bottom = source.top + 1;
            const auto end = std::find_if(rows.begin(), letters, [](int difference) { return difference <= SAME; });
            rect.top += int(end - rows.begin());
        }
    }
    const SIZE size{Width(rect), Height(rect)};
    IMG_INFO info{};
    void *bits = nullptr;
    if (ImgGetArea(image_.get(), &source, nullptr, &info, &bits) != ZOV_OK)
        return;
    constexpr int REACH_SHARE = 30; // of an inch
    int32_t hasPalette = 1;
    if (info.bitsPerPixel >= 8 && ImgIsPalette(image_.get(), &hasPalette) == ZOV_OK && !hasPalette)
        blur(static_cast<uint8_t *>(bits), Width(rect), info.bitsPerPixel / 8, page_->resolution / REACH_SHARE);
    ImgPutArea(&info, bits, image_.get(), rect.left, rect.top, &size);
    ImgFreeArea(bits);
}

// Letters cover less than half of where they stand, and differ more from it than it does from place to place.
static bool is_dark(std::vector<uint8_t> shades)
{
    constexpr int DARK = 110, WHITE = 200, TAIL_SHARE = 30; // grey
    std::sort(shades.begin(), shades.end());
    const size_t tail = shades.size() / TAIL_SHARE;
    const int ground = shades[shades.size() / 2], darkest = shades[tail], lightest = shades[shades.size() - 1 - tail];
    return ground < DARK || (lightest > WHITE && lightest - ground > ground - darkest);
}

bool PagePictures::is_dark(const std::shared_ptr<const AtmPage> &page, const RECT &text)
{
    load(page);
    std::vector<uint8_t> shades = shades_of(Intersect(text, {0, 0, page->width, page->height}));
    return !shades.empty() && ::is_dark(std::move(shades));
}

// What most of the panel has: letters cover less of it.
int PagePictures::color_of(const std::shared_ptr<const AtmPage> &page, const RECT &panel, int shade)
{
    constexpr int SAMPLES = 64, LEVELS = 16; // along each side; of grey
    struct Sum {
        int count = 0, channels[3]{};
    };
    load(page);
    CImage *const image = image_ ? CImage::CheckHandle(image_.get()) : nullptr;
    const RECT rect = Intersect(panel, {0, 0, page->width, page->height});
    if (!image || image->BitsPerPixel() != 24 || Empty(rect))
        return shade;
    const BitmapLock lock(image);
    if (!lock)
        return shade;
    std::array<Sum, 256 / LEVELS> sums;
    for (int i = 0; i < SAMPLES * SAMPLES; ++i) {
        const int x = rect.left + Width(rect) * (i % SAMPLES) / SAMPLES,
                  y = rect.top + Height(rect) * (i / SAMPLES) / SAMPLES;
        const uint8_t *const pixel = image->GetLineAddress(y) + 3 * ptrdiff_t(x);
        Sum &sum = sums[size_t(pixel[0] + 2 * pixel[1] + pixel[2]) / 4 / LEVELS];
        ++sum.count;
        for (int channel = 0; channel < 3; ++channel)
            sum.channels[channel] += pixel[channel];
    }
    const Sum &most = *std::ranges::max_element(sums, {}, &Sum::count);
    const int brightness = std::max((most.channels[0] + 2 * most.channels[1] + most.channels[2]) / 4, 1);
    const auto on_white = [&](int channel) {
        return std::min(int(int64_t(most.channels[channel]) * (shade & 255) / brightness), 255);
    };
    const int first = on_white(0), last = on_white(2);
    return image->GetFormat() & IMG_FORMAT_BGR ? last << 16 | on_white(1) << 8 | first
                                               : first << 16 | on_white(1) << 8 | last;
}

Picture PagePictures::cut(const std::shared_ptr<const AtmPage> &page, const RECT &area, const std::vector<RECT> &texts)
{
    load(page);
    const RECT inside = Intersect(area, {0, 0, page->width, page->height});
    Picture picture;
    if (image_) {
        for (const RECT &text : texts)
            fill(Intersect(text, inside));
    }
    if (image_ && !Empty(inside))
        picture = in_size_of(*page, encode_picture(image_.get(), &inside));
    incomplete_ |= picture.file.empty();
    return picture;
}
