// Book spreads: where the two pages of an image part, which of them have content, and each as an image of its own.
//
// The cut is looked for where few zones lie, in the middle half of the page: in the dark fold that a scanner sees, else
// in the white gutter. A page that is higher than wide is no spread, whatever gaps its columns leave.
#include <algorithm>
#include <bit>
#include <mutex>
#include <utility>
#include <vector>

#include "IMG/answers.h"
#include "IMG/page/zone_clearing.h"
#include "Platform/locks.h"
#include "decomp.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t UNSET = -1, UNITS_PER_INCH = 1440;

struct PageSize {
    platform::Mutex mutex;
    int32_t width = UNSET, height = UNSET; // 0: taken from the next spread
};
PageSize &page_size()
{
    static PageSize &size = *new PageSize;
    return size;
}

int64_t area_of(const RECT &rect) { return int64_t(rect.right - rect.left) * (rect.bottom - rect.top); }

int32_t segment_count(CImage &image, const RECT &area)
{
    DECOMPSEGM *segments = nullptr;
    uint16_t count = 0;
    int32_t fixedPitch = 0;
    const ZOVERR code = DecompSegment(image.Handle(), &segments, &count, &fixedPitch, &area, nullptr);
    ZovMemFree(segments);
    return code ? 0 : count;
}

// ---- columns that few zones cross ----

enum Coverage { FREE = 0, THIN = 1, SOME = 2 }; // by zones

struct Gap {
    int32_t from, to;
    Coverage coverage;
    int32_t kind = 6; // the better the smaller: 0, 2, 4 a fold, 1, 3, 5 a gutter, by coverage; 6 neither
    int32_t runFrom = 0, runTo = 0;
};

// Large pictures leave no gap; one that lies inside a gap parts it.
void cut_by_pictures(const CImage &image, std::vector<Gap> &gaps)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        const RECT &zone = image.Zone(i).rect;
        if (!is_picture(image.Zone(i)) || 3 * area_of(zone) < int64_t(image.Width()) * image.Height())
            continue;
        const auto gap = std::find_if(gaps.begin(), gaps.end(),
                                      [&](const Gap &g) { return zone.left < g.to && zone.right > g.from; });
        if (gap == gaps.end())
            continue;
        const bool coversStart = zone.left <= gap->from, coversEnd = zone.right >= gap->to;
        if (coversStart && coversEnd) {
            gaps.erase(gap);
        } else if (coversStart) {
            gap->from = zone.right;
        } else if (coversEnd) {
            gap->to = zone.left;
        } else {
            const Gap behind{zone.right, gap->to, gap->coverage};
            gap->to = zone.left;
            gaps.insert(gap + 1, behind);
        }
    }
}

std::vector<Gap> find_gaps(const CImage &image, const ImgClearContext &zones)
{
    std::vector<Gap> gaps;
    const int32_t width = image.Width();
    int64_t covered = 0; // by the zones at this column
    for (size_t i = 0; i + 1 < zones.events.size(); ++i) {
        const ImgClearContext::Event &event = zones.events[i];
        const RECT &zone = zones.zones[size_t(event.zone)];
        if (event.at > width * 3 / 4)
            break;
        covered += event.ends ? zone.top - zone.bottom : zone.bottom - zone.top;
        if (event.at < width / 4)
            continue;
        const double share = double(covered) / width;
        if (share >= 0.15)
            continue;
        const Coverage coverage = covered <= 0 ? FREE : share < 0.09 ? THIN : SOME;
        const int32_t next = zones.events[i + 1].at;
        if (!gaps.empty() && gaps.back().coverage == coverage && gaps.back().to == event.at)
            gaps.back().to = next;
        else
            gaps.push_back({event.at, next, coverage});
    }
    cut_by_pictures(image, gaps);
    return gaps;
}

// ---- the fold or gutter in them ----

// Of the columns whose value is above the threshold the longest run; of equal ones the last.
template <class Value>
bool find_run(Gap &gap, int32_t threshold, Value &&value)
{
    int32_t longest = 0;
    for (int32_t x = gap.from; x < gap.to; ++x) {
        if (value(x) <= threshold)
            continue;
        int32_t end = x + 1;
        while (end < gap.to && value(end) >= threshold)
            ++end;
        if (end - x >= longest) {
            longest = end - x;
            gap.runFrom = x;
            gap.runTo = end;
        }
        x = end;
    }
    return longest > 0;
}

constexpr int32_t NARROWEST = 14; // columns of a fold or gutter

// Copies have a thin line in the fold. It is none by itself, and does not part the white on its sides.
void look_for_fold(const CImage &image, int32_t top, int32_t bottom, Gap &gap)
{
    std::vector<uint8_t> column(size_t(image.Height()) / 8 + 8);
    std::vector<int32_t> black;
    for (int32_t x = gap.from; x < gap.to; ++x) {
        ColumnToRow(image.GetBitmapAddress(), x, image.Height(), image.BytesPerLine(), column.data());
        int32_t count = 0;
        for (int32_t i = top / 8; i < bottom / 8; ++i)
            count += std::popcount(column[size_t(i)]);
        black.push_back(count);
    }
    const int32_t threshold = int32_t((bottom - top) * 0.9);
    const auto darkness = [&](int32_t x) { return black[size_t(x - gap.from)]; };
    if (find_run(gap, threshold, darkness) && gap.runTo - gap.runFrom > NARROWEST) {
        gap.kind = 2 * gap.coverage;
        return;
    }
    std::replace_if(
        black.begin(), black.end(), [&](int32_t count) { return count > threshold; }, 0);
    if (find_run(gap, threshold, [&](int32_t x) { return bottom - darkness(x) - top; }) &&
        gap.runTo - gap.runFrom > NARROWEST)
        gap.kind = 2 * gap.coverage + 1;
}

int32_t choose_cut(CImage &image, const std::vector<Gap> &gaps)
{
    constexpr int32_t WORST = 5;
    int32_t best = WORST, widest = NARROWEST, cut = -1;
    for (const Gap &gap : gaps)
        best = std::min(best, gap.kind);
    for (const Gap &gap : gaps) {
        if (gap.kind != best || gap.runTo - gap.runFrom <= widest)
            continue;
        if (best >= 2 * SOME && segment_count(image, {gap.runFrom, 0, gap.runTo, image.Height()}) > 0)
            continue;
        cut = (gap.runFrom + gap.runTo) / 2;
        widest = gap.runTo - gap.runFrom;
    }
    return cut;
}

// ---- which pages have content ----

int32_t find_side(CImage &image, int32_t x)
{
    const int32_t width = image.Width(), height = image.Height();
    const RECT halves[2] = {{0, 0, x, height}, {x, 0, width, height}};
    double all[2] = {}, text[2] = {};
    for (int32_t i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        const RECT &rect = zone.rect;
        const bool picture = is_picture(zone);
        // What touches the edges of a page is mostly the scanner's lid.
        const bool atEdge = rect.top <= 0 || rect.left <= 0 || rect.bottom >= height || rect.right == x;
        if (picture && atEdge && area_of(rect) <= int64_t(width) * height / 4)
            continue;
        if (zone.type == ZONE_TABLE && segment_count(image, rect) < 5)
            continue;
        for (const int half : {0, 1}) {
            RECT common;
            const double area = RIntersectRect(&common, &rect, &halves[half]) ? double(area_of(common)) : 0;
            all[half] += area;
            text[half] += picture ? 0 : area;
        }
    }
    const double page = double(height) * x;
    if (all[0] < 0.15 * page && text[0] < 0.005 * page)
        return BOOK_RIGHT_PAGE;
    return all[1] < 0.1 * page && text[1] < 0.005 * page ? BOOK_LEFT_PAGE : BOOK_BOTH_PAGES;
}

// ---- pages ----

// White, with a piece of the image at one of its sides.
ZOVERR make_page(CImage &image, SIZE size, const RECT &from, bool atRight, HIMG *out)
{
    HIMG made = nullptr;
    if (const ZOVERR code = ImgNew(size.cx, size.cy, image.XRes(), image.YRes(), image.BitsPerPixel(), &made))
        return code;
    std::unique_ptr<CImage> page(CImage::CheckHandle(made));
    if (image.IsPalette())
        page->SetPalette(image.GetPaletteAddress());
    page->SetPaddingValue(image.GetPaddingValue());
    if (image.BitsPerPixel() > 1) { // white where the spread ends
        const BitmapLock lock(page.get());
        if (!lock)
            return failure();
        std::fill_n(lock.bits(), size_t(page->BytesPerLine()) * size_t(page->Height()),
                    uint8_t(page->GetPaddingValue()));
    }
    page->SetInversion(image.GetInversion());
    const int32_t width = from.right - from.left, left = atRight ? size.cx - width : 0;
    const RECT to{left, 0, left + width, from.bottom};
    if (!page->CopyRect(&to, &image, &from, IMG_STRETCH_DELETE))
        return failure();
    *out = page.release()->Handle();
    return ZOV_OK;
}

// In pixels of the image; the spread's own halves when hosts have set nothing.
bool fixed_size(const CImage &image, int32_t x, SIZE &size)
{
    PageSize &wanted = page_size();
    const std::lock_guard lock(wanted.mutex);
    if (wanted.width < 0)
        return false;
    const int32_t xres = std::max(image.XRes(), 1), yres = std::max(image.YRes(), 1);
    if (!wanted.width)
        wanted.width = int32_t((int64_t(std::min(x, image.Width() - x)) * UNITS_PER_INCH + xres / 2) / xres);
    wanted.height = int32_t((int64_t(image.Height()) * UNITS_PER_INCH + yres / 2) / yres);
    size = {int32_t((int64_t(wanted.width) * xres + UNITS_PER_INCH / 2) / UNITS_PER_INCH),
            int32_t((int64_t(wanted.height) * yres + UNITS_PER_INCH / 2) / UNITS_PER_INCH)};
    return true;
}

} // namespace

int32_t ImgResetBookSize(void) { return ImgSetBookSize(0, 0); }

int32_t ImgSetBookSize(int32_t width, int32_t height)
{
    PageSize &size = page_size();
    const std::lock_guard lock(size.mutex);
    size.width = width;
    size.height = height;
    return width;
}

int32_t ImgGetBookSize(int32_t *width, int32_t *height)
{
    PageSize &size = page_size();
    const std::lock_guard lock(size.mutex);
    if (width)
        *width = size.width;
    if (height)
        *height = size.height;
    return size.height;
}

void ColumnToRow(const uint8_t *bits, int32_t x, int32_t height, int32_t bytesPerLine, uint8_t *row)
{
    const uint8_t *byte = bits + x / 8;
    const int shift = 7 - x % 8;
    for (int32_t y = 0; y < height; row += 1) {
        unsigned column = 0;
        for (int bit = 7; bit >= 0 && y < height; --bit, ++y, byte += bytesPerLine)
            column |= (*byte >> shift & 1u) << bit;
        *row = uint8_t(column);
    }
}

BOOKSPLIT CutPages(CImage *image, const ImgClearContext *zones)
{
    if (!image || !zones || zones->events.empty())
        return {-1, BOOK_BOTH_PAGES};
    const int32_t width = image->Width(), first = zones->events.front().at, last = zones->events.back().at;
    int32_t top = image->Height(), bottom = 0;
    for (const ImgClearContext::Event &event : zones->events) {
        top = std::min(top, std::max(zones->zones[size_t(event.zone)].top, 0));
        bottom = std::max(bottom, std::min(zones->zones[size_t(event.zone)].bottom, image->Height()));
    }
    constexpr int32_t BESIDE = 200; // columns
    std::vector<Gap> gaps;
    if (first > 0.4 * width)
        gaps = {{std::max(first - BESIDE, 0), std::min(first, width), FREE}};
    else if (last < 0.6 * width)
        gaps = {{std::max(last, 0), std::min(last + BESIDE, width), FREE}};
    else
        gaps = find_gaps(*image, *zones);
    for (Gap &gap : gaps)
        look_for_fold(*image, top, bottom, gap);
    const int32_t x = choose_cut(*image, gaps);
    return {x, x < 0 ? BOOK_BOTH_PAGES : find_side(*image, x)};
}

ZOVERR DetectBook(HIMG handle, BOOKSPLIT *out)
{
    if (!out)
        return ZOV_NULL_POINTER;
    *out = {-1, BOOK_BOTH_PAGES};
    return with_image(handle, PageUse::READS, [&](CImage &image) -> ZOVERR {
        const int64_t xres = std::max(image.XRes(), 1), yres = std::max(image.YRes(), 1);
        if (image.Width() * yres < image.Height() * xres)
            return ZOV_OK;
        HIMG made = nullptr; // a page of its own: the host's zones stay as they are
        const ZOVERR converted = image.BitsPerPixel() == 1
                                     ? ImgTransform(handle, nullptr, nullptr, 1, &made)
                                     : ImgConvert2BW(handle, IMG_CONV_AUTO, 50, 0, IMG_RESENH_NO, &made);
        if (converted)
            return converted;
        const std::unique_ptr<CImage> page(CImage::CheckHandle(made));
        if (const ZOVERR code = DecompLocateFast(made, 0, nullptr))
            return code == ZOV_IMG_NOTHING_FOUND || code == ZOV_OCR_NO_ZONES ? ZOV_OK : code;
        if (!page->ZoneCount())
            return ZOV_OK;
        ImgClearContext *zones = nullptr;
        if (const ZOVERR code = ImgClear_TextZone_Init(made, 0, &zones))
            return RetImgErrorCode(code);
        const std::unique_ptr<ImgClearContext, ZOVERR (*)(ImgClearContext *)> closing(zones, ImgClear_TextZone_Quit);
        const BitmapLock lock(page.get());
        if (!lock)
            return failure();
        *out = CutPages(page.get(), zones);
        return ZOV_OK;
    });
}

ZOVERR ImgCutInTwo(int32_t x, int32_t side, CImage *image, HIMG *left, HIMG *right)
{
    if (!left || !right)
        return ZOV_NULL_POINTER;
    *left = *right = nullptr;
    if (x == -1)
        return ZOV_OK;
    if (!image || x < 0 || x > image->Width())
        return ZOV_PARAMETER;
    return flat([&]() -> ZOVERR {
        const int32_t width = image->Width(), height = image->Height();
        SIZE size{};
        const bool isFixed = fixed_size(*image, x, size);
        const auto cut = [&](bool isLeft, HIMG *page) -> ZOVERR {
            RECT from = isLeft ? RECT{0, 0, x, height} : RECT{x, 0, width, height};
            if (from.left >= from.right)
                return ZOV_OK; // nothing lies on this side
            if (!isFixed)
                return ImgTransform(image->Handle(), &from, nullptr, 0, page);
            from.left = isLeft ? std::max(x - size.cx, 0) : x;
            from.right = isLeft ? x : std::min(x + size.cx, width);
            from.bottom = std::min(size.cy, height);
            return make_page(*image, size, from, isLeft, page);
        };
        ZOVERR code = side == BOOK_RIGHT_PAGE ? ZOV_OK : cut(true, left);
        if (!code && side != BOOK_LEFT_PAGE)
            code = cut(false, right);
        if (code && *left)
            ImgFree(std::exchange(*left, nullptr));
        return code;
    });
}
