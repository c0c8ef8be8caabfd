#include "Spell/context_verdict.h"

#include <algorithm>

#include "Spell/zone_verdict.h"
#include "img.h"

namespace spell {

SplitWord split(std::u16string_view word)
{
    auto isText = [](char16_t letter) { return !is_around_words(U2I(letter)); };
    auto first = std::find_if(word.begin(), word.end(), isText);
    auto last = std::find_if(word.rbegin(), std::make_reverse_iterator(first), isText).base();
    return {{word.begin(), first}, {first, last}, {last, word.end()}};
}

std::u16string to_unicode(const uint16_t *codes, size_t length)
{
    std::u16string text;
    for (const uint16_t *code = codes; code < codes + length; ++code)
        text += I2U(*code);
    return text;
}

Codes to_codes(std::u16string_view text)
{
    Codes codes;
    for (char16_t letter : text)
        codes.push_back(U2I(letter));
    return codes;
}

uint32_t verdict_of_context(uint32_t section, uint32_t language, uint32_t callback)
{
    if (callback == CHK_REJECTED)
        return CHK_REJECTED;
    if (language != CHK_NOT_CHECKED)
        return section >= CHK_FOUND ? section_verdict_with_callback(callback)
                                    : verdict_with_callback(true, language, callback);
    switch (section) {
    case CHK_NOT_CHECKED: return callback;
    case CHK_FOUND: return section_verdict_with_callback(callback);
    case CHK_FOUND_USER: return callback == CHK_NOT_FOUND ? CHK_FOUND : CHK_FOUND_USER;
    default: return CHK_REJECTED;
    }
}

ZOVERR check_on_page(const Context &context, CImage &image, int32_t number, std::u16string_view word, uint32_t &verdict)
{
    verdict = CHK_NOT_CHECKED;
    if (number < 0 || number >= image.ZoneCount())
        return ZOV_OCR_ZONE_INDEX;
    const CZone &zone = image.Zone(number);
    const uint32_t control = zone.chk_control;
    std::u16string text = control & ZONE_WITH_PUNCTUATION ? std::u16string(word) : split(word).text;
    if (control & ZONE_NO_BLANKS)
        std::erase(text, u' ');

    uint32_t section = CHK_NOT_CHECKED;
    bool asksSection = !(control & ZONE_NO_SECTIONS) &&
                       context.user->check_in(section_of(zone), text, section, control & ZONE_SAME_CASE);
    bool asksHost = !(control & ZONE_NO_CALLBACK) && zone.chk_fn;
    bool asksLanguage = !(control & ZONE_NO_LANGUAGES) && context.words;
    constexpr uint32_t MARKS = ZONE_USES_LANGUAGES | ZONE_USES_SECTIONS | ZONE_USES_CALLBACK;
    image.SetZoneChkControl(number, (control & ~MARKS) | (asksLanguage ? ZONE_USES_LANGUAGES : 0) |
                                        (asksSection ? ZONE_USES_SECTIONS : 0) | (asksHost ? ZONE_USES_CALLBACK : 0));
    if (text.empty()) {
        verdict = CHK_FOUND;
        return ZOV_OK;
    }
    uint32_t callback = asksHost ? ask_host(zone, number, text) : uint32_t(CHK_NOT_CHECKED);
    uint32_t language = CHK_NOT_CHECKED;
    if (asksLanguage)
        language =
            section < CHK_FOUND && callback != CHK_REJECTED && context.is_in_language(text) ? CHK_FOUND : CHK_NOT_FOUND;
    verdict = verdict_of_context(section, language, callback);
    return ZOV_OK;
}

} // namespace spell
