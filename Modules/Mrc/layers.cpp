/*
 * Reads the layers of a TIFF page and mixes them into lines of RGB. The constructor takes the
 * page's size and resolution, then lets read() sort the page and the directories below it into
 * background, mask and foreground by their layer tag. Afterwards line() needs no file: the mask
 * picks a layer for each pixel, and Layer::at() finds the colour there, or the layer's base colour
 * where it has no pixels.
 */
#include "layers.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr uint32_t TAG_BASE_COLOR = 434, TAG_IMAGE_LAYER = 34732;
// At four bytes a pixel, this holds a layer to 512 MiB.
constexpr uint64_t MOST_PIXELS = uint64_t(1) << 27;
constexpr int MOST_LAYERS = 16;
enum { BACKGROUND = 1, MASK = 2, FOREGROUND = 3 };

// The values of a tag. Whether their count comes along depends on how well libtiff knows the tag.
struct Values {
    // A tag that is unknown or absent leaves count at 0, which callers must check before they
    // touch data. The memory is libtiff's and lasts no longer than the current directory, so the
    // values are used at once.
    Values(TIFF *tiff, uint32_t tag)
    {
        const TIFFField *const field = TIFFFieldWithTag(tiff, tag);
        if (!field)
            return;
        type = TIFFFieldDataType(field);
        if (!TIFFFieldPassCount(field))
            count = TIFFGetField(tiff, tag, &data) && data ? uint32_t(std::max(TIFFFieldReadCount(field), 0)) : 0;
        else if (!TIFFGetField(tiff, tag, &count, &data) || !data)
            count = 0;
    }

    TIFFDataType type = TIFF_NOTYPE;
    uint32_t count = 0;
    const void *data = nullptr;
};

uint32_t layer_kind(TIFF *tiff)
{
    const Values values(tiff, TAG_IMAGE_LAYER);
    if (!values.count)
        return 0;
    return values.type == TIFF_SHORT ? *static_cast<const uint16_t *>(values.data)
                                     : *static_cast<const uint32_t *>(values.data);
}

Color base_color(TIFF *tiff, Color otherwise)
{
    const Values values(tiff, TAG_BASE_COLOR);
    if (values.count < 3 || values.type != TIFF_BYTE)
        return otherwise;
    const auto *const samples = static_cast<const uint8_t *>(values.data);
    return {samples[0], samples[1], samples[2]};
}

} // namespace

bool is_layer(TIFF *tiff) { return layer_kind(tiff) != 0; }

// Without layers of their own, the background is white and the foreground black.
LayeredPage::LayeredPage(TIFF *tiff) : background_{.color = {255, 255, 255}}
{
    const tdir_t page = TIFFCurrentDirectory(tiff);
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &width_);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &height_);
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &xres_);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &yres_);
    uint16_t count = 0;
    const uint64_t *places = nullptr;
    std::vector<uint64_t> below;
    // Copied, because the list belongs to the directory that the loop below leaves.
    if (TIFFGetField(tiff, TIFFTAG_SUBIFD, &count, &places))
        below.assign(places, places + count);

    // Needs the page's size and resolution from above, by which it scales the layers.
    read(tiff);
    // The page counts as the first, so 15 more are read at most. The limit holds over all the
    // chains together and also ends one that runs in a circle.
    int layers = 1;
    for (const uint64_t place : below)
        for (bool isThere = TIFFSetSubDirectory(tiff, place); isThere && ++layers <= MOST_LAYERS;
             isThere = !TIFFLastDirectory(tiff) && TIFFReadDirectory(tiff))
            read(tiff);
    TIFFSetDirectory(tiff, page);
    // line() looks into the mask with the page's own coordinates, so the sizes must be equal.
    if (mask_.pixels.empty() || mask_.width != width_ || mask_.height != height_)
        throw std::runtime_error("no mask");
}

void LayeredPage::read(TIFF *tiff)
{
    const uint32_t kind = layer_kind(tiff);
    if (kind < BACKGROUND || kind > FOREGROUND)
        return;
    Layer &layer = kind == BACKGROUND ? background_ : kind == MASK ? mask_ : foreground_;
    // Two images of one kind would need joining. A layer that yielded only a colour does not count
    // as the first.
    if (!layer.pixels.empty())
        throw std::runtime_error("a page in several parts");
    // Before the checks, so that a layer whose pixels are missing or too many still lends its
    // colour.
    layer.color = base_color(tiff, layer.color);
    TIFFGetField(tiff, TIFFTAG_IMAGEWIDTH, &layer.width);
    TIFFGetField(tiff, TIFFTAG_IMAGELENGTH, &layer.height);
    if (!layer.width || !layer.height || uint64_t(layer.width) * layer.height > MOST_PIXELS)
        return;

    float xres = 0, yres = 0, left = 0, top = 0;
    TIFFGetField(tiff, TIFFTAG_XRESOLUTION, &xres);
    TIFFGetField(tiff, TIFFTAG_YRESOLUTION, &yres);
    TIFFGetField(tiff, TIFFTAG_XPOSITION, &left);
    TIFFGetField(tiff, TIFFTAG_YPOSITION, &top);
    // A page of 300 dpi with a layer of 100 gives 1/3: three pixels of the page share one of the
    // layer.
    const bool isScaled = xres > 0 && yres > 0 && xres_ > 0 && yres_ > 0; // else it is as large as the page
    layer.across = isScaled ? double(xres) / xres_ : double(layer.width) / width_;
    layer.down = isScaled ? double(yres) / yres_ : double(layer.height) / height_;
    // Positions are in the unit of the resolution, so 2 inches at 300 dpi become 600 pixels of the
    // page.
    layer.left = double(left) * xres_;
    layer.top = double(top) * yres_;

    std::vector<uint32_t> pixels(size_t(layer.width) * layer.height);
    if (TIFFReadRGBAImageOriented(tiff, layer.width, layer.height, pixels.data(), ORIENTATION_TOPLEFT, 0))
        layer.pixels = std::move(pixels);
}

Color LayeredPage::Layer::at(uint32_t x, uint32_t y) const
{
    // Taken at the pixel's middle. With a left of 600 and an across of 1/3, x = 900 gives 100.17,
    // hence column 100.
    const double column = (x + 0.5 - left) * across, row = (y + 0.5 - top) * down;
    if (pixels.empty() || !(column >= 0 && row >= 0 && column < width && row < height)) // a damaged place is no number
        return color;
    const uint32_t pixel = pixels[size_t(row) * width + size_t(column)];
    return {uint8_t(TIFFGetR(pixel)), uint8_t(TIFFGetG(pixel)), uint8_t(TIFFGetB(pixel))};
}

// y must be below the page's height, and out must hold three bytes for each pixel of its width.
// Black in the mask shows the foreground.
void LayeredPage::line(uint32_t y, uint8_t *out) const
{
    for (uint32_t x = 0; x < width_; ++x, out += 3) {
        const bool isInFront = TIFFGetR(mask_.pixels[size_t(y) * width_ + x]) < 128;
        const Color color = (isInFront ? foreground_ : background_).at(x, y);
        std::copy(color.begin(), color.end(), out);
    }
}
