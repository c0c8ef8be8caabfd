// Upright strokes gather their ink in few columns. The sum of the squared columns is compared between small and large
// shears. Letters with strokes of their own slant are left out.
#include <algorithm>
#include <cmath>
#include <string_view>

#include "print/measures.h"

namespace reading {
namespace {

constexpr float STEP = 0.05f;                                // of the shears, as run over rise
constexpr int LEAST = -1, UPRIGHT = 1, ITALIC = 3, MOST = 6; // in steps; italics lean by 0.2 to 0.25

bool tells_slant(char32_t code)
{
    const bool letter =
        (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z') || (code >= U'0' && code <= U'9');
    return letter && std::u32string_view(U"AKMNVWXYZkvwxyz1247").find(code) == std::u32string_view::npos;
}

} // namespace

float measure_slant(std::span<const PlacedLetter> word)
{
    Box box;
    for (const PlacedLetter &letter : word)
        if (tells_slant(letter.character.code))
            box.add(letter.box);
    if (box.empty())
        return 0;
    const int rim = int(STEP * MOST * float(box.height())) + 1;
    double upright = 0, italic = 0;
    for (int step = LEAST; step <= MOST; ++step) {
        std::vector<int> columns(size_t(box.width() + 2 * rim + 1));
        for (const PlacedLetter &letter : word) {
            if (!tells_slant(letter.character.code))
                continue;
            for (const Run &run : letter.ink) {
                const int shift = rim - box.left + int(std::lround(STEP * float(step) * float(run.y - box.top)));
                ++columns[size_t(run.left + shift)];
                --columns[size_t(run.right + shift)];
            }
        }
        double sum = 0;
        int ink = 0;
        for (int change : columns) {
            ink += change;
            sum += double(ink) * ink;
        }
        if (step <= UPRIGHT)
            upright = std::max(upright, sum);
        else if (step >= ITALIC)
            italic = std::max(italic, sum);
    }
    return float(italic / upright);
}

} // namespace reading
