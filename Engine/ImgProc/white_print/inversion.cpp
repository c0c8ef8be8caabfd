// White print on black: finding it and turning it over.
//
// An area counts as inverted when it is mostly black and shows more letters in lines once it is inverted. A dark
// photograph has none before and after, and the specks of a picture on a black page hardly stand in lines. The test runs
// on the black-and-white image, the inversion on the image itself.
//
// White print on a ground that runs from light to dark leaves no black area. A page that has hardly any paper is made
// black and white a second time, inverted, and the print that shows more lines wins.

#include <algorithm>
#include <numeric>
#include <vector>

#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "IMG/shared_bitmap.h"
#include "ImgProc/black_white/letter_count.h"
#include "ImgProc/black_white/line_levels.h"
#include "ImgProc/page_for_reading.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

// Less than a quarter of the area is nearly as light as its lightest pixels, which are white letters then.
bool has_little_paper(CImage *image, const RECT &area)
{
    constexpr int LINE_STEP = 16, FEW = 500; // one pixel in so many may be a bright speck
    const LevelCounts levels = levels_in(image, area, LINE_STEP);
    const auto from = [&](int level) { return std::accumulate(levels.begin() + level, levels.end(), uint64_t{0}); };
    int white = 255;
    while (white > 0 && FEW * from(white) < from(0))
        --white;
    return 4 * from(white * 17 / 20) < from(0);
}

// Less than half of the area is of one shade: the titles on a photograph are found by themselves.
bool is_photograph(CImage *image, const RECT &area)
{
    constexpr int LINE_STEP = 16, EVEN = 24; // levels of a shade
    if (image->BitsPerPixel() < 8)
        return false;
    const LevelCounts levels = levels_in(image, area, LINE_STEP);
    const auto count = [&](int from, int to) {
        return std::accumulate(levels.begin() + from, levels.begin() + to, uint64_t{0});
    };
    uint64_t most = 0;
    for (int level = 0; level + EVEN <= 256; ++level)
        most = std::max(most, count(level, level + EVEN));
    return 2 * most < count(0, 256);
}

bool has_white_print_on_shades(CImage *image, const RECT &area, CImage *bin, const RECT &binArea)
{
    constexpr int FEWEST = 12; // letters: the specks of a picture make a short line or two
    if (image->BitsPerPixel() < 8 || !has_little_paper(image, area))
        return false;
    const std::unique_ptr<CImage> copy(check(ImageNew())), cut(check(ImageNew()));
    check(copy->GetImageArea(image, &area, nullptr, IMG_STRETCH_DELETE));
    check(copy->InvertRect(nullptr));
    check_code(convert_negative(copy.get(), 50, IMG_RESENH_NO, cut.get()));
    return LetterCount(cut.get()).on(cut.get(), nullptr).inLines >=
           std::max(FEWEST, 2 * LetterCount(bin).on(bin, &binArea).inLines);
}

// A rectangle of an image in the coordinates of its black-and-white image.
RECT to_bin(const CImage *image, const CImage *bin, const RECT &rect)
{
    return {image->Or2Bn(rect.left), image->Or2Bn(rect.top), std::min(image->Or2Bn(rect.right), bin->Width()),
            std::min(image->Or2Bn(rect.bottom), bin->Height())};
}

// Hosts may set zones that reach past the page. An empty rectangle when nothing is left.
RECT on_page(const CImage *page, const RECT &zone)
{
    const RECT whole = page->Bounds();
    RECT area;
    return RIntersectRect(&area, &zone, &whole) ? area : RECT{};
}

// A page of white print, whose black print may be some panels. On a poster with dark bars or a dark desk around it there is as much
// of both, and the white one is found by itself.
bool is_white_print(CImage *bin, const RECT &area)
{
    LetterCount letters(bin);
    const Letters black = letters.on(bin, &area), white = letters.on_inverted(bin, &area);
    return white > black && white.inLines >= 2 * black.inLines;
}

// The part of a dark area whose outer lines have so much of its ground: a slide is printed with a white margin around it.
RECT dark_ground_of(const BitmapView &pixels, const RECT &area, int percent = 50)
{
    const auto is_dark = [&](const RECT &line) { return 100 * black_pixels(pixels, line) > percent * Area(line); };
    RECT ground = area;
    while (Height(ground) > 1 && !is_dark({area.left, ground.top, area.right, ground.top + 1}))
        ++ground.top;
    while (Height(ground) > 1 && !is_dark({area.left, ground.bottom - 1, area.right, ground.bottom}))
        --ground.bottom;
    while (Width(ground) > 1 && !is_dark({ground.left, ground.top, ground.left + 1, ground.bottom}))
        ++ground.left;
    while (Width(ground) > 1 && !is_dark({ground.right - 1, ground.top, ground.right, ground.bottom}))
        --ground.right;
    return ground;
}

// A slide that lies crooked ends in some lines before others. A picture at its edge reaches further in.
bool lies_straight(const BitmapView &pixels, const RECT &ground, int resolution)
{
    constexpr int NEARLY_ALL = 75, SHARP = 200, PICTURE = 4; // per cent; parts of an inch
    const RECT dark = dark_ground_of(pixels, ground, NEARLY_ALL);
    return Contains(Widened(dark, resolution / SHARP), ground) ||
           !Contains(Widened(dark, resolution / PICTURE), ground);
}

// Such as a footer on the margin of a slide, which is black on white already.
bool has_print_around(CImage *bin, const RECT &ground, const RECT &area)
{
    LetterCount letters(bin);
    return std::ranges::any_of(Rim(ground, area),
                               [&](const RECT &side) { return !Empty(side) && letters.on(bin, &side).inLines > 0; });
}

// Neighbouring text zones with the same number belong together.
int group_end(const CImage *bin, int first)
{
    constexpr std::string_view TEXT_TYPES = "h1HFcC0t";
    auto isText = [&](int i) { return TEXT_TYPES.find(bin->Zone(i).type) != TEXT_TYPES.npos; };
    int end = first;
    while (end < bin->ZoneCount() && isText(end) && bin->Zone(end).seq == bin->Zone(first).seq)
        ++end;
    return end;
}

bool is_group_inverted(CImage *bin, const BitmapView &pixels, int first, int end)
{
    int64_t black = 0, area = 0, sides = 0, length = 0;
    std::vector<RECT> rects;
    for (int i = first; i < end; ++i) {
        const RECT rect = on_page(bin, bin->Zone(i).rect);
        if (rect.right == 0)
            continue;
        rects.push_back(rect);
        black += black_pixels(pixels, rect);
        area += RectArea(&rect);
        sides += black_sides(pixels, rect);
        length += 2 * (rect.right - rect.left + rect.bottom - rect.top);
    }
    if (2 * black <= area || 2 * sides <= length)
        return false;
    LetterCount letters(bin);
    Letters plain, inverted;
    for (const RECT &rect : rects) {
        plain += letters.on(bin, &rect);
        inverted += letters.on_inverted(bin, &rect);
    }
    return inverted > plain;
}

} // namespace

int32_t ImageInvert(CImage *image, const RECT *rect)
{
    return success_of([&] {
        check(own_pixels(*image));
        check(image->InvertRect(rect));
        CImage *bin = image->GetBin();
        if (!bin)
            return;
        const RECT area = to_bin(image, bin, rect ? *rect : image->Bounds());
        check(bin->InvertRect(&area));
        keep_twin(*image);
    });
}

int32_t IsAreaInverted(CImage *image, const RECT *rect)
{
    bool inverted = false;
    success_of([&] {
        LetterCount letters(image);
        const Letters plain = letters.on(image, rect);
        inverted = letters.on_inverted(image, rect) > plain;
    });
    return inverted;
}

int32_t ImageAutoInvert(CImage *image, const RECT *rect)
{
    return success_of([&] {
        CImage *bin = check(GetBinImg(image, BIN_ENHANCED));
        const RECT area = to_bin(image, bin, rect ? *rect : image->Bounds());
        check(bin->RectValidate(&area));
        const bool isBlack = 2 * black_pixels(LockedPixels(bin), area) > RectArea(&area);
        const RECT part = rect ? *rect : image->Bounds();
        if (isBlack ? !is_white_print(bin, area) || is_photograph(image, part)
                    : !has_white_print_on_shades(image, part, bin, area))
            return;
        if (image->GetBin() && image->GetBin()->GetLockCounter())
            throw ZOV_IMG_LOCKED;
        RECT turned = part;
        if (const RECT ground = isBlack ? dark_ground_of(LockedPixels(bin), area) : area;
            has_print_around(bin, ground, area) && lies_straight(LockedPixels(bin), ground, bin->YRes()))
            turned = {image->Bn2Or(ground.left), image->Bn2Or(ground.top), image->Bn2Or(ground.right),
                      image->Bn2Or(ground.bottom)};
        delete image->DetachBin();
        check(ImageInvert(image, rect));
        for (const RECT &side : Rim(turned, part))
            if (std::min(Width(side), Height(side)) > 1) // else it comes from rounding
                check(ImageInvert(image, &side));
    });
}

ZOVERR ImageAutoInvertZones(HIMG handle)
{
    return status_of([&] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage *image = check(turn.image());
        CImage *bin = check(GetBinImg(image, BIN_ENHANCED));
        for (int first = 0; first < bin->ZoneCount(); ++first) {
            const int end = group_end(bin, first);
            if (end == first || !is_group_inverted(bin, LockedPixels(bin), first, end))
                continue;
            for (int i = first; i < end; ++i)
                if (const RECT rect = on_page(image, image->Zone(i).rect); rect.right > 0)
                    check(ImageInvert(image, &rect));
        }
    });
}

// The tables are part of the library's constant data; hosts may still ask for them.
void ImgInitBitCount(void) {}
