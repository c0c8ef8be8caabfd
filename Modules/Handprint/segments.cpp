/*
 * Turns the ink of a page into lines of digits, each digit a blob with its place. find_digits
 * levels the ink, takes out printed boxes and then writing lines, and gathers the remaining
 * strokes. Ink about boxes goes through take_line, fill_boxes and read_boxes; when there are no
 * boxes, or more large blobs stand outside them, the pen's ink is read anew by read_free_lines.
 * The caller's `strangeness` decides whether pieces are joined or a wide blob is cut, and lower is
 * better. The blob list is handed on by moves, and each step leaves in it what the next may still
 * claim.
 */
#include "segments.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "frames.h"
#include "medians.h"
#include "printed_rows.h"
#include "zone_reader.h"

namespace handprint {
namespace {

using namespace zones;

Place moved(Place place, int x, int y) { return {place.left + x, place.top + y, place.width, place.height}; }

// Negative when the two stand apart, and then its size is the gap: one that ends at 20 and one
// that begins at 26 give -6. join_broken relies on this.
int shared_width(const Place &a, const Place &b) { return std::min(a.right(), b.right()) - std::max(a.left, b.left); }

// The bar of a 5 and the like.
std::vector<Blob> join_pieces(std::vector<Blob> blobs)
{
    // A blob is compared only with the last one joined, so the input has to run from left to
    // right.
    std::vector<Blob> joined;
    for (Blob &blob : blobs) {
        if (!joined.empty()) {
            Blob &last = joined.back();
            // Over half of the narrower one must be shared: of widths 20 and 12, a shared 7 joins
            // them and a shared 6 does not.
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
            // With a height of 40 one of them must be lower than 32 and the gap smaller than 6.
            // Blobs that overlap a little have a negative gap and pass too.
            if (isLow && float(-shared_width(last.place, blob.place)) < CLOSE * float(height)) {
                // Copies, because both blobs are still needed as they are if the joined one looks
                // no better.
                Blob both = join(copy(last), copy(blob));
                // It need only beat the stranger of the two: a good digit at 0.1 and a fragment at
                // 0.9 are joined if both together give 0.3.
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

// Half of all that is written is at least as high. Crumbs and the teeth of a comb may outnumber the digits, not outweigh them.
int usual_height(const std::vector<Blob> &blobs)
{
    std::vector<int> heights;
    int all = 0;
    for (const Blob &blob : blobs) {
        heights.push_back(blob.place.height);
        all += blob.place.height;
    }
    // Going down from the highest, the sum of heights has to reach half of the total. Heights 40,
    // 38 and four of 10 add up to 118; 40 is too little, 40 + 38 is enough, so the answer is 38,
    // where a median would say 10.
    std::sort(heights.begin(), heights.end(), std::greater<>());
    int sum = 0;
    for (const int height : heights)
        if (2 * (sum += height) >= all)
            return height;
    // Only for an empty list.
    return 0;
}

// The number of black pixels in each column, from left to right. The Numa belongs to the caller of
// Leptonica and is destroyed here.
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
    // For a width of 80 and two parts the middle is 40 and the reach 10, so the cut falls on the
    // thinnest of columns 30 to 50, the leftmost if several are equal. The reach is a quarter of a
    // part, so that windows of neighbouring cuts stay apart.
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
        // A blob too narrow for so many parts. The empty result tells part_touching that this cut
        // does not count, as does a part without ink below.
        if (end <= start)
            return {};
        const Place place = {start, 0, end - start, blob.place.height};
        std::vector<Blob> inside = find_blobs(clip(blob.ink.get(), place).get());
        if (inside.empty())
            return {};
        // A part may fall into several blobs, but it stands for one digit, so they are joined
        // again.
        Blob piece = std::move(inside.front());
        for (size_t i = 1; i < inside.size(); ++i)
            piece = join(std::move(piece), std::move(inside[i]));
        // Places were relative to the clipped part; this brings them back to the picture from
        // which the blob came.
        piece.place = moved(piece.place, blob.place.left + start, blob.place.top);
        pieces.push_back(std::move(piece));
        start = end;
    }
    return pieces;
}

// Digits that touch: tries cuts into more and more parts and keeps the one whose pieces are least
// strange on average, or the whole blob if no cut beats it. The result has at least one blob.
std::vector<Blob> part_touching(Blob blob, int height, const std::function<float(Pix *)> &strangeness)
{
    constexpr float WIDE = 0.9f, NARROW = 0.45f; // of the height
    constexpr int MOST = 5;
    std::vector<Blob> best;
    if (float(blob.place.width) > WIDE * float(height)) {
        float least = strangeness(blob.ink.get());
        // With a height of 40, a blob 70 wide is tried in 2 and 3 parts (35 and 23 wide), but not
        // in 4, which would be 17.5 and thus under the limit of 18.
        for (int parts = 2; parts <= MOST && float(blob.place.width) / float(parts) > NARROW * float(height); ++parts) {
            std::vector<Blob> pieces = cut(blob, parts);
            // An infinite mean can't be less than `least`, so a failed cut is never chosen.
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
    // With a height of 40 and a usual gap of 10 the limit is 36; with a usual gap of 30 it is 45.
    // Here a gap counts once, however wide, since without boxes there is no pitch to count by. The
    // first digit has none before it.
    for (size_t i = 1; i < line.size(); ++i)
        line[i].gaps = float(gaps[i - 1]) > std::max(WIDE * float(height), WIDER * float(usual));
}

// Nobody writes lower than `least`: such lines are dirt or a screen, and would take long.
WrittenLine read_free_line(std::vector<Blob> blobs, int least, const std::function<float(Pix *)> &strangeness)
{
    constexpr float SIGN = 0.35f, LOW = 0.65f; // of the height
    constexpr int STRAIGHT = 12;
    blobs = join_pieces(std::move(blobs));
    const int height = usual_height(blobs);
    WrittenLine line;
    if (height < least)
        return line;
    for (Blob &blob : join_broken(std::move(blobs), height, strangeness)) {
        // Signs are not offered for cutting: a dash 40 wide and 8 high would count as wide at a
        // height of 40 and might be split.
        const bool isSign = float(blob.place.height) < SIGN * float(height);
        std::vector<Blob> pieces;
        if (isSign)
            pieces.push_back(std::move(blob));
        else
            pieces = part_touching(std::move(blob), height, strangeness);
        for (Blob &piece : pieces) {
            // These and the pieces of a cut blob get the last flag. A stroke 40 high counts as
            // ruled up to a width of 3.
            const bool isLow = float(piece.place.height) < LOW * float(height),
                       isRuled = STRAIGHT * piece.place.width <= piece.place.height; // no hand draws a 1 like that
            line.push_back({std::move(piece), 0, isSign, isLow || isRuled || pieces.size() > 1});
        }
    }
    mark_gaps(line, height);
    return line;
}

// The boxes of a line whose frames are not in the picture: the places that cut least ink.
PrintedRow row_by_pitch(Pix *ink, const Place &line, const Boxes &boxes)
{
    // The pitch must be above 0, for the width is divided by it below; read_free_lines comes here
    // only when boxes have a width.
    const int pitch = boxes.width + boxes.space, width = pixGetWidth(ink);
    const std::vector<int> counts = column_counts(clip(ink, {0, line.top, width, line.height}).get());
    int best = 0, least = -1;
    // Each offset stands for a whole set of borders, one pitch apart, and is judged by the ink in
    // those columns. Of equal offsets the leftmost wins.
    for (int offset = 0; offset < pitch; ++offset) {
        int crossed = 0;
        for (int x = offset; x < width; x += pitch)
            crossed += counts[size_t(x)];
        if (least < 0 || crossed < least) {
            least = crossed;
            best = offset;
        }
    }
    // Starts one pitch early, so that ink left of the first border has a box too. For a width of
    // 100, a pitch of 30 and a best offset of 20, five boxes reach from -10 to 140. A thickness of
    // 0 tells fill_boxes that there are no lines for digits to touch.
    return {float(best - pitch), float(pitch), 0, width / pitch + 2, line.top, line.bottom(), line.top, 0, true};
}

// A blob that reaches far into other boxes is cut at their borders.
std::vector<Blob> cut_at_borders(Blob blob, const PrintedRow &row)
{
    constexpr float FAR = 0.25f; // of a box
    // The middle of the gap before a box, or the shared side if there is no gap.
    const auto border = [&](int box) { return int(std::lround(row.left + row.pitch * float(box) - row.gap / 2)); };
    const Place &place = blob.place;
    // Both ends are drawn in by a quarter of the pitch before their boxes are looked up. With
    // boxes of 40 from 0 on, a blob from 35 to 75 is looked up at 45 and 65, both in box 1, and
    // stays whole; one from 5 to 75 is cut at 40.
    const int reach = int(FAR * row.pitch), first = row.box_of(float(place.left + reach)),
              last = row.box_of(float(place.right() - reach));
    std::vector<Blob> pieces;
    if (first >= last) {
        pieces.push_back(std::move(blob));
        return pieces;
    }
    for (int box = first; box <= last; ++box) {
        // The outer slices keep the blob's own ends, so what hangs over a border by less than the
        // reach is not cut off.
        const int from = box == first ? place.left : std::max(place.left, border(box)),
                  to = box == last ? place.right() : std::min(place.right(), border(box + 1));
        if (from >= to)
            continue;
        for (Blob &piece : find_blobs(clip(blob.ink.get(), {from - place.left, 0, to - from, place.height}).get())) {
            piece.place = moved(piece.place, from, place.top);
            pieces.push_back(std::move(piece));
        }
    }
    return pieces;
}

// What a line left that was taken out: a thin rest beside its place.
bool is_rest(const Place &place, const PrintedRow &row)
{
    // The whole extent of the blob must lie this close to the line. With a thickness of 2 and the
    // bottom at 100, a blob from 97 to 104 is a rest, but one from 90 to 104 is not.
    const int near = row.thickness + 3;
    const auto lies_at = [&](int from, int to, float line) {
        return float(from) >= line - float(near) && float(to) <= line + float(near);
    };
    if (lies_at(place.top, place.bottom(), float(row.bottom)) || lies_at(place.top, place.bottom(), float(row.top)))
        return true;
    // The border nearest to the blob's middle. With a gap there are two lines: the left side of
    // this box and, one gap before it, the right side of the previous one.
    const float box = std::round((float(place.left + place.right()) / 2 - row.left + row.gap / 2) / row.pitch),
                side = row.left + box * row.pitch;
    // Thin upright strokes of half the row's height or more are kept, since they may be a 1
    // written beside the line.
    return 2 * place.height < row.bottom - row.top &&
           (lies_at(place.left, place.right(), side) || lies_at(place.left, place.right(), side - row.gap));
}

// A digit on its way from fill_boxes to read_boxes, which sorts by `middle` and counts empty boxes
// from it. For a digit in a box this is the box's middle, not the ink's, so crooked writing does
// not upset the count.
struct InBox {
    float middle; // of the box
    Blob blob;
    bool isOnLine = false; // it begins or ends there
    bool isBeside = false; // there is no box
};

// One digit for each box of the row; what lies beside the row is left in `blobs`.
std::vector<InBox> fill_boxes(const PrintedRow &row, std::vector<Blob> &blobs)
{
    std::vector<std::optional<Blob>> boxes(size_t(row.boxes));
    std::vector<Blob> others;
    for (Blob &blob : blobs)
        for (Blob &piece : cut_at_borders(std::move(blob), row)) {
            const int box = row.box_of(float(piece.place.left + piece.place.right()) / 2);
            // Tested before the box is, so that rests beside the row are dropped as well and not
            // left over as writing.
            if (is_rest(piece.place, row))
                continue;
            if (box < 0 || box >= row.boxes) {
                others.push_back(std::move(piece));
                continue;
            }
            // All that falls into one box becomes one digit, however far apart its pieces are.
            std::optional<Blob> &written = boxes[size_t(box)];
            written = written ? join(std::move(*written), std::move(piece)) : std::move(piece);
        }
    // The next row of the same line sees only what this one left.
    blobs = std::move(others);
    std::vector<InBox> digits;
    for (size_t box = 0; box < boxes.size(); ++box)
        if (std::optional<Blob> &written = boxes[box]) {
            const int near = row.thickness + 2;
            // An open top has no line to touch, so there only the bottom counts.
            const bool isOnLine = row.thickness > 0 && ((row.isClosed && written->place.top <= row.top + near) ||
                                                        std::abs(written->place.bottom() - row.bottom) <= near);
            // With left 10, pitch 50 and gap 10, box 1 reaches from 60 to 100, and this gives 80.
            digits.push_back({row.left + row.pitch * (float(box) + 0.5f) - row.gap / 2, std::move(*written), isOnLine});
        }
    return digits;
}

// Rows side by side, and what is written between and beside them: pale boxes are often seen in part.
WrittenLine read_boxes(const std::vector<PrintedRow> &rows, std::vector<Blob> blobs, int speck,
                       const std::function<float(Pix *)> &strangeness)
{
    constexpr float SIGN = 0.35f, LOW = 0.55f; // of the height
    std::vector<InBox> digits;
    for (const PrintedRow &row : rows)
        for (InBox &digit : fill_boxes(row, blobs))
            digits.push_back(std::move(digit));
    std::vector<int> heights;
    for (const InBox &digit : digits)
        heights.push_back(digit.blob.place.height);
    const int height = std::max(speck, median(std::move(heights)));
    // Leftovers are treated like free writing, by the height of the digits in the boxes, but only
    // pieces over half that height are kept.
    for (Blob &blob : join_broken(join_pieces(std::move(blobs)), height, strangeness))
        for (Blob &piece : part_touching(std::move(blob), height, strangeness))
            if (2 * piece.place.height > height)
                digits.push_back({float(piece.place.left + piece.place.right()) / 2, std::move(piece), false, true});
    // Digits were added row by row and the leftovers last; counting gaps needs them from left to
    // right.
    std::stable_sort(digits.begin(), digits.end(), [](const InBox &a, const InBox &b) { return a.middle < b.middle; });
    WrittenLine line;
    // Where the middle of a box before the first would be. With left 100, pitch 40 and no gap this
    // is 80: a digit in the first box, at 120, has 0 gaps before it, and one in the third, at 200,
    // has 2.
    float last = rows.front().left - rows.front().pitch / 2;
    for (InBox &digit : digits) {
        const int gaps = int(std::lround((digit.middle - last) / rows.front().pitch)) - 1;
        // Small in both directions, unlike in read_free_line: a long dash is no sign here.
        const bool isSign = float(std::max(digit.blob.place.width, digit.blob.place.height)) < SIGN * float(height);
        last = digit.middle;
        const bool isLow = float(digit.blob.place.height) < LOW * float(height);
        // Digits beside the boxes may stand closer than a pitch, which would give -1 gaps.
        line.push_back({std::move(digit.blob), std::max(0, gaps), isSign, isLow || digit.isBeside, digit.isOnLine});
    }
    return line;
}

// Lets in_lines group rows of boxes by their places, as it does with blobs.
Place place_of(const PrintedRow &row)
{
    return {int(row.left), row.top, int(row.right() - row.left), row.bottom - row.top};
}

// Single boxes, as rows of their own.
std::vector<PrintedRow> single_boxes(Pix *print, int resolution)
{
    constexpr float LOWEST = 0.13f; // of an inch; the loops of digits are lower
    std::vector<PrintedRow> rows;
    for (const std::vector<Frame> &line :
         find_frames({PixPtr(pixClone(print)), resolution, FM_ICR, 1}, FrameShape::ANY))
        for (const Frame &frame : line) {
            // At a resolution of 300, frames lower than 39 pixels are passed over.
            if (float(frame.outer.height) < LOWEST * float(resolution))
                continue;
            // PrintedRow wants the middle of the lines: a frame at 10 that is 40 wide with sides
            // of 4 gives left 12 and pitch 36.
            const int thickness = std::max(1, frame.inner.left - frame.outer.left), half = thickness / 2;
            rows.push_back({float(frame.outer.left + half), float(frame.outer.width - 2 * half), 0, 1,
                            frame.outer.top + half, frame.outer.bottom() - 1 - half, frame.outer.top + half, thickness,
                            true});
        }
    return rows;
}

// The ink that is written in and about the boxes of a line.
std::vector<Blob> take_line(std::vector<Blob> &blobs, const std::vector<PrintedRow> &rows, int resolution)
{
    int top = rows.front().top, bottom = rows.front().bottom;
    bool isClosed = true;
    for (const PrintedRow &row : rows) {
        top = std::min(top, row.top);
        bottom = std::max(bottom, row.bottom);
        isClosed &= row.isClosed;
    }
    // At a resolution of 300 with the bottom at 500, ink is taken from 380 down, even if the teeth
    // are shorter.
    if (!isClosed) // digits stand between the teeth of a comb, and above them
        top = std::min(top, bottom - resolution * 2 / 5);
    const auto isElsewhere = [&](const Blob &blob) {
        const int middle = blob.place.top + blob.place.height / 2;
        return middle < top || middle > bottom;
    };
    // What is taken leaves `blobs`, so no other line gets it, and what remains at the end is
    // weighed by are_outweighed.
    const auto rest = std::stable_partition(blobs.begin(), blobs.end(), isElsewhere);
    std::vector<Blob> taken(std::make_move_iterator(rest), std::make_move_iterator(blobs.end()));
    blobs.erase(rest, blobs.end());
    // join_pieces and join_broken compare neighbours only and need this order.
    std::stable_sort(taken.begin(), taken.end(),
                     [](const Blob &a, const Blob &b) { return a.place.left < b.place.left; });
    return taken;
}

std::vector<Blob> find_strokes(Pix *ink, int speck)
{
    std::vector<Blob> blobs = find_blobs(ink);
    // A blob goes only if both its sides are short, so thin but long strokes stay.
    std::erase_if(blobs, [&](const Blob &blob) { return std::max(blob.place.width, blob.place.height) < speck; });
    return blobs;
}

// Turns about the middle column, which stays in place. The result is a new picture even without a
// slope, because lines are erased from it later and the caller's page must keep them.
PixPtr sheared(Pix *ink, float slope)
{
    return made(slope != 0 ? pixVShear(nullptr, ink, pixGetWidth(ink) / 2, -std::atan(slope), L_BRING_IN_WHITE)
                           : pixCopy(nullptr, ink));
}

float width_of(const std::vector<PrintedRow> &rows)
{
    float width = 0;
    for (const PrintedRow &row : rows)
        width += row.right() - row.left;
    return width;
}

// Pale lines show only in the ink of print, and those that a scanner broke into dots when these are joined.
std::vector<PrintedRow> find_rows(const PageInk &ink, int resolution)
{
    const int dots = std::max(3, resolution / 60);
    const PixPtr joined = made(pixCloseSafeBrick(nullptr, ink.print.get(), dots, dots));
    constexpr float WIDER = 1.1f, MOST = 0.6f; // of the zone: there is no need to look further
    int isSame = 0;
    // If both pictures are equal, the second search would find the same, so it is left out.
    pixEqual(ink.pen.get(), ink.print.get(), &isSame);
    std::vector<PrintedRow> rows;
    for (Pix *picture : {ink.pen.get(), ink.print.get(), joined.get()}) {
        if ((isSame && picture == ink.print.get()) || width_of(rows) > MOST * float(pixGetWidth(picture)))
            continue;
        std::vector<PrintedRow> found = find_printed_rows(picture, resolution);
        // A later picture must show clearly more: after 400 pixels of boxes, 430 are not enough
        // and 450 are.
        if (width_of(found) > WIDER * width_of(rows))
            rows = std::move(found);
    }
    // Rows may come from the pen's ink, where lines can be thinner, but they are erased from the
    // print too.
    measure_thickness(ink.print.get(), rows, resolution);
    return rows;
}

// Takes them out of both pictures.
std::vector<PrintedRow> take_out_boxes(const PageInk &ink, int resolution)
{
    std::vector<PrintedRow> rows = find_rows(ink, resolution);
    const auto erase = [&](const std::vector<PrintedRow> &found) {
        erase_rows(ink.print.get(), found);
        erase_rows(ink.pen.get(), found);
    };
    // Must come before the search for single boxes, or boxes of a row could be found again as
    // single ones.
    erase(rows);
    const std::vector<PrintedRow> single = single_boxes(ink.print.get(), resolution);
    erase(single);
    rows.insert(rows.end(), single.begin(), single.end());
    return rows;
}

// What has no boxes.
std::vector<WrittenLine> read_free_lines(Pix *ink, std::vector<Blob> blobs, const Boxes &boxes, int speck,
                                         int leastHeight, const std::function<float(Pix *)> &strangeness)
{
    std::vector<WrittenLine> lines;
    for (std::vector<Blob> &row : in_lines(std::move(blobs), [](const Blob &blob) { return blob.place; })) {
        Place line = row.front().place;
        for (const Blob &blob : row)
            line = united(line, blob.place);
        // When the caller knows the measures of the boxes, their borders are guessed for each
        // line; otherwise the line is read freely.
        if (boxes.width > 0)
            lines.push_back(read_boxes({row_by_pitch(ink, line, boxes)}, std::move(row), speck, strangeness));
        else
            lines.push_back(read_free_line(std::move(row), leastHeight, strangeness));
    }
    return lines;
}

// More digits stand elsewhere than in the boxes: these were loops and strokes of digits.
bool are_outweighed(const std::vector<WrittenLine> &lines, const std::vector<Blob> &others, int resolution)
{
    constexpr float LOWEST = 0.14f; // of an inch; a form's own letters are lower
    size_t inBoxes = 0;
    for (const WrittenLine &line : lines)
        inBoxes += line.size();
    const auto large = std::count_if(others.begin(), others.end(), [&](const Blob &blob) {
        return float(blob.place.height) >= LOWEST * float(resolution);
    });
    // Strictly more: with 3 digits in boxes, 3 large blobs elsewhere change nothing, but 4 discard
    // the boxes.
    return size_t(large) > inBoxes;
}

} // namespace

// Places in the result are those of the page as it was given, which is not changed, though the
// blobs' ink may come from the levelled picture.
std::vector<WrittenLine> find_digits(const PageInk &page, int resolution, const Boxes &boxes,
                                     const std::function<float(Pix *)> &strangeness)
{
    const int speck = std::max(3, resolution / 40), leastHeight = resolution / 16,
              middle = pixGetWidth(page.pen.get()) / 2;
    // Measured once and used for both pictures, so that rows found in one fit the other.
    const float slope = slope_of_lines(page.print.get(), resolution);
    const PageInk level = {sheared(page.pen.get(), slope), sheared(page.print.get(), slope)};
    const std::vector<PrintedRow> rows = take_out_boxes(level, resolution);
    erase_rules(level.pen.get(), resolution);
    std::vector<Blob> blobs = find_strokes(level.pen.get(), speck);
    std::vector<WrittenLine> lines;
    for (const std::vector<PrintedRow> &line : in_lines(rows, place_of))
        lines.push_back(read_boxes(line, take_line(blobs, line, resolution), speck, strangeness));
    PixPtr ink;
    bool isLevel = true;
    if (rows.empty() || are_outweighed(lines, blobs, resolution)) {
        // Levelled afresh from the page, since `level` has already lost the lines of supposed
        // boxes, which may have been strokes of digits.
        ink = sheared(page.pen.get(), slope);
        isLevel = erase_rules(ink.get(), resolution);
        if (!isLevel) // the slope was the writing's
            ink = made(pixClone(page.pen.get()));
        lines = read_free_lines(ink.get(), find_strokes(ink.get(), speck), boxes, speck, leastHeight, strangeness);
    }
    for (WrittenLine &line : lines)
        for (Written &digit : line) {
            Place &place = digit.blob.place;
            // Undoes the shear, which moved ink only up or down. With a slope of 0.01 and the
            // middle at 1000, a digit centred at 1500 had been raised by 5 and is lowered by 5
            // again.
            place.top += isLevel ? int(std::lround(slope * float(place.left + place.width / 2 - middle))) : 0;
        }
    return lines;
}

} // namespace handprint
