// Whole images to black and white: all of them run through the line converter or its local thresholds.

#include <algorithm>
#include <bit>

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/letter_count.h"
#include "ImgProc/black_white/line_converter.h"
#include "ImgProc/black_white/page_levels.h"
#include "ImgProc/black_white/print_shades.h"
#include "ImgProc/black_white/sides_of_sheet.h"
#include "ImgProc/black_white/whole_pages.h"
#include "ImgProc/cleaning/morphology.h"
#include "ImgProc/page_for_reading.h"
#include "bit_words.h"
#include "imgproc.h"
#include "medians.h"
#include "rects.h"

namespace {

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
bool cut_thin_strokes_whole(CImage *image, LineConversion &conversion, FoundOnPage &found, CImage *out)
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
    FoundOnPage again = convert_once(image, bolder, whole.get());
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

// The grain of a noisy scan is as pale and as even as a pattern, but hardly any of it comes out black beside the letters.
bool is_grain(CImage *page, CImage *withoutPattern)
{
    constexpr int RIM = 3;     // pixels by which letters may be bolder
    constexpr int PART = 2000; // of the page; squares and waves cover twenty times as much
    const std::unique_ptr<CImage> letters(check(page->ImageConstructor(0)));
    check(letters->GetImageArea(withoutPattern, nullptr, nullptr, IMG_STRETCH_DELETE));
    const LockedPixels all(page), known(letters.get());
    for (int i = 0; i < RIM; ++i)
        dilate(known, Neighbours::Eight);
    int64_t beside = 0;
    for (int y = 0; y < all.height; ++y)
        for (int i = 0; i < all.width / 8; ++i)
            beside += std::popcount(uint8_t(all.line(y)[i] & ~known.line(y)[i]));
    return PART * beside < int64_t{all.width} * all.height;
}

// Of most letters, in pixels of the page; its black-and-white image may be larger.
int letter_height(const CImage *page, CImage *cut)
{
    std::vector<int> heights;
    for (const RECT &letter : LetterCount(cut, SMALL_PRINT).boxes_on(cut, nullptr))
        heights.push_back(Height(letter));
    return int(int64_t{median(std::move(heights))} * page->Width() / cut->Width());
}

// Answers whether the greys of the page show a pattern that is no print.
bool clear_pattern(CImage *image, const LineConversion &conversion, const FoundOnPage &found, bool thinStrokes,
                   CImage *out)
{
    constexpr double PALEST_PATTERN = 0.8; // of the paper's level
    constexpr int FINE_LETTERS = 12;       // pixels high
    constexpr int WEAK = 10;               // part of the letters, at least
    constexpr int PIECES = 12; // likewise: more than that of them fall to pieces where they are weak on grainy paper
    const PaperPattern &pattern = found.pattern;
    if (pattern.thresholds.empty() || (!pattern.even && PageLevels(image).has_photograph()))
        return false;
    const std::unique_ptr<CImage> clean = convert_without(pattern, image, conversion, out);
    // Grain is better left out, but accents and points of small letters are a pixel or two, which only greys show. Pale words all
    // over the paper are missing, too, and so may darker squares be.
    const bool needsGreys = !pattern.everywhere || letter_height(image, clean.get()) < FINE_LETTERS;
    if (needsGreys && !found.faintPrint && pattern.shade > PALEST_PATTERN && is_grain(out, clean.get()))
        return false;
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
    FoundOnPage found = convert_once(image, conversion, out);
    // Where all print is faint, it is cut once more anyway, and so that white stays between the columns.
    const bool thinStrokes = isRead && !found.faintPrint && cut_thin_strokes_whole(image, conversion, found, out);
    const OtherSide otherSide =
        ground == Ground::Thin ? clear_other_side(image, conversion, found, out) : OtherSide::None;
    if (otherSide != OtherSide::None)
        return {.patterned = otherSide == OtherSide::Cleared, .thinStrokes = thinStrokes};
    if (isRead && found.partlyFaint &&
        is_lost_beside_dark_marks(image, conversion, faintBrightness, found.pattern.everywhere, out))
        return {.faint = true, .thinStrokes = thinStrokes};
    if (may_have(found.pattern, ground) && clear_pattern(image, conversion, found, thinStrokes, out))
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
