#include "Platform/fonts.h"

#include <fontconfig/fontconfig.h>
#include <memory>

namespace platform {
namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

Pattern pattern(const char *family, char32_t character)
{
    Pattern pattern(FcPatternCreate(), FcPatternDestroy);
    if (family)
        FcPatternAddString(pattern.get(), FC_FAMILY, reinterpret_cast<const FcChar8 *>(family));
    if (character) {
        FcCharSet *characters = FcCharSetCreate();
        FcCharSetAddChar(characters, character);
        FcPatternAddCharSet(pattern.get(), FC_CHARSET, characters);
        FcCharSetDestroy(characters);
    }
    return pattern;
}

} // namespace

bool has_font(const char *family, char32_t character)
{
    FcObjectSet *fields = FcObjectSetBuild(FC_FAMILY, nullptr);
    FcFontSet *fonts = FcFontList(nullptr, pattern(family, character).get(), fields);
    bool found = fonts && fonts->nfont > 0;
    if (fonts)
        FcFontSetDestroy(fonts);
    FcObjectSetDestroy(fields);
    return found;
}

std::string best_font(const FontWish &wish)
{
    Pattern wanted = pattern(wish.family, wish.character);
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, wish.bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_SLANT, wish.italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    Pattern font(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8 *family = nullptr;
    if (!font || FcPatternGetString(font.get(), FC_FAMILY, 0, &family) != FcResultMatch)
        return {};
    return reinterpret_cast<const char *>(family);
}

} // namespace platform
