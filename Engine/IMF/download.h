// A page line by line into two images at once: a small one to look at, and one in black and white to read.
//
//   Download download(shape, reduction);
//   while (...) download.line(pixels);
//   DownloadedPages pages = download.finish(flags, {});
//
// The view is made of the means of blocks of pixels. Pages are prepared when all lines are there, and the view follows:
// turned, straightened and inverted like the page, and cut with it where it is a book spread. Failures are thrown.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "img.h"
#include "imgapi.h"

struct IncomingPage {
    SIZE size, resolution;
    uint16_t bitsPerPixel;
    const uint8_t *palette; // 768 bytes, or null
    int32_t layout;         // CONV_... of imgproc.h
};

struct DownloadedPages {
    std::unique_ptr<CImage> recognition[2], view[2]; // the second ones of the right page of a spread
    bool isBook = false;
};

// By how much the view is smaller: 1 to 4.
int32_t choose_reduction(SIZE resolution, bool hasPalette, int32_t flags);

class Download {
public:
    Download(const IncomingPage &page, int32_t reduction);

    void line(const uint8_t *pixels); // lines behind the last one are ignored
    bool is_complete() const { return received_ >= expected_; }

    struct Origin {
        bool isPrepared = false; // taken as it is
        bool isLayered = false;  // grey without any light is then a page that was not understood: 521
    };
    DownloadedPages finish(int32_t flags, Origin origin);

private:
    using Image = std::unique_ptr<CImage>;

    void start_view(uint16_t depth);
    const uint8_t *view_pixels(const uint8_t *pixels, const uint8_t *grey);
    void add_to_view(const uint8_t *pixels);
    void put_view_row(int32_t row);
    void cut_view(int32_t pageHeight);
    Image take_page();

    IncomingPage page_;
    std::array<uint8_t, 768> palette_{};
    int32_t reduction_;
    bool isInterlaced_ = false, hasPalette_ = false;
    int32_t channels_ = 1; // bytes of a pixel of the view
    bool isPlanar_ = false;
    std::vector<uint8_t> greyTable_;     // of a palette of greys
    std::vector<uint8_t> grey_, colors_; // a line in other pixels
    std::vector<std::vector<uint16_t>>
        sums_; // of the lines of a row of the view; for each colour where these come apart
    int64_t received_ = 0, expected_;
    int32_t inRow_ = 0;
    POINT spare_{}; // pixels and lines before the first block, which end the page once it is turned round

    struct EndConversion {
        void operator()(void *converter) const;
    };
    std::unique_ptr<void, EndConversion> converter_;
    Image view_;
    std::unique_ptr<BitmapLock> viewLock_;
};
