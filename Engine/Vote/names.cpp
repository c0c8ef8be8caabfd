#include "Vote/names.h"

#include <iterator>

#include "Platform/ascii.h"
#include "qvkit/vote.h"

namespace {

constexpr char UNKNOWN[] = "unknown", ANY[] = "?????";

constexpr const char *ENGINES[] = {
    "Auto was",     "Nesk",           "Corvina", "Dotmatrix", "Barcode",         "OMR",
    "Hand Numeral", "re Recognition", "Braille", "Matrix",    "Seaport barcode", "Full Vote",
};

constexpr const char *LANGUAGES[] = {
    "English",
    "German",
    "French",
    "Dutch",
    "Norwegian",
    "Swedish",
    "Finnish",
    "Danish",
    "Icelandic",
    "Portuguese",
    "Spanish",
    "Catalonian",
    "Italian",
    "Maltese",
    "Greek",
    "Polish",
    "Czech",
    "Slovakian",
    "Hungarian",
    "Slovenian",
    "Croatian",
    "Romanian",
    "Albanian",
    "Turkish",
    "Estonian",
    "Latvian",
    "Lithuanian",
    "Esperanto",
    "Serbian",
    "Macedonian",
    "Moldavian",
    "Bulgarian",
    "Bjelorussian",
    "Ukrainian",
    "Russian",
    "African",
    "Aymara",
    "Basque",
    "Bemba",
    "Blackfoot",
    "Breton",
    "Brazilian",
    "Bugotu",
    "Chamorro",
    "Chechen",
    "Chuana or Tswana",
    "Corsican",
    "Crow",
    "Eskimo",
    "Faroese",
    "Fijian",
    "Frisian",
    "Friulian",
    "Gaelic Irish",
    "Gaelic Scottish",
    "Ganda or Luganda",
    "Guarani",
    "Hani",
    "Hawaiian",
    "Ido",
    "Indonesian",
    "Interlingua",
    "Kabardian",
    "Kasub",
    "Kawa",
    "Kikuyu",
    "Kongo",
    "Kpelle",
    "Kurdish",
    "Lappish",
    "Latin",
    "Luba",
    "Luxembourgian",
    "Malagasy",
    "Malay",
    "Malinke",
    "Maori",
    "Mayan",
    "Miao",
    "Minankabaw",
    "Mohawk",
    "Nahuat",
    "Nyanja",
    "Occidental",
    "Ojibway",
    "Papiamento",
    "Pidgin English",
    "Provencal",
    "Quechua",
    "Rhaetic",
    "Romany",
    "Ruanda",
    "Rundi",
    "Samoan",
    "Shona",
    "Sioux",
    "Somali",
    "Sotho",
    "Sundanese",
    "Suto or Sesuto",
    "Swahili",
    "Swazi",
    "Tagalog",
    "Tahitian",
    "Tinpo",
    "Tongan",
    "Tun",
    "Visayan",
    "Welsh",
    "Wend or Sorbian",
    "Wolof",
    "Xhosa",
    "Zapotec",
    "Zulu",
};
static_assert(std::size(LANGUAGES) == ZOV_LANGUAGES);

} // namespace

const char *vote_engine_name(uint32_t number) { return number < std::size(ENGINES) ? ENGINES[number] : UNKNOWN; }

const char *vote_language_name(int32_t language)
{
    return language >= 0 && language < ZOV_LANGUAGES ? LANGUAGES[language] : UNKNOWN;
}

int32_t CVoteRes::getLanguageID(const char *name)
{
    for (int32_t i = 0; i < ZOV_LANGUAGES; ++i)
        if (ascii::same(name, LANGUAGES[i]))
            return i;
    return ascii::same(name, ANY) ? 0 : -1;
}
