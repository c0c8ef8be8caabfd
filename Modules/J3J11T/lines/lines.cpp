// What one line tells.

#include "lines.h"

#include <cctype>
#include <iterator>
#include <string_view>
#include <utility>

#include "chr.h"
#include "utf8.h"

bool is_any_of(uint16_t code, const char16_t *characters)
{
    char16_t character = 0;
    ChrConv2Unicode(code, &character);
    return std::u16string_view(characters).find(character) != std::u16string_view::npos;
}

std::vector<TextLine *> lines_of(std::span<TextParagraph> paragraphs)
{
    std::vector<TextLine *> lines;
    for (TextParagraph &paragraph : paragraphs) {
        for (TextLine &line : paragraph.lines)
            lines.push_back(&line);
    }
    return lines;
}

std::vector<TextLine *> lines_of(TextBlock &block)
{
    std::vector<TextLine *> all = lines_of(block.paragraphs);
    for (TableRow &row : block.rows) {
        for (auto &cell : row.cells) {
            const std::vector<TextLine *> lines = lines_of(cell);
            all.insert(all.end(), lines.begin(), lines.end());
        }
    }
    return all;
}

std::string text_of(const TextLine &line)
{
    std::string text;
    for (const TextRun &run : line.runs)
        text += run.text;
    return text;
}

// "z. Hd. Frau Weiß", "ul. Mostowa 5", "c/o Baker": before a name or a number. The last line of a text may begin so, too, with the
// end of a sentence: "them. It takes effect today."
static bool begins_with_abbreviation(const TextLine &line)
{
    constexpr size_t LONGEST = 5; // with its sign
    std::string_view text = line.runs.front().text;
    const size_t space = text.find(' ');
    const bool isShortened = line.start.size() <= LONGEST && line.start.find_first_of(u"./") != line.start.npos;
    if (!isShortened || has_full_stop(line) || space >= text.size() - 1)
        return false;
    text.remove_prefix(space + 1);
    const uint16_t next = U2I(char16_t(take_character(text)));
    return ChrIsUpper(next) || ChrIsDigit(next);
}

bool goes_on(const TextLine &line)
{
    const std::string &text = line.runs.front().text;
    const size_t end = text.find(' ');
    const bool label = end != text.npos && end > 0 && text[end - 1] == ':'; // "cc: Accounts"
    const bool address = text.find('@') < end || text.starts_with("www.") || text.starts_with("http");
    return ChrIsLower(line.first) && !label && !address && !is_item(line) && !begins_with_abbreviation(line);
}

bool is_item(const TextLine &line)
{
    constexpr size_t MOST_DIGITS = 3;
    const std::string &text = line.runs.front().text;
    if (is_any_of(line.first, u"•·*") && line.firstWord * 3 < line.right - line.left)
        return text.size() > 1;
    if (text.starts_with("o ") && 2 * line.firstGap > 3 * line.firstWord)
        return true; // a hollow bullet
    const bool bracket = text[0] == '(' || text[0] == '[';
    size_t at = bracket;
    const size_t start = at;
    while (at < text.size() && std::isdigit(static_cast<unsigned char>(text[at])))
        ++at;
    const bool number = at > start && at - start <= MOST_DIGITS;
    if (at == start && at < text.size() && std::isalpha(static_cast<unsigned char>(text[at])))
        ++at;                                       // one letter
    const bool apart = line.firstGap > line.height; // "A.  Ships", but not "A. Lee"
    const bool closed = at < text.size() && (text[at] == ')' || (number && text[at] == (bracket ? ']' : '.')) ||
                                             (apart && text[at] == '.'));
    return at > start && closed && (at + 1 == text.size() || text[at + 1] == ' ');
}

bool has_label(const TextLine &line)
{
    constexpr size_t LONGEST = 10; // letters of the word before the number
    const std::string text = text_of(line);
    const size_t word = text.find(' ');
    const size_t end = word == text.npos ? word : text.find_first_not_of("0123456789.", word + 1);
    return ChrIsUpper(line.first) && word <= LONGEST && end != text.npos && end > word + 1 &&
           (text[end] == ':' || (text[end] == ' ' && text[end - 1] == '.'));
}

bool ends_program_line(const TextLine &line, const TextLine &next, int room)
{
    constexpr int FIXED_PITCH = 2; // the first such font
    const bool fits = line.right + next.firstWord * 5 / 4 < room, further = next.left > line.left + line.height;
    return line.runs.back().style.font >= FIXED_PITCH && !line.divided && (fits || further);
}

bool has_full_stop(const TextLine &line) { return is_any_of(line.last, u".?!") && !line.end.ends_with(u".."); }

bool ends_sentence(const TextLine &line) { return is_any_of(line.last, u".?!:;\"”’“‘»«)"); }

bool is_number(const TextLine &line)
{
    constexpr size_t LONGEST_ROMAN = 4; // longer ones may be words
    const bool roman = !line.start.empty() && line.start.size() <= LONGEST_ROMAN &&
                       line.start.find_first_not_of(u"ivxlc") == line.start.npos;
    return line.firstWord == line.right - line.left && (roman || (ChrIsDigit(line.first) && ChrIsDigit(line.last)));
}

bool has_more_figures(std::string_view text)
{
    int figures = 0, letters = 0;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        figures += std::isdigit(byte) != 0;
        letters += std::isalpha(byte) != 0 || (byte > 0xC2 && byte != 0xE2); // these two begin signs
    }
    return figures > letters;
}

bool is_row(const TextLine &line)
{
    const std::string text = text_of(line);
    return has_more_figures(text) && !text.ends_with(',');
}

bool share_ground(const TextLine &a, const TextLine &b)
{
    const TextStyle &end = a.runs.back().style, &start = b.runs.front().style;
    return end.ground == start.ground && end.color == start.color; // white letters stand on pictures, too
}

bool look_alike(const TextParagraph &a, const TextParagraph &b)
{
    auto most = [](const TextParagraph &paragraph, bool TextStyle::*style) {
        std::ptrdiff_t more = 0;
        for (const TextLine &line : paragraph.lines) {
            for (const TextRun &run : line.runs)
                more += run.style.*style ? std::ssize(run.text) : -std::ssize(run.text);
        }
        return more > 0;
    };
    return most(a, &TextStyle::bold) == most(b, &TextStyle::bold) &&
           most(a, &TextStyle::italic) == most(b, &TextStyle::italic);
}

void append(TextParagraph &paragraph, TextParagraph &next)
{
    std::move(next.lines.begin(), next.lines.end(), std::back_inserter(paragraph.lines));
    next.lines.clear();
}
