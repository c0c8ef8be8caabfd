#include "exponents.h"

#include <string_view>

#include "lifts.h"

namespace reading {
namespace {

bool is_any_of(const PlacedLetter &letter, std::u32string_view codes)
{
    return codes.find(letter.character.code) != codes.npos;
}

bool is_figure(const PlacedLetter &letter) { return is_any_of(letter, U"0123456789"); }
bool is_dash(const PlacedLetter &letter) { return is_any_of(letter, U"-\u2013\u2014"); }

bool is_flat(const Box &box) { return 2 * box.width() > 3 * box.height(); }

// A raised minus that was taken for a part of the figure behind it; no ink where there is none.
PlacedLetter take_minus(PlacedLetter &figure)
{
    std::vector<Run> ink = figure.ink;
    std::ranges::sort(ink, {}, &Run::left);
    PlacedLetter minus{{}, {}, {}};
    size_t count = 0;
    for (int right = ink.front().left; count < ink.size() && ink[count].left <= right; ++count)
        right = std::max(right, ink[count].right);
    const auto part = [&](size_t first, size_t last) {
        PlacedLetter letter{figure.character, {}, {ink.begin() + long(first), ink.begin() + long(last)}};
        for (const Run &run : letter.ink)
            letter.box.add({run.left, run.y, run.right, run.y + 1});
        return letter;
    };
    if (count == ink.size())
        return minus;
    if (PlacedLetter left = part(0, count); is_flat(left.box)) {
        minus = std::move(left);
        minus.character.code = U'-';
        figure = part(count, ink.size());
    }
    return minus;
}

class Exponents {
public:
    Exponents(std::vector<PlacedLetter> &line, const std::function<std::vector<PlacedLetter>(const Box &)> &read)
        : line_(line), tall_(tall_height(line)), read_(read)
    {
    }

    void mark_all()
    {
        for (size_t i = 1; i < line_.size(); ++i)
            if (is_figure(line_[i]) && is_high(line_[i].box, i))
                find_minus(i);
        for (size_t i = 1, end; i < line_.size(); i = end) {
            for (end = i; end < line_.size() && (end == i || !line_[end].character.startsWord) && is_raised(end);)
                ++end;
            if (end > i && is_behind_amount(i))
                mark(i, end);
            end = std::max(end, i + 1);
        }
    }

    float lift(size_t i) const { return lift_of(line_, i, tall_, U"34579"); }

    // Above the middle of the letters around it.
    bool is_high(const Box &box, size_t i) const
    {
        constexpr float LIFT = 0.22f;
        return lift(i) + float(line_[i].box.bottom - box.bottom) / tall_ > LIFT;
    }

    void find_minus(size_t i)
    {
        if (is_flat(line_[i].box)) {
            line_[i].character.code = U'-';
        } else if (PlacedLetter minus = take_minus(line_[i]); !minus.ink.empty()) {
            line_[i].character.startsWord = false;
            line_.insert(line_.begin() + long(i), std::move(minus));
        }
    }

    bool is_raised(size_t i) const
    {
        constexpr float LEAST = 0.4f, MOST = 0.95f, LIFT = 0.22f, LIFT_OF_DASH = 0.5f; // heights of a tall letter
        const float high = lift(i), height = float(line_[i].box.height()) / tall_;
        return is_dash(line_[i]) ? high > LIFT_OF_DASH
                                 : high > LIFT && height > LEAST && height < MOST &&
                                       (is_figure(line_[i]) || is_any_of(line_[i], U"?"));
    }

    // A number, a unit or the name of a length: "x", "km". A figure behind a longer word belongs to a note.
    bool is_behind_amount(size_t i) const
    {
        constexpr float SMALLER = 0.88f;
        if (line_[i].character.startsWord)
            return false;
        if (is_figure(line_[i - 1]))
            return is_dash(line_[i]) || float(line_[i].box.height()) < SMALLER * float(line_[i - 1].box.height());
        return is_behind_unit(i);
    }

    bool is_behind_unit(size_t i) const
    {
        constexpr size_t MOST = 2;
        size_t letters = 0;
        while (letters < i && is_small(line_[i - letters - 1].character.code))
            if (line_[i - ++letters].character.startsWord)
                break;
        return letters > 0 && letters <= MOST;
    }

    bool ends_unit(size_t i) const
    {
        const size_t next = i + 1;
        return is_behind_unit(next) &&
               (next == line_.size() || line_[next].character.startsWord || is_any_of(line_[next], U".,;:)/"));
    }

    // The models expect "mm of", not "mm³ of", and "103", not "10-3": the ink is left to the letter before.
    void find_overlooked(const Ink &ink, const std::vector<uint32_t> &blobs)
    {
        constexpr float LEAST = 0.4f, MOST = 0.95f; // heights of a tall letter
        for (const uint32_t blob : blobs) {
            const Box &box = ink.blobs[blob].box;
            const float height = float(box.height()) / tall_;
            const bool isMinus = is_flat(box);
            const auto owner = std::ranges::find_if(line_, [&](const PlacedLetter &l) {
                return (isMinus ? is_figure(l) : is_small(l.character.code) && l.box.top == box.top) &&
                       l.box.left < box.left && l.box.right == box.right && l.box.bottom > box.bottom;
            });
            if (owner == line_.end()) {
                if (isMinus)
                    add_left_out_minus(ink, blob);
                continue;
            }
            const size_t at = size_t(owner - line_.begin());
            if (!is_high(box, at) || (!isMinus && (!ends_unit(at) || height < LEAST || height > MOST)))
                continue;
            PlacedLetter rest{owner->character, {}, {}}, raised{owner->character, {}, {}};
            for (const Run &run : owner->ink) {
                PlacedLetter &part = run.left >= box.left ? raised : rest;
                part.ink.push_back(run);
                part.box.add({run.left, run.y, run.right, run.y + 1});
            }
            if (rest.ink.empty() || rest.box.right > box.left)
                continue;
            if (isMinus)
                raised.character.code = U'-';
            else if (const std::vector<PlacedLetter> alone = read_(box); alone.size() == 1)
                raised.character = alone.front().character;
            else
                continue;
            raised.character.startsWord = false;
            *owner = std::move(rest);
            line_.insert(owner + 1, std::move(raised));
        }
    }

    // Thin ones belong to no letter.
    void add_left_out_minus(const Ink &ink, uint32_t blob)
    {
        constexpr float NEAR = 0.5f; // heights of a tall letter
        const Box &box = ink.blobs[blob].box;
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.left >= box.right; });
        if (next == line_.begin() || next == line_.end())
            return;
        const PlacedLetter &before = *std::prev(next);
        if (!is_figure(before) || !is_figure(*next) || !is_high(next->box, size_t(next - line_.begin())) ||
            before.box.right > box.left || float(next->box.left - before.box.right) > NEAR * tall_ ||
            box.bottom >= next->box.bottom || box.top <= next->box.top)
            return;
        const std::span<const Run> runs = ink.runs_of(ink.blobs[blob]);
        PlacedLetter minus{next->character, box, {runs.begin(), runs.end()}};
        minus.character.code = U'-';
        next->character.startsWord = minus.character.startsWord = false;
        line_.insert(next, std::move(minus));
    }

    void mark(size_t first, size_t last)
    {
        constexpr float DOUBTFUL = 90; // per cent
        constexpr std::u32string_view FIGURES = U"123", RAISED = U"\u00B9\u00B2\u00B3";
        for (size_t i = first; i < last; ++i)
            if (!is_dash(line_[i]))
                if (const std::vector<PlacedLetter> alone = read_(line_[i].box); alone.size() == 1)
                    line_[i].character.code = alone.front().character.code;
        const bool isKnown = std::all_of(line_.begin() + long(first), line_.begin() + long(last),
                                         [&](const PlacedLetter &l) { return is_dash(l) || is_any_of(l, FIGURES); });
        for (size_t i = first; i < last; ++i) {
            Character &character = line_[i].character;
            if (isKnown && !is_dash(line_[i]))
                character.code = RAISED[FIGURES.find(character.code)];
            else
                character.confidence = std::min(character.confidence, DOUBTFUL);
        }
    }

private:
    std::vector<PlacedLetter> &line_;
    const float tall_;
    const std::function<std::vector<PlacedLetter>(const Box &)> &read_;
};

} // namespace

void read_exponents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const std::function<std::vector<PlacedLetter>(const Box &)> &read)
{
    if (tall_height(line) <= 0)
        return;
    Exponents exponents(line, read);
    exponents.find_overlooked(ink, blobs);
    exponents.mark_all();
}

} // namespace reading
