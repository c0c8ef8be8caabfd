// Kind of print: machine, needles, hand or bar code.
//
// A score starts in the middle. Equal heights and widths, bumps along strokes and regular gaps raise it towards needles;
// many different sizes and an uneven lower edge lower it towards hand writing. Too few characters leave a zone undecided.

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "IMG/likely_resolution.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "ImgProc/print/print_marks.h"
#include "imgproc.h"
#include "joined_dots.h"
#include "qvkit/kernels.h"

namespace {

constexpr int UNDECIDED = 4, MACHINE = 8, BAR_CODE = 16; // scores
constexpr int LOWEST_DECIDED = 2;

int rounded(int a, int b) { return a / b + (a % b > b / 2); }

int width_of(const RECT &r) { return r.right - r.left; }
int height_of(const RECT &r) { return r.bottom - r.top; }

struct HeightRange {
    int above, most;
};

// The boxes of the line that has most of them. A line takes what begins above the lower end of its first box.
std::vector<RECT> longest_line(const std::vector<RECT> &boxes, int yres, HeightRange range)
{
    constexpr size_t MOST_LINES = 64;
    std::vector<std::vector<RECT>> lines;
    for (const RECT &box : boxes) {
        if (height_of(box) <= range.above || height_of(box) > range.most)
            continue;
        const auto own = std::find_if(lines.begin(), lines.end(), [&](const std::vector<RECT> &line) {
            return box.top <= line.front().bottom + yres / 30;
        });
        if (own != lines.end())
            own->push_back(box);
        else if (lines.size() < MOST_LINES)
            lines.push_back({box});
    }
    const auto longest =
        std::max_element(lines.begin(), lines.end(), [](const auto &a, const auto &b) { return a.size() < b.size(); });
    if (longest == lines.end())
        return {};
    std::stable_sort(longest->begin(), longest->end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    return *longest;
}

class Verdict {
public:
    explicit Verdict(const PrintMarks &marks)
        : marks_(marks), n_(marks.letters()), xres_(marks.resolution.cx), yres_(marks.resolution.cy),
          heights_(peaks_of(marks.heights)), widths_(peaks_of(marks.widths))
    {
    }

    int score(bool single)
    {
        constexpr int FEWEST = 16;
        if (n_ < FEWEST)
            return UNDECIDED;
        weigh_sizes(heights_);
        weigh_sizes(widths_);
        if (score_ >= 6 || marks_.bumps > 0.03 * n_ || marks_.curves > 2 * n_)
            look_for_dots();
        if (score_ >= 10)
            return score_;
        if (has_two_heights() || marks_.uprights > n_ / 10)
            return MACHINE;
        if (const int early = irregular(single))
            return early;
        weigh_lower_edge();
        if (is_open() && marks_.emptyRuns >= 10)
            weigh_regularity(peaks_of(marks_.gaps), marks_.emptyRuns);
        const std::vector<RECT> line = longest_line(
            marks_.boxes, yres_, {std::max(yres_ / 50, heights_.main() / 3), std::max(2 * heights_.main(), yres_ / 6)});
        if (is_open() && line.size() > 1 && smallest_gap(line) > std::max(xres_ / 7, widths_.main()))
            score_ -= 2;
        if (score_ < UNDECIDED && has_letter_heights(line))
            score_ = 5;
        return score_;
    }

private:
    bool is_open() const { return score_ >= 2 && score_ <= 7; }

    void weigh_sizes(const HistogramPeaks &sizes)
    {
        if (sizes.filled < std::min(rounded(n_, 3), rounded(9 * xres_, 100)))
            ++score_;
        else if (sizes.filled > std::min(rounded(n_, 3), rounded(12 * xres_, 100)))
            --score_;
        weigh_regularity(sizes, n_);
    }

    void weigh_regularity(const HistogramPeaks &peaks, int all)
    {
        const int regular = peaks.around_above(rounded(all, 10));
        score_ += (regular > rounded(45 * all, 100)) - (regular < rounded(35 * all, 100));
    }

    // Dots of one line at equal distances are a dotted line, not print.
    bool has_dotted_line() const
    {
        if (5 * int(marks_.small.size()) <= 2 * n_)
            return false;
        const std::vector<RECT> line = longest_line(marks_.small, yres_, {-1, INT_MAX});
        constexpr int BINS = 64;
        int gaps[BINS + 1] = {};
        for (size_t i = 1; i < line.size(); ++i)
            ++gaps[std::clamp(line[i].left - line[i - 1].right, 0, BINS - 1)];
        const int mode = int(std::max_element(gaps, gaps + BINS) - gaps);
        return mode > 0 && mode < BINS - 1 && 5 * (gaps[mode - 1] + gaps[mode] + gaps[mode + 1]) > 4 * int(line.size());
    }

    // A needle's dots are as wide as high; the crumbs that grey or coloured print falls into have all shapes.
    bool has_crumbs() const
    {
        constexpr int FINE = 250; // dots per inch that it takes to see a dot's shape
        const auto round = std::count_if(marks_.small.begin(), marks_.small.end(),
                                         [](const RECT &box) { return std::abs(width_of(box) - height_of(box)) <= 1; });
        return std::min(xres_, yres_) >= FINE && 5 * round < 4 * std::ssize(marks_.small);
    }

    void look_for_dots()
    {
        if (heights_.main() > yres_ / 8 || marks_.rejected > 2 * n_ || has_dotted_line() || has_crumbs())
            return;
        const bool narrow = widths_.main() <= xres_ / 60;
        if (heights_.main() <= yres_ / 60 && 5 * heights_.around_main() > 3 * n_ && narrow &&
            5 * widths_.around_main() > 3 * n_)
            score_ = 12;
        if (widths_.main() > xres_ / 15 &&
            (marks_.bumps > 0.05 * n_ || (marks_.unfollowed < n_ / 8 && marks_.bumps > 0.03 * n_)))
            score_ = 14;
        // Only what is as small as a dot counts: the letters of small print are low, too.
        const int small = int(marks_.small.size());
        const int curved = 10 * marks_.curves / std::max({marks_.followed, n_ / 10, 1});
        if (curved >= 31 || (curved >= 16 && small >= n_ / 5) || (curved >= 11 && small > 2 * n_ / 5) ||
            small > 3 * n_ / 5)
            score_ = 10;
    }

    // Small letters are five sevenths as high as capitals.
    bool has_two_heights() const
    {
        const auto &first = heights_.highest[0], &second = heights_.highest[1];
        const int low = std::min(first.bin, second.bin), high = std::max(first.bin, second.bin);
        return low > yres_ / 30 && std::abs(low - 5 * high / 7) <= 2 &&
               first.around + second.around > rounded(80 * n_, 100);
    }

    int rare_heights(const std::vector<RECT> &boxes, const std::vector<int32_t> &heights) const
    {
        return int(std::count_if(boxes.begin(), boxes.end(), [&](const RECT &box) {
            const size_t bin = std::min(size_t(height_of(box)), heights.size() - 1);
            return height_of(box) > yres_ / 30 && heights[bin] < 3;
        }));
    }

    // A verdict for what looks like no print, 0 for none.
    int irregular(bool single) const
    {
        if (rare_heights(marks_.boxes, marks_.heights) > n_ / 2 && marks_.levelPoints < rounded(marks_.lowPoints, 3))
            return LOWEST_DECIDED;
        if (2 * marks_.rejected > 3 * n_)
            return UNDECIDED;
        if (heights_.main() <= yres_ / 60 && 3 * heights_.around_main() > n_ && 3 * widths_.around_main() > n_ &&
            widths_.main() <= xres_ / 60)
            return UNDECIDED;
        const auto stroke = std::max_element(marks_.thickness.begin(), marks_.thickness.end());
        if (single && n_ < 32 && stroke - marks_.thickness.begin() >= xres_ / 20)
            return 5;
        return 0;
    }

    void weigh_lower_edge()
    {
        if (marks_.levelPoints >= rounded(55 * marks_.lowPoints, 100))
            score_ = std::min(score_ + 2, MACHINE);
        else if (marks_.levelPoints < rounded(45 * marks_.lowPoints, 100))
            score_ = std::max(score_ - 2, 0);
    }

    static int smallest_gap(const std::vector<RECT> &line)
    {
        int gap = INT_MAX;
        for (size_t i = 1; i < line.size(); ++i)
            gap = std::min(gap, line[i].left - line[i - 1].right);
        return gap;
    }

    bool has_letter_heights(const std::vector<RECT> &line) const
    {
        if (heights_.main() < yres_ / 60)
            return false;
        std::vector<int32_t> heights(marks_.heights.size());
        for (const RECT &box : line)
            if (height_of(box) > yres_ / 30)
                ++heights[std::min(size_t(height_of(box)), heights.size() - 1)];
        const HistogramPeaks peaks = peaks_of(heights);
        const int low = std::min(peaks.highest[0].bin, peaks.highest[1].bin);
        const int high = std::max(peaks.highest[0].bin, peaks.highest[1].bin);
        const int apart = std::abs(low - 5 * high / 7), count = int(line.size());
        return (apart <= 3 && 2 * rare_heights(line, heights) < count) ||
               (apart <= 2 && high < yres_ / 10 && 4 * peaks.highest[0].count > count);
    }

    const PrintMarks &marks_;
    const int n_, xres_, yres_;
    const HistogramPeaks heights_, widths_;
    int score_ = UNDECIDED;
};

int method_of(int score)
{
    constexpr int METHODS[] = {FM_ICR,  FM_ICR,  FM_DEFAULT, FM_OMNIFONT, FM_OMNIFONT,
                               FM_DOT9, FM_DOT9, FM_DOT24,   FM_BARCODE};
    constexpr int BARELY_MACHINE = 5;
    return score == BARELY_MACHINE ? FM_OMNIFONT : METHODS[score / 2];
}

// The zone's part of the page; its area is empty where the zone has none.
struct ZoneCopy {
    ZoneCopy(CImage &page, int32_t index)
    {
        const RECT bounds = page.Bounds();
        if (RIntersectRect(&area, &page.Zone(index).rect, &bounds))
            check(image.GetImageArea(&page, &area, nullptr, IMG_STRETCH_DELETE));
    }
    bool is_empty() const { return RIsRectEmpty(&area); }

    RECT area{};
    CImage image;
};

// The page's own figure, unless it is far from true: scanned letters of twice the size would look drawn by hand.
SIZE resolution_of_marks(CImage &page)
{
    const SIZE own = page.Resolution(), likely = likely_resolution(page);
    return likely.cy >= 2 * own.cy || 2 * likely.cy <= own.cy ? likely : own;
}

int method_of_zone(CImage &page, int32_t index, SIZE resolution)
{
    PrintMarks marks(resolution);
    ZoneCopy zone(page, index);
    if (zone.is_empty())
        return FM_DEFAULT;
    marks.measure(zone.image, {0, 0});
    if (is_bar_code(marks.strokes, marks.boxes, zone.image, marks.resolution))
        return method_of(BAR_CODE);
    return method_of(Verdict(marks).score(true));
}

int method_of_page(CImage &page)
{
    std::vector<int32_t> zones;
    for (int32_t i = 0; i < page.ZoneCount(); ++i)
        if (page.Zone(i).fm == FM_DEFAULT)
            zones.push_back(i);
    const SIZE resolution = resolution_of_marks(page);
    if (zones.size() == 1)
        return method_of_zone(page, zones.front(), resolution);
    PrintMarks marks(resolution);
    for (const int32_t i : zones) {
        stop_point();
        ZoneCopy zone(page, i);
        if (!zone.is_empty() && !marks.is_full())
            marks.measure(zone.image, {zone.area.left, zone.area.top});
    }
    return method_of(Verdict(marks).score(false));
}

} // namespace

ZOVERR OcrTypeDetection(CImage *image, int32_t *method)
{
    return status_of([&] {
        CImage *const page = check(GetBinImg(image, BIN_OPEN_DOTS));
        if (method) {
            *method = method_of_page(*page);
            return;
        }
        const SIZE resolution = resolution_of_marks(*page);
        for (int32_t i = 0; i < image->ZoneCount(); ++i) {
            stop_point();
            if (image->Zone(i).fm != FM_DEFAULT)
                continue;
            image->SetZoneFM(i, method_of_zone(*page, i, resolution));
            image->SetZoneRM(i, RM_AUTO);
        }
    });
}
