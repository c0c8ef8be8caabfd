// The table of fonts, beside what another program reads in the same files.
#include <doctest/doctest.h>
#include <fstream>

#include "imf.h"
#include "pictures.h"

TEST_CASE("Every font is described as in its file")
{
    SYS_FONT_SHORT_INFO *fonts = nullptr;
    int32_t count = 0, usable = 0;
    REQUIRE(InitFontDataTables() == ZOV_OK);
    REQUIRE(GetFontInfoTable(&fonts, &count) == ZOV_OK);
    const Folder folder;
    {
        std::ofstream list(folder / "fonts");
        for (int32_t i = 0; i < count; ++i) {
            const SYS_FONT_SHORT_INFO &font = fonts[i];
            if (font.index == 65535)
                continue;
            ++usable;
            CHECK(font.index == i);
            list << font.file << '\t' << font.unitsPerEm << '\t' << font.family << '\t' << font.fullName << '\t'
                 << font.postScriptName << '\t' << font.italic << font.bold << '\t' << font.pitchAndFamily << '\t';
            for (const uint8_t byte : font.panose)
                list << int(byte) << ' ';
            for (int k = 0; k < 62; ++k)
                list << font.widths[k] << ' ' << font.heights[k] << ' ';
            list << '\n';
        }
    }
    CHECK(usable > 3);
    CHECK(folder.run("/usr/bin/python3 " + std::filesystem::absolute(QV_TEST_DATA "/fonts.py").string() + " fonts"));
    CHECK(FreeFontDataTables() == ZOV_OK);
}
