// The models know few of them. A 0 and a 1 are as low as an x, where a capital O or I would be as high as others. A 5 reaches
// below the line and no higher than the figures beside it: an s or S does not, and the stroke of a dollar does both.
#include <algorithm>
#include <string_view>

#include "chr.h"
#include "figures/figures.h"
#include "medians.h"
#include "print/zones.h"

namespace reading {
namespace {

using Word = std::span<ReadLetter>;

char16_t read_as(const ReadLetter &letter) { return I2U(letter.code); }
bool is_one_of(std::u16string_view codes, const ReadLetter &letter)
{
    return codes.find(read_as(letter)) != codes.npos;
}

std::vector<Word> words_of(ReadLine &line)
{
    std::vector<Word> words;
    for (size_t first = 0, end; first < line.size(); first = end) {
        for (end = first + 1; end < line.size() && !line[end].startsWord;)
            ++end;
        words.push_back({line.data() + first, end - first});
    }
    return words;
}

// What no low figure reaches: hardly more than an x, or less than a tall letter where no small ones stand beside it.
float limit_of_low(const ReadLine &line)
{
    constexpr float ABOVE_SMALL = 1.15f, BELOW_TALL = 0.85f;
    std::vector<int> heights, small;
    for (const ReadLetter &letter : line) {
        heights.push_back(letter.box.height());
        if (is_one_of(u"acemnorsuvwxz", letter))
            small.push_back(letter.box.height());
    }
    const float tall = BELOW_TALL * float(value_at(heights, heights.size() * 7 / 8));
    return small.size() > 1 ? std::min(tall, ABOVE_SMALL * float(median(small))) : tall;
}

// In a number whose other signs tell where it stands. Where its threes, fours, sevens and nines stand there, too, they are no
// old-style figures, and the dollar is one. Raised cents tell nothing of that; a dollar is taller than those figures.
void read_fives(Word word)
{
    constexpr std::u16string_view MISTAKEN = u"$\u00A7sS", ON_LINE = u"01268IOol.", BELOW_LINE = u"34579",
                                  OTHERS = u",:/-%";
    constexpr float BELOW = 0.2f; // of its height; the stroke of some dollars reaches 0.16
    constexpr float TALLER = 1.08f;
    int top = 0, foot = 0, tallest = 0; // of those that reach below the line
    for (const ReadLetter &letter : word) {
        if (is_figure(letter) || is_one_of(u"IOo", letter))
            top = std::max(top, letter.box.top);
        if (is_one_of(ON_LINE, letter))
            foot = std::max(foot, letter.box.bottom);
        else if (is_one_of(BELOW_LINE, letter))
            tallest = std::max(tallest, letter.box.height());
        else if (!is_one_of(OTHERS, letter) && !is_one_of(MISTAKEN, letter))
            return;
    }
    const auto reaches_below = [&](const ReadLetter &letter) {
        return float(letter.box.bottom - foot) > BELOW * float(letter.box.height());
    };
    if (!foot || std::ranges::any_of(word, [&](const ReadLetter &letter) {
            return is_one_of(BELOW_LINE, letter) && !reaches_below(letter);
        }))
        return;
    for (ReadLetter &letter : word) {
        const bool opensSection = &letter == &word.front() && is_one_of(u"\u00A7", letter);
        const bool isDollar =
            is_one_of(u"$", letter) && tallest && float(letter.box.height()) > TALLER * float(tallest);
        const int above = top ? top - letter.box.top : 0;
        if (is_one_of(MISTAKEN, letter) && !opensSection && !isDollar && reaches_below(letter) &&
            2 * above < letter.box.bottom - foot)
            letter.code = U2I(u'5');
    }
}

// Whether a word has capitals as low as this letter.
bool has_small_capitals(Word word, const ReadLetter &letter)
{
    return std::ranges::any_of(word, [&](const ReadLetter &other) {
        return ChrIsUpper(other.code) && !is_one_of(u"IO", other) &&
               10 * std::abs(other.box.height() - letter.box.height()) <= letter.box.height();
    });
}

void read_ones_and_noughts(const std::vector<Word> &words, size_t which, float limit)
{
    const Word word = words[which];
    const auto isMistaken = [&](const ReadLetter &letter) {
        return is_one_of(u"IOo", letter) && float(letter.box.height()) < limit;
    };
    const auto first = std::ranges::find_if(word, isMistaken);
    if (first == word.end() || !std::ranges::all_of(word, [&](const ReadLetter &letter) {
            return isMistaken(letter) || is_figure(letter) || is_one_of(u".,:/-%", letter);
        }))
        return;
    if (!std::ranges::any_of(word, ChrIsDigit, &ReadLetter::code) &&
        (std::ranges::none_of(word, [](const ReadLetter &letter) { return is_one_of(u"I", letter); }) ||
         (which > 0 && has_small_capitals(words[which - 1], *first)) ||
         (which + 1 < words.size() && has_small_capitals(words[which + 1], *first))))
        return;
    for (ReadLetter &letter : word)
        if (isMistaken(letter))
            letter.code = U2I(is_one_of(u"I", letter) ? u'1' : u'0');
}

} // namespace

void read_old_figures(const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones)
{
    for (size_t zone = 0; zone < zones.size(); ++zone)
        for (ReadLine &line : zones[zone].lines) {
            if (is_limited(jobs[zone].allowed))
                break;
            const float limit = limit_of_low(line);
            const std::vector<Word> words = words_of(line);
            for (size_t i = 0; i < words.size(); ++i) {
                read_fives(words[i]);
                read_ones_and_noughts(words, i, limit);
            }
        }
}

} // namespace reading
