#include "ATMTXT/text_language.h"

#include <algorithm>
#include <iterator>

#include "chr.h"
#include "Ground/recognition_settings.h"

int text_language()
{
    const int32_t spell_language = recognition_settings.spellLanguage;
    if (spell_language >= 0)
        return spell_language;
    LANG_ENA enabled{};
    if (ChrGetLanguages(enabled) != ZOV_OK)
        return -1;
    const auto first = std::find(std::begin(enabled), std::end(enabled), 1u);
    return first == std::end(enabled) ? spell_language : int(first - enabled);
}
