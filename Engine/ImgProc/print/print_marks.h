// What can be measured in zones to tell their kind of print: characters, their outlines, and the lower edge of the text.
#pragma once

#include <vector>

#include "ImgProc/print/long_strokes.h"
#include "img.h"

struct PrintMarks {
    static constexpr size_t MOST_BOXES = 512;

    // Resolutions that no page has count as 300.
    explicit PrintMarks(SIZE resolution);

    // Adds a copy of a zone; `origin` is its place on the page.
    void measure(CImage &zone, POINT origin);
    bool is_full() const { return boxes.size() >= MOST_BOXES; }
    int letters() const { return int(boxes.size()); }

    SIZE resolution;
    std::vector<RECT> boxes; // of characters
    std::vector<RECT> small; // of all that may be a dot
    std::vector<LongStroke> strokes;
    std::vector<int32_t> heights, widths, gaps; // histograms; gaps are white columns between characters
    std::vector<int32_t> thickness;             // histogram of black runs
    int rejected = 0;                           // specks, and what is too large for a character
    int unfollowed = 0, followed = 0;           // characters without and with a look at their outline
    int curves = 0, bumps = 0, uprights = 0;    // in the outlines
    int emptyRuns = 0;                          // of white columns
    int lowPoints = 0, levelPoints = 0;         // of the text's lower edge, and those as low as the one before

private:
    struct Search;
    static int32_t component(const RECT *box, int32_t x, int32_t y, void *user);
    bool add(Search &search, const RECT &box, POINT start);
    void merge_or_keep(size_t first, const RECT &box);
    void measure_lower_edge(const std::vector<int> &profile, int height, int mostLowPoints);
    void follow(CImage &zone, const RECT &box);
    void look_along(const std::vector<uint8_t> &outline, int height);
};
