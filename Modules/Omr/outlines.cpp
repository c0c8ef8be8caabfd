// An untouched field is a ring, or two brackets with white paper between them. Its outline is laid over every place of the
// zone: where it has ink all along, there is a field.
#include "outlines.h"

#include <cmath>
#include <cstdlib>

namespace zones {
namespace {

// In parts of an inch.
constexpr float LEAST_SIDE = 0.07f, GREATEST_SIDE = 0.8f, THICKEST_LINE = 0.035f, LETTER_GAP = 0.036f;

// Pixels that a line may be off, or broken.
int tolerance(const Zone &zone) { return std::max(1, zone.resolution / 150); }

int count(Pix *pix)
{
    int pixels = 0;
    pixCountPixels(pix, &pixels, nullptr);
    return pixels;
}

// Both pictures are laid with their upper left corners together, so they must share an origin.
int shared(Pix *a, Pix *b) { return count(made(pixAnd(nullptr, a, b)).get()); }

// False outside the picture too, which common_line() relies on when it centres outlines of
// slightly different sizes.
bool has_ink(Pix *pix, int x, int y)
{
    uint32_t pixel = 0;
    return pixGetPixel(pix, x, y, &pixel) == 0 && pixel;
}

// What lies between the first and the last ink of every row.
PixPtr filled(Pix *line)
{
    PixPtr shape = made(pixCopy(nullptr, line));
    for (int y = 0, width = pixGetWidth(line); y < pixGetHeight(line); ++y) {
        // In an empty row first ends at width, beyond last, and nothing is set. Ink at columns 3
        // and 9 sets the seven pixels from 3 to 9, so the space between two brackets is filled as
        // well, though they enclose no hole.
        int first = 0, last = width - 1;
        while (first < width && !has_ink(line, first, y))
            ++first;
        while (last > first && !has_ink(line, last, y))
            --last;
        if (first <= last)
            pixRasterop(shape.get(), first, y, last - first + 1, 1, PIX_SET, nullptr, 0, 0);
    }
    return shape;
}

bool is_symmetric(Pix *shape)
{
    constexpr float LIKE = 0.94f;
    // Of 1000 pixels, 940 must fall on ink again after mirroring, both left to right and top to
    // bottom.
    const int least = int(LIKE * float(count(shape)));
    return shared(shape, made(pixFlipLR(nullptr, shape)).get()) >= least &&
           shared(shape, made(pixFlipTB(nullptr, shape)).get()) >= least;
}

bool has_size(const Place &place, int resolution)
{
    constexpr int LONGEST = 3; // times as long as high, or as high as long
    // At 300 dots per inch the sides may be 21 to 240 pixels long. The limits for the proportions
    // are strict: 90 by 30 is refused.
    const int least = int(LEAST_SIDE * float(resolution)), greatest = int(GREATEST_SIDE * float(resolution));
    return std::min(place.width, place.height) >= least && std::max(place.width, place.height) <= greatest &&
           place.width < LONGEST * place.height && place.height < LONGEST * place.width;
}

// A thin closed line without any ink that hangs on it.
bool is_ring(const Blob &blob, int resolution)
{
    // A circle fills 0.785 of its box and so passes the least area.
    constexpr float LEAST_AREA = 0.7f, MOST_BENT = 0.03f, MOST_INSIDE = 0.01f; // of its box; of the area; of the ink
    const Place &place = blob.place;
    if (!has_size(place, resolution))
        return false;
    // Holes and ink together give the solid shape. A line that is not closed has no holes, so its
    // area stays small and fails below.
    const PixPtr shape = made(pixHolesByFilling(blob.ink.get(), 4));
    pixOr(shape.get(), shape.get(), blob.ink.get());
    const int area = count(shape.get());
    // filled() bridges dents in the left and right sides, so what it adds to the area measures how
    // far the outline is bent inwards.
    if (float(area) < LEAST_AREA * float(place.width * place.height) || !is_symmetric(shape.get()) ||
        float(count(filled(shape.get()).get()) - area) > MOST_BENT * float(area))
        return false;
    // At 300 dots per inch a ring of 60 by 60 gets a line of 10 pixels, the lesser of 10 and a
    // quarter of its side. Small rings need that quarter, or the erosion would leave nothing to
    // look at.
    const int line = std::min(int(THICKEST_LINE * float(resolution)), std::min(place.width, place.height) / 4);
    const PixPtr inside = made(pixErodeBrick(nullptr, shape.get(), 2 * line + 1, 2 * line + 1));
    // Once the line's thickness is peeled off, nearly none of the blob's ink may be left inside: a
    // thick line or a stroke joined to the ring fails here.
    return float(shared(inside.get(), blob.ink.get())) <= MOST_INSIDE * float(blob.pixels);
}

// Middle of the ink in some rows of the blob.
float middle(const Blob &blob, float from, float to)
{
    const Place &place = blob.place;
    // Rounded outwards, so that low blobs still give at least one row: from 0.88 to 1 of a height
    // of 30 are the rows 26 to 29.
    const int first = int(from * float(place.height)), last = int(std::ceil(to * float(place.height)));
    Box *bounds = nullptr;
    if (pixClipToForeground(clip(blob.ink.get(), {0, first, place.width, last - first}).get(), nullptr, &bounds) != 0 ||
        !bounds)
        return 0;
    int left, width;
    boxGetGeometry(bounds, &left, nullptr, &width, nullptr);
    // Leptonica hands over the box, and it must be freed here.
    boxDestroy(&bounds);
    return float(left) + float(width) / 2;
}

// How far both ends of an upright stroke lie to the right of its middle, in parts of its height.
float bend(const Blob &blob)
{
    const float top = middle(blob, 0, 0.12f), bottom = middle(blob, 0.88f, 1), between = middle(blob, 0.35f, 0.65f);
    // Both ends must lie on the same side of the middle. Ends at 9 and 8 with the middle at 2 give
    // 6, or 0.15 for a height of 40, an opening bracket. A slanted stroke with 9, 1 and 5 gives
    // two negative values and so 0.
    const float right = std::min(top, bottom) - between, left = between - std::max(top, bottom);
    return (right > 0 ? right : left > 0 ? -left : 0) / float(blob.place.height);
}

bool is_white(const Place &place, const std::vector<Blob> &blobs)
{
    // Compares boxes, not ink, so even a blob whose box merely touches the space with a corner
    // spoils it.
    return std::none_of(blobs.begin(), blobs.end(), [&](const Blob &blob) { return overlap(place, blob.place); });
}

std::vector<Outline> find_brackets(const std::vector<Blob> &blobs, int resolution)
{
    constexpr float LEAST_BEND = 0.04f, NARROW = 0.45f; // parts of the height
    std::vector<const Blob *> left, right;
    for (const Blob &blob : blobs) {
        const float height = float(blob.place.height), inches = height / float(resolution);
        // Tall and narrow blobs only; for broader ones the bend would say little about a bracket.
        if (inches < LEAST_SIDE || inches > GREATEST_SIDE || float(blob.place.width) > NARROW * height)
            continue;
        const float bent = bend(blob);
        // Ends to the right of the middle make a left bracket, ends to the left a right one;
        // nearly straight strokes are neither.
        if (std::abs(bent) >= LEAST_BEND)
            (bent > 0 ? left : right).push_back(&blob);
    }
    std::vector<Outline> found;
    for (const Blob *a : left)
        for (const Blob *b : right) {
            // Tops and bottoms may differ by an eighth of the height, which is 5 pixels for 40.
            const int unlike = std::max(2, a->place.height / 8);
            const Place both = united(a->place, b->place); // a circle's sides have more of it above and below
            // Reaches a quarter of the height beyond the brackets above and below: for a height of
            // 40 it starts 10 higher and is 60 high. It leaves out the columns of both brackets,
            // or is_white() would find the brackets themselves.
            const Place between = {a->place.right(), both.top - both.height / 4, b->place.left - a->place.right(),
                                   both.height + both.height / 2};
            // If b stands to the left of a, the width is negative, and the comparison with the
            // height rejects the pair before is_white() sees such a box.
            if (std::abs(a->place.top - b->place.top) <= unlike &&
                std::abs(a->place.bottom() - b->place.bottom()) <= unlike && 5 * between.width >= both.height &&
                has_size(both, resolution) && is_white(between, blobs))
                found.push_back({both, join(copy(*a), copy(*b)).ink, false});
        }
    return found;
}

struct Point {
    int x, y;
};

// Evenly chosen among the ink.
std::vector<Point> points_of(Pix *line)
{
    // Must stay below 256, as Coverage counts the points in bytes.
    constexpr size_t MOST = 96;
    std::vector<Point> points;
    for (int y = 0; y < pixGetHeight(line); ++y)
        for (int x = 0; x < pixGetWidth(line); ++x)
            if (has_ink(line, x, y))
                points.push_back({x, y});
    const size_t count = std::min(points.size(), MOST);
    // Works in place, since the source index is never less than i: of 960 points it keeps 0, 10,
    // 20 and so on, and up to 96 points stay as they are.
    for (size_t i = 0; i < count; ++i)
        points[i] = points[points.size() * i / count];
    points.resize(count);
    return points;
}

// Which share of some points has ink, when their picture is laid anywhere over the zone.
class Coverage {
public:
    // Counts for each position at which the picture lies wholly inside the ink; a picture larger
    // than the ink has none. The points must come from a picture of the given width and height, or
    // the sums would read beyond the rows.
    Coverage(Pix *ink, const std::vector<Point> &points, int width, int height)
        : width_(std::max(0, pixGetWidth(ink) - width + 1)), height_(std::max(0, pixGetHeight(ink) - height + 1)),
          all_(float(points.size())), counts_(size_t(width_) * size_t(height_))
    {
        // Ink becomes 1 and paper 0, so that adding bytes counts points.
        const PixPtr bytes = made(pixConvert1To8(nullptr, ink, 0, 1));
        // Leptonica keeps pixels in 32-bit words; after the swap, byte x of a row is column x on
        // little-endian machines too.
        pixEndianByteSwap(bytes.get());
        const auto row = [&](int y) {
            return reinterpret_cast<const uint8_t *>(pixGetData(bytes.get()) +
                                                     size_t(y) * size_t(pixGetWpl(bytes.get())));
        };
        for (int y = 0; y < height_; ++y) {
            uint8_t *counts = counts_.data() + size_t(y) * size_t(width_);
            // Adds a whole row of positions for one point at a time, so the inner loop runs
            // straight through memory instead of jumping from point to point.
            for (const Point &point : points) {
                const uint8_t *black = row(y + point.y) + point.x;
                for (int x = 0; x < width_; ++x)
                    counts[x] = uint8_t(counts[x] + black[x]);
            }
        }
    }
    int width() const { return width_; }
    int height() const { return height_; }
    float at(int x, int y) const { return float(counts_[size_t(y) * size_t(width_) + size_t(x)]) / all_; }

private:
    // Declared before counts_, whose size is computed from them.
    const int width_, height_;
    const float all_;
    std::vector<uint8_t> counts_;
};

// Position of the template with its margin in the ink with the same margin. The two cancel out, so
// x and y are also the corner of the outline in the zone.
struct Match {
    int x, y;
    float score;
};

// An outline with paper around it.
struct Template {
    Template(const Outline &outline, int near) : margin(3 * near + 2)
    {
        line = made(pixAddBorder(outline.line.get(), margin, 0));
        shape = filled(line.get());
        // The two dilations differ by one pixel on each side, and their difference is a thin ring
        // around the shape. With near = 2 the margin is 8, the bricks are 15 and 13, and the ring
        // lies 7 pixels out, just within the border.
        const int outer = 2 * margin - 1;
        around = made(pixDilateBrick(nullptr, shape.get(), outer, outer));
        pixSubtract(around.get(), around.get(), made(pixDilateBrick(nullptr, shape.get(), outer - 2, outer - 2)).get());
        // The line is widened by the tolerance before it is taken from the shape, so a printed
        // line that is slightly off does not count as a mark inside.
        inside = made(pixDilateBrick(nullptr, line.get(), 2 * near + 1, 2 * near + 1));
        pixSubtract(inside.get(), shape.get(), inside.get());
    }
    int margin;
    PixPtr line, shape, around, inside;
};

std::vector<Match> find_matches(Pix *ink, const Template &wanted, int near, bool isClosed)
{
    constexpr float MOST_AROUND = 0.85f;
    const float leastClose = 0.92f, leastExact = isClosed ? 0.45f : 0.82f; // two upright strokes are in every text
    // The line is thinned first, so the points lie along its middle and a field printed with a
    // finer line still meets them.
    const std::vector<Point> on = points_of(made(pixThinConnected(wanted.line.get(), L_THIN_FG, 8, 0)).get()),
                             off = points_of(wanted.around.get());
    const int width = pixGetWidth(wanted.line.get()), height = pixGetHeight(wanted.line.get());
    // Widening the ink lets a line be off by near pixels; the exact count beside it keeps blurred
    // surroundings from passing on that alone.
    const PixPtr wide = made(pixDilateBrick(nullptr, ink, 2 * near + 1, 2 * near + 1));
    const Coverage close(wide.get(), on, width, height), exact(ink, on, width, height), around(ink, off, width, height);
    std::vector<Match> matches;
    for (int y = 0; y < close.height(); ++y)
        for (int x = 0; x < close.width(); ++x) {
            // Ink all around speaks against a field, as in a black area or a picture. It costs up
            // to half a point: 1 close, 0.9 exact and 0.2 around give 1.8.
            const float inked = exact.at(x, y), black = around.at(x, y);
            if (close.at(x, y) >= leastClose && inked >= leastExact && black <= MOST_AROUND)
                matches.push_back({x, y, close.at(x, y) + inked - black / 2});
        }
    // Equal scores stay in the order of rows and columns, and stand side by side, as choose()
    // needs.
    std::stable_sort(matches.begin(), matches.end(), [](const Match &a, const Match &b) { return a.score > b.score; });
    return matches;
}

// The best of every place; the middle of those as good.
std::vector<Match> choose(const std::vector<Match> &matches, int width, int height)
{
    const auto is_close = [&](const Match &a, const Match &b, float share) {
        return float(std::abs(a.x - b.x)) < share * float(width) && float(std::abs(a.y - b.y)) < share * float(height);
    };
    std::vector<Match> chosen;
    for (size_t i = 0; i < matches.size(); ++i) {
        const Match &best = matches[i];
        // Near in both directions means the same field. For a width of 40 that is less than 38
        // pixels, so cells that share a side remain apart.
        if (std::any_of(chosen.begin(), chosen.end(), [&](const Match &other) { return is_close(best, other, 0.95f); }))
            continue;
        int count = 0, x = 0, y = 0;
        // Sorted input lets this stop at the first lower score. The match i itself is among those
        // counted, so the division below has at least 1; equal scores at x = 10, 11 and 12 give
        // 11.
        for (size_t j = i; j < matches.size() && matches[j].score == best.score; ++j)
            if (is_close(best, matches[j], 0.2f)) {
                ++count;
                x += matches[j].x;
                y += matches[j].y;
            }
        chosen.push_back({x / count, y / count, best.score});
    }
    return chosen;
}

// The ink that at least half of those like the model have.
PixPtr common_line(const Outline &model, const std::vector<Outline> &outlines)
{
    constexpr size_t ENOUGH = 32;
    const int width = model.place.width, height = model.place.height;
    std::vector<int> counts(size_t(width) * size_t(height));
    int all = 0;
    // Takes at most 32 outlines, spread over all of them: 100 give a step of 4 and so 25.
    for (size_t i = 0, step = outlines.size() / ENOUGH + 1; i < outlines.size(); i += step) {
        const Place &place = outlines[i].place;
        if (!is_alike(place, model.place))
            continue;
        ++all;
        // Each outline is centred on the model, as alike ones may differ a little in size.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                counts[size_t(y) * size_t(width) + size_t(x)] +=
                    has_ink(outlines[i].line.get(), x + (place.width - width) / 2, y + (place.height - height) / 2);
    }
    PixPtr line = made(pixCreate(width, height, 1));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (all > 0 && 2 * counts[size_t(y) * size_t(width) + size_t(x)] >= all)
                pixSetPixel(line.get(), x, y, 1);
    // With two outlines a single one would already be half, so below three the model's own line is
    // kept.
    return all > 2 ? std::move(line) : PixPtr(pixClone(model.line.get()));
}

} // namespace

bool stands_free(const Place &place, const std::vector<Blob> &blobs, int resolution)
{
    const int gap = int(LETTER_GAP * float(resolution));
    return std::none_of(blobs.begin(), blobs.end(), [&](const Blob &blob) {
        const Place &other = blob.place;
        // Distance between the columns of both boxes, negative where they overlap; so the blobs of
        // the field itself do not count against it.
        const int between = std::max(place.left, other.left) - std::min(place.right(), other.right());
        // Only neighbours in the same line and higher than half the field matter. At 300 dots per
        // inch the gap is 10: a letter that starts 6 pixels after the field makes it part of a
        // word.
        return std::min(place.bottom(), other.bottom()) > std::max(place.top, other.top) && between >= 0 &&
               between < gap && 2 * other.height > place.height;
    });
}

// A circle's line is a seventh of its side away from each corner of its box.
bool is_square(Pix *line)
{
    // A side of 60 gives corners of 5 pixels, while a circle's line stays about 9 away. One corner
    // without ink is enough for a no.
    constexpr int CORNER = 12; // part of the side
    const int width = pixGetWidth(line), height = pixGetHeight(line),
              side = std::max(1, std::min(width, height) / CORNER);
    for (const int x : {0, width - side})
        for (const int y : {0, height - side})
            if (count(clip(line, {x, y, side, side}).get()) == 0)
                return false;
    return true;
}

std::vector<Outline> find_untouched(const Zone &zone)
{
    // 5 at 300 dots per inch, which closes breaks of up to 4 pixels; a broken ring would otherwise
    // fall into several blobs.
    const int gap = 2 * tolerance(zone) + 1;
    const std::vector<Blob> blobs = find_blobs(made(pixCloseSafeBrick(nullptr, zone.ink.get(), gap, gap)).get());
    std::vector<Outline> found = find_brackets(blobs, zone.resolution);
    for (const Blob &blob : blobs)
        if (is_ring(blob, zone.resolution))
            found.push_back({blob.place, PixPtr(pixClone(blob.ink.get())), true});
    // Done last and against all blobs, as it drops the round letters and the parentheses of
    // running text.
    std::erase_if(found, [&](const Outline &one) { return !stands_free(one.place, blobs, zone.resolution); });
    return found;
}

std::optional<Outline> usual_of(const std::vector<Outline> &outlines)
{
    const Outline *model = nullptr;
    int most = 0;
    for (const Outline &one : outlines) {
        int area = 0;
        // Weighs by area, not by number: three of 40 by 40 make 4800 and beat ten of 20 by 20 with
        // 4000. On a tie the first stays.
        for (const Outline &other : outlines)
            if (is_alike(one.place, other.place))
                area += other.place.width * other.place.height;
        if (area > most) {
            most = area;
            model = &one;
        }
    }
    if (!model)
        return std::nullopt;
    // The place is still where the model stood; find_fields() uses only its size, so the outline
    // serves other zones too.
    return Outline{model->place, common_line(*model, outlines), model->isClosed};
}

std::vector<Field> find_fields(const Zone &zone, const Outline &outline)
{
    const int near = tolerance(zone);
    const Template wanted(outline, near);
    // The same margin as the template's, so that fields at the very edge of the zone can be
    // matched.
    const PixPtr ink = made(pixAddBorder(zone.ink.get(), wanted.margin, 0));
    Box *bounds = nullptr;
    Place inner;
    // If the widened line leaves nothing inside, there is no room for a mark and so no field.
    if (pixClipToForeground(wanted.inside.get(), nullptr, &bounds) != 0 || !bounds)
        return {};
    boxGetGeometry(bounds, &inner.left, &inner.top, &inner.width, &inner.height);
    boxDestroy(&bounds);
    const PixPtr inside = clip(wanted.inside.get(), inner);
    const int room = count(inside.get());
    // From the template's coordinates to those of the outline: with a margin of 8, a left of 13
    // becomes 5, and a match at x = 100 has its inside at 105.
    inner.left -= wanted.margin;
    inner.top -= wanted.margin;
    std::vector<Field> fields;
    // The fields come in order of score, not of place, and share one mask by reference count, so
    // nobody may draw on it.
    for (const Match &match :
         choose(find_matches(ink.get(), wanted, near, outline.isClosed), outline.place.width, outline.place.height))
        fields.push_back({{match.x, match.y, outline.place.width, outline.place.height},
                          {match.x + inner.left, match.y + inner.top, inner.width, inner.height},
                          PixPtr(pixClone(inside.get())),
                          room});
    return fields;
}

} // namespace zones
