/*
 * Asks Fontconfig about the installed fonts. The questions all start from pattern(), which holds
 * only the wishes that are set: has_font() and truetype_files() list the fonts that meet it, while
 * best_font() has the library choose the nearest. A null configuration means Fontconfig's current
 * one. Strings it hands out belong to its patterns and sets, so they are copied before those are
 * destroyed.
 */
#include "Platform/fonts.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <memory>

#include "Platform/ascii.h"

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
        // The pattern keeps its own reference to the set, so ours is given back at once.
        FcCharSetDestroy(characters);
    }
    return pattern;
}

} // namespace

bool has_font(const char *family, char32_t character)
{
    // A font list carries only the fields named here; one is enough to count matches.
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
    // Both substitutions must come before the match: the first adds the configured families for
    // names such as "serif", the second fills in values that were not wished for.
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());
    FcResult result;
    Pattern font(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8 *family = nullptr;
    if (!font || FcPatternGetString(font.get(), FC_FAMILY, 0, &family) != FcResultMatch)
        return {};
    // Copied into the result while `font` still owns the characters.
    return reinterpret_cast<const char *>(family);
}

std::vector<std::string> truetype_files()
{
    FcObjectSet *fields = FcObjectSetBuild(FC_FILE, nullptr);
    FcFontSet *fonts = FcFontList(nullptr, pattern(nullptr, 0).get(), fields);
    std::vector<std::string> files;
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        FcChar8 *file = nullptr;
        if (FcPatternGetString(fonts->fonts[i], FC_FILE, 0, &file) != FcResultMatch)
            continue;
        const std::string name = reinterpret_cast<const char *>(file);
        // Goes by the ending of the name, not by what is in the file.
        if (name.size() > 4 && ascii::same(std::string_view(name).substr(name.size() - 4), ".ttf"))
            files.push_back(name);
    }
    if (fonts)
        FcFontSetDestroy(fonts);
    FcObjectSetDestroy(fields);
    std::sort(files.begin(), files.end());
    // unique() drops only equal neighbours, so the sort has to come first.
    files.erase(std::unique(files.begin(), files.end()), files.end());
    return files;
}

} // namespace platform
