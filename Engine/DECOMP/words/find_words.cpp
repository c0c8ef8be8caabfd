// Words of a rectangle. Components are collected once; when the first grouping finds typewriter text, a second one
// with the pitch known cuts where a letter is missing.
#include <span>

#include "DECOMP/words/letter_text.h"
#include "DECOMP/words/words.h"
#include "Ground/guard.h"
#include "Ground/hand_out.h"
#include "IMG/registry.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "medians.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

constexpr int SPECK = 5; // pixels

void check(int32_t done)
{
    if (!done) {
        const ZOVERR code = GetImgErrorCode();
        throw code ? code : ZOV_NO_MEMORY;
    }
}

// A ruling line close beside the text, of which the area's edge cuts off a sliver. It made the word at its height reach into the
// lines above and below.
bool goes_on_outside(CImage &image, const RECT &area, const RECT &box)
{
    const int x = box.right == area.right ? area.right : box.left == area.left ? area.left - 1 : -1;
    if (Width(box) >= SPECK || x < 0 || x >= image.Width())
        return false;
    int count = 0;
    for (int y = box.top; y < box.bottom; ++y)
        count += image.GetPixel(x, y);
    return 2 * count > Height(box);
}

bool is_component(const RECT &box) { return Width(box) > 1 || Height(box) > 1; }

// Answers the number of all components, specks included.
int collect_letters(CImage &image, const RECT &area, LetterText &text)
{
    struct Found {
        CImage &image;
        const RECT &area;
        LetterText *text;
        int all;
    } found = {image, area, &text, 0};
    check(ImageSegmentation(
        &image, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            auto &to = *static_cast<Found *>(user);
            const int w = Width(*box), h = Height(*box);
            to.all += is_component(*box);
            if (w < SPECK && h < SPECK)
                to.text->specks.push_back(*box);
            else if (!goes_on_outside(to.image, to.area, *box))
                to.text->letters.push_back({*box});
            return 1;
        },
        &found));
    std::stable_sort(text.letters.begin(), text.letters.end(), [](const Letter &a, const Letter &b) {
        return a.rect.bottom != b.rect.bottom ? a.rect.bottom < b.rect.bottom : a.rect.top < b.rect.top;
    });
    std::stable_sort(text.specks.begin(), text.specks.end(),
                     [](const RECT &a, const RECT &b) { return a.bottom < b.bottom; });
    return found.all;
}

void mark_border_pictures(LetterText &text)
{
    const int x = text.xres / 10, y = text.yres / 10;
    for (Letter &letter : text.letters) {
        const RECT &r = letter.rect;
        if ((Height(r) > text.xres / 2 || Width(r) > text.yres / 4) &&
            (r.left < x || r.top < y || r.right > text.pageWidth - x || r.bottom > text.pageHeight - y))
            letter.state = AT_BORDER;
    }
}

// Where letters touch, the gaps between them still show in the ink of each column: the distance between the middles of
// gaps, 0 when it does not repeat.
int pitch_of_columns(CImage &image, const RECT &area)
{
    const int yres = image.YRes(), width = Width(area);
    if (Height(area) < yres / 4)
        return 0;
    const RECT band = {area.left, area.top, area.right, std::min(area.bottom, area.top + 2 * yres)};
    std::vector<uint16_t> ink(size_t(width) + 1);
    check_code(ImageRowHist(&image, &band, ink.data()));
    ink.pop_back();
    int64_t sum = 0;
    for (int count : ink)
        sum += count;
    const int mean = int(sum / width);

    int histogram[128] = {}, distances = 0, before = 0;
    bool valley = true;
    int least = mean + 1, first = 0, last = 0;
    for (int x = 0; x < width; ++x) {
        const int count = ink[size_t(x)];
        if (!valley) {
            if (count >= mean / 2)
                continue;
            valley = true;
            least = mean + 1;
        }
        if (count > mean) {
            if (least <= mean) {
                const int cut = (first + last) / 2;
                ++histogram[std::clamp(cut - before, 0, 127)];
                ++distances;
                before = cut;
            }
            valley = false;
        } else if (count < least) {
            least = count;
            first = last = x;
        } else if (count == least) {
            last = x;
        }
    }
    const int pitch = int(std::max_element(histogram, histogram + 128) - histogram);
    if (distances < 8 || pitch < std::max(1, image.XRes() / 25) || pitch >= 126)
        return 0;
    int best = 0;
    for (int from = 0; from + 5 <= 128; ++from) {
        int five = 0;
        for (int i = from; i < from + 5; ++i)
            five += histogram[i];
        best = std::max(best, five);
    }
    return 100 * best >= 46 * distances ? pitch : 0;
}

// Underlined words whose letters touch the line are one component, too wide for a letter. A stroke crosses the row at half
// their height in one place, letters do in many.
void take_underlined_words(CImage &image, LetterText &text)
{
    const auto strokes = [&](const RECT &r) {
        const int y = (r.top + r.bottom) / 2;
        int count = 0;
        for (int x = r.left; x < r.right; ++x)
            count += image.GetPixel(x, y) && (x == r.left || !image.GetPixel(x - 1, y));
        return count;
    };
    for (int i = 0; i < int(text.letters.size()); ++i) {
        Letter &letter = text.letters[size_t(i)];
        const RECT &r = letter.rect;
        const int w = Width(r), h = Height(r);
        if (letter.state != FREE || h < text.yres / 20 || h > text.yres / 4 || w < 3 * h || text.words_over(r) ||
            strokes(r) * h < w)
            continue;
        letter.state = IN_WORD;
        const auto place = std::upper_bound(text.words.begin(), text.words.end(), r.bottom,
                                            [](int bottom, const Word &word) { return bottom < word.rect.bottom; });
        text.words.insert(place, {r, {i}});
    }
}

// Height without the first letter, which may be a large initial.
int body_height(const LetterText &text, const Word &word)
{
    const int edge = text.letters[size_t(word.letters[0])].rect.right;
    RECT body{};
    for (int i : word.letters)
        if (const RECT &r = text.letters[size_t(i)].rect; r.left >= edge)
            body = Hull(body, r);
    return Height(body);
}

// Whether most of them are so near to the next one.
bool follow_closely(std::span<const RECT> dots, int distance)
{
    std::vector<int> places;
    for (const RECT &dot : dots)
        places.push_back(dot.left);
    std::ranges::sort(places);
    size_t close = 0;
    for (size_t i = 1; i < places.size(); ++i)
        close += places[i] - places[i - 1] < distance;
    return 2 * close > dots.size();
}

// In small print the dots that lead to page numbers are specks. White lies above and below their row, but not between the rows of
// a screen. Those of a note pad stand far apart, and a photograph has most of its dots elsewhere.
int count_leader_dots(const LetterText &text)
{
    constexpr int UNEVEN = 100, WHITE = 25, APART = 13; // parts of an inch: up and down, and from dot to dot
    constexpr int FEWEST = 10, MORE = 4;                // times as many as lie in the white
    const std::vector<RECT> &specks = text.specks;
    const auto specks_near = [&](int y, int reach) {
        return std::span(std::ranges::lower_bound(specks, y - reach, {}, &RECT::bottom),
                         std::ranges::upper_bound(specks, y + reach, {}, &RECT::bottom));
    };
    std::ptrdiff_t dots = 0;
    for (auto first = specks.begin(), end = first; first != specks.end(); first = end) {
        const int y = first->bottom;
        end = std::ranges::upper_bound(first, specks.end(), y, {}, &RECT::bottom);
        const std::span<const RECT> row = specks_near(y, text.yres / UNEVEN);
        const size_t around = specks_near(y, text.yres / WHITE).size() - row.size();
        if (row.size() >= FEWEST && row.size() > MORE * around && follow_closely(row, text.xres / APART))
            dots += std::count_if(first, end, is_component);
    }
    return 2 * dots > std::ranges::count_if(specks, is_component) ? int(dots) : 0;
}

// Text has about one component for each letter, and few holes. Screens and drawings have many specks or many holes.
int picture_likeness(CImage &image, const RECT &area, const LetterText &text, int components)
{
    components -= count_leader_dots(text);
    int grouped = 0, holes = 0;
    for (const Word &word : text.words)
        grouped += word.active ? word.count() : 0;
    if (!grouped || Width(area) < text.xres || Height(area) < text.yres)
        return 0;
    check(ImageSegmentation0(
        &image, &area, [](const RECT *, int32_t, int32_t, void *count) { return ++*static_cast<int *>(count), 1; },
        &holes));
    const int perComponent = holes > 2 * components ? holes / components : 0;
    return components > 2 * int(text.letters.size()) ? components / grouped + perComponent : perComponent;
}

LetterText letters_in(CImage &image, const RECT &area, int &components)
{
    LetterText text;
    text.pageWidth = image.Width();
    text.pageHeight = image.Height();
    text.xres = image.XRes();
    text.yres = image.YRes();
    components = collect_letters(image, area, text);
    mark_border_pictures(text);
    return text;
}

// A point or comma with figures on both sides. Typewriters leave as much white around it as others between two words, but as
// much on either side; behind the last letter of a word more follows.
class Numbers {
public:
    Numbers(const LetterText &text, int height) : text_(text), height_(height) {}

    // Whether this letter of a line goes on with the number of an earlier one, which is answered.
    const RECT *begun_before(const RECT &r)
    {
        constexpr int LOW = 2; // half the height of a letter
        if (LOW * Height(r) < height_) {
            point_ = figure_ && is_point(r) ? &r : nullptr;
            return nullptr;
        }
        const RECT *const before = figure_;
        const bool goesOn = before && is_figure(r) && (point_ ? is_between(*point_, r) : has_small_point(r));
        figure_ = is_figure(r) ? &r : nullptr;
        point_ = nullptr;
        return goesOn ? before : nullptr;
    }

private:
    bool is_figure(const RECT &r) const { return 10 * Height(r) > 8 * height_; }
    bool is_point(const RECT &r) const { return r.top > (figure_->top + figure_->bottom) / 2; }
    bool is_between(const RECT &point, const RECT &next) const
    {
        constexpr int SPACE = 4; // a quarter of a letter's height
        const int before = point.left - figure_->right, behind = next.left - point.right;
        return before >= 0 && behind >= 0 && SPACE * std::abs(behind - before) < height_;
    }

    // At a coarse resolution it is no larger than dust.
    bool has_small_point(const RECT &next) const
    {
        constexpr int FARTHEST = 130; // hundredths of a letter's height, from figure to figure
        if (100 * (next.left - figure_->right) > FARTHEST * height_)
            return false;
        const int foot = figure_->bottom, near = height_ / 5;
        const auto first = std::lower_bound(text_.specks.begin(), text_.specks.end(), foot - near,
                                            [](const RECT &speck, int y) { return speck.bottom < y; });
        const auto end = std::upper_bound(first, text_.specks.end(), foot + near,
                                          [](int y, const RECT &speck) { return y < speck.bottom; });
        return std::any_of(first, end, [&](const RECT &speck) { return is_between(speck, next); });
    }

    const LetterText &text_;
    const int height_;
    const RECT *figure_ = nullptr, *point_ = nullptr; // the last ones
};

// Dots that lead from one text to another stay together.
void add_single_words(const LetterText &text, const Word &line, std::vector<RECT> &words)
{
    std::vector<RECT> letters;
    std::vector<int> heights;
    for (int i : line.letters) {
        letters.push_back(text.letters[size_t(i)].rect);
        heights.push_back(Height(letters.back()));
    }
    const int height = value_at(heights, heights.size() * 9 / 10), near = 5 * height;
    const int space = height < text.yres / 23 ? INT32_MAX : height / 3;
    const size_t first = words.size();
    Numbers numbers(text, height);
    for (const RECT &r : letters) {
        if (words.size() == first || r.left - words.back().right > space)
            words.push_back(r);
        else
            words.back() = Bounds(words.back(), r);
        if (const RECT *const figure = numbers.begun_before(r))
            while (words.back().left > figure->left) {
                const RECT last = words.back();
                words.pop_back();
                words.back() = Bounds(words.back(), last);
            }
    }
    for (size_t w = first; w < words.size(); ++w) // a page may hang askew, so what stands far off does not count
        for (const RECT &r : letters)
            if (RECT &word = words[w]; r.right > word.left - near && r.left < word.right + near)
                word = {word.left, std::min(word.top, r.top), word.right, std::max(word.bottom, r.bottom)};
}

} // namespace

std::vector<RECT> FindSingleWords(CImage &image, const RECT &rect)
{
    std::vector<RECT> words;
    const RECT area = Intersect(rect, image.Bounds());
    if (Empty(area))
        return words;
    const BitmapLock lock(&image);
    check(bool(lock));
    int components;
    LetterText text = letters_in(image, area, components);
    ChainLetters(text, 0, nullptr);
    take_underlined_words(image, text);
    JoinWords(text);
    for (const Word &line : text.words)
        if (line.active)
            add_single_words(text, line, words);
    return words;
}

WordsFound FindWords(CImage &image, const RECT &rect, bool judgePicture)
{
    WordsFound found;
    const RECT area = Intersect(rect, image.Bounds());
    if (Empty(area))
        return found;
    const BitmapLock lock(&image); // once for all the searches
    check(bool(lock));
    int components = 0;
    LetterText text = letters_in(image, area, components);

    LetterPitch pitches;
    ChainLetters(text, 0, &pitches);
    int pitch = pitches.find(text.xres);
    if (!pitch)
        pitch = pitch_of_columns(image, area);
    if (pitch) {
        found.fixedPitch = true;
        text.words.clear();
        for (Letter &letter : text.letters)
            letter.state = FREE;
        ChainLetters(text, pitch, nullptr);
    }
    take_underlined_words(image, text);
    JoinWords(text);

    if (judgePicture)
        found.pictureLikeness = picture_likeness(image, area, text, components);
    for (const Word &word : text.words)
        if (word.active)
            found.words.push_back({word.rect, 0, body_height(text, word)});
    return found;
}

} // namespace decomp

ZOVERR DecompSegment(HIMG handle, DECOMPSEGM **segments, uint16_t *count, int32_t *fixedPitch, const RECT *area,
                     int32_t *pictureLikeness)
{
    if (!segments || !count)
        return ZOV_NULL_POINTER;
    *segments = nullptr;
    *count = 0;
    if (fixedPitch)
        *fixedPitch = 0;
    if (pictureLikeness)
        *pictureLikeness = 0;
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage *image = turn.image();
        if (!image)
            return turn.refusal();
        const decomp::WordsFound found = decomp::FindWords(*image, area ? *area : image->Bounds(), pictureLikeness);
        if (found.words.size() > UINT16_MAX)
            return ZOV_NO_MEMORY;
        int32_t number;
        hand_out(found.words, segments, &number);
        *count = uint16_t(number);
        if (fixedPitch)
            *fixedPitch = found.fixedPitch;
        if (pictureLikeness)
            *pictureLikeness = found.pictureLikeness;
        return ZOV_OK;
    });
}
