#include "ATMTXT/intermediate/settings.h"

#include <algorithm>
#include <initializer_list>

#include "Platform/ascii.h"
#include "chr.h"
#include "zovcore.h"

namespace icf {

namespace {

constexpr int32_t DETAIL = TRACE_LINE | TRACE_DETAIL;

bool begins_with(const std::string &text, std::initializer_list<std::string_view> starts)
{
    return std::any_of(starts.begin(), starts.end(),
                       [&](std::string_view start) { return ascii::same(text.substr(0, start.size()), start); });
}

// A control byte would end the name's record.
std::string plain_name(const char *name)
{
    std::string plain = name ? name : "";
    std::erase_if(plain, [](char c) { return c >= 0 && c < ' '; });
    return plain;
}

} // namespace

Settings::Settings(const TextOutput &output)
    : document(output.document), paragraph(output.paragraph), character(output.character)
{
    for (int i = 0; i < 5; ++i) {
        fonts[i] = plain_name(output.character.FontNames[i]);
        character.FontNames[i] = nullptr;
    }
    set_options(output.formats[size_t(output.selected)]);
    if (addFontTag)
        adjust_fonts();
}

void Settings::set_options(const Format &format)
{
    const bool excel = begins_with(format.name, {"Excel 97, 2000"});
    usePudra = excel || begins_with(format.name, {"Microsoft Word for Windows 97, 2000"});
    useXCS = usePudra || begins_with(format.name, {"WordPerfect", "Excel", "HTML"});
    useCTXParam = begins_with(format.name, {"Framework"});
    isRTF = format.name == "Adobe Acrobat PDF" ||
            begins_with(format.name,
                        {"Rich Text Format for", "Microsoft Word for Windows 7.0", "Microsoft Word for Windows 6.0"});
    isASCIITable = begins_with(format.library, {"W4W01T", "W4W701T", "J3J01", "J3J04", "W4W21T"});
    addFontTag = !usePudra;
    constexpr int PLAIN_TEXT = 0;
    if (isASCIITable || format.category == PLAIN_TEXT)
        document.RetainGraphics = 0; // what it writes has no room for pictures
    const std::pair<const char *, bool> options[] = {
        {"pTxtIO->UsePudra = %s\n", usePudra},         {"pTxtIO->UseXCS = %s\n", useXCS},
        {"pTxtIO->UseCTXParam = %s\n", useCTXParam},   {"pTxtIO->IsRTF = %s\n", isRTF},
        {"pTxtIO->IsASCIITable = %s\n", isASCIITable}, {"pTxtIO->PudraExcel  = %s\n", excel},
        {"pTxtIO->AddFontTag  = %s\n", addFontTag}};
    for (const auto &[line, on] : options)
        ZovTrace(DETAIL, line, on ? "TRUE" : "FALSE");

    if (excel) {
        document.TextInBoxes = 0;
        document.TableMethod = OUT_TABLEUSECELLS;
        ZovTrace(DETAIL, "TextInBoxes DISABLED!\n");
        ZovTrace(DETAIL, "TableMethod = OUT_TABLEUSECELLS!\n");
    }
    if (begins_with(format.library, {"W4W01T"})) {
        document.TableMethod = OUT_TABLEUSETABS;
        ZovTrace(DETAIL, "TableMethod = OUT_TABLEUSETABS!\n");
    }
}

void Settings::adjust_fonts()
{
    constexpr size_t LONGEST = 64;
    char set[64] = {};
    if (ChrGetInfo(sizeof(set), set, 0, nullptr, nullptr) != ZOV_OK)
        return;
    for (std::string &font : fonts) {
        char name[LONGEST] = {};
        if (font.size() >= LONGEST)
            continue;
        font.copy(name, font.size());
        if (ChrRecommendFontExt(set, LONGEST, name) == ZOV_OK)
            font = name;
        ZovTrace(DETAIL, "FontName adjusted : %s\n", font.c_str());
    }
}

} // namespace icf
