/*
 * Decides for each letter whether it stays suspect, in two passes over the page. The first gives
 * every letter of a word with a doubtful or changed letter LETTER_ORIGIN_WORD; the second judges
 * each letter by that mark, the suspect mark of its word and the level. The passes cannot be
 * merged, because a letter may stand before the doubtful one that marks its word.
 */
#include "Spell/suspect_level.h"

#include <algorithm>

namespace spell {
namespace {

constexpr uint32_t DOUBTFUL = LETTER_ORIGIN_DOUBTFUL, CHANGED = LETTER_ORIGIN_CHANGED;

// Letters behind the last word end belong to none.
void mark_doubtful_words(std::span<LETTER> letters)
{
    for (size_t first = 0, i = 0; i < letters.size(); ++i) {
        if (!(letters[i].ends & LETTER_END_WORD))
            continue;
        // The end letter belongs to the word: first 3 and an end at 5 give letters 3, 4 and 5.
        const std::span<LETTER> word = letters.subspan(first, i + 1 - first);
        if (std::any_of(word.begin(), word.end(), [](const LETTER &l) { return l.origin & (DOUBTFUL | CHANGED); }))
            for (LETTER &letter : word)
                letter.origin |= LETTER_ORIGIN_WORD;
        first = i + 1;
    }
}

void mark(LETTER &letter, bool suspect)
{
    letter.doubt = uint8_t(suspect ? letter.doubt | LETTER_DOUBT_SUSPECT : letter.doubt & ~LETTER_DOUBT_SUSPECT);
}

void apply(LETTER &letter, uint32_t level, bool checks)
{
    constexpr uint8_t SUREST_OF_SUSPECTS = LETTER_DOUBT_SUSPECT - 1;
    const bool inSuspectWord = letter.doubt & LETTER_DOUBT_WORD, inDoubtfulWord = letter.origin & LETTER_ORIGIN_WORD;
    const bool doubtful = letter.origin & (DOUBTFUL | CHANGED), outside = letter.marks & LETTER_MARK_OUTSIDE_SET;
    const bool isRead = letter.code != CHR_REJECTED;
    // Stands before the test for rejected letters, so that level 4 marks those outside the set
    // too.
    if (level == 4 && outside)
        mark(letter, true);
    if (!isRead)
        return;
    switch (level) {
    case 0: mark(letter, false); break;
    case 1:
        if (!inSuspectWord)
            mark(letter, false);
        else if (letter.origin & DOUBTFUL || outside)
            mark(letter, true);
        break;
    case 2:
        if (!inSuspectWord)
            mark(letter, false);
        // Has to follow the clearing above: a doubtful letter of a word that is not suspect is
        // cleared there and marked again here.
        if ((inSuspectWord || inDoubtfulWord) && (doubtful || outside))
            mark(letter, true);
        break;
    case 3:
        if (outside)
            mark(letter, true);
        if ((inSuspectWord || inDoubtfulWord) && doubtful)
            mark(letter, true);
        if (!inSuspectWord && !inDoubtfulWord && letter.doubt >= LETTER_DOUBT_SUSPECT)
            letter.doubt = SUREST_OF_SUSPECTS;
        break;
    case 4:
        if (doubtful)
            mark(letter, true);
        break;
    default: return;
    }
    if (level < 2 || (!checks && inSuspectWord))
        letter.doubt &= uint8_t(~LETTER_DOUBT_WORD);
}

} // namespace

void apply_suspect_level(std::span<LETTER> letters, uint32_t level, bool checks)
{
    mark_doubtful_words(letters);
    for (LETTER &letter : letters)
        apply(letter, level, checks);
}

} // namespace spell
