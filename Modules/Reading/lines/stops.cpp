// A full stop is square and stands on the line, close behind a letter and with a little room before the next one. A piece
// of a broken figure has none.
#include "lines/stops.h"

#include <algorithm>
#include <climits>

#include "lines/lines.h"

namespace reading {
namespace {

// In type that gives every letter the same room a stop stands halfway between two letters.
bool is_halfway(float behind, float ahead)
{
    constexpr float FARTHEST = 0.7f, UNEVEN = 0.15f; // heights of a letter
    return behind <= FARTHEST && std::abs(behind - ahead) <= UNEVEN;
}

std::vector<uint32_t> in_no_line(const Ink &ink, const std::vector<TextLine> &lines)
{
    std::vector<bool> used(ink.blobs.size());
    for (const TextLine &line : lines)
        for (uint32_t blob : line.blobs)
            used[blob] = true;
    std::vector<uint32_t> rest;
    for (uint32_t i = 0; i < ink.blobs.size(); ++i)
        if (!used[i])
            rest.push_back(i);
    return rest;
}

} // namespace

Print print_of(const Ink &ink, uint32_t blob) { return {ink.blobs[blob].box, ink.runs_of(ink.blobs[blob])}; }

int room_between(const Print &stop, const Print &other)
{
    int room = INT_MAX;
    for (const Run &run : other.ink)
        if (run.y >= stop.box.top && run.y < stop.box.bottom)
            room = std::min(room, -overlap(run.left, run.right, stop.box.left, stop.box.right));
    return room;
}

bool is_stop(const Print &stop, const Print &last, const Print &next, int height, float leastRoom)
{
    constexpr int THINNEST = 2;                                                  // pixels
    constexpr float SMALLEST = 0.08f, LARGEST = 0.33f, CLOSE = 0.4f, ON = 0.07f; // heights of a letter
    constexpr float HANGING = 0.2f;                                              // of a 7 over it
    constexpr float APART = 0.3f;                                                // from letter to letter
    const Box &box = stop.box;
    const auto [least, most] = std::minmax({box.width(), box.height()});
    const auto of_height = [=](int length) { return float(length) / float(height); };
    const auto is_on_line = [&](const Box &letter) {
        return std::abs(box.bottom - letter.bottom) <= std::max(1, int(ON * float(height)));
    };
    const float behind = of_height(box.left - last.box.right), ahead = of_height(next.box.left - box.right);
    return least >= THINNEST && of_height(least) >= SMALLEST && of_height(most) <= LARGEST &&
           most - least <= std::max(1, least / 3) && (is_on_line(last.box) || is_on_line(next.box)) &&
           behind >= -HANGING && (behind <= CLOSE || (!next.ink.empty() && is_halfway(behind, ahead))) &&
           room_between(stop, last) > 0 &&
           (next.ink.empty() ||
            (of_height(next.box.left - last.box.right) >= APART && of_height(room_between(stop, next)) >= leastRoom));
}

void find_small_stops(const Ink &ink, std::vector<TextLine> &lines)
{
    const std::vector<uint32_t> specks = in_no_line(ink, lines);
    for (TextLine &line : lines) {
        std::vector<uint32_t> stops, letters;
        const int height = median_height(ink, line.blobs);
        for (uint32_t blob : line.blobs)
            if (2 * ink.blobs[blob].box.height() >= height)
                letters.push_back(blob);
        const auto left_of = [&](uint32_t blob) { return ink.blobs[blob].box.left; };
        std::ranges::sort(letters, {}, left_of);
        for (uint32_t speck : specks) {
            const Print stop = print_of(ink, speck);
            if (stop.box.top < line.box.top || stop.box.bottom > line.box.bottom)
                continue;
            const auto next = std::ranges::upper_bound(letters, stop.box.left, {}, left_of);
            if (next != letters.begin() &&
                is_stop(stop, print_of(ink, next[-1]), next == letters.end() ? Print{} : print_of(ink, *next), height))
                stops.push_back(speck);
        }
        line.blobs.insert(line.blobs.end(), stops.begin(), stops.end());
    }
}

} // namespace reading
