#include "ATMTXT/text_language.h"

#include <algorithm>
#include <iterator>

#include "Ground/recognition_settings.h"
#include "chr.h"

int text_language()
{
    const int32_t spellLanguage = recognitionSettings.spellLanguage;
    if (spellLanguage >= 0)
        return spellLanguage;
    LANG_ENA enabled{};
    if (ChrGetLanguages(enabled) != ZOV_OK)
        return -1;
    const auto first = std::find(std::begin(enabled), std::end(enabled), 1u);
    return first == std::end(enabled) ? spellLanguage : int(first - enabled);
}
