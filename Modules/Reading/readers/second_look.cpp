#include "readers/second_look.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace reading {
namespace {

// Mean over the characters. Roots make many small doubts weigh more than a single large one: the models are sure of
// most characters, and less so of a whole line that they see badly.
float doubt(std::span<const CharacterLine> lines)
{
    float sum = 0;
    size_t count = 0;
    for (const CharacterLine &line : lines) {
        for (const Character &character : line)
            sum += std::sqrt(std::max(0.0f, 100 - character.confidence));
        count += line.size();
    }
    return count ? sum / float(count) : 10;
}

size_t count_characters(std::span<const CharacterLine> lines)
{
    size_t count = 0;
    for (const CharacterLine &line : lines)
        count += line.size();
    return count;
}

// Screens, hatching and noise: even faint print leaves some characters without doubt.
bool is_noise(std::span<const CharacterLine> lines)
{
    constexpr size_t ENOUGH_TO_TELL = 20;
    constexpr float HOPELESS = 2.7f;
    return count_characters(lines) >= ENOUGH_TO_TELL && doubt(lines) > HOPELESS;
}

// A little doubt of all letters comes with their typeface. Where they fray, some are hardly told, or none.
bool may_fray(std::span<const CharacterLine> lines)
{
    constexpr float SURE = 97; // per cent
    return lines.empty() || std::ranges::any_of(lines, [](const CharacterLine &line) {
               return std::ranges::any_of(line, [](const Character &letter) { return letter.confidence < SURE; });
           });
}

// With a dot in it a zero may be read as a round sign, and when it is soft as a 6 or an 8, though not for certain.
bool loses_zeros(std::span<const CharacterLine> again, std::span<const CharacterLine> old)
{
    constexpr float SURE = 99; // per cent
    const auto is_zero = [](const Character &letter) {
        return std::u32string_view(U"0@\u00A9\u00AE").find(letter.code) != std::u32string_view::npos;
    };
    const auto may_be_zero = [](const Character &letter) {
        return (letter.code == U'6' || letter.code == U'8') && letter.confidence < SURE;
    };
    const auto count = [](std::span<const CharacterLine> lines, auto is) {
        ptrdiff_t found = 0;
        for (const CharacterLine &line : lines)
            found += std::ranges::count_if(line, is);
        return found;
    };
    return count(again, is_zero) < count(old, is_zero) && count(again, may_be_zero) > 0;
}

// What amounts and forms need: points between figures, minus signs, and colons that stand alone, which may be specks below this
// confidence.
size_t count_marks(std::span<const CharacterLine> lines, float leastOfColons)
{
    constexpr std::u32string_view POINTS = U".,", DASHES = U"-\u2013\u2014\u2212";
    size_t count = 0;
    for (const CharacterLine &line : lines)
        for (size_t i = 0; i < line.size(); ++i) {
            const char32_t code = line[i].code;
            const bool begins = i == 0 || line[i].startsWord, ends = i + 1 == line.size() || line[i + 1].startsWord;
            const bool isBeforeFigure = !ends && is_digit(line[i + 1].code);
            count += (POINTS.find(code) != POINTS.npos && !begins && is_digit(line[i - 1].code) && isBeforeFigure) ||
                     (DASHES.find(code) != DASHES.npos && begins && isBeforeFigure) ||
                     (code == U':' && begins && ends && line[i].confidence >= leastOfColons);
        }
    return count;
}

// Reads again what gets a mode from `mode_of`; pictures of one mode together, which takes less time.
template <class ModeOf, class IsBetter>
void read_again(Reader &reader, std::span<const Picture *const> pictures, const StopTest &stop,
                std::vector<std::vector<CharacterLine>> &read, ModeOf mode_of, IsBetter is_better)
{
    std::vector<std::optional<ReadingMode>> modes;
    for (size_t i = 0; i < pictures.size(); ++i)
        modes.push_back(mode_of(i));
    for (size_t first = 0; first < modes.size(); ++first) {
        if (!modes[first])
            continue;
        const ReadingMode mode = *modes[first];
        std::vector<size_t> places;
        std::vector<const Picture *> alike;
        for (size_t i = first; i < modes.size(); ++i)
            if (modes[i] == mode) {
                places.push_back(i);
                alike.push_back(pictures[i]);
                modes[i].reset();
            }
        std::vector<std::vector<CharacterLine>> again = reader.read_all(alike, mode, stop);
        for (size_t i = 0; i < places.size(); ++i)
            if (std::vector<CharacterLine> &old = read[places[i]]; is_better(again[i], old))
                old = std::move(again[i]);
    }
}

} // namespace

void look_again(Reader &reader, std::span<const Picture *const> pictures, std::span<const int> letterHeights,
                const ReadingMode &mode, const StopTest &stop, std::vector<std::vector<CharacterLine>> &read)
{
    constexpr int LEAST = 3, SMALL = 30; // pixels; what is lower stays unreadable when enlarged
    constexpr int LARGE = 150, COMMON = 60;
    constexpr float DOUBTFUL = 0.8f, CLEARLY = 0.95f, CLEARLY_SOFT = 0.9f;
    constexpr float SCRAPS = 1.7f; // soft pieces of letters and drawings pass for some
    constexpr size_t WORD = 4;     // characters
    constexpr float NO_SPECK = 90; // per cent
    constexpr float SOFT = 0.055f; // of the letters' height: their strokes stay apart
    using Lines = std::vector<CharacterLine>;
    using Mode = std::optional<ReadingMode>;
    const auto is_doubtful = [&](size_t i) {
        return letterHeights[i] >= LEAST && doubt(read[i]) >= DOUBTFUL && !is_noise(read[i]);
    };
    read_again(
        reader, pictures, stop, read,
        [&](size_t i) -> Mode {
            const int height = letterHeights[i];
            if ((height >= SMALL && height <= LARGE) || !is_doubtful(i))
                return {};
            ReadingMode other = mode;
            other.scale = height > LARGE ? float(COMMON) / float(height) : 2;
            return other;
        },
        [](const Lines &again, const Lines &old) { return doubt(again) < CLEARLY * doubt(old); });

    read_again(
        reader, pictures, stop, read,
        [&](size_t i) -> Mode {
            if (letterHeights[i] > LARGE || !is_doubtful(i) || !may_fray(read[i]))
                return {};
            ReadingMode soft = mode;
            soft.scale = 2;
            soft.blur = std::max(1.0f, SOFT * float(letterHeights[i]));
            return soft;
        },
        // Faint marks may vanish, and a punched hole or a piece of a photograph looks like a letter.
        [&](const Lines &again, const Lines &old) {
            return doubt(again) < std::min(CLEARLY_SOFT * doubt(old), SCRAPS) && count_characters(again) >= WORD &&
                   count_marks(again, 0) >= count_marks(old, NO_SPECK) && !loses_zeros(again, old);
        });
}

} // namespace reading
