// Whole images to black and white: all of them run through the line converter or its local thresholds.

#include <algorithm>
#include <bit>

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/known_sides.h"
#include "ImgProc/black_white/letter_count.h"
#include "ImgProc/black_white/line_converter.h"
#include "ImgProc/black_white/page_levels.h"
#include "ImgProc/black_white/print_shades.h"
#include "ImgProc/black_white/stronger_print.h"
#include "ImgProc/page_for_reading.h"
#include "ImgProc/turning/other_side.h"
#include "bit_words.h"
#include "imgproc.h"
#include "medians.h"
#include "rects.h"

namespace {

constexpr int SMALL_PRINT = 60; // of its letters side by side are an inch

LineConversion conversion_of(const CImage *image, int mode, int brightness)
{
    LineConversion conversion;
    conversion.size = image->Size();
    conversion.resolution = image->Resolution();
    conversion.depth = image->BitsPerPixel();
    conversion.mode = mode;
    conversion.brightness = brightness;
    conversion.palette = image->GetPaletteAddress();
    return conversion;
}

struct Found {
    bool faintPrint;  // most cells lack the contrast of ordinary print
    bool partlyFaint; // others do not, but may have nothing but dark marks
    std::vector<uint8_t> grounds;
    PaperPattern pattern;
    std::vector<CutCell> palePage; // its cells, if it has pale print
};

Found convert_once(CImage *image, const LineConversion &conversion, CImage *out)
{
    LineConverter converter(conversion);
    {
        const LockedPixels pixels(image);
        for (int y = 0; y < pixels.height; ++y)
            converter.take(pixels.line(y));
    }
    converter.finish(out);
    return {converter.found_faint_print(), converter.found_partly_faint_print(), converter.grounds(),
            converter.pattern(), converter.pale_page()};
}

void convert_on_grounds(CImage *image, LineConversion conversion, std::vector<uint8_t> grounds, CImage *out)
{
    if (grounds.empty())
        return;
    conversion.grounds = std::move(grounds);
    convert_once(image, conversion, out);
}

void convert_faint(CImage *image, LineConversion conversion, int brightness, CImage *out)
{
    conversion.faintPrint = true;
    conversion.brightness = brightness;
    convert_on_grounds(image, conversion, convert_once(image, conversion, out).grounds, out);
}

// What goes with faint print are letters in lines, and so many times as few others.
bool is_print(const Letters &with, const Letters &without)
{
    const int lost = with.inLines - without.inLines, others = with.all - without.all - lost;
    return 25 * lost > with.inLines && 2 * lost > 3 * others;
}

// The stripes of a table, squared paper and the noise of a dark page lack the contrast of print, too. There most letters came
// out at once: a fifth more is noise, while faint print gives many times as many, or nothing but letters.
bool shows_faint_print(CImage *image, const LineConversion &conversion, int brightness, CImage *out)
{
    LetterCount letters(out, SMALL_PRINT);
    const Letters without = letters.on(out, nullptr);
    const auto shows_more = [&](CImage *faint) {
        const Letters with = letters.on(faint, nullptr);
        const bool isMore = 10 * with.inLines > 11 * without.inLines,
                   noNoise = with.all - with.inLines <= without.all - without.inLines;
        return std::pair{2 * with.inLines > 3 * without.inLines || ((isMore || noNoise) && is_print(with, without)),
                         isMore};
    };
    const std::unique_ptr<CImage> faint(check(out->ImageConstructor(0)));
    convert_faint(image, conversion, brightness, faint.get());
    auto [isPrint, mayBePrint] = shows_more(faint.get());
    if (!isPrint && mayBePrint && brightness < conversion.brightness) { // cut that dark, worn letters are in pieces
        const std::unique_ptr<CImage> bolder(check(out->ImageConstructor(0)));
        convert_faint(image, conversion, conversion.brightness, bolder.get());
        isPrint = shows_more(bolder.get()).first;
    }
    if (isPrint)
        check(out->Attach(*faint));
    return isPrint;
}

// Common print has none that are a pixel of the scan wide. `twice`: the page has two for each of these.
bool has_thin_strokes(CImage *page, bool twice)
{
    constexpr int STEP = 8;  // lines
    constexpr int PART = 20; // of the strokes
    const LockedPixels pixels(page);
    const int bytes = (pixels.width + 7) / 8;
    int all = 0, thin = 0;
    for (int y = 0; y < pixels.height; y += STEP) {
        const uint8_t *const line = pixels.line(y);
        uint64_t before = 0, word = load_word(line, bytes);
        for (int at = 0; at < bytes; at += 8) {
            const uint64_t after = at + 8 < bytes ? load_word(line + at + 8, bytes - at - 8) : 0;
            const uint64_t starts = word & ~(word >> 1 | before << 63);
            const uint64_t second = word << 1 | after >> 63, third = word << 2 | after >> 62;
            all += std::popcount(starts);
            thin += std::popcount(starts & ~(twice ? second & third : second));
            before = word;
            word = after;
        }
    }
    return PART * thin > all;
}

// Dashes are none: bolder ones would pass for letters in a line.
std::vector<RECT> find_letters(CImage *page)
{
    std::vector<RECT> letters = LetterCount(page, SMALL_PRINT).boxes_on(page, nullptr);
    std::erase_if(letters, [](const RECT &mark) { return Width(mark) > 2 * Height(mark); });
    return letters;
}

// Whole letters are about as high as each other, small ones beside capitals, too.
bool are_in_pieces(const std::vector<RECT> &letters)
{
    std::vector<int> heights;
    for (const RECT &letter : letters)
        heights.push_back(Height(letter));
    const size_t quarter = heights.size() / 4;
    return !heights.empty() && 4 * value_at(heights, quarter) < 3 * value_at(heights, 3 * quarter);
}

size_t marks_on(CImage *page)
{
    std::vector<RECT> marks;
    check(add_marks(page, nullptr, marks));
    return marks.size();
}

// Print leaves a margin. The words and signs that a paper has all over go on to its edges.
bool go_to_edges(const std::vector<RECT> &letters, const CImage &page)
{
    constexpr int MARGIN = 20, PART = 10; // parts of the page and of the letters
    const int x = page.Width() / MARGIN, y = page.Height() / MARGIN;
    const RECT inner = {x, y, page.Width() - x, page.Height() - y};
    return PART * std::ranges::count_if(letters, [&](const RECT &letter) { return !Contains(inner, letter); }) >
           std::ssize(letters);
}

// The page as it is when the pattern is ground.
std::unique_ptr<CImage> convert_without(const PaperPattern &pattern, CImage *image, LineConversion conversion,
                                        CImage *out)
{
    std::unique_ptr<CImage> clean(check(out->ImageConstructor(0)));
    conversion.palePrint = false;
    convert_on_grounds(image, conversion, pattern.thresholds, clean.get());
    return clean;
}

// Without the pattern there are lines of print. Else what goes to the edges is all that the page has, cut close to its text.
bool has_other_print(CImage *image, const LineConversion &conversion, const PaperPattern &pattern, CImage *out)
{
    constexpr int FEWEST = 12; // letters: a note in pen has some
    const PrintLines print(find_letters(convert_without(pattern, image, conversion, out).get()));
    return print.inLines >= FEWEST && 2 * print.inLines > print.letters;
}

// In a photograph in dim light noise turns black, too. Grainy paper has a few specks more.
bool brings_noise(size_t marksBefore, size_t marksAfter, int letters)
{
    constexpr size_t PERCENT = 165, FOR_A_LETTER = 5;
    return 100 * marksAfter > PERCENT * marksBefore && marksAfter > marksBefore + FOR_A_LETTER * size_t(letters);
}

// Of a stroke hardly wider than a pixel, as faded print has them on a coarse scan, half is paler than the middle between ink
// and paper, and so are the letters that a typewriter struck weakly. They are in pieces then, and nearer to the paper these grow
// together: hardly a letter is missing from the lines, and more of what could be letters stands in them.
bool cut_thin_strokes_whole(CImage *image, LineConversion &conversion, Found &found, CImage *out)
{
    constexpr int LEAST = 80; // percent of the letters in lines: more are missing where they grow into each other
    constexpr int MORE = 110; // percent of the share in lines
    constexpr int DOTS = 3;   // times as many letters: the dots of ruling lines have grown to their size
    if (conversion.brightness >= NEAR_PAPER || !has_thin_strokes(out, 2 * image->Width() <= out->Width()))
        return false;
    std::vector<RECT> letters = find_letters(out);
    if (!are_in_pieces(letters) || (found.pattern.everywhere && go_to_edges(letters, *out) &&
                                    has_other_print(image, conversion, found.pattern, out)))
        return false;
    const PrintLines before(std::move(letters));
    if (MORE * before.inLines >= 100 * before.letters) // there can be no more
        return false;
    LineConversion bolder = conversion;
    bolder.brightness = NEAR_PAPER;
    const std::unique_ptr<CImage> whole(check(out->ImageConstructor(0)));
    Found again = convert_once(image, bolder, whole.get());
    const PrintLines after(find_letters(whole.get()));
    if (100 * after.inLines < LEAST * before.inLines || after.letters > DOTS * before.letters ||
        int64_t{100} * after.inLines * before.letters <= int64_t{MORE} * before.inLines * after.letters ||
        brings_noise(marks_on(out), marks_on(whole.get()), after.letters))
        return false;
    conversion = std::move(bolder);
    found = std::move(again);
    check(out->Attach(*whole));
    return true;
}

// Beside the strokes of a pen, a stamp or the scanner's black border, print that is faint all over the page would vanish.
// Without it there are hardly any letters: where a page has others, what is faint may be a pattern.
bool is_lost_beside_dark_marks(CImage *image, const LineConversion &conversion, int brightness, bool patterned,
                               CImage *out)
{
    LetterCount letters(out, SMALL_PRINT);
    const std::unique_ptr<CImage> faint(check(out->ImageConstructor(0)));
    convert_faint(image, conversion, brightness, faint.get());
    const Letters without = letters.on(out, nullptr), with = letters.on(faint.get(), nullptr);
    if (with.inLines <= 2 * without.inLines || !is_print(with, without) ||
        (patterned && go_to_edges(letters.boxes_on(faint.get(), nullptr), *faint)))
        return false;
    check(out->Attach(*faint));
    return true;
}

// Letters that a typewriter struck weakly: most of their line stays. Of a line in a pale colour all go.
int count_among_others(const PrintLines &print, const std::vector<RECT> &lost)
{
    int count = 0;
    for (const PrintLines::Line &line : print.lines) {
        const auto here =
            int(std::ranges::count_if(lost, [&](const RECT &letter) { return Contains(line.rect, letter); }));
        count += 2 * here < line.letters ? here : 0;
    }
    return count;
}

// Answers whether the greys of the page show a pattern that is no print.
bool clear_pattern(CImage *image, const LineConversion &conversion, const PaperPattern &pattern, bool thinStrokes,
                   CImage *out)
{
    constexpr int WEAK = 10;   // part of the letters, at least
    constexpr int PIECES = 12; // likewise: more than that of them fall to pieces where they are weak on grainy paper
    if (pattern.thresholds.empty() || (!pattern.even && PageLevels(image).has_photograph()))
        return false;
    const std::unique_ptr<CImage> clean = convert_without(pattern, image, conversion, out);
    // A pattern hides letters. Print in one shade looks like one, but nearly all that goes with it are letters in lines; other
    // letters only lose ink.
    LetterCount letters(out, SMALL_PRINT);
    const PrintLines with(letters.boxes_on(out, nullptr));
    const Letters stay = letters.on(clean.get(), nullptr);
    // Letters that the pattern hid are no pieces: they come into lines.
    const int pieces = (stay.all - stay.inLines) - (with.letters - with.inLines);
    if (PIECES * pieces > with.letters && 3 * stay.inLines >= 2 * with.inLines && stay.inLines <= with.inLines)
        return false;
    const std::vector<RECT> gone = letters.boxes_on_but_not_on(out, clean.get());
    const PrintLines lost(gone);
    const int more = with.inLines - stay.inLines, single = std::min(more, lost.letters);
    if (more > 0 && 25 * lost.inLines > with.inLines && 2 * lost.inLines > lost.letters)
        return false;
    // Single letters are many where a typewriter strikes weakly: its strokes are thin then. Else they are pale print on a
    // pattern all over the paper, and stay, too.
    if (8 * single > with.inLines && 2 * single > lost.letters)
        return pattern.everywhere && !thinStrokes && WEAK * count_among_others(with, gone) <= with.inLines;
    check(out->Attach(*clean));
    return true;
}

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
PaleSides look_at_both_sides(CImage *image, LineConversion conversion, const Found &found, CImage *cut)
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

enum class OtherSide { None, Hidden, Cleared }; // what became of its print

// Where there are photographs, they are what is pale.
OtherSide clear_other_side(CImage *image, LineConversion conversion, const Found &found, CImage *out)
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

// What may lie on it beside its print: nothing, tints whose dots were taken out, a pattern, or what shows through, too.
enum class Ground { Plain, Tinted, Patterned, Thin };

// Where dots of tints were taken out, pale print looks like a pattern, but never all over the page.
bool may_have(const PaperPattern &pattern, Ground ground)
{
    return ground == Ground::Tinted ? pattern.even && pattern.everywhere : ground != Ground::Plain;
}

// What the layout and the letters are read from, `isRead`, is looked at for faint print and thin strokes that were lost.
PageLook convert(CImage *image, LineConversion conversion, int faintBrightness, CImage *out,
                 Ground ground = Ground::Thin, bool isRead = false)
{
    Found found = convert_once(image, conversion, out);
    // Where all print is faint, it is cut once more anyway, and so that white stays between the columns.
    const bool thinStrokes = isRead && !found.faintPrint && cut_thin_strokes_whole(image, conversion, found, out);
    const OtherSide otherSide =
        ground == Ground::Thin ? clear_other_side(image, conversion, found, out) : OtherSide::None;
    if (otherSide != OtherSide::None)
        return {.patterned = otherSide == OtherSide::Cleared, .thinStrokes = thinStrokes};
    if (isRead && found.partlyFaint &&
        is_lost_beside_dark_marks(image, conversion, faintBrightness, found.pattern.everywhere, out))
        return {.faint = true, .thinStrokes = thinStrokes};
    if (may_have(found.pattern, ground) && clear_pattern(image, conversion, found.pattern, thinStrokes, out))
        return {.patterned = true, .thinStrokes = thinStrokes};
    if (found.faintPrint && shows_faint_print(image, conversion, faintBrightness, out))
        return {.faint = true, .thinStrokes = thinStrokes};
    convert_on_grounds(image, conversion, std::move(found.grounds), out);
    return {.thinStrokes = thinStrokes};
}

// An image that could not be filled is left empty.
template <class Work>
ZOVERR fill_image(CImage *out, Work work)
{
    const ZOVERR code = status_of(work);
    if (code != ZOV_OK) {
        out->Free();
        RetImgErrorCode(code);
    }
    return code;
}

ZOVERR convert_for_reading(CImage *image, int brightness, int faintBrightness, int32_t enhancement, CImage *out,
                           PageLook &look, Ground ground)
{
    return fill_image(out, [&] {
        LineConversion conversion = conversion_of(image, IMG_CONV_AUTO, brightness);
        conversion.enhancement = enhancement;
        conversion.palePrint = true;
        look = convert(image, conversion, faintBrightness, out, ground,
                       ground == Ground::Thin || ground == Ground::Tinted);
    });
}

int global_threshold(CImage *image)
{
    uint16_t threshold = 0;
    check(ImageCutGlobal(nullptr, image, &threshold, nullptr));
    return threshold;
}

} // namespace

ZOVERR ImgConvert2BW(CImage *image, int32_t mode, uint16_t brightness, uint16_t threshold, int32_t enhancement,
                     CImage *out)
{
    const int depth = image->BitsPerPixel();
    if (depth != 4 && depth != 8 && depth != 24)
        return RetImgErrorCode(ZOV_IMG_DEPTH);
    if (mode != IMG_CONV_AUTO && mode != IMG_CONV_SET && mode != IMG_CONV_GLOBAL && mode != IMG_CONV_AUTO_UPPER &&
        mode != IMG_CONV_AUTO_LOWER && mode != IMG_CONV_AUTO_HINT)
        return RetImgErrorCode(ZOV_PARAMETER);
    return fill_image(out, [&] {
        LineConversion conversion =
            conversion_of(image, mode == IMG_CONV_SET ? IMG_CONV_SET : IMG_CONV_AUTO, brightness);
        conversion.threshold = threshold;
        conversion.enhancement = enhancement;
        conversion.palePrint = mode == IMG_CONV_AUTO || mode == IMG_CONV_AUTO_HINT;
        if (mode == IMG_CONV_GLOBAL) {
            conversion.mode = IMG_CONV_SET;
            conversion.threshold = global_threshold(image);
        } else if (mode == IMG_CONV_AUTO_HINT) {
            conversion.hint = global_threshold(image);
        } else if (mode == IMG_CONV_AUTO_UPPER) {
            conversion.flags = CONV_REFINE_UPPER;
        } else if (mode == IMG_CONV_AUTO_LOWER) {
            conversion.flags = CONV_REFINE_LOWER;
        }
        convert(image, conversion, brightness, out);
    });
}

ZOVERR convert_and_judge(CImage *page, uint16_t brightness, int32_t enhancement, CImage *out, PageLook &look,
                         bool isTinted)
{
    return convert_for_reading(page, brightness, brightness * 4 / 5, enhancement, out, look,
                               isTinted ? Ground::Tinted : Ground::Thin);
}

ZOVERR convert_part(CImage *part, uint16_t brightness, int32_t enhancement, CImage *out)
{
    PageLook look;
    return convert_for_reading(part, brightness, brightness, enhancement, out, look, Ground::Plain);
}

ZOVERR convert_negative(CImage *negative, uint16_t brightness, int32_t enhancement, CImage *out)
{
    PageLook look;
    return convert_for_reading(negative, brightness, brightness, enhancement, out, look, Ground::Patterned);
}

ZOVERR convert_faint_part(CImage *part, int32_t enhancement, CImage *out)
{
    return fill_image(out, [&] {
        LineConversion conversion = conversion_of(part, IMG_CONV_AUTO, NEAR_PAPER);
        conversion.enhancement = enhancement;
        convert_faint(part, conversion, NEAR_PAPER, out);
    });
}

int32_t ImageCutAuto(CImage *out, CImage *image, uint16_t brightness)
{
    return ZOV_OK == fill_image(out, [&] {
               const std::unique_ptr<CImage> result(check(out->ImageConstructor(0)));
               LineConversion conversion = conversion_of(image, IMG_CONV_AUTO, brightness);
               conversion.palePrint = true;
               convert(image, conversion, brightness, result.get());
               check(result->CopyZones(image, 1));
               check(out->Attach(*result));
           });
}

int32_t ImageCutT(CImage *image)
{
    return success_of([&] {
        if (image->BitsPerPixel() != 8 || image->IsPalette())
            throw ZOV_IMG_DEPTH;
        const LockedPixels pixels(image);
        LocalThresholds cutter(pixels.width, {}, [&](int y, const LocalThresholds::CutLine &cut) {
            uint8_t *line = pixels.line(y);
            for (int x = 0; x < pixels.width; ++x)
                line[x] = std::min(line[x], cut.thresholds[x / 8]);
        });
        for (int y = 0; y < pixels.height; ++y)
            cutter.take(pixels.line(y));
        cutter.finish();
    });
}

void ImgSetAutoThresholdMode(int32_t mode) { LocalThresholds::follow_neighbours(mode == 0); }
