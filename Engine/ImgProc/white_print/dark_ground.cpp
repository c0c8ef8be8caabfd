// Black that lies straight beside, above or below that of the dark cells belongs to the ground. So does white with black to
// both sides, or above and below it, no further apart than a stroke of large print is wide: letters that touch a side, too.
//
// What is as thin as a ruling line is none of the ground, and what is as flat as the worn side of a bar is no print.
#include "ImgProc/white_print/dark_ground.h"

#include <algorithm>
#include <array>
#include <numeric>

#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "ImgProc/page_for_reading.h"
#include "imgproc.h"

namespace {

// Of 550 grounds with print on them none had more of its sides cut by letters; between bold letters that touch it is .13.
constexpr double MOST_CUT = 0.1;

// Along the black of a line, from the ground in it.
void follow_line(uint64_t *ground, const uint64_t *black, int words)
{
    const auto follow = [&](int i, uint64_t own, auto on) {
        uint64_t free = black[i];
        if (own != free)
            for (int by = 1; by < 64; by *= 2) {
                own |= free & on(own, by);
                free &= on(free, by);
            }
        ground[i] = own;
    };
    for (int i = 0; i < words; ++i)
        follow(i, ground[i] | (black[i] & ground[i - 1] << 63), [](uint64_t pixels, int by) { return pixels >> by; });
    for (int i = words - 1; i >= 0; --i)
        follow(i, ground[i] | (black[i] & ground[i + 1] >> 63), [](uint64_t pixels, int by) { return pixels << by; });
}

void spread_straight(BitPlane &ground, const BitPlane &black)
{
    const int last = ground.height - 1;
    const auto follow = [&](int y, int from) {
        uint64_t *to = ground.line(y);
        const uint64_t *beside = ground.line(from), *ink = black.line(y);
        for (int i = 0; i < ground.words; ++i)
            to[i] |= beside[i] & ink[i];
    };
    for (int y = 1; y <= last; ++y)
        follow(y, y - 1);
    for (int y = last - 1; y >= 0; --y)
        follow(y, y + 1);
    for (int y = 0; y <= last; ++y)
        follow_line(ground.line(y), black.line(y), ground.words);
}

// What the outermost pixels of a ground enclose, seen from the left, the right, above and below.
void judge_outline(DarkGround &dark)
{
    const BitPlane &ground = dark.ground, &print = dark.print;
    int64_t all = 0, cut = 0, within = 0;
    for (int y = 0; y < ground.height; ++y) {
        const RUN run = ground.outermost(y);
        if (run.start == run.end)
            continue;
        all += 2;
        cut += print.is_black(run.start, y) + print.is_black(run.end - 1, y);
        within += run.end - run.start;
    }
    const auto add_columns = [&](int first, int last) {
        std::vector<uint64_t> seen(size_t(ground.words));
        for (int y = first; y != last; y += first < last ? 1 : -1)
            for (int i = 0; i < ground.words; ++i) {
                const uint64_t outer = ground.line(y)[i] & ~seen[size_t(i)];
                seen[size_t(i)] |= outer;
                all += count_black(outer);
                cut += count_black(outer & print.line(y)[i]);
            }
    };
    add_columns(0, ground.height);
    add_columns(ground.height - 1, -1);
    dark.cutSides = double(cut) / double(all);
    dark.filled = double(dark.pixels) / double(within);
}

int worn_side(int resolution) { return std::max(2, resolution / 150); }

// Flat specks at the sides are none.
BitPlane print_of(BitPlane light, const BitPlane &core, int worn)
{
    BitPlane within = light;
    within &= core;
    return light &= within.grown(worn);
}

DarkGround ground_in(const BitPlane &ground, const BitPlane &black, const RECT &area, int resolution)
{
    const int worn = worn_side(resolution), stroke = resolution / 6;
    BitPlane whole = ground.closed(stroke);
    const BitPlane core = whole.shrunk(worn);
    whole &= core.grown(2 * worn);
    const RECT box = whole.bounds();
    if (Empty(box))
        return {};
    BitPlane print = print_of(whole.without(black), core, worn);
    const int64_t pixels = whole.count(), light = print.count();
    DarkGround found = {{box.left + area.left, box.top + area.top, box.right + area.left, box.bottom + area.top},
                        area,
                        std::move(whole),
                        std::move(print),
                        pixels,
                        light};
    judge_outline(found);
    return found.cutSides > MOST_CUT ? DarkGround{} : found;
}

// A byte for each pixel.
struct Levels {
    Levels(int width, int height) : width(width), height(height), all(size_t(width) * size_t(height)) {}

    int width, height;
    std::vector<uint8_t> all;

    uint8_t *line(int y) { return all.data() + size_t(y) * size_t(width); }

    // Each becomes that of itself and the others up to `by` away.
    template <class Mix>
    void mix_around(int by, Mix mix)
    {
        const auto mix_line = [&](uint8_t *__restrict to, const uint8_t *__restrict from, int count) {
            for (int x = 0; x < count; ++x)
                to[x] = mix(to[x], from[x]);
        };
        std::vector<uint8_t> before(width, 0);
        for (int y = 0; y < height; ++y)
            for (const bool back : {false, true})
                in_steps(by, width, [&](int step) {
                    std::copy_n(line(y), width, before.data());
                    mix_line(line(y) + (back ? 0 : step), before.data() + (back ? step : 0), width - step);
                });
        in_steps(by, height, [&](int step) {
            for (int y = height - 1; y >= step; --y)
                mix_line(line(y), line(y - step), width);
        });
        in_steps(by, height, [&](int step) {
            for (int y = 0; y < height - step; ++y)
                mix_line(line(y), line(y + step), width);
        });
    }
};

// Black print on an even middle tint: more pixels are nearer to black than to the tint than are nearer to white.
bool print_is_darker(const std::array<int, 256> &counts, int ground)
{
    constexpr int LEAST_TINT = 80, EVEN = 16; // levels
    const auto count = [&](int first, int end) {
        return std::accumulate(&counts[first], &counts[first] + end - first, 0);
    };
    return ground >= LEAST_TINT && 2 * count(ground - EVEN, std::min(256, ground + EVEN + 1)) > count(0, 256) &&
           count(0, ground / 2) > count((ground + 255) / 2, 256);
}

// A page part, and the same without what is lighter than the ground around it and no wider than a stroke.
struct Print {
    Levels levels, without;

    Print(Levels &&part, int stroke) : levels(std::move(part)), without(levels)
    {
        without.mix_around(stroke, [](uint8_t a, uint8_t b) { return a < b ? a : b; });
        without.mix_around(stroke, [](uint8_t a, uint8_t b) { return a > b ? a : b; });
    }

    // Nearer to white than to the tint they stand on. Photographs on the same panel do not count.
    int64_t pixels_on(int tint) const
    {
        constexpr int EVEN = 32; // levels
        int64_t count = 0;
        for (size_t i = 0; i < levels.all.size(); ++i)
            count += levels.all[i] > (tint + 255) / 2 && std::abs(without.all[i] - tint) <= EVEN;
        return count;
    }
};

// Makes what is lighter than the ground around it, and no wider than a stroke, dark on white. True when it was darker.
bool keep_print(const BitmapView &lines, const BitPlane &ground, int stroke, bool mayBeDarker)
{
    Levels isGround(lines.width, lines.height);
    const BitPlane core = ground.shrunk(stroke / 2); // without an outline
    std::vector<int> columns(lines.width, 0);        // of the ground
    for (int x = 0; x < lines.width; ++x)
        columns[x] = int(int64_t(x) * ground.width / lines.width);
    std::array<int, 256> counts{};
    for (int y = 0; y < lines.height; ++y) {
        const int row = int(int64_t(y) * ground.height / lines.height);
        uint8_t *own = isGround.line(y);
        for (int x = 0; x < lines.width; ++x) {
            own[x] = ground.is_black(columns[x], row);
            counts[lines.line(y)[x]] += core.is_black(columns[x], row);
        }
    }
    const auto usual = uint8_t(std::max_element(counts.begin(), counts.end()) - counts.begin());
    const auto find_print = [&](uint8_t negative) {
        Levels levels(lines.width, lines.height);
        for (int y = 0; y < lines.height; ++y)
            std::transform(lines.line(y), lines.line(y) + lines.width, isGround.line(y), levels.line(y),
                           [&](uint8_t level, uint8_t own) { return (own ? level : usual) ^ negative; });
        return Print(std::move(levels), stroke);
    };
    Print print = find_print(0);
    bool darker = false;
    if (mayBeDarker && print_is_darker(counts, usual)) {
        Print dark = find_print(255);
        darker = dark.pixels_on(255 - usual) >= print.pixels_on(usual);
        if (darker)
            print = std::move(dark);
    }
    for (int y = 0; y < lines.height; ++y)
        std::transform(print.levels.line(y), print.levels.line(y) + lines.width, print.without.line(y), lines.line(y),
                       [](uint8_t level, uint8_t around) { return uint8_t(255 - level + around); });
    return darker;
}

} // namespace

std::vector<DarkGround> find_grounds(const BitmapView &page, const std::vector<RECT> &cells, int cell, int resolution)
{
    constexpr int FEW = 50; // one pixel in so many
    RECT area{};
    for (const RECT &r : cells)
        area = Hull(area, r);
    area = Intersect(Widened(area, cell), {0, 0, page.width, page.height});
    const BitPlane black(page, area);
    BitPlane ground(black.width, black.height);
    for (const RECT &r : cells)
        ground.fill({r.left - area.left, r.top - area.top, r.right - area.left, r.bottom - area.top});
    ground &= black;
    spread_straight(ground, black);
    std::vector<DarkGround> found;
    for (int top = 0, y = 0; y <= ground.height; ++y) {
        if (y < ground.height && FEW * ground.count(y) > ground.width)
            continue;
        if (y > top)
            found.push_back(ground_in(ground.rows(top, y, cell), black.rows(top, y, cell),
                                      {area.left, area.top + std::max(0, top - cell), area.right,
                                       area.top + std::min(ground.height, y + cell)},
                                      resolution));
        top = y + 1;
    }
    return found;
}

// A ground may have several tones. On white the print is cut like any other.
bool DarkGround::read(CImage *source, const CImage *page, int32_t enhancement, bool mayBeDarker)
{
    const auto on_source = [&](int v) { return int(int64_t(v) * source->Width() / page->Width()); };
    const RECT part = {on_source(area.left), on_source(area.top), on_source(area.right), on_source(area.bottom)};
    const std::unique_ptr<CImage> turned(check(ImageNew())), cut(check(ImageNew()));
    check(turned->ConvertImageArea(source, 8, &part));
    const bool darker = keep_print(LockedPixels(turned.get()), ground, source->YRes() / 20, mayBeDarker);
    check_code(convert_negative(turned.get(), 50, enhancement, cut.get()));
    if (cut->Width() != ground.width || cut->Height() != ground.height)
        return false;
    const int worn = worn_side(page->YRes());
    BitPlane letters(LockedPixels(cut.get()), cut->Bounds());
    letters &= ground;
    print = print_of(std::move(letters), ground.shrunk(worn), worn);
    return darker;
}

void DarkGround::clear_dust(int resolution)
{
    const std::unique_ptr<CImage> image = print.image(resolution);
    check_code(ClearDust(image.get()));
    print = BitPlane(LockedPixels(image.get()), image->Bounds());
    light = print.count();
}

void DarkGround::clear_print(const RECT &onPage)
{
    const RECT part = Intersect(onPage, area);
    if (Empty(part))
        return;
    BitPlane within(print.width, print.height);
    within.fill({part.left - area.left, part.top - area.top, part.right - area.left, part.bottom - area.top});
    print = print.without(within);
}

void DarkGround::turn(const BitmapView &page) const
{
    const int whole = ground.words - 1, rest = (ground.width + 7) / 8 - 8 * whole;
    for (int y = 0; y < ground.height; ++y)
        for (int i = 0; i <= whole; ++i) {
            uint8_t *to = page.line(area.top + y) + area.left / 8 + 8 * i;
            const int bytes = i < whole ? 8 : rest;
            store_word(to, (load_word(to, bytes) & ~ground.line(y)[i]) | print.line(y)[i], bytes);
        }
}

DarkGround whole_ground(const BitmapView &page, const RECT &box)
{
    const RECT area = {box.left & ~7, box.top, box.right, box.bottom};
    BitPlane whole(Width(area), Height(area));
    whole.fill({box.left - area.left, 0, whole.width, whole.height});
    BitPlane print = whole.without(BitPlane(page, area));
    DarkGround title = {box, area, std::move(whole), std::move(print), Area(box)};
    title.isTitle = true;
    return title;
}
