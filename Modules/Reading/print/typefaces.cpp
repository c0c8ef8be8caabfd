// With serifs or without, upright or slanted.
#include <algorithm>
#include <string_view>

#include "medians.h"
#include "print/measured_lines.h"

namespace reading {
namespace {

// These end in a bow or below the line there, with serifs or without.
bool bends_in_italics(uint16_t code)
{
    return std::string_view("fmnr").find(char(code & 0xFF)) != std::string_view::npos;
}

bool leans(const Line &line)
{
    return 2 * std::ranges::count_if(*line.letters, [](const ReadLetter &letter) { return letter.slant > 1; }) >
           std::ssize(*line.letters);
}

} // namespace

std::vector<float> measure_feet(const ReadLine &line)
{
    std::vector<float> feet;
    for (const ReadLetter &letter : line)
        if (letter.foot > 0 && !(letter.slant > 1 && bends_in_italics(letter.code)))
            feet.push_back(letter.foot);
    return feet;
}

// Lines that say little go with their zone, and such zones with their page.
void mark_serifs(std::span<Line> zone, const std::vector<float> &feetOfPage)
{
    std::vector<float> all;
    for (const Line &line : zone)
        add(all, line.feet);
    for (Line &line : zone) {
        const std::vector<float> &telling = !line.feet.empty() ? line.feet : !all.empty() ? all : feetOfPage;
        line.serif = line.fixedPitch || telling.empty() || median(telling) >= SERIF;
    }
}

// Lines of one size and weight are set in one typeface, unless a line clearly shows another. Italics show it badly.
void settle_serifs(std::vector<Line> &lines)
{
    constexpr float SAME_SIZE = 0.08f;
    const auto bold = [](const Line &line) { return !line.words.empty() && line.words.front().bold; };
    for (Line &line : lines) {
        const bool leaning = leans(line);
        const float own = median(line.feet);
        if (line.fixedPitch || (!leaning && (own > CLEAR_SERIF || (own > 0 && own < CLEARLY_NONE))))
            continue;
        std::vector<float> feet;
        for (const Line &other : lines)
            if (!other.fixedPitch && bold(other) == bold(line) && leans(other) == leaning &&
                alike(other.capital, line.capital, SAME_SIZE))
                add(feet, other.feet);
        if (!feet.empty())
            line.serif = median(feet) >= SERIF;
    }
}

// A word that does not tell, or only with a letter or two, goes with its neighbours. So does a number: figures lean by
// themselves, and of 107 that looked slanted between upright words three were.
void mark_italic(std::vector<Line> &lines)
{
    std::vector<Word *> words;
    std::vector<bool> sure;
    for (Line &line : lines)
        for (Word &word : line.words) {
            const std::span<const ReadLetter> letters(line.letters->data() + word.first, word.last - word.first);
            const float slant = letters.front().slant;
            word.italic = slant > 1;
            words.push_back(&word);
            sure.push_back(slant > 0 && letters.size() >= 3 && std::ranges::any_of(letters, is_letter));
        }
    for (size_t i = 0; i < words.size(); ++i) {
        if (sure[i])
            continue;
        const bool before = i > 0 && words[i - 1]->italic;
        size_t next = i + 1;
        while (next < words.size() && !sure[next])
            ++next;
        const bool after = next < words.size() ? words[next]->italic : before;
        if (before == after)
            words[i]->italic = before;
    }
}

} // namespace reading
