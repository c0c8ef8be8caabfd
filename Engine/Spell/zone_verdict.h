// Word checks under the spelling settings of an image's zone.
#pragma once

#include "Spell/check_handle.h"

class CImage;
class CZone;

namespace spell {

// Which sources a zone wants to be asked; kept in the zone's control word.
constexpr uint32_t ZONE_NO_LANGUAGES = 1, ZONE_NO_SECTIONS = 2, ZONE_NO_CALLBACK = 4, ZONE_NO_ADDITIONAL = 8,
                   ZONE_USES_LANGUAGES = 0x10000, ZONE_USES_SECTIONS = 0x20000, ZONE_USES_CALLBACK = 0x40000,
                   ZONE_USES_ADDITIONAL = 0x80000;

// The verdict of the zone's own callback; `verdict` is what it finds there.
uint32_t ask_host(const CZone &zone, int32_t number, const std::u16string &word, uint32_t verdict = CHK_NOT_CHECKED);
std::string section_of(const CZone &zone);

// The verdicts that two sources make together; that of a section only when the section knows the word.
uint32_t section_verdict_with_callback(uint32_t callback);
uint32_t verdict_with_callback(bool asked, uint32_t dictionaries, uint32_t callback);

ZOVERR check_zone_word(CImage &image, int32_t zone, const AttachedList &dictionaries, int32_t language,
                       const std::u16string &word, Answer &answer);

} // namespace spell
