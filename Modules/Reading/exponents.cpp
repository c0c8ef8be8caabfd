#include "exponents.h"

#include <optional>
#include <span>
#include <string_view>

#include "lifts.h"

namespace reading {
namespace {

bool is_figure(const PlacedLetter &letter) { return is_any_of(letter, U"0123456789"); }
bool is_dash(const PlacedLetter &letter) { return is_any_of(letter, U"-\u2013\u2014"); }

// The models expect no figure behind a unit.
bool is_quote(const PlacedLetter &letter) { return is_any_of(letter, U"'*\u2018\u2019"); }

bool is_flat(const Box &box) { return 2 * box.width() > 3 * box.height(); }

// A raised minus that was taken for a part of the figure behind it.
std::optional<PlacedLetter> take_minus(PlacedLetter &figure)
{
    std::vector<Run> ink = figure.ink;
    std::ranges::sort(ink, {}, &Run::left);
    PlacedLetter minus{figure.character, {}, {}}, rest = minus;
    for (const Run &run : ink)
        (rest.ink.empty() && (minus.ink.empty() || run.left <= minus.box.right) ? minus : rest).take(run);
    if (rest.ink.empty() || !is_flat(minus.box))
        return std::nullopt;
    minus.character.code = U'-';
    figure = std::move(rest);
    return minus;
}

// What a letter has from a column on, where the rest of it ends before that.
std::optional<PlacedLetter> take_end(PlacedLetter &letter, int column)
{
    PlacedLetter rest{letter.character, {}, {}}, end = rest;
    for (const Run &run : letter.ink)
        (run.left >= column ? end : rest).take(run);
    if (rest.ink.empty() || rest.box.right > column)
        return std::nullopt;
    letter = std::move(rest);
    return end;
}

class Exponents {
public:
    Exponents(std::vector<PlacedLetter> &line, const ReadFigures &read)
        : line_(line), tall_(tall_height(line)), read_(read)
    {
    }

    // The models expect "mm of", not "mm³ of", and "103", not "10-3": the ink is left to the letter before.
    void find_overlooked(const Ink &ink, const std::vector<uint32_t> &blobs)
    {
        for (const uint32_t blob : blobs)
            if (const Box &box = ink.blobs[blob].box; !is_flat(box)) {
                part_from_unit(box);
                add_left_out_figure(box, ink.runs_of(ink.blobs[blob]));
            } else if (const auto figure = letter_that_ends_in(box, is_figure); figure != line_.end())
                part_from_figure(figure, box);
            else
                add_left_out_minus(box, ink.runs_of(ink.blobs[blob]));
    }

    void mark_all()
    {
        for (size_t i = 3; i < line_.size(); ++i)
            if (is_multiplied_ten(i))
                read_power(i);
        for (size_t i = 1; i < line_.size(); ++i)
            if (may_hold_minus(i) && is_high(line_[i].box, i))
                find_minus(i);
        for (size_t i = 1, end; i < line_.size(); i = end) {
            for (end = i; end < line_.size() && (end == i || !line_[end].character.startsWord) && is_raised(end);)
                ++end;
            const bool goesOn = end < line_.size() && !line_[end].character.startsWord && is_figure(line_[end]);
            if (end > i && !goesOn && is_behind_amount(i)) {
                end -= join_parted_figure(i, end);
                mark(i, end);
            }
            end = std::max(end, i + 1);
        }
    }

private:
    using Letter = std::vector<PlacedLetter>::iterator;

    static constexpr float LOWEST = 0.34f, HIGHEST = 0.95f; // heights of a tall letter
    bool has_height(const Box &box) const
    {
        const float height = float(box.height()) / tall_;
        return height > LOWEST && height < HIGHEST;
    }
    float lift(size_t i) const { return lift_of(line_, i, tall_, U"34579"); }

    // "\u00D7 10" before a place.
    bool is_multiplied_ten(size_t i) const
    {
        return is_any_of(line_[i - 3], U"\u00D7xX*") && is_any_of(line_[i - 2], U"1Il") &&
               is_any_of(line_[i - 1], U"0oO") && !line_[i - 1].character.startsWord;
    }

    // What is raised there is a figure, whatever sign it was taken for.
    void read_power(size_t i)
    {
        for (;
             i < line_.size() && !line_[i].character.startsWord && has_height(line_[i].box) && is_high(line_[i].box, i);
             ++i)
            if (!is_figure(line_[i]))
                if (const std::vector<PlacedLetter> alone = read_(line_[i].box); alone.size() == 1)
                    line_[i].character.code = alone.front().character.code;
    }

    // Above the middle of the letters around it.
    bool is_high(const Box &box, size_t i) const
    {
        constexpr float LIFT = 0.22f;
        return lift(i) + float(line_[i].box.bottom - box.bottom) / tall_ > LIFT;
    }

    bool is_raised(size_t i) const
    {
        constexpr float LIFT = 0.22f, LIFT_OF_DASH = 0.5f;
        const float high = lift(i);
        return is_dash(line_[i]) ? high > LIFT_OF_DASH
                                 : high > LIFT && has_height(line_[i].box) &&
                                       (is_figure(line_[i]) || is_any_of(line_[i], U"?") ||
                                        (is_quote(line_[i]) && is_behind_measure(i)));
    }

    // A number, a unit or the name of a length: "x", "km". A figure behind a longer word belongs to a note.
    bool is_behind_amount(size_t i) const
    {
        constexpr float SMALLER = 0.88f,
                        OLD = 0.8f; // than the figure before; an old one may be low beside a tall letter
        if (line_[i].character.startsWord)
            return false;
        if (is_figure(line_[i - 1]))
            return is_dash(line_[i]) ||
                   float(line_[i].box.height()) < SMALLER * std::max(float(line_[i - 1].box.height()), OLD * tall_);
        return is_behind_unit(i);
    }

    // Letters of the unit or name that ends before a place; 0 for a longer word.
    size_t unit_before(size_t i) const
    {
        constexpr size_t MOST = 2;
        size_t letters = 0;
        while (letters < i && is_small(line_[i - letters - 1].character.code))
            if (line_[i - ++letters].character.startsWord)
                break;
        return letters <= MOST ? letters : 0;
    }

    bool is_behind_unit(size_t i) const { return unit_before(i) > 0; }

    // "5 m" and "5 kg/m", but neither "it" nor "qu'on".
    bool is_behind_measure(size_t i) const
    {
        const size_t letters = unit_before(i);
        if (i + 1 < line_.size() && !line_[i + 1].character.startsWord && is_small(line_[i + 1].character.code))
            return false;
        return letters > 0 && letters < i &&
               (is_figure(line_[i - letters - 1]) || is_any_of(line_[i - letters - 1], U"/"));
    }

    bool ends_unit(size_t i) const
    {
        const size_t next = i + 1;
        return is_behind_unit(next) &&
               (next == line_.size() || line_[next].character.startsWord || is_any_of(line_[next], U".,;:)/"));
    }

    template <class MayBe>
    Letter letter_that_ends_in(const Box &box, MayBe may_be)
    {
        return std::ranges::find_if(line_, [&](const PlacedLetter &l) {
            return l.box.left < box.left && l.box.right == box.right && l.box.bottom > box.bottom && may_be(l);
        });
    }

    void part_from_unit(const Box &box)
    {
        const Letter letter = letter_that_ends_in(
            box, [&](const PlacedLetter &l) { return is_small(l.character.code) && l.box.top == box.top; });
        const size_t at = size_t(letter - line_.begin());
        if (letter == line_.end() || !is_high(box, at) || !ends_unit(at) || !has_height(box))
            return;
        PlacedLetter unit = *letter;
        std::optional<PlacedLetter> raised = take_end(unit, box.left);
        const std::vector<PlacedLetter> alone = raised ? read_(box) : std::vector<PlacedLetter>();
        if (alone.size() != 1)
            return;
        *letter = std::move(unit);
        raised->character = alone.front().character;
        add_behind(letter, std::move(*raised));
    }

    void part_from_figure(Letter figure, const Box &minus)
    {
        if (!is_high(minus, size_t(figure - line_.begin())))
            return;
        if (std::optional<PlacedLetter> raised = take_end(*figure, minus.left)) {
            raised->character.code = U'-';
            add_behind(figure, std::move(*raised));
        }
    }

    void add_behind(Letter letter, PlacedLetter raised)
    {
        raised.character.startsWord = false;
        line_.insert(letter + 1, std::move(raised));
    }

    // Behind a unit the models may see nothing.
    void add_left_out_figure(const Box &box, std::span<const Run> runs)
    {
        constexpr float NEAR = 0.3f, SURE = 99; // heights of a tall letter; per cent
        if (!has_height(box))
            return;
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.right > box.left; });
        if (next == line_.begin() || (next != line_.end() && next->box.left < box.right))
            return;
        const auto unit = std::prev(next);
        const size_t at = size_t(unit - line_.begin());
        if (!ends_unit(at) || !is_high(box, at) || float(box.left - unit->box.right) > NEAR * tall_)
            return;
        const std::vector<PlacedLetter> alone = read_(box);
        if (alone.size() == 1 && alone.front().character.confidence > SURE)
            add_behind(unit, {alone.front().character, box, {runs.begin(), runs.end()}});
    }

    // Thin ones belong to no letter.
    void add_left_out_minus(const Box &box, std::span<const Run> runs)
    {
        constexpr float NEAR = 0.3f; // heights of a tall letter
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.left >= box.right; });
        if (next == line_.begin() || next == line_.end())
            return;
        const PlacedLetter &before = *std::prev(next);
        if (!is_figure(before) || !is_figure(*next) || !is_high(next->box, size_t(next - line_.begin())) ||
            before.box.right > box.left || float(box.left - before.box.right) > NEAR * tall_ ||
            float(next->box.left - box.right) > NEAR * tall_ || box.bottom >= next->box.bottom ||
            box.top <= next->box.top)
            return;
        PlacedLetter minus{next->character, box, {runs.begin(), runs.end()}};
        minus.character.code = U'-';
        next->character.startsWord = minus.character.startsWord = false;
        line_.insert(next, std::move(minus));
    }

    // Signs that are raised by nature are read in its place, also when the figure behind it is taken for a part of them.
    bool may_hold_minus(size_t i) const
    {
        return is_figure(line_[i]) ||
               (is_any_of(line_[i], U"\u00B0~%=") && !line_[i].character.startsWord && is_figure(line_[i - 1]));
    }

    bool is_raised_figure(size_t i) const
    {
        return i < line_.size() && !line_[i].character.startsWord && is_figure(line_[i]) && is_raised(i);
    }

    void find_minus(size_t i)
    {
        if (std::optional<PlacedLetter> minus = take_minus(line_[i])) {
            line_[i].character.startsWord = false;
            if (!is_figure(line_[i]))
                line_[i].character.code = U'?'; // mark() reads it
            line_.insert(line_.begin() + long(i), std::move(*minus));
        } else if (is_flat(line_[i].box) && (is_figure(line_[i]) || is_raised_figure(i + 1))) {
            line_[i].character.code = U'-';
        }
    }

    // "m\u20192" is a square: its first stroke was taken for a quotation mark. Answers by how many letters the line is shorter.
    size_t join_parted_figure(size_t first, size_t last)
    {
        if (last - first != 2 || !is_quote(line_[first]))
            return 0;
        PlacedLetter &figure = line_[first], &rest = line_[first + 1];
        Box box = figure.box;
        box.add(rest.box);
        const std::vector<PlacedLetter> whole = read_(box);
        if (whole.size() != 1)
            return 0;
        figure.character.code = whole.front().character.code;
        figure.box = box;
        figure.ink.insert(figure.ink.end(), rest.ink.begin(), rest.ink.end());
        line_.erase(line_.begin() + long(first) + 1);
        return 1;
    }

    void mark(size_t first, size_t last)
    {
        constexpr float DOUBTFUL = 90; // per cent
        constexpr std::u32string_view FIGURES = U"123", RAISED = U"\u00B9\u00B2\u00B3";
        const std::span<PlacedLetter> exponent = std::span(line_).subspan(first, last - first);
        for (PlacedLetter &letter : exponent)
            if (!is_dash(letter))
                if (const std::vector<PlacedLetter> alone = read_(letter.box); alone.size() == 1)
                    letter.character.code = alone.front().character.code;
        const bool isKnown =
            std::ranges::all_of(exponent, [&](const PlacedLetter &l) { return is_dash(l) || is_any_of(l, FIGURES); });
        for (PlacedLetter &letter : exponent)
            if (isKnown && !is_dash(letter))
                letter.character.code = RAISED[FIGURES.find(letter.character.code)];
            else
                letter.character.confidence = std::min(letter.character.confidence, DOUBTFUL);
    }

    std::vector<PlacedLetter> &line_;
    const float tall_;
    const ReadFigures &read_;
};

} // namespace

void read_exponents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadFigures &read)
{
    if (tall_height(line) <= 0)
        return;
    Exponents exponents(line, read);
    exponents.find_overlooked(ink, blobs);
    exponents.mark_all();
}

} // namespace reading
