/*
 * Turns engine and language numbers into names by table lookup, and a language name back into its
 * number. A number outside its table gives "unknown" and not null. A name that matches nothing
 * gives -1, while five question marks count as language 0.
 */
#include "Vote/names.h"

#include <iterator>

#include "Ground/language_names.h"
#include "Platform/ascii.h"
#include "qvkit/vote.h"

namespace {

constexpr char UNKNOWN[] = "unknown", ANY[] = "?????";

constexpr const char *ENGINES[] = {
    "Auto was",     "Nesk",           "Corvina", "Dotmatrix", "Barcode",         "OMR",
    "Hand Numeral", "re Recognition", "Braille", "Matrix",    "Seaport barcode", "Full Vote",
};

} // namespace

const char *vote_engine_name(uint32_t number) { return number < std::size(ENGINES) ? ENGINES[number] : UNKNOWN; }

const char *vote_language_name(int32_t language)
{
    return language >= 0 && language < ZOV_LANGUAGES ? LANGUAGE_NAMES[language] : UNKNOWN;
}

int32_t CVoteRes::getLanguageID(const char *name)
{
    for (int32_t i = 0; i < ZOV_LANGUAGES; ++i)
        if (ascii::same(name, LANGUAGE_NAMES[i]))
            return i;
    return ascii::same(name, ANY) ? 0 : -1;
}
