// How a spell context judges a word of a page.
#pragma once

#include "Spell/context.h"

class CImage;

namespace spell {

enum : uint32_t { ZONE_NO_BLANKS = 0x10, ZONE_SAME_CASE = 0x20, ZONE_WITH_PUNCTUATION = 0x100 };

struct SplitWord {
    std::u16string leading, text, trailing; // punctuation around the text
};
SplitWord split(std::u16string_view word);

std::u16string to_unicode(const uint16_t *codes, size_t length);
Codes to_codes(std::u16string_view text);

// What a section, the language and the host's callback say together. 2 of a section: none was asked; of the language:
// there is none.
uint32_t verdict_of_context(uint32_t section, uint32_t language, uint32_t callback);

// Under the spelling settings of the word's zone.
ZOVERR check_on_page(const Context &context, CImage &image, int32_t zone, std::u16string_view word, uint32_t &verdict);

} // namespace spell
