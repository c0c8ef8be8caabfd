#include "Spell/zone_verdict.h"

#include <cstring>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "IMG/registry.h"
#include "Spell/user_dictionary.h"
#include "img.h"

namespace spell {
namespace {

struct Sources {
    bool languages, additional, callback, sections;
};

// The zone's settings are read for every word: they may change, and the next page may lie at the same address.
Sources sources_of(CImage &image, int32_t number)
{
    const CZone &zone = image.Zone(number);
    uint32_t control = zone.chk_control;
    Sources sources = {!(control & ZONE_NO_LANGUAGES), !(control & ZONE_NO_ADDITIONAL),
                       !(control & ZONE_NO_CALLBACK) && zone.chk_fn, !(control & ZONE_NO_SECTIONS)};
    uint32_t used = (sources.languages ? ZONE_USES_LANGUAGES : 0) | (sources.additional ? ZONE_USES_ADDITIONAL : 0) |
                    (sources.callback ? ZONE_USES_CALLBACK : 0) | (sources.sections ? ZONE_USES_SECTIONS : 0);
    uint32_t marks = ZONE_USES_LANGUAGES | ZONE_USES_SECTIONS | ZONE_USES_CALLBACK | ZONE_USES_ADDITIONAL;
    image.SetZoneChkControl(number, (control & ~marks) | used);
    return sources;
}

// Looks in the section that the zone names, in every user dictionary. Without a name it is the default section of the
// first of them.
Answer ask_sections(const AttachedList &dictionaries, std::string section, const std::u16string &word)
{
    Answer best;
    for (const Attached &entry : dictionaries) {
        if (entry.dictionary->description().kind != CHK_KIND_USER)
            continue;
        auto &dictionary = static_cast<UserDictionary &>(*entry.dictionary);
        if (section.empty())
            section = dictionary.default_section();
        uint32_t verdict;
        if (dictionary.check_in(section, word, verdict) && verdict > best.verdict)
            return {verdict, &dictionary};
    }
    return best;
}

} // namespace

uint32_t ask_host(const CZone &zone, int32_t number, const std::u16string &word, uint32_t verdict)
{
    in_host_thread([&] { zone.chk_fn(number, word.c_str(), &verdict, reinterpret_cast<void *>(zone.cbdata)); });
    return verdict;
}

std::string section_of(const CZone &zone)
{
    const char(&name)[17] = zone.chk_sect;
    return std::string(name, strnlen(name, sizeof name));
}

uint32_t section_verdict_with_callback(uint32_t callback)
{
    switch (callback) {
    case CHK_REJECTED:
    case CHK_NOT_FOUND:
    case CHK_FOUND_USER: return callback;
    default: return CHK_FOUND;
    }
}

uint32_t verdict_with_callback(bool asked, uint32_t dictionaries, uint32_t callback)
{
    if (callback == CHK_REJECTED || !asked)
        return callback;
    if (dictionaries >= CHK_FOUND)
        return callback == CHK_FOUND_USER ? CHK_FOUND_USER : CHK_FOUND;
    switch (callback) {
    case CHK_NOT_FOUND: return CHK_REJECTED;
    case CHK_NOT_CHECKED: return dictionaries == CHK_NOT_CHECKED ? CHK_NOT_CHECKED : CHK_NOT_FOUND;
    case CHK_FOUND: return CHK_NOT_FOUND;
    default: return CHK_FOUND;
    }
}

ZOVERR check_zone_word(CImage &image, int32_t number, const AttachedList &dictionaries, int32_t language,
                       const std::u16string &word, Answer &answer)
{
    answer = {CHK_NOT_CHECKED, nullptr};
    if (dictionaries.empty())
        return ZOV_OK;
    if (number < 0 || number >= image.ZoneCount())
        return ZOV_OCR_ZONE_INDEX;
    Sources sources = sources_of(image, number);
    uint32_t callback = sources.callback ? ask_host(image.Zone(number), number, word) : uint32_t(CHK_NOT_CHECKED);
    if (callback == UINT32_MAX)
        callback = CHK_NOT_CHECKED;

    if (sources.sections) {
        answer = ask_sections(dictionaries, section_of(image.Zone(number)), word);
        if (answer.verdict >= CHK_FOUND) {
            answer.verdict = section_verdict_with_callback(callback);
            return ZOV_OK;
        }
    }
    bool asked = false;
    if (language != NO_LANGUAGE && language != USER_LANGUAGE && callback != CHK_REJECTED)
        answer = best_answer(dictionaries, word, [&](const Attached &entry) {
            const DICTDESC &description = entry.dictionary->description();
            bool wanted = (description.kind == CHK_KIND_LANGUAGE && sources.languages) ||
                          (description.kind == CHK_KIND_ADDITIONAL && sources.additional);
            wanted = wanted && (language == ANY_LANGUAGE || language == description.language);
            asked = asked || wanted;
            return wanted;
        });
    answer.verdict = verdict_with_callback(asked, answer.verdict, callback);
    return ZOV_OK;
}

} // namespace spell

using namespace spell;

ZOVERR ChkZoneWord(HIMG image, uint16_t zone, HCHK check, int32_t language, const char16_t *word, uint32_t *verdict,
                   HDICT *dictionary)
{
    return guarded([&]() -> ZOVERR {
        *verdict = CHK_NOT_FOUND;
        if (dictionary)
            *dictionary = nullptr;
        if (!registry_started())
            return ZOV_SPELL_NO_DICTIONARY;
        if (!is_checkable(word))
            return ZOV_OK;
        const ImageTurn turn(image, PageUse::READS);
        CImage *page = turn.image();
        if (!page)
            return turn.refusal();
        Dictionaries dictionaries;
        if (ZOVERR result = attached_to(check, dictionaries))
            return result;
        Answer answer;
        ZOVERR result = check_zone_word(*page, zone, *dictionaries, language, word, answer);
        *verdict = answer.verdict;
        if (dictionary && answer.dictionary)
            *dictionary = answer.dictionary->handle();
        return result;
    });
}
