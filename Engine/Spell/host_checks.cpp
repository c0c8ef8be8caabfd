// Checks of single words: by all dictionaries of a handle, by those of a language, with or without the punctuation
// around the word.
#include "Ground/guard.h"
#include "Spell/check_handle.h"
#include "chr.h"

namespace spell {
namespace {

// Puts a host's question about one word to the dictionaries attached to a check handle and writes
// back the best answer. The entry points at the end differ in which dictionaries they ask and in
// whether signs around the word are dropped first. Each passes that choice as a function to
// check_with, which turns away words that cannot be checked, finds the dictionaries of the handle
// and then runs it. A host that does not care which dictionary answered may pass null for it.
void give_verdict(const Answer &answer, uint32_t *verdict, HDICT *dictionary)
{
    *verdict = answer.verdict;
    if (dictionary)
        *dictionary = answer.dictionary ? answer.dictionary->handle() : nullptr;
}

template <class Check>
ZOVERR check_with(HCHK check, std::u16string_view word, uint32_t *verdict, HDICT *dictionary, Check &&run)
{
    return guarded([&]() -> ZOVERR {
        // Written first, so that a failure below leaves not found and no dictionary behind.
        give_verdict({CHK_NOT_FOUND, nullptr}, verdict, dictionary);
        // With the registry started, such a word is simply not found and no error; the handle is
        // not looked at.
        if (!is_checkable(word))
            return registry_started() ? ZOV_OK : ZOV_SPELL_NO_DICTIONARY;
        Dictionaries dictionaries;
        ZOVERR result = attached_to(check, dictionaries);
        if (!result)
            give_verdict(run(*dictionaries), verdict, dictionary);
        return result;
    });
}

Answer check_language_word(const AttachedList &dictionaries, int32_t language, std::u16string_view word)
{
    // These two values ask just the independent dictionaries; any other language leaves those out.
    bool wantsIndependent = language == NO_LANGUAGE || language == USER_LANGUAGE;
    return best_answer(dictionaries, word, [&](const Attached &entry) {
        return entry.independent == wantsIndependent &&
               (wantsIndependent || entry.dictionary->description().language == language);
    });
}

// A word of nothing but punctuation is good.
template <class Check>
Answer check_stripped(std::u16string_view word, uint32_t strip, const char16_t *also, Check &&run)
{
    // Null adds no characters, and must not reach the string_view, which would read it as text.
    word = stripped(word, strip, also ? also : u"");
    return word.empty() ? Answer{CHK_FOUND, nullptr} : run(word);
}

} // namespace

bool is_checkable(std::u16string_view word) { return word.size() <= LONGEST_WORD && word.find(UNREAD) == word.npos; }

Answer check_word(const AttachedList &dictionaries, std::u16string_view word)
{
    return best_answer(dictionaries, word, [](const Attached &) { return true; });
}

// Works from both ends only: "(don't)" becomes "don't". The result is a view into the argument,
// and is empty for a word of signs alone. Characters in also are dropped even when strip is false.
std::u16string_view stripped(std::u16string_view word, bool strip, std::u16string_view also)
{
    auto drops = [&](char16_t letter) {
        // An unread letter is no sign, so the default stripping keeps it and callers can still
        // find it.
        bool sign = letter != UNREAD && (ChrUIsPunct(letter) || ChrUIsMisc(letter));
        return also.find(letter) != also.npos || (strip && sign);
    };
    while (!word.empty() && drops(word.front()))
        word.remove_prefix(1);
    while (!word.empty() && drops(word.back()))
        word.remove_suffix(1);
    return word;
}

} // namespace spell

using namespace spell;

ZOVERR ChkWord(HCHK check, const char16_t *word, uint32_t *verdict, HDICT *dictionary)
{
    std::u16string_view letters = word;
    return check_with(check, letters, verdict, dictionary,
                      [&](const AttachedList &dictionaries) { return check_word(dictionaries, letters); });
}

ZOVERR ChkLangWord(HCHK check, int32_t language, const char16_t *word, uint32_t *verdict, HDICT *dictionary)
{
    std::u16string_view letters = word;
    return check_with(check, letters, verdict, dictionary, [&](const AttachedList &dictionaries) {
        return check_language_word(dictionaries, language, letters);
    });
}

ZOVERR ChkEngineWord(HCHK check, const char16_t *word, uint32_t *verdict, HDICT *dictionary, uint32_t strip,
                     const char16_t *stripCharacters)
{
    // check_with gets the word with its signs still on, so they count towards LONGEST_WORD.
    return check_with(check, word, verdict, dictionary, [&](const AttachedList &dictionaries) {
        return check_stripped(word, strip, stripCharacters,
                              [&](std::u16string_view letters) { return check_word(dictionaries, letters); });
    });
}

ZOVERR ChkEngineLangWord(HCHK check, int32_t language, const char16_t *word, uint32_t *verdict, HDICT *dictionary,
                         uint32_t strip, const char16_t *stripCharacters)
{
    return check_with(check, word, verdict, dictionary, [&](const AttachedList &dictionaries) {
        return check_stripped(word, strip, stripCharacters, [&](std::u16string_view letters) {
            return check_language_word(dictionaries, language, letters);
        });
    });
}
