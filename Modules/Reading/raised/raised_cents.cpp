#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>

#include "print/put_letters.h"
#include "raised/raised.h"

namespace reading {
namespace {

struct Price {
    Box amount, cents;
    Box first;       // sign or figure
    size_t stop = 0; // between them, 0 for none
};

// `row`: the line's blobs from left to right. The amount ends with that one.
std::optional<Price> price_at(std::span<const Box> row, size_t last)
{
    constexpr float NEAR = 0.28f, APART = 0.38f;              // from figure to figure; around a 1 there is more white
    constexpr float STOP = 0.55f, LEAST = 0.4f, MOST = 0.9f;  // heights of a stop, also a bold comma, and the cents
    constexpr float LIFT = 0.2f, LEVEL = 0.2f, LOWEST = 0.8f; // what is on the line, and how low
    constexpr int WIDE = 11, HIGH = 10;                       // a ring, also a broken one, is round
    const Box &figure = row[last];
    const float height = float(figure.height()); // all are parts of it
    const auto is_near = [&](size_t i, float reach) {
        return i > 0 && i < row.size() && float(row[i].left - row[i - 1].right) < reach * height;
    };
    const auto is_on_line = [&](const Box &box) {
        return float(box.height()) > LOWEST * height && float(std::abs(box.bottom - figure.bottom)) < LEVEL * height;
    };
    Price price{figure, {}, {}};
    size_t next = last + 1, count = 0;
    if (is_near(next, NEAR) && float(row[next].height()) < STOP * height &&
        2 * row[next].top > figure.top + figure.bottom)
        price.stop = next++;
    for (; is_near(next, NEAR); ++next, ++count) {
        const Box &box = row[next];
        if (float(figure.bottom - box.bottom) < LIFT * height || float(box.height()) < LEAST * height ||
            float(box.height()) > MOST * height)
            return std::nullopt;
        price.cents.add(box);
    }
    if (count == 0 || count > 2 || HIGH * price.cents.width() < WIDE * price.cents.height()) // they may touch
        return std::nullopt;
    size_t first = last;
    while (is_near(first, APART) && is_on_line(row[first - 1]))
        price.amount.add(row[--first]);
    price.first = row[first];
    return price;
}

// By its looks alone: without a figure behind it on the line the models take it for other signs.
PlacedLetter stop_of(const Blob &blob, const Ink &ink, const Box &figure)
{
    constexpr int HANGS = 10;  // a comma, by a tenth of the figure before it
    constexpr float SURE = 99; // per cent
    const std::span<const Run> runs = ink.runs_of(blob);
    const bool isComma = HANGS * (blob.box.bottom - figure.bottom) > figure.height();
    return {{isComma ? U',' : U'.', blob.box, SURE, false}, blob.box, {runs.begin(), runs.end()}};
}

// The marks of a closing quote are as high as small cents, and the line also takes cents for one. But it is less sure of these, and
// most figures have white within, where the marks are solid.
bool is_quote(const Box &cents, const std::vector<PlacedLetter> &line, const Ink &ink,
              const std::vector<uint32_t> &blobs)
{
    constexpr float SURE = 98;              // per cent
    constexpr int RUNS = 11, OF_SOLID = 10; // also where an edge is frayed
    const auto is_mark = [&](const PlacedLetter &letter) {
        return is_any_of(letter, U"\u201C\u201D") && letter.character.confidence >= SURE &&
               !common(letter.box, cents).empty();
    };
    const auto has_white = [&](uint32_t number) {
        const Blob &blob = ink.blobs[number];
        return !common(blob.box, cents).empty() && OF_SOLID * int(ink.runs_of(blob).size()) > RUNS * blob.box.height();
    };
    return std::ranges::any_of(line, is_mark) && std::ranges::none_of(blobs, has_white);
}

bool is_currency(const PlacedLetter &letter) { return is_any_of(letter, U"$\u00A3\u20AC"); }
bool is_of_amount(const PlacedLetter &letter) { return is_figure(letter) || is_currency(letter); }

} // namespace

void read_raised_cents(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                       const ReadPlace &read)
{
    if (std::ranges::none_of(line, is_figure))
        return;
    std::vector<uint32_t> sorted = blobs;
    std::ranges::sort(sorted, {}, [&](uint32_t blob) { return ink.blobs[blob].box.left; });
    std::vector<Box> row;
    for (const uint32_t blob : sorted)
        row.push_back(ink.blobs[blob].box);
    for (size_t i = 0; i < row.size(); ++i) {
        const std::optional<Price> price = price_at(row, i);
        const auto is_there = [&](const PlacedLetter &l) {
            return is_figure(l) && !(common(l.box, price->amount).empty() && common(l.box, price->cents).empty());
        };
        if (!price || std::ranges::none_of(line, is_there) || is_quote(price->cents, line, ink, sorted))
            continue;
        std::vector<PlacedLetter> letters = read(price->amount);
        std::vector<PlacedLetter> cents = read(price->cents);
        for (PlacedLetter &letter : cents)
            if (is_any_of(letter, U"oO"))
                letter.character.code = U'0';
        while (!letters.empty() && !is_of_amount(letters.back())) // what is near shows in shades of grey
            letters.pop_back();
        if (std::ranges::none_of(letters, is_figure) || !std::ranges::all_of(letters, is_of_amount) ||
            cents.size() != 2 || !std::ranges::all_of(cents, is_figure))
            continue;
        const auto old =
            std::ranges::find_if(line, [&](const PlacedLetter &l) { return !common(l.box, price->first).empty(); });
        const bool startsWord = old == line.end() || old->character.startsWord;
        if (old != line.end() && is_currency(*old)) // the line tells more of it
            letters.front().character.code = old->character.code;
        if (price->stop)
            letters.push_back(stop_of(ink.blobs[sorted[price->stop]], ink, row[i]));
        letters.insert(letters.end(), cents.begin(), cents.end());
        Box whole = price->amount;
        whole.add(price->cents);
        if (price->stop)
            whole.add(row[price->stop]);
        put_letters(line, whole, std::move(letters));
        const auto first = std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left >= whole.left; });
        first->character.startsWord = startsWord;
    }
}

} // namespace reading
