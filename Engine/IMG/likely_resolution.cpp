// The letters are measured in a few strips across the page: all of them would take as long as half the layout.
#include "IMG/likely_resolution.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "img.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int LEAST_HEIGHT = 5, MOST_HEIGHT = 255; // pixels
constexpr int COMMON_HEIGHT = 21, COMMON_RESOLUTION = 300;

// Heights of what can be letters. Each counts as often as it is high, so dots and dust weigh little. The dots that lead to
// the numbers of a contents page outweigh its letters all the same, and are left out.
class LetterHeights {
public:
    bool add(CImage &page, const RECT &strip)
    {
        constexpr int LINE_STEP = 4, LONGEST_OUTLINE = 4 * MOST_HEIGHT;
        strip_ = strip;
        return ImageSegmentationStep(&page, &strip, visit, LINE_STEP, LONGEST_OUTLINE, this) != 0;
    }

    bool enough() const { return letters_ >= 60; }

    // 0 when there are too few letters to tell.
    int middle() const
    {
        if (!enough())
            return 0;
        int height = 0;
        for (int below = 0; 2 * below < sum_; ++height)
            below += count_[size_t(height)] * height;
        return height - 1;
    }

    // What three of four letters reach; the last are dots and the smallest print.
    int low() const
    {
        int height = 0;
        for (int lower = 0; 4 * lower < letters_; ++height)
            lower += count_[size_t(height)];
        constexpr int FEWEST = 20; // a title alone will do
        return letters_ < FEWEST ? 0 : height - 1;
    }

private:
    static int32_t visit(const RECT *box, int32_t, int32_t, void *user)
    {
        auto &self = *static_cast<LetterHeights *>(user);
        const int w = box->right - box->left, h = box->bottom - box->top;
        const bool cut = box->top <= self.strip_.top || box->bottom >= self.strip_.bottom;
        const bool leads = is_dot_behind(self.last_, *box);
        self.last_ = *box;
        if (!cut && !leads && h >= LEAST_HEIGHT && h <= MOST_HEIGHT && w <= 3 * h && h <= 4 * w) {
            ++self.count_[size_t(h)];
            ++self.letters_;
            self.sum_ += h;
        }
        return 1;
    }

    // A row of them comes from left to right. Letters of one size, as in "000", stand closer to each other.
    static bool is_dot_behind(const RECT &last, const RECT &dot)
    {
        const int w = Width(dot), white = dot.left - last.right;
        const auto near = [](int a, int b) { return std::abs(a - b) <= 1; }; // pixels
        return near(w, Height(dot)) && near(w, Width(last)) && near(dot.top, last.top) && 2 * white > w &&
               white < 4 * w;
    }

    RECT strip_{}, last_{};
    std::array<int, MOST_HEIGHT + 1> count_{};
    int letters_ = 0, sum_ = 0;
};

// A quarter of the page will do, unless it holds few letters.
LetterHeights letter_heights(CImage &page)
{
    constexpr int STRIPS = 4, SHARE = 4;
    const int width = page.Width(), height = page.Height();
    LetterHeights heights;
    for (int i = 0; i < STRIPS; ++i) {
        const int middle = (2 * i + 1) * height / (2 * STRIPS), half = height / (2 * STRIPS * SHARE);
        if (half > 0 && !heights.add(page, {0, middle - half, width, middle + half}))
            return {};
    }
    if (heights.enough())
        return heights;
    LetterHeights all;
    return all.add(page, page.Bounds()) ? all : LetterHeights();
}

// Whether a resolution makes the page a sheet of letter, legal or A4 paper, upright or lying.
bool is_common_paper(const CImage &page, SIZE resolution)
{
    constexpr struct {
        double width, height;
    } SHEETS[] = {{8.5, 11}, {8.5, 14}, {8.27, 11.69}};
    const double across = double(page.Width()) / resolution.cx, down = double(page.Height()) / resolution.cy;
    const auto near = [](double length, double wanted) { return std::abs(length - wanted) < wanted / 40; };
    return std::any_of(std::begin(SHEETS), std::end(SHEETS), [&](const auto &sheet) {
        return (near(across, sheet.width) && near(down, sheet.height)) ||
               (near(across, sheet.height) && near(down, sheet.width));
    });
}

// Another resolution down the page, with pixels of the same shape.
SIZE in_proportion(SIZE resolution, int down)
{
    return {std::max(1, int(int64_t(down) * resolution.cx / resolution.cy)), down};
}

} // namespace

// The resolution that makes the page common paper, as scanners are set to; else the one at which its letters are as high
// as those of common print, 15 to 28 pixels at 300 dpi. The image's own when that will do.
SIZE likely_resolution(CImage &page)
{
    constexpr int USUAL[] = {300, 200, 400, 600, 150};
    constexpr SIZE STANDARD_FAX{204, 98};
    constexpr int ODD_FROM = 240; // a setting of some scanners; none lies between it and the common one
    constexpr double MOST = 1.32, LEAST = 0.7;
    constexpr int SMALL_PRINT = 2; // times as high: beside larger titles it would be too small to be found
    const SIZE own = page.Resolution();
    if (is_common_paper(page, own))
        return own;
    for (const int usual : USUAL)
        if (const SIZE likely = in_proportion(own, usual); is_common_paper(page, likely))
            return likely;
    for (const int usual : USUAL)
        if (is_common_paper(page, {usual, usual}))
            return {usual, usual};
    if (is_common_paper(page, STANDARD_FAX))
        return STANDARD_FAX;
    if (page.BitsPerPixel() != 1)
        return own;
    const LetterHeights heights = letter_heights(page);
    const auto at_height = [](int height) { return height * COMMON_RESOLUTION / COMMON_HEIGHT; };
    int likely = at_height(heights.middle());
    if (likely > own.cy)
        likely = std::max(int(own.cy), std::min(likely, at_height(SMALL_PRINT * heights.low())));
    const auto fits = [=](int figure) { return figure <= MOST * likely && figure >= LEAST * likely; };
    const bool lacksLines = own.cx > own.cy; // as faxes do
    if (likely && !(fits(own.cy) && (fits(own.cx) || lacksLines)))
        return {likely, likely};
    // No scanner is set to 250; it is 300 where the letters allow that.
    const bool isOdd = own.cx == own.cy && own.cy > ODD_FROM && own.cy < COMMON_RESOLUTION;
    return isOdd && fits(COMMON_RESOLUTION) ? SIZE{COMMON_RESOLUTION, COMMON_RESOLUTION} : own;
}

SIZE resolution_of_print(CImage &page)
{
    constexpr int LARGE = 2; // times as high as common print
    const SIZE likely = likely_resolution(page);
    const int print = page.BitsPerPixel() == 1 ? letter_heights(page).low() * COMMON_RESOLUTION / COMMON_HEIGHT : 0;
    return print > LARGE * likely.cy ? in_proportion(likely, print) : likely;
}

InSizeOfPrint::InSizeOfPrint(CImage &page) : page_(page)
{
    const SIZE print = resolution_of_print(page);
    if (print.cx == page.XRes() && print.cy == page.YRes())
        return;
    lock_ = std::make_unique<BitmapLock>(&page);
    if (!*lock_)
        return;
    auto view = std::make_unique<CImage>();
    if (view->Attach({lock_->bits(), page.Width(), page.Height(), page.BytesPerLine(), print.cx, print.cy,
                      page.BitsPerPixel()})) {
        view->binKey_ = page.binKey_; // what is known of its paper
        view_ = std::move(view);
    }
}

InSizeOfPrint::~InSizeOfPrint() = default;

CImage &InSizeOfPrint::image() const { return view_ ? *view_ : page_; }
