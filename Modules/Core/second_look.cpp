#include "second_look.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace core {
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
    constexpr size_t EnoughToTell = 20;
    constexpr float Hopeless = 2.7f;
    size_t count = 0;
    for (const CharacterLine &line : lines)
        count += line.size();
    return count >= EnoughToTell && doubt(lines) > Hopeless;
}

} // namespace

std::vector<CharacterLine> read_carefully(Reader &reader, const Picture &picture, ReadingMode mode, int letterHeight,
                                          const StopTest &stop)
{
    constexpr int Least = 3, Small = 30; // pixels; what is lower stays unreadable when enlarged
    constexpr float Doubtful = 0.8f, Clearly = 0.95f;
    std::vector<CharacterLine> lines = reader.read(picture, mode, stop);
    if (letterHeight < Least || letterHeight >= Small || doubt(lines) < Doubtful || is_noise(lines))
        return lines;
    mode.enlarged = true;
    std::vector<CharacterLine> again = reader.read(picture, mode, stop);
    if (again.size() != lines.size())
        return doubt(again) < Clearly * doubt(lines) ? again : lines;
    for (size_t i = 0; i < lines.size(); ++i)
        if (doubt({&again[i], 1}) < Clearly * doubt({&lines[i], 1}))
            lines[i] = std::move(again[i]);
    return lines;
}

} // namespace core
