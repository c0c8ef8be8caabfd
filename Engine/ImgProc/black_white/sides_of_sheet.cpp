// Which print is pale because it lies on the other side is found out once for a page (known_sides.h), by its letters
// (turning/other_side.h). Then the page is cut so dark that they go, except where that would cost more than it brings.
#include "ImgProc/black_white/sides_of_sheet.h"

#include <algorithm>
#include <functional>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/known_sides.h"
#include "ImgProc/black_white/page_levels.h"
#include "ImgProc/black_white/print_lines.h"
#include "ImgProc/black_white/stronger_print.h"
#include "ImgProc/page_for_reading.h"
#include "medians.h"
#include "rects.h"

namespace {

size_t count_left(const std::vector<RECT> &letters, CImage *page)
{
    constexpr int LEFT = 150; // part of a letter's box, a third of which is ink
    const LockedPixels now(page);
    return size_t(std::ranges::count_if(
        letters, [&](const RECT &letter) { return LEFT * black_pixels(now, letter) > Area(letter); }));
}

// A few large letters may stay: they are cleared one by one.
bool are_gone(const std::vector<RECT> &letters, CImage *page)
{
    constexpr int LARGE = 20; // part of the letters
    return LARGE * count_left(letters, page) <= letters.size();
}

// Specks would pass for weak letters.
std::vector<RECT> letters_in_lines(CImage *page)
{
    std::vector<RECT> letters = find_letters(page);
    const PrintLines print(letters);
    std::erase_if(letters, [&](const RECT &letter) {
        return std::ranges::none_of(print.lines, [&](const auto &line) { return Contains(line.rect, letter); });
    });
    return letters;
}

using CutInk = std::function<CImage *(double)>; // makes the page with what is below a share of the paper's level

// A typewriter strikes some letters weakly: cut so dark that the others keep half of their ink, these have hardly any. Print that
// is pale all over loses as much everywhere.
bool are_partly_weak(const std::vector<RECT> &letters, CImage *page, const CutInk &cut_ink)
{
    constexpr int HALF = 50, PART = 10; // percent of a letter's ink, and part of the letters
    const LockedPixels whole(page);
    for (double share = PALE_PRINT; share < 1 && !letters.empty(); share += 0.05) {
        const LockedPixels ink(cut_ink(share));
        std::vector<int> kept;
        for (const RECT &letter : letters)
            kept.push_back(int(100 * black_pixels(ink, letter) / black_pixels(whole, letter)));
        const int ofDark = value_at(kept, 3 * kept.size() / 4);
        if (ofDark >= HALF)
            return PART * std::ranges::count_if(kept, [=](int part) { return 2 * part < ofDark; }) > std::ssize(kept);
    }
    return false;
}

// Zones are searched for pale print, and show what stands among their letters.
bool come_out_among(const std::vector<RECT> &letters, std::vector<RECT> otherLetters, const CutInk &cut_ink)
{
    constexpr double PALEST = 0.9; // print, as a share of the paper's level
    RECT text{};
    for (const RECT &letter : letters)
        text = Hull(text, letter);
    const size_t all = otherLetters.size();
    std::erase_if(otherLetters, [&](const RECT &letter) { return !Overlap(text, letter); });
    return 2 * count_left(otherLetters, cut_ink(PALEST)) > all;
}

// A darker cut breaks weak letters. Other print only gets cleaner by it, even where nothing of the other side comes out.
bool may_stay(const std::vector<RECT> &otherLetters, CImage *page, const CutInk &cut_ink)
{
    if (!are_gone(otherLetters, page))
        return false;
    const std::vector<RECT> letters = letters_in_lines(page);
    return are_partly_weak(letters, page, cut_ink) && !come_out_among(letters, otherLetters, cut_ink);
}

std::vector<RECT> in_size(std::vector<RECT> places, SIZE from, SIZE to)
{
    const auto first = [](int at, int was, int is) { return int32_t(int64_t(at) * is / was); };
    const auto end = [](int at, int was, int is) { return int32_t((int64_t(at) * is + was - 1) / was); };
    for (RECT &r : places)
        r = {first(r.left, from.cx, to.cx), first(r.top, from.cy, to.cy), end(r.right, from.cx, to.cx),
             end(r.bottom, from.cy, to.cy)};
    return places;
}

// What shows through the paper is far paler than ink, but pale print of this side may be hardly darker.
// `cut` is the page in black and white; only where print is faint may some be missing.
PaleSides look_at_both_sides(CImage *image, LineConversion conversion, const FoundOnPage &found, CImage *cut)
{
    constexpr int HALFWAY = 50; // from ink to paper: soft letters stay apart
    conversion.palePrint = false;
    const std::unique_ptr<CImage> ink(check(ImageNew()));
    const std::vector<CutCell> &cells = found.palePage;
    const auto cut_ink = [&](double share) {
        convert_on_grounds(image, conversion, thresholds_at(share, cells), ink.get());
        return ink.get();
    };
    cut_ink(PALE_PRINT);
    if (!found.faintPrint && !found.partlyFaint && !may_show_other_side(*cut, *ink))
        return {};
    const SIZE size = cut->Size();
    const std::unique_ptr<CImage> stronger = with_stronger_print(*image, cells, size.cx);
    const auto cut_at = [&](int brightness) {
        std::unique_ptr<CImage> print(check(ImageNew()));
        convert_faint(stronger.get(), conversion_of(stronger.get(), IMG_CONV_AUTO, brightness), brightness,
                      print.get());
        return print;
    };
    const std::unique_ptr<CImage> print = cut_at(HALFWAY);
    const SIZE small = stronger->Size();
    CImage smallInk;
    check(smallInk.GetImageArea(ink.get(), nullptr, &small, IMG_STRETCH_OR));
    PrintOfSides sides = print_of_sides(*print, smallInk, [&] { return cut_at(NEAR_PAPER); });
    if (sides.otherLetters.empty())
        return {};
    const std::vector<RECT> otherLetters = in_size(sides.otherLetters, small, size);
    const bool mayStay = may_stay(otherLetters, cut, cut_ink);
    double share = 0.8;
    do {
        cut_ink(share);
        share -= 0.05;
    } while (share > PALE_PRINT && !are_gone(otherLetters, ink.get()));
    // Large letters are a little darker than the last cut.
    return {share, small, std::move(sides), mayStay};
}

} // namespace

OtherSide clear_other_side(CImage *image, LineConversion conversion, const FoundOnPage &found, CImage *out)
{
    if (found.palePage.empty() || PageLevels(image).has_photograph())
        return OtherSide::None;
    const auto sides = known_sides(*image, [&] { return look_at_both_sides(image, conversion, found, out); });
    if (!sides->ink)
        return OtherSide::None;
    const std::vector<RECT> otherLetters = in_size(sides->print.otherLetters, sides->size, out->Size());
    if (sides->mayStay && are_gone(otherLetters, out))
        return OtherSide::Hidden;
    conversion.palePrint = false;
    const std::unique_ptr<CImage> ink(check(out->ImageConstructor(0)));
    convert_on_grounds(image, conversion, thresholds_at(sides->ink, found.palePage), ink.get());
    for (const RECT &letter : otherLetters)
        check(ink->ClearRect(&letter));
    for (const RECT &line : in_size(sides->print.ownLines, sides->size, out->Size()))
        check(ink->CopyRect(&line, out, &line, IMG_STRETCH_DELETE));
    check(out->Attach(*ink));
    return OtherSide::Cleared;
}
