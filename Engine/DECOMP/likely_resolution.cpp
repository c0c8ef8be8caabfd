// The letters are measured in a few strips across the page: all of them would take as long as half the layout.
#include "DECOMP/likely_resolution.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "DECOMP/flow.h"
#include "img.h"
#include "kernels.h"

namespace decomp {

namespace {

constexpr int LEAST_HEIGHT = 5, MOST_HEIGHT = 255; // pixels

// Heights of what can be letters. Each counts as often as it is high, so dots and dust weigh little.
class LetterHeights {
public:
    bool add(CImage &page, const RECT &strip)
    {
        constexpr int LINE_STEP = 4, LONGEST_OUTLINE = 4 * MOST_HEIGHT;
        strip_ = strip;
        return ImageSegmentationStep(&page, &strip, visit, LINE_STEP, LONGEST_OUTLINE, this) != 0;
    }

    // 0 when there are too few letters to tell.
    int middle() const
    {
        constexpr int FEWEST = 60;
        if (letters_ < FEWEST)
            return 0;
        int height = 0;
        for (int below = 0; 2 * below < sum_; ++height)
            below += count_[size_t(height)] * height;
        return height - 1;
    }

private:
    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto &self = *static_cast<LetterHeights *>(user);
        const int w = Width(*box), h = Height(*box);
        const bool cut = box->top <= self.strip_.top || box->bottom >= self.strip_.bottom;
        if (!cut && h >= LEAST_HEIGHT && h <= MOST_HEIGHT && w <= 3 * h && h <= 4 * w) {
            ++self.count_[size_t(h)];
            ++self.letters_;
            self.sum_ += h;
        }
        return 1;
    }

    RECT strip_{};
    std::array<int, MOST_HEIGHT + 1> count_{};
    int letters_ = 0, sum_ = 0;
};

int letter_height(CImage &page)
{
    constexpr int STRIPS = 4, SHARE = 4; // a quarter of the page
    const int width = page.Width(), height = page.Height();
    LetterHeights heights;
    for (int i = 0; i < STRIPS; ++i) {
        const int middle = (2 * i + 1) * height / (2 * STRIPS), half = height / (2 * STRIPS * SHARE);
        if (half > 0 && !heights.add(page, {0, middle - half, width, middle + half}))
            return 0;
    }
    return heights.middle();
}

// Whether a resolution makes the page a sheet of letter, legal or A4 paper, upright or lying.
bool is_common_paper(const CImage &page, double xres, double yres)
{
    constexpr struct {
        double width, height;
    } SHEETS[] = {{8.5, 11}, {8.5, 14}, {8.27, 11.69}};
    const double across = page.Width() / xres, down = page.Height() / yres;
    const auto near = [](double length, double wanted) { return std::abs(length - wanted) < wanted / 40; };
    return std::any_of(std::begin(SHEETS), std::end(SHEETS), [&](const auto &sheet) {
        return (near(across, sheet.width) && near(down, sheet.height)) ||
               (near(across, sheet.height) && near(down, sheet.width));
    });
}

// The resolution down the page that makes it common paper, as scanners are set to; else the one at which its letters are
// as high as those of common print. 0 when the image's own will do. Of 336 pages of all kinds 326 have letters of 15 to 28
// pixels at 300 dpi.
int likely_resolution(CImage &page)
{
    constexpr int COMMON_HEIGHT = 21, COMMON_RESOLUTION = 300;
    constexpr double MOST = 1.32, LEAST = 0.7;
    const int own = page.YRes();
    if (is_common_paper(page, page.XRes(), own))
        return 0;
    for (const int usual : {300, 200, 400, 600, 150})
        if (is_common_paper(page, double(usual) * page.XRes() / own, usual))
            return usual;
    const double likely = double(letter_height(page)) * COMMON_RESOLUTION / COMMON_HEIGHT;
    return likely > 0 && (own > MOST * likely || own < LEAST * likely) ? int(likely) : 0;
}

} // namespace

LikelyResolution::LikelyResolution(Context &context) : c_(context), page_(context.image)
{
    const int likely = likely_resolution(*page_);
    if (!likely)
        return;
    lock_ = std::make_unique<BitmapLock>(page_);
    if (!*lock_)
        return;
    tagIMAGE pixels{};
    pixels.bits = lock_->bits();
    pixels.width = page_->Width();
    pixels.height = page_->Height();
    pixels.bytesPerLine = page_->BytesPerLine();
    pixels.xres = std::max(1, int(int64_t(likely) * page_->XRes() / page_->YRes()));
    pixels.yres = likely;
    pixels.bitsPerPixel = 1;
    view_ = std::make_unique<CImage>();
    if (!view_->Attach(pixels))
        return;
    c_.image = view_.get();
    MeasurePage(c_);
}

LikelyResolution::~LikelyResolution() { c_.image = page_; }

} // namespace decomp
