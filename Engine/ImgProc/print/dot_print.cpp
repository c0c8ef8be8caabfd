// Print of needles or of a machine, from single dots and from the way strokes branch.
//
// Zones are looked at from the largest to the smallest until enough shapes have been seen. Those whose dots are a pattern
// or a picture do not count.

#include <cstring>
#include <optional>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "ImgProc/black_white/histogram_peaks.h"
#include "ImgProc/print/dot_marks.h"
#include "imgproc.h"
#include "joined_dots.h"
#include "qvkit/kernels.h"

namespace {

// Only machines print in colour, or on what a host has marked.
bool is_surely_machine(const CZone &zone)
{
    constexpr uint8_t PRINT_MARK = 1, COLOUR_SET = 1;
    constexpr int COLOURED = 3; // difference between two channels
    uint8_t colour[4];
    std::memcpy(colour, &zone.color, sizeof colour);
    // A set colour counts when its channels differ by 3 or more, or when all three are 0. Channels
    // 10, 12, 12 do not count.
    const auto [low, high] = std::minmax({colour[1], colour[2], colour[3]});
    return zone.zflags & PRINT_MARK || (colour[0] == COLOUR_SET && (high == 0 || high - low >= COLOURED));
}

// Gathers counts and a histogram of heights over the zones it looks at and turns them into a
// method. The state carries over from zone to zone, so one object serves one question: a whole
// page, or a single zone.
class Judge {
public:
    Judge(CImage &page, int32_t *decided)
        : page_(page), sizes_(page.Resolution()), heights_(size_t(std::max(sizes_.xres / 2, 1))), decided_(decided)
    {
    }

    int method(const std::vector<int32_t> &zones)
    {
        std::vector<int32_t> texts;
        for (const int32_t i : zones) {
            if (is_picture(page_.Zone(i)))
                continue;
            if (is_surely_machine(page_.Zone(i)))
                return FM_OMNIFONT;
            texts.push_back(i);
        }
        // Zones of equal area keep their order, so the result does not depend on the sort.
        std::stable_sort(texts.begin(), texts.end(), [&](int32_t a, int32_t b) {
            return RectArea(&page_.Zone(a).rect) > RectArea(&page_.Zone(b).rect);
        });
        for (const int32_t i : texts) {
            stop_point();
            if (const std::optional<int> early = look_at(i, texts.size() > 1))
                return *early;
        }
        // Dots seen in a full first round stand unless a later zone has already returned another
        // method. Without them, fewer than 16 shapes leave the method open, and decided stays
        // untouched.
        constexpr int FEWEST = 16;
        return seenDots_ ? FM_DOT9 : counts_.shapes < FEWEST ? FM_DEFAULT : decide();
    }

private:
    // A method when the zone settles it.
    std::optional<int> look_at(int32_t index, bool amongOthers)
    {
        const RECT bounds = page_.Bounds();
        RECT area;
        if (!RIntersectRect(&area, &page_.Zone(index).rect, &bounds))
            return {};
        CImage zone;
        check(zone.GetImageArea(&page_, &area, nullptr, IMG_STRETCH_DELETE));
        // The counts run over all zones, so this copy serves both to find the share of this zone
        // and to take it back.
        const DotCounts before = counts_;
        DotZone marks(zone, sizes_);
        const int found = marks.measure(counts_, heights_);
        if (is_large_print(found))
            return FM_OMNIFONT;
        if (is_to_be_left(marks, before, found, amongOthers)) {
            // A zone that is left gives back its counts except splitEnds and wide. What it added
            // to heights_ stays.
            const DotCounts after = counts_;
            counts_ = before;
            counts_.splitEnds = after.splitEnds;
            counts_.wide = after.wide;
            return {};
        }
        counts_.shapes += found;
        return counts_.shapes >= MOST_DOT_SHAPES ? decide_meanwhile() : std::nullopt;
    }

    bool is_to_be_left(const DotZone &marks, const DotCounts &before, int found, bool amongOthers) const
    {
        const int others = counts_.others - before.others, dots = counts_.dots - before.dots;
        // With 40 shapes, 10 dots and 10 others, 20 > 13; if at most 5 of the dots are regular,
        // the clusters decide whether the zone counts.
        if (others + dots > found / 3 && counts_.regular - before.regular <= dots / 2)
            return !marks.has_letters_of_dots();
        // A zone that is alone is never left for its specks, since nothing else could be judged.
        return amongOthers && others > 3 * found / 4;
    }

    bool is_large_print(int found) const
    {
        constexpr int ENOUGH = 41;
        const HistogramPeaks peaks = peaks_of(heights_);
        const auto [low, high] = std::minmax(peaks.highest[0].bin, peaks.highest[1].bin);
        // At yres 300 the two highest peaks must lie above 50, and one of them above 75. The
        // histogram covers the zones so far, while found is from this zone only.
        return found >= ENOUGH && low > sizes_.yres / 6 && high > sizes_.yres / 4;
    }

    // Dots need a second look at further zones; machine print does not.
    std::optional<int> decide_meanwhile()
    {
        constexpr int MOST = 2;
        if (decisions_ == MOST)
            return {};
        ++decisions_;
        const int method = decide();
        if (method == FM_OMNIFONT || method == FM_DOT24)
            return method;
        // The first finding of dots clears the counts, so the second decision rests on other
        // shapes alone. If that one finds dots too, the counts stay full, further zones have no
        // room, and method ends with FM_DOT9.
        if (method == FM_DOT9 && !seenDots_) {
            seenDots_ = true;
            counts_ = {};
            std::fill(heights_.begin(), heights_.end(), 0);
        }
        return {};
    }

    // The tests run in order and the first that holds wins, so moving one changes results. Callers
    // make sure that there are at least 16 shapes.
    int decide() const
    {
        if (decided_)
            *decided_ = 1;
        const int n = counts_.shapes, dots = counts_.dots, single = counts_.single, paired = counts_.paired;
        const int regular = counts_.regular, surplus = paired - single;
        const bool low = peaks_of(heights_).main() <= sizes_.yres / 50;
        // With 100 shapes, 60 paired and 45 single, the surplus 15 > 10 and 60 > 50 give FM_DOT24.
        if (surplus > 0.1 * n && paired > 0.5 * n)
            return FM_DOT24;
        if (!low && dots < 0.25 * n && paired < 0.1 * n && single < 0.1 * n)
            return FM_OMNIFONT;
        if (counts_.splitEnds > 0.05 * n)
            return FM_OMNIFONT;
        if (!low && single > 0.4 * n && paired > 0.15 * n && dots >= 0.05 * n)
            return FM_DOT9;
        if (low) {
            if (paired > 0.3 * n && surplus > 0.1 * n)
                return FM_DOT24;
            const bool dotted = (dots >= n / 3 && single >= paired - 2) || single > n / 2;
            const bool plain = dots <= n / 4 || single <= n / 10 || single <= paired - 2;
            // Regular dots are taken from both sides, so that leaders do not pass for print. With
            // 100 low shapes, 40 dots, 20 single, 15 paired and none regular, dotted holds and 40
            // > 33 gives FM_DOT9.
            if ((dotted || !plain) && (dots - regular > (n - regular) / 3 || paired > 0.1 * n || single > 0.1 * n))
                return FM_DOT9;
        }
        if (dots > n / 2 && regular < dots / 2)
            return FM_DOT9;
        return dots <= 0.15 * n || single + paired <= n / 2 ? FM_OMNIFONT : FM_DOT9;
    }

    CImage &page_;
    // Must stay above heights_: members are initialized in the order of declaration, and the size
    // of the histogram comes from here.
    const DotSizes sizes_;
    std::vector<int32_t> heights_; // histogram
    DotCounts counts_;
    int32_t *const decided_;
    int decisions_ = 0;
    bool seenDots_ = false;
};

int judge_page(CImage &page, int32_t *decided)
{
    std::vector<int32_t> all;
    for (int32_t i = 0; i < page.ZoneCount(); ++i)
        all.push_back(i);
    return Judge(page, decided).method(all);
}

} // namespace

ZOVERR DotTypeDetection(CImage *image, int32_t *method, int32_t *decided)
{
    return status_of([&] {
        CImage *const page = check(GetBinImg(image, BIN_OPEN_DOTS));
        if (method) {
            *method = FM_DEFAULT;
            *method = judge_page(*page, decided);
            ZovTrace(TRACE_LINE, *method == FM_OMNIFONT ? "OTD: OMNIFONT\n" : "OTD: DOT\n");
            return;
        }
        for (int32_t i = 0; i < image->ZoneCount(); ++i) {
            stop_point();
            if (image->Zone(i).fm != FM_DEFAULT)
                continue;
            // Each zone gets a Judge of its own, so no counts pass between zones. The zone is
            // measured on page, but the result is written to image under the same index.
            image->SetZoneFM(i, Judge(*page, decided).method({i}));
            image->SetZoneRM(i, RM_AUTO);
        }
    });
}
