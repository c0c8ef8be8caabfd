// Of their ink nothing is left that tells, but of the text: no sentence begins with a small letter behind a whole word, and in a
// row of numbers none ends one. Abbreviations are the rare exception.
#include <algorithm>
#include <span>

#include "chr.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr size_t WHOLE_WORD = 4; // letters; shorter ones before a full stop are mostly abbreviated

// From its first letter to the one before the full stop.
std::span<const ReadLetter> word_before(const ReadLine &line, size_t stop)
{
    size_t first = stop - 1;
    while (first > 0 && !line[first].startsWord)
        --first;
    return {&line[first], stop - first};
}

bool is_whole_word(std::span<const ReadLetter> word)
{
    return word.size() >= WHOLE_WORD &&
           std::ranges::all_of(word, [](const ReadLetter &letter) { return letter.known && ChrIsAlpha(letter.code); });
}

// A small letter behind a whole word, and the numbers of an index: "cables. 24. 81".
bool goes_on(const ReadLine &line, size_t stop)
{
    const std::span<const ReadLetter> word = word_before(line, stop);
    const ReadLetter &next = line[stop + 1];
    const bool beginsLine = word.data() == line.data();
    return is_whole_word(word)
               ? ChrIsLower(next.code) || (beginsLine && is_figure(next))
               : !beginsLine && std::ranges::all_of(word, ChrIsDigit, &ReadLetter::code) && is_figure(next);
}

} // namespace

void read_lost_tails(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr size_t ENOUGH_TO_TELL = 3; // a single one may stand before a name in small letters
    constexpr size_t PART = 10; // of the page's commas: where fewer are lost, a sentence begins with such a name
    if (!page.shades.empty())
        return;
    std::vector<ReadLetter *> beforeNumbers, beforeWords;
    size_t whole = 0;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (is_limited(page.jobs[i].allowed))
            continue;
        for (ReadLine &line : zones[i].lines) {
            whole += size_t(std::ranges::count(line, U2I(u','), &ReadLetter::code));
            for (size_t k = 1; k + 1 < line.size(); ++k)
                if (line[k].code == U2I(u'.') && !line[k].startsWord && line[k + 1].startsWord && goes_on(line, k))
                    (is_figure(line[k + 1]) ? beforeNumbers : beforeWords).push_back(&line[k]);
        }
    }
    if (beforeNumbers.size() + beforeWords.size() < ENOUGH_TO_TELL)
        return;
    for (ReadLetter *comma : beforeNumbers)
        comma->code = U2I(u',');
    if (beforeWords.size() >= whole / PART)
        for (ReadLetter *comma : beforeWords)
            comma->code = U2I(u',');
}

} // namespace reading
