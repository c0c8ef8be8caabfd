#include "letters/words_around.h"

#include <algorithm>

#include "chr.h"

namespace reading {
namespace {

using enum Kind;

std::u16string text_of(const ReadLine &line, size_t first, size_t end)
{
    std::u16string text;
    for (size_t i = first; i < end; ++i)
        text += I2U(line[i].code);
    return text;
}

size_t start_of_word(const ReadLine &line, size_t letter)
{
    while (letter > 0 && !line[letter].startsWord)
        --letter;
    return letter;
}

// Its last sign, behind a figure.
bool ends_apart(const ReadLine &line, size_t first, size_t end)
{
    constexpr float SPACE = 0.35f; // heights of it
    return end - first > 1 && is_figure(line[end - 2]) &&
           float(line[end - 1].box.left - line[end - 2].box.right) > SPACE * float(line[end - 1].box.height());
}

// "Mercer, O." and "Mercer, J. O.": a typewriter has one ring for both. "Berlin, 1. May" stays.
bool is_initial(const ReadLine &line, size_t at)
{
    const auto is = [&](size_t i, char16_t sign) { return i < line.size() && I2U(line[i].code) == sign; };
    if (at < 2 || is(at, u'1') || !is(at + 1, u'.') || line[at + 1].startsWord)
        return false;
    const size_t sign = at - 1, name = start_of_word(line, sign);
    return ChrIsUpper(line[name].code) && is(sign, sign - name == 1 ? u'.' : u',');
}

} // namespace

void for_each_word(const ReadLine &line, const std::function<void(size_t first, size_t end)> &visit)
{
    for (size_t first = 0, end; first < line.size(); first = end) {
        for (end = first + 1; end < line.size() && !line[end].startsWord;)
            ++end;
        visit(first, end);
    }
}

// The words above and below that begin or end where it does.
void WordsAround::for_each_in_column(const ReadLine &line, size_t first, size_t end,
                                     const std::function<void(const std::u16string &text)> &visit) const
{
    constexpr long AROUND = 5; // lines
    const Box &begin = line[first].box, &last = line[end - 1].box;
    const auto is_level = [&](int a, int b) { return 2 * std::abs(a - b) <= begin.height(); };
    const long own = &line - zone_.lines.data(), count = long(zone_.lines.size());
    for (long i = std::max(0l, own - AROUND); i < std::min(count, own + AROUND + 1); ++i) {
        const ReadLine &other = zone_.lines[size_t(i)];
        for_each_word(other, [&](size_t from, size_t to) {
            if (i != own &&
                (is_level(other[from].box.left, begin.left) || is_level(other[to - 1].box.right, last.right)))
                visit(text_of(other, from, to));
        });
    }
}

// In a table, numbers or single capitals. Those that look alike themselves tell little.
Kind WordsAround::kind_of_column(const ReadLine &line, size_t first, size_t end) const
{
    constexpr int SEVERAL = 3, HEADING = 1;
    int numbers = 0, capitals = 0, others = 0;
    bool isSure = false;
    for_each_in_column(line, first, end, [&](const std::u16string &text) {
        const bool isNumber = !has(text, CAPITAL) && !has(text, SMALL);
        if (isNumber || !has_only(text, u"1Il0O"))
            ++(isNumber ? numbers : text.size() == 1 ? capitals : others);
        isSure |= !has_only(text, u"1Il0O");
    });
    if (!isSure || others > HEADING || std::max(numbers, capitals) < SEVERAL || std::min(numbers, capitals) > 0)
        return OTHER;
    return numbers > 0 ? FIGURE : CAPITAL;
}

// Whether those above, below and beside it are a capital each, and what follows here: two figures, or a dash.
bool WordsAround::is_code(const ReadLine &line, size_t first, size_t end) const
{
    constexpr int SEVERAL = 3;
    constexpr size_t SHORTEST = 3;
    const auto form_of = [](const std::u16string &text) {
        return std::pair(kind_of(text[1]), kind_of(text[1]) == FIGURE ? kind_of(text[2]) : OTHER);
    };
    const std::u16string own = text_of(line, first, end);
    if (own.size() < SHORTEST || own.substr(1).find_first_of(u"0123456789") > 2)
        return false;
    int codes = 0, numbers = 0;
    const auto count = [&](const std::u16string &text) {
        if (text.size() < SHORTEST || form_of(text) != form_of(own))
            return;
        codes += kind_of(text[0]) == CAPITAL;
        numbers += is_any_of(text[0], u"34679"); // the others look like letters
    };
    for_each_in_column(line, first, end, count);
    if (kind_of(own[1]) == FIGURE) // not "O.1 and 0.5"
        for_each_word(line, [&](size_t from, size_t to) {
            if (from != first)
                count(text_of(line, from, to));
        });
    return codes >= SEVERAL && numbers == 0;
}

// Of an i that stands apart from its stem.
bool WordsAround::has_dot(const ReadLetter &letter) const
{
    constexpr int LEAST_GAP = 12; // parts of the height
    const Box box = common(letter.box, {0, 0, page_.width(), page_.height()});
    int white = 0;
    for (int y = box.top; y < box.bottom; ++y) {
        int x = box.left;
        while (x < box.right && !page_.is_black(x, y))
            ++x;
        white += x == box.right;
    }
    return LEAST_GAP * white > box.height();
}

// V and X are in few other words. A sentence may well begin with "Ill", but none is so short; a picture is "Ill. 3". "Il" is a word of
// French and Italian, but behind a name.
bool WordsAround::is_numeral(const ReadLine &line, size_t first, size_t end, const Word &word,
                             const ReadLetter *last) const
{
    constexpr size_t LONGEST = 3; // of strokes
    const std::u16string &text = word.text;
    if (text.find_first_of(u"VX") != text.npos)
        return has_only(text, u"IVXLCDMl1i") && text.find(u"11") == text.npos && // "X11"
               std::none_of(line.begin() + long(first), line.begin() + long(end),
                            [&](const ReadLetter &letter) { return has_dot(letter); });
    if (!has_only(text, u"Il") || text.size() < 2 || text.size() > LONGEST)
        return false;
    const auto next_is = [&](size_t i, auto is) { return i < line.size() && is(line[i].code); };
    const bool begins = first == 0 || word.beginsSentence || is_any_of(I2U(last->code), u":\u201C\"");
    const bool isBeforeStop = end + 1 < line.size() && I2U(line[end].code) == u'.' && !next_is(end + 1, ChrIsDigit);
    if (end < line.size() && is_any_of(I2U(line[end].code), u",;"))
        return true;
    if (isBeforeStop)
        return text.size() == 2 || !begins || first == 0;
    const bool isBehindName =
        first > 0 && ChrIsAlNum(line[first - 1].code) && ChrIsUpper(line[start_of_word(line, first - 1)].code);
    return text[0] == u'l' || (!begins && (text.size() == LONGEST || (isBehindName && !next_is(end, ChrIsUpper))));
}

Word WordsAround::see(const ReadLine &line, size_t first, size_t end, const ReadLetter *last) const
{
    Word word;
    word.text = text_of(line, first, end);
    word.beginsSentence = !last || is_any_of(I2U(last->code), u".!?");
    const auto are_close = [&](size_t next, float far = 1) { // heights of it
        return next > 0 && next < line.size() &&
               float(line[next].box.left - line[next - 1].box.right) < far * float(line[first].box.height());
    };
    constexpr float UNIT = 1.4f; // a typewriter's space
    word.isBehindNumber = are_close(first, UNIT) &&
                          (is_figure(line[first - 1]) || is_any_of(I2U(line[first - 1].code), u"\u00BC\u00BD\u00BE"));
    word.endsApart = ends_apart(line, first, end);
    word.isInText =
        (first == 0 || !is_any_of(I2U(line[first - 1].code), u"/-")) && (are_close(first) || are_close(end));
    size_t next = end;
    while (next < line.size() && (next == end || !line[next].startsWord))
        ++next;
    word.isBeforeWord = end < next && ChrIsAlpha(line[end].code) && text_of(line, end, next) != u"of"; // "1 l of milk"
    if (word.text.size() == 1 && is_initial(line, first))
        word.expected = CAPITAL;
    else if (has_only(word.text, u"1Il0O") && end < line.size() && I2U(line[end].code) == u'%')
        word.expected = FIGURE;
    else if (!word.isBehindNumber && (word.text.size() == 1 || has_only(word.text, STROKES)))
        word.expected = kind_of_column(line, first, end);
    word.isCode = kind_of(word.text[0]) != CAPITAL && is_code(line, first, end);
    word.isNumeral = word.expected == OTHER && is_numeral(line, first, end, word, last);
    return word;
}

} // namespace reading
