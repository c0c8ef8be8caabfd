#include "ImgProc/cleaning/scan_lines.h"

#include <functional>

namespace {

using Levels = std::vector<uint8_t>; // one for each place across the lines

constexpr uint8_t WHITE = 255;

// The lightest level at each place between two lines of pixels. Some of the lines tell.
void lighten(const Sheet &sheet, int top, int bottom, Levels &levels)
{
    GreyLines grey(sheet);
    for (int y = top; y < bottom; y += std::max(1, int(sheet.resolution.cy) / 75))
        std::transform(levels.begin(), levels.end(), grey(y), levels.begin(), lighter);
}

// On a black-and-white page a few white pixels are noise in a line; paper is white for longer.
void find_white(const Sheet &sheet, int top, int bottom, Levels &levels)
{
    const int height = std::max(2, int(sheet.resolution.cy) / 40);
    Levels black((levels.size() + 7) / 8), white(black);
    for (int y = top; y + height <= bottom; y += height) {
        std::fill(black.begin(), black.end(), 0);
        for (int i = 0; i < height; ++i)
            std::transform(black.begin(), black.end(), sheet.pixels.line(y + i), black.begin(), std::bit_or<uint8_t>());
        for (size_t x = 0; x < black.size(); ++x)
            white[x] |= uint8_t(~black[x]);
    }
    for (size_t x = 0; x < levels.size(); ++x)
        levels[x] = white[x / 8] & 0x80 >> x % 8 ? WHITE : 0;
}

struct Bands {
    int height; // of all but the last, which may be higher
    std::vector<Levels> levels;

    Bands(const Sheet &sheet, bool lying)
        : height(std::max(16, sheet.dpi_along(lying) / 2)),
          levels(size_t(std::max(1, sheet.length(lying) / height)), Levels(size_t(sheet.width(lying))))
    {
        const int count = int(levels.size()), length = sheet.length(lying);
        const auto start = [=, this](int band) { return band == count ? length : band * height; };
        if (!lying) {
            for (int band = 0; band < count; ++band)
                (sheet.depth == 1 ? find_white : lighten)(sheet, start(band), start(band + 1), levels[size_t(band)]);
            return;
        }
        GreyLines grey(sheet);
        for (int y = 0; y < sheet.pixels.height; ++y) {
            const uint8_t *const line = sheet.depth == 1 ? sheet.pixels.line(y) : grey(y);
            for (int band = 0; band < count; ++band)
                levels[size_t(band)][size_t(y)] = sheet.depth == 1
                                                      ? white_byte(line, start(band) / 8, start(band + 1) / 8)
                                                      : lightest(line + start(band), line + start(band + 1));
        }
    }

private:
    static uint8_t lightest(const uint8_t *from, const uint8_t *end)
    {
        uint8_t level = 0;
        for (; from < end; ++from)
            level = std::max(level, *from);
        return level;
    }
    static uint8_t white_byte(const uint8_t *line, int from, int end)
    {
        return std::find(line + from, line + end, 0) != line + end ? WHITE : 0;
    }
};

// For each place the highest, or lowest, level of so many places from it on.
template <class Choose>
Levels ahead(const Levels &levels, size_t width, Choose choose)
{
    Levels result(levels);
    for (ptrdiff_t by = 1; by < ptrdiff_t(width); ++by)
        std::transform(levels.begin() + by, levels.end(), result.begin(), result.begin(), choose);
    return result;
}

Levels moved(const Levels &levels, size_t by)
{
    Levels result(levels);
    std::copy(levels.begin(), levels.end() - ptrdiff_t(by), result.begin() + ptrdiff_t(by));
    return result;
}

enum Look : uint8_t { LIGHT, DARK, HIDDEN };

// Dips of the levels are lines. Around them lies even paper: what else is in a photograph?
Levels look_of(const Levels &levels, int widest)
{
    constexpr int PAPER = 64;
    const size_t width = std::min(size_t(widest), levels.size()), around = std::min(4 * width, levels.size());
    const Levels paper = moved(ahead(ahead(levels, width, lighter), width, darker), width - 1);
    const Levels darkest = moved(ahead(paper, around, darker), around / 2);
    const Levels lightest = moved(ahead(paper, around, lighter), around / 2);
    Levels look(levels.size());
    for (size_t x = 0; x < levels.size(); ++x) {
        const bool isEven = 16 * darkest[x] >= 15 * lightest[x];
        look[x] = paper[x] < PAPER || !isEven ? HIDDEN : 16 * levels[x] < 15 * paper[x] ? DARK : LIGHT;
    }
    return look;
}

// Bands in which one place is never light.
struct Run {
    int from = 0, end = 0, dark = 0;
};

std::vector<Run> longest_runs(const Bands &bands, int widest)
{
    std::vector<Run> longest(bands.levels[0].size()), run(longest);
    for (size_t band = 0; band < bands.levels.size(); ++band) {
        const Levels look = look_of(bands.levels[band], widest);
        for (size_t x = 0; x < run.size(); ++x) {
            const int end = int(band) + 1;
            if (look[x] == LIGHT)
                run[x] = {end, end, 0};
            else
                run[x] = {run[x].from, end, run[x].dark + (look[x] == DARK)};
            if (run[x].dark > longest[x].dark || (run[x].from == longest[x].from && run[x].dark > 0))
                longest[x] = run[x];
        }
    }
    return longest;
}

} // namespace

std::vector<ScanLine> find_scan_lines(const Sheet &sheet, bool lying)
{
    constexpr int WIDEST = 25;  // parts of an inch
    constexpr int SHORTEST = 6; // parts of the sheet
    const Bands bands(sheet, lying);
    const std::vector<Run> runs = longest_runs(bands, std::max(4, sheet.dpi_across(lying) / WIDEST));
    const int count = int(bands.levels.size());
    std::vector<ScanLine> lines;
    for (int x = 0; x < int(runs.size()); ++x) {
        const Run &run = runs[size_t(x)];
        if (SHORTEST * run.dark < count || 2 * run.dark < run.end - run.from)
            continue;
        const int from = run.from * bands.height;
        const int to = run.end == count ? sheet.length(lying) : run.end * bands.height;
        if (!lines.empty() && lines.back().end == x && lines.back().from < to && from < lines.back().to) {
            ScanLine &line = lines.back();
            line = {lying, line.first, x + 1, std::min(line.from, from), std::max(line.to, to)};
        } else {
            lines.push_back({lying, x, x + 1, from, to});
        }
    }
    return lines;
}
