// Words come in reading order, with letters whose boxes lie around their ink. What is left to find here are the lines,
// the line that their letters stand on, and what the fonts' names tell about their look.

#include "letters.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <string_view>

#include "chr.h"
#include "medians.h"

namespace {

bool contains(const std::string &name, std::initializer_list<const char *> parts)
{
    return std::any_of(parts.begin(), parts.end(), [&](const char *part) { return name.find(part) != name.npos; });
}

// Fonts that were cut down begin with six letters and "+".
std::string bare_name(const TextFont &font)
{
    const std::string name = font.name;
    return name.size() > 7 && name[6] == '+' ? name.substr(7) : name;
}

uint32_t style_of(const TextFont &font)
{
    std::string name = bare_name(font);
    std::transform(name.begin(), name.end(), name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    uint32_t style = 0;
    if (contains(name, {"bold", "black", "heavy", "demi"}))
        style |= LETTER_STYLE_BOLD;
    if (contains(name, {"italic", "oblique", "slanted"}))
        style |= LETTER_STYLE_ITALIC;
    if (!contains(name, {"mono", "courier", "typewriter", "consol"}))
        style |= LETTER_STYLE_PROPORTIONAL;
    if (!contains(name, {"sans"}) && contains(name, {"times", "roman", "serif", "garamond", "georgia", "palatino",
                                                     "bookman", "schoolbook", "cambria", "courier", "minion"}))
        style |= LETTER_STYLE_SERIF;
    return style;
}

// Signs that no internal code stands for, as several letters in one box.
std::u32string spelled(uint32_t character)
{
    static const std::map<uint32_t, std::u32string> LIGATURES = {{0xFB00, U"ff"},  {0xFB01, U"fi"},  {0xFB02, U"fl"},
                                                                 {0xFB03, U"ffi"}, {0xFB04, U"ffl"}, {0xFB05, U"st"},
                                                                 {0xFB06, U"st"}};
    const auto found = LIGATURES.find(character);
    return found == LIGATURES.end() ? std::u32string(1, char32_t(character)) : found->second;
}

uint16_t code_of(char32_t character)
{
    uint16_t code = 0;
    const bool known = character <= 0xFFFF && ChrConvFromUnicode(char16_t(character), &code) == ZOV_OK && code;
    return known ? code : uint16_t(CHR_REJECTED);
}

uint16_t short_of(int value) { return uint16_t(std::clamp(value, 0, 0xFFFF)); }

// TeX draws the accents of many letters as signs of their own. The reader tells them behind their letters, as combining ones.
uint16_t with_accent(uint16_t letter, uint32_t accent)
{
    static const std::map<uint32_t, char32_t> EXAMPLES = {
        {0x300, U'à'}, {0x301, U'á'}, {0x302, U'â'}, {0x303, U'ã'}, {0x304, U'ā'}, {0x306, U'ă'}, {0x307, U'ż'},
        {0x308, U'ä'}, {0x30A, U'å'}, {0x30B, U'ő'}, {0x30C, U'č'}, {0x327, U'ç'}, {0x328, U'ą'}};
    const auto example = EXAMPLES.find(accent);
    const auto code = uint16_t(example == EXAMPLES.end() ? 0 : (code_of(example->second) & 0xFF00) | (letter & 0xFF));
    char16_t character = 0;
    return code && ChrConv2Unicode(code, &character) == ZOV_OK && code_of(character) == code ? code : uint16_t(0);
}

// False: it stays a sign of its own.
bool add_accent(LETTER &record, const TextLetter &accent)
{
    const uint16_t code = with_accent(record.code, accent.character);
    if (!code)
        return false;
    const int right = std::max(record.left + record.width, int(accent.box.right));
    const int bottom = record.top + record.height, top = std::min(int(record.top), int(accent.box.top));
    record.code = code;
    record.left = short_of(std::min(int(record.left), int(accent.box.left)));
    record.width = short_of(right - record.left);
    record.baseline = int16_t(record.baseline + record.top - short_of(top));
    record.top = short_of(top);
    record.height = short_of(bottom - record.top);
    return true;
}

struct Span {
    int start, end;
    int size() const { return end - start; }
};

// The letter's room along the text, and across it.
Span along(const TextLetter &letter)
{
    const RECT &cell = letter.cell;
    switch (letter.turn) {
    case 0: return {cell.left, cell.right};
    case 1: return {cell.top, cell.bottom};
    case 2: return {-cell.right, -cell.left};
    default: return {-cell.bottom, -cell.top};
    }
}
Span across(const TextLetter &letter)
{
    const RECT &cell = letter.cell;
    return letter.turn & 1 ? Span{cell.left, cell.right} : Span{cell.top, cell.bottom};
}

// Two words side by side overlap by more than half of the lower one.
bool same_line(const TextLetter &before, const TextLetter &next)
{
    const Span a = across(before), b = across(next);
    const int shared = std::min(a.end, b.end) - std::max(a.start, b.start);
    return before.turn == next.turn && 2 * shared > std::min(a.size(), b.size());
}

// Whether a word goes on in the next letter though its style changes: raised numbers and the next cell stand apart.
bool goes_on(const TextLetter &letter, const TextLetter &next)
{
    constexpr float WIDEST_GAP = 0.1f, PIXELS_PER_POINT = 300 / 72.f; // of the letters' size
    const auto gap = float(along(next).start - along(letter).end);
    return letter.end == 0 || (letter.end == 1 && std::abs(letter.size - next.size) < letter.size / 4 &&
                               std::abs(gap) < WIDEST_GAP * letter.size * PIXELS_PER_POINT);
}

bool stands_on_line(uint32_t character)
{
    constexpr std::string_view BELOW = "gjpqyQ";
    return character < 0x80 && std::isalnum(int(character)) && BELOW.find(char(character)) == BELOW.npos;
}

// The line under most letters; for a line of commas, where fonts have it.
int baseline_of(const TextLetter *first, const TextLetter *last)
{
    constexpr int PART_BELOW = 4; // of a font's height
    std::vector<int> feet;
    for (const TextLetter *letter = first; letter != last; ++letter) {
        if (stands_on_line(letter->character))
            feet.push_back(letter->box.bottom);
    }
    if (feet.empty())
        return first->cell.bottom - (first->cell.bottom - first->cell.top) / PART_BELOW;
    return median(std::move(feet));
}

void add_line(std::vector<LETTER> &records, const PageText &text, const TextLetter *first, const TextLetter *last)
{
    const int baseline = baseline_of(first, last);
    for (const TextLetter *letter = first; letter != last; ++letter) {
        const std::u32string characters = spelled(letter->character);
        LETTER record{};
        const RECT &box = letter->box;
        const int height = box.bottom - box.top;
        record.left = short_of(box.left);
        record.top = short_of(box.top);
        record.width = short_of(box.right - box.left);
        record.height = short_of(height);
        record.baseline = int16_t(std::clamp(letter->turn ? height : baseline - box.top, -INT16_MAX, +INT16_MAX));
        record.alt2 = uint16_t(letter->font + 1);
        record.origin = uint32_t(letter->font + 1);
        record.style = uint8_t(style_of(text.fonts[size_t(letter->font)]));
        record.size = uint8_t(std::clamp<long>(std::lround(letter->size), 1, 254));
        record.language = record.language2 = -1;
        const bool isAccent = letter != first && add_accent(records.back(), *letter);
        for (size_t i = 0; i < characters.size() && !isAccent; ++i) {
            record.code = code_of(characters[i]);
            record.spaces = i == 0 && letter != first && !goes_on(letter[-1], *letter);
            record.marks = i == 0 && characters.size() > 1;
            records.push_back(record);
        }
        if (letter + 1 == last)
            records.back().ends = LETTER_END_LINE | LETTER_END_WORD;
        else if (!goes_on(*letter, letter[1]))
            records.back().ends = LETTER_END_WORD;
    }
}

} // namespace

std::vector<LETTER> letter_records(const PageText &text)
{
    std::vector<LETTER> records;
    records.reserve(text.letters.size());
    const TextLetter *const end = text.letters.data() + text.letters.size();
    for (const TextLetter *first = text.letters.data(); first != end;) {
        const TextLetter *last = first + 1;
        while (last != end && (!last[-1].end || same_line(last[-1], *last)))
            ++last;
        add_line(records, text, first, last);
        first = last;
    }
    return records;
}

std::vector<PDFFONT> font_records(const PageText &text)
{
    std::vector<PDFFONT> records;
    for (size_t i = 0; i < text.fonts.size(); ++i) {
        PDFFONT font{};
        std::strncpy(font.name, bare_name(text.fonts[i]).c_str(), sizeof font.name - 1);
        font.style = style_of(text.fonts[i]);
        font.embedded = text.fonts[i].embedded != 0;
        std::map<long, int> sizes;
        for (const TextLetter &letter : text.letters) {
            if (size_t(letter.font) == i)
                ++font.letters, ++sizes[std::lround(letter.size)];
        }
        const auto most = std::max_element(sizes.begin(), sizes.end(),
                                           [](const auto &a, const auto &b) { return a.second < b.second; });
        font.size = most == sizes.end() ? 0 : uint32_t(most->first);
        records.push_back(font);
    }
    return records;
}
