#include "FileMan/names.h"

#include "Platform/ascii.h"
#include "utf8.h"

namespace {

// Behind a "*" it does not matter how the part ends.
bool matches_part(std::string_view name, std::string_view pattern, bool endsAgree)
{
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '*')
            return true;
        if (i == name.size() || (pattern[i] != '?' && ascii::upper(pattern[i]) != ascii::upper(name[i])))
            return false;
    }
    return name.size() == pattern.size() && endsAgree;
}

// The character that begins at `at`, which moves behind it. A byte that begins none stands for itself.
char32_t take_character(std::string_view text, size_t &at)
{
    const auto first = static_cast<unsigned char>(text[at++]);
    const int more = first >= 0xF0 ? 3 : first >= 0xE0 ? 2 : first >= 0xC2 ? 1 : 0;
    char32_t character = more ? first & (0x3F >> more) : first;
    for (int i = 0; i < more; ++i) {
        if (at + size_t(i) >= text.size() || (text[at + size_t(i)] & 0xC0) != 0x80)
            return first;
        character = character << 6 | (text[at + size_t(i)] & 0x3F);
    }
    at += size_t(more);
    return character;
}

} // namespace

std::u16string AnsiToWide(std::string_view text)
{
    std::u16string wide;
    for (size_t at = 0; at < text.size();)
        utf16_units(take_character(text, at), [&](char16_t unit) { wide += unit; });
    return wide;
}

std::string WideToAnsi(std::u16string_view text)
{
    std::string narrow;
    while (!text.empty())
        append_utf8(narrow, take_character(text));
    return narrow;
}

bool MatchName(std::string_view name, std::string_view pattern)
{
    const size_t dot = name.find('.'), patternDot = pattern.find('.');
    const auto behind = [](std::string_view text, size_t at) {
        return at == text.npos ? std::string_view() : text.substr(at + 1);
    };
    const std::string_view extension = behind(name, dot), wanted = behind(pattern, patternDot);
    // A dot must be met by a dot, but "*" as extension also stands for none at all.
    const bool dotsAgree =
        (dot == name.npos) == (patternDot == pattern.npos) || (dot == name.npos && wanted.substr(0, 1) == "*");
    return matches_part(name.substr(0, dot), pattern.substr(0, patternDot), dotsAgree) &&
           matches_part(extension, wanted, true);
}
