// Reads the definitions of a code-set file one after the other.
#include "CHR/set_file.h"

#include <algorithm>
#include <cstring>

#include "Platform/ascii.h"

namespace chr {
namespace {

constexpr size_t LONGEST_LINE = 127, NAME_LENGTH = 16;

// What is left of a line. The readers answer false or -1 when something else stands there.
struct Field {
    std::string_view rest;

    void skip_blanks() { rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size())); }
    char next()
    {
        if (rest.empty())
            return 0;
        char c = rest.front();
        rest.remove_prefix(1);
        return c;
    }
    bool colon()
    {
        skip_blanks();
        bool found = next() == ':';
        skip_blanks();
        return found;
    }
    int32_t number()
    {
        constexpr int32_t ENOUGH = 100000;
        int32_t value = -1;
        for (; !rest.empty() && rest.front() >= '0' && rest.front() <= '9'; rest.remove_prefix(1))
            value = std::min(std::max(value, 0) * 10 + (rest.front() - '0'), ENOUGH);
        return value;
    }
    int32_t hexadecimal()
    {
        int32_t value = -1;
        for (; !rest.empty(); rest.remove_prefix(1)) {
            char c = ascii::lower(rest.front());
            bool digit = c >= '0' && c <= '9';
            if (!digit && (c < 'a' || c > 'z'))
                break;
            if ((!digit && c > 'f') || value > 0xFFF)
                return -1;
            value = std::max(value, 0) * 16 + (digit ? c - '0' : c - 'a' + 10);
        }
        return value;
    }
    // Number of a built-in 8-bit set.
    int32_t set()
    {
        int32_t set = next() - '1';
        return set >= 0 && set < CODESET_BIT8 ? set : -1;
    }
    std::string_view name()
    {
        std::string_view name = rest.substr(0, NAME_LENGTH);
        rest.remove_prefix(name.size());
        return name;
    }
};

bool is_header(std::string_view line) { return ascii::same(line.substr(0, 4), "set "); }

template <size_t Size>
void store(std::string_view text, char (&field)[Size])
{
    text.copy(field, Size - 1);
    field[std::min(text.size(), Size - 1)] = 0;
}

uint32_t code_page_in(std::string_view text)
{
    constexpr std::string_view MARK = "Code Page";
    size_t place = text.find(MARK);
    if (place == text.npos)
        return 0;
    Field field{text.substr(place + MARK.size())};
    field.skip_blanks();
    return uint32_t(std::max(field.number(), 0));
}

bool read_header(std::string_view line, SetDefinition &definition)
{
    Field field{line.substr(4)};
    field.skip_blanks();
    int32_t base = field.set();
    if (base < 0 || !field.colon())
        return false;
    std::string_view name = field.name();
    field.skip_blanks();
    std::string_view description = field.name();

    CODEPAGEINFO &info = definition.info;
    info = code_sets()->sets[size_t(base)];
    store(name, info.name);
    store(description, info.description);
    if (description.find("Special CodePage") != description.npos)
        info.kind = CODEPAGE_MULTILINGUAL;
    info.codePage = code_page_in(name);
    if (!info.codePage)
        info.codePage = code_page_in(description);
    info.charsetTag[0] = 0;
    for (size_t i = 0; i < CHR_COUNT; ++i)
        definition.codes[i] = characters().rows[i].bytes[base];
    return true;
}

// Place of the character that an entry names; -1 none, -2 not understood.
int32_t read_character(Field &field)
{
    enum { Nothing = -1, Wrong = -2 };
    uint16_t index = CHR_COUNT;
    char kind = ascii::lower(field.next());
    if (kind == '-')
        return Nothing;
    if (kind == '[') {
        uint8_t base = uint8_t(field.next()), accent = uint8_t(field.next());
        if (field.next() == ']')
            index = index_of_code(uint16_t(accent << 8 | base));
    } else if (kind == 's') {
        field.skip_blanks();
        int32_t set = field.set();
        field.skip_blanks();
        int32_t byte = field.number();
        uint16_t code;
        if (set >= 0 && byte > 0 && byte <= 0xFF && !ChrConvFromPredefBit8(uint8_t(byte), uint32_t(set), &code))
            index = index_of_code(code);
    } else if (kind == 'u') {
        field.skip_blanks();
        int32_t unicode = field.hexadecimal();
        if (unicode > 0)
            index = index_of_unicode(char16_t(unicode));
    }
    return index < CHR_COUNT ? index : int32_t(Wrong);
}

bool read_entry(std::string_view line, SetDefinition &definition)
{
    Field field{line};
    if (line.empty() || line.front() != ' ')
        return true;
    field.skip_blanks();
    int32_t byte = field.number();
    if (byte <= 0)
        return true;
    if (byte > 0xFF || !field.colon())
        return false;
    int32_t character = read_character(field);
    if (character < -1)
        return false;
    std::replace(definition.codes.begin(), definition.codes.end(), uint16_t(byte), uint16_t(0));
    if (character >= 0)
        definition.codes[size_t(character)] = uint16_t(byte);
    return true;
}

} // namespace

// The next line without its end; a longer one goes on as another.
std::string_view SetFileReader::line()
{
    std::string_view line = text_.substr(position_, LONGEST_LINE);
    size_t end = line.find('\n');
    position_ += end == line.npos ? line.size() : end + 1;
    line = line.substr(0, end);
    if (!line.empty() && line.back() == '\r')
        line.remove_suffix(1);
    return line;
}

SetFileReader::Found SetFileReader::next(SetDefinition &definition)
{
    size_t start = position_;
    std::string_view header;
    while (!is_header(header)) {
        if (position_ >= text_.size())
            return End;
        start = position_;
        header = line();
    }
    bool valid = read_header(header, definition);
    definition.info.offset = int32_t(start);
    while (position_ < text_.size()) {
        size_t here = position_;
        std::string_view entry = line();
        if (is_header(entry)) {
            position_ = here;
            break;
        }
        valid = valid && read_entry(entry, definition);
    }
    return valid ? Valid : Invalid;
}

} // namespace chr
