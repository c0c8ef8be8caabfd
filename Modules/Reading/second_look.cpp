#include "second_look.h"

#include <algorithm>
#include <cmath>
#include <span>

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

// Screens, hatching and noise: even faint print leaves some characters without doubt.
bool is_noise(std::span<const CharacterLine> lines)
{
    constexpr size_t ENOUGH_TO_TELL = 20;
    constexpr float HOPELESS = 2.7f;
    size_t count = 0;
    for (const CharacterLine &line : lines)
        count += line.size();
    return count >= ENOUGH_TO_TELL && doubt(lines) > HOPELESS;
}

} // namespace

std::vector<CharacterLine> look_again(Reader &reader, const Picture &picture, std::vector<CharacterLine> lines,
                                      ReadingMode mode, int letterHeight, const StopTest &stop)
{
    constexpr int LEAST = 3, SMALL = 30; // pixels; what is lower stays unreadable when enlarged
    constexpr int LARGE = 150, COMMON = 60;
    constexpr float DOUBTFUL = 0.8f, CLEARLY = 0.95f;
    const bool other = (letterHeight >= LEAST && letterHeight < SMALL) || letterHeight > LARGE;
    if (!other || doubt(lines) < DOUBTFUL || is_noise(lines))
        return lines;
    mode.scale = letterHeight > LARGE ? float(COMMON) / float(letterHeight) : 2;
    std::vector<CharacterLine> again = reader.read(picture, mode, stop);
    if (again.size() != lines.size())
        return doubt(again) < CLEARLY * doubt(lines) ? again : lines;
    for (size_t i = 0; i < lines.size(); ++i)
        if (doubt({&again[i], 1}) < CLEARLY * doubt({&lines[i], 1}))
            lines[i] = std::move(again[i]);
    return lines;
}

std::vector<CharacterLine> read_carefully(Reader &reader, const Picture &picture, ReadingMode mode, int letterHeight,
                                          const StopTest &stop)
{
    return look_again(reader, picture, reader.read(picture, mode, stop), mode, letterHeight, stop);
}

} // namespace reading
