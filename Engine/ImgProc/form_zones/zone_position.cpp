// Zones that were drawn on one copy of a form are moved onto another, which was fed in a little off.
//
// Every zone, and every row and column of its table, knows the offsets at which it lies in white space. The offsets down
// the page on which most of them agree are tried one after the other; for each, the print beside the zones tells the offset
// across. All zones move by the same two numbers.

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "Ground/stop_point.h"
#include "IMG/image_calls.h"
#include "ImgProc/form_zones/zone_gaps.h"
#include "ImgProc/form_zones/zone_places.h"
#include "imgproc.h"
#include "zovcore.h"

namespace {

// An end of a range of offsets.
struct End {
    int at, part, range;
    bool opens;
};

template <class Range, class At, class Length>
std::vector<End> ends_of(const std::vector<Range> &ranges, At at, Length length)
{
    std::vector<End> ends;
    for (int i = 0; i < int(ranges.size()); ++i) {
        const Range &range = ranges[size_t(i)];
        ends.push_back({at(range), range.part, i, true});
        ends.push_back({at(range) + length(range), range.part, i, false});
    }
    std::stable_sort(ends.begin(), ends.end(),
                     [](const End &a, const End &b) { return a.at != b.at ? a.at < b.at : a.opens && !b.opens; });
    return ends;
}

// The offset for all that agree between two ends. None at all is best.
int middle_or_zero(const End &from, const End &to) { return from.at <= 0 && to.at >= 0 ? 0 : (from.at + to.at) / 2; }

// Offsets on which several parts agree.
struct Shift {
    int dy;
    int dx, slack;         // the range across
    int support;           // parts that lie well at dy
    std::vector<int> open; // places of each part at dy
};

class VerticalSweep {
public:
    VerticalSweep(const ZoneParts &parts, const std::vector<ZonePlace> &places)
        : places_(places), upright_(!parts.has_rows()), needed_(int(parts.parts.size()) / 2 + 2),
          open_(parts.parts.size())
    {
    }

    // Those with most support first, then the smallest.
    std::vector<Shift> run()
    {
        const std::vector<End> ends = ends_of(
            places_, [](const ZonePlace &place) { return place.dy; },
            [](const ZonePlace &place) { return place.slackY; });
        for (size_t i = 0; i < ends.size(); ++i) {
            if (ends[i].opens)
                open(ends[i], ends[i + 1]); // at the latest, this range's own end
            else
                close(ends[i]);
        }
        std::stable_sort(shifts_.begin(), shifts_.end(), [](const Shift &a, const Shift &b) {
            return a.support != b.support ? a.support > b.support : std::abs(a.dy) < std::abs(b.dy);
        });
        return std::move(shifts_);
    }

private:
    void open(const End &end, const End &next)
    {
        agreeing_ += ++open_[size_t(end.part)] == 1;
        if (agreeing_ >= needed_ - 1)
            record(end, next);
        started_.push_back(end.range);
    }

    void record(const End &end, const End &next)
    {
        int support = agreeing_, from = -FARTHEST_SHIFT, to = FARTHEST_SHIFT;
        if (upright_) {
            const ZonePlace &place = places_[size_t(end.range)];
            from = place.dx;
            to = place.dx + place.slackX;
            for (auto i = started_.rbegin(); i != started_.rend(); ++i) {
                const ZonePlace &other = places_[size_t(*i)];
                if (open_[size_t(other.part)] != 1)
                    continue;
                const int left = std::max(from, other.dx), right = std::min(to, other.dx + other.slackX);
                if (right <= left) {
                    --support;
                } else {
                    from = left;
                    to = right;
                }
            }
        }
        if (to <= from || support < needed_ - 1)
            return;
        shifts_.push_back({middle_or_zero(end, next), from, to - from, support, open_});
        needed_ = std::max(needed_, support);
    }

    void close(const End &end)
    {
        agreeing_ -= --open_[size_t(end.part)] == 0;
        std::erase(started_, end.range);
    }

    const std::vector<ZonePlace> &places_;
    const bool upright_; // there are no rows
    int needed_;
    std::vector<int> open_, started_;
    int agreeing_ = 0;
    std::vector<Shift> shifts_;
};

struct Offset {
    int dx, dy;
    int support, print;

    bool is_none() const { return dx == 0 && dy == 0; }
};

// The offset across on which most parts agree, and among those the one that encloses most print.
Offset across(const Shift &shift, const std::vector<SideGap> &gaps, int least)
{
    Offset best = {shift.dx, shift.dy, least, 0};
    bool found = false;
    int support = shift.support, print = 0;
    const std::vector<End> ends = ends_of(
        gaps, [](const SideGap &gap) { return gap.dx; }, [](const SideGap &gap) { return gap.slack; });
    for (size_t i = 0; i < ends.size(); ++i) {
        const End &end = ends[i];
        const int weight = gaps[size_t(end.range)].print;
        support += end.opens ? 1 : -1;
        print += end.opens ? weight : -weight;
        if (!end.opens || support < best.support || (support == best.support && best.dx == 0))
            continue;
        found = true;
        if (support == best.support && print <= best.print)
            continue;
        const End &next = ends[i + 1]; // this range's own end, at the latest
        best = {middle_or_zero(end, next), shift.dy, support, print};
    }
    if (!found)
        best.support = best.print = 0;
    return best;
}

std::optional<Offset> find_offset(CImage &page, const ZoneParts &parts)
{
    const std::vector<Shift> shifts = VerticalSweep(parts, find_places(page, parts)).run();
    if (shifts.empty())
        return {};
    std::vector<std::pair<size_t, SideEdges>> sides;
    for (size_t i = 0; i < parts.parts.size(); ++i) {
        stop_point();
        if (parts.parts[i].kind != ZonePart::ROW)
            sides.emplace_back(i, SideEdges(page, parts, int(i)));
    }
    const int least = (int(parts.parts.size()) + parts.upright) / 2;
    int needed = least + 1, print = -1;
    std::optional<Offset> chosen;
    for (const Shift &shift : shifts) {
        if (needed > shift.support + parts.upright)
            break;
        stop_point();
        std::vector<SideGap> gaps;
        for (const auto &[part, edges] : sides)
            if (parts.has_rows() || shift.open[part])
                edges.find_gaps(shift.dx, shift.slack, shift.dy, gaps);
        const Offset offset = across(shift, gaps, least);
        const bool more = offset.support > needed;
        const bool better =
            offset.support == needed && !(chosen && chosen->is_none()) && (offset.print > print || offset.is_none());
        if (!more && !better)
            continue;
        needed = offset.support;
        print = offset.print;
        chosen = offset;
    }
    return chosen;
}

// What would leave the page is cut at its edge.
RECT moved(const RECT &zone, int dx, int dy, SIZE page)
{
    const auto begin = [](int at, int size) { return std::clamp(at, 0, size - 2); };
    const auto end = [](int at, int size) { return std::clamp(at, 1, size - 1); };
    return {begin(zone.left + dx, page.cx), begin(zone.top + dy, page.cy), end(zone.right + dx, page.cx),
            end(zone.bottom + dy, page.cy)};
}

// Its table moves as a whole: what leaves the page is cut off where it lay.
void move_zone(CImage &image, int32_t i, int dx, int dy)
{
    const RECT rect = moved(image.Zone(i).rect, dx, dy, image.Size());
    const RECT before = {rect.left - dx, rect.top - dy, rect.right - dx, rect.bottom - dy};
    image.SetZoneRect(i, &before);
    image.SetZoneRect(i, &rect);
}

// Zones that cut no print and no frame with their sides when all are moved.
int count_free_zones(CImage &bin, const BitmapView &pixels, int dx, int dy)
{
    constexpr int64_t DUST = 2; // pixels
    const auto black = [&](const RECT &line) { return black_pixels(pixels, line); };
    int free = 0;
    for (int32_t i = 0; i < bin.ZoneCount(); ++i) {
        const RECT r = moved(bin.Zone(i).rect, dx, dy, bin.Size());
        free += black({r.left, r.top, r.right, r.top + 1}) + black({r.left, r.bottom - 1, r.right, r.bottom}) +
                    black({r.left, r.top, r.left + 1, r.bottom}) + black({r.right - 1, r.top, r.right, r.bottom}) <=
                DUST;
    }
    return free;
}

// Letters alone do not show where a frame begins. False when most zones would cut something wherever they lay: they were
// not drawn around what is printed.
bool clear_frames(CImage &bin, Offset &offset)
{
    const LockedPixels pixels(&bin);
    int best = count_free_zones(bin, pixels, offset.dx, offset.dy);
    const int first = offset.dx;
    for (int by = 1; best < bin.ZoneCount() && by <= 2 * FARTHEST_SHIFT; ++by)
        for (const int dx : {first - by, first + by})
            if (std::abs(dx) <= FARTHEST_SHIFT)
                if (const int free = count_free_zones(bin, pixels, dx, offset.dy); free > best) {
                    best = free;
                    offset.dx = dx;
                }
    return 2 * best > bin.ZoneCount();
}

void position_zones(CImage &image, CImage &bin)
{
    if (bin.BitsPerPixel() != 1)
        throw ZOV_IMG_DEPTH;
    const ZoneParts parts(bin);
    std::optional<Offset> offset = parts.parts.empty() ? std::nullopt : find_offset(bin, parts);
    if (!offset || !clear_frames(bin, *offset) || offset->is_none())
        throw ZOV_IMG_NOTHING_FOUND;
    const int dx = image.Bn2Or(offset->dx), dy = image.Bn2Or(offset->dy);
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        move_zone(image, i, dx, dy);
}

} // namespace

ZOVERR ImgAutoZonePosition(CImage *image)
{
    CImage *const bin = GetBinImg(image, 0);
    if (!bin)
        return GetImgErrorCode();
    ZOVERR code = guarded([&] {
        position_zones(*image, *bin);
        return ZOV_OK;
    });
    return ZovSetError(code == ZOV_NO_MEMORY ? ZOV_IMG_WORK_MEMORY : code, 0, nullptr);
}
