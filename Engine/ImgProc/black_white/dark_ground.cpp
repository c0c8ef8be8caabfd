// Black that lies straight beside, above or below that of the dark cells belongs to the ground. So does white with black to
// both sides, or above and below it, no further apart than a stroke of large print is wide: letters that touch a side, too.
//
// What is as thin as a ruling line is none of the ground, and what is as flat as the worn side of a bar is no print.
#include "ImgProc/black_white/dark_ground.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "IMG/answers.h"
#include "ImgProc/image_calls.h"
#include "imgproc.h"

namespace {

// Of 550 grounds with print on them none had more of its sides cut by letters; between bold letters that touch it is .13.
constexpr double MOST_CUT = 0.1;

// A byte for each pixel, 0 or 1 or its level: the compiler works on many at once.
class Pixels {
public:
    // The vector starts zeroed, so a new Pixels is all white. Bytes past width * height must stay
    // 0 too, since count() sums the whole vector.
    Pixels(int width, int height)
        : width(width), height(height), all_(std::max(size_t(width) * size_t(height), KEPT_BY_THREAD))
    {
    }

    uint8_t *line(int y) { return all_.data() + size_t(y) * size_t(width); }
    const uint8_t *line(int y) const { return all_.data() + size_t(y) * size_t(width); }

    // Each pixel becomes that of itself and the pixels up to `by` away.
    template <class Mix>
    Pixels mixed(int by, Mix mix) const
    {
        // A square window is split into a pass along the rows and one along the columns. Both read
        // from an untouched copy and write to another; mixing in place would carry a pixel further
        // than `by`. At the borders the window is cut off, so shrunk() takes nothing away from a
        // side that lies on the border.
        Pixels across = *this;
        for (int y = 0; y < height; ++y)
            for (int i = 1; i <= by && i < width; ++i) {
                // This line brings in the pixel i to the left, the next one the pixel i to the
                // right.
                each(across.line(y) + i, line(y), width - i, mix);
                each(across.line(y), line(y) + i, width - i, mix);
            }
        Pixels result = across;
        for (int y = 0; y < height; ++y)
            for (int v = std::max(0, y - by); v <= std::min(height - 1, y + by); ++v)
                each(result.line(y), across.line(v), width, mix);
        return result;
    }
    Pixels grown(int by) const
    {
        return mixed(by, [](uint8_t a, uint8_t b) { return a > b ? a : b; });
    }
    Pixels shrunk(int by) const
    {
        return mixed(by, [](uint8_t a, uint8_t b) { return a < b ? a : b; });
    }

    // Both must have the same size: the vectors are walked together by this one's length. The same
    // goes for without().
    Pixels &operator&=(const Pixels &other)
    {
        each(all_.data(), other.all_.data(), all_.size(), [](uint8_t a, uint8_t b) { return uint8_t(a & b); });
        return *this;
    }
    Pixels without(const Pixels &other) const
    {
        Pixels result = *this;
        each(result.all_.data(), other.all_.data(), all_.size(), [](uint8_t a, uint8_t b) { return uint8_t(a & ~b); });
        return result;
    }

    // Some rows, with none of the others around them.
    Pixels rows(int top, int bottom, int margin) const
    {
        // The margin rows stay 0 even where this image has black there. They make shrunk() wear
        // down the top and bottom of the band. With top 10, bottom 30 and margin 8 in 100 rows,
        // first is 2, the part is 36 rows high and the copy begins in its row 8.
        const int first = std::max(0, top - margin);
        Pixels part(width, std::min(height, bottom + margin) - first);
        std::copy(line(top), line(bottom), part.line(top - first));
        return part;
    }
    int64_t count() const { return std::accumulate(all_.begin(), all_.end(), int64_t{0}); }

    const int width, height;

private:
    // Because of __restrict the two ranges must not overlap.
    template <class Count, class Mix>
    static void each(uint8_t *__restrict to, const uint8_t *__restrict from, Count count, Mix mix)
    {
        for (Count i = 0; i < count; ++i)
            to[i] = mix(to[i], from[i]);
    }

    // Each thread keeps freed blocks of all smaller sizes, and words come in all sizes.
    static constexpr size_t KEPT_BY_THREAD = 2048;

    std::vector<uint8_t> all_;
};

// The left side of the area has to be a multiple of eight: reading starts at the top bit of the
// byte that holds it. The area must also lie within the page, for nothing is clipped here.
Pixels pixels_in(const BitmapView &page, const RECT &area)
{
    Pixels pixels(Width(area), Height(area));
    for (int y = 0; y < pixels.height; ++y) {
        const uint8_t *__restrict from = page.line(area.top + y) + area.left / 8;
        uint8_t *__restrict to = pixels.line(y);
        for (int x = 0, width = pixels.width; x < width; ++x)
            to[x] = from[x / 8] >> (7 - x % 8) & 1;
    }
    return pixels;
}

std::shared_ptr<CImage> image_of(const Pixels &pixels, SIZE resolution)
{
    // The bits are only ever or-ed in, so the image has to be cleared first. The pixels must be 0
    // or 1; a larger value would spill into neighbouring bits.
    const std::shared_ptr<CImage> image(check(ImageNew()));
    check(image->Create({pixels.width, pixels.height}, resolution, 1));
    check(image->ClearRect(nullptr));
    for (int y = 0; y < pixels.height; ++y) {
        uint8_t *to = image->GetLineAddress(y);
        const uint8_t *from = pixels.line(y);
        for (int x = 0; x < pixels.width; ++x)
            to[x / 8] |= uint8_t(from[x] << (7 - x % 8));
    }
    return image;
}

// Expects the ground to be part of the black. Each sweep reads what it has just written, so one
// sweep follows a run of black to its end, however long. The columns come first and the rows after
// them, once: black reached sideways is not followed up or down again, which keeps the ground from
// creeping along every connected shape.
void spread_straight(Pixels &ground, const Pixels &black)
{
    const int last = ground.height - 1;
    const auto follow = [&](int y, int from) {
        uint8_t *__restrict to = ground.line(y);
        const uint8_t *__restrict beside = ground.line(from), *__restrict ink = black.line(y);
        for (int x = 0, width = ground.width; x < width; ++x)
            to[x] |= beside[x] & ink[x];
    };
    for (int y = 1; y <= last; ++y)
        follow(y, y - 1);
    for (int y = last - 1; y >= 0; --y)
        follow(y, y + 1);
    for (int y = 0; y <= last; ++y) {
        uint8_t *to = ground.line(y);
        const uint8_t *ink = black.line(y);
        // A row that already has all its black can gain nothing, which spares the two slow loops.
        if (std::equal(to, to + ground.width, ink))
            continue;
        for (int x = 1; x < ground.width; ++x)
            to[x] |= to[x - 1] & ink[x];
        for (int x = ground.width - 2; x >= 0; --x)
            to[x] |= to[x + 1] & ink[x];
    }
}

// Gaps are looked for in the ground and filled in the copy, so a filled gap never serves as the
// side of another. A gap of exactly `reach` pixels is filled, one of a pixel more stays.
Pixels with_strokes(const Pixels &ground, int reach)
{
    Pixels whole = ground;
    const auto fill_down = [&](int x, int top) {
        // With reach 50 and top 10 the end is 61, so the black below may lie in row 60 at the
        // furthest, under a gap of 50 rows. If none is met, bottom equals end and nothing is
        // filled.
        const int end = std::min(ground.height, top + reach + 1);
        int bottom = top + 1;
        while (bottom < end && !ground.line(bottom)[x])
            ++bottom;
        for (int y = top; bottom < end && y < bottom; ++y)
            whole.line(y)[x] = 1;
    };
    for (int y = 0; y < ground.height; ++y) {
        const uint8_t *line = ground.line(y), *end = line + ground.width;
        for (const uint8_t *gap = std::find(line, end, 0); gap != end;) {
            const uint8_t *behind = std::find(gap, end, 1);
            // A gap that runs to the left or right border has black on one side only and stays
            // open.
            if (gap != line && behind != end && behind - gap <= reach)
                std::fill(whole.line(y) + (gap - line), whole.line(y) + (behind - line), uint8_t{1});
            // Only a white pixel right below ground starts a search downwards, so each white
            // stretch of a column is measured once, from its top.
            for (int x = int(gap - line); y > 0 && x < behind - line; ++x)
                if (ground.line(y - 1)[x])
                    fill_down(x, y);
            gap = std::find(behind, end, 0);
        }
    }
    return whole;
}

// Gives an empty box if no pixel is set.
RECT bounds_of(const Pixels &pixels)
{
    RECT box{};
    for (int y = 0; y < pixels.height; ++y) {
        const uint8_t *line = pixels.line(y), *end = line + pixels.width;
        const uint8_t *first = std::find(line, end, 1);
        if (first == end)
            continue;
        // Needs no check against the start of the line, as it stops at `first` at the latest.
        while (!end[-1])
            --end;
        box = Hull(box, {int(first - line), y, int(end - line), y + 1});
    }
    return box;
}

// What the outermost pixels of a ground enclose, seen from the left, the right, above and below.
void judge_outline(const Pixels &ground, const Pixels &print, DarkGround &dark)
{
    // The ground must have at least one pixel, or both divisions at the end are 0 by 0, and
    // dark.pixels must already be set. A pixel that is outermost in its row and in its column
    // counts for both.
    int64_t all = 0, cut = 0, within = 0;
    const auto add = [&](int x, int y) {
        ++all;
        cut += print.line(y)[x];
    };
    for (int y = 0; y < ground.height; ++y) {
        const uint8_t *line = ground.line(y);
        int left = 0, right = ground.width - 1;
        while (left <= right && !line[left])
            ++left;
        while (right > left && !line[right])
            --right;
        if (left > right)
            continue;
        add(left, y);
        add(right, y);
        // Sums the span of each row from its first to its last ground pixel. White too wide to be
        // filled lies in the span but not in dark.pixels: 150 pixels in a span of 200 give .75.
        within += right + 1 - left;
    }
    for (int x = 0; x < ground.width; ++x) {
        int top = 0, bottom = ground.height - 1;
        while (top <= bottom && !ground.line(top)[x])
            ++top;
        while (bottom > top && !ground.line(bottom)[x])
            --bottom;
        if (top > bottom)
            continue;
        add(x, top);
        add(x, bottom);
    }
    dark.cutSides = double(cut) / double(all);
    dark.filled = double(dark.pixels) / double(within);
}

// Flat specks at the sides are none.
Pixels print_of(Pixels light, const Pixels &core, int worn)
{
    // Light pixels in the core are the seeds. Grown by `worn` and cut back to the light ones, they
    // regain the part of a letter that runs out into the rim, while a speck that lies in the rim
    // away from any seed is dropped.
    Pixels within = light;
    within &= core;
    light &= within.grown(worn);
    return light;
}

DarkGround ground_in(const Pixels &ground, const Pixels &black, const RECT &area, int resolution)
{
    // At 300 dpi worn is 2 and stroke 50, at 600 dpi they are 4 and 100.
    const int worn = std::max(2, resolution / 150), stroke = resolution / 6;
    Pixels whole = with_strokes(ground, stroke);
    const Pixels core = whole.shrunk(worn);
    whole &= core.grown(2 * worn);
    const RECT box = bounds_of(whole);
    if (Empty(box))
        return {};
    const Pixels print = print_of(whole.without(black), core, worn);
    DarkGround found = {{box.left + area.left, box.top + area.top, box.right + area.left, box.bottom + area.top},
                        area,
                        nullptr,
                        nullptr,
                        whole.count(),
                        print.count()};
    judge_outline(whole, print, found);
    // The images are made only after this test, so a refused ground costs none.
    if (found.cutSides > MOST_CUT)
        return {};
    const SIZE size{resolution, resolution};
    found.ground = image_of(whole, size);
    found.print = image_of(print, size);
    return found;
}

} // namespace

std::vector<DarkGround> find_grounds(const BitmapView &page, const std::vector<RECT> &cells, int cell, int resolution)
{
    constexpr int FEW = 50; // one pixel in so many
    RECT area{};
    for (const RECT &r : cells)
        area = Hull(area, r);
    // The margin of one cell gives the ground room to spread beyond the cells it was found by.
    area = Intersect(Widened(area, cell), {0, 0, page.width, page.height});
    const Pixels black = pixels_in(page, area);
    Pixels ground(black.width, black.height);
    // The black within the cells is the seed for spreading. The cells must lie within the page, as
    // the copy does not clip them.
    for (const RECT &r : cells)
        for (int y = r.top; y < r.bottom; ++y)
            std::copy_n(black.line(y - area.top) + r.left - area.left, Width(r),
                        ground.line(y - area.top) + r.left - area.left);
    spread_straight(ground, black);
    std::vector<DarkGround> found;
    // Rows with hardly any ground part one band from the next. In an area 1000 pixels wide a row
    // needs more than 20 to belong to a band. The round at y == height has no row to read and only
    // closes a band that reaches the bottom.
    for (int top = 0, y = 0; y <= ground.height; ++y) {
        if (y < ground.height && FEW * std::accumulate(ground.line(y), ground.line(y) + ground.width, 0) > ground.width)
            continue;
        // The area is clipped just as rows() clips its part, so that row 0 of the images is
        // area.top. A refused band still adds an entry, an empty DarkGround.
        if (y > top)
            found.push_back(ground_in(ground.rows(top, y, cell), black.rows(top, y, cell),
                                      {area.left, area.top + std::max(0, top - cell), area.right,
                                       area.top + std::min(ground.height, y + cell)},
                                      resolution));
        top = y + 1;
    }
    return found;
}

// Print is what is lighter than the ground around it, and no wider than a stroke: so a ground may have several tones. On white
// it is cut like any other.
void DarkGround::read(CImage *source, SIZE page, int32_t enhancement)
{
    // One factor, taken from the widths, serves both directions, so page and source must have the
    // same proportions. For a source 1240 wide and a page of 2480, 800 becomes 400.
    const auto on_source = [&](int v) { return int(int64_t(v) * source->Width() / page.cx); };
    const RECT part = {on_source(area.left), on_source(area.top), on_source(area.right), on_source(area.bottom)};
    const std::unique_ptr<CImage> turned(check(ImageNew())), cut(check(ImageNew()));
    check(turned->ConvertImageArea(source, 8, &part));
    const Pixels whole = pixels_in(LockedPixels(ground.get()), {0, 0, Width(area), Height(area)});
    {
        // Held in a block of its own, so that it is gone before the image is converted below.
        const LockedPixels lines(turned.get());
        Pixels levels(lines.width, lines.height);
        const auto each = [&](auto use) {
            for (int y = 0; y < levels.height; ++y) {
                const uint8_t *own =
                    whole.line(std::min(int(int64_t(y) * whole.height / levels.height), whole.height - 1));
                for (int x = 0; x < levels.width; ++x)
                    use(levels.line(y)[x], own[int64_t(x) * whole.width / levels.width]);
            }
        };
        for (int y = 0; y < levels.height; ++y)
            std::copy_n(lines.line(y), levels.width, levels.line(y));
        // Finds the level most frequent in the ground and paints all around the ground with it.
        // Otherwise bright paper beside a bar would stand out from it as letters do.
        std::array<int, 256> counts{};
        each([&](uint8_t level, uint8_t isGround) { counts[level] += isGround; });
        const auto usual = uint8_t(std::max_element(counts.begin(), counts.end()) - counts.begin());
        each([&](uint8_t &level, uint8_t isGround) { level = isGround ? level : usual; });
        const int stroke = source->YRes() / 20;
        // Taking the darkest and then the lightest level nearby wipes out light parts narrower
        // than the window, 31 pixels at 300 dpi, and leaves the ground's own tone.
        const Pixels without = levels.shrunk(stroke).grown(stroke);
        for (int y = 0; y < levels.height; ++y)
            for (int x = 0; x < levels.width; ++x)
                lines.line(y)[x] = uint8_t(255 - levels.line(y)[x] + without.line(y)[x]);
    }
    check_code(ImgConvert2BW(turned.get(), IMG_CONV_AUTO, 50, 0, enhancement, cut.get()));
    // The masks fit only pixel by pixel. At any other size the print found in the black-and-white
    // page stays in use.
    if (cut->Width() != whole.width || cut->Height() != whole.height)
        return;
    const int worn = std::max(2, print->YRes() / 150);
    Pixels letters = pixels_in(LockedPixels(cut.get()), {0, 0, whole.width, whole.height});
    letters &= whole;
    print = image_of(print_of(letters, whole.shrunk(worn), worn), print->Resolution());
}

// The origin is the place of the view's top left pixel in the coordinates of `area`. Whole bytes
// are combined, so origin.x and area.left must both be multiples of eight.
void DarkGround::turn(const BitmapView &page, POINT origin) const
{
    const RECT here = Intersect(area, {origin.x, origin.y, origin.x + page.width, origin.y + page.height});
    const int offset = (here.left - area.left) / 8, bytes = (Width(here) + 7) / 8;
    for (int y = here.top; y < here.bottom; ++y) {
        uint8_t *to = page.line(y - origin.y) + (here.left - origin.x) / 8;
        const uint8_t *own = ground->GetLineAddress(y - area.top) + offset;
        const uint8_t *letters = print->GetLineAddress(y - area.top) + offset;
        // Clears the ground to white and sets the print black; bits outside the ground stay as
        // they are. Page bits 1011 under ground 1111 with print 0100 become 0100. A second turn
        // changes nothing more.
        for (int i = 0; i < bytes; ++i)
            to[i] = uint8_t((to[i] & ~own[i]) | letters[i]);
    }
}

// Takes the box as ground without any of the tests in ground_in(), and all white in it as print,
// specks at the sides included.
DarkGround whole_ground(const BitmapView &page, const RECT &box, int resolution)
{
    // The left side goes down to a byte border, as pixels_in() and turn() need it: 13 becomes 8.
    // The 5 columns before the box stay 0 in both images, so turning leaves them alone.
    const RECT area = {box.left & ~7, box.top, box.right, box.bottom};
    const Pixels black = pixels_in(page, area);
    Pixels whole(black.width, black.height);
    for (int y = 0; y < whole.height; ++y)
        std::fill_n(whole.line(y) + box.left - area.left, Width(box), uint8_t{1});
    const SIZE size{resolution, resolution};
    return {box, area, image_of(whole, size), image_of(whole.without(black), size), Area(box)};
}
