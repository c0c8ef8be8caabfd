#include "medians.h"
#include "print/place.h"

namespace reading {
namespace {

// Mean widths of the ink of '!' to '~' in common text fonts, in hundredths of a capital's height.
constexpr uint8_t USUAL_WIDTHS[] = {17,  42, 75, 65, 111, 97, 14,  35, 35, 52, 73,  22, 37,  18, 46, 66, 49,  66, 64,
                                    69,  65, 66, 65, 65,  66, 18,  22, 70, 73, 70,  56, 111, 98, 81, 89, 93,  80, 74,
                                    97,  95, 33, 57, 95,  77, 114, 95, 99, 78, 99,  90, 73,  84, 94, 96, 134, 94, 94,
                                    83,  31, 50, 31, 67,  75, 31,  66, 71, 59, 71,  63, 48,  68, 71, 27, 34,  72, 27,
                                    112, 71, 67, 71, 70,  48, 54,  43, 71, 71, 103, 70, 71,  60, 39, 10, 39,  70};

float usual_width(char32_t code)
{
    if (code > ' ' && code <= '~')
        return USUAL_WIDTHS[code - '!'] / 100.0f;
    switch (code) {
    case U'\u2018':
    case U'\u2019': return 0.18f;
    case U'\u201C':
    case U'\u201D':
    case U'\u201E': return 0.45f;
    case U'\u2014':
    case U'\u2026': return 1.2f;
    default: return 0.7f;
    }
}

} // namespace

float LetterWidths::of(char32_t code) const
{
    const auto known = learned_.find(code);
    return known == learned_.end() ? usual_width(code) : known->second;
}

void LetterWidths::learn(const std::vector<std::vector<PlacedLetter>> &lines)
{
    std::map<char32_t, std::vector<float>> seen;
    float ink = 0, usual = 0;
    for (const auto &line : lines)
        for (const PlacedLetter &letter : line) {
            seen[letter.character.code].push_back(float(letter.box.width()));
            ink += float(letter.box.width());
            usual += usual_width(letter.character.code);
        }
    for (auto &[code, widths] : seen) {
        // A letter seen once may have been placed wrongly.
        const float trust = float(widths.size()) / float(widths.size() + 1);
        learned_[code] = trust * median(widths) * usual / ink + (1 - trust) * usual_width(code);
    }
}

} // namespace reading
