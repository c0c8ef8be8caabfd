// Words for hosts that hold a spell context: checks, and suggestions for the word asked about last.
#include <algorithm>

#include "Ground/text.h"
#include "IMG/registry.h"
#include "Spell/context_verdict.h"
#include "Spell/library_dictionary.h"
#include "Spell/zone_verdict.h"
#include "img.h"
#include "spell.h"

using namespace spell;

namespace {

// Answers a host's checks of single words against a spell context, then hands out suggestions for
// the word it asked about. A check cuts the word to LONGEST_CHECKED, parts it from its
// punctuation, gets a verdict and leaves the result in context.last through keep_last. The
// suggestion calls take no word but read context.last, so a check has to come before them. Their
// list is built at the first need, and nextListed walks through it until another check or another
// first call makes it stale.
constexpr size_t LONGEST_CHECKED = 127;

template <class Call>
ZOVERR with_page(int16_t handle, HIMG image, Call &&call)
{
    // The turn is a local, so it is held until the call on the context has returned. A refused
    // page is reported before the handle is looked at.
    const ImageTurn turn(image, PageUse::READS);
    if (turn.refusal())
        return turn.refusal();
    return with_context(handle, [&](Context &context) -> ZOVERR { return call(context, *turn.image()); });
}

// From now on suggestions are those for this word.
void keep_last(Context &context, SplitWord word, bool found)
{
    context.last = {std::move(word.leading), std::move(word.text), std::move(word.trailing), found};
    context.isListed = false;
}

// In the private dictionary or the language's.
bool is_known(const Context &context, std::u16string_view core, std::u16string_view whole)
{
    // The private dictionary is asked with the bare word, the language with the form passed as
    // whole, which in SpellCheckWord still has its punctuation.
    return context.own.contains(to_codes(core)) || context.is_in_language(whole);
}

bool is_one_letter_repeated(std::u16string_view word)
{
    // "aaaaaa" is caught, "aaaaa" is not. The size test has to stand before word[0], which an
    // empty word lacks.
    constexpr size_t LEAST = 6;
    return word.size() >= LEAST && word.find_first_not_of(word[0]) == word.npos;
}

void list_suggestions(Context &context)
{
    std::u16string word = context.last.text;
    std::replace(word.begin(), word.end(), UNREAD, u'~'); // as a letter of its own that no word has
    context.listed = context.words->suggestions(word);
    // first_suggestion gives out a found word itself, so the list must not bring it a second time.
    if (context.last.found)
        std::erase(context.listed, context.last.text);
    context.nextListed = 0;
    context.isListed = true;
}

// Empty after the last. A word that is known suggests itself first, and others only when asked again.
std::u16string next_suggestion(Context &context)
{
    if (!context.words || context.words->open())
        return {};
    if (!context.isListed)
        list_suggestions(context);
    return context.nextListed < context.listed.size() ? context.listed[context.nextListed++] : u"";
}

std::u16string first_suggestion(Context &context)
{
    // Starts the walk over, even for the same word. A found word is returned without a search, and
    // one letter repeated gets no first suggestion.
    context.isListed = false;
    if (context.last.found)
        return context.last.text;
    return is_one_letter_repeated(context.last.text) ? u"" : next_suggestion(context);
}

template <class Suggest>
ZOVERR give_text(int16_t handle, char *text, uint32_t *found, Suggest &&suggest)
{
    constexpr size_t ROOM = 68;
    return with_context(handle, [&](Context &context) {
        std::u16string word = suggest(context);
        copy_text(text, ROOM, context.set.shown(word).c_str());
        *found = !word.empty();
        return ZOV_OK;
    });
}

template <class Suggest>
ZOVERR give_codes(int16_t handle, uint16_t *codes, uint16_t *length, Suggest &&suggest)
{
    constexpr size_t ROOM = 255;
    return with_context(handle, [&](Context &context) {
        std::u16string word = suggest(context);
        // The suggestion goes back between the signs of the word asked about: after "(teh)" the
        // suggestion "the" is given as "(the)". An empty one stays empty, so that length 0 marks
        // the end.
        if (!word.empty())
            word = context.last.leading + word + context.last.trailing;
        const Codes all = to_codes(std::u16string_view(word).substr(0, ROOM));
        std::copy(all.begin(), all.end(), codes);
        *length = uint16_t(all.size());
        return ZOV_OK;
    });
}

} // namespace

ZOVERR SpellZoneWord(int16_t handle, HIMG image, uint16_t zone, const uint16_t *word, uint32_t length,
                     uint32_t *verdict)
{
    *verdict = CHK_NOT_CHECKED;
    return with_page(handle, image, [&](Context &context, CImage &page) {
        std::u16string text = to_unicode(word, std::min<size_t>(length, LONGEST_CHECKED));
        ZOVERR result = check_on_page(context, page, zone, text, *verdict);
        // Kept even when the check failed, so that suggestions belong to this word and not to an
        // earlier one.
        keep_last(context, split(text), *verdict >= CHK_FOUND);
        return result;
    });
}

ZOVERR SpellZoneHasCB(int16_t handle, HIMG image, uint16_t zone, uint32_t *has)
{
    *has = 0;
    return with_page(handle, image, [&](Context &, CImage &page) -> ZOVERR {
        if (zone >= page.ZoneCount())
            return ZOV_OCR_ZONE_INDEX;
        const CZone &asked = page.Zone(zone);
        // The callback is really called, with a sample word. UINT32_MAX goes in as the last
        // argument, and the same value coming back counts as no callback.
        if (asked.chk_fn && !(asked.chk_control & ZONE_NO_CALLBACK))
            *has = ask_host(asked, zone, u"Test String", UINT32_MAX) != UINT32_MAX;
        return ZOV_OK;
    });
}

ZOVERR SpellSectionWord(int16_t handle, const char *section, const uint16_t *word, uint32_t length, uint32_t *verdict)
{
    *verdict = CHK_NOT_CHECKED;
    return with_context(handle, [&](Context &context) -> ZOVERR {
        SplitWord parts = split(to_unicode(word, std::min<size_t>(length, LONGEST_CHECKED)));
        // Such a word stays CHK_NOT_CHECKED with ZOV_OK, and context.last is left as it was. Soft
        // hyphens still count towards the length here.
        if (parts.text.size() >= LONGEST_WORD)
            return ZOV_OK;
        std::erase(parts.text, I2U(CHR_SOFT_HYPHEN));
        ZOVERR result = ZOV_OK;
        if (parts.text.empty())
            *verdict = CHK_FOUND;
        else
            result = context.check_in_section(section, parts.text, *verdict);
        keep_last(context, std::move(parts), *verdict >= CHK_FOUND);
        return result;
    });
}

ZOVERR SpellCheckWord(int16_t handle, const char *word, uint32_t *found)
{
    *found = 0;
    return with_context(handle, [&](Context &context) {
        std::u16string text;
        if (!context.set.decode(std::string_view(word).substr(0, LONGEST_CHECKED), text))
            return ZOV_OK;
        *found = is_known(context, split(text).text, text);
        // The whole text is kept as the word, punctuation included, so give_codes has no signs to
        // put around a suggestion.
        keep_last(context, {{}, text, {}}, *found);
        return ZOV_OK;
    });
}

ZOVERR SpellInternalWord(int16_t handle, const uint16_t *word, uint32_t length, int32_t *found)
{
    *found = 0;
    return with_context(handle, [&](Context &context) {
        SplitWord parts = split(to_unicode(word, std::min<size_t>(length, LONGEST_CHECKED)));
        // length is the host's own count, taken before the cut to LONGEST_CHECKED.
        bool fits = length <= LONGEST_WORD && parts.text.size() < LONGEST_WORD;
        // A word with an unread letter is not found, yet it is kept below, since list_suggestions
        // can search with it.
        if (fits && parts.text.find(UNREAD) == parts.text.npos)
            *found = parts.text.empty() || is_known(context, parts.text, parts.text);
        keep_last(context, std::move(parts), *found);
        return ZOV_OK;
    });
}

ZOVERR SpellSuggFirst(int16_t handle, char *text, uint32_t *found)
{
    return give_text(handle, text, found, first_suggestion);
}

ZOVERR SpellSuggNext(int16_t handle, char *text, uint32_t *found)
{
    return give_text(handle, text, found, next_suggestion);
}

// Walks the same list as SpellSuggFirst and SpellSuggNext, so a step taken in one form also moves
// the other on.
ZOVERR SpellSuggInternalFirst(int16_t handle, uint16_t *word, uint16_t *length)
{
    return give_codes(handle, word, length, first_suggestion);
}

ZOVERR SpellSuggInternalNext(int16_t handle, uint16_t *word, uint16_t *length)
{
    return give_codes(handle, word, length, next_suggestion);
}
