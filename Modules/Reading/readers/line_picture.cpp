#include "readers/line_picture.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "pix.h"

namespace reading {
namespace {

// The darkest pixel of each column in these rows.
std::vector<uint8_t> darkest_of_columns(Pix *line, int top, int bottom)
{
    const int width = pixGetWidth(line);
    std::vector<uint8_t> darkest(size_t(width), 255);
    top = std::max(0, top);
    bottom = std::min(bottom, pixGetHeight(line));
    const l_uint32 *row = pixGetData(line) + ptrdiff_t(top) * pixGetWpl(line);
    for (int y = top; y < bottom; ++y, row += pixGetWpl(line))
        for (int x = 0; x < width; ++x)
            darkest[size_t(x)] = std::min(darkest[size_t(x)], uint8_t(GET_DATA_BYTE(row, x)));
    return darkest;
}

// Columns with ink, cut where there is none for longer than `gap`, and `side` of the paper around them.
std::vector<std::pair<int, int>> find_pieces(const std::vector<uint8_t> &darkest, float gap, int side)
{
    constexpr int INK = 128, FAINT = 200;
    constexpr float CLOSE = 0.2f; // of the gap
    const int width = int(darkest.size()), close = int(CLOSE * gap);
    std::vector<std::pair<int, int>> pieces;
    for (int x = 0; x < width; ++x)
        if (darkest[size_t(x)] < INK) {
            if (pieces.empty() || float(x - pieces.back().second) > gap)
                pieces.emplace_back(x, x);
            pieces.back().second = x + 1;
        }
    for (auto &[start, end] : pieces) {
        // The stop, hyphen or quotation mark at an end is paler than letters are where a coarse page was made soft.
        const auto is_faint = [&](int x) { return x >= 0 && x < width && darkest[size_t(x)] < FAINT; };
        int first = start, last = end;
        for (int by = side; by < close; ++by) {
            if (is_faint(start - by))
                first = start - by;
            if (is_faint(end + by))
                last = end + by + 1;
        }
        start = std::max(0, first - side);
        end = std::min(width, last + side);
    }
    return pieces;
}

// Ink and paper are told from the middle row: a quarter of its darkest and of its lightest places go beyond them.
std::pair<int, int> levels_of(const uint8_t *row, int width)
{
    std::array<int, 256> darkest{}, lightest{};
    int darkCount = 0, lightCount = 0;
    for (int x = 1; x + 1 < width; ++x) {
        const int before = row[x - 1], here = row[x], after = row[x + 1];
        if ((here < before && here <= after) || (here <= before && here < after)) {
            ++darkest[size_t(here)];
            ++darkCount;
        }
        if ((here > before && here >= after) || (here >= before && here > after)) {
            ++lightest[size_t(here)];
            ++lightCount;
        }
    }
    const auto level = [](const std::array<int, 256> &counts, int count, double share) {
        double rest = share * count;
        int value = 0;
        while (value < 255 && (rest -= counts[size_t(value)]) > 0)
            ++value;
        return value;
    };
    return {darkCount ? level(darkest, darkCount, 0.25) : 0, lightCount ? level(lightest, lightCount, 0.75) : 255};
}

Grid contrasted(Pix *line, int height)
{
    const int width = pixGetWidth(line), own = pixGetHeight(line);
    std::vector<uint8_t> rows(size_t(width) * size_t(height), 255);
    const l_uint32 *from = pixGetData(line);
    uint8_t *to = rows.data();
    for (int y = 0; y < std::min(height, own); ++y, from += pixGetWpl(line), to += width)
        for (int x = 0; x < width; ++x)
            to[x] = uint8_t(GET_DATA_BYTE(from, x));
    const auto [ink, paper] = levels_of(&rows[size_t(height / 2) * size_t(width)], width);
    const float contrast = std::max(1.0f, float(paper - ink) / 2);
    std::array<int8_t, 256> values;
    for (int shade = 0; shade < 256; ++shade)
        values[size_t(shade)] = int8_t(std::clamp(std::lround(128 * (float(shade - ink) / contrast - 1)), -127L, 127L));
    Grid grid(height, width, 1);
    std::transform(rows.begin(), rows.end(), grid.values.get(), [&](uint8_t shade) { return values[shade]; });
    return grid;
}

} // namespace

SeenLine see_part(Pix *picture, const Box &part, int height)
{
    const PixPtr cut = made(pixCreate(part.width(), part.height(), 8));
    pixSetAll(cut.get());
    pixRasterop(cut.get(), 0, 0, part.width(), part.height(), PIX_SRC, picture, part.left, part.top);
    const float factor = float(height) / float(part.height());
    return {contrasted(made(pixScale(cut.get(), factor, factor)).get(), height), float(part.left), 1 / factor, part.top,
            part.bottom};
}

std::vector<SeenLine> see_line(Pix *picture, int left, int top, float larger, const LineShape &shape, int height)
{
    constexpr float ABOVE = 1, BELOW = 0.33f, MOST_ABOVE = 1.35f, MOST_BELOW = 0.45f; // the baseline, in heights of a
    constexpr float GAP = 2.7f;                                                       // capital; so are these
    constexpr float SHORT = 8, SMALL = 30;                                            // heights of a capital; pixels
    // A second look at a larger picture sees it in another frame, too: that errs in other places. Amounts in fields have
    // few letters that help each other, and a 5 at their beginning becomes a 9 without more room; small ones get the second
    // look.
    const bool isShort = shape.capital >= SMALL && float(pixGetWidth(picture)) < SHORT * larger * shape.capital;
    const float margin = larger > 1 ? 0.25f : isShort ? 0.2f : 0.14f;
    const int side = int((larger > 1 ? 2 : 3) * larger); // pixels of the page
    const PixPtr grey = made(pixConvertTo8(picture, 0));
    const int width = pixGetWidth(picture);
    const float unit = larger * shape.capital;
    const float baseline = larger * (shape.baseline(float(left) + float(width) / larger / 2) - float(top));
    const float above = std::clamp(-shape.top / shape.capital, ABOVE, MOST_ABOVE) + margin,
                below = std::clamp(shape.bottom / shape.capital, BELOW, MOST_BELOW) + margin;
    const int first = int(std::floor(baseline - above * unit)), last = int(std::ceil(baseline + below * unit));
    std::vector<SeenLine> pieces;
    for (const auto &[start, end] : find_pieces(darkest_of_columns(grey.get(), first, last), GAP * unit, side)) {
        SeenLine piece = see_part(grey.get(), {start, first, end, last}, height);
        piece.left = float(left) + piece.left / larger;
        piece.scale /= larger;
        piece.top = top + int(float(first) / larger);
        piece.bottom = top + int(float(last) / larger);
        pieces.push_back(std::move(piece));
    }
    return pieces;
}

} // namespace reading
