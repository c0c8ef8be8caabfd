#include "pdf_scan.h"

#include <algorithm>
#include <deque>

#include "imgapi.h"
#include "pdf_black_white.h"
#include "rects.h"

namespace {

constexpr int CELL = 64, PAGE_TO_OTHERS = 8; // pixels; in cells

// Puts down which cells have other pixels than black and white, and how many.
class OtherCells {
public:
    explicit OtherCells(const RECT &page)
        : page_(page), columns_(size_t(page.right / CELL + 1)), marks_(columns_ * size_t(page.bottom / CELL + 1))
    {
    }
    void add(int x, int y)
    {
        bool &mark = marks_[size_t(y / CELL) * columns_ + size_t(x / CELL)];
        count_ += !mark;
        mark = true;
    }
    bool are_few() const { return count_ * PAGE_TO_OTHERS <= marks_.size(); }

    // Row by row, so that a slanted stamp brings little of the print around it.
    std::vector<RECT> places() const
    {
        std::vector<RECT> places;
        for (size_t i = 0; i < marks_.size(); ++i) {
            const int left = int(i % columns_) * CELL, top = int(i / columns_) * CELL;
            if (marks_[i] && i % columns_ && marks_[i - 1])
                places.back().right = left + CELL;
            else if (marks_[i])
                places.push_back({left, top, left + CELL, top + CELL});
        }
        for (RECT &place : places)
            place = Intersect(place, page_);
        return places;
    }

private:
    const RECT page_;
    const size_t columns_;
    std::deque<bool> marks_; // row by row
    size_t count_ = 0;
};

// Eight pixels to a byte; a set bit is black.
void pack(const uint8_t *line, int width, int y, std::vector<uint8_t> &bits, OtherCells &others)
{
    std::fill(bits.begin(), bits.end(), uint8_t(0));
    for (int left = 0; left < width; left += CELL) {
        unsigned shades = 0;
        for (int x = left; x < std::min(left + CELL, width); ++x) {
            const uint8_t *const pixel = line + 3 * size_t(x);
            shades |= (pixel[0] ^ pixel[1]) | (pixel[0] ^ pixel[2]) | ((pixel[0] + 1) & 0xFE);
            bits[size_t(x / 8)] |= uint8_t((pixel[1] < 128) << (7 - x % 8));
        }
        if (shades)
            others.add(left, y);
    }
}

} // namespace

Scan scan_of(HIMG image)
{
    IMG_INFO info{};
    void *reader = nullptr;
    uint16_t bytesPerLine = 0;
    if (ImgGetInfo(image, &info) != ZOV_OK || info.bitsPerPixel != 24 ||
        ImgStartRead(image, nullptr, IMG_ROTATE_NO, &reader, &bytesPerLine) != ZOV_OK)
        return {picture_of(image, nullptr), {}};
    std::vector<uint8_t> line(3 * size_t(info.width) + 8), bits(size_t(info.width + 7) / 8);
    Jbig2Picture picture(info.width, info.height);
    OtherCells others({0, 0, info.width, info.height});
    bool good = true;
    for (int y = 0; y < info.height && good; ++y) {
        good = ImgLineRead(reader, line.data()) == ZOV_OK;
        pack(line.data(), info.width, y, bits, others);
        picture.add(bits.data());
        good = good && others.are_few();
    }
    ImgStopRead(reader);
    if (!good)
        return {picture_of(image, nullptr), {}};
    return {picture_of_data(CAIRO_MIME_TYPE_JBIG2, picture.end()), others.places()};
}
