// A TrueType font is made in memory: the drawing library can measure it, and puts the few letters in use into the document,
// where they take some hundred bytes instead of ten thousand. The number of each letter's glyph is its character.
//
// All glyphs have the same outline, a line there and back: it encloses nothing, but the library leaves out letters that cover
// no place on the page.

#include "pdf_blank_font.h"

#include <cairo-ft.h>
#include <cstdint>
#include <new>
#include <string>
#include <utility>

#include "measures/letter_widths.h"

namespace {

constexpr int UNITS = 1000; // of a letter's size
constexpr int ASCENT = 750, DESCENT = -250;
constexpr int GLYPHS = 0xFFFF, MEASURED = 0x7F; // from there on all are as wide as the last one

class Table {
public:
    Table &number(int value) // of 16 bits
    {
        bytes_ += {char(value >> 8), char(value)};
        return *this;
    }
    Table &numbers(std::initializer_list<int> values)
    {
        for (const int value : values)
            number(value);
        return *this;
    }
    Table &long_number(uint32_t value) { return number(int(value >> 16)).number(int(value & 0xFFFF)); }
    Table &zeros(int count) { return bytes(std::string(size_t(2 * count), '\0')); }
    Table &bytes(const std::string &more)
    {
        bytes_ += more;
        return *this;
    }
    const std::string &data() const { return bytes_; }

private:
    std::string bytes_;
};

std::string outline()
{
    constexpr int CONTOURS = 1, LAST_POINT = 1, INSTRUCTIONS = 0, SIDE = 0xFF;
    constexpr char ON_LINE = 0x01, SHORT_STEPS = 0x36, NO_STEP = 0x30; // of a point, from the one before
    return Table()
        .numbers({CONTOURS, 0, 0, SIDE, SIDE, LAST_POINT, INSTRUCTIONS})
        .bytes({ON_LINE | NO_STEP, ON_LINE | SHORT_STEPS, char(SIDE), char(SIDE)})
        .data();
}

struct Glyphs {
    Table outlines, places;

    Glyphs()
    {
        const std::string each = outline();
        for (uint32_t glyph = 0; glyph < GLYPHS; ++glyph) {
            places.long_number(glyph * uint32_t(each.size()));
            outlines.bytes(each);
        }
        places.long_number(uint32_t(outlines.data().size()));
    }
};

Table widths()
{
    Table table;
    const TextStyle plain{.font = 1};
    for (int character = 0; character <= MEASURED; ++character)
        table.number(int(text_width(std::string(1, char(character)), plain))).number(0);
    return table.zeros(GLYPHS - MEASURED - 1);
}

// In the order of their names, as the format wants them.
std::string font_file()
{
    constexpr uint32_t VERSION = 0x10000, MAGIC = 0x5F0F3CF5;
    constexpr int WINDOWS = 3, UNICODE = 1, LAST = 0xFFFF;
    const Glyphs glyphs;
    const std::pair<const char *, Table> tables[] = {
        {"cmap",
         Table()
             .numbers({0, 1, WINDOWS, UNICODE, 0, 12})                    // one table, behind these 12 bytes
             .numbers({4, 32, 0, 4, 4, 1, 0, LAST - 1, LAST, 0, 1, LAST}) // of two ranges, the second is the end
             .numbers({0, 1, 0, 0})},
        {"glyf", glyphs.outlines},
        {"head", Table()
                     .long_number(VERSION)
                     .zeros(4)
                     .long_number(MAGIC)
                     .numbers({0, UNITS})
                     .zeros(8)
                     .numbers({0, DESCENT, UNITS, ASCENT, 0, 8, 2, 1, 0})},
        {"hhea", Table()
                     .long_number(VERSION)
                     .numbers({ASCENT, DESCENT, 0, UNITS, 0, 0, UNITS, 1})
                     .zeros(7)
                     .number(MEASURED + 1)},
        {"hmtx", widths()},
        {"loca", glyphs.places},
        {"maxp", Table().long_number(VERSION).numbers({GLYPHS, 2, 1, 0, 0, 1}).zeros(8)},
    };
    constexpr size_t COUNT = std::size(tables), HEAD = 12, ENTRY = 16;
    Table file;
    file.long_number(VERSION).numbers({int(COUNT), 64, 2, 48});
    std::string contents;
    for (const auto &[name, table] : tables) {
        const size_t start = HEAD + ENTRY * COUNT + contents.size();
        file.bytes(name).zeros(2).long_number(uint32_t(start)).long_number(uint32_t(table.data().size()));
        contents += table.data();
        contents.resize((contents.size() + 3) / 4 * 4);
    }
    return file.data() + contents;
}

cairo_font_face_t *load(const std::string &file)
{
    FT_Library library = nullptr;
    FT_Face face = nullptr;
    if (FT_Init_FreeType(&library) ||
        FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte *>(file.data()), FT_Long(file.size()), 0, &face))
        throw std::bad_alloc();
    return cairo_ft_font_face_create_for_ft_face(face, FT_LOAD_NO_HINTING);
}

} // namespace

const PdfFont &blank_font()
{
    static const std::string &file = *new std::string(font_file());
    static const PdfFont &font = *new PdfFont(load(file));
    return font;
}
