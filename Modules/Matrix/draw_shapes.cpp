// Draws the characters of fonts into a file of shapes.
//
//   draw_shapes ocr.shapes OCRA.ttf OCRB.otf
#include <cmath>
#include <cstdio>
#include <fstream>
#include <ft2build.h>
#include <string>
#include FT_FREETYPE_H

#include "font.h"

namespace {

constexpr int SIZE = 150; // pixels

// 94 characters from the loop and 9 more; the blank is left out, as it has no ink to compare.
const std::u16string CHARACTERS = [] {
    std::u16string all;
    for (char16_t c = u'!'; c <= u'~'; ++c)
        all += c;
    return all + u"ÄÅÆÑÖØÜ£¥";
}();

// The place is measured from the pen's origin on the baseline with y growing downwards, so top is
// negative for ink above it and bottom() positive for a descender. An empty glyph still gets an
// image of one pixel.
zones::Blob glyph_of(FT_Face face, char16_t unicode)
{
    FT_Load_Char(face, unicode, FT_LOAD_RENDER | FT_LOAD_NO_HINTING);
    const FT_Bitmap &bitmap = face->glyph->bitmap;
    zones::Blob blob{{face->glyph->bitmap_left, -face->glyph->bitmap_top, int(bitmap.width), int(bitmap.rows)},
                     PixPtr(pixCreate(std::max(1, int(bitmap.width)), std::max(1, int(bitmap.rows)), 1)),
                     0};
    for (int y = 0; y < blob.place.height; ++y)
        for (int x = 0; x < blob.place.width; ++x)
            pixSetPixel(blob.ink.get(), x, y, bitmap.buffer[y * bitmap.pitch + x] >= 128);
    return blob;
}

template <class Value>
void put(std::ofstream &out, Value value)
{
    out.write(reinterpret_cast<const char *>(&value), sizeof value);
}

} // namespace

int main(int count, char **arguments)
{
    FT_Library library;
    if (count < 3 || FT_Init_FreeType(&library))
        return std::fprintf(stderr, "draw_shapes ocr.shapes FONT...\n"), 2;
    std::ofstream out(arguments[1], std::ios::binary);
    // The order of the fonts matters: read_zone takes the first for FM_OCRA and the second for
    // FM_OCRB.
    for (int i = 2; i < count; ++i) {
        FT_Face face;
        if (FT_New_Face(library, arguments[i], 0, &face) || FT_Set_Pixel_Sizes(face, 0, SIZE))
            return std::fprintf(stderr, "%s cannot be read.\n", arguments[i]), 1;
        // The baseline is 0 because glyph_of measures from it.
        const matrix::Scale scale = {float(glyph_of(face, u'H').place.height), 0};
        // Collected beforehand, because the count stands in the file before the characters.
        std::u16string known;
        for (const char16_t c : CHARACTERS)
            if (FT_Get_Char_Index(face, c))
                known += c;
        // The slot still holds the H loaded for the scale. Its advance is in 65536ths of a pixel:
        // 90 pixels with a capital of 100 give 0.9. One pitch serves the whole font, so the font
        // must be monospaced.
        put(out, float(face->glyph->linearHoriAdvance) / 65536 / scale.capital);
        put(out, uint32_t(known.size()));
        for (const char16_t c : known) {
            const zones::Blob glyph = glyph_of(face, c);
            put(out, c);
            put(out, float(glyph.place.height) / scale.capital);
            put(out, float(glyph.place.bottom()) / scale.capital);
            // A picture of length 1 has no value beyond 1 or -1, so the steps stay within 127 and
            // fit a signed byte.
            for (const float value : matrix::draw(glyph, scale))
                put(out, static_cast<signed char>(std::lround(value / matrix::PICTURE_STEP)));
        }
        std::printf("%s: %zu characters\n", arguments[i], known.size());
    }
}
