// How much an area looks like lines of text, from the black pixels of each of its lines.
//
// Text shows as humps of equal height with nearly empty valleys between them. The profile is searched for humps, each
// hump is measured (its core, and whether it is solid, hollow, too tall or has a gap), and the more of them are plain
// and alike, the higher the score. Pictures give few humps, wide ones, or ones of all heights.

#include <algorithm>
#include <numeric>
#include <span>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/line_counts.h"
#include "imgproc.h"

namespace {

// Turns the black counts of an area's lines into a score, where higher means more like text. The
// caller's array of counts is only read, and the humps found are written into the caller's array
// of peaks, whose size limits their number. Early verdicts on extent and density come first; then
// peaks are found, measured between their neighbours and compared. The number of peaks and the sum
// of widths build up in the object, so it is meant for one rating.
class LineProfile {
public:
    LineProfile(const CImage *image, const RECT &area, std::span<const uint32_t> counts, std::span<PEEK> peaks)
        : xres_(image->XRes()), yres_(image->YRes()), width_(area.right - area.left), counts_(counts), room_(peaks)
    {
    }

    int rate(int &side);
    int peak_count() const { return peaks_; }

private:
    // The hump lies between left and right: right is the first line behind it, and left the line
    // before it unless the search was stopped earlier.
    struct Hump {
        int left, right;
        bool dropped;
    };

    int lines() const { return int(counts_.size()); }
    int rate_density(uint64_t ink) const;
    int rate_without_peaks(uint64_t ink, int extent, int &side) const;
    void find_peaks();
    Hump measure_hump(int peak, int next, uint32_t &lowest) const;
    void measure_peaks();
    int valley(int from, int to) const;
    void measure_core(PEEK &peak) const;
    uint32_t mean(int first, int last) const;
    int rate_regularity(int &side) const;

    const int xres_, yres_, width_;
    const std::span<const uint32_t> counts_;
    const std::span<PEEK> room_;
    int peaks_ = 0;
    int widthSum_ = 0;
};

// Writes side only in some cases, so the caller must set it beforehand.
int LineProfile::rate(int &side)
{
    int first = -1, last = -1;
    for (int y = 1; y < lines(); ++y)
        if (counts_[y] > uint32_t(width_ / 1024)) {
            first = first < 0 ? y : first;
            last = y;
        }
    if (first < 0) {
        side = PROFILE_EMPTY;
        return 0;
    }
    if (last - first < yres_ / 2)
        return 1;
    const uint64_t ink = std::accumulate(counts_.begin() + 1, counts_.end(), uint64_t(0));
    // Zero means no verdict, and the search goes on.
    if (const int score = rate_density(ink))
        return score;

    find_peaks();
    if (peaks_ == 0)
        return rate_without_peaks(ink, last - first, side);
    const int width = widthSum_ / peaks_;
    if (width > yres_)
        return width > 2 * yres_ || peaks_ >= 3 ? -2 : -1;
    // This does not end the rating, and a single line found later replaces it.
    if (width > yres_ / 4)
        side = PROFILE_TALL_LINES;
    measure_peaks();
    return rate_regularity(side);
}

// Text never covers most of its area.
int LineProfile::rate_density(uint64_t ink) const
{
    const uint64_t area = uint64_t(width_) * counts_.size();
    // The highest limit comes first, because the first that is exceeded gives the score. With an
    // area of 100000 and ink of 75000 the score is -2.
    constexpr struct {
        int tenths, score;
    } LIMITS[] = {{9, -5}, {8, -4}, {7, -2}, {6, -1}};
    for (const auto &limit : LIMITS)
        if (ink > area * limit.tenths / 10)
            return limit.score;
    return 0;
}

int LineProfile::rate_without_peaks(uint64_t ink, int extent, int &side) const
{
    // At 300 by 300 this is less than 4500 black pixels.
    if (ink < uint64_t(xres_) * yres_ / 20) {
        side = PROFILE_EMPTY;
        return 0;
    }
    return extent <= yres_ ? -3 : extent <= 2 * yres_ ? -4 : -5;
}

// A peak rises from a valley of less than a quarter of its height.
void LineProfile::find_peaks()
{
    uint32_t lowest = counts_[0]; // since the last peak
    int y = 1;
    while (y < lines() - 1 && peaks_ < int(room_.size())) {
        const uint32_t count = counts_[y];
        lowest = std::min(lowest, count);
        int next = y + 1; // behind the lines of equal count
        while (next < lines() && counts_[next] == count)
            ++next;
        const bool summit = count > counts_[y - 1] && (next == lines() || count > counts_[next]);
        // A summit of 100 needs a line below 25 since the last peak. After a peak of 100, a dip to
        // 30 and a rise to 90 therefore start no new peak, as 30 is not below 22.
        if (!summit || count <= uint32_t(xres_ / 32) || lowest >= count / 4) {
            y = next;
            continue;
        }
        const Hump hump = measure_hump(next - 1, next, lowest);
        if (hump.dropped || hump.right - hump.left < yres_ / 32) {
            // The right edge lies behind the summit, so the loop moves on. The lowest count is
            // kept, so a higher summit that follows can still use the valley before this one.
            y = hump.right;
            continue;
        }
        // Only the line of the peak is known yet, the last of its equal lines; measure_peaks fills
        // in the rest.
        room_[peaks_++] = {0, 0, next - 1, 0, 0, 0};
        widthSum_ += hump.right - hump.left;
        // The search for a valley starts afresh, so the next peak needs one of its own.
        lowest = count;
        y = next;
    }
}

// Where the hump falls below a quarter of its height on both sides. It is dropped when a higher line follows first.
LineProfile::Hump LineProfile::measure_hump(int peak, int next, uint32_t &lowest) const
{
    const uint32_t height = counts_[peak];
    // The left side never runs back past the previous peak.
    const int stop = peaks_ ? room_[peaks_ - 1].peak : 0;
    int left = peak - 1, right = next;
    while (left > stop && counts_[left] >= height / 4)
        --left;
    for (; right < lines() && counts_[right] >= height / 4; ++right) {
        lowest = std::min(lowest, counts_[right]);
        if (counts_[right] > height)
            return {left, right, true};
    }
    return {left, right, false};
}

// Runs after all peaks are found, because the search for a right valley ends at the next peak.
void LineProfile::measure_peaks()
{
    for (int i = 0; i < peaks_; ++i) {
        PEEK &peak = room_[i];
        peak.leftValley = valley(peak.peak, i ? room_[i - 1].peak : 0);
        peak.rightValley = valley(peak.peak, i + 1 < peaks_ ? room_[i + 1].peak : lines() - 1);
        measure_core(peak);
    }
}

// The lowest line on the way; a line counts as lower only when it is so clearly.
int LineProfile::valley(int from, int to) const
{
    const uint32_t tolerance = uint32_t(width_ / 32);
    const int step = to < from ? -1 : 1;
    // The search starts at the peak, so of nearly equal lines the one closer to it wins. With
    // width 640 the tolerance is 20: after 100 and 60, a line of 45 changes nothing, but one of 30
    // does. If no line is clearly lower, the peak is its own valley.
    int lowest = from;
    for (int y = from; y != to + step; y += step)
        if (counts_[y] + tolerance < counts_[lowest])
            lowest = y;
    return lowest;
}

uint32_t LineProfile::mean(int first, int last) const
{
    uint32_t sum = 0;
    for (int y = first; y <= last; ++y)
        sum += counts_[y];
    // The divisor is held at 1 or more, because first and last may be the same line.
    return sum / uint32_t(std::max(last - first, 1));
}

void LineProfile::measure_core(PEEK &peak) const
{
    const uint32_t average = mean(peak.leftValley, peak.rightValley);
    int start = peak.leftValley, end = peak.rightValley;
    // The core begins and ends at the outermost lines above the average; lines between them may be
    // lower.
    while (start < end && counts_[start] <= average)
        ++start;
    while (end > start && counts_[end] <= average)
        --end;
    peak.coreStart = start;
    peak.coreEnd = end;
    if (counts_[peak.peak] >= uint32_t(15 * int64_t(width_) / 16)) {
        // Returning before any flag is set makes such a line count as plain in rate_regularity.
        if (peak.rightValley - peak.leftValley < yres_ / 20)
            return; // a ruling line
        peak.flags |= PEEK_SOLID;
    }

    // Both climbs stop at the first line that does not rise, and falling never passes risen.
    int risen = start, falling = end;
    while (risen < end && counts_[risen + 1] > counts_[risen])
        ++risen;
    while (falling > risen && counts_[falling - 1] > counts_[falling])
        --falling;
    const uint32_t core = mean(risen, falling);
    // This compares the mean of the two shoulders with nine tenths of the core: shoulders of 80
    // and a core of 100 give 800 < 900 and set the flag.
    if (5 * (counts_[risen] + counts_[falling]) < 9 * core)
        peak.flags |= PEEK_HOLLOW;
    if (end - start > yres_)
        peak.flags |= PEEK_TALL;
    // The end is formed by adding 1 to a pointer, since counts_[end + 1] may lie outside the span.
    // With a core of 100, a line of 44 is a gap and one of 45 is not.
    if (std::any_of(&counts_[start], &counts_[end] + 1, [core](uint32_t count) { return 20 * count < 9 * core; }))
        peak.flags |= PEEK_GAP;
}

int LineProfile::rate_regularity(int &side) const
{
    const int n = peaks_;
    int plain = 0;
    int64_t sum = 0, squares = 0;
    for (const PEEK &peak : room_.first(n)) {
        if (peak.flags)
            continue;
        const int64_t height = peak.coreEnd - peak.coreStart;
        ++plain;
        sum += height;
        squares += height * height;
    }
    const int64_t height = plain ? sum / plain : 0;
    // The mean is cut to a whole number, which raises this value: heights 10, 11, 11 give 114 -
    // 100 = 14.
    const int64_t variance = plain ? squares / plain - height * height : 0;

    // The first rule that holds gives the score, so the strict ones stand first. Shares are whole
    // numbers too: of 10 peaks, 9 plain ones are enough here.
    if (plain >= 19 * n / 20 && plain >= 3 && variance < 50)
        return 5;
    if (plain >= 4 * n / 5 && plain >= 3 && variance < 100)
        return 4;
    if (plain >= 4 * n / 5 && plain >= 3 && variance < 400)
        return 3;
    if ((plain >= n / 2 && plain >= 3 && variance < 100) || (plain == n && plain >= 2 && variance < 50))
        return 2;
    if (plain >= n / 3 && plain >= 5 && variance < 50)
        return 1;
    if (plain < n / 3 && n >= 3 && variance > 400)
        return -5;
    if (plain < n / 2 && n >= 3 && variance > 200)
        return -4;
    if (plain < n / 2 && n >= 3 && variance > 100)
        return -2;
    // With no plain peak the variance is 0, so none of the negative scores above applies and the
    // result is 0.
    if (plain != 1)
        return 0;
    if (height > yres_)
        return -1;
    side = PROFILE_SINGLE_LINE;
    return 0;
}

} // namespace

int32_t HistAnal(CImage *image, const RECT *rect, uint32_t *profile, PEEK *peaks, int32_t capacity, int32_t &count,
                 int32_t &side)
{
    // Set before anything can throw, so a failure leaves a plain side and a score of 0.
    side = PROFILE_PLAIN;
    int score = 0;
    success_of([&] {
        if (image->BitsPerPixel() != 1)
            throw ZOV_IMG_DEPTH;
        const RECT area = rect ? *rect : image->Bounds();
        check(image->RectValidate(&area));
        // The caller's profile needs room for one count per line of the area.
        count_lines(LockedPixels(image), area, profile);
        count = 0;
        LineProfile lines(image, area, {profile, size_t(area.bottom - area.top)},
                          {peaks, size_t(std::max(capacity, 0))});
        score = lines.rate(side);
        count = lines.peak_count();
    });
    return score;
}
