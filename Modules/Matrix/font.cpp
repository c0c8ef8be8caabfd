/*
 * Turns ink into small normalized pictures and loads the pictures of whole fonts from a file.
 * draw() spreads runs of black pixels over the cells by the area they cover, then takes away the
 * mean and divides by the length. load_fonts() reads pictures that were made by the same draw(),
 * so a change to its grid or scaling makes existing files useless until they are drawn anew.
 */
#include "font.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <fstream>
#include <iterator>

static_assert(std::endian::native == std::endian::little); // as the file is

namespace matrix {
namespace {

// Adds a stretch of black to the cells that it covers.
template <class Add>
void cover(float from, float to, int count, Add &&add)
{
    // Clipped first, so that ink outside the picture is dropped and int() rounds down. From 2.3 to
    // 4.1, cell 2 gets 0.7, cell 3 gets 1 and cell 4 gets 0.1.
    from = std::max(from, 0.0f);
    to = std::min(to, float(count));
    for (int cell = int(from); float(cell) < to; ++cell)
        add(cell, std::min(to, float(cell + 1)) - std::max(from, float(cell)));
}

} // namespace

Picture draw(const zones::Blob &ink, const Scale &scale, float shiftX, float shiftY)
{
    // Pixels in a cell: a capital of 40 gives 3 across and 2.5 down.
    const float perColumn = scale.capital * WIDTH / COLUMNS, perRow = scale.capital * (ABOVE + BELOW) / ROWS;
    // Across, the ink is centred wherever it stood in the line; down, it keeps its distance from
    // the baseline, which tells a comma from an apostrophe.
    const float left = COLUMNS / 2.0f - float(ink.place.width) / 2 / perColumn + shiftX,
                top = (float(ink.place.top) - scale.baseline + ABOVE * scale.capital) / perRow + shiftY;
    Picture picture{};
    const uint32_t *line = pixGetData(ink.ink.get());
    for (int y = 0; y < ink.place.height; ++y, line += pixGetWpl(ink.ink.get()))
        for (int x = 0; x < ink.place.width;) {
            // Leptonica keeps 32 pixels in a word, the leftmost in the highest bit.
            const auto is_black = [&](int at) { return line[at / 32] >> (31 - at % 32) & 1; };
            if (!is_black(x)) {
                ++x;
                continue;
            }
            const int start = x;
            while (x < ink.place.width && is_black(x))
                ++x;
            cover(top + float(y) / perRow, top + float(y + 1) / perRow, ROWS, [&](int row, float height) {
                cover(left + float(start) / perColumn, left + float(x) / perColumn, COLUMNS,
                      [&](int column, float width) { picture[size_t(row * COLUMNS + column)] += width * height; });
            });
        }
    float mean = 0, squares = 0;
    for (const float value : picture)
        mean += value / float(picture.size());
    for (float &value : picture) {
        value -= mean;
        squares += value * value;
    }
    // The lower limit keeps a blank picture at zeros instead of dividing by 0.
    for (float &value : picture)
        value /= std::sqrt(std::max(squares, 1e-12f));
    return picture;
}

// One damaged font makes the whole result empty, as does a file that cannot be opened.
std::vector<Font> load_fonts(const std::string &file)
{
    std::ifstream stream(file, std::ios::binary);
    const std::vector<char> bytes{std::istreambuf_iterator<char>(stream), {}};
    // 10 bytes and 384 cells make 394. The fields are copied singly because the file has no
    // padding and they may lie unaligned.
    constexpr size_t HEAD = sizeof(char16_t) + 2 * sizeof(float), GLYPH = HEAD + COLUMNS * ROWS;
    std::vector<Font> fonts;
    for (size_t at = 0; at < bytes.size();) {
        Font font;
        uint32_t count = 0;
        if (bytes.size() - at < sizeof font.pitch + sizeof count)
            return {};
        std::memcpy(&font.pitch, &bytes[at], sizeof font.pitch);
        std::memcpy(&count, &bytes[at + sizeof font.pitch], sizeof count);
        at += sizeof font.pitch + sizeof count;
        // Written so that a pitch that is not a number fails too. Dividing the bytes left, rather
        // than multiplying the count, cannot overflow.
        if (!(font.pitch > 0) || count < FEWEST_GLYPHS || (bytes.size() - at) / GLYPH < count)
            return {};
        for (; count > 0; --count, at += GLYPH) {
            Glyph &glyph = font.glyphs.emplace_back();
            std::memcpy(&glyph.unicode, &bytes[at], sizeof glyph.unicode);
            std::memcpy(&glyph.height, &bytes[at + sizeof glyph.unicode], sizeof glyph.height);
            std::memcpy(&glyph.bottom, &bytes[at + sizeof glyph.unicode + sizeof glyph.height], sizeof glyph.bottom);
            for (size_t i = 0; i < glyph.picture.size(); ++i)
                glyph.picture[i] = PICTURE_STEP * float(static_cast<signed char>(bytes[at + HEAD + i]));
        }
        fonts.push_back(std::move(font));
    }
    return fonts;
}

} // namespace matrix
