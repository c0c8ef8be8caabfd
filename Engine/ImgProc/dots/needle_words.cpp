// The dots of a needle printer lie on rows that are a pin apart, all over a word. However large they are, they part when the page is
// made thinner, step by step.
#include "ImgProc/dots/needle_words.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <memory>
#include <numbers>
#include <utility>

#include "IMG/grey.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "IMG/marks.h"
#include "ImgProc/dots/thin_page.h"
#include "imgproc.h"
#include "joined_cells.h"
#include "medians.h"

namespace {

constexpr int LOWEST = 140;     // dpi: below, two dots are one pixel
constexpr int COARSE = 250;     // dpi: pages that are looked at twice as large, as a pixel is half a dot there
constexpr int MOST_THINNED = 4; // times
constexpr int LEAST = 16;       // dots that lie close together on a page

double pin_distance(const CImage *page) { return plausible_resolution(page->YRes()) / PINS_PER_INCH; }

// Not much darker than paper, for the small dots of a used ribbon.
uint16_t threshold_for(CImage *page)
{
    constexpr int APART = 64; // pixels and lines
    const LockedPixels pixels(page);
    std::vector<uint8_t> levels;
    for (int y = 0; y < pixels.height; y += APART)
        for (int x = 0; x < pixels.width; x += APART)
            levels.push_back(page->BitsPerPixel() == 8 ? pixels.line(y)[x]
                                                       : uint8_t(brightness(pixels.line(y) + ptrdiff_t{3} * x) >> 8));
    return uint16_t(median(std::move(levels)) * 5 / 8);
}

std::unique_ptr<CImage> black_and_white(CImage *page)
{
    const int enlarged = page->YRes() < COARSE ? 2 : 1;
    if (page->BitsPerPixel() == 1)
        return ThinPage(page, enlarged).image();
    auto made = std::make_unique<CImage>();
    check(SetImgErrorCode(ImgConvert2BW(page, IMG_CONV_SET, 0, threshold_for(page),
                                        enlarged == 2 ? IMG_RESENH_YES : IMG_RESENH_NO, made.get())));
    return made;
}

// The dots of a page that is thinner and thinner, wherever they have parted. First those of the page that shows most of them, or
// nearly as many and is thinner.
std::vector<std::vector<RECT>> parted_dots(CImage *page, double pin, int least)
{
    constexpr double LARGEST = 1.2; // pins
    std::vector<std::vector<RECT>> found;
    int most = 0;
    ThinPage thinned(page, 1);
    for (int i = 0; i <= MOST_THINNED; ++i, thinned.thin()) {
        const int count = thinned.count_dots(pin);
        if (count < least)
            continue;
        std::vector<RECT> &dots = found.emplace_back();
        check(add_marks(thinned.image().get(), nullptr, dots));
        std::erase_if(dots, [=](const RECT &dot) { return std::max(Width(dot), Height(dot)) > LARGEST * pin; });
        if (2 * count > most) {
            most = count;
            found.front().swap(found.back());
        }
    }
    return found;
}

struct Signs {
    int dots;
    double lowest, highest; // pins
    double dense;           // dots to a pin of the width
    double same;            // 1: all lie on the same rows
};

struct Word {
    RECT box{};
    int dots = 0;
    std::complex<double> phases{}; // where between two pins the dots lie

    void add(const RECT &dot, double pin)
    {
        box = Hull(box, dot);
        ++dots;
        phases += std::polar(1., std::numbers::pi * (dot.top + dot.bottom) / pin);
    }

    // Dots that lead to a figure are fewer in their width; pieces of common print lie anywhere.
    bool is_of_needles(double pin, const Signs &least) const
    {
        const double height = Height(box) / pin;
        return dots >= least.dots && height >= least.lowest && height <= least.highest &&
               dots > least.dense * Width(box) / pin && std::abs(phases) > least.same * dots;
    }
};

// Dots that are as near to each other as those of a word.
std::vector<Word> words_of(const std::vector<RECT> &dots, SIZE page, double pin)
{
    constexpr int ACROSS = 2, DOWN = 1; // pins around each dot
    constexpr int NONE = 0, FREE = -1;
    const RECT grid{0, 0, int(page.cx / pin) + 1, int(page.cy / pin) + 1};
    std::vector<int> cells(size_t(Area(grid)), NONE); // numbers of words
    const auto at = [&](int x, int y) -> int & { return cells[size_t(y) * size_t(grid.right) + size_t(x)]; };
    const auto cell_of = [&](const RECT &dot) {
        return POINT{int((dot.left + dot.right) / 2 / pin), int((dot.top + dot.bottom) / 2 / pin)};
    };
    for (const RECT &dot : dots) {
        const auto [x, y] = cell_of(dot);
        each_cell(Intersect(Widened({x, y, x + 1, y + 1}, ACROSS, DOWN), grid), [&](int u, int v) { at(u, v) = FREE; });
    }
    std::vector<Word> words;
    for (const RECT &dot : dots) {
        const POINT cell = cell_of(dot);
        if (at(cell.x, cell.y) == FREE) {
            words.emplace_back();
            joined_cells(grid, cell, [&](int x, int y) {
                const bool isFree = at(x, y) == FREE;
                if (isFree)
                    at(x, y) = int(words.size());
                return isFree;
            });
        }
        words[size_t(at(cell.x, cell.y)) - 1].add(dot, pin);
    }
    return words;
}

constexpr double LINE = 11; // pins that letters with their tails, and the white around them, are high at most

// Some dots of a word may not have parted. What is nearer than the next word belongs to it, but for the rules around a field.
RECT whole_word(const BitmapView &page, RECT word, double pin)
{
    constexpr double AROUND = 0.75, ACROSS = 4, DOWN = 1.2; // pins
    word = Intersect(Widened(word, int(std::ceil(AROUND * pin))), {0, 0, page.width, page.height});
    if (Height(word) > LINE * pin) // two lines whose letters touch, or large ones
        return word;
    const int least = std::max(1, int(pin / 4));
    const auto grow = [&](int &edge, int step, double reach, int end, auto line_at) {
        for (int at = edge, gap = 0; gap < reach * pin && at != end; at += step, ++gap) {
            const RECT line = line_at(step > 0 ? at : at - 1);
            const int64_t black = black_pixels(page, line);
            if (10 * black > 9 * Area(line)) // a rule
                break;
            if (black >= least)
                edge = at + step, gap = -1;
        }
    };
    const auto row = [&](int y) { return RECT{word.left, y, word.right, y + 1}; };
    const auto column = [&](int x) { return RECT{x, word.top, x + 1, word.bottom}; };
    grow(word.top, -1, DOWN, 0, row);
    grow(word.bottom, 1, DOWN, page.height, row);
    grow(word.left, -1, ACROSS, 0, column);
    grow(word.right, 1, ACROSS, page.width, column);
    return word;
}

// What was found in pieces is one word.
void add_word(std::vector<Word> &words, Word word, double pin)
{
    for (size_t i = 0; i < words.size();) {
        const RECT both = Bounds(words[i].box, word.box);
        if (!Overlap(words[i].box, word.box) || Height(both) > LINE * pin) {
            ++i;
            continue;
        }
        word.box = both;
        word.dots += words[i].dots;
        words[i] = words.back();
        words.pop_back();
        i = 0;
    }
    words.push_back(word);
}

// Pieces of common print that pass for dots are few, and grow to a whole line or to the cell of a table.
std::vector<Word> whole_words(const BitmapView &page, const std::vector<Word> &pieces, double pin, const Signs &least)
{
    constexpr double DENSE = 0.2, HIGHEST = 22; // dots to a pin of the width, pins
    std::vector<Word> words;
    for (const Word &piece : pieces)
        if (piece.is_of_needles(pin, least))
            add_word(words, {whole_word(page, piece.box, pin), piece.dots, piece.phases}, pin);
    std::erase_if(words, [=](const Word &word) {
        return word.dots <= DENSE * Width(word.box) / pin || Height(word.box) > HIGHEST * pin;
    });
    return words;
}

} // namespace

bool may_show_needle_print(CImage *page)
{
    if (page->YRes() < LOWEST)
        return false;
    const int enlarged = page->YRes() < COARSE ? 2 : 1;
    ThinPage thinned(page, enlarged);
    for (int i = 0; i <= MOST_THINNED; ++i, thinned.thin())
        if (thinned.count_dots(enlarged * pin_distance(page)) >= LEAST)
            return true;
    return false;
}

std::vector<RECT> find_needle_words(CImage *page, bool isKnown)
{
    if (page->YRes() < LOWEST)
        return {};
    // Figures and capitals are seven pins high. On a page with needle print other letters count, too, and those in pieces.
    constexpr Signs SURE{8, 5.5, 8, 0.8, 0.75}, LIKELY{5, 4, 20, 0.45, 0.6};
    const int fewest = isKnown ? 16 : 50; // dots of one or four figures: pieces of common print may pass for some
    const std::unique_ptr<CImage> bits = black_and_white(page);
    const LockedPixels pixels(bits.get());
    const double pin = pin_distance(bits.get());
    std::vector<Word> words;
    for (const std::vector<RECT> &dots : parted_dots(bits.get(), pin, isKnown ? 0 : LEAST)) {
        const std::vector<Word> pieces = words_of(dots, bits->Size(), pin);
        int sure = 0;
        for (const Word &piece : pieces)
            sure += piece.is_of_needles(pin, SURE) ? piece.dots : 0;
        if (words.empty() && sure < fewest)
            continue;
        for (const Word &word : whole_words(pixels, pieces, pin, words.empty() ? LIKELY : SURE))
            add_word(words, word, pin);
    }
    const double enlarged = double(bits->Width()) / page->Width();
    std::vector<RECT> places;
    for (const Word &word : words) {
        const auto on_page = [=](double place) { return int(place / enlarged); };
        places.push_back(Intersect({on_page(word.box.left - pin / 4), on_page(word.box.top - pin / 4),
                                    on_page(word.box.right + pin / 4) + 1, on_page(word.box.bottom + pin / 4) + 1},
                                   page->Bounds()));
    }
    return places;
}
