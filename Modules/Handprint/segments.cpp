#include "segments.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "frames.h"
#include "medians.h"

namespace handprint {
namespace {

using namespace zones;

Place moved(Place place, int x, int y) { return {place.left + x, place.top + y, place.width, place.height}; }

// What is written into a box; rests of its frame and strokes from outside stay near the edge.
std::optional<Blob> ink_inside(Pix *ink, const Place &box, int speck)
{
    constexpr float EDGE = 0.15f; // of a side
    const int marginX = int(EDGE * float(box.width)), marginY = int(EDGE * float(box.height));
    std::optional<Blob> written;
    for (Blob &blob : find_blobs(clip(ink, box).get())) {
        const Place &place = blob.place;
        const bool isAtEdge = !place.left || !place.top || place.right() == box.width || place.bottom() == box.height;
        const bool isOutside = place.right() <= marginX || place.bottom() <= marginY ||
                               place.left >= box.width - marginX || place.top >= box.height - marginY;
        if ((isAtEdge && isOutside) || std::max(place.width, place.height) < speck)
            continue;
        blob.place = moved(place, box.left, box.top);
        written = written ? join(std::move(*written), std::move(blob)) : std::move(blob);
    }
    return written;
}

WrittenLine read_boxes(Pix *ink, const std::vector<Place> &boxes, int speck)
{
    WrittenLine line;
    int gaps = 0;
    for (const Place &box : boxes) {
        if (std::optional<Blob> blob = ink_inside(ink, box, speck))
            line.push_back({std::move(*blob), std::exchange(gaps, 0)});
        else
            ++gaps;
    }
    return line;
}

// Long level rules, on which people write; strokes that cross them stay whole.
PixPtr without_rules(Pix *ink, int resolution)
{
    const PixPtr rules(pixOpenBrick(nullptr, ink, std::max(10, resolution / 2), 1));
    int isEmpty = 1;
    pixZero(rules.get(), &isEmpty);
    if (isEmpty)
        return PixPtr(pixClone(ink));
    const int thickness = std::max(3, resolution / 40) | 1;
    const PixPtr rest(pixSubtract(nullptr, ink, rules.get()));
    const PixPtr closed(pixCloseSafeBrick(nullptr, rest.get(), 1, thickness));
    const PixPtr crossings(pixAnd(nullptr, closed.get(), rules.get()));
    return PixPtr(pixOr(nullptr, rest.get(), crossings.get()));
}

int shared_width(const Place &a, const Place &b) { return std::min(a.right(), b.right()) - std::max(a.left, b.left); }

// The bar of a 5 and the like.
std::vector<Blob> join_pieces(std::vector<Blob> blobs)
{
    std::vector<Blob> joined;
    for (Blob &blob : blobs) {
        if (!joined.empty()) {
            Blob &last = joined.back();
            if (2 * shared_width(last.place, blob.place) > std::min(last.place.width, blob.place.width)) {
                last = join(std::move(last), std::move(blob));
                continue;
            }
        }
        joined.push_back(std::move(blob));
    }
    return joined;
}

// A pen that left the paper for a moment: neighbours of which one is low are one digit when that looks better.
std::vector<Blob> join_broken(std::vector<Blob> blobs, int height, const std::function<float(Pix *)> &strangeness)
{
    constexpr float LOW = 0.8f, CLOSE = 0.15f; // of the height
    std::vector<Blob> joined;
    for (Blob &blob : blobs) {
        if (!joined.empty()) {
            Blob &last = joined.back();
            const bool isLow = float(std::min(last.place.height, blob.place.height)) < LOW * float(height);
            if (isLow && float(-shared_width(last.place, blob.place)) < CLOSE * float(height)) {
                Blob both = join(copy(last), copy(blob));
                if (strangeness(both.ink.get()) < std::max(strangeness(last.ink.get()), strangeness(blob.ink.get()))) {
                    last = std::move(both);
                    continue;
                }
            }
        }
        joined.push_back(std::move(blob));
    }
    return joined;
}

int median_height(const std::vector<Blob> &blobs)
{
    std::vector<int> heights;
    for (const Blob &blob : blobs)
        heights.push_back(blob.place.height);
    return median(std::move(heights));
}

std::vector<int> column_counts(Pix *ink)
{
    std::vector<int> counts;
    Numa *columns = pixCountPixelsByColumn(ink);
    for (int x = 0; x < pixGetWidth(ink); ++x) {
        counts.push_back(0);
        numaGetIValue(columns, x, &counts.back());
    }
    numaDestroy(&columns);
    return counts;
}

// Cuts at the thinnest columns near equal parts.
std::vector<Blob> cut(const Blob &blob, int parts)
{
    const std::vector<int> counts = column_counts(blob.ink.get());
    const int width = blob.place.width, reach = width / parts / 4;
    std::vector<Blob> pieces;
    int start = 0;
    for (int part = 1; part <= parts; ++part) {
        int end = width;
        if (part < parts) {
            const int middle = width * part / parts;
            end = int(std::min_element(counts.begin() + middle - reach, counts.begin() + middle + reach + 1) -
                      counts.begin());
        }
        if (end <= start)
            return {};
        const Place place = {start, 0, end - start, blob.place.height};
        std::vector<Blob> inside = find_blobs(clip(blob.ink.get(), place).get());
        if (inside.empty())
            return {};
        Blob piece = std::move(inside.front());
        for (size_t i = 1; i < inside.size(); ++i)
            piece = join(std::move(piece), std::move(inside[i]));
        piece.place = moved(piece.place, blob.place.left + start, blob.place.top);
        pieces.push_back(std::move(piece));
        start = end;
    }
    return pieces;
}

std::vector<Blob> part_touching(Blob blob, int height, const std::function<float(Pix *)> &strangeness)
{
    constexpr float WIDE = 0.9f, NARROW = 0.45f; // of the height
    constexpr int MOST = 5;
    std::vector<Blob> best;
    if (float(blob.place.width) > WIDE * float(height)) {
        float least = strangeness(blob.ink.get());
        for (int parts = 2; parts <= MOST && float(blob.place.width) / float(parts) > NARROW * float(height); ++parts) {
            std::vector<Blob> pieces = cut(blob, parts);
            float mean = pieces.empty() ? INFINITY : 0;
            for (const Blob &piece : pieces)
                mean += strangeness(piece.ink.get()) / float(pieces.size());
            if (mean < least) {
                least = mean;
                best = std::move(pieces);
            }
        }
    }
    if (best.empty())
        best.push_back(std::move(blob));
    return best;
}

// The boxes of a line whose frames are not in the picture: the places that cut least ink.
std::vector<Place> boxes_by_pitch(Pix *ink, const Place &line, const Boxes &boxes)
{
    const int pitch = boxes.width + boxes.space, width = pixGetWidth(ink);
    const std::vector<int> counts = column_counts(clip(ink, {0, line.top, width, line.height}).get());
    int best = 0, least = -1;
    for (int offset = 0; offset < pitch; ++offset) {
        int crossed = 0;
        for (int x = offset; x < width; x += pitch)
            crossed += counts[size_t(x)];
        if (least < 0 || crossed < least) {
            least = crossed;
            best = offset;
        }
    }
    std::vector<Place> places;
    for (int left = best - pitch; left < width; left += pitch) {
        const int from = std::max(0, left), to = std::min(width, left + pitch);
        if (to > from && to > line.left && from < line.right())
            places.push_back({from, line.top, to - from, line.height});
    }
    return places;
}

// A gap that is wide for digits, and wide for this writer.
void mark_gaps(WrittenLine &line, int height)
{
    constexpr float WIDE = 0.9f, WIDER = 1.5f; // of the height; of the usual gap
    std::vector<int> gaps;
    for (size_t i = 1; i < line.size(); ++i)
        gaps.push_back(line[i].blob.place.left - line[i - 1].blob.place.right());
    if (gaps.empty())
        return;
    const int usual = median(gaps);
    for (size_t i = 1; i < line.size(); ++i)
        line[i].gaps = float(gaps[i - 1]) > std::max(WIDE * float(height), WIDER * float(usual));
}

// Nobody writes lower than `least`: such lines are dirt or a screen, and would take long.
WrittenLine read_free_line(std::vector<Blob> blobs, int least, const std::function<float(Pix *)> &strangeness)
{
    constexpr float SIGN = 0.35f; // of the height
    blobs = join_pieces(std::move(blobs));
    const int height = median_height(blobs);
    WrittenLine line;
    if (height < least)
        return line;
    for (Blob &blob : join_broken(std::move(blobs), height, strangeness)) {
        if (float(blob.place.height) < SIGN * float(height))
            line.push_back({std::move(blob), 0, true});
        else
            for (Blob &piece : part_touching(std::move(blob), height, strangeness))
                line.push_back({std::move(piece)});
    }
    mark_gaps(line, height);
    return line;
}

} // namespace

std::vector<WrittenLine> find_digits(const Zone &zone, const Boxes &boxes,
                                     const std::function<float(Pix *)> &strangeness)
{
    const int speck = std::max(3, zone.resolution / 40), leastHeight = zone.resolution / 16;
    std::vector<WrittenLine> lines;
    for (const std::vector<Frame> &row : find_frames(zone, FrameShape::ANY)) {
        std::vector<Place> places;
        for (const Frame &frame : row)
            places.push_back(frame.inner);
        lines.push_back(read_boxes(zone.ink.get(), places, speck));
    }
    if (!lines.empty())
        return lines;

    const PixPtr ink = without_rules(zone.ink.get(), zone.resolution);
    std::vector<Blob> blobs = find_blobs(ink.get());
    std::erase_if(blobs, [&](const Blob &blob) { return std::max(blob.place.width, blob.place.height) < speck; });
    for (std::vector<Blob> &row : in_lines(std::move(blobs), [](const Blob &blob) { return blob.place; })) {
        Place line = row.front().place;
        for (const Blob &blob : row)
            line = united(line, blob.place);
        if (boxes.width > 0)
            lines.push_back(read_boxes(ink.get(), boxes_by_pitch(ink.get(), line, boxes), speck));
        else
            lines.push_back(read_free_line(std::move(row), leastHeight, strangeness));
    }
    return lines;
}

} // namespace handprint
