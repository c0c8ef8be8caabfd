#include <algorithm>

#include "figures/figures.h"

namespace reading {
namespace {

bool is_figure_or_fraction(const PlacedLetter &letter)
{
    return is_any_of(letter, U"0123456789\u00B9\u00B2\u00B3\u00BC\u00BD\u00BE");
}

// The letter has ink of the blob; what is missing from it are specks.
bool has(const PlacedLetter &letter, const Blob &blob, std::span<const Run> runs)
{
    if (common(letter.box, blob.box).empty())
        return false;
    const Run &middle = runs[runs.size() / 2];
    return std::ranges::any_of(letter.ink, [&](const Run &run) {
        return run.y == middle.y && run.left < middle.right && middle.left < run.right;
    });
}

} // namespace

void doubt_figures_beside_overlooked_ink(std::vector<PlacedLetter> &line, const Ink &ink,
                                         const std::vector<uint32_t> &blobs)
{
    constexpr float LEAST = 0.4f, MOST = 1.3f, NEAR = 0.35f, DOUBTFUL = 90; // heights of a tall letter; per cent
    const float tall = tall_height(line);
    if (tall <= 0 || std::ranges::none_of(line, is_figure_or_fraction))
        return;
    for (const uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        const float height = float(blob.box.height()) / tall;
        if (height < LEAST || height > MOST ||
            std::ranges::any_of(line, [&](const PlacedLetter &l) { return has(l, blob, ink.runs_of(blob)); }))
            continue;
        for (PlacedLetter &letter : line)
            if (is_figure_or_fraction(letter) &&
                -float(overlap(letter.box.left, letter.box.right, blob.box.left, blob.box.right)) < NEAR * tall)
                letter.character.confidence = std::min(letter.character.confidence, DOUBTFUL);
    }
}

} // namespace reading
