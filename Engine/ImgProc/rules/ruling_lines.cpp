// Ruling lines of a page, and the edges of its shapes, as line records in the coordinates of the caller's image.
//
// The search runs on the recognition image, which may be larger; lengths go there and results come back by its factor.

#include <climits>
#include <optional>

#include "Ground/hand_out.h"
#include "Ground/side_by_side.h"
#include "IMG/image_calls.h"
#include "ImgProc/owned_bitmap.h"
#include "ImgProc/rules/chain_codes.h"
#include "ImgProc/rules/page_rules.h"
#include "ImgProc/rules/rule_search.h"
#include "imgproc.h"

namespace {

constexpr int USUAL_JOINING = 16;

RECT to_bin(const CImage *image, const CImage *bin, const RECT *area)
{
    if (!area)
        return bin->Bounds();
    const RECT inside = {image->Or2Bn(area->left), image->Or2Bn(area->top), image->Or2Bn(area->right),
                         image->Or2Bn(area->bottom)};
    check(bin->RectValidate(&inside));
    return inside;
}

// RuleSearch finds only lines that run along x. Upright ones come from the transposed page, so
// their x and y change places here: a rule from (100, 40) to (900, 42) ends up from (40, 100) to
// (42, 900) at factor 1.
tagZOVLINE to_record(const CImage *image, const RulingLine &rule, bool vertical)
{
    tagZOVLINE line{};
    line.x1 = image->Bn2Or(vertical ? rule.y1 : rule.x1);
    line.y1 = image->Bn2Or(vertical ? rule.x1 : rule.y1);
    line.x2 = image->Bn2Or(vertical ? rule.y2 : rule.x2);
    line.y2 = image->Bn2Or(vertical ? rule.x2 : rule.y2);
    // Scaling down can turn a thin rule's thickness into 0, and a huge one would not fit 16 bits,
    // hence the limits before the cast.
    line.thickness = uint16_t(std::clamp(image->Bn2Or(rule.thickness), 1, USHRT_MAX));
    return line;
}

// What is looked at: the recognition image, or a part of it.
class SearchedPage {
public:
    SearchedPage(CImage *image, const RECT *area)
        : image_(image), bin_(check(GetBinImg(image, BIN_ENHANCED))), inside_(to_bin(image, bin_, area)), pixels_(bin_)
    {
    }

    // The limits are a copy because the lengths in it are overwritten with those of the
    // recognition image. Slope and joining are passed on unscaled.
    std::vector<tagZOVLINE> search(bool vertical, RuleLimits limits) const
    {
        limits.minLength = image_->Or2Bn(limits.minLength);
        limits.maxThickness = image_->Or2Bn(limits.maxThickness);
        // -1 is handed on as it is. Other values are scaled in double and capped, since the
        // INT_MAX from rules_of_page times a factor of 2 would overflow an int.
        if (limits.maxLength != -1)
            limits.maxLength =
                int(std::min(limits.maxLength * double(image_->GetEnhancementFactor()), double(INT_MAX)));
        std::vector<tagZOVLINE> lines;
        for (const RulingLine &rule : vertical ? upright(limits) : level(limits))
            lines.push_back(to_record(image_, rule, vertical));
        return lines;
    }

private:
    std::vector<RulingLine> level(const RuleLimits &limits) const
    {
        return RuleSearch(pixels_, {bin_->XRes(), bin_->YRes()}, limits).run(inside_);
    }
    std::vector<RulingLine> upright(const RuleLimits &limits) const
    {
        // With lines and columns exchanged, the resolutions and the sides of the rectangle must be
        // exchanged too: top becomes left, bottom becomes right.
        const OwnedBitmap columns = transpose(pixels_);
        return RuleSearch(columns, {bin_->YRes(), bin_->XRes()}, limits)
            .run({inside_.top, inside_.left, inside_.bottom, inside_.right});
    }

    const CImage *const image_;
    // Members are initialised in this order. inside_ and pixels_ are both made from bin_, so it
    // must stay ahead of them.
    CImage *const bin_;
    const RECT inside_;
    const LockedPixels pixels_;
};

int rounded(double value) { return int(value + 0.5); }

// These vectors were found in the caller's own image, so no factor applies. The end is rounded
// after the sum: 10.4 and 5.4 give 16, where rounding each first would give 15.
std::vector<tagZOVLINE> to_records(const std::vector<PlacedVector> &vectors)
{
    std::vector<tagZOVLINE> lines;
    for (const PlacedVector &v : vectors) {
        tagZOVLINE line{};
        line.x1 = rounded(v.x);
        line.y1 = rounded(v.y);
        line.x2 = rounded(v.x + v.dx);
        line.y2 = rounded(v.y + v.dy);
        line.thickness = 1;
        lines.push_back(line);
    }
    return lines;
}

// The first black line of every column; the lower edge where a column is white.
std::vector<int> upper_profile(const BitmapView &pixels, const RECT &rect)
{
    // rect.bottom marks a column as still white, as no scanned line has that number. `missing`
    // ends the scan once every column has its value.
    std::vector<int> profile(size_t(rect.right - rect.left), rect.bottom);
    int missing = rect.right - rect.left;
    for (int y = rect.top; y < rect.bottom && missing; ++y)
        for (int x = FindNextBlack(pixels.line(y), rect.right, rect.left); x < rect.right;
             x = FindNextBlack(pixels.line(y), rect.right, x + 1))
            if (int &top = profile[size_t(x - rect.left)]; top == rect.bottom) {
                top = y;
                --missing;
            }
    return profile;
}

} // namespace

// `thickest` divides the resolution across the line, so it must not be 0. At 300 pixels per inch
// and a value of 10, a rule needs 60 pixels of length and may be 30 thick.
PageRules rules_of_page(CImage *image, const RECT *area, int thickest)
{
    constexpr int SHORTEST = 5, STEEPEST = 25; // of an inch; per mille
    const SearchedPage page(image, area);
    const auto limits = [&](int along, int across) {
        return RuleLimits{along / SHORTEST, INT_MAX, across / thickest, STEEPEST, USUAL_JOINING};
    };
    PageRules rules;
    side_by_side([&] { rules.vertical = page.search(true, limits(image->YRes(), image->XRes())); },
                 [&] { rules.horizontal = page.search(false, limits(image->XRes(), image->YRes())); });
    return rules;
}

// Both outputs are written before the search starts, so they must not be null, and a search that
// fails leaves an empty list beside its status.
ZOVERR ImgSearchLine2(CImage *image, const RECT *area, int32_t vertical, tagZOVLINE **lines, int32_t *count,
                      int32_t minLength, int32_t maxLength, int32_t maxThickness, int32_t maxSlope, int32_t joining)
{
    *lines = nullptr;
    *count = 0;
    return status_of([&] {
        hand_out(SearchedPage(image, area).search(vertical, {minLength, maxLength, maxThickness, maxSlope, joining}),
                 lines, count);
    });
}

ZOVERR ImgSearchLine(CImage *image, const RECT *area, int32_t vertical, tagZOVLINE **lines, int32_t *count,
                     int32_t minLength, int32_t maxLength, int32_t maxThickness, int32_t maxSlope)
{
    return ImgSearchLine2(image, area, vertical, lines, count, minLength, maxLength, maxThickness, maxSlope,
                          USUAL_JOINING);
}

// Without effect: lines are handed out, not marked in an image.
void SearchLined(CImage *) {}

// Follows the upper edge of the black in the rectangle and hands out the vectors that agree with
// the fitted line. The status is dropped, so a failure and an edge without a line look the same to
// the caller.
void iranykodokt(CImage *image, const RECT *rect, tagZOVLINE **lines, int32_t *count)
{
    *lines = nullptr;
    *count = 0;
    status_of([&] {
        if (image->BitsPerPixel() != 1)
            throw ZOV_IMG_DEPTH;
        const RECT area = rect ? *rect : image->Bounds();
        check(image->RectValidate(&area));
        const std::vector<int> profile = upper_profile(LockedPixels(image), area);
        std::vector<EdgePiece> pieces;
        EdgeFit edge;
        // The profile's values are already lines of the image, but its positions count from the
        // left side of the rectangle; area.left makes up for that.
        if (edge_pieces(profile, INT_MAX, 1, pieces) && edge.fit(profile, area.left, pieces))
            hand_out(to_records(edge.vectors()), lines, count);
    });
}

void vonalt(CImage *image, int32_t x, int32_t y, tagZOVLINE **lines, int32_t *count)
{
    *lines = nullptr;
    *count = 0;
    status_of([&] {
        if (image->BitsPerPixel() != 1)
            throw ZOV_IMG_DEPTH;
        // The bounds come first because GetPixel is called only for a point inside. A white point
        // gives an empty result.
        if (x < 0 || y < 0 || x >= image->Width() || y >= image->Height() || !image->GetPixel(x, y))
            return;
        hand_out(to_records(outline_vectors(image, {x, y})), lines, count);
    });
}
