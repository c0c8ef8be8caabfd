// "full-" and "width" are words while "fullwidth" is none, so the hyphen belongs there. Names are divided at it too
// ("Smith-Jones").

#include "hyphens.h"

#include <algorithm>

#include "chr.h"

namespace {

// Languages that make one word of several: their dictionaries lack many of these words.
bool writes_compounds(int language)
{
    return language == LANG_GERMAN || (language >= LANG_DUTCH && language <= LANG_ICELANDIC) ||
           language == LANG_HUNGARIAN || language == LANG_ESTONIAN;
}

} // namespace

Hyphens::~Hyphens()
{
    if (check_)
        ChkFreeCheckHandle(check_);
}

bool Hyphens::is_word(const std::u16string &text)
{
    if (!check_ && (ChkAttachDicts(nullptr, 0, &check_) != ZOV_OK || ChkAddLangDicts(check_, language_) != ZOV_OK))
        return false;
    uint32_t verdict = 0;
    return ChkEngineWord(check_, text.c_str(), &verdict, nullptr, 1, nullptr) == ZOV_OK && verdict >= CHK_FOUND;
}

bool Hyphens::belongs_to_word(const TextLine &line, const TextLine &next)
{
    if (!ChrIsLower(next.first))
        return !(ChrIsUpper(line.last) && ChrIsUpper(next.first));
    constexpr size_t SHORTEST = 4; // many shorter parts of words are words too
    return !writes_compounds(language_) && std::min(line.end.size(), next.start.size()) >= SHORTEST &&
           !is_word(line.end + next.start) && is_word(line.end) && is_word(next.start);
}

std::string Hyphens::between(const TextLine &line, const TextLine &next)
{
    return belongs_to_word(line, next) ? "-" : blocks_ == Blocks::IN_PLACE ? std::string(1, DIVISION) : "";
}
