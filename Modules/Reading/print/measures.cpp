#include "print/measures.h"

#include <algorithm>

#include "chr.h"
#include "medians.h"

namespace reading {
namespace {

// Horizontal runs across a stroke are about as long as it is wide; those along a bar are longer and left out.
float stroke_width(const PlacedLetter &letter)
{
    std::vector<int> lengths;
    for (const Run &run : letter.ink)
        lengths.push_back(run.right - run.left);
    const int usual = median(lengths), limit = usual + std::max(1, usual / 2);
    float sum = 0;
    int count = 0;
    for (int length : lengths)
        if (length <= limit) {
            sum += float(length);
            ++count;
        }
    return sum / float(count);
}

uint16_t internal_code(char32_t unicode)
{
    uint16_t code = 0;
    if (unicode > 0xFFFF || ChrConvFromUnicode(char16_t(unicode), &code) != ZOV_OK || !code)
        return CHR_REJECTED;
    return code;
}

// A rule close to the feet of a letter.
bool is_underlined(const Box &letter, const std::vector<Box> &rules)
{
    const int x = (letter.left + letter.right) / 2, reach = std::max(3, letter.height() / 3);
    return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
        return x >= rule.left && x < rule.right && rule.top > letter.bottom - reach &&
               rule.top <= letter.bottom + reach;
    });
}

std::array<uint16_t, 2> others_of(const Character &character)
{
    std::array<uint16_t, 2> codes{};
    size_t count = 0;
    for (char32_t other : character.others)
        if (const uint16_t code = other ? internal_code(other) : uint16_t(CHR_REJECTED);
            code != CHR_REJECTED && other != character.code)
            codes[count++] = code;
    return codes;
}

} // namespace

ReadLetter measure_letter(const PlacedLetter &letter, const std::vector<Box> &rules)
{
    return {internal_code(letter.character.code),
            letter.box,
            letter.character.confidence,
            stroke_width(letter),
            letter.character.startsWord,
            is_underlined(letter.box, rules),
            0,
            others_of(letter.character),
            letter.character.known,
            measure_foot(letter)};
}

void measure_words(const std::vector<PlacedLetter> &letters, ReadLine &line)
{
    for (size_t first = 0; first < line.size();) {
        size_t last = first + 1;
        while (last < line.size() && !line[last].startsWord)
            ++last;
        const float slant = measure_slant({letters.data() + first, last - first});
        for (; first < last; ++first)
            line[first].slant = slant;
    }
}

} // namespace reading
