// Which ink belongs to which letter.
//
// The recognition library tells where a character lies only roughly. place_letters() gives every character of a
// text line its own ink: blobs are shared out from left to right, and a blob in which letters touch is cut at
// its thinnest columns. No pixel belongs to two letters, and each box is the box of its ink.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string_view>

#include "readers/reader.h"

namespace reading {

struct PlacedLetter {
    Character character;
    Box box; // tight
    std::vector<Run> ink;

    void take(const Run &run)
    {
        ink.push_back(run);
        box.add({run.left, run.y, run.right, run.y + 1});
    }
};

// What stands in a place of the line, read by itself.
using ReadPlace = std::function<std::vector<PlacedLetter>(const Box &)>;

inline bool is_any_of(const PlacedLetter &letter, std::u32string_view codes)
{
    return codes.find(letter.character.code) != codes.npos;
}
inline bool is_figure(const PlacedLetter &letter) { return is_digit(letter.character.code); }
inline bool is_dash(const PlacedLetter &letter) { return is_any_of(letter, U"-\u2013\u2014"); }
inline bool is_quotation_mark(char32_t code)
{
    return code == U'\u2018' || code == U'\u201C' || code == U'\'' || code == U'"' || code == U'\u2019' ||
           code == U'\u201D';
}
// The white between two neighbours; negative where one reaches over the other.
inline int gap(const PlacedLetter &last, const PlacedLetter &next) { return next.box.left - last.box.right; }

// ---- letter_widths.cpp ----
// Widths of the letters, in heights of a capital. They are known for common fonts, and learnt from lines that
// were placed before.
class LetterWidths {
public:
    float of(char32_t code) const;
    void learn(const std::vector<std::vector<PlacedLetter>> &lines);

private:
    std::map<char32_t, float> learned_;
};

// ---- place.cpp ----
// The line's letters in order. Characters without any ink are left out; a word then starts with its next one.
std::vector<PlacedLetter> place_letters(const CharacterLine &line, const Ink &ink, std::vector<uint32_t> blobs,
                                        const LetterWidths &widths);

// Of a line's tall letters, capitals and those with an ascender; 0 where there are none.
float tall_height(const std::vector<PlacedLetter> &line);

// ---- pieces_of_figures.cpp ----
// A mark that was not read may have gone to the figure beside it: a 4 with a point at its foot. Takes it out, and answers the figure
// as it was, which is put back when the mark is none.
struct FigureWithMark {
    size_t place;
    PlacedLetter figure;
};
std::optional<FigureWithMark> part_from_figure(std::vector<PlacedLetter> &line, const Box &mark);
// The end of a broken 2 or 4 looks like a stop or a dash beside the rest, but both together are no broader than other figures.
bool is_piece_of(const PlacedLetter &figure, const Box &mark, const std::vector<PlacedLetter> &line);

} // namespace reading
