// What speaks against a way to spell a word whose letters look alike, but for its print.
#pragma once

#include <string>
#include <string_view>

namespace reading {

enum class Kind { FIGURE, CAPITAL, SMALL, OTHER };
Kind kind_of(char16_t code);

inline constexpr std::u16string_view STROKES = u"1Il", RINGS = u"0O";

inline bool is_any_of(char16_t code, std::u16string_view codes) { return codes.find(code) != codes.npos; }
bool has_only(std::u16string_view text, std::u16string_view codes);
bool has(std::u16string_view text, Kind kind);
bool is_number(std::u16string_view text);
// But for its first sign: "I10", "O80.1" and "O-02", but neither "I992" nor "O.05".
bool is_code(std::u16string_view text);

struct Word {
    std::u16string text;
    bool beginsSentence = false, isBehindNumber = false, isBeforeWord = false; // in its line
    bool endsApart = false;      // its last sign, behind a figure: "51" for 5 l
    bool isInText = false;       // close to other words, and no unit, as in "mg/l"
    Kind expected = Kind::OTHER; // figures or capitals, told by the words above and below; others: nothing
    bool isCode = false;         // begins with a capital, as those above and below: "Z95.5" below "E11.9"
    bool isNumeral = false;      // "Part II", "III. Findings", or as "Vill": its strokes are an I each
};

// isListed: in a list of words.
float cost_of(const Word &word, bool isListed);
// How much less another spelling has to cost than the one that was read.
float least_gain(std::u16string_view read, std::u16string_view other);

} // namespace reading
