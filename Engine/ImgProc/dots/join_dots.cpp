// Words of dots that are found beside other print are blurred one by one. Where none are, because the page claims a wrong
// resolution, say, it is looked at as a whole.
//
// It is blurred by half the distance of the pins, and cut where a stroke of dots is half as dark as it gets. Where
// letters were in pieces these grow together, so that shapes become much higher. Letters of common print may at most meet
// their neighbours, which are no higher. The dots of a picture also grow together, but to no lines of letters, and the text
// beside it does not: the inch of the page with most shapes has to show it, that with fewest, and one between them.
#include <algorithm>
#include <array>
#include <bit>
#include <memory>
#include <vector>

#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "IMG/marks.h"
#include "ImgProc/black_white/ink_blur.h"
#include "ImgProc/black_white/letter_count.h"
#include "ImgProc/dots/needle_words.h"
#include "ImgProc/dots/text_test.h"
#include "ImgProc/page_for_reading.h"
#include "joined_cells.h"
#include "medians.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr double SPREAD = 0.45; // of the pins' distance

double stated_pin_distance(const CImage *page) { return std::min(page->XRes(), page->YRes()) / PINS_PER_INCH; }

std::vector<RECT> shapes_of(CImage *page, const RECT &area)
{
    std::vector<RECT> shapes;
    check(add_marks(page, &area, shapes));
    return shapes;
}

// How dark strokes are. `others` pixels may be darker: those of rules, say.
int level_of_strokes(const std::vector<uint8_t> &shares, size_t others = 0)
{
    constexpr int PERCENT = 60; // of the pixels that are not nearly white lie below a stroke's darkness
    std::array<int64_t, 256> levels{};
    for (const uint8_t share : shares)
        ++levels[share];
    int darkest = 255;
    for (int64_t darker = 0; darkest > 0 && (darker += levels[size_t(darkest)]) <= int64_t(others);)
        --darkest;
    int level = darkest / 4;
    int64_t dark = 0, lighter = 0;
    for (int i = level + 1; i <= darkest; ++i)
        dark += levels[size_t(i)];
    while (level < darkest && 100 * lighter < PERCENT * dark)
        lighter += levels[size_t(++level)];
    return level;
}

std::unique_ptr<CImage> joined(CImage *image, const RECT &area, double pin)
{
    auto part = std::make_unique<CImage>();
    check(part->GetImageArea(image, &area, nullptr, IMG_STRETCH_DELETE));
    const LockedPixels page(image), strokes(part.get());
    const std::vector<uint8_t> shares = blur(page, area, SPREAD * pin);
    const int threshold = level_of_strokes(shares) / 2;
    const uint8_t *share = shares.data();
    for (int y = 0; y < strokes.height; ++y) {
        uint8_t *const line = strokes.line(y);
        std::fill_n(line, (strokes.width + 7) / 8, uint8_t{0});
        for (int x = 0; x < strokes.width; ++x)
            if (*share++ > threshold)
                line[x / 8] |= uint8_t(0x80 >> x % 8);
    }
    return part;
}

// From left to right.
std::vector<RECT> dots_among(std::vector<RECT> shapes, double pin)
{
    constexpr double LARGEST = 2.5; // pins
    std::erase_if(shapes, [=](const RECT &shape) { return std::max(Height(shape), Width(shape)) > LARGEST * pin; });
    std::sort(shapes.begin(), shapes.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    return shapes;
}

// Strokes of a needle printer go on above or below nearly every dot. The dots that lead to a figure have nothing there, and few of
// the small letters have whose page claims a wrong resolution.
double share_in_strokes(const std::vector<RECT> &shapes, double pin)
{
    constexpr double APART = 0.9; // pins
    const std::vector<RECT> dots = dots_among(shapes, pin);
    std::vector<bool> goesOn(dots.size());
    for (size_t i = 0; i < dots.size(); ++i)
        for (size_t k = i + 1; k < dots.size() && dots[k].left - dots[i].right <= APART * pin; ++k) {
            const int apart = std::max(dots[i].top, dots[k].top) - std::min(dots[i].bottom, dots[k].bottom);
            if (apart >= 0 && apart <= APART * pin)
                goesOn[i] = goesOn[k] = true;
        }
    return double(std::count(goesOn.begin(), goesOn.end(), true)) / double(std::max(size_t{1}, shapes.size()));
}

// Dots of one ribbon are alike. Where they touch, what is found are pieces of strokes, of any size.
bool are_alike(const std::vector<RECT> &dots)
{
    constexpr int LIKE = 35, MOST = 75; // percent
    const auto size = [](const RECT &dot) { return std::max(Height(dot), Width(dot)); };
    std::vector<int> sizes;
    for (const RECT &dot : dots)
        sizes.push_back(size(dot));
    const int usual = median(sizes), near = std::max(1, usual * LIKE / 100);
    const auto alike = std::count_if(dots.begin(), dots.end(), [&](const RECT &dot) {
        return std::abs(size(dot) - usual) <= near && std::abs(Height(dot) - Width(dot)) <= near;
    });
    return 100 * alike >= MOST * ptrdiff_t(dots.size());
}

// From a dot to the next in its stroke. Pictures state any resolution, or none.
double pin_distance(const std::vector<RECT> &shapes, double stated)
{
    constexpr double FARTHEST = 3, SAME = 0.3; // pins
    const std::vector<RECT> dots = dots_among(shapes, stated);
    if (!are_alike(dots))
        return stated;
    const double farthest = FARTHEST * stated;
    std::vector<double> distances(dots.size(), farthest);
    for (size_t i = 0; i < dots.size(); ++i)
        for (size_t k = i + 1; k < dots.size() && dots[k].left - dots[i].left < farthest; ++k) {
            const int across = dots[k].left - dots[i].left, down = std::abs(dots[k].top - dots[i].top);
            if (const double apart = std::max(across, down); 2 * std::min(across, down) < apart)
                for (const size_t dot : {i, k})
                    distances[dot] = std::min(distances[dot], apart);
        }
    std::erase_if(distances, [=](double distance) { return distance >= farthest; });
    const double found = median(std::move(distances));
    return found == 0 || std::abs(found - stated) <= SAME * stated ? stated : found;
}

// Of letters or their pieces, in pins.
double usual_height(const std::vector<RECT> &shapes, double pin)
{
    constexpr double SPECK = 0.5, PICTURE = 40;
    std::vector<double> heights;
    for (const RECT &shape : shapes)
        if (const double height = Height(shape) / pin; height >= SPECK && height < PICTURE)
            heights.push_back(height);
    return median(std::move(heights));
}

constexpr double LEAST_IN_STROKES = 0.45;

bool are_pieces(const std::vector<RECT> &shapes, double pin, double leastInStrokes = LEAST_IN_STROKES)
{
    constexpr double PIECE = 3.2; // pins
    return usual_height(shapes, pin) <= PIECE && share_in_strokes(shapes, pin) > leastInStrokes;
}

bool is_in_pieces(CImage *page, const RECT &area, double pin)
{
    constexpr size_t FEWEST = 12;                            // letters
    constexpr double HIGHER = 1.7, LOWEST = 2, HIGHEST = 12; // five to nine dots, fewer where the part ends
    const std::vector<RECT> before = shapes_of(page, area);
    const double height = usual_height(before, pin);
    if (!are_pieces(before, pin))
        return false;
    const std::unique_ptr<CImage> strokes = joined(page, area, pin);
    const std::vector<RECT> after = shapes_of(strokes.get(), {0, 0, strokes->Width(), strokes->Height()});
    const double joinedHeight = usual_height(after, pin);
    return joinedHeight > HIGHER * height && joinedHeight >= LOWEST && joinedHeight <= HIGHEST &&
           after.size() >= FEWEST && 3 * after.size() < 2 * before.size();
}

int count_runs(const uint8_t *line, int width)
{
    int count = 0;
    for (int i = 0, before = 0; i < width / 8; ++i) {
        count += std::popcount(uint8_t(line[i] & ~(line[i] >> 1 | before << 7)));
        before = line[i] & 1;
    }
    return count;
}

// Parts of the page, an inch high, that have ink enough to tell; the fullest first.
std::vector<RECT> telling_parts(CImage *image)
{
    constexpr int STEP = 8;     // lines
    constexpr int ENOUGH = 200; // strokes that they cross
    const LockedPixels page(image);
    const int inch = image->YRes();
    std::vector<std::pair<int, RECT>> parts;
    for (int top = 0; top < page.height; top += inch) {
        const RECT part{0, top, page.width, std::min(page.height, top + inch)};
        int runs = 0;
        for (int y = part.top; y < part.bottom; y += STEP)
            runs += count_runs(page.line(y), page.width);
        if (runs >= ENOUGH)
            parts.push_back({runs, part});
    }
    std::stable_sort(parts.begin(), parts.end(), [](const auto &a, const auto &b) { return a.first > b.first; });
    std::vector<RECT> result;
    for (const auto &[runs, part] : parts)
        result.push_back(part);
    return result;
}

// Whichever way the page lies: wide lists are often fed on their side.
bool shows_text_somehow(CImage *strokes)
{
    constexpr size_t LEAST = 2; // tenths of the shapes
    if (shows_text(strokes, false, LEAST))
        return true;
    CImage turned;
    check(turned.GetImageArea(strokes, nullptr, nullptr, IMG_STRETCH_DELETE));
    check(ImageRotate(&turned, IMG_ROTATE_RIGHT));
    return shows_text(&turned, false, LEAST);
}

// The print beside a photograph was whole before: such a page has as many letters as it had.
bool makes_letters(CImage *image, CImage *strokes)
{
    LetterCount letters(image);
    return letters.on(strokes, nullptr).all > 2 * letters.on(image, nullptr).all;
}

// Thin rows of dots come out pale, and would pass for the dirt of the paper. So strokes become as dark as the dots were.
void join_grey_words(const BitmapView &page, const std::vector<RECT> &words, double spread)
{
    constexpr size_t DARK = 50; // part of the pixels: the middle of the dots, or rules
    constexpr size_t LIGHT = 4; // part of the pixels that is surely paper
    std::vector<uint8_t> before, inks;
    for (const RECT &word : words)
        each_cell(word, [&](int x, int y) { before.push_back(page.line(y)[x]); });
    const int paper = value_at(before, before.size() - 1 - before.size() / LIGHT);
    const int ink = paper - value_at(before, before.size() / DARK);
    for (const RECT &word : words)
        for (const uint8_t grey : blur_grey(page, word, spread))
            inks.push_back(uint8_t(std::max(0, paper - grey)));
    const int strokes = std::max(1, level_of_strokes(inks, inks.size() / DARK));
    const uint8_t *blurred = inks.data();
    for (const RECT &word : words)
        each_cell(word, [&](int x, int y) {
            page.line(y)[x] = uint8_t(std::max(paper - ink, paper - *blurred++ * std::max(ink, strokes) / strokes));
        });
}

// All words are cut alike: a short one has too few strokes to tell how dark they are.
void join_black_words(const BitmapView &page, const std::vector<RECT> &words, double spread)
{
    constexpr size_t RULES = 50; // part of the pixels that they have at most
    std::vector<uint8_t> shares;
    for (const RECT &word : words) {
        const std::vector<uint8_t> blurred = blur(page, word, spread);
        shares.insert(shares.end(), blurred.begin(), blurred.end());
    }
    const int threshold = level_of_strokes(shares, shares.size() / RULES) * 2 / 5;
    const uint8_t *share = shares.data();
    for (const RECT &word : words)
        each_cell(word, [&](int x, int y) {
            uint8_t &pixels = page.line(y)[x / 8];
            const uint8_t bit = uint8_t(0x80 >> x % 8);
            pixels = uint8_t(*share++ > threshold ? pixels | bit : pixels & ~bit);
        });
}

} // namespace

void join_needle_words(CImage &page, const std::vector<RECT> &words)
{
    const LockedPixels pixels(&page);
    const double spread = SPREAD * plausible_resolution(page.YRes()) / PINS_PER_INCH;
    (page.BitsPerPixel() == 1 ? join_black_words : join_grey_words)(pixels, words, spread);
}

ZOVERR JoinDots(CImage *image, bool &done)
{
    done = false;
    return status_of([&] {
        const std::vector<RECT> parts = telling_parts(image);
        if (parts.empty())
            return;
        const double stated = stated_pin_distance(image);
        const std::vector<RECT> shapes = shapes_of(image, parts.front());
        if (!are_pieces(shapes, stated, LEAST_IN_STROKES / 2)) // with a wrong distance of the pins some are missed
            return;
        const double pin = pin_distance(shapes, stated);
        if (!is_in_pieces(image, parts.front(), pin) || !is_in_pieces(image, parts.back(), pin) ||
            !is_in_pieces(image, parts[parts.size() / 2], pin))
            return;
        const std::unique_ptr<CImage> strokes = joined(image, {0, 0, image->Width(), image->Height()}, pin);
        if (!shows_text_somehow(strokes.get()) || !makes_letters(image, strokes.get()))
            return;
        const LockedPixels from(strokes.get()), to(image);
        for (int y = 0; y < to.height; ++y)
            std::copy_n(from.line(y), (to.width + 7) / 8, to.line(y));
        done = true;
    });
}

ZOVERR JoinDotsOfWords(CImage *image)
{
    return status_of([&] {
        if (!may_show_needle_print(image))
            return;
        if (const std::vector<RECT> words = find_needle_words(image); !words.empty())
            join_needle_words(*image, words);
    });
}
