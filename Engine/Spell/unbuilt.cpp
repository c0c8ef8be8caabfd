// Entries of spell contexts, which are not built yet. No handle can be a context until then, and this is what they answer.
#include "spell.h"
#include "zovcore.h"

namespace {

// What ZovSetError returns for ZOV_SPELL_HANDLE is the answer of the entries below that take a
// handle. The handle goes along as the number of the error, without a text.
ZOVERR not_a_context(int16_t handle) { return ZovSetError(ZOV_SPELL_HANDLE, handle, nullptr); }

} // namespace

// Takes a page and no handle, so there is none to report: the answer is a plain ZOV_NOT_LOADED,
// and no error is recorded here.
ZOVERR SpellAll(HIMG) { return ZOV_NOT_LOADED; }

// Closing is refused like the rest, whatever the handle, zero included.
ZOVERR SpellLangClose(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetCodePage(int16_t handle, char *, uint32_t) { return not_a_context(handle); }
// Out parameters have no names here because nothing is written to them. A host has to look at the
// result before it reads the word or its length.
ZOVERR SpellGetFirstCorrWord(int16_t handle, LETTER *, uint32_t, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellGetNextCorrWord(int16_t handle, LETTER *, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellZoneWord(int16_t handle, HIMG, uint16_t, const uint16_t *, uint32_t, uint32_t *)
{
    return not_a_context(handle);
}
ZOVERR SpellZoneHasCB(int16_t handle, HIMG, uint16_t, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellSectionWord(int16_t handle, const char *, const uint16_t *, uint32_t, uint32_t *)
{
    return not_a_context(handle);
}
ZOVERR SpellCheckWord(int16_t handle, const char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellInternalWord(int16_t handle, const uint16_t *, uint32_t, int32_t *) { return not_a_context(handle); }
// A listing answers with the handle error and not with ZOV_SPELL_NO_MORE, so a host loop has to
// stop at any failure and not just at the end of the list.
ZOVERR SpellSuggFirst(int16_t handle, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellSuggNext(int16_t handle, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellSuggInternalFirst(int16_t handle, uint16_t *, uint16_t *) { return not_a_context(handle); }
ZOVERR SpellSuggInternalNext(int16_t handle, uint16_t *, uint16_t *) { return not_a_context(handle); }
// The entries from here to SpellGetLastReplacement have definitions with the same signatures in
// user_entries.cpp. A program may hold one definition of each, so the two files cannot be linked
// together.
ZOVERR SpellLoadUD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellSaveUD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellCloseUD(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetUDState(int16_t handle, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellCreateSect(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellGetSectionIndex(int16_t handle, const char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellDeleteSection(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellGetSectNum(int16_t handle, uint32_t *) { return not_a_context(handle); }
// The name is not even emptied, whereas section_name in user_edits.cpp empties it before it looks
// for the section.
ZOVERR SpellGetSect(int16_t handle, uint32_t, char *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetFirstSection(int16_t handle, char *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetNextSection(int16_t handle, char *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellSetSectionAttributes(int16_t handle, const char *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetSectionAttributes(int16_t handle, const char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellAddWordUD(int16_t handle, const char *, const char16_t *, uint32_t, const char16_t *)
{
    return not_a_context(handle);
}
ZOVERR SpellDeleteWordUD(int16_t handle, const char *, const char16_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetSectWordNum(int16_t handle, uint32_t, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellGetSectWord(int16_t handle, uint32_t, uint32_t, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t)
{
    return not_a_context(handle);
}
ZOVERR SpellGetSectLatestInsertPos(int16_t handle, uint32_t, int32_t *) { return not_a_context(handle); }
ZOVERR SpellGetFirstWordUD(int16_t handle, const char *, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t)
{
    return not_a_context(handle);
}
ZOVERR SpellGetNextWordUD(int16_t handle, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t)
{
    return not_a_context(handle);
}
ZOVERR SpellReplaceWord(int16_t handle, const char *, const char16_t *, char16_t *, uint32_t, uint32_t *, uint32_t *)
{
    return not_a_context(handle);
}
ZOVERR SpellGetLastReplacement(int16_t handle, const char *, char16_t *, uint32_t, uint32_t *)
{
    return not_a_context(handle);
}
// The PD entries refuse the handle before any file name or word is looked at, so null arguments
// give the same answer as good ones.
ZOVERR SpellLoadPD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellSavePD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellClosePD(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetPDState(int16_t handle, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellAddWordToPD(int16_t handle, const uint16_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellDeleteWordFromPD(int16_t handle, const uint16_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetFirstFromPD(int16_t handle, uint16_t *, uint32_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetNextFromPD(int16_t handle, uint16_t *, uint32_t *, uint32_t) { return not_a_context(handle); }
