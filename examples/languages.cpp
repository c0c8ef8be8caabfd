#include "languages.h"

#include <cstdio>
#include <sstream>
#include <strings.h>

#include "chr.h"
#include "zovapi.h"

namespace {

// ZOV_LANGUAGES when there is none.
int32_t language_called(const std::string &name)
{
    LANGINFO language{};
    int32_t number = 0;
    while (ChrGetLanguageInfo(number, &language) == ZOV_OK && strcasecmp(language.name, name.c_str()) != 0)
        ++number;
    return number;
}

void tell_names()
{
    std::fputs("These are known:", stderr);
    LANGINFO language{};
    for (int32_t number = 0; ChrGetLanguageInfo(number, &language) == ZOV_OK; ++number)
        std::fprintf(stderr, "%s %s", number > 0 ? "," : "", language.name);
    std::fputs("\n", stderr);
}

} // namespace

bool choose_languages(const std::string &names)
{
    LANG_ENA languages{};
    std::istringstream list(names + ",");
    for (std::string name; std::getline(list, name, ',');) {
        const int32_t language = language_called(name);
        if (language == ZOV_LANGUAGES) {
            std::fprintf(stderr, "\"%s\" is no language that can be read. ", name.c_str());
            tell_names();
            return false;
        }
        languages[language] = 1;
    }
    return ZovSetLanguages(languages) == ZOV_OK;
}
