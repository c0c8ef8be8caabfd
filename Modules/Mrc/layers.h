// A page of layers: a black-and-white mask chooses for each pixel between the colours of a foreground and those of a
// background, both mostly of a lower resolution. The mask is the page itself, the others hang below it.
#pragma once

#include <array>
#include <cstdint>
#include <tiffio.h>
#include <vector>

using Color = std::array<uint8_t, 3>;

bool is_layer(TIFF *tiff);

class LayeredPage {
public:
    // The file stands on the page, and does so again afterwards. Throws std::runtime_error for a page without a mask, or
    // with one that cannot be read.
    explicit LayeredPage(TIFF *tiff);

    void line(uint32_t y, uint8_t *out) const; // red, green, blue

private:
    struct Layer {
        uint32_t width = 0, height = 0;
        std::vector<uint32_t> pixels{}; // none: its one color everywhere
        Color color{};
        double left = 0, top = 0, across = 1, down = 1; // where it lies, and its pixels for one of the page

        Color at(uint32_t x, uint32_t y) const;
    };
    void read(TIFF *tiff);

    Layer background_, mask_, foreground_;
    float xres_ = 0, yres_ = 0;
    uint32_t width_ = 0, height_ = 0;
};
