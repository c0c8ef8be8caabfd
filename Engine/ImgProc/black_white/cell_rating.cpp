// Threshold of a cell: the level that lies between the means of what it separates.
//
// Starting at 128, the threshold moves to the weighted middle of the mean below and the mean above it until it
// stays. How far the two means lie apart, weighted by how much lies on each side, tells whether the cell has
// contrast at all; two even tints of paper, as in the rows of a table, have none. A refinement does the same again on
// the part above (or below) the threshold, for pages that hold three levels, such as grey print on white beside black
// print.

#include "ImgProc/black_white/cell_rating.h"

#include <algorithm>

namespace {

constexpr int MAX_STEPS = 10;
constexpr int MAX_REFINEMENTS = 8;
constexpr uint32_t CONTRAST_LIMIT = 200, FAINT_LIMIT = 60, PALE_LIMIT = 60;
constexpr int DARKER = 16; // levels: how much darker than pale print black ink is at least

// Pixels and their moment over the levels first to last of a histogram, split at a level that moves.
class SplitHistogram {
public:
    SplitHistogram(const uint16_t *histogram, int first, int last, int split) : histogram_(histogram), split_(split)
    {
        for (int level = first; level <= split; ++level)
            add_low(level, 1);
        count_ = lowCount_;
        moment_ = lowMoment_;
        for (int level = split + 1; level <= last; ++level) {
            count_ += histogram_[level];
            moment_ += uint32_t(level) * histogram_[level];
        }
    }

    // Moves the split to the weighted middle of the two means until it stays.
    void settle(uint32_t lowWeight, uint32_t highWeight)
    {
        const uint32_t weights = lowWeight + highWeight;
        for (int step = 0; step < MAX_STEPS; ++step) {
            lowMean_ = lowCount_ ? lowMoment_ / lowCount_ : uint32_t(split_);
            highMean_ = count_ > lowCount_ ? (moment_ - lowMoment_) / (count_ - lowCount_) : uint32_t(split_);
            const int next = int((lowWeight * lowMean_ + highWeight * highMean_ + weights / 2) / weights);
            if (next == split_)
                return;
            move_to(next);
        }
    }

    uint32_t contrast() const
    {
        if (lowCount_ == 0)
            return 1;
        const uint32_t distance = highMean_ - lowMean_;
        const uint32_t low = lowCount_ * distance * distance / count_;
        return lowCount_ == count_ ? low : low * (count_ - lowCount_) / count_;
    }

    // Nearly everything has one of two light levels: print has edges of all shades. Those of faint print lie closer
    // together.
    static constexpr uint32_t EVEN = 6;
    bool two_faint_tints() const { return two_tints(0, std::min(EVEN, (highMean_ - lowMean_) / 8)); }
    bool two_tints(int first = 0, uint32_t reach = EVEN) const
    {
        if (5 * lowMean_ < 3 * highMean_) // as nearly all print
            return false;
        uint32_t even = 0;
        for (uint32_t level = uint32_t(first); level < 256; ++level)
            if (level + reach >= lowMean_ && (level <= lowMean_ + reach || level + reach >= highMean_) &&
                level <= highMean_ + reach)
                even += histogram_[level];
        return 25 * even >= 24 * count_;
    }

    int split() const { return split_; }
    uint32_t mean() const { return moment_ / count_; }
    uint32_t low_mean() const { return lowMean_; }
    uint32_t high_mean() const { return highMean_; }
    uint32_t count() const { return count_; }

private:
    void add_low(int level, int sign)
    {
        lowCount_ += uint32_t(sign) * histogram_[level];
        lowMoment_ += uint32_t(sign * level) * histogram_[level];
    }

    void move_to(int next)
    {
        while (split_ < next)
            add_low(++split_, 1);
        while (split_ > next)
            add_low(split_--, -1);
    }

    const uint16_t *histogram_;
    int split_;
    uint32_t count_ = 0, moment_ = 0, lowCount_ = 0, lowMoment_ = 0;
    uint32_t lowMean_ = 0, highMean_ = 0;
};

// Splits the part beyond the threshold again and again; the last level that still had contrast beyond it holds.
bool refine(const uint16_t *histogram, bool upper, int &threshold)
{
    int base = threshold;
    bool moved = false;
    for (int pass = 0; pass < MAX_REFINEMENTS; ++pass) {
        threshold = base;
        const int first = upper ? base : 0, last = upper ? 255 : base - 1;
        if (first > last)
            break;
        SplitHistogram part(histogram, first, last, upper ? (base + 256) / 2 : base / 2);
        if (part.count() == 0)
            break;
        part.settle(1, 1);
        base = part.split();
        if (part.contrast() < (upper ? CONTRAST_LIMIT : 2 * CONTRAST_LIMIT) || (upper && part.two_tints(first)))
            break;
        moved = true;
    }
    return moved;
}

// Most of the pixels between two levels lie close around one.
bool is_even(const uint16_t *histogram, int first, int end)
{
    constexpr int REACH = 8;
    uint32_t all = 0, around = 0, most = 0;
    for (int level = first; level < end; ++level) {
        all += histogram[level];
        around += histogram[level];
        around -= level - first >= 2 * REACH ? histogram[level - 2 * REACH] : 0;
        most = std::max(most, around);
    }
    return 3 * most > 2 * all;
}

// Splits what is lighter than the darkest ink once more, into paper and pale print.
void find_pale_print(const uint16_t *histogram, CellRating &cell)
{
    const int first = (cell.ink + cell.threshold) / 2;
    SplitHistogram part(histogram, first, 255, (first + 256) / 2);
    if (part.count() == 0)
        return;
    part.settle(1, 1);
    if (part.contrast() < PALE_LIMIT)
        return;
    cell.pale = part.split();
    uint32_t count = 0, moment = 0;
    for (int level = 0, end = int(part.low_mean()) - DARKER; level < end; ++level) {
        count += histogram[level];
        moment += uint32_t(level) * histogram[level];
    }
    cell.dark = count ? int(moment / count + part.low_mean()) / 2 : 0;
}

// The level of a tint between two others; 0 for none. It covers more than strokes do, and most of what lies between the two: the
// soft edges of print have all levels.
int tint_between(const uint16_t *histogram, int first, int end, int least)
{
    constexpr int REACH = 5; // levels: noise
    int most = 0, tint = 0, all = 0;
    for (int level = first, around = 0; level < end; ++level) {
        all += histogram[level];
        around += histogram[level] - (level - first > 2 * REACH ? histogram[level - 2 * REACH - 1] : 0);
        if (around > most)
            most = around, tint = level - REACH;
    }
    return most >= least && 4 * most >= 3 * all ? tint : 0;
}

// The tint of a bar or of a table's row may have come to the light part, or, where it ends in the cell, to the dark one.
void find_tint(const uint16_t *histogram, int count, CellRating &cell)
{
    constexpr int DARK = 128, PAPER = 204; // levels: on a darker ground lies white print, a lighter one is white anyway
    const int least = count / 6;
    cell.onTint = cell.threshold;
    cell.tint = tint_between(histogram, cell.threshold, PAPER, least);
    if (!cell.tint) {
        SplitHistogram dark(histogram, 0, cell.threshold, cell.threshold / 2);
        if (int(dark.count()) < least)
            return;
        dark.settle(1, 1);
        if (dark.contrast() <= 2 * CONTRAST_LIMIT)
            return;
        cell.onTint = dark.split();
        cell.tint = tint_between(histogram, cell.onTint, cell.threshold, least);
    }
    if (cell.tint < DARK)
        cell.tint = 0;
}

// A speck of dust is no print.
int darkest_of(const uint16_t *histogram, uint32_t count)
{
    constexpr uint32_t PART = 64;
    int level = 0;
    for (uint32_t darker = histogram[0]; PART * darker <= count; darker += histogram[level])
        ++level;
    return level;
}

} // namespace

CellRating rate_cell(const uint16_t histogram[256], const RatingRules &rules)
{
    CellRating cell;
    SplitHistogram split(histogram, 0, 255, cell.threshold);
    if (split.count() == 0)
        return cell;
    cell.darkest = darkest_of(histogram, split.count());
    split.settle(uint32_t(100 - rules.brightness), uint32_t(rules.brightness));
    cell.threshold = split.split();
    const uint32_t contrast = split.contrast();
    cell.faint = contrast > FAINT_LIMIT && !split.two_faint_tints();
    cell.contrast = rules.faintPrint ? cell.faint : contrast > CONTRAST_LIMIT && !split.two_tints();
    cell.ink = int(split.low_mean());
    cell.light = int(split.high_mean());
    cell.paper = int(cell.contrast ? split.high_mean() : split.mean());
    if (!cell.contrast) {
        if (contrast > CONTRAST_LIMIT) // print in one even shade looks the same here
            cell.pale = cell.threshold, cell.dark = std::max(cell.ink - DARKER, 1);
        return cell;
    }
    cell.even = is_even(histogram, cell.threshold, 256) || is_even(histogram, 0, cell.threshold);
    find_pale_print(histogram, cell);
    find_tint(histogram, int(split.count()), cell);
    if (rules.refineUpper)
        cell.refined |= refine(histogram, true, cell.threshold);
    if (rules.refineLower)
        cell.refined |= refine(histogram, false, cell.threshold);
    return cell;
}
