// Character contexts: languages, filter and extra characters, and the characters that they enable.
//
// A character is enabled when the section has it and either the filter admits the plus characters and it is one of
// them, or the filter admits its class and some language (or the languages-plus list) uses it.
#include "CHR/context.h"

#include <algorithm>
#include <new>
#include <utility>

#include "CHR/flag_trace.h"
#include "CHR/own_characters.h"
#include "Platform/locks.h"

// What a handle points to. The mutex lies outside the context so that HChrClone can assign the
// context as a whole while each copy keeps its own mutex.
struct tagCHRCONTEXT {
    platform::Mutex mutex;
    chr::Context context;
};

namespace chr {
namespace {

thread_local HCHR ofThread = nullptr; // stands for the process's

// Never destroyed: a host may still call while the process ends.
tagCHRCONTEXT &process_context()
{
    static tagCHRCONTEXT &context = *new tagCHRCONTEXT;
    return context;
}

// An explicit handle comes first, then the context that the thread has set for itself, then the
// one of the process.
tagCHRCONTEXT &meant_by(HCHR context) { return context ? *context : ofThread ? *ofThread : process_context(); }

// False when a code is unknown; the others count all the same.
bool read_codes(const uint16_t *codes, CharacterSet &set)
{
    // A null list means every character, whereas an empty list means none.
    if (!codes) {
        set.set();
        return true;
    }
    bool known = true;
    for (set.reset(); *codes; ++codes) {
        uint16_t index = index_of_code(*codes);
        if (index < CHR_COUNT)
            set.set(index);
        else
            known = false;
    }
    return known;
}

// Unknown codes are reported, but the known ones take effect all the same. The caller's temporary
// ContextLock lives until this call returns and so covers both steps.
ZOVERR set_codes(Context &context, const uint16_t *codes, CharacterSet Context::*list)
{
    bool known = read_codes(codes, context.*list);
    context.find_enabled();
    return known ? ZOV_OK : ZOV_CHR_ARGUMENT;
}

} // namespace

// A new context reads English with the whole section open. The section is set first because
// set_languages ends by working out the enabled characters from it.
Context::Context()
{
    section.set();
    LANG_ENA english = {};
    english[LANG_ENGLISH] = 1;
    set_languages(english);
}

void Context::set_languages(const LANG_ENA enabled)
{
    std::copy_n(enabled, ZOV_LANGUAGES, languages);
    const Characters &table = characters();
    // Characters common to the table come in whatever languages are chosen, and each language adds
    // its own. The union is kept so that a change of filter need not go through the languages
    // again.
    ofLanguages = table.common;
    for (size_t n = 0; n < ZOV_LANGUAGES; ++n)
        if (languages[n])
            ofLanguages |= table.usable[n];
    modules = table.modules(languages);
    // Last, since it reads ofLanguages.
    find_enabled();
}

void Context::find_enabled()
{
    enabled = enabled_with(filter);
    trace_flags(*this);
}

CharacterSet Context::enabled_with(uint32_t otherFilter) const
{
    CharacterSet set;
    // With no language enabled the filter and the languages-plus list admit nothing, and only the
    // plus characters remain.
    if (std::any_of(languages, languages + ZOV_LANGUAGES, [](uint32_t flag) { return flag != 0; }))
        set = of_classes(otherFilter) & (ofLanguages | languagesPlus);
    if (otherFilter & CHR_PLUS)
        set |= plus;
    // The section cuts last, so even a plus character is disabled when the section lacks it.
    return set & section;
}

CharacterSet Context::readable_with(uint32_t otherFilter) const
{
    CharacterSet set = enabled_with(otherFilter);
    // A host that admits only some classes gets exactly what it asked for.
    if ((otherFilter & CHR_ALL) != CHR_ALL)
        return set;
    const Characters &table = characters();
    for (size_t n = 0; n < ZOV_LANGUAGES; ++n)
        if (languages[n] && table.languages[n].script != SCRIPT_GREEK)
            set |= section & (table.languages[n].script == SCRIPT_LATIN ? table.listedLatin : table.listedCyrillic);
    return set;
}

void Context::keep_zone_set(uint32_t bit, const CharacterSet &set)
{
    // Touches only the given bit, so the sets kept under other bits survive. The bit is cleared
    // for characters outside the set, which replaces what it held before.
    for (size_t i = 0; i < CHR_COUNT; ++i)
        zones[i] = set[i] ? zones[i] | bit : zones[i] & ~bit;
    trace_flags(*this);
}

CharacterSet Context::expected(uint32_t wanted) const
{
    // The section and the context's own filter are left out on purpose of the result: only the
    // classes wanted by the caller limit it.
    CharacterSet set = ofLanguages | languagesPlus;
    if (wanted & CHR_PLUS)
        set |= plus;
    return set & of_classes(wanted);
}

// The handle is resolved twice with the same outcome, because only the thread itself changes which
// context it uses.
ContextLock::ContextLock(HCHR context) : context_(meant_by(context).context), lock_(meant_by(context).mutex) {}

void keep_zone_set_of(uint32_t filter, uint32_t bit)
{
    ContextLock lock(nullptr);
    // Worked out and stored under one lock, so that the kept set matches a single state of the
    // context.
    lock->keep_zone_set(bit, lock->readable_with(filter));
}

} // namespace chr

using namespace chr;

// The clone is made while the thread still uses its former context, so it starts as a copy of that
// one. If memory runs out, the exception leaves the thread's context unchanged.
OwnCharacters::OwnCharacters() : before_(ofThread), own_(HChrClone(nullptr))
{
    if (!own_)
        throw std::bad_alloc();
    ofThread = own_;
}

OwnCharacters::~OwnCharacters()
{
    // The former context comes back before the clone is freed, so the thread never points to a
    // deleted one. Nested objects must end in reverse order and on the thread that made them.
    ofThread = before_;
    HChrFree(own_);
}

// Sets the thread's own context aside, so that null handles mean the process until this object
// ends.
ProcessCharacters::ProcessCharacters() : own_(std::exchange(ofThread, nullptr)) {}
ProcessCharacters::~ProcessCharacters() { ofThread = own_; }

// Gives null instead of throwing when there is no memory for the object.
HCHR HChrCreate() { return new (std::nothrow) tagCHRCONTEXT; }

HCHR HChrClone(HCHR context)
{
    HCHR clone = HChrCreate();
    // The temporary lock holds until the assignment is complete, so the source cannot change
    // halfway through the copy.
    if (clone)
        clone->context = *ContextLock(context);
    return clone;
}

HCHR HChrCloneDefault() { return HChrClone(nullptr); }
void HChrFree(HCHR context) { delete context; }

ZOVERR HChrSetEnachrs(HCHR context, uint32_t filter)
{
    if (filter > (CHR_ALL | CHR_PLUS))
        return ZOV_CHR_ARGUMENT;
    ContextLock lock(context);
    lock->filter = filter;
    lock->find_enabled();
    return ZOV_OK;
}

ZOVERR HChrGetEnachrs(HCHR context, uint32_t *filter)
{
    *filter = ContextLock(context)->filter;
    return ZOV_OK;
}

ZOVERR HChrSetEnabledplus(HCHR context, const uint16_t *codes)
{
    return set_codes(*ContextLock(context), codes, &Context::plus);
}

ZOVERR HChrGetEnabledplus(HCHR context, uint32_t size, uint16_t *codes)
{
    write_codes(ContextLock(context)->plus, size, codes);
    return ZOV_OK;
}

ZOVERR HChrSetLanguagesplus(HCHR context, const uint16_t *codes)
{
    return set_codes(*ContextLock(context), codes, &Context::languagesPlus);
}

ZOVERR HChrGetLanguagesplus(HCHR context, uint32_t size, uint16_t *codes)
{
    write_codes(ContextLock(context)->languagesPlus, size, codes);
    return ZOV_OK;
}

ZOVERR HChrSetSectionEnabled(HCHR context, const uint16_t *codes)
{
    CharacterSet section;
    // Unlike the two plus lists, a section with an unknown code is refused as a whole. Reading
    // into a local set first keeps the old section intact.
    if (!read_codes(codes, section))
        return ZOV_CHR_ARGUMENT;
    ContextLock lock(context);
    lock->section = section;
    lock->find_enabled();
    return ZOV_OK;
}

ZOVERR HChrRecommendFinancialPlus(HCHR, uint32_t size, uint16_t *codes)
{
    write_codes(characters().financial, size, codes); // the same whatever languages are enabled
    return ZOV_OK;
}

ZOVERR HChrSetLanguages(HCHR context, const LANG_ENA languages)
{
    ContextLock(context)->set_languages(languages);
    return ZOV_OK;
}

ZOVERR HChrGetLanguages(HCHR context, LANG_ENA languages)
{
    std::copy_n(ContextLock(context)->languages, ZOV_LANGUAGES, languages);
    return ZOV_OK;
}

// Looks for the language that covers the enabled characters best among those that the module can
// read. The answer stays ZOV_LANGUAGES when none lacks fewer than 30 of them.
ZOVERR HChrRecommendLanguage(HCHR context, uint32_t module, int32_t *language)
{
    constexpr size_t MOST_MISSING = 30;
    const Characters &table = characters();
    ContextLock lock(context);
    size_t best = CHR_COUNT;
    *language = ZOV_LANGUAGES;
    for (int32_t n = 0; n < ZOV_LANGUAGES; ++n) {
        if (module >= 32 || !(table.languages[n].modules >> module & 1))
            continue;
        size_t missing = (lock->enabled & ~table.usable[n]).count();
        // Fewest missing wins, and a tie goes to a language that is already enabled. With 12, 5
        // and 5 missing, the second replaces the first, and the third replaces the second only if
        // it is enabled.
        if ((missing < MOST_MISSING && missing < best) || (missing == best && lock->languages[n])) {
            best = missing;
            *language = n;
        }
    }
    return ZOV_OK;
}

ZOVERR HChrIsChrenabled(HCHR context, uint16_t code, uint32_t *enabled)
{
    uint16_t index = index_of_code(code);
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    *enabled = ContextLock(context)->enabled[index];
    return ZOV_OK;
}

int32_t HChrIsEnabled(HCHR context, uint16_t code)
{
    // Must start at 0, because the call leaves it alone when the code is unknown.
    uint32_t enabled = 0;
    HChrIsChrenabled(context, code, &enabled);
    return int32_t(enabled);
}

int32_t HChrIsEnabledPredef16(HCHR context, uint32_t set, uint16_t value)
{
    uint16_t code;
    // The conversion answers 0 on success, and only then has code been set and may be looked up.
    return !ChrConvFromPredef16(value, set, &code) && HChrIsEnabled(context, code);
}

int32_t HChrIsEnabledPredefBit8(HCHR context, uint32_t set, uint8_t byte)
{
    uint16_t code;
    return !ChrConvFromPredefBit8(byte, set, &code) && HChrIsEnabled(context, code);
}

ZOVERR HChrGetNumberOfEnabled(HCHR context, uint16_t *count)
{
    *count = uint16_t(ContextLock(context)->enabled.count());
    return ZOV_OK;
}

int32_t HChrIsEnabled4Rm(HCHR context, uint16_t code, uint32_t module)
{
    // Asks the modules of the enabled languages, where ChrIsAvailable4Rm asks the row in the
    // table.
    uint16_t index = index_of_code(code);
    return index < CHR_COUNT && module < 32 && ContextLock(context)->modules[index] >> module & 1;
}

ZOVERR HChrSetZoneCharset(HCHR context, uint32_t bit)
{
    // Exactly one bit must be set: 8 & 7 is 0 and passes, 6 & 5 is 4 and is refused, and so is 0.
    if (!bit || bit & (bit - 1))
        return ZOV_CHR_ARGUMENT;
    ContextLock lock(context);
    lock->keep_zone_set(bit, lock->enabled);
    return ZOV_OK;
}

ZOVERR HChrIsChrenabledInSet(HCHR context, uint16_t code, uint32_t *bits)
{
    *bits = 0;
    uint16_t index = index_of_code(code);
    if (index >= CHR_COUNT)
        return ZOV_CHR_UNKNOWN;
    *bits = ContextLock(context)->zones[index];
    return ZOV_OK;
}
