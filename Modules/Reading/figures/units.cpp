#include <algorithm>
#include <string_view>

#include "figures/figures.h"
#include "letters/letters.h"
#include "print/ink_rows.h"
#include "print/lifts.h"

namespace reading {
namespace {

// Also a fraction, and what one comes out as.
bool ends_number(const PlacedLetter &letter)
{
    return is_any_of(letter, U"0123456789%\u00B9\u00B2\u00B3\u00BC\u00BD\u00BE");
}

// As a z has, and no 2.
bool has_bar_above(const PlacedLetter &letter)
{
    constexpr float BAR = 0.75f; // of its width
    return float(rows_of(letter).front().width()) > BAR * float(letter.box.width());
}

// The unit is known by what stands before it and by its ink.
void put(PlacedLetter &letter, char32_t code)
{
    constexpr float SURE = 99.6f; // per cent
    letter.character.code = code;
    letter.character.others = {};
    letter.character.confidence = std::max(letter.character.confidence, SURE);
}

class Units {
public:
    explicit Units(std::vector<PlacedLetter> &line) : line_(line), tall_(tall_height(line)) {}

    void correct()
    {
        for (size_t i = 0; i < line_.size(); ++i) {
            if (i > 0 && ends_number(line_[i - 1])) {
                read_low_capital(i);
                read_pounds_and_ounces(i);
                read_pieces(i);
                read_gram(i);
            } else if (i > 1 && is_any_of(line_[i - 1], U"/")) {
                read_litre(i);
            } else if (i > 0 && is_any_of(line_[i - 1], U"\u00B5") && is_any_of(line_[i], U"89")) {
                put(line_[i], U'g');
            }
            read_one(i);
        }
    }

private:
    bool begins_word(size_t i) const { return i == 0 || line_[i].character.startsWord; }

    bool ends_word(size_t i) const
    {
        constexpr std::u32string_view ENDS = U".,;:)]!?";
        return i + 1 >= line_.size() || begins_word(i + 1) || is_any_of(line_[i + 1], ENDS);
    }

    static bool is_latin(char32_t code) { return is_small(code) || (code >= U'A' && code <= U'Z'); }

    std::u32string latin_from(size_t i) const
    {
        std::u32string name;
        for (; i < line_.size() && (name.empty() || !begins_word(i)) && is_latin(line_[i].character.code); ++i)
            name += line_[i].character.code;
        return name;
    }

    std::u32string latin_before(size_t i) const
    {
        size_t first = i;
        while (first > 0 && is_latin(line_[first - 1].character.code) && (first == i || !begins_word(first)))
            --first;
        return first < i ? latin_from(first) : std::u32string();
    }

    // Than figures; "1/8" is as high as one, and as the line's tall letters.
    bool is_low(const PlacedLetter &letter, size_t figure) const
    {
        constexpr float LOW = 0.85f;
        const bool isFraction = figure > 1 && is_any_of(line_[figure - 1], U"/");
        const int top = line_[isFraction ? figure - 2 : figure].box.top;
        const float height = float(line_[figure].box.bottom - top);
        return float(letter.box.height()) < LOW * (isFraction ? std::max(height, tall_) : height);
    }

    // "1/8 Cups": small letters that look like their capitals are told by their height.
    void read_low_capital(size_t i)
    {
        constexpr std::u32string_view CAPITALS = U"COSVWXZ", SMALL = U"cosvwxz", LOW = U"acemnorsuvwxz";
        constexpr float AS_HIGH = 1.1f; // heights of the next letter
        const size_t which = CAPITALS.find(line_[i].character.code);
        if (which != CAPITALS.npos && begins_word(i) && !ends_word(i) && is_any_of(line_[i + 1], LOW) &&
            is_low(line_[i], i - 1) && float(line_[i].box.height()) < AS_HIGH * float(line_[i + 1].box.height()))
            line_[i].character.code = SMALL[which];
    }

    // These are as low as small letters, or hang below the line: "5 02" may be no ounce there.
    bool is_behind_old_figures(size_t i) const
    {
        constexpr float LOW = 0.85f, HANGING = 0.12f; // heights of a tall letter
        for (size_t k = i; k-- > 0 && is_figure(line_[k]);) {
            const Box &box = line_[k].box;
            if (float(box.height()) < LOW * tall_ || float(box.bottom - line_[i].box.bottom) > HANGING * tall_)
                return true;
            if (begins_word(k))
                break;
        }
        return false;
    }

    // "1 zi" is a day in Romania, whose lists know it.
    void read_pounds_and_ounces(size_t i)
    {
        if (!begins_word(i) || ends_word(i) || !ends_word(i + 1))
            return;
        PlacedLetter &first = line_[i], &second = line_[i + 1];
        if (is_any_of(first, U"I1l|\\i!") && is_any_of(second, U"b") && !is_low(first, i - 1)) {
            put(first, U'l');
        } else if (is_any_of(first, U"0oO") && is_any_of(second, U"27zZ") && is_low(first, i - 1) &&
                   is_low(second, i - 1) && (has_bar_above(second) || !is_behind_old_figures(i))) {
            put(first, U'o');
            put(second, U'z');
        } else if (is_any_of(first, U"z") && !is_low(second, i - 1) &&
                   (is_any_of(second, U"tkfI1") || (is_any_of(second, U"li") && !first.character.known))) {
            put(second, U'\u0142'); // Polish money
        }
    }

    // "1 kg" and "\u00B11 V" may come out as one word.
    void read_one(size_t i)
    {
        constexpr std::u32string_view UNITS[] = {U"kg", U"mg", U"km", U"cm", U"mm", U"ml", U"cl",
                                                 U"dl", U"lb", U"oz", U"GB", U"MB", U"pcs"};
        constexpr float WORD_SPACE = 0.4f; // heights of a tall letter; "Img" has less
        const auto is_unit_behind_one = [&] {
            return std::ranges::find(UNITS, latin_from(i + 1)) != std::end(UNITS) ||
                   (i > 0 && is_any_of(line_[i - 1], U"\u00B1") && is_unit(i + 1));
        };
        if (is_any_of(line_[i], U"Il|!") && begins_word(i) && !ends_word(i) && is_apart(i + 1, WORD_SPACE) &&
            is_unit_behind_one()) {
            put(line_[i], U'1');
            line_[i + 1].character.startsWord = true;
        }
    }

    // "5,7 g" comes out as "5,79" or "5,7 8". Old-style figures hang below the line as well.
    void read_gram(size_t i)
    {
        constexpr float LOW = 0.15f, HANGING = 0.15f; // heights of the figure before it
        const Box &figure = line_[i - 1].box, &box = line_[i].box;
        const float height = float(figure.height());
        if (is_any_of(line_[i], U"89") && ends_word(i) && is_apart(i) && float(box.top - figure.top) > LOW * height &&
            float(box.bottom - figure.bottom) > HANGING * height && !has_old_style_figures()) {
            put(line_[i], U'g');
            line_[i].character.startsWord = true;
        }
    }

    // Most begin lower than a 6 or an 8 beside them.
    bool has_old_style_figures() const
    {
        constexpr float LOWER = 0.15f; // heights of a tall letter
        for (size_t i = 1; i < line_.size(); ++i)
            if (is_figure(line_[i - 1]) && is_figure(line_[i]) && !begins_word(i) && !is_apart(i) &&
                float(std::abs(line_[i].box.top - line_[i - 1].box.top)) > LOWER * tall_)
                return true;
        return false;
    }

    // "25 pcs" comes out as "25 pes", which is a word somewhere.
    void read_pieces(size_t i)
    {
        if (begins_word(i) && latin_from(i) == U"pes" && is_open(line_[i + 1]))
            line_[i + 1].character.code = U'c';
    }

    bool is_unit(size_t i) const
    {
        constexpr std::u32string_view UNITS[] = {U"m", U"A", U"V", U"W", U"F", U"g",   U"l",  U"L",
                                                 U"s", U"N", U"J", U"H", U"S", U"mol", U"Pa", U"Sv"};
        return i < line_.size() && std::ranges::find(UNITS, latin_from(i)) != std::end(UNITS);
    }

    // "mmol/l", "mg/dl" and "10\u2079/l".
    void read_litre(size_t i)
    {
        constexpr std::u32string_view AMOUNTS[] = {U"g",   U"kg",   U"mg",   U"ng", U"pg",
                                                   U"mol", U"mmol", U"nmol", U"U",  U"IU"};
        constexpr float RAISED = 0.2f; // heights of a tall letter
        const size_t stroke = is_any_of(line_[i], U"d") && !ends_word(i) ? i + 1 : i;
        if (!is_any_of(line_[stroke], U"I1i|]!") || !ends_word(stroke))
            return;
        const std::u32string amount = latin_before(i - 1);
        if (std::ranges::find(AMOUNTS, amount) != std::end(AMOUNTS) ||
            (ends_number(line_[i - 2]) && lift_of(line_, i - 2, tall_) > RAISED))
            put(line_[stroke], U'l');
    }

    // The models see no space beside a letter that they don't know.
    bool is_apart(size_t i, float space = 0.22f) const // heights of a tall letter
    {
        return float(line_[i].box.left - line_[i - 1].box.right) > space * tall_;
    }

    std::vector<PlacedLetter> &line_;
    const float tall_;
};

} // namespace

void correct_units(std::vector<PlacedLetter> &line) { Units(line).correct(); }

} // namespace reading
