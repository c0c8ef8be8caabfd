// The table of installed TrueType fonts. All is read from the font files themselves, whose numbers have the high byte
// first; every offset in them is checked against the file.
#include <algorithm>
#include <cstddef>
#include <cstring>
#include <fstream>
#include <iterator>
#include <mutex>
#include <string_view>

#include "Ground/guard.h"
#include "Platform/fonts.h"
#include "Platform/locks.h"
#include "imf.h"

// GetFontInfoTable() hands these records out as a plain array, so their size and offsets are fixed
// for its callers.
static_assert(sizeof(SYS_FONT_SHORT_INFO) == 1440 && offsetof(SYS_FONT_SHORT_INFO, pitchAndFamily) == 32 &&
              offsetof(SYS_FONT_SHORT_INFO, family) == 408 && offsetof(SYS_FONT_SHORT_INFO, file) == 664);

namespace {

constexpr uint16_t NOT_USABLE = 65535;
struct Refused {};

// A part of a font file. Reading beyond it refuses the font.
class Part {
public:
    Part() = default;
    explicit Part(std::string_view bytes) : bytes_(bytes) {}

    size_t size() const { return bytes_.size(); }
    // A start beyond the end gives length 0 instead of a wrapped one, and the other from() then
    // refuses the start.
    Part from(size_t start) const { return from(start, size() - std::min(start, size())); }
    Part from(size_t start, size_t length) const
    {
        // The start is tested first so that the subtraction cannot wrap. Of 100 bytes, start 90
        // with length 20 is refused, as only 10 are left.
        if (start > size() || length > size() - start)
            throw Refused();
        return Part(bytes_.substr(start, length));
    }
    uint8_t byte(size_t at) const
    {
        if (at >= size())
            throw Refused();
        return uint8_t(bytes_[at]);
    }
    uint16_t word(size_t at) const { return uint16_t(byte(at) << 8 | byte(at + 1)); }
    uint32_t dword(size_t at) const { return uint32_t(word(at)) << 16 | word(at + 2); }
    std::string_view text() const { return bytes_; }

private:
    std::string_view bytes_;
};

class FontFile {
public:
    explicit FontFile(std::string_view bytes) : file_(bytes)
    {
        // The selector must be the base-2 logarithm of the count, rounded down: 13 tables need 3,
        // as 8 <= 13 < 16. Values above 15 are turned away before they serve as shift widths.
        const unsigned count = file_.word(4), selector = file_.word(8);
        if (!count || selector > 15 || 1u << selector > count || 2u << selector <= count)
            throw Refused();
        for (const char *tag :
             {"cmap", "fpgm", "cvt ", "glyf", "head", "hhea", "hmtx", "loca", "maxp", "name", "post", "prep", "OS/2"})
            if (!table(tag).size())
                throw Refused();
    }

    // Walks the directory of 16-byte records with the tag at 0, the offset at 8 and the length at
    // 12. A missing or empty table gives an empty Part, for which the constructor refuses the
    // font. The result is a view, so the file's bytes must outlive it.
    Part table(const char *tag) const
    {
        for (size_t i = 0; i < file_.word(4); ++i)
            if (const Part record = file_.from(12 + 16 * i, 16); record.text().substr(0, 4) == tag && record.dword(12))
                return file_.from(record.dword(8), record.dword(12));
        return {};
    }

private:
    Part file_;
};

void read_style(const Part &os2, SYS_FONT_SHORT_INFO &font)
{
    std::memcpy(font.panose, os2.from(32, 10).text().data(), 10);
    const uint8_t family = font.panose[0], serif = font.panose[1], proportion = font.panose[3];
    const uint8_t stroke = font.panose[5];
    constexpr uint8_t MONOSPACED = 9;
    font.serif = serif != 0 && (serif < 11 || serif > 13);
    // The pitch is added below to the value chosen here. Family 2 with proportion 9 and stroke 3
    // gives 48 + 1 = 49; with proportion 3 and serif 11 it gives 32 + 2 = 34.
    if (family == 3 || family == 4)
        font.pitchAndFamily = family == 3 ? 64 : 80;
    else if (proportion == MONOSPACED)
        font.pitchAndFamily = stroke >= 2 && stroke <= 5 ? 48 : 0;
    else
        font.pitchAndFamily = font.serif ? 16 : proportion ? 32 : 0;
    font.pitchAndFamily += proportion == MONOSPACED ? 1 : 2;
    const uint16_t selection = os2.word(62);
    font.italic = selection & 1;
    font.bold = selection >> 5 & 1;
    // A font whose four words are zero states no ranges and is kept. Byte 45 is the lowest of the
    // first word, so 0xF0 tests its bits 4 to 7.
    const uint32_t ranges = os2.dword(42) | os2.dword(46) | os2.dword(50) | os2.dword(54);
    if (ranges && !(os2.byte(45) & 0xF0)) // neither accents nor Greek: no font for texts
        throw Refused();
}

// The low bytes of a name's 16-bit characters.
void copy_name(const Part &text, char *name, size_t room)
{
    // One byte is held back for the closing zero, and longer names are cut. The fill below leaves
    // nothing of a name copied earlier.
    const size_t count = std::min(text.size() / 2, room - 1);
    for (size_t i = 0; i < count; ++i)
        name[i] = char(text.byte(2 * i + 1));
    std::fill(name + count, name + room, '\0');
}

void read_style_words(std::string_view name, SYS_FONT_SHORT_INFO &font)
{
    // Finds the words anywhere in the name and minds their case, hence both Bold and bold.
    const auto has = [=](auto... words) { return ((name.find(words) != std::string_view::npos) || ...); };
    font.italic |= has("It", "Oblique");
    font.bold |= has("Black", "Bd", "Bold", "bold", "Demi", "Heavy", "Sb");
    font.serif |= has("Serif");
}

// Offsets in the records count from the start of the texts. When several records match, the last
// one stays, since copy_name() overwrites the whole field.
void read_names(const Part &names, SYS_FONT_SHORT_INFO &font)
{
    constexpr uint16_t MICROSOFT = 3, ENGLISH = 0x0409;
    const Part texts = names.from(names.word(4));
    for (size_t i = 0; i < names.word(2); ++i) {
        const Part record = names.from(6 + 12 * i, 12);
        if (record.word(0) != MICROSOFT)
            continue;
        const Part text = texts.from(record.word(10), record.word(8));
        switch (record.word(6)) {
        case 1: copy_name(text, font.family, sizeof font.family); break;
        case 4:
            if (record.word(4) == ENGLISH)
                copy_name(text, font.fullName, sizeof font.fullName);
            break;
        case 6:
            copy_name(text, font.postScriptName, sizeof font.postScriptName);
            read_style_words(font.postScriptName, font);
            break;
        default: break;
        }
    }
}

// The segments of a character map, by which characters find their glyphs.
class CharacterMap {
public:
    // Takes the first record of platform 3 with encoding 0 or 1; if its map is not of format 4,
    // the font is refused without a look at later records.
    explicit CharacterMap(const Part &cmap)
    {
        for (size_t i = 0; i < cmap.word(2); ++i) {
            const Part record = cmap.from(4 + 8 * i, 8);
            if (record.word(0) != 3 || record.word(2) > 1)
                continue;
            segments_ = cmap.from(record.dword(4));
            if (segments_.word(0) != 4)
                throw Refused();
            count_ = segments_.word(6) / 2u;
            return;
        }
        throw Refused();
    }

    // 0: none
    uint16_t glyph(uint16_t character) const
    {
        // Four arrays of words follow one another, with a spare word after the first. Two segments
        // put them at 14, 20, 24 and 28.
        const size_t ends = 14, starts = ends + 2 * count_ + 2, deltas = starts + 2 * count_,
                     offsets = deltas + 2 * count_;
        // Segments are sorted by their last character, so the first that does not end before the
        // character decides. If it starts later, the character lies in a gap.
        for (size_t i = 0; i < count_; ++i) {
            if (segments_.word(ends + 2 * i) < character)
                continue;
            const uint16_t start = segments_.word(starts + 2 * i), delta = segments_.word(deltas + 2 * i);
            const uint16_t offset = segments_.word(offsets + 2 * i);
            if (start > character)
                return 0;
            // The sum wraps at 65536: character 65 with delta 65500 gives glyph 29.
            if (!offset)
                return uint16_t(character + delta);
            // The offset counts bytes from its own place in the array, hence the base of offsets +
            // 2 * i.
            const uint16_t glyph = segments_.word(offsets + 2 * i + offset + 2 * size_t(character - start));
            return glyph ? uint16_t(glyph + delta) : uint16_t(0);
        }
        return 0;
    }

private:
    Part segments_;
    size_t count_ = 0;
};

// Characters without a glyph, or with an empty one, have no size.
void read_sizes(const FontFile &file, const CharacterMap &map, SYS_FONT_SHORT_INFO &font)
{
    const Part head = file.table("head"), places = file.table("loca"), glyphs = file.table("glyf");
    font.unitsPerEm = head.word(18);
    const bool isLong = head.word(50) != 0;
    // Short entries hold half the offset. A glyph ends where the next begins, so equal places mean
    // an empty one.
    const auto place = [&](size_t glyph) {
        return isLong ? places.dword(4 * glyph) : uint32_t(places.word(2 * glyph)) * 2;
    };
    for (size_t i = 0; i < std::size(font.characters); ++i) {
        const uint16_t glyph = map.glyph(font.characters[i]);
        if (!glyph || place(glyph) == place(size_t(glyph) + 1))
            continue;
        const Part box = glyphs.from(place(glyph), 10);
        // The corners are signed, yet the wrapped difference is right: from -20, read as 65516, to
        // 500 gives 520.
        font.widths[i] = uint16_t(box.word(6) - box.word(2));
        font.heights[i] = uint16_t(box.word(8) - box.word(4));
    }
}

void read_font(const std::string &path, SYS_FONT_SHORT_INFO &font)
{
    std::ifstream stream(path, std::ios::binary);
    // The Parts made below are views of these bytes. A file that cannot be opened gives none and
    // is refused at the first read.
    const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
    const FontFile file{std::string_view(bytes)};
    // read_style() assigns the flags to which read_names() adds, so it must come first.
    read_style(file.table("OS/2"), font);
    read_names(file.table("name"), font);
    for (size_t i = 0; i < std::size(font.characters); ++i)
        font.characters[i] = uint16_t(i < 10 ? '0' + i : i < 36 ? 'A' + i - 10 : 'a' + i - 36);
    read_sizes(file, CharacterMap(file.table("cmap")), font);
    path.copy(font.file, sizeof font.file - 1);
}

struct FontTable {
    platform::Mutex mutex;
    std::vector<SYS_FONT_SHORT_INFO> fonts;

    // The caller holds the mutex. A refused font keeps its place, cleared and with index
    // NOT_USABLE, so the index of a usable one is its position. If none is usable the list is
    // emptied, and the next call searches again.
    bool build()
    {
        if (!fonts.empty())
            return true;
        bool isAnyUsable = false;
        for (const std::string &path : platform::truetype_files()) {
            SYS_FONT_SHORT_INFO font{};
            font.index = uint16_t(fonts.size());
            try {
                if (fonts.size() >= NOT_USABLE || path.size() >= sizeof font.file)
                    throw Refused();
                read_font(path, font);
                isAnyUsable = true;
            } catch (const Refused &) {
                font = {};
                font.index = NOT_USABLE;
            }
            fonts.push_back(font);
        }
        if (!isAnyUsable)
            fonts.clear();
        return isAnyUsable;
    }
};

FontTable &table()
{
    // Never deleted, so it stays valid while other static objects are destroyed at exit.
    static FontTable &table = *new FontTable;
    return table;
}

} // namespace

ZOVERR InitFontDataTables(void)
{
    // A table built earlier counts as success; ZOV_ALREADY_INIT is the answer when no font is
    // usable.
    return guarded([] {
        const std::lock_guard lock(table().mutex);
        return table().build() ? ZOV_OK : ZOV_ALREADY_INIT;
    });
}

ZOVERR FreeFontDataTables(void)
{
    const std::lock_guard lock(table().mutex);
    table().fonts = {};
    return ZOV_OK;
}

// Builds the table if needed. The pointer leads into the table itself and outlasts the lock, so it
// must not be used after FreeFontDataTables(). Without usable fonts the count is 0 and the pointer
// null.
ZOVERR GetFontInfoTable(SYS_FONT_SHORT_INFO **fonts, int32_t *count)
{
    if (!fonts || !count)
        return ZOV_NULL_POINTER;
    return guarded([&] {
        const std::lock_guard lock(table().mutex);
        table().build();
        *count = int32_t(table().fonts.size());
        *fonts = *count ? table().fonts.data() : nullptr;
        return ZOV_OK;
    });
}
