// A page of a TIFF file as libtiff sees it, line by line.
//
// Black-and-white pages are read by lines, greys and colours of a byte each strip by strip as they are; all others as coloured
// pixels, from which transparency is laid over white and greys are taken back. Pages stay as they are stored, whatever way up
// they say they are.
#pragma once

#include <cstdint>
#include <memory>
#include <tiffio.h>
#include <vector>

#include "layers.h"
#include "mrcmodule.h"

class TiffFile {
public:
    explicit TiffFile(MRCSTREAM *stream); // throws std::runtime_error for a file that libtiff refuses
    ~TiffFile() { TIFFClose(tiff_); }
    TiffFile(const TiffFile &) = delete;
    TiffFile &operator=(const TiffFile &) = delete;

    int pages() { return int(TIFFNumberOfDirectories(tiff_)); }
    bool select(int page);

    int width() const { return int(width_); }
    int height() const { return int(height_); }
    int resolution(uint32_t tag) const;
    // The one type that holds the page without loss; 0 for a page that cannot be read.
    int type() const { return type_; }

    // False for a line that is lost.
    bool line(uint8_t *out);

private:
    int find_type();
    bool find_layers();
    void read_plain_strip();
    void read_strip();
    template <class Pixels>
    void find_lost_lines(const Pixels &pixels, size_t rowLength);

    struct Source {
        MRCSTREAM *stream;
        uint64_t position = 0;
        int errors = 0; // that libtiff told
    } source_;
    TIFF *tiff_ = nullptr;
    uint32_t width_ = 0, height_ = 0;
    int type_ = 0;
    std::unique_ptr<LayeredPage> layers_; // of a page that is made of them
    bool byLines_ = false, whiteIsOne_ = false;
    uint32_t row_ = 0;
    uint32_t stripStart_ = 0, stripEnd_ = 0, stripGood_ = 0; // rows in pixels_, and where the lost ones begin
    bool veiled_ = false;                                    // colours are not yet weakened by their transparency
    std::vector<uint32_t> pixels_;
    uint32_t plainBytes_ = 0;  // of a pixel that is stored as it is wanted; 0: it is not
    bool differences_ = false; // of neighbours, still to be added up
    std::vector<uint8_t> plain_;
};
