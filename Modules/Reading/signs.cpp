// A bullet comes out as any round letter ("e", "©"), a double quotation mark as two single ones, the word "I" of a font
// without serifs as a bar, and the numbers of a row as one number. Size, shape and distance tell them apart.
#include "signs.h"

#include <algorithm>

#include "chr.h"
#include "medians.h"

namespace reading {
namespace {

constexpr char32_t BULLET = U'\u2022';

bool is_digit(char32_t code) { return code >= U'0' && code <= U'9'; }

int gap(const PlacedLetter &last, const PlacedLetter &next) { return next.box.left - last.box.right; }

// From the middle of a letter to that of the next.
float step(const PlacedLetter &last, const PlacedLetter &next)
{
    return float(next.box.left + next.box.right - last.box.left - last.box.right) / 2;
}

// The step from digit to digit, which most fonts keep the same for all of them; 0 where too few stand together.
float usual_step(const std::vector<PlacedLetter> &line)
{
    constexpr size_t ENOUGH = 3;
    std::vector<float> steps;
    for (size_t i = 1; i < line.size(); ++i)
        if (is_digit(line[i - 1].character.code) && is_digit(line[i].character.code) && !line[i].character.startsWord)
            steps.push_back(step(line[i - 1], line[i]));
    return steps.size() < ENOUGH ? 0 : median(steps);
}

// The digits of a number stand at most 0.98 of their height apart from middle to middle, or, where they are as low as
// an x, leave a gap of at most 0.3; a space makes it 1.1 and 0.4. A gap alone does not tell: a narrow 1 has wide ones.
// Between two numbers the step is half as wide again as inside them.
void part_numbers(std::vector<PlacedLetter> &line)
{
    constexpr float APART = 1.04f, GAP = 0.37f, WIDER = 1.25f, SAME = 1.1f;
    const float usual = usual_step(line);
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &last = line[i - 1], &next = line[i];
        if (!is_digit(last.character.code) || !is_digit(next.character.code))
            continue;
        const float height = float(std::max(last.box.height(), next.box.height())), apart = step(last, next);
        if (apart > APART * height && float(gap(last, next)) > GAP * height && apart > WIDER * usual)
            next.character.startsWord = true;
        else if (apart < SAME * usual)
            next.character.startsWord = false;
    }
}

bool is_small(char32_t code) { return code >= U'a' && code <= U'z'; }

// The models part "7. 4", "www. ports", "a /b" and, at a line's end, "inde -" where no space is; a real one makes the gap
// 0.3 of the letters' height and more. In an address they even do it where a colon or a thin font leaves more room.
void join_at_signs(std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 0.25f;
    for (size_t i = 1; i < line.size(); ++i) {
        const PlacedLetter &last = line[i - 1];
        PlacedLetter &next = line[i];
        const char32_t before = last.character.code, behind = next.character.code;
        const bool decimal =
            i > 1 && is_digit(line[i - 2].character.code) && (before == U'.' || before == U',') && is_digit(behind);
        const bool dotted = i > 1 && is_small(line[i - 2].character.code) && before == U'.' && is_small(behind);
        const int height = std::max(last.box.height(), next.box.height());
        const bool close = float(gap(last, next)) < SPACE * float(height);
        const bool divided = i + 1 == line.size() && behind == U'-' && ChrIsLower(U2I(char16_t(before)));
        const bool address = behind == U'/' && (before == U':' || before == U'/');
        if (address || (close && (decimal || dotted || divided || before == U'/' || behind == U'/')))
            next.character.startsWord = false;
    }
}

// What begins with a [ and ends with a bar as high ends with a ]: the hooks of a thin one are easily overlooked.
void close_brackets(std::vector<PlacedLetter> &line)
{
    const PlacedLetter *open = nullptr; // in the same word
    for (size_t i = 0; i < line.size(); ++i) {
        Character &character = line[i].character;
        if (character.startsWord || character.code == U']')
            open = nullptr;
        if (character.code == U'[')
            open = &line[i];
        const bool ends = i + 1 == line.size() || line[i + 1].character.startsWord;
        if (open && ends && character.code == U'|' &&
            std::abs(line[i].box.height() - open->box.height()) * 10 <= open->box.height())
            character.code = U']';
    }
}

// As wide as high, without holes, and rounded or square.
bool is_solid_dot(const PlacedLetter &letter)
{
    const int width = letter.box.width(), height = letter.box.height();
    int area = 0;
    for (const Run &run : letter.ink)
        area += run.right - run.left;
    return std::abs(width - height) <= std::max(1, height / 5) && int(letter.ink.size()) == height &&
           area * 10 >= width * height * 7;
}

// Stands before the line's first word, at the middle of its letters.
void mark_bullet(std::vector<PlacedLetter> &line)
{
    constexpr size_t NEIGHBOURS = 12;
    if (line.size() < 3 || !line[1].character.startsWord || !is_solid_dot(line[0]))
        return;
    std::vector<int> tops, bottoms;
    for (size_t i = 1; i < line.size() && i <= NEIGHBOURS; ++i) {
        tops.push_back(line[i].box.top);
        bottoms.push_back(line[i].box.bottom);
    }
    const int top = median(tops), bottom = median(bottoms), height = bottom - top;
    const Box &dot = line[0].box;
    const int middle = (dot.top + dot.bottom) / 2;
    if (dot.height() * 4 < height || dot.height() > height || middle < top || middle > bottom - height / 4 ||
        gap(line[0], line[1]) * 4 < height)
        return;
    line[0].character.code = BULLET;
    line[0].character.confidence = 100;
}

bool is_opening(char32_t code) { return code == U'\u2018' || code == U'\u201C'; }
bool is_quotation_mark(char32_t code)
{
    return is_opening(code) || code == U'\'' || code == U'"' || code == U'\u2019' || code == U'\u201D';
}

// One stroke of a double mark, whatever it was taken for.
bool is_single_stroke(const PlacedLetter &letter)
{
    return is_quotation_mark(letter.character.code) && letter.box.width() < letter.box.height();
}

// Most rows cross both of them.
bool has_two_strokes(const PlacedLetter &letter)
{
    return letter.box.width() > letter.box.height() && int(letter.ink.size()) * 2 > letter.box.height() * 3;
}

// As large and at the same height: beside one stroke of a double mark, that is the other, read as a sign.
bool are_twins(const PlacedLetter &a, const PlacedLetter &b)
{
    const std::u32string_view mistaken = U"\u00A2\u00A9<>(){}[]*%&+=~^\u00B0";
    if (mistaken.find(a.character.code) == mistaken.npos && mistaken.find(b.character.code) == mistaken.npos)
        return false;
    const int tolerance = std::max(1, a.box.height() / 6);
    return std::abs(a.box.top - b.box.top) <= tolerance && std::abs(a.box.bottom - b.box.bottom) <= tolerance &&
           std::abs(a.box.width() - b.box.width()) <= 2 * tolerance;
}

// The strokes of a double mark stand about their own width apart.
void join_quotation_marks(std::vector<PlacedLetter> &line)
{
    for (PlacedLetter &letter : line)
        if (is_quotation_mark(letter.character.code) && has_two_strokes(letter))
            letter.character.code = is_opening(letter.character.code) ? U'\u201C'
                                    : letter.character.code < 0x80    ? U'"'
                                                                      : U'\u201D';
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &first = line[i], &second = line[i + 1];
        const bool one = is_single_stroke(first), other = is_single_stroke(second);
        if (!(one && other) && !((one || other) && are_twins(first, second)))
            continue;
        if (second.character.startsWord || gap(first, second) >= first.box.height())
            continue;
        const bool straight = first.character.code < 0x80 && second.character.code < 0x80;
        const bool opening = is_opening(first.character.code) || is_opening(second.character.code);
        first.character.code = straight ? U'"' : opening ? U'\u201C' : U'\u201D';
        first.character.confidence = std::max(first.character.confidence, second.character.confidence);
        first.box.add(second.box);
        first.ink.insert(first.ink.end(), second.ink.begin(), second.ink.end());
        line.erase(line.begin() + long(i) + 1);
    }
}

// A bar reaches below the line and mostly above it; what is as high as the letters around it is one of them.
void read_bars_as_letters(std::vector<PlacedLetter> &line)
{
    constexpr int FEW_LETTERS = 4;
    std::vector<int> tops, bottoms;
    for (const PlacedLetter &letter : line)
        if (letter.character.code != U'|') {
            tops.push_back(letter.box.top);
            bottoms.push_back(letter.box.bottom);
        }
    if (int(tops.size()) < FEW_LETTERS)
        return;
    std::nth_element(tops.begin(), tops.begin() + long(tops.size() / 8), tops.end());
    const int top = tops[tops.size() / 8], bottom = median(bottoms), tolerance = std::max(1, (bottom - top) / 8);
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &bar = line[i];
        if (bar.character.code != U'|' || std::abs(bar.box.top - top) > tolerance ||
            std::abs(bar.box.bottom - bottom) > tolerance)
            continue;
        const bool afterSmall = !bar.character.startsWord && i > 0 && line[i - 1].character.code >= U'a';
        bar.character.code = afterSmall ? U'l' : U'I';
    }
}

} // namespace

void correct_signs(std::vector<PlacedLetter> &line, std::string_view allowed)
{
    part_numbers(line);
    join_at_signs(line);
    close_brackets(line);
    if (allowed.empty() || allowed.find("\u2022") != allowed.npos)
        mark_bullet(line);
    join_quotation_marks(line);
    if (allowed.empty() || allowed.find('I') != allowed.npos)
        read_bars_as_letters(line);
}

} // namespace reading
