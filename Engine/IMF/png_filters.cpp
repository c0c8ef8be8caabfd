#include "IMF/png_filters.h"

#include <atomic>
#include <cstdlib>
#include <vector>

#include "Ground/side_by_side.h"

namespace {

enum Filter : uint8_t { NONE, LEFT, ABOVE, BETWEEN, NEAREST };

struct Around {
    int left, above, aboveLeft;
};

int is_left(Around pixel) { return pixel.left; }
int is_between(Around pixel) { return (pixel.left + pixel.above) / 2; }

// Of the three, the one that is nearest to left + above - aboveLeft.
int is_nearest(Around pixel)
{
    const auto [left, above, aboveLeft] = pixel;
    const int toLeft = std::abs(above - aboveLeft), toAbove = std::abs(left - aboveLeft),
              toBoth = std::abs(left + above - 2 * aboveLeft);
    const int nearer = toAbove < toLeft ? toAbove : toLeft, nearest = toAbove < toLeft ? above : left;
    return toBoth < nearer ? aboveLeft : nearest;
}

// Each pixel needs the one before it at once, which stays in the processor: to fetch it again would take several times as long.
template <size_t PIXEL, int (*FORETELL)(Around)>
void restore(uint8_t *line, const uint8_t *above, size_t count)
{
    int left[PIXEL] = {}, aboveLeft[PIXEL] = {};
    for (size_t i = 0; i < count; i += PIXEL)
        for (size_t channel = 0; channel < PIXEL; ++channel) {
            uint8_t &byte = line[i + channel];
            const int over = above[i + channel];
            byte = uint8_t(byte + FORETELL({left[channel], over, aboveLeft[channel]}));
            left[channel] = byte;
            aboveLeft[channel] = over;
        }
}

void add(uint8_t *__restrict line, const uint8_t *__restrict above, size_t count)
{
    for (size_t i = 0; i < count; ++i)
        line[i] = uint8_t(line[i] + above[i]);
}

// The line above the first one is blank.
template <size_t PIXEL>
bool restore_lines(std::span<uint8_t> lines, size_t lineBytes)
{
    const std::vector<uint8_t> blank(lineBytes);
    const uint8_t *above = blank.data();
    for (size_t at = 0; at < lines.size(); at += 1 + lineBytes) {
        uint8_t &filter = lines[at], *const line = &filter + 1;
        switch (filter) {
        case NONE: break;
        case LEFT: restore<PIXEL, is_left>(line, above, lineBytes); break;
        case ABOVE: add(line, above, lineBytes); break;
        case BETWEEN: restore<PIXEL, is_between>(line, above, lineBytes); break;
        case NEAREST: restore<PIXEL, is_nearest>(line, above, lineBytes); break;
        default: return false;
        }
        filter = NONE;
        above = line;
    }
    return true;
}

bool restore_lines(std::span<uint8_t> lines, size_t lineBytes, int bytesPerPixel)
{
    switch (bytesPerPixel) {
    case 1: return restore_lines<1>(lines, lineBytes);
    case 2: return restore_lines<2>(lines, lineBytes);
    case 3: return restore_lines<3>(lines, lineBytes);
    case 4: return restore_lines<4>(lines, lineBytes);
    case 6: return restore_lines<6>(lines, lineBytes);
    case 8: return restore_lines<8>(lines, lineBytes);
    default: return false;
    }
}

} // namespace

// Lines that need nothing of the one above begin a band of their own.
bool take_off_filters(std::span<uint8_t> lines, size_t lineBytes, int bytesPerPixel)
{
    constexpr size_t FEWEST = 200; // a thread takes as long to begin as some dozen lines
    const size_t step = 1 + lineBytes, height = lines.size() / step, bands = height < FEWEST ? 1 : 4;
    std::vector<size_t> starts;
    for (size_t band = 0; band < bands; ++band) {
        size_t y = height * band / bands;
        while (band > 0 && y < height && lines[y * step] > LEFT)
            ++y;
        starts.push_back(y * step);
    }
    starts.push_back(lines.size());
    std::atomic<bool> areRestored{true};
    each_beside(bands, [&](size_t band) {
        if (!restore_lines(lines.subspan(starts[band], starts[band + 1] - starts[band]), lineBytes, bytesPerPixel))
            areRestored = false;
    });
    return areRestored;
}
