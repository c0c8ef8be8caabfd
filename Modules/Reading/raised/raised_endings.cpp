#include <algorithm>
#include <string_view>

#include "print/put_letters.h"
#include "raised/raised.h"

namespace reading {
namespace {

// Of the number that ends with a letter; empty where none does.
std::u32string_view ending_of(const std::vector<PlacedLetter> &line, size_t last)
{
    if (!is_figure(line[last]))
        return {};
    const bool isTeen = last > 0 && !line[last].character.startsWord && line[last - 1].character.code == U'1';
    const char32_t code = isTeen ? U'0' : line[last].character.code;
    return code == U'1' ? U"st" : code == U'2' ? U"nd" : code == U'3' ? U"rd" : U"th";
}

// What stands raised and close behind a figure, which may have been given its ink. `row`: the line's blobs from left to right.
Box raised_behind(const Box &figure, const std::vector<Box> &row)
{
    constexpr float LIFT = 0.2f, NEAR = 0.25f, LEAST = 0.25f, HIGHEST = 0.95f, REACH = 0.6f; // heights of the figure
    constexpr float STOP = 0.3f;                                                             // a comma's above the line
    const auto own = std::ranges::find_if(row, [&](const Box &box) {
        return box.left >= figure.left && box.bottom == figure.bottom && 2 * box.height() > figure.height();
    });
    if (own == row.end() || own->left >= figure.right)
        return {};
    const float height = float(own->height());
    Box raised;
    int right = own->right;
    for (auto box = own + 1; box != row.end() && float(box->left - right) <= NEAR * height; ++box) {
        if (float(own->bottom - box->top) < STOP * height)
            break; // a comma or full stop
        if (float(own->bottom - box->bottom) < LIFT * height || float(box->height()) < LEAST * height ||
            float(box->height()) > HIGHEST * height || float(own->top - box->top) > REACH * height)
            return {}; // the word goes on upon the line
        raised.add(*box);
        right = std::max(right, box->right);
    }
    return raised;
}

// A comma or full stop that got ink of the ending instead of its own.
void lead_stop_to_its_ink(std::vector<PlacedLetter> &line, const Box &ending, const Ink &ink,
                          const std::vector<uint32_t> &blobs)
{
    const auto stop = std::ranges::find_if(
        line, [&](const PlacedLetter &l) { return is_any_of(l, U".,") && !common(l.box, ending).empty(); });
    const auto own = std::ranges::find_if(blobs, [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        return box.top >= ending.bottom && 2 * box.left > ending.left + ending.right &&
               box.left - ending.right < ending.height();
    });
    if (stop == line.end() || own == blobs.end())
        return;
    PlacedLetter led{stop->character, {}, {}};
    for (const Run &run : ink.runs_of(ink.blobs[*own]))
        led.take(run);
    *stop = std::move(led);
}

bool spell(const std::vector<PlacedLetter> &letters, std::u32string_view word)
{
    return std::ranges::equal(letters, word, {}, [](const PlacedLetter &l) { return l.character.code; });
}

} // namespace

void read_raised_endings(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadPlace &read)
{
    constexpr float NARROWEST = 0.45f; // heights of the figure: two letters
    if (std::ranges::none_of(line, is_figure))
        return;
    std::vector<Box> row;
    for (const uint32_t blob : blobs)
        row.push_back(ink.blobs[blob].box);
    std::ranges::sort(row, {}, &Box::left);
    for (size_t i = 0; i < line.size(); ++i) {
        const std::u32string_view ending = ending_of(line, i);
        const Box place = ending.empty() ? Box{} : raised_behind(line[i].box, row);
        if (ending.empty() || float(place.width()) < NARROWEST * float(line[i].box.height()))
            continue;
        std::vector<PlacedLetter> letters = read(place);
        if (!spell(letters, ending)) // an inch mark is read as letters, too
            continue;
        lead_stop_to_its_ink(line, place, ink, blobs);
        put_letters(line, place, std::move(letters));
    }
}

} // namespace reading
