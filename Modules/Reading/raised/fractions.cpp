// A slanted stroke with a small figure above it on the left and another below it on the right. A per cent sign has rings
// there, and the figures of a date are as high as their stroke.
#include <algorithm>
#include <array>
#include <numeric>
#include <optional>
#include <string_view>

#include "print/ink_rows.h"
#include "raised/raised.h"

namespace reading {
namespace {

PlacedLetter letter_of(const Ink &ink, uint32_t blob)
{
    const std::span<const Run> runs = ink.runs_of(ink.blobs[blob]);
    return {{}, ink.blobs[blob].box, {runs.begin(), runs.end()}};
}

// From the lower left to the upper right.
bool is_slanted_stroke(const Ink &ink, uint32_t blob)
{
    constexpr int LEAST = 10;                    // pixels
    constexpr float SLANT = 0.3f, THICK = 0.35f; // of its height
    const Box &box = ink.blobs[blob].box;
    if (box.height() < LEAST || box.width() > box.height() || ink.blobs[blob].runCount > uint32_t(box.height()) + 2)
        return false;
    const std::vector<InkRow> rows = rows_of(letter_of(ink, blob));
    const float height = float(box.height());
    return float(row_at(rows, 0.1f).left - row_at(rows, 0.9f).left) > SLANT * height &&
           std::all_of(rows.begin(), rows.end(),
                       [=](const InkRow &row) { return float(row.width()) < THICK * height; });
}

bool is_ring(const PlacedLetter &letter)
{
    const InkRow middle = row_at(rows_of(letter), 0.5f);
    return middle.width() * 4 > letter.box.width() * 3 && middle.ink * 10 < middle.width() * 8;
}

// The small figure at one end of a stroke; its own index when there is none.
uint32_t figure_beside(const Ink &ink, const std::vector<uint32_t> &blobs, uint32_t stroke, bool above)
{
    constexpr float LOWEST = 0.3f, HIGHEST = 0.7f, NEAR = 0.2f, FAR = 0.8f; // heights of the stroke
    const Box &own = ink.blobs[stroke].box;
    const float height = float(own.height());
    const auto found = std::find_if(blobs.begin(), blobs.end(), [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        const float size = float(box.height()) / height;
        const int away = above ? box.top - own.top : own.bottom - box.bottom;
        const int outer = above ? own.left - box.left : box.right - own.right,
                  inner = above ? own.right - box.right : box.left - own.left;
        const bool isSmall = size > LOWEST && size < HIGHEST, isLevel = float(std::abs(away)) < NEAR * height;
        const bool isClose = float(outer) > -NEAR * height && float(outer) < FAR * height;
        return blob != stroke && isSmall && isLevel && isClose && inner > 0;
    });
    return found == blobs.end() ? stroke : *found;
}

// Nobody prints 2/4.
bool is_common(char32_t above, char32_t below)
{
    return above >= U'1' && above < below && std::u32string_view(U"23458").find(below) != std::u32string_view::npos &&
           std::gcd(above - U'0', below - U'0') == 1;
}

// What stands for the whole, or its parts where no character does.
std::vector<PlacedLetter> fraction_of(PlacedLetter above, PlacedLetter stroke, PlacedLetter below)
{
    above.character.confidence = below.character.confidence =
        std::min(above.character.confidence, below.character.confidence);
    const auto is = [&](char32_t one, char32_t other) {
        return above.character.code == one && below.character.code == other;
    };
    const char32_t whole = is(U'1', U'2') ? U'\u00BD' : is(U'1', U'4') ? U'\u00BC' : is(U'3', U'4') ? U'\u00BE' : U'\0';
    if (!whole) {
        stroke.character = {U'/', stroke.box, above.character.confidence, false};
        return {above, stroke, below};
    }
    above.character.code = whole;
    for (const PlacedLetter *part : {&stroke, &below}) {
        above.box.add(part->box);
        above.ink.insert(above.ink.end(), part->ink.begin(), part->ink.end());
    }
    return {above};
}

constexpr float DOUBTFUL = 90; // per cent

bool is_sure(const PlacedLetter &figure)
{
    constexpr float SURE = 90; // per cent
    return figure.character.confidence > SURE;
}

using Letter = std::vector<PlacedLetter>::iterator;

// In the place of the letters that were seen there.
void put(std::vector<PlacedLetter> fraction, std::vector<PlacedLetter> &line, Letter first, Letter last)
{
    const bool isBehindFigure = first != line.begin() && is_figure(*std::prev(first));
    const bool startsWord = first == line.begin() || (first != last && first->character.startsWord) ||
                            (isBehindFigure && fraction.size() > 1); // "1 1/3", not "11/3"
    for (PlacedLetter &letter : fraction)
        letter.character.startsWord = false;
    fraction.front().character.startsWord = startsWord;
    line.insert(line.erase(first, last), fraction.begin(), fraction.end());
}

// The letters of "5\u215C" may have come out as one. None when the rest cannot be told.
std::optional<std::vector<PlacedLetter>> left_over(Letter first, Letter last, int left, int height,
                                                   const ReadPlace &read)
{
    constexpr size_t MOST = 2;    // figures
    constexpr float SPECK = 0.5f; // heights of the fraction
    Box rest;
    for (Letter letter = first; letter != last; ++letter)
        for (const Run &run : letter->ink)
            if (run.right <= left)
                rest.add({run.left, run.y, run.right, run.y + 1});
    if (rest.empty() || float(rest.height()) < SPECK * float(height))
        return std::vector<PlacedLetter>();
    std::vector<PlacedLetter> figures = read(rest);
    if (figures.empty() || figures.size() > MOST || !std::ranges::all_of(figures, is_sure))
        return std::nullopt;
    return figures;
}

void put_apart(std::vector<PlacedLetter> fraction, std::vector<PlacedLetter> &line, const ReadPlace &read)
{
    const int left = fraction.front().box.left, right = std::max(fraction.front().box.right, fraction.back().box.right);
    const auto middle = [](const PlacedLetter &letter) { return (letter.box.left + letter.box.right) / 2; };
    const Letter first = std::ranges::find_if(line, [&](const PlacedLetter &l) { return middle(l) >= left; });
    const Letter last = std::find_if(first, line.end(), [&](const PlacedLetter &l) { return middle(l) >= right; });
    std::optional<std::vector<PlacedLetter>> rest =
        left_over(first, last, left, fraction.back().box.bottom - fraction.front().box.top, read);
    if (!rest) {
        for (Letter letter = first; letter != last; ++letter)
            letter->character.confidence = std::min(letter->character.confidence, DOUBTFUL);
        return;
    }
    std::vector<PlacedLetter> number = std::move(*rest);
    const size_t at = size_t(first - line.begin()), figures = number.size();
    if (figures > 0)
        number.front().character.startsWord = first->character.startsWord;
    put(std::move(fraction), line, first, last);
    if (figures > 0) {
        line[at].character.startsWord = line[at + 1 < line.size() ? at + 1 : at].character.code == U'/';
        line.insert(line.begin() + long(at), number.begin(), number.end());
    }
}

// "12\u00BD" may come out as "1\u00BD": the ink of both figures is given to one.
void part_number(std::vector<PlacedLetter> &line, size_t i, const ReadPlace &read)
{
    constexpr float WIDE = 1.1f; // of its height
    if (!is_figure(line[i]) || float(line[i].box.width()) < WIDE * float(line[i].box.height()))
        return;
    std::vector<PlacedLetter> both = read(line[i].box);
    if (both.size() != 2 || !std::ranges::all_of(both, is_sure))
        return;
    both[0].character.startsWord = line[i].character.startsWord;
    both[1].character.startsWord = false;
    line[i] = std::move(both[0]);
    line.insert(line.begin() + long(i) + 1, std::move(both[1]));
}

// A line from the lower left to the upper right, from the left side of a letter's box.
struct Stroke {
    int foot, top;
    float at(float height) const { return float(top) + float(foot - top) * height; } // 0 is above
};

// That has ink all along, or beside it where a thin one is broken.
std::optional<Stroke> stroke_within(const PlacedLetter &letter)
{
    constexpr float LEAST = 0.38f, MOST = 0.9f, FOOT = 0.35f; // of its height; of its width
    constexpr int MISSED = 4, BESIDE = 1;                     // what a row costs
    constexpr float DEAREST = 0.4f;                           // for each row
    const int height = letter.box.height(), width = letter.box.width();
    std::vector<int> costs(size_t(height * width), MISSED);
    const auto fill = [&](const Run &run, int aside, int cost) {
        const int left = std::max(run.left - aside, letter.box.left),
                  right = std::min(run.right + aside, letter.box.right);
        std::fill_n(costs.begin() + (run.y - letter.box.top) * width + left - letter.box.left, right - left, cost);
    };
    for (const Run &run : letter.ink)
        fill(run, 1, BESIDE);
    for (const Run &run : letter.ink)
        fill(run, 0, 0);
    std::optional<Stroke> best;
    int least = int(DEAREST * float(height));
    for (int foot = 0; foot < int(FOOT * float(width)); ++foot)
        for (int top = foot + int(LEAST * float(height)); top < std::min(width, foot + int(MOST * float(height)));
             ++top) {
            int cost = 0;
            for (int y = 0; y < height && cost < least; ++y)
                cost += costs[size_t(y * width + top + (foot - top) * y / (height - 1))];
            if (cost < least) {
                least = cost;
                best = Stroke{foot, top};
            }
        }
    return best;
}

// The ink of a letter inside two places, and what is left of it between them.
std::array<PlacedLetter, 3> parts_of(const PlacedLetter &letter, const Box &above, const Box &below)
{
    std::array<PlacedLetter, 3> parts{
        {{letter.character, {}, {}}, {letter.character, {}, {}}, {letter.character, {}, {}}}};
    for (const Run &run : letter.ink) {
        const int first = run.y < above.bottom ? std::clamp(above.right, run.left, run.right) : run.left;
        const int last = run.y >= below.top ? std::clamp(below.left, first, run.right) : run.right;
        const std::pair<int, int> ranges[] = {{run.left, first}, {first, last}, {last, run.right}};
        for (size_t i = 0; i < parts.size(); ++i)
            if (ranges[i].first < ranges[i].second)
                parts[i].take({run.y, ranges[i].first, ranges[i].second});
    }
    return parts;
}

// The figures on both sides of a stroke within a letter, as far as they can be told.
struct Joined {
    Box above, below;
    std::vector<PlacedLetter> numerator, denominator;

    static bool is_told(const std::vector<PlacedLetter> &figure)
    {
        return figure.size() == 1 && is_sure(figure.front());
    }
    bool is_fraction() const
    {
        return is_told(numerator) && is_told(denominator) &&
               is_common(numerator.front().character.code, denominator.front().character.code);
    }
};

std::optional<Joined> figures_within(const PlacedLetter &letter, const ReadPlace &read)
{
    constexpr int LEAST = 14;                        // pixels
    constexpr float NARROW = 0.7f, WIDE = 1.6f;      // of its height
    constexpr float FIGURE[] = {0.5f, 0.56f, 0.44f}; // heights of the fraction
    const float height = float(letter.box.height()), width = float(letter.box.width());
    if (height < LEAST || width < NARROW * height || width > WIDE * height)
        return std::nullopt;
    const std::optional<Stroke> stroke = stroke_within(letter);
    if (!stroke)
        return std::nullopt;
    Joined joined;
    for (const float figure : FIGURE) {
        if (joined.numerator.size() != 1) {
            joined.above = {letter.box.left, letter.box.top, letter.box.left + int(stroke->at(figure)),
                            letter.box.top + int(figure * height)};
            joined.numerator = read(joined.above);
        }
        if (joined.denominator.size() != 1) {
            joined.below = {letter.box.left + int(stroke->at(1 - figure)) + 1, letter.box.bottom - int(figure * height),
                            letter.box.right, letter.box.bottom};
            joined.denominator = read(joined.below);
        }
    }
    return joined;
}

std::vector<PlacedLetter> fraction_of(const PlacedLetter &letter, const Joined &joined)
{
    std::array<PlacedLetter, 3> parts = parts_of(letter, joined.above, joined.below);
    parts[0].character = joined.numerator.front().character;
    parts[2].character = joined.denominator.front().character;
    return fraction_of(parts[0], parts[1], parts[2]);
}

void doubt(PlacedLetter &letter) { letter.character.confidence = std::min(letter.character.confidence, DOUBTFUL); }

// "\u00BD" whose parts touch comes out as a per cent sign or a 4, and a third as another fraction. The models see halves and
// quarters better than their parts.
void read_joined_fraction(std::vector<PlacedLetter> &line, size_t i, const ReadPlace &read)
{
    constexpr std::u32string_view FRACTIONS = U"\u00BC\u00BD\u00BE", MISTAKEN = U"%4\"\u201C\u201D\u00A5";
    PlacedLetter &letter = line[i];
    const bool isFraction = is_any_of(letter, FRACTIONS);
    const bool isMoney = is_any_of(letter, U"\u00A5") && i + 1 < line.size() && is_figure(line[i + 1]);
    if (!(isFraction || is_any_of(letter, MISTAKEN)) || isMoney)
        return;
    const std::optional<Joined> joined = figures_within(letter, read);
    if (!joined)
        return;
    if (joined->is_fraction() && !(isFraction && is_any_of(joined->denominator.front(), U"24"))) {
        put(fraction_of(letter, *joined), line, line.begin() + long(i), line.begin() + long(i) + 1);
        return;
    }
    const char32_t expected = letter.character.code == U'\u00BD' ? U'2' : U'4';
    if (letter.character.code == U'4' || (letter.character.code != U'%' && Joined::is_told(joined->denominator) &&
                                          joined->denominator.front().character.code != expected))
        doubt(letter);
}

} // namespace

void read_fractions(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                    const ReadPlace &read, const ReadPlace &readPart)
{
    for (uint32_t stroke : blobs) {
        if (!is_slanted_stroke(ink, stroke))
            continue;
        const uint32_t above = figure_beside(ink, blobs, stroke, true),
                       below = figure_beside(ink, blobs, stroke, false);
        if (above == stroke || below == stroke || above == below || is_ring(letter_of(ink, above)))
            continue;
        const std::vector<PlacedLetter> numerator = read(ink.blobs[above].box),
                                        denominator = read(ink.blobs[below].box);
        if (numerator.size() == 1 && denominator.size() == 1 &&
            is_common(numerator.front().character.code, denominator.front().character.code))
            put_apart(fraction_of(numerator.front(), letter_of(ink, stroke), denominator.front()), line, read);
    }
    for (size_t i = 0; i < line.size(); ++i)
        read_joined_fraction(line, i, readPart);
    for (size_t i = 1; i < line.size(); ++i)
        if (is_any_of(line[i], U"\u00BC\u00BD\u00BE") && !line[i].character.startsWord)
            part_number(line, i - 1, read);
}

} // namespace reading
