// The text lines of a page that may be seen at an angle.
//
//   TextLineSearch search(image, transform);  // the transform: how the page lies, as far as known
//   search.add(...);                          // or search.segment(area): where the letters are
//   search.run();
//
// Tops and bottoms of the letters are joined to lines, without ascenders and descenders. Where the lines meet, the page is
// turned so that they no longer do, and all is measured once more, at most three times.
#pragma once

#include <optional>
#include <vector>

#include "geometry.h"
#include "img.h"

// On the page, the plane of the transform.
struct FittedTextLine {
    std::optional<IMG3D_SEGMENT> top, base;
};

class TextLineSearch {
public:
    TextLineSearch(CImage &image, const CTransform &page) : transform(page), image_(image) {}

    void add(int32_t x, int32_t y, int32_t steps);
    void segment(const RECT &area);
    void run();

    CTransform transform;
    std::optional<CTPoint> vanishing; // where the lines meet, in the image
    std::vector<IMG3D_LETTER> letters;
    std::vector<IMG3D_NODE> nodes;
    std::vector<FittedTextLine> lines;
    int textSize = 0; // from top line to base line

private:
    struct Side;
    static const Side TOP, BOTTOM;
    using Chain = std::vector<int32_t>; // letters from left to right

    void pass();
    void place_letters();
    void find_profile(IMG3D_LETTER &letter, const Side &side);
    void link(const Side &side);
    std::vector<Chain> chains() const;
    void merge_pieces(Chain &chain);
    Chain straightest(const Chain &chain) const;
    void keep_line(const Chain &chain);

    double height(const IMG3D_LETTER &letter) const;
    void classify(const Chain &line, const Side &side);
    void spread_classes(const Chain &line, const Side &side);
    struct SideLine;
    void sort_out_short(const Chain &line, const Side &side);
    SideLine side_line(const Chain &line, const Side &side);
    std::optional<double> line_slope(const Chain &line);
    std::optional<IMG3D_SEGMENT> fit(const Chain &line, const Side &side, std::optional<double> slope,
                                     int &letters) const;
    FittedTextLine measure(const Chain &line);
    struct Meeting {
        int lines;
        double way, y; // from the middle of the page
    };
    std::optional<CTPoint> meeting_point() const;
    std::optional<Meeting> meeting_in(double x0, double offset, bool all) const;
    int text_size() const;

    CImage &image_;
    std::vector<CTPoint> placed_; // the nodes on the page
    std::vector<Chain> found_;
};
