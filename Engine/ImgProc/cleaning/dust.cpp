// Dust is told from periods and dots by where it lies: it is spread over the whole page, also where nothing is
// printed. The dots that some printers make their letters of lie in lines and leave more paper free.
//
// What stands where a letter has its points is none, however much dust there is.
//
// A speck lies alone in a white frame. All frames along 64 pixels are looked at together.
#include <algorithm>
#include <cmath>
#include <vector>

#include "IMG/image_calls.h"
#include "IMG/marks.h"
#include "ImgProc/cleaning/points.h"
#include "ImgProc/page_for_reading.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int SPECKS_PER_INCH = 90; // side by side: the largest dust, smaller than the period of common print

constexpr int LETTERS_PER_INCH = 40; // one below the other: the smallest, in print of five points

using Row = std::vector<uint64_t>; // with a white word before and after the line

void load(const uint8_t *line, int width, Row &row)
{
    const int bytes = (width + 7) / 8;
    for (int i = 0; 8 * i < bytes; ++i)
        row[size_t(i) + 1] = load_word(line + 8 * i, bytes - 8 * i);
    if (width % 64)
        row[size_t(width / 64) + 1] &= first_bits(width % 64);
}

// Clears every speck of up to `size` by `size` pixels and tells how many pixels that were.
int64_t clear_specks(const BitmapView &page, int size)
{
    const int far = std::min(size + 1, 63); // from one side of a frame to the other; both lie in one word or the next
    const size_t words = size_t(page.width + 63) / 64 + 2;
    const Row white(words);
    std::vector<Row> wide(size_t(far) + 1, white), sides = wide; // ink across the frame's width; on its sides
    const auto slot = [&](int y) { return size_t(y + far + 1) % wide.size(); };
    Row row = white, free = white;
    int64_t cleared = 0;
    // Frames reach one pixel beyond the page.
    for (int top = -1 - far; top + 1 < page.height; ++top) {
        const int bottom = top + far;
        Row &newWide = wide[slot(bottom)], &newSides = sides[slot(bottom)];
        std::fill(row.begin(), row.end(), 0);
        if (bottom >= 0 && bottom < page.height)
            load(page.line(bottom), page.width, row);
        for (size_t i = 1; i + 1 < words; ++i) {
            newSides[i] = row[i] | right_of(row.data(), i, far);
            newWide[i] = newSides[i];
            for (int by = 1; by < far; ++by)
                newWide[i] |= right_of(row.data(), i, by);
        }
        if (top < -1)
            continue;
        const Row &topWide = wide[slot(top)];
        for (size_t i = 1; i + 1 < words; ++i) {
            uint64_t ink = topWide[i] | newWide[i];
            for (int y = top + 1; y < bottom; ++y)
                ink |= sides[slot(y)][i];
            free[i] = ~ink;
        }
        const int bytes = (page.width + 7) / 8;
        for (size_t i = 1; i + 1 < words; ++i) {
            uint64_t inside = 0;
            for (int by = 1; by < far; ++by)
                inside |= left_of(free.data(), i, by);
            if (!inside)
                continue;
            for (int y = std::max(0, top + 1); y < std::min(bottom, page.height); ++y) {
                uint8_t *at = page.line(y) + 8 * (i - 1);
                const int count = bytes - 8 * int(i - 1);
                const uint64_t pixels = load_word(at, count);
                if (pixels & inside) {
                    cleared += std::popcount(pixels & inside);
                    store_word(at, pixels & ~inside, count);
                }
            }
        }
    }
    return cleared;
}

// Blank paper by cells, and what dust lies on it.
class BlankPaper {
public:
    // `print` is the page without specks of up to `size` by `size` pixels.
    BlankPaper(const BitmapView &page, const BitmapView &print, int size, int resolution)
        : size_(std::max(8, resolution / CELLS_PER_INCH / 8 * 8)), columns_(page.width / size_),
          rows_(page.height / size_), speck_(size * size), ink_(size_t(columns_) * size_t(rows_)), dust_(ink_.size())
    {
        for (int row = 0; row < rows_; ++row)
            for (int column = 0; column < columns_; ++column) {
                const int64_t ink = black_in(print, column, row);
                ink_[size_t(row * columns_ + column)] = ink > 0;
                dust_[size_t(row * columns_ + column)] = int32_t(black_in(page, column, row) - ink);
            }
    }

    bool is_dusty() const
    {
        int blank = 0, dusty = 0, tiles = 0, dustyTiles = 0;
        int64_t dust = 0;
        for (int top = 0; top < rows_; top += TILE_CELLS)
            for (int left = 0; left < columns_; left += TILE_CELLS) {
                int blankHere = 0, dustyHere = 0;
                for (int row = top; row < std::min(rows_, top + TILE_CELLS); ++row)
                    for (int column = left; column < std::min(columns_, left + TILE_CELLS); ++column)
                        if (is_blank(column, row)) {
                            const int here = dust_[size_t(row * columns_ + column)];
                            ++blankHere;
                            dustyHere += here > 0;
                            dust += here;
                        }
                blank += blankHere;
                dusty += dustyHere;
                tiles += blankHere > 0;
                dustyTiles += dustyHere > 0;
            }
        const double specksInCell = double(dust) / speck_ / std::max(1, blank);
        const double free = 1 - double(dusty) / std::max(1, blank), freeByChance = std::exp(-specksInCell);
        return free < MOST_FREE && 3 * dustyTiles > 2 * tiles && free < freeByChance + UNEVEN;
    }

private:
    static constexpr int CELLS_PER_INCH = 12, TILE_CELLS = 6;
    static constexpr double MOST_FREE = 0.95; // of the blank cells
    static constexpr double UNEVEN = 0.1;     // how much more of them dust leaves free than chance would

    int64_t black_in(const BitmapView &bitmap, int column, int row) const
    {
        return black_pixels(bitmap, {column * size_, row * size_, (column + 1) * size_, (row + 1) * size_});
    }

    bool is_blank(int column, int row) const
    {
        for (int y = std::max(0, row - 1); y < std::min(rows_, row + 2); ++y)
            for (int x = std::max(0, column - 1); x < std::min(columns_, column + 2); ++x)
                if (ink_[size_t(y * columns_ + x)])
                    return false;
        return true;
    }

    const int size_, columns_, rows_, speck_;
    std::vector<uint8_t> ink_;  // of every cell: whether there is any
    std::vector<int32_t> dust_; // pixels
};

// A look at a strip of the page: clean ones need no more.
bool may_be_dusty(CImage *image, int size)
{
    constexpr int LEAST_DUST = 5; // pixels in a square inch
    const int height = image->Height() / 8, top = (image->Height() - height) / 2;
    const RECT middle = {0, top, image->Width(), top + height};
    const std::unique_ptr<CImage> strip(check(image->ImageConstructor(0)));
    check(strip->GetImageArea(image, &middle, nullptr, IMG_STRETCH_DELETE));
    const LockedPixels pixels(strip.get());
    return clear_specks(pixels, size) * image->XRes() * image->YRes() > LEAST_DUST * RectArea(&middle);
}

std::vector<RECT> boxes_on(CImage *image)
{
    std::vector<RECT> boxes;
    check(add_marks(image, nullptr, boxes));
    return boxes;
}

// Leaves of the page its print and the points that belong to it.
void take_specks_out(CImage *image, CImage *print)
{
    const LockedPixels page(image), clean(print);
    const int bytes = (page.width + 7) / 8;
    for (int y = 0; y < page.height; ++y) // only the specks stay
        for (int i = 0; i < bytes; ++i)
            page.line(y)[i] &= uint8_t(~clean.line(y)[i]);
    const int smallest = image->YRes() / LETTERS_PER_INCH;
    std::vector<RECT> letters = boxes_on(print);
    std::erase_if(letters, [=](const RECT &box) { return Height(box) < smallest || Height(box) > image->YRes() / 2; });
    for (const RECT &point : points_of_print(boxes_on(image), std::move(letters)))
        check(print->CopyRect(&point, image, &point, IMG_STRETCH_DELETE));
    for (int y = 0; y < page.height; ++y)
        std::copy_n(clean.line(y), bytes, page.line(y));
}

// Clears specks when the page is covered with them.
bool clear_dust(CImage *image, int size)
{
    const std::unique_ptr<CImage> copy(check(image->ImageConstructor(0)));
    check(copy->GetImageArea(image, nullptr, nullptr, IMG_STRETCH_DELETE));
    const LockedPixels page(image), print(copy.get());
    if (!clear_specks(print, size) || !BlankPaper(page, print, size, image->XRes()).is_dusty())
        return false;
    take_specks_out(image, copy.get());
    return true;
}

} // namespace

ZOVERR ClearDust(CImage *image)
{
    return status_of([&] {
        constexpr int LEAST_RESOLUTION = 190; // coarser pages have periods of that size
        const int size = image->XRes() / SPECKS_PER_INCH;
        if (std::min(image->XRes(), image->YRes()) < LEAST_RESOLUTION || image->Height() < 8)
            return;
        if (may_be_dusty(image, size) && clear_dust(image, size))
            clear_dust(image, 2 * size); // of a crowd, many specks touch each other
    });
}
