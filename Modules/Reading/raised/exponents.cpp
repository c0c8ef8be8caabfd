#include <optional>
#include <span>
#include <string_view>

#include "print/ink_rows.h"
#include "print/lifts.h"
#include "raised/raised.h"

namespace reading {
namespace {

// The models expect no figure behind a unit.
bool is_sign(const PlacedLetter &letter) { return is_any_of(letter, U"'*\u2018\u2019\u2020\u2021"); }

bool is_flat(const Box &box) { return 2 * box.width() > 3 * box.height(); }

// A raised minus that was taken for a part of the figure behind it.
std::optional<PlacedLetter> take_minus(PlacedLetter &figure)
{
    std::vector<Run> ink = figure.ink;
    std::ranges::sort(ink, {}, &Run::left);
    PlacedLetter minus{figure.character, {}, {}}, rest = minus;
    for (const Run &run : ink)
        (rest.ink.empty() && (minus.ink.empty() || run.left <= minus.box.right) ? minus : rest).take(run);
    if (rest.ink.empty() || !is_flat(minus.box) || minus.box.top <= rest.box.top || minus.box.bottom >= rest.box.bottom)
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

PlacedLetter letter_of(const Blob &blob, const Ink &ink, char32_t code)
{
    constexpr float SURE = 99.6f; // per cent
    const std::span<const Run> runs = ink.runs_of(blob);
    return {{code, blob.box, SURE, false}, blob.box, {runs.begin(), runs.end()}};
}

// A stroke that leans to the right.
bool is_oblique(const PlacedLetter &letter)
{
    constexpr float SLANT = 0.15f, THICK = 0.35f; // of its height
    const std::vector<InkRow> rows = rows_of(letter);
    const float height = float(rows.size());
    const auto middle = [](const InkRow &row) { return float(row.left + row.right) / 2; };
    return middle(row_at(rows, 0.1f)) - middle(row_at(rows, 0.9f)) > SLANT * height &&
           std::ranges::all_of(rows, [=](const InkRow &row) { return float(row.width()) < THICK * height; });
}

class Exponents {
public:
    Exponents(std::vector<PlacedLetter> &line, const ReadPlace &read)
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

    // "\u00D7 10\u00B9\u00B2/l": the models expect no figure there and read "10/1", "10%" or "101". Blobs tell what is raised.
    void read_powers(const Ink &ink, const std::vector<uint32_t> &blobs)
    {
        for (size_t i = 2; i <= line_.size(); ++i)
            if (is_ten(i)) {
                read_power(i, ink, blobs);
                doubt_parted_power(i);
            }
    }

    void mark_all()
    {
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

    static constexpr float DOUBTFUL = 90;                   // per cent
    static constexpr float LOWEST = 0.34f, HIGHEST = 0.95f; // heights of a tall letter
    bool has_height(const Box &box) const
    {
        const float height = float(box.height()) / tall_;
        return height > LOWEST && height < HIGHEST;
    }
    float lift(size_t i) const { return lift_of(line_, i, tall_, U"34579"); }

    // Before a place.
    bool is_ten(size_t i) const
    {
        return is_any_of(line_[i - 2], U"1Il") && (line_[i - 2].character.startsWord || is_multiplied(i)) &&
               is_any_of(line_[i - 1], U"0oO") && !line_[i - 1].character.startsWord;
    }

    bool is_multiplied(size_t i) const { return i > 2 && is_any_of(line_[i - 3], U"\u00D7xX*"); }

    using Blobs = std::vector<const Blob *>;

    // What stands raised behind the zero of a ten, and the next blob on the line, if it is near.
    struct Power {
        Blobs raised;
        const Blob *next = nullptr;
    };

    // Thin strokes may be broken, also those of the zero.
    Power power_of(const PlacedLetter &zero, const Ink &ink, const std::vector<uint32_t> &blobs) const
    {
        constexpr float LIFT = 0.22f, NEAR = 0.3f, HALF = 0.45f; // heights of a tall letter; of the zero
        Blobs behind;
        for (const uint32_t blob : blobs)
            if (ink.blobs[blob].box.left >= zero.box.left)
                behind.push_back(&ink.blobs[blob]);
        std::ranges::sort(behind, {}, [](const Blob *blob) { return blob->box.left; });
        int column = zero.box.left;
        Power power;
        for (const Blob *blob : behind) {
            const bool isOfZero =
                power.raised.empty() && float(blob->box.left - zero.box.left) < HALF * float(zero.box.height());
            if (!isOfZero && float(blob->box.left - column) > NEAR * tall_)
                break;
            column = std::max(column, blob->box.right);
            if (isOfZero)
                continue;
            if (float(zero.box.bottom - blob->box.bottom) < LIFT * tall_) {
                power.next = blob;
                break;
            }
            power.raised.push_back(blob);
        }
        return power;
    }

    // Takes blobs from the letters that they were given to, and puts others in their place. What is left of a letter belongs to
    // the one before when it lies before them, and is a speck of theirs when it lies between them.
    size_t put(std::vector<PlacedLetter> letters, std::span<const Blob *const> blobs, const Ink &ink, size_t i)
    {
        const auto is_theirs = [&](const Run &run) {
            return std::ranges::any_of(blobs, [&](const Blob *blob) {
                return std::ranges::any_of(ink.runs_of(*blob), [&](const Run &own) {
                    return own.y == run.y && own.left <= run.left && run.right <= own.right;
                });
            });
        };
        Box box;
        for (const Blob *blob : blobs)
            box.add(blob->box);
        for (size_t k = i - 1; k < line_.size() && line_[k].box.left < box.right;) {
            PlacedLetter rest{line_[k].character, {}, {}};
            for (const Run &run : line_[k].ink)
                if (!is_theirs(run))
                    rest.take(run);
            const bool isBefore = k >= i && !rest.ink.empty() && rest.box.right <= box.left;
            if (isBefore)
                for (const Run &run : rest.ink)
                    line_[i - 1].take(run);
            if (isBefore || rest.ink.empty() || common(rest.box, box) == rest.box)
                line_.erase(line_.begin() + long(k));
            else
                line_[k++] = std::move(rest);
        }
        for (PlacedLetter &letter : letters)
            letter.character.startsWord = false;
        line_.insert(line_.begin() + long(i), letters.begin(), letters.end());
        return i + letters.size();
    }

    void read_power(size_t i, const Ink &ink, const std::vector<uint32_t> &blobs)
    {
        const auto [raised, next] = power_of(line_[i - 1], ink, blobs);
        const bool hasMinus =
            raised.size() > 1 && is_flat(raised[0]->box) && raised[0]->box.right <= raised[1]->box.left;
        if (!hasMinus && !is_multiplied(i))
            return;
        Box box;
        for (const Blob *blob : std::span(raised).subspan(hasMinus))
            box.add(blob->box);
        std::vector<PlacedLetter> figures = has_height(box) ? read_(box) : std::vector<PlacedLetter>();
        if (figures.empty())
            return;
        if (hasMinus)
            figures.insert(figures.begin(), letter_of(*raised.front(), ink, U'-'));
        const size_t first = i;
        i = put(figures, raised, ink, i);
        raise(first, i);
        if (!next || !is_oblique(letter_of(*next, ink, U'/')))
            return;
        i = put({letter_of(*next, ink, U'/')}, {&next, 1}, ink, i);
        if (i < line_.size() && !line_[i].character.startsWord && is_any_of(line_[i], U"/%"))
            line_[i].character.code = U'l'; // of a litre
    }

    // "\u00D7 10 4": of "10-4" a thin minus got lost.
    void doubt_parted_power(size_t i)
    {
        for (size_t k = i; is_multiplied(i) && k < line_.size() && (k == i || !line_[k].character.startsWord) &&
                           is_figure(line_[k]) && is_high(line_[k].box, k);
             ++k)
            line_[k].character.confidence = std::min(line_[k].character.confidence, DOUBTFUL);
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
                                        (is_sign(line_[i]) && is_behind_measure(i)));
    }

    // A number, a unit or the name of a length: "x", "km". A figure behind a longer word belongs to a note.
    bool is_behind_amount(size_t i) const
    {
        constexpr float SMALLER = 0.88f,
                        OLD = 0.8f;    // than the figure before; an old one may be low beside a tall letter
        constexpr float ABOVE = 0.15f; // its foot, where others have taken in a dash below them
        if (line_[i].character.startsWord)
            return false;
        const Box &own = line_[i].box, &last = line_[i - 1].box;
        if (is_figure(line_[i - 1]))
            return float(last.bottom - own.bottom) > ABOVE * float(last.height()) &&
                   (is_dash(line_[i]) || float(own.height()) < SMALLER * std::max(float(last.height()), OLD * tall_));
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

    // Higher than small letters, as the end of a broken "e", "v" or "y" is not.
    bool may_be_exponent(const Box &box, size_t unit) const
    {
        constexpr float TOP = 0.85f; // heights of a tall letter
        return has_height(box) && is_high(box, unit) && ends_unit(unit) &&
               lift(unit) * tall_ + float(line_[unit].box.bottom - box.top) > TOP * tall_;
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
        if (letter == line_.end() || !may_be_exponent(box, size_t(letter - line_.begin())))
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
        const size_t i = size_t(figure - line_.begin());
        if (!is_high(minus, i) || !is_raised_figure(i + 1))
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
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.right > box.left; });
        if (next == line_.begin() || (next != line_.end() && next->box.left < box.right))
            return;
        const auto unit = std::prev(next);
        if (!may_be_exponent(box, size_t(unit - line_.begin())) || float(box.left - unit->box.right) > NEAR * tall_)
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
        } else if (is_flat(line_[i].box) && is_raised_figure(i + 1)) {
            line_[i].character.code = U'-';
        }
    }

    // "m\u20192" is a square: its first stroke was taken for a quotation mark. Answers by how many letters the line is shorter.
    size_t join_parted_figure(size_t first, size_t last)
    {
        if (last - first != 2 || !is_sign(line_[first]))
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
        for (size_t i = first; i < last; ++i)
            if (!is_dash(line_[i]))
                if (const std::vector<PlacedLetter> alone = read_(line_[i].box); alone.size() == 1)
                    line_[i].character.code = alone.front().character.code;
        raise(first, last);
    }

    void raise(size_t first, size_t last)
    {
        constexpr std::u32string_view FIGURES = U"123", RAISED = U"\u00B9\u00B2\u00B3";
        const std::span<PlacedLetter> exponent = std::span(line_).subspan(first, last - first);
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
    const ReadPlace &read_;
};

} // namespace

void read_exponents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadPlace &read)
{
    if (tall_height(line) <= 0)
        return;
    Exponents exponents(line, read);
    exponents.read_powers(ink, blobs);
    exponents.find_overlooked(ink, blobs);
    exponents.mark_all();
}

} // namespace reading
