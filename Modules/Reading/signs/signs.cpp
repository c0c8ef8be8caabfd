// A bullet comes out as any round letter ("e", "©"), a double quotation mark as two single ones, and the word "I" of a font
// without serifs as a bar. Size, shape and distance tell them apart.
#include "signs/signs.h"

#include <algorithm>

#include "chr.h"
#include "letters/letters.h"
#include "medians.h"
#include "print/ink_rows.h"
#include "spaces/spaces.h"

namespace reading {
namespace {

constexpr char32_t BULLET = U'\u2022', MIDDLE_DOT = U'\u00B7';

int gap(const PlacedLetter &last, const PlacedLetter &next) { return next.box.left - last.box.right; }

// As wide as high, rounded or square, and full but for the shine of a ball.
bool is_solid_dot(const PlacedLetter &letter)
{
    const int width = letter.box.width(), height = letter.box.height();
    int area = 0;
    for (const Run &run : letter.ink)
        area += run.right - run.left;
    return std::abs(width - height) <= std::max(1, height / 5) && 3 * int(letter.ink.size()) <= 4 * height &&
           area * 10 >= width * height * 7;
}

// The foot of the letters around one: lines may slant.
int foot_around(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr size_t BESIDE = 3;
    std::vector<int> bottoms;
    for (size_t j = i - std::min(i, BESIDE); j < line.size() && bottoms.size() < 2 * BESIDE; ++j)
        if (j != i)
            bottoms.push_back(line[j].box.bottom);
    return median(bottoms);
}

// Within a line bullets and middle dots stand alone, at half the height of the letters around them. The small ones are taken
// for what they are only between two words: full stops and hyphens of coarse scans look alike.
void mark_bullets(std::vector<PlacedLetter> &line)
{
    constexpr float SMALL = 0.4f, APART = 0.25f; // heights of the letters
    constexpr float ABOVE_FOOT = 0.07f, SMALL_ABOVE_FOOT = 0.2f;
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        heights.push_back(letter.box.height());
    const float height = float(median(heights));
    for (size_t i = 1; i < line.size() && line.size() >= 3; ++i) {
        if (!is_solid_dot(line[i]))
            continue;
        const int bottom = foot_around(line, i);
        const float size = float(line[i].box.height());
        const float middle = 0.5f * float(line[i].box.top + line[i].box.bottom);
        const auto apart = [&](size_t next) { return float(gap(line[next - 1], line[next])) >= APART * height; };
        const bool isSmall = size < SMALL * height, isLast = i + 1 == line.size();
        const float foot = float(bottom) - (isSmall ? SMALL_ABOVE_FOOT : ABOVE_FOOT) * height;
        if (size > height || middle < float(bottom) - height || middle > float(bottom) - height / 4 ||
            float(line[i].box.bottom) > foot || !apart(i) || (!isLast && !apart(i + 1)))
            continue;
        if (isSmall && (isLast || !line[i].character.startsWord || !line[i + 1].character.startsWord))
            continue;
        line[i].character.code = isSmall ? MIDDLE_DOT : BULLET;
        line[i].character.confidence = 100;
        line[i].character.startsWord = true;
        if (!isLast)
            line[i + 1].character.startsWord = true;
    }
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
    return 3 * letter.box.width() > 2 * letter.box.height() && int(letter.ink.size()) * 2 > letter.box.height() * 3;
}

// As large and at the same height: beside one stroke of a double mark, that is the other, read as a sign.
bool are_twins(const PlacedLetter &a, const PlacedLetter &b)
{
    const std::u32string_view mistaken = U"\u00A2\u00A9<>(){}[]*%&+=~^\u00B0?2379";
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

std::vector<int> widths_of_rows(const PlacedLetter &letter)
{
    std::vector<int> widths;
    for (const InkRow &row : rows_of(letter))
        widths.push_back(row.ink);
    return widths;
}

// Both strokes of a low quotation mark that opens a word, read as one comma or two.
void read_low_quotation_marks(std::vector<PlacedLetter> &line)
{
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        PlacedLetter &mark = line[i], &next = line[i + 1];
        if (mark.character.code != U',' || !(i == 0 || mark.character.startsWord))
            continue;
        if (next.character.code == U',' && !next.character.startsWord && i + 2 < line.size()) {
            mark.box.add(next.box);
            mark.ink.insert(mark.ink.end(), next.ink.begin(), next.ink.end());
            line.erase(line.begin() + long(i) + 1);
        } else if (!has_two_strokes(mark)) {
            continue;
        }
        mark.character.code = U'\u201E';
        line[i + 1].character.startsWord = false;
    }
}

// Two bars, and a stem in the middle above the first one.
bool is_plus_minus(const PlacedLetter &letter)
{
    constexpr float NARROWEST = 0.5f, WIDEST = 1.25f;            // of its height
    constexpr float BAR = 0.75f, STEM = 0.4f, ASIDE = 0.15f;     // of its width
    constexpr float HIGHEST = 0.2f, LOWEST = 0.55f, FOOT = 0.7f; // of its height: where the bars are
    const float width = float(letter.box.width()), height = float(letter.box.height());
    if (width < NARROWEST * height || width > WIDEST * height)
        return false;
    const std::vector<InkRow> rows = rows_of(letter);
    const auto is_bar = [&](const InkRow &row) { return float(row.ink) > BAR * width; };
    const auto is_stem = [&](const InkRow &row) {
        return row.ink > 0 && float(row.width()) < STEM * width &&
               std::abs(float(row.left + row.right) - width) < 2 * ASIDE * width;
    };
    const auto first = std::ranges::find_if(rows, is_bar), end = std::find_if_not(first, rows.end(), is_bar);
    const auto second = std::find_if(end, rows.end(), is_bar);
    const auto place = [&](auto row) { return float(row - rows.begin()) / height; };
    return second != rows.end() && place(first) > HIGHEST && place(first) < LOWEST && place(second) > FOOT &&
           4 * std::count_if(rows.begin(), first, is_stem) >= 3 * (first - rows.begin()) &&
           std::any_of(end, second, [&](const InkRow &row) { return row.ink == 0 || is_stem(row); });
}

// The models know none, and see a plus, a 4 or a pound sign, often without a space beside it. A small t on a dark scan has its
// shape, and a pound sign too, but as high as figures and narrower.
void mark_plus_minus(std::vector<PlacedLetter> &line)
{
    constexpr float LOW = 0.92f, BROAD = 0.9f, SPACE = 0.4f; // of the next figure; of its own height
    const auto may_be = [&](size_t i) {
        const Box &box = line[i].box;
        return is_any_of(line[i], U"+=") || (is_any_of(line[i], U"4A\u00A3") && i + 1 < line.size() &&
                                             (float(box.height()) < LOW * float(line[i + 1].box.height()) ||
                                              float(box.width()) > BROAD * float(box.height())));
    };
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        if (!may_be(i) || !is_plus_minus(letter))
            continue;
        letter.character.code = U'\u00B1';
        const float space = SPACE * float(letter.box.height());
        if (i > 0 && float(gap(line[i - 1], letter)) > space)
            letter.character.startsWord = true;
        if (i + 1 < line.size() && letter.character.startsWord && float(gap(letter, line[i + 1])) > space)
            line[i + 1].character.startsWord = true;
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
        const int lower = bar.box.top - top; // capitals may be lower than an l
        if (bar.character.code != U'|' || std::clamp(lower, -tolerance, 2 * tolerance) != lower ||
            std::abs(bar.box.bottom - bottom) > tolerance)
            continue;
        const bool afterSmall = !bar.character.startsWord && i > 0 && line[i - 1].character.code >= U'a';
        bar.character.code = afterSmall ? U'l' : U'I';
    }
}

// "\u201CI am", and the "LISP" of a name: the models know neither, and see an l. One capital behind it tells nothing: GaAlAs.
void read_lone_capitals(std::vector<PlacedLetter> &line)
{
    const auto is_capital = [](const PlacedLetter &letter) { return ChrIsUpper(U2I(char16_t(letter.character.code))); };
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const PlacedLetter &last = line[i - 1], &next = line[i + 1];
        if (line[i].character.code != U'l' || line[i].character.startsWord)
            continue;
        const bool isQuoted = is_quotation_mark(last.character.code) && last.character.startsWord &&
                              (next.character.startsWord || is_quotation_mark(next.character.code));
        const bool isInside = is_capital(last) && is_capital(next) && !next.character.startsWord &&
                              i + 2 < line.size() && is_capital(line[i + 2]) && !line[i + 2].character.startsWord;
        if (isQuoted || isInside)
            line[i].character.code = U'I';
    }
}

// Its foot is as broad as its head; that of a T is narrower.
bool has_foot_of_capital_i(const PlacedLetter &letter)
{
    constexpr float EVEN = 0.12f, WIDEST = 0.65f; // of the foot; of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const size_t serif = std::max<size_t>(1, rows.size() / 6);
    const auto widest = [&](std::span<const InkRow> part) {
        int width = 0;
        for (const InkRow &row : part)
            width = std::max(width, row.width());
        return float(width);
    };
    const float head = widest(std::span(rows).first(serif)), foot = widest(std::span(rows).last(serif));
    return std::abs(head - foot) <= EVEN * foot && float(letter.box.width()) <= WIDEST * float(rows.size());
}

// "\u201CI have" and "\u201CIt is" come out as "\u201CT have" and "\u201CTt is".
void read_first_capitals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view BEHIND = U"tnfs"; // It, In, If, Is
    for (size_t i = 0; i < line.size(); ++i) {
        const bool isFirst = i == 0 || line[i].character.startsWord ||
                             (is_quotation_mark(line[i - 1].character.code) && line[i - 1].character.startsWord);
        const bool mayBeWord =
            i + 1 == line.size() || line[i + 1].character.startsWord || is_any_of(line[i + 1], BEHIND);
        if (is_any_of(line[i], U"T") && isFirst && mayBeWord && has_foot_of_capital_i(line[i]))
            line[i].character.code = U'I';
    }
}

// Without a dot an i is none.
bool is_upright_stroke(const PlacedLetter &letter)
{
    const char32_t code = letter.character.code;
    return code == U'l' || code == U'1' || code == U'|' ||
           (code == U'i' && int(letter.ink.size()) >= letter.box.height());
}

bool is_vowel(const PlacedLetter &letter)
{
    return std::u32string_view(U"aeouyAEIOUY").find(letter.character.code) != std::u32string_view::npos;
}

// Whether the word that a letter belongs to has another vowel than i.
bool has_vowel(const std::vector<PlacedLetter> &line, size_t letter)
{
    size_t first = letter, end = letter + 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    while (end < line.size() && !line[end].character.startsWord)
        ++end;
    return std::any_of(line.begin() + ptrdiff_t(first), line.begin() + ptrdiff_t(end), is_vowel);
}

bool is_unbroken(const PlacedLetter &letter)
{
    return std::ranges::none_of(rows_of(letter), [](const InkRow &row) { return row.ink == 0; });
}

// The abbreviations "mln" and "dlrs" come out as "min" and "dirs", and "Intangible" as "intangible". In print of that size the dot
// of an i stands apart, or swells the stroke where it touches it. What was cut out of a larger piece of ink tells nothing.
void read_even_strokes(std::vector<PlacedLetter> &line)
{
    constexpr int LARGE = 22;     // pixels
    constexpr float TALL = 0.85f; // of the line's tall letters
    const float tall = tall_height(line);
    for (size_t i = 0; i < line.size(); ++i) {
        PlacedLetter &letter = line[i];
        const int height = letter.box.height();
        const bool isCut = (i > 0 && line[i - 1].box.right == letter.box.left) ||
                           (i + 1 < line.size() && line[i + 1].box.left == letter.box.right);
        const bool isFirst =
            (i == 0 || letter.character.startsWord) && i + 1 < line.size() && !line[i + 1].character.startsWord;
        if (letter.character.code != U'i' || height < LARGE || float(height) < TALL * tall || isCut)
            continue;
        const bool hasVowel = has_vowel(line, i);
        const auto is_joined = [&](const PlacedLetter &other) { // with its dot, as in a blurred picture
            return &other != &letter && other.character.code == U'i' && is_unbroken(other);
        };
        if (hasVowel && (!isFirst || std::ranges::any_of(line, is_joined)))
            continue;
        const std::vector<int> widths = widths_of_rows(letter);
        const auto [least, most] = std::minmax_element(widths.begin() + height / 7, widths.end() - height / 7);
        if (*least > 0 && *most - *least <= 1)
            letter.character.code = hasVowel ? U'I' : U'l';
    }
}

// A stroke with a dot above it. Specks over an l make it higher than the line's other letters.
bool has_dot(const PlacedLetter &letter, float tall)
{
    constexpr float HIGHEST = 1.1f, DOT = 0.3f, APART = 0.25f,
                    WIDEST = 0.5f; // of the line's tall letters; of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const auto hasInk = [](const InkRow &row) { return row.ink > 0; };
    const auto dot = std::ranges::find_if_not(rows, hasInk), stem = std::find_if(dot, rows.end(), hasInk);
    const float height = float(rows.size());
    const auto widest =
        std::max_element(rows.begin(), dot, [](const InkRow &a, const InkRow &b) { return a.width() < b.width(); });
    return stem != rows.end() && height <= HIGHEST * tall && float(dot - rows.begin()) <= DOT * height &&
           float(stem - dot) <= APART * height && widest->width() > 1 && float(widest->width()) <= WIDEST * height;
}

// Page numbers like "vii" and "iii" come out as "Vil" and "111": the models know few words of strokes. Beside an i, whose dot
// is as high as a capital, a small v or x is told by its size.
void read_small_numerals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view STROKES = U"l1I|", LARGE = U"VX", SMALL = U"vx";
    constexpr float LOW = 0.85f; // of an i
    const float tall = tall_height(line);
    const auto is_part = [&](const PlacedLetter &letter) {
        const char32_t code = letter.character.code;
        return code == U'i' || STROKES.find(code) != STROKES.npos || LARGE.find(code) != LARGE.npos ||
               SMALL.find(code) != SMALL.npos;
    };
    for (size_t first = 0, end; first < line.size(); first = end) {
        for (end = first + 1; end < line.size() && !line[end].character.startsWord;)
            ++end;
        const std::span<PlacedLetter> word(line.data() + first, end - first);
        if (!std::ranges::all_of(word, is_part))
            continue;
        int dotted = 0; // height of an i
        for (PlacedLetter &letter : word)
            if (letter.character.code == U'i' ||
                (STROKES.find(letter.character.code) != STROKES.npos && has_dot(letter, tall))) {
                letter.character.code = U'i';
                dotted = std::max(dotted, letter.box.height());
            }
        for (PlacedLetter &letter : word)
            if (const size_t place = LARGE.find(letter.character.code);
                place != LARGE.npos && float(letter.box.height()) < LOW * float(dotted))
                letter.character.code = SMALL[place];
    }
}

// A 1 has a flag on the left of its top; an I has none, or serifs on both sides. Its length, in heights of the letter.
float flag_of(const PlacedLetter &letter)
{
    const std::vector<InkRow> rows = rows_of(letter);
    const InkRow &middle = row_at(rows, 0.6f);
    int left = middle.left, right = middle.right;
    for (size_t i = 0; i < rows.size() / 3; ++i) {
        left = std::min(left, rows[i].left);
        right = std::max(right, rows[i].right);
    }
    return right - middle.right <= 1 ? float(middle.left - left) / float(letter.box.height()) : 0;
}

bool has_flag(const PlacedLetter &letter) { return flag_of(letter) > 0.08f; }

// An I has them on both sides of its top, an l on the left at most.
bool has_serifs(const PlacedLetter &letter)
{
    constexpr float SERIF = 0.05f; // heights of the letter
    const std::vector<InkRow> rows = rows_of(letter);
    return float(row_at(rows, 0.05f).right - row_at(rows, 0.5f).right) > SERIF * float(rows.size());
}

// Dark or coarse scans join them with their strokes.
bool dots_stand_apart(const std::vector<PlacedLetter> &line)
{
    constexpr int SEVERAL = 2;
    int apart = 0, joined = 0;
    for (const PlacedLetter &letter : line)
        if (letter.character.code == U'i')
            ++(is_unbroken(letter) ? joined : apart);
    return apart >= SEVERAL && apart >= joined;
}

// In names like BinaryInputError an I comes out as an l or an i; no word has these letters behind an l. An i that lost its dot, as
// in "find", is lower; in "points" it may be as high.
void read_inner_capitals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view BEHIND = U"ptfdsv";
    constexpr float TALL = 0.85f; // of the line's tall letters
    const float tall = tall_height(line);
    const auto is_capital = [&](const PlacedLetter &letter) {
        const std::vector<InkRow> rows = rows_of(letter);
        return float(rows.size()) > TALL * tall && 3 * size_t(row_at(rows, 0.7f).width()) < rows.size() &&
               is_unbroken(letter);
    };
    const bool areApart = dots_stand_apart(line);
    for (size_t i = 1; i + 2 < line.size(); ++i) {
        char32_t &code = line[i].character.code;
        const auto goes_on = [&](size_t j) { return !line[j].character.startsWord; };
        if (((code == U'l' && !has_flag(line[i])) ||
             (code == U'i' && !line[i].character.known && areApart && is_capital(line[i]))) &&
            is_small(line[i - 1].character.code) && goes_on(i) && goes_on(i + 1) && goes_on(i + 2) &&
            line[i + 1].character.code == U'n' && BEHIND.find(line[i + 2].character.code) != BEHIND.npos)
            code = U'I';
    }
}

// "Part Ill": where a font has no serifs, I and l are one stroke. A sentence may well begin with "Ill".
bool is_third(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    constexpr std::u32string_view BEFORE_SENTENCE = U".!?:\u201C\"";
    const Box &one = line[first].box;
    return end - first == 3 && first > 0 &&
           BEFORE_SENTENCE.find(line[first - 1].character.code) == BEFORE_SENTENCE.npos &&
           line[first].character.code == U'I' &&
           std::all_of(line.begin() + long(first), line.begin() + long(end), [&](const PlacedLetter &letter) {
               return std::abs(letter.box.width() - one.width()) <= 1 &&
                      std::abs(letter.box.height() - one.height()) <= 1;
           });
}

// The models know few numerals, and read "Vill" and "XIl". "X11" is none.
void read_numerals(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view NUMERALS = U"IVXLCDM";
    for (size_t first = 0, last; first < line.size(); first = last) {
        size_t end = first;
        bool told = false; // V and X are in few other words
        for (; end < line.size() && (end == first || !line[end].character.startsWord); ++end) {
            const char32_t code = line[end].character.code;
            if (NUMERALS.find(code) == NUMERALS.npos && !is_upright_stroke(line[end]))
                break;
            told |= code == U'V' || code == U'X';
        }
        for (last = std::max(end, first + 1); last < line.size() && !line[last].character.startsWord;)
            ++last;
        const bool isWhole = end == last || !ChrIsAlNum(U2I(char16_t(line[end].character.code)));
        told |= is_third(line, first, end);
        const bool isCode = end - first > 2 && std::all_of(line.begin() + long(first) + 1, line.begin() + long(end),
                                                           [](const PlacedLetter &l) { return is_any_of(l, U"1"); });
        for (size_t i = first; i < end && told && isWhole && !isCode; ++i)
            if (is_upright_stroke(line[i]))
                line[i].character.code = U'I';
    }
}

// "Award1" and "nisl" come out as "Award]" and "nis]". What no [ opens, and has a foot on its right, is a 1 or an l.
void read_unopened_brackets(std::vector<PlacedLetter> &line)
{
    constexpr float FOOT = 0.06f, FLAG = 0.15f; // heights of the letter
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &bracket = line[i];
        if (bracket.character.code == U'[')
            return;
        if (bracket.character.code != U']' || bracket.character.startsWord ||
            !ChrIsAlNum(U2I(char16_t(line[i - 1].character.code))))
            continue;
        const std::vector<InkRow> rows = rows_of(bracket);
        const int foot = std::max(row_at(rows, 0.92f).right, rows.back().right);
        if (float(foot - row_at(rows, 0.5f).right) > FOOT * float(bracket.box.height()))
            bracket.character.code = flag_of(bracket) > FLAG ? U'1' : U'l';
    }
}

// The 1 of "KR17" and "X11" comes out as an I. Of 2,200 letters I none had such a flag, but on a copy a speck may look like one:
// it tells only in words that have a figure, too, or nothing but flags behind a capital.
void read_flags_as_ones(std::vector<PlacedLetter> &line)
{
    constexpr float LONG = 0.14f;
    const auto may_be_one = [](const PlacedLetter &letter) {
        return is_any_of(letter, U"I") && flag_of(letter) > LONG;
    };
    const auto is_sign = [](const PlacedLetter &letter) { return !ChrIsAlNum(U2I(char16_t(letter.character.code))); };
    for (auto first = line.begin(), end = first; first != line.end(); first = end) {
        end = std::find_if(first + 1, line.end(),
                           [&](const PlacedLetter &l) { return l.character.startsWord || is_sign(l); });
        const bool hasCapital = ChrIsUpper(U2I(char16_t(first->character.code))) && !is_any_of(*first, U"I");
        const bool isCode = end - first > 1 && std::all_of(first + hasCapital, end, may_be_one);
        for (auto letter = first; letter != end && (isCode || std::any_of(first, end, is_figure)); ++letter)
            if (may_be_one(*letter))
                letter->character.code = U'1';
    }
}

// "CR03B" and "0x0F" come out with the letter O. Of 1,600 such letters none that stood beside a figure was narrower than 0.87
// of its height; a typewriter's are, and a short line may be typewritten.
void read_narrow_letters_as_zeros(std::vector<PlacedLetter> &line)
{
    constexpr float NARROW = 0.76f, NARROW_EVERYWHERE = 0.7f; // of its height
    constexpr std::u32string_view HEXADECIMAL = U"0123456789ABCDEFO";
    const std::optional<float> pitch = pitch_of(line);
    if (pitch > 0.0f)
        return;
    const auto is_zero = [&](size_t i) {
        const bool goesOn = i + 1 < line.size() && !line[i + 1].character.startsWord;
        const bool begins = i == 0 || line[i].character.startsWord;
        const bool isPrefix = begins && goesOn && line[i + 1].character.code == U'x' && i + 2 < line.size() &&
                              HEXADECIMAL.find(line[i + 2].character.code) != HEXADECIMAL.npos;
        const bool isPrefixed = i > 1 && line[i - 1].character.code == U'x' && line[i - 2].character.code == U'0';
        return isPrefix || isPrefixed || (goesOn && is_figure(line[i + 1])) || (!begins && is_figure(line[i - 1]));
    };
    const auto read = [&](size_t i) {
        const Box &box = line[i].box;
        if (line[i].character.code == U'O' && is_zero(i) &&
            float(box.width()) < (pitch ? NARROW : NARROW_EVERYWHERE) * float(box.height()))
            line[i].character.code = U'0';
    };
    for (size_t i = 0; i < line.size(); ++i)
        read(i);
    for (size_t i = line.size(); i-- > 0;) // in "HCD001E" the second tells the first
        read(i);
}

// "1st" and "11pm" come out as "Ist" and "llpm", while "list" is a word, and "ist" a German one. Nothing else ends with pm behind
// strokes.
bool is_counted(const std::vector<PlacedLetter> &line, size_t first, size_t end)
{
    const std::span<const PlacedLetter> strokes(line.data() + first, end - first - 2);
    const char32_t ending[] = {line[end - 2].character.code, line[end - 1].character.code};
    const std::u32string_view read(ending, 2);
    const auto is_stroke = [](const PlacedLetter &letter) {
        const bool isWord = letter.character.code == U'i' && letter.character.known;
        return letter.character.code == U'I' || (is_upright_stroke(letter) && !isWord);
    };
    return strokes.size() <= (read == U"st" ? 1 : 2) && std::ranges::all_of(strokes, is_stroke) &&
           (read == U"pm" ||
            ((read == U"st" || read == U"th" || read == U"am") && std::ranges::any_of(strokes, has_flag)));
}

// "O1395": two figures and more make a number of what looks like one. A last l is a litre, and a plain stroke at either end may
// belong to a frame.
bool is_number(std::span<const PlacedLetter> word)
{
    const auto may_be_figure = [&](const PlacedLetter &letter) {
        const char32_t code = letter.character.code;
        const bool isInside = &letter != &word.front() && &letter != &word.back();
        return is_figure(letter) || code == U'O' || code == U'o' ||
               ((code == U'I' || code == U'l') && (isInside || has_flag(letter)));
    };
    return std::ranges::all_of(word, may_be_figure) && std::ranges::count_if(word, is_figure) >= 2 &&
           word.back().character.code != U'l';
}

// "12 \u00B1 25" comes out as "I2 \u00B1 25" where an I and a 1 look alike: there are numbers on both sides.
void read_numbers_beside_plus_minus(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view LETTERS = U"IlOo", FIGURES = U"1100";
    const auto may_be_figure = [&](size_t i) { return is_figure(line[i]) || is_any_of(line[i], LETTERS); };
    for (size_t sign = 1; sign < line.size(); ++sign) {
        if (!is_any_of(line[sign], U"\u00B1"))
            continue;
        size_t first = sign;
        while (first > 0 && may_be_figure(first - 1) && (first == sign || !line[first].character.startsWord))
            --first;
        if (first == sign || !line[first].character.startsWord ||
            std::none_of(line.begin() + long(first), line.begin() + long(sign), is_figure))
            continue;
        for (size_t i = first; i < sign; ++i)
            if (const size_t letter = LETTERS.find(line[i].character.code); letter != LETTERS.npos)
                line[i].character.code = FIGURES[letter];
    }
}

void read_figures_in_words(std::vector<PlacedLetter> &line)
{
    const auto is_part = [&](size_t i) {
        return ChrIsAlNum(U2I(char16_t(line[i].character.code))) || line[i].character.code == U'|';
    };
    for (size_t first = 0, end; first < line.size(); first = std::max(end, first + 1)) {
        for (end = first; end < line.size() && is_part(end) && (end == first || !line[end].character.startsWord);)
            ++end;
        if (end - first < 3)
            continue;
        const size_t figures = is_number({line.data() + first, end - first}) ? end - first
                               : is_counted(line, first, end)                ? end - first - 2
                                                                             : 0;
        for (size_t i = first; i < first + figures; ++i)
            if (!is_figure(line[i]))
                line[i].character.code = line[i].character.code == U'O' || line[i].character.code == U'o' ? U'0' : U'1';
    }
}

// Whether a digit's neighbour is as far away as a space, and three times as far as its other one, if there is one.
bool stands_apart(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SPACE = 0.37f, CLEAR_SPACE = 0.45f; // heights of a digit
    const float space = float(gap(line[i - 1], line[i])) / float(line[i - 1].box.height());
    return i > 1 ? space > SPACE && gap(line[i - 1], line[i]) >= 3 * std::max(1, gap(line[i - 2], line[i - 1]))
                 : space > CLEAR_SPACE;
}

// As an l does above old figures: 0, 1 and 2 are as low as an x, 6 and 8 are not, and the others hang below the line.
bool rises_above(const PlacedLetter &stroke, const PlacedLetter &digit)
{
    constexpr float HIGHER = 0.15f, LOWER = 0.1f, LONGER = 1.25f; // heights of the digit
    constexpr float LONGEST = 2;                                  // a frame's bars are longer
    const float height = float(digit.box.height()), length = float(stroke.box.height());
    const bool hangs = float(digit.box.bottom - stroke.box.bottom) > LOWER * height;
    return float(digit.box.top - stroke.box.top) > HIGHER * height && length < LONGEST * height &&
           (is_any_of(digit, U"012") ? length > LONGER * height
                                     : !is_any_of(digit, U"68") && hangs && length > 0.9f * height);
}

// "0.5 l" of a menu or "Milk 2 l" of a receipt: the models know no unit there, and see a bar, an I or a 1, or "0.51". An l with
// serifs has a flag like a 1, but may be higher than the figures; close behind a decimal number no 1 would stand.
void read_litres(std::vector<PlacedLetter> &line)
{
    constexpr int MOST_DIGITS = 2; // of a whole number
    constexpr float CLOSE = 0.6f;  // heights of a digit
    const auto ends_word = [&](size_t i) { return i + 1 == line.size() || line[i + 1].character.startsWord; };
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &stroke = line[i];
        const bool isLast = i + 1 == line.size() || !is_figure(line[i + 1]);
        const bool rises = isLast && rises_above(stroke, line[i - 1]);
        const bool isApart = stroke.character.startsWord || stands_apart(line, i), isBar = is_any_of(stroke, U"|");
        if (!(isApart || rises || isBar) || !ends_word(i) || !is_figure(line[i - 1]) ||
            !(is_upright_stroke(stroke) || (stroke.character.code == U'I' && !has_serifs(stroke))))
            continue;
        const Box &digit = line[i - 1].box;
        const int tolerance = std::max(1, digit.height() / 12); // bars reach lower
        size_t first = i - 1;
        while (first > 0 && !line[first].character.startsWord)
            --first;
        const std::span<const PlacedLetter> number(line.data() + first, i - first);
        const auto isPoint = [](const PlacedLetter &letter) {
            return letter.character.code == U'.' || letter.character.code == U',';
        };
        const auto points = std::ranges::count_if(number, isPoint), digits = std::ranges::count_if(number, is_figure);
        const bool isNoOne =
            !has_flag(stroke) || stroke.character.code == U'I' || stroke.box.top < digit.top - tolerance;
        const bool isDecimal = points == 1 && float(gap(line[i - 1], stroke)) < CLOSE * float(digit.height());
        if (points + digits != std::ssize(number) || !(points == 1 || digits <= MOST_DIGITS) ||
            !(isDecimal || ((isApart || isBar) && isNoOne) || rises) || stroke.box.bottom > digit.bottom + tolerance ||
            (!rises && stroke.box.bottom < digit.bottom - tolerance) || stroke.box.top > digit.top + tolerance ||
            (!isApart && isBar && stroke.box.top < digit.top - 2 * tolerance))
            continue;
        stroke.character.code = U'l';
        stroke.character.startsWord = true;
    }
}

// The strokes of a multiplication sign end in corners, those of an x flat or in serifs.
bool ends_in_corners(const PlacedLetter &letter)
{
    constexpr float CORNER = 0.6f; // of the ink between end and middle
    const std::vector<InkRow> rows = rows_of(letter);
    return float(rows.front().ink + rows.back().ink) <
           CORNER * float(row_at(rows, 0.25f).ink + row_at(rows, 0.74f).ink);
}

// Narrow in the middle, and open above and below.
bool is_cross(const PlacedLetter &letter)
{
    constexpr float WAIST = 0.45f, WIDE = 0.65f, OPEN = 0.2f; // of its width
    const std::vector<InkRow> rows = rows_of(letter);
    const float width = float(letter.box.width());
    const auto is_open = [&](float at) {
        const InkRow &row = row_at(rows, at);
        return float(row.width()) > WIDE * width && float(row.width() - row.ink) > OPEN * width;
    };
    return float(row_at(rows, 0.5f).width()) < WAIST * width && is_open(0.12f) && is_open(0.88f);
}

// Between two numbers; raised, or smaller than an x, or with other ends. "0x80" is one number.
void read_times(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"X*\u00AB";
    constexpr float RAISED = 0.08f, SMALL = 0.55f, LOW = 0.8f; // heights of a digit
    const float tall = tall_height(line);                      // old figures are lower
    const auto is_prefix = [&](size_t i) {
        return is_any_of(line[i - 1], U"0") && (i == 1 || line[i - 1].character.startsWord) &&
               !line[i].character.startsWord && !line[i + 1].character.startsWord;
    };
    for (size_t i = 1; i + 1 < line.size(); ++i)
        if (MISTAKEN.find(line[i].character.code) != MISTAKEN.npos && is_figure(line[i - 1]) &&
            is_figure(line[i + 1]) && float(line[i].box.height()) < LOW * tall && is_cross(line[i]))
            line[i].character.code = U'\u00D7';
    for (size_t i = 1; i + 1 < line.size(); ++i)
        if (line[i].character.code == U'x' && is_figure(line[i - 1]) && is_figure(line[i + 1]) && !is_prefix(i)) {
            const Box &before = line[i - 1].box, &after = line[i + 1].box;
            const float height = float(std::min(before.height(), after.height()));
            if (float(std::min(before.bottom, after.bottom) - line[i].box.bottom) > RAISED * height ||
                float(line[i].box.height()) < SMALL * height || ends_in_corners(line[i]))
                line[i].character.code = U'\u00D7';
        }
}

// The point of "7.50" whose figures reach below the line, and the dot between two words, come out as hyphens: those are longer
// than a quarter of the figures' height.
void read_short_hyphens_as_points(std::vector<PlacedLetter> &line)
{
    constexpr float SHORT = 0.24f, ABOVE_FOOT = 0.35f; // heights of a digit
    for (size_t i = 1; i + 1 < line.size(); ++i) {
        const Box &before = line[i - 1].box, &after = line[i + 1].box, &point = line[i].box;
        const float height = float(std::max(before.height(), after.height()));
        if (line[i].character.code == U'-' && is_figure(line[i - 1]) && is_figure(line[i + 1]) &&
            float(std::max(point.width(), point.height())) < SHORT * height &&
            float(std::max(before.bottom, after.bottom) - point.bottom) < ABOVE_FOOT * height)
            line[i].character.code = U'.';
    }
}

// The two strokes of a ^ fall away from its tip; those of a quotation mark stand side by side, and a star is as high as wide.
void read_carets(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"*\"\u201C\u201D";
    constexpr float FLAT = 0.65f, TIP = 0.4f, MIDDLE = 0.7f, FOOT = 0.85f, STROKES = 0.65f; // of its width
    for (PlacedLetter &letter : line) {
        const float width = float(letter.box.width());
        if (MISTAKEN.find(letter.character.code) == MISTAKEN.npos || float(letter.box.height()) > FLAT * width)
            continue;
        const std::vector<InkRow> rows = rows_of(letter);
        const InkRow &foot = row_at(rows, 0.8f);
        if (float(rows.front().width()) < TIP * width && float(row_at(rows, 0.4f).width()) <= MIDDLE * width &&
            float(foot.width()) > FOOT * width && float(foot.ink) < STROKES * width)
            letter.character.code = U'^';
    }
}

// A dollar's stroke ends above and below it, where a pound sign has its broad foot.
void read_pounds(std::vector<PlacedLetter> &line)
{
    constexpr float BROAD = 0.7f; // of its width
    for (PlacedLetter &letter : line)
        if (letter.character.code == U'$' &&
            float(row_at(rows_of(letter), 0.96f).ink) > BROAD * float(letter.box.width()))
            letter.character.code = U'\u00A3';
}

// It ends above and below in its stroke, where an S, a 9 and others are round. Figures may be higher than capitals, too.
bool is_dollar(const PlacedLetter &letter, const PlacedLetter &capital, const PlacedLetter &figure)
{
    constexpr float HIGHER = 1.1f, SLIGHTLY = 1.03f, STROKE = 0.4f; // than the capital; of its width
    const std::vector<InkRow> rows = rows_of(letter);
    const int height = std::max(capital.box.height(), figure.box.height());
    const float higher = float(letter.box.height()) / float(height), width = float(letter.box.width());
    const bool hasEnds = letter.box.top < capital.box.top && letter.box.bottom > capital.box.bottom &&
                         float(rows[1].width()) < STROKE * width &&
                         float(rows[rows.size() - 2].width()) < STROKE * width; // the very ends of an S are narrow, too
    return is_any_of(letter, U"S") ? higher > HIGHER || (higher > SLIGHTLY && hasEnds) : higher > HIGHER && hasEnds;
}

// "US$ 5" comes out as "USS 5", and "C$7" as "C97".
void read_dollars(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"S9358os";
    constexpr size_t MOST = 2; // letters of a country
    const auto is_capital = [&](size_t i) { return ChrIsUpper(U2I(char16_t(line[i].character.code))); };
    for (size_t first = 0; first + 2 < line.size(); ++first) {
        if (first > 0 && !line[first].character.startsWord)
            continue;
        for (size_t i = first + 1; i + 1 < line.size() && i - first <= MOST && !line[i].character.startsWord; ++i)
            if (is_capital(i - 1) && is_figure(line[i + 1]) && is_any_of(line[i], MISTAKEN) &&
                is_dollar(line[i], line[i - 1], line[i + 1])) {
                line[i].character.code = U'$';
                break;
            }
    }
}

// The white around a point inside a letter, as far as ink encloses it; empty when it is open.
Box enclosed_white(const PlacedLetter &letter, int x, int y)
{
    const Box &box = letter.box;
    const int width = box.width(), height = box.height();
    std::vector<bool> seen(size_t(width * height));
    for (const Run &run : letter.ink)
        for (int i = run.left - box.left; i < run.right - box.left; ++i)
            seen[size_t((run.y - box.top) * width + i)] = true;
    Box white;
    for (std::vector<std::pair<int, int>> next = {{x, y}}; !next.empty();) {
        std::tie(x, y) = next.back();
        next.pop_back();
        if (x < 0 || y < 0 || x == width || y == height)
            return {};
        if (seen[size_t(y * width + x)])
            continue;
        seen[size_t(y * width + x)] = true;
        white.add({x, y, x + 1, y + 1});
        next.insert(next.end(), {{x - 1, y}, {x + 1, y}, {x, y - 1}, {x, y + 1}});
    }
    return white;
}

// It has a ring at half its height, where an 8, a dollar and the others are closed or open.
bool is_paragraph_sign(const PlacedLetter &letter)
{
    constexpr float LOWEST = 0.1f, HIGHEST = 0.65f, CENTRED = 0.12f; // heights of the letter: the white of the ring
    const int height = letter.box.height(), y = height / 2;
    int end = 0, x = 0, widest = 0; // of the white between strokes
    for (const Run &run : letter.ink)
        if (run.y - letter.box.top == y) {
            if (const int white = run.left - letter.box.left - end; end && white > widest) {
                widest = white;
                x = end + white / 2;
            }
            end = run.right - letter.box.left;
        }
    const Box ring = widest ? enclosed_white(letter, x, y) : Box{};
    return float(ring.height()) > LOWEST * float(height) && float(ring.height()) < HIGHEST * float(height) &&
           std::abs(float(ring.top + ring.bottom - height)) < 2 * CENTRED * float(height);
}

// One or two before a number, and higher than its figures. The German model and others know none, and on a line with nothing
// but "\u00A7 1" they see no space either.
void read_paragraph_signs(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view MISTAKEN = U"8$\u00A335&\u00A7";
    constexpr float HIGHER = 1.03f, FAR_HIGHER = 1.1f, SPACE = 0.15f; // in heights of a figure
    const auto begins_word = [&](size_t i) { return i == 0 || line[i].character.startsWord; };
    for (size_t number = 1; number < line.size(); ++number) {
        if (!is_figure(line[number]))
            continue;
        const bool isApart = begins_word(number);
        const float height = float(line[number].box.height());
        if (!isApart && float(gap(line[number - 1], line[number])) < SPACE * height)
            continue;
        const size_t first = begins_word(number - 1) ? number - 1 : number - std::min<size_t>(number, 2);
        const std::span<PlacedLetter> signs(line.data() + first, number - first);
        const auto isSign = [&](const PlacedLetter &letter) {
            return MISTAKEN.find(letter.character.code) != MISTAKEN.npos &&
                   float(letter.box.height()) > (isApart ? HIGHER : FAR_HIGHER) * height && is_paragraph_sign(letter);
        };
        if (!begins_word(first) || !std::ranges::all_of(signs, isSign))
            continue;
        for (PlacedLetter &sign : signs)
            sign.character.code = U'\u00A7';
        line[number].character.startsWord = true;
    }
}

// "*S" and "5.50" come out as "*\u00A7" and "\u00A7.50": without its ring, and no higher than the letters around it. What stands at
// a figure may be a dollar.
void read_false_paragraph_signs(std::vector<PlacedLetter> &line)
{
    constexpr float LOWEST = 0.85f, HIGHEST = 1.08f; // heights of a tall letter
    const float tall = tall_height(line);
    const auto goes_on = [&](size_t i) { return i < line.size() && !line[i].character.startsWord; };
    for (size_t i = 0; i < line.size(); ++i) {
        const float height = float(line[i].box.height());
        if (!is_any_of(line[i], U"\u00A7") || height < LOWEST * tall || height > HIGHEST * tall ||
            is_paragraph_sign(line[i]))
            continue;
        if (!goes_on(i + 1))
            line[i].character.code = U'S';
        else if (is_any_of(line[i + 1], U".,") && goes_on(i + 2) && is_figure(line[i + 2]))
            line[i].character.code = U'5';
    }
}

// In 98 of a hundred fonts a hyphen is at most 0.51 of a capital's height long, a longer dash 0.5 to 0.86, and the longest 0.9
// and more. A typewriter has one for all. What stands in or behind a small word was read as a hyphen for a reason.
void tell_dashes(std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view TALL = U"ABCDEFGHIJKLMNOPRSTUVWXYZ0123456789bdhkl";
    constexpr float LONG = 0.52f, LONGEST = 0.93f;
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        if (TALL.find(letter.character.code) != TALL.npos)
            heights.push_back(letter.box.height());
    const std::optional<float> pitch = pitch_of(line);
    if (heights.empty() || pitch > 0.0f)
        return;
    const float tall = float(median(heights));
    const auto ends_small = [&](size_t i) {
        return !line[i].character.startsWord && i > 0 && ChrIsLower(U2I(char16_t(line[i - 1].character.code))) &&
               (i + 1 == line.size() || ChrIsLower(U2I(char16_t(line[i + 1].character.code))));
    };
    for (size_t i = 0; i < line.size(); ++i) {
        char32_t &code = line[i].character.code;
        if (!is_dash(line[i]) || (code == U'-' && (!pitch || ends_small(i))))
            continue;
        const float length = float(line[i].box.width()) / tall;
        code = length < LONG ? U'-' : length < LONGEST ? U'\u2013' : U'\u2014';
    }
}

// How much lower the right half of a stroke is than the left one, against its height: a tilde rises first and falls then.
float wave_of(const PlacedLetter &letter)
{
    constexpr float FIRST = 0.1f, LAST = 0.4f; // of its width, from both ends
    float sums[2] = {}, counts[2] = {};
    for (const Run &run : letter.ink)
        for (int x = run.left; x < run.right; ++x) {
            const float at = (float(x - letter.box.left) + 0.5f) / float(letter.box.width());
            const bool isRight = at > 0.5f;
            const float fromEnd = isRight ? 1 - at : at;
            if (fromEnd > FIRST && fromEnd < LAST) {
                sums[isRight] += float(run.y - letter.box.top);
                ++counts[isRight];
            }
        }
    return counts[0] > 0 && counts[1] > 0 ? (sums[1] / counts[1] - sums[0] / counts[0]) / float(letter.box.height())
                                          : 1;
}

// "-0.45" comes out as "~0.45", "=0.45" or "#0.45". None of these signs is a flat bar.
void read_flat_bars_as_dashes(std::vector<PlacedLetter> &line)
{
    constexpr float STRAIGHT = 0.16f, FLAT = 0.3f; // of its height; of its width
    for (PlacedLetter &letter : line)
        if (is_any_of(letter, U"~=*+#\u201C") && float(letter.box.height()) < FLAT * float(letter.box.width()) &&
            std::abs(wave_of(letter)) < STRAIGHT)
            letter.character.code = U'-';
}

} // namespace

void correct_signs(std::vector<PlacedLetter> &line, std::string_view allowed)
{
    if (allowed.empty() || allowed.find("\u2022") != allowed.npos)
        mark_bullets(line);
    if (allowed.empty() || allowed.find('-') != allowed.npos)
        read_flat_bars_as_dashes(line);
    join_quotation_marks(line);
    if (allowed.empty() || allowed.find("\u201E") != allowed.npos)
        read_low_quotation_marks(line);
    if (allowed.empty() || allowed.find('.') != allowed.npos)
        read_short_hyphens_as_points(line);
    if (allowed.empty() || allowed.find('^') != allowed.npos)
        read_carets(line);
    if (allowed.empty() || allowed.find('c') != allowed.npos)
        read_open_letters(line);
    if (allowed.empty() || allowed.find("\u00A3") != allowed.npos)
        read_pounds(line);
    if (allowed.empty() || allowed.find('$') != allowed.npos)
        read_dollars(line);
    if (allowed.empty() || allowed.find("\u00A7") != allowed.npos)
        read_paragraph_signs(line);
    if (allowed.empty() || (allowed.find('S') != allowed.npos && allowed.find('5') != allowed.npos))
        read_false_paragraph_signs(line);
    if (allowed.empty() || allowed.find("\u2013") != allowed.npos)
        tell_dashes(line);
    if (allowed.empty() || allowed.find("\u00B1") != allowed.npos)
        mark_plus_minus(line);
    if (allowed.empty() || allowed.find("\u00D7") != allowed.npos)
        read_times(line);
    if (allowed.empty() || allowed.find('l') != allowed.npos) {
        read_even_strokes(line);
        read_litres(line);
    }
    if (allowed.empty() || allowed.find('I') != allowed.npos) {
        read_bars_as_letters(line);
        read_small_numerals(line);
        read_numerals(line);
        read_inner_capitals(line);
        read_lone_capitals(line);
        read_first_capitals(line);
    }
    if (allowed.empty() || allowed.find('1') != allowed.npos) {
        read_unopened_brackets(line);
        read_flags_as_ones(line);
        read_narrow_letters_as_zeros(line);
        read_numbers_beside_plus_minus(line);
        read_figures_in_words(line);
    }
}

} // namespace reading
