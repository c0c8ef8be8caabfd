/* A plain raster of 1, 8 or 24 bits a pixel: in memory of its own, in the caller's, or in an image that it keeps locked.
 *
 *   PIXELS page;
 *   page.read_file("scan.tif");
 *   PIXELS small;
 *   small.allocate(page.x_size() / 4, page.y_size() / 4, 8, 75, 75, true);
 *   small.reducing_paste(4, 0, 0, &page, 0, 0, page.x_size(), page.y_size(), 0);
 *   small.write_file("small.png", FF_PNG, 0);
 *
 * Sides have at most 32767 pixels. Failures end in the exception of global_log (baselib.h).
 */
#ifndef PIXELS_H
#define PIXELS_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <memory>

struct RGB8 {
    uint8_t red = 0, green = 0, blue = 0;

    RGB8() = default;
    RGB8(uint8_t red, uint8_t green, uint8_t blue) : red(red), green(green), blue(blue) {}
};

class QV_EXPORT PIXELS {
public:
    PIXELS() = default;
    /* Another view of the same pixels, which live as long as one of the two. */
    PIXELS(const PIXELS &other) = default;
    PIXELS(const PIXELS &other, bool own);
    PIXELS(HIMG image, bool own) { assign(image, own); }
    PIXELS &operator=(const PIXELS &other) = default;
    ~PIXELS() = default;

    /* Lets the pixels go. What is owned ends with its last view: memory is deleted, an image freed. */
    void detach();
    /* Answers the bytes of the raster, as the others do. New memory is not cleared. */
    int32_t allocate(int32_t x, int32_t y, int32_t bits, int16_t xres, int16_t yres, bool zero_is_black);
    /* data: from new unsigned char[] when it is to be owned. */
    void assign(int32_t x, int32_t y, int32_t bytes_per_line, int32_t bits, unsigned char *data, bool own, int16_t xres,
                int16_t yres, bool zero_is_black);
    /* Unlocked again by detach(). An image to be owned is freed after a failure as well. */
    void assign(HIMG image, bool own);

    /* The first page, as it is in the file. */
    int32_t read_file(const char *path);
    /* format: FF_... of zovtypes.h; -1: one that suits the depth. append: 1 adds a page. */
    int32_t write_file(const char *path, int32_t format, int32_t append) const;

    int32_t x_size() const { return xSize_; }
    int32_t y_size() const { return ySize_; }
    int32_t bits_per_pixel() const { return bits_; }
    int32_t bytes_per_line() const { return bytesPerLine_; } /* below 0 when line 0 lies last in memory */
    int16_t x_resolution() const { return xres_; }
    int16_t y_resolution() const { return yres_; }
    int32_t max_pixel_value() const { return bits_ > 8 ? 255 : (1 << bits_) - 1; }
    int32_t black_pixel_value() const { return zeroIsBlack_ ? 0 : max_pixel_value(); }
    /* The byte that holds the pixel. */
    unsigned char *image_data(int32_t x, int32_t y) const
    {
        return data_ + int64_t(y) * bytesPerLine_ + int64_t(x) * bits_ / 8;
    }

    void invert(); /* other values, same picture */
    void rotate(int quarter_turns); /* 1 to 3, to the left; other views keep their picture */
    /* A cleaned copy, to be deleted by the caller; null when there was nothing to clean. 1 bit only. */
    void despeckle(PIXELS **out) const;

    /* These copy as much of an area as fits in. Between depths a grey value stands for all three bytes of a colour, a
     * colour's middle byte for its grey, and 128 and more for a set bit; what is black is not looked at. */
    void paste_in(int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy, int32_t width, int32_t height);
    /* Every pixel of the area becomes a square. */
    void enlarging_paste(int32_t factor, int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy,
                         int32_t width, int32_t height);
    /* Every square of the area becomes a pixel, its mean: rounded down (rounding above 0), up (below) or to the nearest. */
    void reducing_paste(int32_t factor, int32_t dx, int32_t dy, const PIXELS *source, int32_t sx, int32_t sy,
                        int32_t width, int32_t height, int32_t rounding);

private:
    struct Hold;
    void describe(int64_t x, int64_t y, int32_t bits, int32_t xres, int32_t yres, bool zeroIsBlack);
    void take(HIMG image, bool own);
    int32_t bytes() const { return int32_t(ySize_ * int64_t(bytesPerLine_ < 0 ? -bytesPerLine_ : bytesPerLine_)); }
    HIMG image() const;

    int16_t xSize_ = 0, ySize_ = 0;
    int32_t bytesPerLine_ = 0, bits_ = 0;
    int16_t xres_ = 0, yres_ = 0;
    bool zeroIsBlack_ = true;
    unsigned char *data_ = nullptr;
    std::shared_ptr<Hold> hold_; /* of memory to delete, or of an image */
};

#endif
#endif
