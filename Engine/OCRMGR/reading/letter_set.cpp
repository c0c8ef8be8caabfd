// Engines call back without a context, on the thread that called them.
#include "OCRMGR/reading/letter_set.h"

#include <new>

namespace {

thread_local std::vector<LETTER> *open = nullptr;

ZOVERR append(const LETTER *letter)
{
    if (!letter)
        return ZOV_NULL_POINTER;
    if (!open)
        return ZOV_NOT_INIT;
    try {
        open->push_back(*letter);
        return ZOV_OK;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}

} // namespace

LetterSet::LetterSet(std::vector<LETTER> &letters) : previous_(open) { open = &letters; }
LetterSet::~LetterSet() { open = previous_; }

ZOVERR GCollectLettersVote(const LETTER *letter) { return append(letter); }
ZOVERR GCollectLettersDot(const LETTER *letter) { return append(letter); }
