// A 1 comes out as an I, an l or a bracket, and a 0 as an O: their shape tells, and what stands beside them.
#include <algorithm>
#include <span>

#include "chr.h"
#include "figures/figures.h"
#include "letters/strokes.h"
#include "print/ink_rows.h"
#include "spaces/spaces.h"

namespace reading {
namespace {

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

} // namespace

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
        for (size_t i = first; i + 2 < end && is_counted(line, first, end); ++i)
            line[i].character.code = U'1';
    }
}

} // namespace reading
