#include "text_language.h"

#include <algorithm>
#include <iterator>

#include "chr.h"
#include "ocr.h"

int text_language()
{
    int32_t spell_language = -1;
    OcrGetSpLang(&spell_language);
    if (spell_language >= 0)
        return spell_language;
    LANG_ENA enabled{};
    if (ChrGetLanguages(enabled) != ZOV_OK)
        return -1;
    const auto first = std::find(std::begin(enabled), std::end(enabled), 1u);
    return first == std::end(enabled) ? spell_language : int(first - enabled);
}
