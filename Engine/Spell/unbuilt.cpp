// Entries of user dictionaries and spell contexts, which are not built yet. No dictionary can be a user dictionary and
// no handle a context until then, and this is what they answer.
#include "chk.h"
#include "spell.h"
#include "zovcore.h"

namespace {

ZOVERR not_a_user_dictionary(HDICT dictionary) { return dictionary ? ZOV_SPELL_HANDLE : ZOV_SPELL_NO_DICTIONARY; }
ZOVERR not_a_context(int16_t handle) { return ZovSetError(ZOV_SPELL_HANDLE, handle, nullptr); }

} // namespace

ZOVERR ChkLoadUserDict(const char *, HDICT *dictionary, const char *)
{
    *dictionary = nullptr;
    return ZOV_NOT_LOADED;
}
ZOVERR SpellAll(HIMG) { return ZOV_NOT_LOADED; }
ZOVERR SpellCheckSectionWord(const char *, const char16_t *, uint32_t *) { return ZOV_NOT_LOADED; }

ZOVERR ChkGetSectNum(HDICT dictionary, uint32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetSect(HDICT dictionary, uint32_t, char *, uint32_t) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetSectionIndex(HDICT dictionary, const char *, int32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetSectWordNum(HDICT dictionary, uint32_t, uint32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetSectWord(HDICT dictionary, uint32_t, uint32_t, char16_t *, uint32_t, uint32_t *, char16_t *, uint32_t)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkGetSectLatestInsertPos(HDICT dictionary, uint32_t, int32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetFirstUDSection(HDICT dictionary, char *, uint32_t, uint32_t *)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkGetNextUDSection(HDICT dictionary, char *, uint32_t) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetFirstUDWord(HDICT dictionary, const char *, char16_t *, uint32_t, uint32_t *, uint32_t *)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkGetNextUDWord(HDICT dictionary, char16_t *, uint32_t, uint32_t *)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkGetSectionAttributes(HDICT dictionary, const char *, uint32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkSetSectionAttributes(HDICT dictionary, const char *, uint32_t) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkAddUDWord(HDICT dictionary, const char *, const char16_t *, uint32_t)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkDeleteUDWord(HDICT dictionary, const char *, const char16_t *, uint32_t)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkReplaceWord(HDICT dictionary, const char *, const char16_t *, char16_t *, uint32_t, uint32_t *, uint32_t *)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkGetLastReplacement(HDICT dictionary, const char *, char16_t *, uint32_t, uint32_t *)
{
    return not_a_user_dictionary(dictionary);
}
ZOVERR ChkCreateUDSection(HDICT dictionary, const char *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkDeleteUDSection(HDICT dictionary, const char *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkIsUDChanged(HDICT dictionary, uint32_t *) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkGetUDName(HDICT dictionary, char *, uint32_t) { return not_a_user_dictionary(dictionary); }
ZOVERR ChkSaveUD(HDICT dictionary, const char *, uint32_t, const char *) { return not_a_user_dictionary(dictionary); }

ZOVERR SpellLangClose(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetCodePage(int16_t handle, char *, uint32_t) { return not_a_context(handle); }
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
ZOVERR SpellSuggFirst(int16_t handle, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellSuggNext(int16_t handle, char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellSuggInternalFirst(int16_t handle, uint16_t *, uint16_t *) { return not_a_context(handle); }
ZOVERR SpellSuggInternalNext(int16_t handle, uint16_t *, uint16_t *) { return not_a_context(handle); }
ZOVERR SpellLoadUD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellSaveUD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellCloseUD(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetUDState(int16_t handle, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellCreateSect(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellGetSectionIndex(int16_t handle, const char *, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellDeleteSection(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellGetSectNum(int16_t handle, uint32_t *) { return not_a_context(handle); }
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
ZOVERR SpellLoadPD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellSavePD(int16_t handle, const char *) { return not_a_context(handle); }
ZOVERR SpellClosePD(int16_t handle) { return not_a_context(handle); }
ZOVERR SpellGetPDState(int16_t handle, uint32_t *) { return not_a_context(handle); }
ZOVERR SpellAddWordToPD(int16_t handle, const uint16_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellDeleteWordFromPD(int16_t handle, const uint16_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetFirstFromPD(int16_t handle, uint16_t *, uint32_t *, uint32_t) { return not_a_context(handle); }
ZOVERR SpellGetNextFromPD(int16_t handle, uint16_t *, uint32_t *, uint32_t) { return not_a_context(handle); }
