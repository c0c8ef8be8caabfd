// Check handles: dictionaries bundled for one use, and the checks against them.
//
// A check works on the dictionaries as they were attached when it began; the handle may change or go meanwhile.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "Spell/registry.h"

namespace spell {

enum : int32_t { ANY_LANGUAGE = -2, NO_LANGUAGE = -1, USER_LANGUAGE = -3 };
constexpr size_t LONGEST_WORD = 64;
constexpr char16_t UNREAD = 0xFFFD; // a letter that recognition could not read

struct Attached {
    DictionaryPointer dictionary;
    bool independent; // it answers for no language of its own
};
using AttachedList = std::vector<Attached>;
using Dictionaries = std::shared_ptr<const AttachedList>;

// 2304 for null and without a registry, 2313 for a handle that does not exist.
ZOVERR attached_to(HCHK check, Dictionaries &dictionaries);

struct Answer {
    uint32_t verdict = CHK_REJECTED;
    Dictionary *dictionary = nullptr; // that decided; one of those attached
};

bool is_checkable(std::u16string_view word);

// The best verdict of the dictionaries that `selected` picks.
template <class Selected>
Answer best_answer(const AttachedList &dictionaries, std::u16string_view word, Selected &&selected)
{
    Answer best;
    bool asked = false;
    for (const Attached &entry : dictionaries) {
        uint32_t verdict;
        if (!selected(entry) || entry.dictionary->check(word, verdict))
            continue;
        asked = true;
        if (verdict > best.verdict)
            best = {verdict, entry.dictionary.get()};
        if (best.verdict > CHK_NOT_CHECKED)
            break;
    }
    if (!asked)
        best.verdict = CHK_NOT_CHECKED;
    return best;
}

Answer check_word(const AttachedList &dictionaries, std::u16string_view word);

// The word without punctuation and signs at its ends.
std::u16string_view stripped(std::u16string_view word, bool strip, std::u16string_view also);

} // namespace spell
